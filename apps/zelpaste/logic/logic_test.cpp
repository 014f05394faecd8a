// The wizard's work without its pages, on the sample installation.
#include <gmock/gmock.h>

#include "apps/zelpaste/logic/generate.h"
#include "apps/zelpaste/logic/item_analysis.h"
#include "apps/zelpaste/logic/line_settings.h"
#include "apps/zelpaste/logic/mappings.h"
#include "apps/zelpaste/testing/sample_state.h"
#include "kernel/error.h"
#include "kernel/files/file.h"

namespace zelpaste {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using Texts = std::vector<std::string>;

const Texts kTowns = {"Anytown", "Glen Example", "Newport Sample", "Samplebury"};

// Unsuitable lines end in "!".
Texts PasteLineTexts(LSTState& state) {
  LSTBuildPasteLineList(state);
  Texts texts;
  for (const LSTPasteLine& line : state.ghListPastelines) {
    texts.push_back(line.text + (line.unsuitable ? "!" : ""));
  }
  return texts;
}

using Lists = OnTheSample;

TEST_F(Lists, TheSampleOffersItsOrderForm) {
  EXPECT_EQ(state_.ghCountryList.size(), 24u);
  EXPECT_EQ(state_.ghCountryList.front().name, "Australia");
  EXPECT_THAT(state_.ghLayoutList, ElementsAre("Orders"));
  EXPECT_THAT(PasteLineTexts(state_),
              ElementsAre("Line 1: Organisation", "Line 2: <auto>!", "Line 3: Town",
                          "Line 4: Postcode", "Line 5: <addenza>!"));
}

TEST_F(Lists, AMappingKeepsItsWholeIdAndFindsItsDataByTheSet) {
  Open("[KXDefault]\nInstalledData=gbr," ZEL_SAMPLE_DATA
       "\n"
       "DataMappings=GBR,New,GBR\n+gbr_0001,Old,GBR+GBRNAM\n+XYZ,,GBR\n"
       "[Orders]\nGBR_0001Configured=1\nGBR_0001AddressLineCount=1\nGBR_0001AddressLine1=L11\n"
       "[Other]\nGBRConfigured=1\nGBRAddressLineCount=1\n"
       "[Empty]\nGBR_0001Configured=1\nAddressLineCount=1\n"
       "[kxformatpreview]\nGBR_0001Configured=1\nGBR_0001AddressLineCount=1\n",
       "GBR_0001");
  EXPECT_EQ(state_.ghCountryList.size(), 2u);
  EXPECT_THAT(kernel_.Log(), HasSubstr("Bad INI format in key InstalledCountries:XYZ,,GBR"));
  EXPECT_THAT(state_.ghLayoutList, ElementsAre("Orders"));
  EXPECT_THAT(PasteLineTexts(state_), ElementsAre("Line 1: County"));

  ASSERT_EQ(LSTWriteMappings(state_), 0);
  EXPECT_THAT(kernel::IniToText(state_.server), HasSubstr("\nGBR_0001PasteConvert3=Yes\n"));
}

TEST_F(Lists, WithoutDataLinesHavePlainNames) {
  Open("[KXDefault]\nDataMappings=GBR,UK,GBR\n[Orders]\nGBRConfigured=1\nGBRAddressLineCount=9\n");
  EXPECT_EQ(PasteLineTexts(state_).front(), "Paste line 1");
  Set("GBRAddressLineCount", {"12"});
  EXPECT_EQ(PasteLineTexts(state_).front(), "Paste line 01");
  EXPECT_THAT(kernel_.Log(), HasSubstr("Error opening datastore file INI."));

  Open("[Merrow Batch Session]\nDataMappings=USA,States,USA\n");
  EXPECT_EQ(state_.ghCountryList.front().name, "States");

  Open("[Orders]\nConfigured=1\nAddressLineCount=2\n");
  EXPECT_EQ(state_.ghCountryList.front().name, "<no countries defined>");
  EXPECT_THAT(state_.ghLayoutList, ElementsAre("<no layout defined>"));
  EXPECT_THAT(PasteLineTexts(state_), IsEmpty());
}

TEST_F(Lists, OnlyALineOfOneElementIsSuitable) {
  state_.dataSetSettings = kernel::IniFromText(
      "[GBR]\nPlaceLevels=3,2,3,1\n+$-County[-] Name[Kind,Shire\n+@Towns,Town,\\\n+*Post town\n");
  const std::pair<const char*, const char*> kCases[] = {
      {"W5,TSt. town,L21,W100", "Line 1: Town"},
      {"\"c/o \", l22 ,N11", "Line 1: Post town"},
      {"L11", "Line 1: County"},
      {"L111#", "Line 1: Aliased County (Name)"},
      {"X12", "Line 1: Three character ISO country code"},
      {"L12#,X13", "Line 1: Aliased Shire, Two character ISO country code!"},
      {"L21,WLSGRD.Easting", "Line 1: Town, <addenza>!"},
      {"...", "Line 1: [...]!"},
      {"W40", "Line 1: <auto>!"},
      {"X11", "Paste line 1!"},
      {"L113", "Paste line 1!"},
      {"L13", "Paste line 1!"},
      {"L23", "Paste line 1!"},
      {"L31", "Paste line 1!"},
      {"L41", "Paste line 1!"},
      {"L01", "Paste line 1!"},
      {"L21,L2", "Paste line 1!"},
      {"L", "Paste line 1!"}};
  for (const auto& [line, text] : kCases) {
    Set("GBRAddressLine1", {line});
    EXPECT_EQ(PasteLineTexts(state_).front(), text) << line;
  }
}

TEST_F(Lists, AChangedLineIsWarnedOfUnlessItMeansTheSame) {
  const auto warning = [this](const char* stored) {
    state_.addressLine = stored;
    return LSTCheckAddressLine(state_).value_or("");
  };
  EXPECT_EQ(warning("C11"), "") << "nothing was stored";
  EXPECT_EQ(state_.addressLine, "W30,TTown,L21");

  state_.hasStoredAddressLine = true;
  EXPECT_EQ(warning("TCity,L21,W9"), "");
  EXPECT_THAT(warning("L11,..."), HasSubstr("\n\nFrom:\tCounty,\n\t[...]\nTo:\tTown\n\nPlease"));
  EXPECT_THAT(warning("A.B"), HasSubstr("From:\tA.B\nTo:\tW30,TTown,L21\n"));
  KXIniClose(state_.dataSetSettings);
  EXPECT_THAT(warning("L21"), HasSubstr("configuration program.\n\nPlease"));
}

using OwnFile = OnTheSample;

TEST_F(OwnFile, ALineIsRememberedAsLongAsItHasMappings) {
  const std::string others = "[Orders]\nGBR_000103ItemUp=a\nGBR003ItemUp=b\nGBN03ItemUp=c\n";
  state_.own = kernel::IniFromText(others);
  const LSTTraversalKeys keys = state_.workKeys = {"{ctrl + home}", "k", "j", false};
  state_.contentsIndex = 4;
  ASSERT_EQ(LSTWriteLineKeys(state_), 0);
  ASSERT_EQ(LSTWriteMappings(state_), 0);
  LSTBuildPasteLineList(state_);
  ASSERT_EQ(LSTPruneLineKeys(state_), 0);
  EXPECT_EQ(kernel::IniToText(state_.own),
            others +
                "GBR03ItemFirst={ctrl + home}\nGBR03ItemUp=k\nGBR03ItemDown=j\n"
                "GBR03ItemIndex=No\nGBR03ContentsIndex=4\nGBR03AddressLine=\n");
  LSTReadLineKeys(state_);
  EXPECT_EQ(state_.storedKeys, keys);
  EXPECT_TRUE(state_.hasStoredAddressLine);

  ASSERT_EQ(LSTDeleteMappings(state_), 0);
  ASSERT_EQ(LSTPruneLineKeys(state_), 0);
  EXPECT_EQ(kernel::IniToText(state_.own), others);
  LSTReadLineKeys(state_);
  EXPECT_EQ(state_.workKeys, LSTTraversalKeys());
  EXPECT_EQ(state_.contentsIndex, 1u);
}

TEST_F(OwnFile, ContentsComeBackAsTheyWereAndTheirCountNeverFalls) {
  const Texts odd = {"", "+44", "; none", "[x]", "a=b", "", std::string(600, 'x')};
  ASSERT_EQ(LSTWriteListboxLayout(state_, odd, 5), 0);
  ASSERT_EQ(LSTWriteListboxLayout(state_, kTowns, 1), 0);
  ASSERT_EQ(LSTWriteListboxLayout(state_, {}, 1), 0);
  state_.own = kernel::IniFromText(kernel::IniToText(state_.own));

  EXPECT_EQ(ContentsCount(state_), 5u);
  EXPECT_EQ(LSTReadListboxLayout(state_, 5), odd);
  EXPECT_EQ(LSTReadListboxLayout(state_, 1), kTowns);
  EXPECT_THAT(LSTReadListboxLayout(state_, 2), IsEmpty());
}

TEST_F(OwnFile, TwoCopiesOfTheProgramKeepWhatTheOtherHasStored) {
  LSTState other = state_;
  for (LSTState* copy : {&state_, &other}) {
    copy->ownPath = kernel_.folder.Path("zelpaste.ini");
    ASSERT_EQ(ReadOwnFile(*copy), 0);
  }
  const auto begin = [](LSTState& copy, uint32_t line, const Texts& entries) {
    ASSERT_EQ(ReadNewContents(copy), 0);
    copy.wizardLine.number = line;
    copy.contentsIndex = ContentsCount(copy) + 1;
    ASSERT_EQ(LSTWriteListboxLayout(copy, entries, copy.contentsIndex), 0);
  };
  const auto finish = [](LSTState& copy) {
    ASSERT_EQ(LSTWriteLineKeys(copy), 0);
    ASSERT_EQ(LSTWriteMappings(copy), 0);
    ASSERT_EQ(SaveOwnFile(copy), 0);
    LSTBuildPasteLineList(copy);
    ASSERT_EQ(LSTPruneLineKeys(copy), 0);
  };
  begin(other, 4, {"AB1"});
  begin(state_, 3, kTowns);
  finish(other);
  finish(state_);
  begin(other, 1, {"Acme"});
  finish(other);

  ASSERT_EQ(ReadOwnFile(state_), 0);
  for (const auto& [line, entries] :
       {std::pair<uint32_t, Texts>{4, {"AB1"}}, {3, kTowns}, {1, {"Acme"}}}) {
    state_.selectedLine.number = line;
    LSTReadLineKeys(state_);
    EXPECT_EQ(LSTReadListboxLayout(state_, state_.contentsIndex), entries) << line;
  }
}

TEST_F(OwnFile, ALineIsRememberedUntilTheCopyThatMadeItSavesItsMappings) {
  state_.ownPath = kernel_.folder.Path("zelpaste.ini");
  ASSERT_EQ(ReadOwnFile(state_), 0);
  LSTState other = state_;
  other.own = other.ownAsRead = {};
  state_.workKeys.down = "j";
  ASSERT_EQ(LSTWriteLineKeys(state_), 0);
  ASSERT_EQ(LSTWriteMappings(state_), 0);
  ASSERT_EQ(SaveOwnFile(state_), 0);

  const auto read_and_save = [&] {
    ASSERT_EQ(KXIniOpen(other.server, other.serverPath.c_str()), 0);
    ASSERT_EQ(ReadOwnFile(other), 0);
    LSTBuildPasteLineList(other);
    ASSERT_EQ(LSTPruneLineKeys(other), 0);
    ASSERT_EQ(SaveOwnFile(other), 0);
    LSTReadLineKeys(other);
  };
  read_and_save();
  EXPECT_EQ(other.storedKeys.down, "{down}");
  Texts missing;
  ASSERT_EQ(SaveServerFile(state_, &missing), 0);
  read_and_save();
  EXPECT_EQ(other.storedKeys.down, "j");

  ASSERT_EQ(LSTDeleteMappings(other), 0);
  ASSERT_EQ(LSTPruneLineKeys(other), 0);
  ASSERT_EQ(SaveOwnFile(other), 0);
  EXPECT_THAT(kernel_.folder.Read("zelpaste.ini"), Not(HasSubstr("ItemDown")));
}

TEST_F(OwnFile, ImportTakesPlainTextOfEitherCharacterSet) {
  const std::pair<std::string, Texts> kCases[] = {
      {"K\xF6ln\r\n\r\nBonn", {"K\xF6ln", "Bonn"}},
      {"\xEF\xBB\xBFK\xC3\xB6ln\n\nBonn\n", {"K\xF6ln", "Bonn"}},
      {"Łódź\nKöln\nΑθήνα", {"L\xF3\x64z", "K\xF6ln", "\x90\x90\x90\x90\x90"}},
      {std::string("\xFF\xFEK\0\xF6\0l\0n\0", 10), {"K\xF6ln"}},
      {std::string("K\0o\0", 4), {}}};
  for (const auto& [content, expected] : kCases) {
    KXFileHandle handle = -1;
    const std::string name = kernel_.folder.Write("towns.txt", content);
    ASSERT_EQ(KXFileOpen(nullptr, nullptr, name.c_str(), nullptr, kFileRead, &handle), 0);
    const kernel::File file(handle);
    Texts entries, changed;
    EXPECT_EQ(ImportEntries(handle, entries, changed), expected.empty() ? kReadFailed : 0);
    EXPECT_EQ(entries, expected);
    EXPECT_EQ(changed, entries.size() == 3 ? Texts({entries[0], entries[2]}) : Texts());
  }
}

using Mappings = OnTheSample;

TEST_F(Mappings, NarrowOutputsComeBeforeWideOnes) {
  const Texts ordered = {"\xC4rzen", "lon", "London", "lond*", "lon?on", "lon*", "?", "*"};
  for (size_t a = 0; a < ordered.size(); ++a) {
    for (size_t b = 0; b < ordered.size(); ++b) {
      EXPECT_EQ(LSTCompareOutputs(ordered[a], ordered[b]) <=> 0, a <=> b) << a << " " << b;
    }
  }
  EXPECT_EQ(LSTCompareOutputs("LON?O*", "lon?o*"), 0);
}

TEST_F(Mappings, LoadingRemakesKeysAndLeavesOutWhatCannotBeUsed) {
  ASSERT_EQ(LSTWriteListboxLayout(state_, kTowns, 1), 0);
  state_.storedKeys.indexing = false;
  Set("GBRPasteConvert3", {"Yes", "* = {=1 tab}", "Sbury={home}{down 3}", "SBURY = x", "no sign",
                           "a*b = x", "nothing = "});
  LSTLoadMappings(state_);

  EXPECT_THAT(state_.ghListMapping, ElementsAre(LSTMapping{"Sbury", "{home}S", "Samplebury"},
                                                LSTMapping{"*", "{=1 tab}", ""}));
  EXPECT_FALSE(AreAllIdentical(state_));
  for (const char* logged : {"Ignoring.\nSBURY  <--  x", "INI.\nno sign",
                             "Bad wildcard. Ignoring.\na*b", "Ignoring.\nnothing"}) {
    EXPECT_THAT(kernel_.Log(), HasSubstr(logged));
  }

  Set("GBRPasteConvert3", {"No", "* = x"});
  LSTLoadMappings(state_);
  EXPECT_EQ(state_.ghListMapping.size(), kTowns.size());
  EXPECT_TRUE(AreAllIdentical(state_));

  ASSERT_EQ(LSTWriteListboxLayout(state_, {"", "  a=b "}, 1), 0);
  LSTResetMappings(state_);
  EXPECT_TRUE(AreAllIdentical(state_));
}

TEST_F(Mappings, TheyFollowTheirEntriesThroughAnEditOfTheContents) {
  ASSERT_EQ(LSTWriteListboxLayout(state_, {"AL", "AK", "NY", "TX"}, 1), 0);
  Set("GBRPasteConvert3",
      {"Yes", "Alabama = {home}", "Alaska = {home}A", "New York = {home}N", "Texas = {home}T"});
  RememberContents(state_);
  LSTReadLineKeys(state_);

  ASSERT_EQ(LSTWriteListboxLayout(state_, {"AA", "AL", "AK", "N.Y."}, 1), 0);
  LSTLoadMappings(state_);
  EXPECT_THAT(state_.ghListMapping,
              ElementsAre(LSTMapping{"AA", "{home}", "AA"}, LSTMapping{"Alabama", "{home}A", "AL"},
                          LSTMapping{"Alaska", "{home}AA", "AK"},
                          LSTMapping{"New York", "{home}N", "N.Y."}));
}

TEST_F(Mappings, AnotherLineWithTheSameContentsKeepsItsEntriesAndGetsTheNewOne) {
  ASSERT_EQ(LSTWriteListboxLayout(state_, {"AL", "NY"}, 1), 0);
  Set("GBRPasteConvert4", {"Yes", "New York = {home}{down 1}", "? = {esc}"});
  state_.workKeys.indexing = false;
  state_.wizardLine.number = 4;
  ASSERT_EQ(LSTWriteLineKeys(state_), 0);
  state_.wizardLine.number = 3;
  RememberContents(state_);

  ASSERT_EQ(LSTWriteListboxLayout(state_, {"AK", "AL", "NY"}, 1), 0);
  ASSERT_EQ(MoveMappingsOfOthers(state_), 0);
  EXPECT_THAT(kernel::IniLines(state_.server, "Orders", "GBRPasteConvert4"),
              ElementsAre("Yes", "AK = {home}", "New York = {home}{down 2}", "? = {esc}"));
  EXPECT_EQ(state_.unsaved.size(), 1u);
}

TEST_F(Mappings, NoLineIsWrittenThatWouldSelectAWrongEntry) {
  const std::string longest(kLongestMappingLine - sizeof " = {home}{down 3}" + 1, 'y');
  state_.workKeys.indexing = false;
  ASSERT_EQ(LSTWriteListboxLayout(state_, {"a=b*c", "x", "X", longest, longest + "y"}, 1), 0);
  LSTResetMappings(state_);
  ASSERT_EQ(LSTWriteMappings(state_), 0);
  EXPECT_THAT(
      kernel::IniLines(state_.server, "Orders", "GBRPasteConvert3"),
      ElementsAre("Yes", "a?b?c = {home}", "x = {home}{down 1}", longest + " = {home}{down 3}"));
}

TEST_F(Mappings, SavingChangesOnlyItsKeysInTheFileAsItIsNow) {
  const std::string orders = "[Orders]\nGBRAddressLineCount=4\n";
  Open("[KXDefault]\nDataMappings=GBR,UK,GBR\n" + orders +
           "GBRPasteConvert4=Yes\n+B = x\n[Gone]\nGBRAddressLineCount=3\n"
           "[Shared]\nGBRAddressLineCount=3\n",
       "GBR");
  state_.ghListMapping = {{"A", "{home}", "A"}};
  ASSERT_EQ(LSTWriteMappings(state_), 0);
  state_.selectedLine.number = 4;
  ASSERT_EQ(LSTDeleteMappings(state_), 0);
  for (const char* removed : {"Gone", "Shared"}) {
    state_.layout = removed;
    ASSERT_EQ(LSTWriteMappings(state_), 0);
  }

  Texts missing;
  std::filesystem::remove(state_.serverPath);
  EXPECT_EQ(SaveServerFile(state_, &missing), kFileNotFound);

  const std::string others = "[New]\nA=1\n[Shared]\nUSAAddressLineCount=3\n";
  kernel_.folder.Write("kxwserve.ini", "; Mine\n" + orders +
                                           "GBRPasteConvert4=Yes\n+B = x\n"
                                           "GBRPasteConvert1=Yes\n" +
                                           others);
  ASSERT_EQ(SaveServerFile(state_, &missing), 0);
  EXPECT_EQ(
      kernel_.folder.Read("kxwserve.ini"),
      kernel::FileLines("; Mine\n" + orders +
                        "GBRPasteConvert1=Yes\nGBRPasteConvert3=Yes\n+A = {home}\n" + others));
  EXPECT_THAT(missing, ElementsAre("Gone", "Shared"));
  EXPECT_THAT(state_.unsaved, IsEmpty());
}

TEST_F(Mappings, TheyGoWhereTheEditorHasMovedTheirLine) {
  state_.ghListMapping = {{"A", "{home}", "A"}};
  ASSERT_EQ(LSTWriteMappings(state_), 0);
  state_.workKeys.down = "j";
  state_.addressLine = "W30,TTown,L21";
  ASSERT_EQ(LSTWriteLineKeys(state_), 0);
  state_.wizardLine.number = 4;
  state_.ghListMapping = {{"B", "{home}", "B"}};
  ASSERT_EQ(LSTWriteMappings(state_), 0);

  KXIni others = kernel::IniCopy(state_.serverAsRead);
  for (const auto& [key, value] : {std::pair("GBRAddressLineCount", "5"),
                                   {"GBRAddressLine3", "W60"},
                                   {"GBRAddressLine4", "W30,TTown,L21"},
                                   {"GBRAddressLine5", "W20,GBRGRD.Easting"}}) {
    ASSERT_EQ(kernel::IniSetLines(others, "Orders", key, {value}), 0);
  }
  kernel_.folder.Write("kxwserve.ini", kernel::IniToText(others));

  Texts missing;
  ASSERT_EQ(SaveServerFile(state_, &missing), 0);
  EXPECT_THAT(missing, ElementsAre("Orders, line 4"));
  const auto saved = [&](const char* key) {
    return kernel::IniLines(state_.server, "Orders", key);
  };
  EXPECT_THAT(saved("GBRPasteConvert3"), IsEmpty());
  EXPECT_THAT(saved("GBRPasteConvert4"), ElementsAre("Yes", "A = {home}"));

  LSTBuildPasteLineList(state_);
  ASSERT_EQ(LSTPruneLineKeys(state_), 0);
  state_.selectedLine.number = 4;
  LSTReadLineKeys(state_);
  EXPECT_EQ(state_.storedKeys.down, "j");
}

class GenerationThreads : public OnTheSample {
 protected:
  Texts Generate(const char* line, uint16_t recommended, uint16_t depth) {
    state_.addressLine = line;
    Generation generation;
    Texts outputs;
    EXPECT_EQ(generation.Prepare(state_), 0);
    EXPECT_EQ(generation.RecommendedDepth(), recommended);
    EXPECT_EQ(generation.Start(depth), 0);
    EXPECT_EQ(generation.Finish(&outputs), 0);
    return outputs;
  }
};

TEST_F(GenerationThreads, TheTownsAreFoundAndEachCanBeSelected) {
  const Texts towns = Generate("W30,TTown,L21", 3, 3);
  EXPECT_THAT(towns,
              ElementsAre("Anytown", "Glen Example", "Newport Sample", "Newtown", "Samplebury"));
  for (int32_t town = 0; town < std::ssize(towns); ++town) {
    EXPECT_EQ(LSTSimulateKeys(towns, {}, LSTMakeKeys(towns, {}, town)), town);
  }

  EXPECT_EQ(Generate("L21", 3, 20), towns);
  EXPECT_THAT(Generate("L21", 3, 2), Not(testing::Contains("Anytown")));
  EXPECT_THAT(Generate("X12", 1, 1), ElementsAre("GBR"));
  EXPECT_THAT(Generate("X12", 1, 0), IsEmpty());
}

TEST_F(GenerationThreads, OnlyPlacesAndCountriesOfTheDataCanBeListed) {
  const std::pair<const char*, KXStatus> kCases[] = {{"W9,S11", kTooManyOutputs},
                                                     {"W40,TStreet", kNotPossible},
                                                     {"L2", kNotPossible},
                                                     {"L91", datafiles::kNoSuchPosition}};
  for (const auto& [line, status] : kCases) {
    state_.addressLine = line;
    EXPECT_EQ(Generation().Prepare(state_), status) << line;
  }
}

TEST(Outputs, AWalkThatIsToldToStopGoesNoFurther) {
  const TestKernel kernel;
  std::unique_ptr<LL2Search> search;
  ASSERT_EQ(LL2Search::Open("GBR", ZEL_SAMPLE_DATA, nullptr, &search), 0);
  WalkProgress progress = {.stop = true};
  Outputs outputs;
  EXPECT_EQ(LSTWalkData(*search, {datafiles::kCountry, 0, 0}, 3, outputs, progress), 0);
  EXPECT_THAT(outputs, IsEmpty());
}

TEST(Outputs, AlternativeNamesCountButOtherFormsDoNot) {
  const std::pair<const char*, Outputs> kCases[] = {{"Old\x11Town\x05New", {"Old Town", "New"}},
                                                    {"One\x0BOther\x05Two", {"One"}},
                                                    {"\x05Two", {}}};
  for (const auto& [text, expected] : kCases) {
    LL2Data data;
    const DDFElementCode town = {datafiles::kPlace, 1, 0};
    LL2AddAddressElement(data, 1, town, text);
    Outputs outputs;
    EXPECT_TRUE(LSTCollectTags(data, town, &outputs));
    EXPECT_EQ(outputs, expected);
  }
}

TEST(Outputs, ListsAreComparedWithoutCase) {
  Texts outputs = {"AYR", "Aberdeen", "de Panne"};
  SortWithoutCase(outputs);
  EXPECT_EQ(FirstDifference(outputs, {"aberdeen", "Ayr", "De Panne"}), std::nullopt);
  EXPECT_EQ(FirstDifference(outputs, {"Aberdeen", "Ayr", "Dover"}), 2u);
  EXPECT_EQ(FirstDifference(outputs, {"Aberdeen", "Ayr"}), 1u);
  EXPECT_EQ(FirstDifference(outputs, {}), 0u);
}

}  // namespace
}  // namespace zelpaste
