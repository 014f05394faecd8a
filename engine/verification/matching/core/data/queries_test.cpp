/*
 * Checks the queries on records, input maps, gaps, flag masks, precedence and positions. Records
 * are mostly written in a short text form, and inputs are typed into a test engine that splits
 * them into tokens. The last test opens the engine's data map through OpenDataAPI and follows each
 * look-up down to the text of the node it reaches.
 */
#include <gmock/gmock.h>

#include "engine/datafiles/records/dump.h"
#include "engine/datafiles/testing/test_record.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/map_queries.h"
#include "engine/verification/matching/core/data/open_data.h"
#include "engine/verification/matching/core/data/precedence.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/data/typedown_lookup.h"
#include "engine/verification/matching/core/types/flag_masks.h"
#include "engine/verification/matching/testing/test_engine.h"

namespace matching {
namespace {

using datafiles::TestRecord;

constexpr DDFElementCode kNumber = {datafiles::kPremise, 0, 0};
constexpr DDFElementCode kStreetName = {datafiles::kStreet, 0, 0, 0};
constexpr DDFElementCode kStreetType = {datafiles::kStreet, 0, 0, 1};
// Without a fourth value the code takes in the name and the type together; the map test below gets
// the text of both for it.
constexpr DDFElementCode kWholeStreet = {datafiles::kStreet, 0, 0};

TEST(RecordQueries, LookIntoRangesOnlyWhenAsked) {
  LL2Data data = TestRecord("S11:High^Street; L21:Anytown");
  LL2Level& houses = datafiles::AddTestRange(data, kNumber, 2, 2, 10);
  EXPECT_EQ(SLGElementObjectBits(data),
            ObjectBits(datafiles::kPremise, datafiles::kStreet, datafiles::kPlace));
  EXPECT_FALSE(SLGHasElement(data, kNumber));
  EXPECT_TRUE(SLGHasElement(data, kNumber, {.ranges = true}));
  // No member is chosen yet, so the run has an empty text and non_empty turns it away.
  EXPECT_FALSE(SLGHasElement(data, kNumber, {.ranges = true, .non_empty = true}));
  EXPECT_EQ(SLGRangeMemberIndex(houses.range), datafiles::kNoMember);

  // The range runs 2, 4, 6, 8, 10, so the text 10 names member 4, counted from 0.
  houses.range.items.front().psMatch = "10";
  EXPECT_EQ(SLGRangeMemberIndex(houses.range), 4u);
  bool is_range = false, has_member = false;
  // The range already has a member, but its level carries no end flag yet. The call therefore
  // gives false and leaves both outputs false.
  EXPECT_FALSE(SLGIsPositionRangeMember(data, houses.dwPos, &is_range, &has_member));
  houses.wAdsFlags = datafiles::kLevelDeliveryPoint;
  EXPECT_TRUE(SLGIsPositionRangeMember(data, houses.dwPos, &is_range, &has_member));
  EXPECT_TRUE(is_range && has_member);

  // The house and the street lie deeper than position 1, so the town alone is left.
  SLGScorePruneItemsAfter(data, 1);
  EXPECT_EQ(SLGElementObjectBits(data), ObjectBit(datafiles::kPlace));
}

TEST(RecordQueries, CompareByNodesOrByNames) {
  const LL2Data twelve = TestRecord("P11:12a; S11:High^Street\\Main^Street; L21:Anytown");
  // The streets are called High Street and x, and still count as the same, because this comparison
  // goes by nodes and not by names. Only the premise is compared by its text, and there 12a equals
  // 12A.
  EXPECT_TRUE(SLGScoreSameStreetOtherPremise(twelve, TestRecord("P11:14; S11:x; L21:y")));
  EXPECT_FALSE(SLGScoreSameStreetOtherPremise(twelve, TestRecord("P11:12A; S11:x; L21:y")));
  // The extra L11 level gives the second record other nodes above the house, so it is no longer
  // the same street.
  EXPECT_FALSE(SLGScoreSameStreetOtherPremise(twelve, TestRecord("P11:14; S11:x; L21:y; L11:z")));

  const DDFElementCode levels[] = {kWholeStreet};
  // An empty S21 counts as absent and case is ignored, whereas the filled S21 in the next line
  // makes the streets differ.
  EXPECT_TRUE(SLGCompareLevelsFor(twelve, TestRecord("S21:; S11:HIGH^STREET"), levels));
  EXPECT_FALSE(SLGCompareLevelsFor(twelve, TestRecord("S21:Yard; S11:High^Street"), levels));
  // Main Street is the second name of the same street in the first record, and does not count as
  // equal here.
  EXPECT_FALSE(SLGCompareLevelsFor(twelve, TestRecord("S11:Main^Street"), levels));
  const DDFElementCode zip[] = {{datafiles::kPostcode, 0, 0}};
  // A further code below the ZIP code on one side only does not make the two differ.
  EXPECT_TRUE(SLGCompareLevelsFor(TestRecord("C11:12395"), TestRecord("C11:12395; C21:1001"), zip));
  EXPECT_TRUE(SLGElementPartsInOrder(twelve, kStreetType, 0, 1));
  EXPECT_FALSE(SLGElementPartsInOrder(twelve, kStreetName, 0, 1));
}

TEST(MapQueries, GiveTheInputOfAnElement) {
  TestEngine engine("GBR", "[Override.Velmora]\nSubItemDistanceCount=S11\n");
  engine.Type("12 the Hihg xx, old Street");
  const auto& tokens = engine.instance.request.tokens;
  Map map = {{.token = 1, .characters = {4, 9}, .element = kStreetType},
             {.characters = {7, 9}, .element = kStreetName},
             {.characters = {0, 1}, .element = kNumber}};
  // Sorting brings the entries into input order: number, name, type. The street type was listed
  // first and so becomes entry 2.
  SLGSortMap(map);

  EXPECT_EQ(SLGMapGetInputText(tokens, map, kWholeStreet)->text, "HihgStreet");
  EXPECT_EQ(SLGMapGetInputText(tokens, map, kStreetType)->first_entry, 2u);
  EXPECT_FALSE(SLGMapGetInputText(tokens, map, {datafiles::kPlace, 1, 0}));
  // The text before an element begins right after the previous mapped characters, so the blanks on
  // both sides of the word are kept. The number opens the input and has nothing before it.
  EXPECT_EQ(SLGMapTextBefore(tokens, map, kWholeStreet), " the ");
  EXPECT_EQ(SLGMapTextBefore(tokens, map, kNumber), "");
  EXPECT_EQ(SLGMeasureSplitElementGaps(engine.instance, map), 8 - 6);

  const LL2Data data = TestRecord("O11:Firm; P11:12; S11:High^Street");
  // The firm lies deeper, but no map entry stands for it, so the house at position 2 is the
  // deepest item.
  EXPECT_EQ(SLGMapDeepestItem(engine.instance, data, map).position, 2u);
  SLGMapRemoveElement(map, kWholeStreet);
  EXPECT_EQ(map.size(), 1u);
}

TEST(Gaps, AreWhatAMapLeavesOver) {
  TestEngine engine;
  struct Case {
    const char* input;
    std::vector<std::string_view> mapped;
    const char *gaps, *words;  // the words are without suffixes
  };
  // Letters left over from a partly mapped word are no gap: hg after Hi, rd after 3, x before
  // High. The B of 12B is one, but it is a suffix and so is missing from the words. The words also
  // lose the blanks around them, as Old shows.
  const Case cases[] = {
      {"Flat 2, 12B Hihg Old Street", {"12", "Hi", "Street"}, "Flat 2|B | Old |", "Flat 2|Old|"},
      {"3rd Floor, 7/12 High Street", {"3", "12", "High Street"}, " Floor|7/| |", "Floor|"},
      {"Rear-12, xHigh", {"12", "High"}, "Rear-|", ""},
  };
  for (const Case& row : cases) {
    engine.Type(row.input);
    const Tokens& tokens = engine.instance.request.tokens;
    Map map;
    for (const std::string_view text : row.mapped) {
      for (const SLGToken& token : tokens) {
        const size_t at = token.text.find(text);
        if (at == std::string::npos) continue;
        // The last character is included: Hi at 4 gives 4 to 5. Only the first token that holds
        // the text gets an entry.
        map.push_back({.token = uint8_t(token.index),
                       .characters = {uint8_t(at), uint8_t(at + text.size() - 1)}});
        break;
      }
    }
    Gaps gaps;
    ListGaps(tokens, map, gaps);
    std::string all, words;
    for (const Gap& gap : gaps) {
      all.append(TextOf(tokens, gap)).append("|");
      const Gap own = WordsOf(tokens, gap, /*with_suffix=*/false);
      if (own.size() > 0) words.append(TextOf(tokens, own)).append("|");
    }
    EXPECT_EQ(all + " # " + words, std::string(row.gaps) + " # " + row.words);
  }
}

TEST(FlagMasks, ExcuseTheDeficitButNotTheFlag) {
  SLGInstance instance;
  instance.request.masks = {.whole_address = 1, .element = 2, .detail = ~0u, .street_partial = 4};
  instance.options.SuppressionTolerance = 8;
  // Each number holds the bits that are excused for the kind. Suppression has 9, the whole-address
  // mask 1 together with the tolerance 8.
  const std::pair<MaskKind, uint32_t> cases[] = {{MaskKind::kAddress, 1},
                                                 {MaskKind::kPremisePartial, 0},
                                                 {MaskKind::kStreetPartial, 4},
                                                 {MaskKind::kPlacePartial, 0},
                                                 {MaskKind::kSuppression, 9}};
  for (const auto& [kind, excused] : cases) {
    uint32_t flags = 0;
    for (uint32_t bit : {1, 2, 4, 8}) {
      // An excused bit turns the deficit of 10 into 0, but the flag is set either way. That is why
      // flags ends as 1 + 2 + 4 + 8 = 15 for every kind.
      EXPECT_EQ(SLGAddMatchFlag(instance, flags, bit, 10, kind), (excused & bit) != 0 ? 0 : 10);
    }
    EXPECT_EQ(flags, 15u);
  }
  uint32_t flags = 0;
  // Bits 1 and 2 are in the address and element masks and are excused. Bit 4 is in the street and
  // detail masks only, which do not count here.
  EXPECT_EQ(SLGAddMatchFlagExt(instance, flags, 3, 1), 0u);
  // 70000 is more than 16 bits can hold and has to come back whole.
  EXPECT_EQ(SLGAddMatchFlagExt(instance, flags, 4, 70000), 70000u);
  EXPECT_EQ(flags, 7u);
}

TEST(Precedence, PutsUnlistedSetsLast) {
  SLGInstance instance;
  instance.request.precedence = {{"GBRNAM", 1}, {"GBRNYB", 2}};
  EXPECT_EQ(SLGPrecedenceDistance(instance, "gbrnyb", "GBRNAM"), -1);
  EXPECT_GT(SLGPrecedenceDistance(instance, "GBRNYB", "GBRMPS"), 0);
  EXPECT_EQ(SLGPrecedenceDistance(instance, "GBRMOR", "GBRMPS"), 0);
}

TEST(PositionSet, KeepsAllThroughGrowthAndNothingAfterClearing) {
  PositionSet set;
  for (uint32_t position = 0; position < 5000; ++position) ASSERT_TRUE(set.Insert(position * 7));
  // The values go up to 4999 * 7 = 34993, so this loop checks every stored one and all the numbers
  // between them.
  for (uint32_t position = 0; position < 35000; ++position) {
    ASSERT_EQ(set.Contains(position), position % 7 == 0);
  }
  EXPECT_FALSE(set.Insert(14));
  set.Clear();
  // Insert gives false for a value that is already there, so anything left over from before the
  // clearing would show. The order is the reverse of the first filling.
  for (uint32_t position = 5000; position-- > 0;) ASSERT_TRUE(set.Insert(position * 7));
}

TEST(PositionLookup, GivesTheChainOfTheOneNodeThatIsMeant) {
  TestEngine engine("USA");
  ASSERT_EQ(OpenDataAPI(engine.instance, engine.map), 0);
  const auto deepest_text = [&](std::string_view place, std::string_view below) -> std::string {
    std::vector<uint32_t> chain;
    EXPECT_EQ(SLGLookupFindPositions(engine.instance, place, below, chain), 0);
    if (chain.empty()) return "none";
    EXPECT_EQ(chain.back(), 0u);
    LL2Data data;
    // The chain closes with a 0, so the node itself is the last but one.
    EXPECT_EQ(engine.instance.data.tree->GetDataAt(chain[chain.size() - 2], &data), 0);
    return datafiles::DescribeData(data).front();
  };
  EXPECT_THAT(deepest_text("12395", "1021"), testing::EndsWith("1021"));
  EXPECT_THAT(deepest_text("12395", "0100"), testing::EndsWith("0100"));  // not 100 Main St
  EXPECT_THAT(deepest_text("12396", ""), testing::EndsWith("12396"));
  // If 1239 led to exactly one position, that one would be the answer even though 0000 is not
  // found below it.
  EXPECT_EQ(deepest_text("1239", "0000"), "none");
  // An empty place is not looked up, so there is nothing to search below.
  EXPECT_EQ(deepest_text("", "2005"), "none");
}

}  // namespace
}  // namespace matching
