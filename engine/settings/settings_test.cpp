/*
 * Tests the settings door from outside, through instances and records as clients use them. The
 * first tests cover sample data, overrides, and the sharing and lifetime of records, also between
 * threads. The later ones are tables of faulty texts: each is loaded as one record type, and both
 * the status and the last line of the log must name the setting to blame.
 */
#include "engine/settings/settings.h"

#include <gtest/gtest.h>

#include <cstring>
#include <thread>

#include "engine/settings/records/record_readers.h"
#include "engine/settings/testing/test_settings.h"
#include "kernel/error.h"
#include "kernel/testing/test_kernel.h"
#include "samples/sample_settings.h"

namespace settings {
namespace {

TEST(Settings, DescribeTheSampleDataSets) {
  DDFCreateInstance create{.data = SampleSettings("GBR")};
  ASSERT_EQ(DDFDispatch(create), 0);
  DDFRawValues files{.instance = create.instance.get(), .section = "GBR", .key = "DPFiles"};
  ASSERT_EQ(DDFDispatch(files), 0);
  EXPECT_EQ(files.values, Words{"GBRGRD,GBRGMN,GBREMN"});
  std::string code, name;
  auto table = LoadRecord<DDFElementTable>(create.instance);
  // The numbers count from 0 and the label from 1: object 3 is S, then level 0, tag 0 and sub-item
  // 1 become 1, 1 and 2.
  ASSERT_EQ(DDFDescribeElement(*table, {3, 0, 0, 1}, &code, &name), 0);
  EXPECT_EQ(code + " " + name, "S112 Street (Type)");

  // The matching engine drives seven stages of AUS by number, with two sets of thresholds.
  create = {.data = SampleSettings("AUS")};
  ASSERT_EQ(DDFDispatch(create), 0);
  auto matching = LoadRecord<DDFVelmoraSettings>(create.instance);
  EXPECT_EQ(matching->stages.size(), 7U);
  EXPECT_EQ(matching->thresholdSets.size(), 2U);
}

// The first instance is made before the configuration is edited and read only afterwards, so it
// passes only if it took its own copy of the overrides.
TEST(Settings, OverridesSwitchOneKeyForNewInstancesOnly) {
  KXIni configuration = kernel::IniFromText("[Other]\n");
  DDFCreateInstance create{
      .data = kernel::IniFromText(std::string("[KXDefault]\nSection=GBR\n") + kStages +
                                  "DrillAllChildren=Yes,2,200\n"
                                  "AllowNullMatches=Yes\n"),
      .overrides = configuration};
  ASSERT_EQ(DDFDispatch(create), 0);
  const auto before = create.instance;
  // The request was filled before this edit but still sees it, because its view shares the text of
  // the configuration. Only the GBR key may take effect, since the data names GBR as its section;
  // the USA key must leave AllowNullMatches on.
  KXIniAddSection(configuration, "Override.Velmora",
                  "GBRDrillAllChildren=No\nUSAAllowNullMatches=No\n");
  ASSERT_EQ(DDFDispatch(create), 0);

  auto changed = LoadRecord<DDFVelmoraSettings>(create.instance);
  EXPECT_FALSE(changed->drill.on);
  EXPECT_TRUE(changed->AllowNullMatches);
  // Loaded after the changed record on purpose. The data is the same for both instances, so only
  // the overrides in the identity keep this request from getting the other record.
  auto old = LoadRecord<DDFVelmoraSettings>(before);
  EXPECT_TRUE(old->drill.on);
  // The last field of "Yes,2,200".
  EXPECT_EQ(old->drill.limit, 200);
}

TEST(Settings, SharesRecordsAndLetsThemOutliveTheirInstance) {
  constexpr char kText[] = "[Common]\nDataLanguage=33\n";
  auto instance = OpenSettings(kText);
  auto record = LoadRecord<DDFCommonRecord>(instance);
  // Two instances opened separately from equal texts must lead to the very same object, so
  // pointers are compared and not contents.
  EXPECT_EQ(record, LoadRecord<DDFCommonRecord>(OpenSettings(kText)));
  EXPECT_NE(record, LoadRecord<DDFCommonRecord>(OpenSettings("[Common]\nDataLanguage=49\n")));

  DDFGetPrivateRecord<DDFCommonRecord> own{.instance = instance.get()};
  ASSERT_EQ(DDFDispatch(own), 0);
  // Writing to the private record must not show in the shared one, which is checked below.
  own.record->language = 1;
  instance.reset();
  EXPECT_EQ(record->language, 33U);

  // The cache must not keep a record alive by itself: once the last user lets go, the record is
  // gone, and the next request has to parse it anew.
  const std::weak_ptr<const DDFCommonRecord> last = record;
  record.reset();
  EXPECT_TRUE(last.expired());
  EXPECT_EQ(LoadRecord<DDFCommonRecord>(OpenSettings(kText))->language, 33U);
}

TEST(SettingsThreads, FirstRequestsMeetInOneRecord) {
  auto instance = OpenSettings(kernel::IniToText(SampleSettings("GBR")));
  // Each thread writes only to its own element and the vector keeps its size, so the threads need
  // no lock.
  std::vector<std::shared_ptr<const DDFVelmoraSettings>> records(8);
  std::vector<std::thread> threads;
  for (auto& record : records) {
    threads.emplace_back([&] {
      for (int round = 0; round < 20; ++round) {
        // Letting go before asking again gives the record a chance to expire, so that later rounds
        // also meet the moment when it has to be parsed again, not just the first one.
        record = nullptr;
        DDFGetRecord<DDFVelmoraSettings> request{.instance = instance.get()};
        // A failed request leaves null here, which the main thread finds after joining.
        if (DDFDispatch(request) == 0) record = request.record;
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  for (const auto& record : records) {
    ASSERT_NE(record, nullptr);
    // The first thread to finish keeps its record alive until here, so all that finish later must
    // have been given the same one.
    EXPECT_EQ(record, records[0]);
  }
}

template <typename Record>
KXStatus Load(const std::string& text) {
  auto instance = OpenSettings(text);
  // The name matters to the records of Addenza sets, which read the section it gives; their rows
  // below write [GBRMOR] or leave it out.
  DDFGetRecord<Record> request{.instance = instance.get(), .name = "GBRMOR"};
  const KXStatus status = DDFDispatch(request);
  // A record comes exactly when the status is 0, never along with an error.
  EXPECT_EQ(request.record != nullptr, status == 0);
  return status;
}

// What the error names is how a person finds the line to mend.
void ExpectReported(const TestKernel& kernel, KXStatus status, const std::string& detail) {
  const std::string log = kernel.Log();
  // Comparing the end of the log makes the expected report the last one, so a further report after
  // it would fail the test.
  EXPECT_TRUE(log.ends_with(std::string(KXErrorText(status)) + " (" + detail + ")\n"))
      << log.substr(log.size() - std::min<size_t>(log.size(), 120));
}

TEST(Settings, RefusesARecordWithTheNameOfTheSetting) {
  TestKernel kernel;
  const struct {
    // A pointer to an instance of Load lets each row choose its record type, although all rows
    // share one table.
    KXStatus (*load)(const std::string& text);
    const char* text;
    const char* detail;
  } cases[] = {
      {Load<DDFCommonRecord>, "[Common]\nPicklistPremiseDisplay=13\n", "PicklistPremiseDisplay"},
      {Load<DDFLayoutRules>, "[Common]\nVariationCount=2\n[Variation1]\n", "Variation2"},
      {Load<DDFLayoutRules>, "[Variation1]\nDefaultItemOrder=P11&\n", "DefaultItemOrder"},
      {Load<DDFLayoutRules>, "[Variation1]\nConditionalFormats=L41;;L42\n", "ConditionalFormats"},
      {Load<FormatRecord>, "[Common]\nExampleAddressCount=1\n", "ExampleAddress1"},
      {Load<FormatRecord>, "[Common]\nPushInvalidRule=cP121;*\n", "PushInvalidRule"},
      {Load<FormatRecord>,
       "[Common]\nSpecialAbbreviationRules=1\nSpecialAbbreviationRule1=*;000001;NONE\n",
       "SpecialAbbreviationRule1"},
      {Load<PickListRecord>, "[Common]\n", "PickList"},
      {Load<PickListRecord>, "[PickList]\nPromptSetCount=6\n", "PromptSetCount"},
      {Load<PickListRecord>, "[PickList]\nCursorRules=S11:3\n", "CursorRules"},
      {Load<TokeniserRecord>, "[Tokeniser]\nPostcodeFormats=1\nPostcodeFormat1=OUT:NNNN\n",
       "PostcodeFormat1"},
      {Load<TokeniserRecord>, "[Tokeniser]\nPOBoxFormats=1\nPOBoxFormat1=DES:Box\n+XYZ:1\n",
       "POBoxFormat1"},
      {Load<DDFBrenvikRecord>, "[Brenvik]\nSingleLineDistances=0,1,3\n", "SingleLineDistances"},
      {Load<ClientRecord>, "[VelmoraClient]\nPremiseRetentionCount=1\n",
       "DDF: Premise retention setting missing"},
      {Load<ClientRecord>, "[VelmoraClient]\nUSDependantCap=S11 Mc\n",
       "DDF: Invalid US dependant capitalisation"},
      {Load<DDFVelmoraSharedSettings>, "[VelmoraShared]\nStreetDesc=ROAD,F\n", "StreetDesc"},
      {Load<AddenzaDataSet>, "[Common]\nDescription=Of no set\n", "GBRMOR"},
      {Load<AddenzaSet>, "[GBRMOR]\nDPFieldCount=257\n", "DPFieldCount"},
      {Load<DDFElementTable>, "[Common]\nStreetLevels=2,1,1\n+Street\n", "StreetLevels"},
      {Load<DDFElementTable>, "[Common]\nPlaceLevels=1,2\n+Town\n", "PlaceLevels"},
  };
  for (const auto& c : cases) {
    // All rows run through the same lines, so a failure could not be told apart without its text.
    SCOPED_TRACE(c.text);
    EXPECT_EQ(c.load(c.text), kInvalidSetting);
    ExpectReported(kernel, kInvalidSetting, c.detail);
  }
}

// Starts from settings that are complete for two stages and spoils one thing in each row. The
// MinTerms rows show the rule for keys with a line per stage: no line, one line and three lines
// are all refused when there are two stages.
TEST(Settings, RefusesMatchingSettingsWithTheNameOfTheSetting) {
  TestKernel kernel;
  std::string selectors;
  // Makes a single filter with 33 selectors, which is more than the reader accepts.
  for (int i = 0; i < 33; ++i) selectors += "C11,";
  const struct {
    std::string added;  // to the matching settings
    KXStatus status;
    const char* detail;
    // What to cut from the good settings first, so that the added key is not there twice. Rows
    // that add a new key leave it empty.
    const char* removed = "";
  } cases[] = {
      {"", kInvalidSetting, "MinTerms", "MinTerms=2\n+1\n"},
      {"MinTerms=2\n", kInvalidSetting, "MinTerms", "MinTerms=2\n+1\n"},
      {"MinTerms=2\n+1\n+1\n", kInvalidSetting, "MinTerms", "MinTerms=2\n+1\n"},
      {"SearchStageCount=21\n", kInvalidSetting, "SearchStageCount", "SearchStageCount=2\n"},
      {"EditDistance=DEF:1;DEF:2\n+\n", kInvalidSetting, "EditDistance",
       "EditDistance=DEF:1;POSTCODE:0\n+DEF:0\n"},
      {"TermFilters=BF,A:" + selectors + ";\n+BF,\n", kInvalidSetting, "TermFilters",
       "TermFilters=BF,\n+BF,\n"},
      {"Terms=A\n+" + std::string(2048, 'A') + "\n", kInvalidSetting, "Terms", "\nTerms=A\n+A"},
      {"ScoreCombined=S,40\n", kInvalidSetting, "ScoreCombined"},
      {"ScriptVar=a:OR($a,A)\n", kInvalidSetting, "ScriptVar"},
      {"UnusedTextInsertion=P11,S11\n", kInvalidSetting, "UnusedTextInsertion"},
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
    // An empty text is found at 0 and erases nothing. One that does not occur in kStages makes
    // erase throw, so a change of kStages must be carried over to the rows.
    text.erase(text.find(c.removed), std::strlen(c.removed));
    // The added lines land in [Velmora], the only section of kStages.
    EXPECT_EQ(Load<DDFVelmoraSettings>(text + c.added), c.status);
    ExpectReported(kernel, c.status, c.detail);
  }
}

}  // namespace
}  // namespace settings
