// What those rely on who verify whole files: an address gets the same answer whatever was searched
// before it or beside it, and nothing that a line holds can stop the run.
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>
#include <thread>

#include "api/testing/test_caller.h"

namespace api {
namespace {

using Answers = std::map<std::string, std::string>;

// The number of lines, 14, has no common factor with the steps 1, 3 and 13 that the tests use, so
// each run reaches every line. With 15 lines, a step of 3 would reach only five of them. The lines
// must differ, being the keys of Answers.
const Texts kLines = {
    "12 High Street, Anytown, AB1 2CD",
    "12 hgh st, anytwn",
    "Flat 2, 25 High Street, Anytown",
    "999 High Street, Anytown, AB1 2CD",
    "12, AB1 2CD",
    "12 High Street",
    "High Street, Anytown",
    "Anytown",
    "Sample Bakery, Anytown",
    "PO Box 77, Anytown",
    "rear door, 7 Station Road, Anytown",
    "12 High Street, Anytown, ZZ9 9ZZ",
    "1 Nowhere Lane, Nowhere",
    "?",
};

// The match code and the formatted address, or the error.
std::string AnswerTo(const TestCaller& caller, const std::string& line) {
  std::string answer = std::to_string(KX_Search(caller, line.c_str()));
  answer += " " + caller.Detail(0, KX_DETAIL_MATCH_CODE);
  for (const std::string& text : caller.Lines()) answer += "|" + text;
  EXPECT_EQ(KX_EndSearch(caller), 0);
  return answer;
}

// The lines from the given one on, in steps of that many.
Answers AnswersInOrder(const TestConfiguration& configuration, size_t first, size_t step) {
  const TestCaller caller(configuration, "GBR", KX_ENGINE_BATCH);
  Answers answers;
  for (size_t i = 0; i < kLines.size(); ++i) {
    const std::string& line = kLines[(first + i * step) % kLines.size()];
    answers[line] = AnswerTo(caller, line);
  }
  return answers;
}

TEST(BatchThreads, AnAnswerDependsNeitherOnTheOrderNorOnOtherThreads) {
  const TestConfiguration configuration("UseLocalComms=Yes\n");
  const Answers expected = AnswersInOrder(configuration, 0, 1);
  EXPECT_THAT(expected.at(kLines[0]), testing::StartsWith("0 R9"));
  EXPECT_EQ(AnswersInOrder(configuration, 0, kLines.size() - 1), expected);

  // Declared after expected and configuration, so the threads are joined before either goes and
  // before the library is shut down.
  std::vector<std::jthread> threads;
  for (size_t first = 0; first < 8; ++first) {
    threads.emplace_back(
        [&, first] { EXPECT_EQ(AnswersInOrder(configuration, first, 3), expected); });
  }
}

TEST(Batch, TracingChangesNoAnswer) {
  // The temporary configuration lives until the end of this statement, so the library is shut down
  // here and starts anew with the tracing.
  const Answers expected = AnswersInOrder(TestConfiguration(), 0, 1);
  const TestConfiguration tracing("BatchTrace=7\n",
                                  std::string(TestConfiguration::kSamples) + "EngineLogFile=\n");
  EXPECT_EQ(AnswersInOrder(tracing, 0, 1), expected);
  KX_Shutdown();
  EXPECT_THAT(tracing.Log(), testing::HasSubstr("Sample Bakery"));
}

TEST(Batch, GoesOnAfterLinesThatAreNoAddresses) {
  auto times = [](size_t count, const std::string& text) {
    std::string all;
    while (count-- > 0) all += text;
    return all;
  };
  const TestConfiguration configuration;
  for (const int32_t engine : {KX_ENGINE_BATCH, KX_ENGINE_VERIFICATION}) {
    const TestCaller caller(configuration, "GBR", engine);
    const std::string before = AnswerTo(caller, kLines[0]);
    for (const std::string& line :
         {times(40, "high, "), times(40, "12 "), times(20, "? "), times(300, "?"), times(50, "*"),
          times(10000, "a"), times(2000, "Road "), std::string(",.;:-/'\"()#&")}) {
      // The match code follows the status after a space, as in "0 R9", so an answer without " R"
      // has no such code. The good line is then searched again in the same instance, to show that
      // nothing was left behind.
      EXPECT_THAT(AnswerTo(caller, line), testing::Not(testing::HasSubstr(" R"))) << line;
      EXPECT_EQ(AnswerTo(caller, kLines[0]), before) << line;
    }
  }
}

// The keys of the sample's section for such lists.
std::string MailingListSettings() {
  std::ostringstream sample;
  sample << std::ifstream(ZEL_SAMPLE_DATA "/zelcore.ini").rdbuf();
  // Cut from within a section to the end of the file, so the first keys fall under [Test] when
  // this is passed as settings. Without that key in the sample, substr would throw.
  return sample.str().substr(sample.str().find("InputLineCount"));
}

// Shows the two marks that stand around a suppression item as brackets.
std::string WithBrackets(std::string text) {
  std::ranges::replace(text, '\x13', '[');
  std::ranges::replace(text, '\x14', ']');
  return text;
}

// The lines that have a value.
std::string CleanedEntry(const TestCaller& caller, const std::string& input) {
  if (const int32_t status = KX_Search(caller, input.c_str())) return std::to_string(status);
  std::string entry;
  for (const std::string& line : caller.Lines()) {
    if (!line.empty() && !line.ends_with('=')) entry += (entry.empty() ? "" : "|") + line;
  }
  EXPECT_EQ(KX_EndSearch(caller), 0);
  return WithBrackets(entry);
}

TEST(Batch, CleansAMailingList) {
  const TestConfiguration configuration(MailingListSettings());
  const TestCaller caller(configuration, "GBS", KX_ENGINE_BATCH);
  ASSERT_EQ(KX_SetActiveLayout(caller, "Mailing list"), 0) << Errors();
  // Five fields parted by commas: name, street, town, postcode and telephone number. Empty ones
  // keep their commas, so that the later fields stay in place.
  for (const auto& [input, entry] : std::initializer_list<std::pair<const char*, const char*>>{
           {"a sample,12 high st,anytown,,",
            "Mr Alex Sample|12 High Street, Anytown, AB1 2CD|No mail=[Y]"},
           {"John Specimen,7 Station Road,Anytown,AB1 3EF,",
            "Mr John Specimen|7 Station Road, Anytown, AB1 3EF|Deceased=[Y]"},
           {"Bob Other,14 High Street,Anytown,,01632 960107",
            "14 High Street, Anytown, AB1 2CD|No calls=[Y]"},
           {"Terry Gone,7 Mill Lane,Anytown,,", "7 Mill Lane, Anytown, AB1 3HJ|Gone away=[Y]"},
           {"Chris Mover,3 Mill Lane,Anytown,,", "3 Mill Lane, Anytown, AB1 3HJ|Moved=[!]"},
           {"Finn Sailor,6 Harbour Road,Newport Sample,,",
            "6 Harbour Road, Newport Sample, EH97 1SB|Moved=[G]"},
       }) {
    EXPECT_EQ(CleanedEntry(caller, input), entry);
  }
}

// The second caller gets the connection of the first, whose layout begins with the town.
TEST(Batch, ReadsTheInputAsTheLayoutOfItsCallerSays) {
  const TestConfiguration configuration(
      "UseLocalComms=Yes\n[Letter]\nInputLineCount=2\nInputLine1=L21\nInputLine2=P00,S00\n");
  // Each caller after the first follows one whose input had the other order. A layout left behind
  // would take "12 High Street" for the town, or the reverse.
  for (const char* layout : {"Letter", "", "Letter"}) {
    const TestCaller caller(configuration, "GBR", KX_ENGINE_BATCH);
    ASSERT_EQ(KX_SetActiveLayout(caller, layout), 0) << Errors();
    const char* input = *layout != '\0' ? "Anytown, 12 High Street" : "12 High Street, Anytown";
    EXPECT_THAT(AnswerTo(caller, input), testing::StartsWith("0 R9")) << layout;
  }
}

// Only the library verifies French addresses for an operator.
TEST(Verification, OffersAFrenchStreetOfAnotherTypeAndTheHousesOfOneThatLacksTheNumber) {
  const TestConfiguration configuration;
  const TestCaller caller(configuration, "FRX", KX_ENGINE_VERIFICATION);
  EXPECT_THAT(
      AnswerTo(caller, "9 rue de la Gare, Villexemple"),
      testing::AllOf(testing::StartsWith("0 R5"), testing::HasSubstr("|9 Avenue de la Gare|")));
  // Number 99 is not in the street, so stepping in offers its houses. Typing "3" then gives that
  // one number, out of the odd ones from 1 to 15.
  caller.Type("99 Rue de l'Eglise, 96100 Villexemple");
  EXPECT_THAT(caller.StepIn(), testing::IsSupersetOf({"1 ... 15   [odd]", "12 BIS"}));
  EXPECT_THAT(caller.Type("3"), testing::ElementsAre("3"));
}

TEST(Verification, OffersAFrenchHamletButNoMereTown) {
  const TestConfiguration configuration;
  const TestCaller caller(configuration, "FRX", KX_ENGINE_VERIFICATION);
  // \xE8 is a single byte, the e with a grave accent in Latin-1. The escape ends before the l,
  // which is no hexadecimal digit.
  EXPECT_THAT(AnswerTo(caller, "lieu-dit Le Petit Mod\xE8le, 96100 Villexemple"),
              testing::HasSubstr("|Le Petit Mod\xE8le|"));
  EXPECT_THAT(AnswerTo(caller, "96100 Villexemple"), testing::Not(testing::HasSubstr("96100")));
}

TEST(PickLists, OfferNobodyWhoIsOnlyInASuppressionSet) {
  const TestConfiguration configuration;
  const auto list_below = [&](const char* map, const char* postcode) {
    const TestCaller caller(configuration, map, KX_ENGINE_TYPEDOWN);
    caller.Type(postcode);
    caller.StepIn();
    return std::pair(caller.Entries(), caller.Type("e"));
  };
  // GBS gives suppression marks for addresses in AB1 3HJ and AB1 3EF, as CleansAMailingList shows.
  // What is listed below each postcode has to be the same with GBN, both before and after "e" is
  // typed.
  for (const char* postcode : {"AB1 3HJ", "AB1 3EF", "AB2 5LW"}) {
    EXPECT_EQ(list_below("GBS", postcode), list_below("GBN", postcode));
  }
}

TEST(Batch, SurvivesDamagedSuppressionFiles) {
  namespace fs = std::filesystem;
  const TestFolder data;
  for (const fs::directory_entry& file : fs::directory_iterator(ZEL_SAMPLE_DATA)) {
    const std::string name = file.path().filename();
    if (name.starts_with("GBR") || name.ends_with(".ini")) fs::copy(file, data.Path());
  }
  const std::string server = data.Read("kxwserve.ini");
  // The data are read from the copies, so the damage does not touch the shared samples. The part
  // from [Mailing list] on is carried over because the test needs that layout.
  data.Write("kxwserve.ini",
             "[KXDefault]\nInstalledData=gbr," + data.Path() +
                 "\nDataMappings=GBS,All,GBR+GBRMPS+GBRMOR+GBRNCA+GBRGSF+GBRNAM+GBRTPS\n" +
                 "AddressLineCount=1\nAddressLine1=W160,...\n" +
                 server.substr(server.find("[Mailing list]")));

  // Opens the instance by hand because damaged data may be refused, which TestCaller would count
  // as a failure. The configuration is made anew in each call, so the library is shut down at the
  // end and has to open the files again the next time.
  const auto clean = [&]() -> std::string {
    const TestConfiguration configuration(MailingListSettings(), "ProgDir=" + data.Path() + "\n");
    int32_t handle = 0;
    if (KX_Open(configuration.file.c_str(), "Test", &handle) != 0 ||
        KX_SetActiveData(handle, "GBS") != 0 || KX_SetActiveLayout(handle, "Mailing list") != 0 ||
        KX_SetEngine(handle, KX_ENGINE_BATCH) != 0) {
      return "refused";
    }
    std::string statuses;
    for (const char* input :
         {"Chris Mover,3 Mill Lane,Anytown,,", "Lee Walker,8 High Street,Samplebury,,"}) {
      constexpr int32_t kStatusLine = 2;
      char status[16] = "";
      if (KX_Search(handle, input) == 0 && KX_FormatResult(handle, 0, "", nullptr, nullptr) == 0) {
        // No label is asked for, so what CleansAMailingList sees as "Moved=[!]" is "[!]" here. A
        // failed search adds nothing.
        KX_GetFormattedLine(handle, kStatusLine, status, sizeof status, nullptr, 0, nullptr);
      }
      statuses += status;
      KX_EndSearch(handle);
    }
    return WithBrackets(statuses);
  };
  ASSERT_EQ(clean(), "[!][!]") << Errors();

  constexpr size_t kTrials = 40;
  for (const char* name : {"GBRNCA.sdp", "GBRNCA.ads"}) {
    const std::string whole = data.Read(name);
    for (size_t trial = 0; trial < kTrials; ++trial) {
      std::string damaged = whole;
      // Trial 0 hits the first byte and trial 39 the last; in a file of 1000 bytes, trial 1 hits
      // byte 999 / 39 = 25. The exclusive or changes the byte whatever it was. The file must not
      // be empty, or size() - 1 would wrap.
      damaged[(whole.size() - 1) * trial / (kTrials - 1)] ^= '\xFF';
      data.Write(name, damaged);
      // Any answer will do here; what counts is that the process survives.
      clean();
    }
    // Half a file, unlike a single wrong byte, must show in the answer.
    data.Write(name, whole.substr(0, whole.size() / 2));
    EXPECT_NE(clean(), "[!][!]") << name;
    // Restores the file so that the next one is damaged alone and the last check meets whole data.
    data.Write(name, whole);
  }
  EXPECT_EQ(clean(), "[!][!]");
}

}  // namespace
}  // namespace api
