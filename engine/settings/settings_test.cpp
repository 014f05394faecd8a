#include "engine/settings/settings.h"

#include <gtest/gtest.h>

#include <cstring>
#include <thread>

#include "engine/settings/common_record.h"
#include "engine/settings/matching_record.h"
#include "engine/settings/test_settings.h"
#include "kernel/error.h"
#include "kernel/test_kernel.h"
#include "samples/sample_settings.h"

namespace settings {
namespace {

TEST(Settings, OverridesSwitchOneKeyForNewInstancesOnly) {
  const char* key = "[Override.Velmora]\nGBRDrillAllChildren=No\nUSAAllowNullMatches=No\n";
  KXIni configuration = kernel::IniFromText("[Other]\n");
  DDFCreateInstance create{
      .data = kernel::IniFromText(std::string("[KXDefault]\nSection=GBR\n") + kStages +
                                  "DrillAllChildren=Yes,2,200\n"
                                  "AllowNullMatches=Yes\n"),
      .overrides = configuration};
  ASSERT_EQ(DDFDispatch(create), 0);
  const auto before = create.instance;
  KXIniAddSection(configuration, "Override.Velmora", key + sizeof("[Override.Velmora]"));
  ASSERT_EQ(DDFDispatch(create), 0);

  auto changed = LoadRecord<DDFVelmoraSettings>(create.instance);
  EXPECT_FALSE(changed->drill.on);
  EXPECT_TRUE(changed->AllowNullMatches);
  auto old = LoadRecord<DDFVelmoraSettings>(before);
  EXPECT_TRUE(old->drill.on);
  EXPECT_EQ(old->drill.limit, 200);
}

TEST(Settings, SharesRecordsAndLetsThemOutliveTheirInstance) {
  constexpr char kText[] = "[Common]\nDataLanguage=33\n";
  auto instance = OpenSettings(kText);
  auto record = LoadRecord<DDFCommonRecord>(instance);
  EXPECT_EQ(record, LoadRecord<DDFCommonRecord>(OpenSettings(kText)));
  EXPECT_NE(record, LoadRecord<DDFCommonRecord>(OpenSettings("[Common]\nDataLanguage=49\n")));

  DDFGetPrivateRecord<DDFCommonRecord> own{.instance = instance.get()};
  ASSERT_EQ(DDFDispatch(own), 0);
  own.record->language = 1;
  instance.reset();
  EXPECT_EQ(record->language, 33U);

  const std::weak_ptr<const DDFCommonRecord> last = record;
  record.reset();
  EXPECT_TRUE(last.expired());
  EXPECT_EQ(LoadRecord<DDFCommonRecord>(OpenSettings(kText))->language, 33U);
}

TEST(SettingsThreads, FirstRequestsMeetInOneRecord) {
  auto instance = OpenSettings(kernel::IniToText(SampleSettings("GBR")));
  std::vector<std::shared_ptr<const DDFVelmoraSettings>> records(8);
  std::vector<std::thread> threads;
  for (auto& record : records) {
    threads.emplace_back([&] {
      for (int round = 0; round < 20; ++round) {
        record = nullptr;
        DDFGetRecord<DDFVelmoraSettings> request{.instance = instance.get()};
        if (DDFDispatch(request) == 0) record = request.record;
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  for (const auto& record : records) {
    ASSERT_NE(record, nullptr);
    EXPECT_EQ(record, records[0]);
  }
}

// What the error names is how a person finds the line to mend.
TEST(Settings, RefusesARecordWithTheNameOfTheSetting) {
  TestKernel kernel;
  const struct {
    const char* added;  // to the matching settings
    KXStatus status;
    const char* detail;
    const char* removed = "";
  } cases[] = {
      {"", kInvalidSetting, "MinTerms", "MinTerms=2\n+1\n"},
      {"MinTerms=2\n", kInvalidSetting, "MinTerms", "MinTerms=2\n+1\n"},
      {"MinTerms=2\n+1\n+1\n", kInvalidSetting, "MinTerms", "MinTerms=2\n+1\n"},
      {"SearchStageCount=21\n", kInvalidSetting, "SearchStageCount", "SearchStageCount=2\n"},
      {"EditDistance=DEF:1;DEF:2\n+\n", kInvalidSetting, "EditDistance",
       "EditDistance=DEF:1;POSTCODE:0\n+DEF:0\n"},
      {"Essential=P11M+S11M.C11M\n", kAmbiguousRule, "Essential"},
      {"NameMatch=N11\n", kInvalidRule, "NameMatch"},
      {"StreetTypeCheck=S11M\n", kInvalidRule, "StreetTypeCheck"},
      {"DontScore=S11,Q1\n", kInvalidSetting, "DontScore"},
      {"TokenScore=Middle\n", kInvalidSetting, "TokenScore"},
      {"ScoreWeighting=S11:100(1,2,3,4,5,6,7,8,9)\n", kInvalidSetting, "ScoreWeighting"},
      {"ScoreWeighting=S11,100\n", kInvalidSetting, "ScoreWeighting"},
      {"ScoreMissingBonus=S112,5\n", kInvalidSetting,
       "ScoreMissingBonus doesn't support sub-items"},
      {"ScoreThresholdSetsCount=1\nScoreThreshold1=S11=5\n", kInvalidSetting, "ScoreThresholdN"},
      {"Abbreviations=S11,E,St\n", kInvalidSetting, "Abbreviations"},
      {"ScriptVar=a:OR($b,A)\n+b:NOT($a)\n", kInvalidSetting, "ScriptVar"},
      {"CacheValueDTSLevels=size *\n", kInvalidSetting, "CacheValueDTSLevels"},
      {"ExtendedRetentionRules=S11,[1],[1],[1],Flat,[1]\n", kInvalidSetting,
       "ExtendedRetentionRules"},
      {"ExtendedRetentionRules=S11,[1],x,[1],Flat,[1]\n", kInvalidSetting,
       "DDF: Invalid rule format in ExtendedRetentionRules"},
      {"ExtendedRetentionRules=S11,[1],,[1],Flat\n", kInvalidSetting,
       "DDF: Invalid element label in ExtendedRetentionRules"},
      {"ExtendedRetentionResourceCount=1\n", kInvalidSetting,
       "DDF: More ExtendedRetentionResources specified than supplied."},
      {"ExtendedRetentionResourceCount=2\nExtendedRetentionResource1=A,[2],0\n"
       "ExtendedRetentionResource2=B,[1],0\n",
       kInvalidSetting, "ExtendedRetentionResource1"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.added);
    std::string text = kStages;
    text.erase(text.find(c.removed), std::strlen(c.removed));
    auto instance = OpenSettings(text + c.added);
    DDFGetRecord<DDFVelmoraSettings> request{.instance = instance.get()};
    EXPECT_EQ(DDFDispatch(request), c.status);
    EXPECT_EQ(request.record, nullptr);
    const std::string log = kernel.Log();
    const std::string line = std::string(KXErrorText(c.status)) + " (" + c.detail + ")\n";
    EXPECT_TRUE(log.ends_with(line)) << log.substr(log.size() - std::min<size_t>(log.size(), 120));
  }
}

}  // namespace
}  // namespace settings
