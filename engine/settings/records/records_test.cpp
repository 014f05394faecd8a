#include <gtest/gtest.h>

#include "engine/settings/records/addenza_records.h"
#include "engine/settings/records/brenvik_record.h"
#include "engine/settings/records/client_record.h"
#include "engine/settings/records/common_record.h"
#include "engine/settings/records/element_table.h"
#include "engine/settings/records/format_record.h"
#include "engine/settings/records/layout_rules.h"
#include "engine/settings/records/matching_record.h"
#include "engine/settings/records/picklist_record.h"
#include "engine/settings/records/shared_record.h"
#include "engine/settings/records/tokeniser_record.h"
#include "engine/settings/testing/test_settings.h"

namespace settings {
namespace {

std::shared_ptr<const DDFVelmoraSettings> Matching(const std::string& lines) {
  return LoadRecord<DDFVelmoraSettings>(OpenSettings(kStages + lines));
}

constexpr char kElements[] = R"(
[KXDefault]
Section=GBR
[GBR]
PremiseLevels=2,2,2
+Building number,Building name
+Flat[Type[Number,Sub-building name
StreetLevels=2,1,\
+1
+Street[Name[Type
+@Side streets,#Dependent street[Name[-]Type[~]Suffix
POBoxLevels=1,4
+*PO Box,*$Locked Bag,*Mail Bag,
RetainedLevels=0
[Base]
ValidDataElements=P1,S,B
[Common]
ValidDataElements=P,S,B,N,U
PersonLevels=1,1
+Surname
)";

TEST(CommonRecord, ReadsTheFactsOfADataSet) {
  auto record = LoadRecord<DDFCommonRecord>(
      OpenSettings("[Common]\n"
                   "ExpandableRanges=on\nDataAbbreviated=Off\nDataLanguage=French\n"
                   "DataInfoAttribs=0x12\nHighlightUnknownPremise=P12 P11,P12\n"
                   "POBoxTypes=PO Box,P\n+\n+Counter Delivery\n"
                   "CANProvinceList=NB, New Brunswick ,Nouveau-Brunswick\n"
                   "UniqueZIPList=12399,10048\nElementRules=S11:2,0x100\n"
                   "CodeScheme=Numeric,8\nPicklistPremiseDisplay=0,12\n"));
  EXPECT_TRUE(record->expandRanges);
  EXPECT_FALSE(record->dataAbbreviated);
  EXPECT_EQ(record->language, 44U);  // for what is no number
  EXPECT_EQ(record->facts, 0x12 | DDFCommonRecord::kPremiseCanBeUnknown);
  EXPECT_EQ(record->unknownPremise, (ElementList{{0, 0, 0}, {0, 0, 1}}));
  ASSERT_EQ(record->poBoxTypes.size(), 2U);
  EXPECT_TRUE(record->poBoxTypes[0].prefix);
  EXPECT_FALSE(record->poBoxTypes[1].prefix);
  EXPECT_EQ(record->canProvinces.at(0).englishName, "New Brunswick");
  EXPECT_EQ(record->uniqueZips, (Words{"10048", "12399"}));
  EXPECT_EQ(record->elementRules.at(0).flags, 0x100U);
  EXPECT_EQ(record->numericScheme.parameter, 8U);
  EXPECT_EQ(record->premiseDisplay, 0x1001);
}

TEST(ElementTable, NamesAndCountsElements) {
  auto table = LoadRecord<DDFElementTable>(OpenSettings(kElements));
  std::string code, name;
  uint32_t flags = 0;
  ASSERT_EQ(DDFDescribeElement(*table, {3, 0, 0, 1}, &code, &name), 0);
  EXPECT_EQ(name, "Street (Type)");
  EXPECT_EQ(code, "S112");
  ASSERT_EQ(DDFGetTagName(*table, {3, 1, 0}, &name, &flags), 0);
  EXPECT_EQ(name, "Dependent street");
  EXPECT_EQ(flags, DDFElementTable::kHasSubmitted | DDFElementTable::kNotFirst);
  EXPECT_EQ(table->objects[3].levels[1].description, "Side streets");
  EXPECT_EQ(table->objects[3].levels[1].tags[0].subItems[1].separator, '-');
  EXPECT_EQ(table->objects[3].levels[1].tags[0].subItems[2].separator, '\0');

  EXPECT_EQ(DDFTagCount(*table, 5, 0), 3);  // without the open end
  ASSERT_EQ(DDFDescribeElement(*table, {5, 0}, &code, &name), 0);
  EXPECT_EQ(name, "PO Box");
  EXPECT_EQ(code, "B10");
  EXPECT_EQ(DDFGetTagName(*table, {5, 0, 3}, &name), kInvalidSetting);
  EXPECT_EQ(DDFGetTagName(*table, {3, 2, 0}, &name), kInvalidSetting);
  EXPECT_EQ(DDFGetSubItemName(*table, {3, 0, 0, 2}, &name), kInvalidSetting);
}

TEST(ElementTable, HoldsWhatIsValidForTheDataMap) {
  auto instance = OpenSettings(kElements);
  auto base = LoadRecord<DDFElementTable>(instance);
  EXPECT_TRUE(DDFLocateElement(*base, {0, 0, 1}));
  EXPECT_FALSE(DDFLocateElement(*base, {0, 1, 0}));
  EXPECT_EQ(DDFLevelCount(*base, 11), 0);

  const std::string sets[] = {"GBRNAM", "GBRBUS"};
  DDFGetRecord<DDFElementTable> request{.instance = instance.get(),
                                        .dataMap = DataMapSection(sets)};
  ASSERT_EQ(DDFDispatch(request), 0);
  EXPECT_TRUE(DDFLocateElement(*request.record, {0, 1, 0}));
  EXPECT_EQ(DDFLevelCount(*request.record, 11), 1);
  EXPECT_TRUE(request.record->objects[19].defined);  // without levels
}

TEST(LayoutRules, KeepsOrdersWithTheirGroups) {
  auto rules = LoadRecord<DDFLayoutRules>(
      OpenSettings("[Common]\nVariationCount=1\n"
                   "[Variation1]\n"
                   "DefaultItemOrder=O11,P11&S11,L21#\n"
                   "+C11\n"
                   "PrependItemOrder=C11\n"
                   "SecondaryItems=S111\n"
                   "BreakElements=O11,P10\n"
                   "ConditionalFormats=L41;abbcity;L42?|L31=L41#;L42;3\n"));
  const Variation& variation = rules->variations.at(0);
  const ElementOrder& order = DDFGetItemOrder(variation, true, SubPremiseFormat::kSeparate);
  ASSERT_EQ(order.size(), 5U);
  EXPECT_EQ(order[1].flags, kJoinsNext);
  EXPECT_EQ(order[2].flags, kJoinsPrevious);
  EXPECT_EQ(order[3].flags, kSubmittedElement);
  EXPECT_EQ(DDFGetItemOrder(variation, true, SubPremiseFormat::kPrepend).size(), 1U);

  EXPECT_EQ(DDFFindItemOrderEntry(variation, order, {3, 0, 0, 0}), 2U);
  EXPECT_EQ(DDFFindItemOrderEntry(variation, order, {6, 1, 0, 0}), std::nullopt);
  EXPECT_TRUE(DDFIsBreakPair(variation, {2, 0, 0}, {0, 0, 3}));
  EXPECT_FALSE(DDFIsBreakPair(variation, {0, 0, 0}, {2, 0, 0}));

  const ConditionalFormat& format = variation.conditional.at(0);
  EXPECT_EQ(format.word, "ABBCITY");
  ASSERT_EQ(format.conditions.size(), 2U);
  EXPECT_EQ(format.conditions[0].combine, ConditionalFormat::Combine::kReplace);
  EXPECT_EQ(format.conditions[1].combine, ConditionalFormat::Combine::kOr);
  EXPECT_EQ(format.conditions[1].second.flags, kSubmittedElement);
  EXPECT_EQ(format.flags, 3U);
}

TEST(LayoutRules, OrdersByObjectWhereNothingIsSaid) {
  auto rules = LoadRecord<DDFLayoutRules>(
      OpenSettings(std::string(kElements) + "[Variation1]\nComment=Plain\n"));
  std::string codes;
  for (const OrderEntry& entry : rules->variations.at(0).orders.batch) {
    codes += DDFElementToText(entry.element) + " ";
  }
  EXPECT_EQ(codes, "P11 P12 B11 B12 B13 S11 S21 ");
}

TEST(FormatRecord, ReadsExamplesPlacesAndAbbreviations) {
  auto record = LoadRecord<FormatRecord>(
      OpenSettings("[Common]\n"
                   "ElementDefinitions=Address\n+Building,P21,P11\n"
                   "ExampleAddressCount=1\nExampleAddress1=House\n+P11:12\n"
                   "ExampleAddressDescription1=A house\n"
                   "PushInvalidRule=cP12;!P12.:A\n"
                   "SpecialAbbreviationRules=1\n"
                   "SpecialAbbreviationRule1=S11;000003;TOWNS STREETS;SHORT\n"
                   "SpecialAbbrevs=[STREETS]\n+SE,Avenue,Ave\n+S,St,Street\n+[TOWNS]\n"
                   "SpecialAbbrevs2=[SHORT]\n"));
  EXPECT_EQ(DDFFindElementDefinition(*record, "building")->elements, "P21,P11");
  ASSERT_EQ(record->examples.size(), 2U);
  EXPECT_EQ(record->examples[1].description, "A house");
  EXPECT_EQ(record->examples[1].lines, std::vector<std::string>{"P11:12"});
  EXPECT_EQ(record->pushInvalid.at(0).target, "cP12");

  const AbbreviationRuleSet& rules = record->ruleSets.at(0);
  EXPECT_EQ(rules.flags, AbbreviationRuleSet::kFromLineEnd | AbbreviationRuleSet::kCorrectOffsets);
  EXPECT_EQ(rules.groups, (std::vector<size_t>{1, 0}));
  EXPECT_EQ(rules.groups32, std::vector<size_t>{0});
  ASSERT_EQ(record->groups.at(0).rules.size(), 1U);  // one would make lines longer
  EXPECT_EQ(record->groups[0].rules[0].flags, 5U);
}

TEST(TokeniserRecord, DescribesABoxUnderSeveralNames) {
  auto record = LoadRecord<TokeniserRecord>(
      OpenSettings("[Tokeniser]\n"
                   "PostcodeFormats=2\n"
                   "PostcodeFormat1=PAT:AANN?NAA\n+OUT:AANN\\ NAA\n+SUB:1\n+CER:CERTONLY\n"
                   "PostcodeFormat2=PAT:AAN\n+LEN:Partial\n+OLT:C11,C21\n"
                   "POBoxFormats=1\n"
                   "POBoxFormat1=DES:P?O?Box\n+DES:Post Office Box\n+PAT:+d\n+OPT:Yes\n"
                   "PostcodeAlphaSubs=0O,1I\n"
                   "PostcodeReject=ST,BA\n"));
  ASSERT_EQ(record->postcodeFormats.size(), 2U);
  const PostcodeFormat& full = record->postcodeFormats[0];
  EXPECT_EQ(full.output, "AANN\\ NAA");
  EXPECT_TRUE(full.full && full.certified && !full.uncertified);
  EXPECT_EQ(full.elements, (ElementList{{4, 0, 0}}));
  EXPECT_FALSE(record->postcodeFormats[1].full);
  EXPECT_EQ(record->postcodeFormats[1].elements.size(), 2U);

  ASSERT_EQ(record->poBoxFormats.size(), 2U);
  EXPECT_EQ(record->poBoxFormats[1].description, "Post Office Box");
  EXPECT_EQ(record->poBoxFormats[1].numberPattern, "+d");
  EXPECT_TRUE(record->poBoxFormats[0].optionalNumber);
  EXPECT_EQ(record->alphaSubs.at(1).meant, 'I');
  EXPECT_TRUE(record->rejects.at(0).before && record->rejects.at(0).after);
}

TEST(BrenvikRecord, SpreadsFiltersOverTheirVariants) {
  const char* text =
      "[Brenvik]\n"
      "Filters=S0,E,Street,St,Str\n+B102,S,PO Box #,Box #\n+S0,?,Road,Rd\n"
      "NonCertFilters=L0,M,Town\n+L0,SM,Town\n"
      "ElementConstraints=T:L21,L31\n";
  auto instance = OpenSettings(text);
  DDFGetRecord<DDFBrenvikRecord> request{.instance = instance.get(), .uncertified = true};
  ASSERT_EQ(DDFDispatch(request), 0);
  const auto& filters = request.record->filters;
  ASSERT_EQ(filters.size(), 5U);
  EXPECT_EQ(filters[2].pattern, "Str");
  EXPECT_EQ(filters[2].replacement, "Street");
  EXPECT_EQ(filters[2].flags, TextFilter::kE);
  EXPECT_EQ(filters[2].tagMask, 255);
  EXPECT_EQ(filters[3].object, 5);
  EXPECT_EQ(filters[3].levelMask, 1);
  EXPECT_EQ(filters[3].tagMask, 2);
  ASSERT_EQ(request.record->nonCertFilters.size(), 1U);  // M counts only with S
  EXPECT_EQ(request.record->constraints.at(0).elements.size(), 2U);
  EXPECT_FALSE(request.record->distances);
}

TEST(ClientRecord, GivesSearchesTheGeneralMaskUnlessTheyHaveTheirOwn) {
  auto record = LoadRecord<ClientRecord>(
      OpenSettings("[VelmoraClient]\n"
                   "PlacePartSuppressCloseMatches=7\n"
                   "SuppressCloseMatches=0x10\n"
                   "POBoxMatch=3\nPOBoxName=PO BOX\n+BAG,P\n"
                   "SecondaryInfo=f,n,Flat,FL\n+X,N,Other\n"
                   "PremiseRetentionCount=1\n"
                   "PremiseRetention1=PAT:\\#<D>\\-<D>\n+SPL:#1,#2\n+CAP:P21,P31\n+OLT:P21\n"
                   "+ADD:Right\n"));
  EXPECT_EQ(record->masks, (std::array<uint32_t, 6>{0x10, 0, 0, 0x10, 0x10, 7}));
  EXPECT_EQ(record->poBoxNames.at(0).match, 3);
  EXPECT_TRUE(record->poBoxNames.at(1).prefix);
  ASSERT_EQ(record->secondaryInfo.size(), 1U);
  EXPECT_EQ(record->secondaryInfo[0].kind, 'F');
  EXPECT_EQ(record->retention.at(0).split, "#1,#2");
}

TEST(SharedRecord, SortsDescriptorsIntoTheirLists) {
  auto record = LoadRecord<DDFVelmoraSharedSettings>(
      OpenSettings("[VelmoraShared]\n"
                   "NumberAssociation=F,S20\n"
                   "Premise=unit\n+FLOOR,SF\n+Flat,E,1\n+UNIT\n"));
  EXPECT_EQ(record->numberAssociation, 2);
  EXPECT_EQ(record->numberStreet, (DDFElementCode{3, 1}));
  EXPECT_EQ(record->premise.plain, (Words{"FLOOR", "unit"}));
  EXPECT_EQ(record->premise.exact, Words{"Flat"});
  EXPECT_EQ(record->premise.tolerant.at(0).tolerance, 1);
  EXPECT_EQ(record->floorWords, Words{"FLOOR"});
  EXPECT_TRUE(HasWord(record->premise.plain, "Unit"));
  EXPECT_FALSE(HasWord(record->premise.plain, "Uni"));
}

TEST(MatchingRecord, ReadsStagesRulesAndRows) {
  auto record = Matching(
      "Close=S11C\n"
      "ConsiderAllStreetPart=2 S11E\n"
      "ConsiderAllPlacePart=3\n"
      "ScoreWeighting=S11:100(70,30)\n"
      "DuplicateResolutionByContext=S11 10 L21 5 L31-7\n"
      "ScorePrivateAliases=S11\n+L21,50\n"
      "Title=N22,N23\n+Mr,M\n+Dr\n"
      "EquivalenceRuleCount=1\nEquivalenceRule1=OLT_EXCLUSIVE\n+S10 3\n+S12 4\n"
      "CacheValueTPXDictionary=size 10 *\n"
      "DrillAllChildren=Yes,2\n");
  ASSERT_EQ(record->stages.size(), 2U);
  EXPECT_EQ(record->stages[0].modes, SearchStage::kV | SearchStage::kF | SearchStage::kE);
  EXPECT_EQ(record->stages[1].engines, "TDi");
  EXPECT_EQ(record->stages[1].necessaryTerms, "");
  EXPECT_EQ(record->stages[0].stopAt.size(), 11U);
  EXPECT_EQ(record->FlagClose, (SLGRuleScript{3, 0, 0, 255, 2}));
  EXPECT_EQ(record->ConsiderAllStreetPart.mode, 2);
  EXPECT_EQ(record->ConsiderAllStreetPart.rule, (SLGRuleScript{3, 0, 0, 255, 1}));
  EXPECT_EQ(record->ConsiderAllPlacePart.mode, 0);
  EXPECT_EQ(record->weighting.at(0).items, (std::vector<uint16_t>{70, 30}));
  EXPECT_EQ(record->duplicateRules.at(0).weight, 10);
  EXPECT_EQ(record->duplicateRules.at(0).context.at(1).value, 7);
  EXPECT_EQ(record->privateAliases.at(0).value, 100);
  EXPECT_EQ(record->titles.elements.size(), 2U);
  EXPECT_EQ(record->titles.words.at(0).gender, 'A');
  EXPECT_EQ(record->equivalenceRules.at(0).Value(3, 0, 5), 3);
  EXPECT_EQ(record->equivalenceRules.at(0).Value(3, 0, 1), 4);
  EXPECT_EQ(record->cacheWeights.tpxDictionary,
            (CacheWeight{{CacheStep::kSize}, {CacheStep::kLiteral, 10}, {CacheStep::kMultiply}}));
  EXPECT_EQ(record->drill.limit, 65535);
}

TEST(MatchingRecord, GivesFieldsThatARowLeavesOutTheirDefaults) {
  auto record = Matching(
      "ScoreRestrictPos=S11,P11,Left,No,Yes,2\n+S11,P11\n"
      "CumulateScore=S11:120,10,E\n+L21:20\n"
      "ScoreSortReverse=S11\n");
  const PositionRestriction& whole = record->restrictPos.at(0);
  EXPECT_TRUE(whole.left && !whole.sameTokenExempt && whole.zeroWeight);
  EXPECT_EQ(whole.distance, 2);
  EXPECT_FALSE(record->restrictPos.at(1).left);
  EXPECT_EQ(record->cumulate.at(0).reduction, 100);
  EXPECT_TRUE(record->cumulate.at(0).exact);
  EXPECT_FALSE(record->cumulate.at(1).exact);
  EXPECT_EQ(record->sortReverse.at(0).second, DDFElementCode());
}

// Each of these is nonsense by the grammar of the other section.
TEST(MatchingRecord, DoesNotTakeKeysOfTheSameNameFromOtherSections) {
  const std::string others =
      "[Common]\nAbbreviations=S11,E,Street\nPOBoxMatch=7\n"
      "[VelmoraClient]\nPOBoxName=PO BOX\nPOBoxMatch=1\n";
  auto matching = Matching(others);
  EXPECT_TRUE(matching->abbreviations.empty());
  EXPECT_TRUE(matching->POBoxMatch.empty());

  auto client = LoadRecord<ClientRecord>(OpenSettings(
      "[Velmora]\nPOBoxMatch=B11M\n[Common]\nPOBoxMatch=7\n[VelmoraClient]\nPOBoxName=PO BOX\n"));
  EXPECT_EQ(client->poBoxNames.at(0).match, 0);
}

TEST(MatchingRecord, LetsAnAdditionalSetSayWhatItsPartsAreWorth) {
  const CacheWeights weights = Matching(
                                   "CacheValueADSData=-1\nCacheValueADSIndex=size\n"
                                   "[KXDefault]\nSection=GBR\n[GBR]\nADSFiles=GBRNAM,GBRNYB\n"
                                   "[GBRNYB]\nCacheValueADSData=i1\n")
                                   ->cacheWeights;
  ASSERT_EQ(weights.additionalSets.size(), 2U);
  EXPECT_EQ(weights.additionalSets[0].data, (CacheWeight{{CacheStep::kLiteral, -1}}));
  EXPECT_EQ(weights.additionalSets[1].data, (CacheWeight{{CacheStep::kIndex1}}));
  EXPECT_EQ(weights.additionalSets[1].index, (CacheWeight{{CacheStep::kSize}}));
}

TEST(MatchingRecord, ThresholdsCountOnlyWithTheirCount) {
  const std::string line = "ScoreThreshold1=S:60;85\n+S11:55;80\n";
  auto defaults = Matching(line);
  ASSERT_EQ(defaults->thresholdSets.size(), 1U);
  EXPECT_EQ(defaults->thresholdSets[0].close[3].at(0).threshold, 55);

  auto sets = Matching("ScoreThresholdSetsCount=2\n" + line);
  ASSERT_EQ(sets->thresholdSets.size(), 2U);
  const auto& exact = sets->thresholdSets[0].exact[3];
  ASSERT_EQ(exact.size(), 2U);
  EXPECT_EQ(exact[0].threshold, 85);
  EXPECT_EQ(exact[1].threshold, 80);
  EXPECT_EQ(sets->thresholdSets[1].exact[3].at(0).threshold, 80);
  EXPECT_TRUE(sets->thresholdSets[1].exact[19].empty());
}

TEST(MatchingRecord, ReadsWhereUnmatchedTextGoes) {
  const RetentionSettings settings =
      Matching(
          "ExtendedRetentionRules=S11 S21,[8],{1},U11,Apartment,[4 128]\n"
          "+[64] S11,[1],[3]{2 1 4},[1],Building,[1],P12\n"
          "ExtendedRetentionTemplateCount=2\n"
          "ExtendedRetentionTemplate1=\" Apt N*\"\nExtendedRetentionTemplate2=N\n"
          "ExtendedRetentionResourceCount=3\n"
          "ExtendedRetentionResource1=Flat,{2 1},0x40\n"
          "ExtendedRetentionResource2=\nExtendedRetentionResource3=No,[1],2\n"
          "UnusedTextInsertion=P11,S11,P12,1,0\n"
          "RetainUnused=L:S11,1,2,P21,0x1\n+M:P11,S11,8,1,P12,0\n")
          ->retention;
  ASSERT_EQ(settings.rules.size(), 2U);
  const SLGRetentionRule& into = settings.rules[0];
  EXPECT_EQ(into.left.elements.size(), 2U);
  EXPECT_EQ(into.right.flags, 8U);
  EXPECT_EQ(into.into, (DDFElementCode{19, 0, 0}));
  EXPECT_EQ(into.flags, 132U);
  const SLGRetentionRule& beside = settings.rules[1];
  EXPECT_EQ(beside.left.flags, 0x40U);
  EXPECT_EQ(beside.references.at(0).resource, 3);
  EXPECT_EQ(beside.references.at(1).pattern, 2);
  EXPECT_EQ(beside.references.at(1).bits, 5U);
  EXPECT_EQ(beside.mode, SLGRetentionRule::kIntoRight);
  EXPECT_EQ(beside.second, (DDFElementCode{0, 0, 1}));
  EXPECT_EQ(settings.templates.at(0), " Apt N*");
  EXPECT_EQ(settings.resources.at(0).at(0).flags, 0x40U);

  EXPECT_EQ(settings.insertions.at(0).target, (DDFElementCode{0, 0, 1}));
  EXPECT_EQ(settings.insertions.at(0).pieces, 1);
  const UnusedText& before = settings.retainUnused.at(0);
  EXPECT_EQ(before.side, -1);
  EXPECT_EQ(before.second, (DDFElementCode{3, 0, 0}));
  EXPECT_EQ(before.pieces, 2);
  EXPECT_EQ(before.target, (DDFElementCode{0, 1, 0}));
  EXPECT_EQ(before.matchFlags, 1U);
  const UnusedText& between = settings.retainUnused.at(1);
  EXPECT_EQ(between.first, (DDFElementCode{0, 0, 0}));
  EXPECT_EQ(between.flags, 8);
}

TEST(AddenzaRecords, ReadTheSectionThatTheRequestNames) {
  auto instance = OpenSettings(
      "[GBRMOR]\nDescription=Mortalities\nEngineDPSets=GBRSRC, GBRALT\n"
      "DPFieldCount=1\nDPField1=MAXLEN:4\n+NAME:Date: of death\n+MAXLEN:8\n"
      "ObjDPSetCode=GBRHHD\nObjDPFieldCount=1\nObjDPField1=CODE:SINCE\n+LEVEL:1\n+TAG:2\n"
      "SuppressionRuleCount=1\nSuppressionRule1=N11M\nSuppressionSubsets=A,B\n"
      "[GBRNAM]\n");
  auto set = LoadRecord<AddenzaSet>(instance, "gbrmor");
  EXPECT_EQ(set->setCode, "GBRMOR");
  EXPECT_EQ(set->fields.at(0).name, "Date: of death");
  EXPECT_EQ(set->fields.at(0).maxLength, 8U);
  EXPECT_TRUE(LoadRecord<AddenzaSet>(instance, "GBRNAM")->fields.empty());

  auto defined = LoadRecord<DefinedAddenzaSet>(instance, "GBRMOR");
  EXPECT_EQ(defined->setCode, "GBRHHD");
  EXPECT_EQ(defined->fields.at(0).tag, 2);
  auto suppression = LoadRecord<SuppressionRules>(instance, "GBRMOR");
  EXPECT_EQ(suppression->rules.at(0), (SLGRuleScript{11, 0, 0, 255, 0}));
  EXPECT_EQ(suppression->subsets, (Words{"A", "B"}));
  EXPECT_EQ(LoadRecord<AddenzaDataSet>(instance, "GBRMOR")->engineDPSets,
            (Words{"GBRSRC", "GBRALT"}));
}

TEST(KeyFinderRecord, TellsNoDiallingCodesFromAnEmptyList) {
  auto load = [](const std::string& lines) {
    return LoadRecord<KeyFinderRecord>(OpenSettings("[KeyFinderPreProcessor]\n" + lines));
  };
  auto record = load("TPSFPSPatterns=020,8,3,0207,4,Sample city\n+01632\n");
  EXPECT_EQ(record->patterns.at(0).rewrite, "0207");
  EXPECT_EQ(record->patterns.at(0).description, "Sample city");
  EXPECT_EQ(record->patterns.at(1).digits, 0);
  EXPECT_FALSE(record->dialCodes);
  EXPECT_EQ(load("InternationalDiallingCodes=+44,0044\n")->dialCodes, (Words{"+44", "0044"}));
  EXPECT_EQ(load("InternationalDiallingCodes=+44\nTPSFPSInternationalDiallingCodes=\n")->dialCodes,
            Words());
  EXPECT_FALSE(LoadRecord<KeyFinderRecord>(OpenSettings("[Common]\n"))->dialCodes);
}

TEST(PickListRecord, ReadsPromptsByLine) {
  auto record = LoadRecord<PickListRecord>(
      OpenSettings("[PickList]\n"
                   "PicklistSortOrder=S,P O\n"
                   "CursorRules=S11:0 3(12) 5\n"
                   "PromptSetCount=1\n"
                   "PromptSet1=Street address;1;60;;123 Main St;P,S,,P,;0\n+City;0;40\n"
                   "EnginePromptSet4=Postcode\n"));
  EXPECT_EQ(record->sortOrder, (std::vector<uint16_t>{3, 0, 2}));
  EXPECT_EQ(record->cursorRules.at(0).steps.at(1).value, 12);
  const PromptSet& prompts = record->promptSets.at(0);
  ASSERT_EQ(prompts.size(), 2U);
  EXPECT_EQ(prompts[0].further, "P,S,,P,");
  EXPECT_EQ(prompts[1].length, 40);
  EXPECT_EQ(record->enginePromptSets[4].size(), 1U);
}

}  // namespace
}  // namespace settings
