#include "engine/indexes/dictionary/dictionary.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

#include "engine/indexes/dictionary/testing/test_dictionary.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/testing/test_kernel.h"

namespace dictionary {
namespace {

class DictionarySearch : public testing::Test {
 protected:
  TestKernel kernel_;
  TestDictionary britain_{ZEL_SAMPLE_DATA, {{"GBR.bkx"}}};
};

TEST_F(DictionarySearch, FindsWhereTermsMeet) {
  const std::pair<const char*, const char*> kCases[] = {
      {"station road, anytown", "90 [0 0]"},  // the last street of its town
      {"anytown, Station Rd.", "90 [0 0]"},
      {"high street", "52 [0] 109 [0]"},
      {"hgh st, anytwn", "52 [1 1]"},
      {"high stret, newtown", "52 [1 0]"},
      {"high, samplebury", "109 [255 0]"},
      {"high road, samplebury", "109 [255 0]"},
      {"hilt road, samplebury", ""},
      {"hi* st, samplebury", "109 [0 0]"},
      {"h?gh st, samplebury", "109 [0 0]"},
      {"5-7 high street, anytown", "52 [0'5-7' 0]"},
      {"12 1/2 high street, anytown", "52 [0'12 1/2' 0]"},
      {"high street 12 a, anytown", "52 [0'12 a' 0]"},
      {"flat 2, 25 high street, anytown", "58 [0'2' 0'25' 0]"},
      {"unit c, goods yard", "100/2 [0 0]"},
      {"12, ab1 2cd", "53 [- 0]"},
      {"12 high street, anytown, ab1 2cd", "53 [0'12' 0 0]"},
      {"po box 77, anytown", "44 [0'77' 0] 46 [0'77' 0]"},
      {"red lion, samplebury", "113 [0 0]"},
      {"*bakery, anytown", "63 [0 0]"},
      {"bakery, anytown", ""},
      {"anytown, newtown", "42 [0 0]"},
      {"anytown, anytown", "42 [0 0]"},
      {"*", ""},
  };
  for (const auto& [line, expected] : kCases) EXPECT_EQ(britain_.Find(line, 2), expected) << line;
}

TEST_F(DictionarySearch, LetsTermsBeMissingOnlyAsFarAsAsked) {
  EXPECT_EQ(britain_.Find("mill lane, anytown, exampleshire", 0, 0), "");
  EXPECT_EQ(britain_.Find("mill lane, anytown, exampleshire", 0, 1), "");  // nothing was relaxed
  EXPECT_EQ(britain_.Find("mill lane, anytown, exampleshire", 1, 1), "71 [1 0 -] 79 [0 0 -]");
  EXPECT_EQ(britain_.Find("flat 2, station road, anytown"), "90 [- 0 0]");

  // Places alone say too little while a term is missing.
  EXPECT_EQ(britain_.Find("zzzz, anytown, sampleshire", 1, 1), "");
  EXPECT_EQ(britain_.Find({{.text = "zzzz", .max_differences = 1, .flags = kPlacesAlone},
                           {.text = "anytown"},
                           {.text = "sampleshire"}},
                          1),
            "42 [- 0 0]");
  TestDictionary patient(ZEL_SAMPLE_DATA, {{"GBR.bkx", kPostcodeIsPlace}});
  EXPECT_EQ(patient.Find("hihg st, anytown, ab1 3ef", 2, 1).substr(0, 2), "52");
}

TEST_F(DictionarySearch, RelaxesUntilTheCallbackAccepts) {
  britain_.accepts = false;
  EXPECT_EQ(britain_.Find("mill lane, anytown", 1), "79 [0 0] 71 [1 0] 79 [0 0]");
  britain_.accepts = true;
  EXPECT_EQ(britain_.Find({{.text = "mill", .max_differences = 1, .flags = kRelaxAfterReserve},
                           {.text = "anytown"}}),
            "79 [255 0] 71 [255 0] 79 [255 0]");
}

TEST_F(DictionarySearch, TakesPositionsFromTheCaller) {
  const std::vector<Interval> towns[] = {{{101, 130}, {3, 7}}};
  EXPECT_EQ(britain_.Find({{.flags = kOwnPositions, .lists = towns},
                           {.text = "high street"},
                           {.text = "anytown", .flags = kSkipTerm}}),
            "109 [0 0 -]");
}

TEST_F(DictionarySearch, JoinsAdditionalSetsByTheirAnchors) {
  TestDictionary names(
      ZEL_SAMPLE_DATA,
      {{"GBR.bkx"}, {"GBRNYB.bkx", kRunningValues}, {"GBRNAM.bkx", kRunningValues}});
  EXPECT_EQ(names.Find("station road, anytown"), "90 [0 0]");
  EXPECT_EQ(names.Find("sample, station road"), "2:154 [0 0] 2:155 [0 0]");
  EXPECT_EQ(names.Find("sample, alex, anytown"), "2:143 [0 0 0]");
  EXPECT_EQ(names.Find("pavilion, jubilee cres"), "1:138 [0 0]");
  EXPECT_EQ(names.Find("pavilion, sample"), "");
  const FilterElement person[] = {{11}};
  EXPECT_EQ(names.Find({{.text = "Mrs Jo Testwood", .filter = person}, {.text = "mill lane"}}),
            "2:149 [0 0]");
}

TEST_F(DictionarySearch, FiltersChooseTheDictionaryAndTheGroups) {
  TestDictionary places(ZEL_SAMPLE_DATA, {{"AUS.bkb", kPlacesSuffice}});
  const FilterElement locality[] = {{6, 1, 0}}, neighbour[] = {{6, 1, 2}}, state[] = {{6, 0}};
  EXPECT_EQ(places.Find({{.text = "exampleton", .filter = locality}}), "10 [0]");
  EXPECT_EQ(places.Find({{.text = "exampleton", .filter = neighbour}}), "3 [0] 29 [0]");
  EXPECT_EQ(places.Find({{.text = "exampleton", .filter = state}}), "");
  EXPECT_EQ(places.Find("high street"), "");

  const FilterElement street[] = {{3}};
  EXPECT_EQ(britain_.Find({{.text = "12 high street", .filter = street}}), "");
}

TEST_F(DictionarySearch, CutsATextBetweenItsNames) {
  const std::pair<const char*, const char*> kCases[] = {
      {"12 high street anytown", "12 high street|anytown+"},
      {"ab1 2cd 12a high st", "ab1 2cd+|12a high st"},
      {"12 a high st anytown", "12 a high st|anytown+"},
      {"flat 2 25 high street samplebury", "flat 2|25 high street|samplebury+"},
      {"the red lion 21 high street", "the red lion|21 high street"},
      {"12 hihg street anytwn", "12 hihg street?|anytwn?"},
      {"7 mill lane newport sample", "7 mill lane|newport sample+"},
      {"12 high street", ""},
      {"anytown", ""},
      {"", ""},
  };
  for (const auto& [text, expected] : kCases) {
    CutText cut{britain_.instance.get(), text, &house_numbers::HabitsOf("GBR")};
    ASSERT_EQ(BKSDispatch(cut), 0);
    std::string parts;
    for (const CutText::Part& part : cut.parts) {
      (parts += parts.empty() ? "" : "|") += part.text;
      if (part.kind != CutText::Kind::kName)
        parts += part.kind == CutText::Kind::kPlace ? "+" : "?";
    }
    EXPECT_EQ(parts, expected) << text;
  }
}

TEST_F(DictionarySearch, KnowsAmericanWays) {
  TestDictionary usa(ZEL_SAMPLE_DATA, {{"USA.bkx", kZipPlusFour}}, &settings::HabitsOf("USA"));
  for (const char* zip : {"12395-1003", "123951003"}) {
    EXPECT_EQ(usa.Find(zip), usa.Find("12395").replace(usa.Find("12395").size() - 1, 1, "'1003']"));
  }
  usa.Find("100 south main street, anytown");
  const std::vector<uint32_t> south = usa.positions;
  usa.Find("100 S. Main St, Anytown, NY");
  EXPECT_EQ(usa.positions, south);
  EXPECT_EQ(south.size(), 1u);
}

TEST_F(DictionarySearch, SurvivesHostileTermsAndStopsWhenTold) {
  std::string qualifiers, commas;
  for (int i = 0; i < 3000; ++i) {
    qualifiers += "st ";
    commas += "?*,";
  }
  EXPECT_FALSE(britain_.Find(qualifiers, 1000).starts_with('-'));
  EXPECT_EQ(britain_.Find(std::string(10'000, 'a'), 1000), "");
  EXPECT_FALSE(britain_.Find(commas, 1000).starts_with('-'));

  const Clock::time_point past;
  britain_.deadline = &past;
  britain_.progress = [] { return kStopped; };
  EXPECT_EQ(britain_.Find("?*"), "-8752");
  britain_.deadline = nullptr;
  EXPECT_EQ(britain_.Find("mill lane"), "79 [0]");
}

TEST_F(DictionarySearch, EndsAtTheBoundOfItsWorkWhateverItRemembers) {
  auto steps_for = [&](const char* line) {
    uint64_t steps = 1;
    for (indexes::SearchWork work(steps); britain_.Find(line, 2, 0, &work) == "-8753";) {
      work = indexes::SearchWork(steps *= 2);
    }
    return steps;
  };
  const uint64_t at_first = steps_for("hihg st, anytwn");
  EXPECT_GT(at_first, 100u);
  EXPECT_EQ(steps_for("hihg st, anytwn"), at_first);
  EXPECT_GT(steps_for("?*, ?*, ?*, ?*"), steps_for("?*, ?*"));
}

TEST_F(DictionarySearch, TracesItsReadings) {
  KXComponentSetLevel(kComponentDictionary, kLogSearchTexts);
  britain_.Find("12 high st");
  const std::string log = kernel_.Log();
  EXPECT_NE(log.find("Term: high.street*"), std::string::npos) << log;
  EXPECT_NE(log.find("************** After BKSMatchCompare() **************"), std::string::npos);
}

TEST_F(DictionarySearch, AFailedOpenLeavesNoInstance) {
  for (const auto& [name, status] :
       {std::pair("XYZ.bkx", kFileNotFound), {"GBR.dts", kReadFailed}}) {
    const TestDictionary broken(ZEL_SAMPLE_DATA, {{"GBR.bkx"}, {name}});
    EXPECT_EQ(broken.opened, status);
    EXPECT_EQ(broken.instance, nullptr);
  }
}

using DictionaryThreads = DictionarySearch;

TEST_F(DictionaryThreads, OpenOneWhileOthersCloseIt) {
  constexpr int kTimes = 1000;
  std::atomic<int> refused = 0;
  std::vector<std::jthread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&] {
      for (int turn = 0; turn < kTimes; ++turn) {
        refused += TestDictionary(ZEL_SAMPLE_DATA, {{"FRX.bkx"}}).opened != 0;
      }
    });
  }
  threads.clear();
  EXPECT_EQ(refused, 0);
}

}  // namespace
}  // namespace dictionary
