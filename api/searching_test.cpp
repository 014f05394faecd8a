// Searches through the exported functions with the real engines, in process and over TCP.
#include <array>
#include <optional>

#include "api/testing/test_caller.h"
#include "api/workers.h"
#include "engine/transport/testing/test_port.h"
#include "samples/testing/running_server.h"

namespace api {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsSupersetOf;
using testing::SizeIs;
using testing::StartsWith;

class Searching : public testing::TestWithParam<const char*> {
 protected:
  Searching() {
    setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
    if (OverTcp()) server_.emplace(port_.Place());
  }
  static bool OverTcp() { return GetParam() == std::string("OverTcp"); }
  const TestConfiguration& Configured(const std::string& settings = {}) {
    return configuration_.emplace((OverTcp() ? "ServerAddress=" + port_.Address() + "\n" : "") +
                                  settings);
  }

  const TestPort port_;
  std::optional<RunningServer> server_;
  std::optional<TestConfiguration> configuration_;
};
INSTANTIATE_TEST_SUITE_P(, Searching, testing::Values("InProcess", "OverTcp"),
                         [](const auto& test) { return test.param; });

const Texts kLetter = {"Name=", "Organisation=", "12 High St,",
                       "",      "Town=ANYTOWN,", "Postcode=AB1 2CD"};

TEST_P(Searching, ALineLeadsToAStreetAStepToItsHousesAndANumberToTheAddress) {
  const TestCaller caller(Configured());
  EXPECT_EQ(caller.State(), KX_STATE_NO_SEARCH);
  const Texts streets = caller.Type("  high street ");
  EXPECT_THAT(streets, ElementsAre(HasSubstr("Anytown"), HasSubstr("Samplebury")));
  EXPECT_EQ(caller.Flags(0), KX_RESULT_MULTIPLE | KX_RESULT_CAN_STEP);
  EXPECT_EQ(caller.State(), KX_STATE_REFINING);
  EXPECT_THAT(caller.Detail(0, KX_DETAIL_PARTIAL_ADDRESS), HasSubstr("High Street"));
  const std::string first_prompt = caller.Prompt();

  EXPECT_THAT(caller.StepIn(), SizeIs(7));
  EXPECT_NE(caller.Prompt(), first_prompt);
  EXPECT_THAT(caller.Type("12"), ElementsAre(StartsWith("12")));
  EXPECT_EQ(caller.Flags(0), KX_RESULT_FULL_ADDRESS);
  EXPECT_EQ(KX_StepIn(caller, 0), KX_ERR_BAD_STEP);

  ASSERT_EQ(KX_SetActiveLayout(caller, "Letter"), 0);
  EXPECT_EQ(caller.Lines(), kLetter);
  ASSERT_EQ(KX_SetActiveLayout(caller, "customer form"), 0);
  EXPECT_EQ(caller.ActiveLayout(), "Customer form");
  EXPECT_THAT(caller.Lines(), IsSupersetOf({"Easting=0532100", "Northing=0181200"}));
  int32_t contents = 0;
  EXPECT_EQ(KX_GetFormattedLine(caller, 4, nullptr, 0, nullptr, 0, &contents), 0);
  EXPECT_EQ(contents, KX_LINE_ADDENZA);
  ASSERT_EQ(KX_SetActiveLayout(caller, "Letter"), 0);
  EXPECT_EQ(caller.TextOf([&](char* label, int32_t room) {
    return KX_GetFormattedLine(caller, 4, nullptr, 0, label, room, nullptr);
  }),
            "Easting");

  EXPECT_EQ(KX_StepOut(caller), 0);
  EXPECT_EQ(caller.Entries(), streets);
  EXPECT_EQ(KX_StepOut(caller), KX_ERR_BAD_STEP);
  EXPECT_EQ(caller.State(), KX_STATE_NO_SEARCH);
}

TEST_P(Searching, ASingleLineHasItsAddressFirst) {
  const struct {
    const char *data, *line, *first;
  } cases[] = {{"GBR", "12 hgih st, anytwn", "12 High Street, Anytown"},
               {"GBR", "flat 2, 25 high street, anytown", "Flat 2"},
               {"GBR", "po box 77, anytown", "PO Box 77"},
               {"GBR", "*bakery, anytown", "Sample Bakery"},
               {"GBN", "alex sample, 12 high street, anytown", "Alex Sample"},
               {"AUS", "Unit 2 14 High St, Sampleton NSW 2998", "Unit 2"},
               {"FRX", "12 bis rue de l'eglise, villexemple", "12 BIS"}};
  const TestCaller caller(Configured());
  for (const auto& [data, line, first] : cases) {
    ASSERT_EQ(KX_SetActiveData(caller, data), 0);
    EXPECT_THAT(caller.Type(line).at(0), HasSubstr(first)) << line;
    EXPECT_EQ(KX_EndSearch(caller), 0);
  }
  ASSERT_EQ(KX_SetActiveData(caller, "GBR"), 0);
  EXPECT_THAT(caller.Type("CU,S*"), ElementsAre(StartsWith("Anytown School"), StartsWith("Smith"),
                                                StartsWith("Samplebury Stores")));
  EXPECT_EQ(KX_EndSearch(caller), 0);
  caller.Type("CU,LAB");
  EXPECT_THAT(caller.Lines(), Contains(HasSubstr("Example Laboratory")));
}

TEST_P(Searching, TypedownHasAListFromTheStartAndRefinesAtEveryKey) {
  const TestCaller caller(Configured(), "GBR", KX_ENGINE_TYPEDOWN);
  ASSERT_EQ(KX_SetActiveLayout(caller, "Letter"), 0);
  for (int round = 0; round < 2; ++round) {
    EXPECT_TRUE(caller.State() & KX_STATE_REFINING);
    EXPECT_EQ(caller.Prompt(), "Enter a town or postcode");
    caller.Type("a");
    EXPECT_THAT(caller.Type("anyt"), ElementsAre(StartsWith("Anytown")));
    caller.StepIn();
    EXPECT_THAT(caller.Type("high"), Contains(StartsWith("High Street")));
    caller.StepIn();
    EXPECT_THAT(caller.Type("12"), ElementsAre(StartsWith("12")));
    EXPECT_EQ(caller.Lines(), kLetter);
    EXPECT_EQ(KX_EndSearch(caller), 0);
  }
}

TEST_P(Searching, TypedownListsWhoLivesInAHouseOfARun) {
  const TestCaller caller(Configured(), "GBN", KX_ENGINE_TYPEDOWN);
  caller.Type("anytown");
  caller.StepIn();
  EXPECT_THAT(caller.Type("12 high"), ElementsAre(StartsWith("12 High Street")));
  EXPECT_THAT(caller.StepIn(), ElementsAre("12", "Mr Alex Sample"));
}

TEST_P(Searching, ANewTypedownModeChangesTheListThatIsShown) {
  constexpr int32_t kOrganisations = 2;
  const TestCaller caller(Configured(), "GBR", KX_ENGINE_TYPEDOWN);
  caller.Type("anyt");
  caller.StepIn();
  EXPECT_THAT(caller.Type("s"), Contains(StartsWith("Station Road")));
  ASSERT_EQ(UPISetEngineOption(caller, kOptionTypedownMode, kOrganisations), 0);
  EXPECT_THAT(caller.Entries(), Contains(StartsWith("Sample Bakery")));
  EXPECT_THAT(caller.Entries(), Not(Contains(StartsWith("Station Road"))));
}

TEST_P(Searching, AboveTheThresholdANoteStandsForTheEntries) {
  const TestCaller caller(Configured("UPIThreshold=5\n"));
  caller.Type("high street");
  EXPECT_THAT(caller.StepIn(), SizeIs(1));
  EXPECT_EQ(caller.State() & ~KX_STATE_STEP_IN_SAFE,
            KX_STATE_REFINING | KX_STATE_CAN_STEP_OUT | KX_STATE_ABOVE_THRESHOLD);
  EXPECT_TRUE(caller.Flags(0) & KX_RESULT_INFORMATION);
  const int32_t state = caller.State();
  EXPECT_THAT(caller.StepIn(), IsSupersetOf({HasSubstr("1 ... 15"), HasSubstr("Town Hall")}));
  ASSERT_EQ(KX_StepOut(caller), 0);
  EXPECT_EQ(caller.State() | KX_STATE_STEP_IN_SAFE, state | KX_STATE_STEP_IN_SAFE);
}

TEST_P(Searching, AHouseThatTheDataLackIsAcceptedOnRequest) {
  const TestCaller caller(Configured("ForceAccept=#\n"));
  caller.Type("mill lane, anytown");
  caller.StepIn();
  caller.Type("99");
  EXPECT_TRUE(caller.Flags(0) & KX_RESULT_WARNING);
  EXPECT_THAT(caller.Lines(KX_STEPPED_INTO, "99"), Contains(HasSubstr("99 Mill Lane")));
  caller.Type("11#");
  EXPECT_THAT(caller.Lines(), Contains(HasSubstr("11 Mill Lane")));
}

TEST_P(Searching, MonikersBringEntriesAndListsBackInAnotherInstance) {
  const TestCaller first(Configured());
  ASSERT_EQ(KX_SetEngineOption(first, KX_OPTION_STATELESS, 1), 0);
  const Texts streets = first.Type("high street");
  const std::string of_search = first.ListMoniker(), of_street = first.Detail(0, KX_DETAIL_MONIKER);
  const Texts houses = first.StepIn();
  const std::string of_houses = first.ListMoniker();
  const Texts twelve = first.Type("12");
  const std::string of_house = first.Detail(0, KX_DETAIL_MONIKER);
  const Texts lines = first.Lines();

  const TestCaller second(*configuration_, "USA", KX_ENGINE_TYPEDOWN);
  EXPECT_EQ(second.Restore(of_search), streets);
  EXPECT_EQ(second.ActiveData(), "GBR");
  EXPECT_EQ(second.ListMoniker(), of_search);
  EXPECT_EQ(second.Restore(of_street), houses);
  EXPECT_EQ(second.Restore(of_houses), houses);
  EXPECT_EQ(second.Restore(of_street, "12"), twelve);
  EXPECT_THAT(second.Restore(of_house), SizeIs(1));
  EXPECT_EQ(second.Lines(), lines);
}

TEST_P(Searching, AListThatNoMonikerHasRoomForComesBackByItsSearch) {
  const TestCaller first(Configured(), "USA"), second(*configuration_);
  ASSERT_EQ(KX_SetEngineOption(first, KX_OPTION_STATELESS, 1), 0);
  ASSERT_EQ(KX_SetEngineOption(first, KX_OPTION_FLATTEN, 1), 0);
  const Texts addresses = first.Type("ny," + std::string(200, ' ') + "12395");
  EXPECT_GT(addresses.size(), 64u);
  EXPECT_EQ(second.Restore(first.ListMoniker()), addresses);
}

TEST_P(Searching, TypedownsMonikersBringItsStepsBack) {
  const TestCaller first(Configured(), "GBR", KX_ENGINE_TYPEDOWN);
  ASSERT_EQ(KX_SetEngineOption(first, KX_OPTION_STATELESS, 1), 0);
  first.Type("anyt");
  const std::string of_town = first.Detail(0, KX_DETAIL_MONIKER);
  first.StepIn();
  const Texts streets = first.Type("high");
  EXPECT_EQ(TestCaller(*configuration_).Restore(of_town, "high"), streets);
}

TEST_P(Searching, TheLinesOfAPromptSetAreSearchedTogether) {
  const TestCaller caller(Configured(), "USA");
  EXPECT_GE(caller.Option(KX_OPTION_PROMPT_SET_COUNT), KX_PROMPT_SET_FIRST_DATA);
  ASSERT_EQ(KX_SetEngineOption(caller, KX_OPTION_PROMPT_SET, KX_PROMPT_SET_FIRST_DATA), 0);
  int32_t lines = 0;
  EXPECT_EQ(KX_GetPromptStatus(caller, KX_PROMPT_LINE_COUNT, &lines, nullptr, 0), 0);
  EXPECT_EQ(lines, 4);
  EXPECT_EQ(caller.Prompt(4), std::to_string(KX_ERR_BAD_INDEX));
  EXPECT_THAT(caller.Find("123 main st||Anytown|12395"), HasSubstr("123 Main St|Anytown NY 12395"));
}

TEST_P(Searching, AConstraintHoldsOnlyForItsOwnData) {
  const TestCaller caller(Configured("AUSConstraint=nonsense\n"), "AUS");
  EXPECT_EQ(KX_Search(caller, "sampleton"), KX_ERR_BAD_PARAMETER);
  ASSERT_EQ(KX_SetActiveData(caller, "GBR"), 0);
  EXPECT_EQ(caller.Find(kHighStreetSearch), kHighStreetAddress);
}

TEST_P(Searching, SagorasEntriesAreAddressesWithoutAScore) {
  const TestCaller caller(Configured(), "USA", KX_ENGINE_SAGORA);
  ASSERT_EQ(KX_SetEngineOption(caller, KX_OPTION_STATELESS, 1), 0);
  ASSERT_EQ(KX_SetEngineOption(caller, KX_OPTION_FLATTEN, 1), 0);
  EXPECT_EQ(caller.Option(KX_OPTION_FLATTEN), 0);
  EXPECT_THAT(caller.Type("100 main st port"), ElementsAre(HasSubstr("Port Example")));
  ASSERT_EQ(KX_EndSearch(caller), 0);
  EXPECT_THAT(caller.Type("200 main st apt 5 anytown"), ElementsAre(HasSubstr("Apt 5")));

  int32_t score = -1;
  EXPECT_EQ(KX_GetResult(caller, 0, nullptr, 0, &score, nullptr), 0);
  EXPECT_EQ(score, 0);
  EXPECT_EQ(caller.Detail(0, KX_DETAIL_PARTIAL_ADDRESS), "");
  const Texts lines = caller.Lines();
  EXPECT_THAT(lines, IsSupersetOf({"200 Main St Apt 5", "Anytown NY 12395-2005"}));

  const TestCaller other(*configuration_);
  other.Restore(caller.Detail(0, KX_DETAIL_MONIKER));
  EXPECT_EQ(other.Lines(), lines);

  // So is a street, which comes back without its own text in front.
  ASSERT_EQ(KX_EndSearch(caller), 0);
  caller.Type("broadway new sample");
  other.Restore(caller.Detail(0, KX_DETAIL_MONIKER));
  EXPECT_EQ(other.Lines(), caller.Lines());
}

TEST_P(Searching, SagoraKeepsToTheConstraintOfTheOptionOrElseOfTheSettings) {
  const TestCaller caller(Configured("USAConstraint=L11,CA\n"), "USA", KX_ENGINE_SAGORA);
  const auto find_within = [&](const char* constraint) {
    EXPECT_EQ(KX_EndSearch(caller), 0);
    EXPECT_EQ(KX_SetEngineOptionEx(caller, KX_OPTION_CONSTRAINT, 0, constraint), 0);
    return caller.Type("100 main st");
  };
  EXPECT_THAT(find_within("USA,L11,NY"), ElementsAre(HasSubstr(" NY "), HasSubstr(" NY ")));
  EXPECT_THAT(find_within(nullptr), ElementsAre(HasSubstr(" CA ")));
  EXPECT_THAT(find_within("AUS,L11,VIC"), SizeIs(3));
}

TEST_P(Searching, TheClassifierSortsWordsThatNoDataHave) {
  const TestCaller caller(Configured(), "USA", KX_ENGINE_CLASSIFIER);
  EXPECT_EQ(caller.Find("9999 Nowhere St Anytown NY"), "9999 Nowhere St|Anytown NY");

  ASSERT_EQ(KX_SetEngineOption(caller, KX_OPTION_STATELESS, 1), 0);
  caller.Type("9999 Nowhere St Anytown NY");
  EXPECT_EQ(caller.Detail(0, KX_DETAIL_MONIKER), "");
  const TestCaller other(*configuration_);
  other.Restore(caller.ListMoniker());
  EXPECT_EQ(other.Lines(), caller.Lines());
}

TEST_P(Searching, ATelephoneNumberFindsItsAddress) {
  const TestCaller caller(Configured(), "GBR", KX_ENGINE_KEY_FINDER);
  EXPECT_THAT(caller.Find("01632 960040"), StartsWith("Sample Bakery|40 High Street"));

  // Where an engine is missing, what needs no particular one still works.
  int32_t count = 0;
  ASSERT_EQ(KX_SetEngine(caller, KX_ENGINE_BATCH), 0);
  ASSERT_EQ(KX_SetActiveData(caller, "USA"), 0);
  EXPECT_LT(KX_Search(caller, "123 main st, anytown"), 0);
  EXPECT_EQ(KX_GetExampleCount(caller, &count), 0);
  ASSERT_EQ(KX_SetEngine(caller, KX_ENGINE_KEY_FINDER), 0);
  ASSERT_EQ(KX_SetActiveData(caller, "DEU"), 0);
  EXPECT_EQ(KX_GetExampleCount(caller, &count), 0);
  EXPECT_EQ(KX_Search(caller, "030 123456"), KX_ERR_ENGINE_UNAVAILABLE);
  ASSERT_EQ(KX_SetEngine(caller, KX_ENGINE_TYPEDOWN), 0);
  EXPECT_EQ(KX_GetEngineStatus(caller, KX_ENGINE_KEY_FINDER, &count), 0);
  EXPECT_EQ(count, 0);
}

TEST_P(Searching, VerificationSaysHowFarAnAddressIsRight) {
  const TestCaller caller(Configured(), "GBR", KX_ENGINE_VERIFICATION);
  caller.Type("12 High Street|Anytown|AB1 2CD");
  EXPECT_EQ(caller.Status(KX_STATUS_VERIFY_LEVEL), KX_VERIFY_VERIFIED);
  EXPECT_THAT(caller.Detail(0, KX_DETAIL_MATCH_CODE), testing::MatchesRegex("R9[0-9a-f]{26}"));
  EXPECT_EQ(caller.Detail(0, KX_DETAIL_POSTCODE), "AB1 2CD");
  EXPECT_EQ(caller.Detail(0, KX_DETAIL_PARTIAL_ADDRESS), "12 High Street, Anytown, AB1 2CD");
  EXPECT_EQ(KX_GetUnusedInput(caller, 0, 0, KX_UNUSED_TEXT, nullptr, nullptr, 0),
            KX_ERR_BAD_PARAMETER);
  ASSERT_EQ(KX_SetActiveLayout(caller, "Letter"), 0);
  EXPECT_EQ(caller.Lines(), kLetter);

  ASSERT_EQ(KX_EndSearch(caller), 0);
  caller.Type("High Street|Anytown");
  EXPECT_EQ(caller.Status(KX_STATUS_VERIFY_LEVEL), KX_VERIFY_STREET_PARTIAL);
  EXPECT_TRUE(caller.State() & KX_STATE_STEP_IN_SAFE);
  caller.StepIn();
  caller.Type("12");
  EXPECT_EQ(caller.Lines(), kLetter);
}

TEST_P(Searching, TheBatchEngineSearchesTheCountryThatEachAddressNames) {
  const TestCaller caller(Configured("CountryBase=GBR IRL\n"), "SPOT", KX_ENGINE_BATCH);
  int32_t layouts = 0;
  EXPECT_EQ(KX_GetLayoutCount(caller, &layouts), 0);
  EXPECT_GE(layouts, 5);
  const std::array<const char*, 3> cases[] = {
      {"18 Sample Road, Dublin 4, Ireland", "IRL", "18 Sample Road"},
      {"12 High Street, Anytown, AB1 2CD", "GBR", "12 High Street"},
  };
  for (const auto& [text, data, line] : cases) {
    EXPECT_THAT(caller.Type(text), ElementsAre(StartsWith("Match type")));
    EXPECT_EQ(caller.Detail(0, KX_DETAIL_DATA_ID), data);
    EXPECT_THAT(caller.Lines(), Contains(HasSubstr(line)));
  }
  EXPECT_EQ(caller.ActiveData(), "SPOT");

  caller.Type("Zzyzx Lodge, 12 High Street, Anytown, AB1 2CD");
  std::string unused;
  EXPECT_EQ(UPIGetUnusedInput(caller, 0, 0, KX_UNUSED_TEXT, nullptr, &unused), 0);
  EXPECT_THAT(unused, testing::StrCaseEq("Zzyzx Lodge"));
}

TEST_P(Searching, RawElementsComeOneByOneAndAsXml) {
  const TestCaller caller(Configured());
  caller.Type("12 high street, newtown");
  int32_t count = 0, information = 0;
  ASSERT_EQ(KX_GetRawElementCount(caller, 0, &count), 0);
  Texts values;
  for (int32_t i = 0; i < count; ++i) {
    values.push_back(caller.TextOf([&](char* text, int32_t room) {
      return KX_GetRawElement(caller, i, nullptr, 0, text, room);
    }));
  }
  EXPECT_THAT(values, IsSupersetOf({"12", "Anytown(Newtown)", "AB1 2CD"}));

  std::string xml(100000, '#');
  ASSERT_EQ(KX_GetRawElementEx(caller, 0, xml.data(), 100000, &information), 0);
  xml = xml.c_str();
  EXPECT_THAT(xml, HasSubstr("<Code>L21</Code>\n    <Value>Anytown</Value>\n"
                             "    <Alias MatchNum=\"1\">Newtown</Alias>"));
  EXPECT_THAT(xml, HasSubstr("532100</Value>"));
  std::string cut(xml.size(), '#');
  EXPECT_EQ(
      KX_GetRawElementEx(caller, 0, cut.data(), static_cast<int32_t>(cut.size()), &information),
      KX_ERR_TRUNCATED);
  EXPECT_EQ(cut.c_str(), xml.substr(0, xml.size() - 1));

  ASSERT_EQ(KX_SetActiveData(caller, "DEU"), 0);
  caller.Type(
      "b\xE4"
      "ckerei beispiel");
  ASSERT_EQ(UPIGetRawElementEx(caller, 0, &xml, nullptr), 0);
  EXPECT_THAT(xml, HasSubstr("Bäckerei"));
}

TEST_P(Searching, ABorrowerFindsNothingOfTheOneBefore) {
  const TestCaller first(Configured()), second(*configuration_);
  ASSERT_EQ(KX_SetActiveLayout(first, "Letter"), 0);
  ASSERT_EQ(KX_SetEngineOption(first, KX_OPTION_THRESHOLD, 5), 0);
  first.Type("high street");
  first.StepIn();
  ASSERT_EQ(KX_EndSearch(first), 0);

  EXPECT_EQ(second.Find(kHighStreetSearch), kHighStreetAddress);
  second.Type("high street");
  EXPECT_THAT(second.StepIn(), SizeIs(7));
}

TEST_P(Searching, AWrongLayoutShowsAtTheNextCallAndCanBeMended) {
  const TestCaller caller(Configured());
  ASSERT_EQ(KX_SetActiveLayout(caller, "Letter"), 0);
  ASSERT_EQ(KX_SetActiveData(caller, "usa"), 0);
  EXPECT_EQ(KX_Search(caller, "main st"), KX_ERR_BAD_LAYOUT);
  ASSERT_EQ(KX_SetActiveData(caller, "AUS"), 0);
  int32_t count = 0;
  EXPECT_EQ(KX_GetLayoutCount(caller, &count), 0);
  EXPECT_EQ(count, 3);

  ASSERT_EQ(KX_SetActiveLayout(caller, ""), 0);
  ASSERT_EQ(KX_SetActiveData(caller, "GBR"), 0);
  const Texts streets = caller.Type("high street");
  EXPECT_EQ(caller.ActiveLayout(), "( Orvo standard layout )");
  EXPECT_EQ(KX_SetActiveLayout(caller, "none"), KX_ERR_BAD_LAYOUT);
  EXPECT_EQ(KX_SetActiveData(caller, "XYZ"), KX_ERR_DATA_UNAVAILABLE);
  EXPECT_EQ(caller.ActiveLayout(), "( Orvo standard layout )");
  EXPECT_EQ(caller.Entries(), streets);
}

TEST_P(Searching, LayoutsAreDescribedAndShownWithExamples) {
  const TestCaller caller(Configured());
  ASSERT_EQ(KX_SetActiveLayout(caller, "Customer form"), 0);
  int32_t number = 0, lines = 0;
  std::string text;
  EXPECT_EQ(UPIGetLayoutInfo(caller, kLayoutLineCount, &number, nullptr), 0);
  EXPECT_EQ(number, 6);
  EXPECT_EQ(UPIGetLayoutLineInfo(caller, 1, kLineWidth, &number, nullptr), 0);
  EXPECT_EQ(number, 60);
  EXPECT_EQ(UPIGetLayoutLineInfo(caller, 6, kLineLabel, nullptr, &text), KX_ERR_BAD_INDEX);

  ASSERT_EQ(KX_GetExampleCount(caller, &number), 0);
  EXPECT_EQ(KX_FormatExample(caller, number, nullptr, 0, &lines, nullptr), KX_ERR_BAD_INDEX);
  ASSERT_EQ(KX_FormatExample(caller, 1, nullptr, 0, &lines, nullptr), 0);
  EXPECT_EQ(lines, 6);
  EXPECT_EQ(UPIGetFormattedLine(caller, 3, &text, nullptr, nullptr), 0);
  EXPECT_THAT(text, StartsWith("AB"));
}

TEST_P(Searching, ExtraDataAreGivenWholeWithTheirItemsApart) {
  const TestCaller caller(Configured());
  ASSERT_EQ(KX_SetActiveLayout(caller, "Meters"), 0);
  const auto find = [&](const char* text) {
    EXPECT_EQ(KX_Search(caller, text), 0);
    caller.Lines();
    std::string items;
    int32_t count = 0, line = 0;
    EXPECT_EQ(UPIGetAddenzaLineCount(caller, &count), 0);
    EXPECT_EQ(UPIGetAddenzaLine(caller, count - 1, &items, &line), 0);
    EXPECT_EQ(UPIGetAddenzaLine(caller, count, nullptr, nullptr), KX_ERR_BAD_INDEX);
    EXPECT_EQ(KX_EndSearch(caller), 0);
    return std::to_string(count) + " " + std::to_string(line) + " " + items;
  };
  EXPECT_EQ(find("12 station road, anytown"),
            "1 3 4217700302|4217700312\x12"
            "1300031560028|1300031560121|1300031560139");
  EXPECT_EQ(find("hilltop, anytown"),
            "1 3 \x12"
            "1300031560148|1300031560157");
}

TEST_P(Searching, SystemCommandsListTheirLinesUntilTheSearchIsEnded) {
  const TestCaller caller(Configured("SystemPrefix=SYS\n"));
  const Texts information = caller.Type("|sys:Sys|more");
  EXPECT_THAT(information,
              IsSupersetOf({StartsWith("Program: zelcore"), StartsWith("Libraries: KX")}));
  EXPECT_EQ(caller.Type("high street"), information);
  EXPECT_EQ(KX_StepIn(caller, 0), KX_ERR_BAD_STEP);

  const std::pair<const char*, std::string> cases[] = {
      {"SYS:", "not suitable for stepping into"},
      {"SYS:ServerList", OverTcp() ? port_.Address() : "KXLOCAL:"},
      {"SYS:ServerL", "Unknown command or incorrect command format"},
      {"SYS:shut", "Setting ShutdownIfInactive"},
      {"SYS:shut", "ShutdownIfInactive already set"},
  };
  for (const auto& [command, line] : cases) {
    ASSERT_EQ(KX_EndSearch(caller), 0);
    EXPECT_THAT(caller.Type(command), Contains(HasSubstr(line)));
  }
}

}  // namespace
}  // namespace api
