/*
 * Pins down how address records are filled, copied, searched and emptied. Cases build a small
 * record, change or query it through the functions under test, and often compare the lines of
 * DescribeData. Those give object and level, position, flags, then tags with their texts, counting
 * levels and tags from 1: "P2 7 0002 3:3" is a premise's level 1 at position 7 with flags 2, whose
 * tag 2 holds "3". TestRecord numbers positions from its last level upwards, so the level listed
 * last has position 1.
 */
#include "engine/datafiles/records/element_data.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/datafiles/records/dump.h"
#include "engine/datafiles/testing/test_record.h"

namespace {

using namespace datafiles;
using testing::ElementsAre;

TEST(ElementData, AddingAnElementTwiceKeepsItsText) {
  LL2Data data;
  const uint8_t first[] = {1, 2}, second[] = {3};
  UFAddElement(data, {kPremise, 1, 2}, "3", 4, {.dwPos = 7, .wAdsFlags = 1}, first);
  // The second call brings no position, so 7 stays, while flags 1 give way to 2 and the further
  // value becomes 9. Text "3", match number 4 and ancillary bytes 1 and 2 win over the new ones.
  LL2Level& level =
      UFAddElement(data, {kPremise, 1, 2}, "4", 5, {.wAdsFlags = 2, .dwFurther = 9}, second);
  EXPECT_THAT(DescribeData(data), ElementsAre("P2 7 0002 3:3"));
  EXPECT_EQ(level.tags.front().wMatchNum, 4);
  EXPECT_EQ(level.dwFurther, 9u);
  EXPECT_THAT(level.ancillary, ElementsAre(1, 2));

  LL2AddAddressElement(data, 8, {kPremise, 1, 2}, "5");
  EXPECT_THAT(DescribeData(data), ElementsAre("P2 8 0002 3:5"));
}

TEST(ElementData, PlaceholdersHaveNoTexts) {
  LL2Data data;
  UFAddElement(data, {kPlaceholder, 0, 0}, "text");
  ASSERT_EQ(data.objects.size(), 1u);
  EXPECT_TRUE(data.objects[0].levels[0].tags.empty());
}

TEST(ElementData, CopiesLevelsAndElements) {
  LL2Data source = TestRecord("P11:12; S11:High^Street");
  LL2Level& range = AddTestRange(source, {kPremise, 1, 0}, 1, 1, 8, "Flat\x11");
  range.ancillary = {1, 2, 3};
  LL2Data data;
  UFAppendLevelCopy(data, source.objects[0].levels[0], kRange);
  UFAppendLevelCopy(data, source.objects[0].levels[0], kRange, false);
  EXPECT_THAT(DescribeData(data),
              ElementsAre("R1 3 0000 P21:Flat^{1..8}", "R1 3 0000 P21:Flat^{1..8}"));
  EXPECT_EQ(data.objects[0].levels[0].ancillary.size(), 3u);
  EXPECT_TRUE(data.objects[0].levels[1].ancillary.empty());
}

// Each addition moves what it is taken from.
TEST(ElementData, TakesFromItself) {
  LL2Data data = TestRecord("P11:12");
  for (uint16_t tag = 1; tag < 4; ++tag) {
    // The name is a view into the very record that grows here, so its text must survive the move
    // of the tag it points into.
    LL2AddAddressElement(data, 0, {kPremise, 0, tag}, ElementName(data, {kPremise}));
  }
  const LL2Level& first = data.objects[0].levels[0];
  UFAddElement(data, {kPremise, 1, 0}, first.tags[3].sTagData, kUnmatched, first);
  // levels[1] is the level just added with the first level's position; its single tag tells it
  // from levels[0], which has four.
  const LL2Level& copy = UFAppendLevelCopy(data, data.objects[0].levels[1], kPremise);
  EXPECT_EQ(copy.dwPos, 1u);
  ASSERT_EQ(copy.tags.size(), 1u);
  EXPECT_EQ(copy.tags[0].sTagData, "12");
}

TEST(ElementData, ARefilledRecordKeepsNothingOfTheOldOne) {
  LL2Data data = TestRecord("P11:12; P12:Rose House; S11:High Street");
  AddTestRange(data, {kPremise, 1, 0}, 1, 1, 8, "Flat\x11");
  data.objects[0].levels[0].ancillary = {1};
  data.objects[0].levels[0].range.items[0].psMatch = "3";
  data.Clear();
  EXPECT_TRUE(data.objects.empty());
  UFAddElement(data, {kPremise, 0, 5}, "7");
  LL2Level& level = UFFindOrAddElementSlot(data, {kRange, 0, 0}).level[0];
  // The item is left unfilled, so the expected "{0..}" shows the defaults: first number 0, and
  // count 0, which means open.
  level.range.items.Add();
  EXPECT_TRUE(level.ancillary.empty());
  EXPECT_THAT(DescribeData(data), ElementsAre("P1 0 0000 6:7", "R1 0 0000 1: P11:{0..}"));
}

TEST(ElementData, FindsElementsAndRanges) {
  LL2Data data = TestRecord("P12:Rose House; S11:High Street; S12:");
  AddTestRange(data, {kPremise, 1, 3}, 1, 1, 8);
  EXPECT_EQ(LL2FindTag(data, {kStreet})->sTagData, "High Street");
  // Level 0 holds just the house name under tag 1, so any tag finds it and tag 0 finds nothing.
  EXPECT_EQ(LL2FindTag(data, {kPremise, 0, kAnyElement})->number, 1);
  EXPECT_EQ(LL2FindTag(data, {kPremise, 0, 0}), nullptr);
  EXPECT_EQ(LL2FindTag(data, {kPremise, 1, 3}), nullptr);  // a range
  EXPECT_TRUE(LL2HasTag(data, {kPremise, 1, 3}));
  EXPECT_FALSE(LL2HasTag(data, {kPremise, 1, 2}));
  EXPECT_FALSE(LL2HasTag(data, {kStreet, 0, 1}));  // without a text
  EXPECT_TRUE(LL2HasRangeFor(data, 1, 3));
  EXPECT_FALSE(LL2HasRangeFor(data, 0, 1));
}

TEST(ElementData, Conditions) {
  // "NY" is the official name and "New York" an alternative, which conditions do not look at; case
  // and a blank before a value make no difference. L21 is missing, so its cases cover the rules
  // for absent elements.
  LL2Data data = TestRecord("S11:High Street; L11:NY\\New York");
  struct {
    const char* condition;
    bool fulfilled;
  } cases[] = {
      {"", true},
      {"USA,L11,NY", true},
      {"USA,L11,CA, ny", true},
      {"USA,L11,CA", false},
      {"GBR,L11,NY", false},
      {"USA,L11,*", true},
      {"USA,L11", false},
      {"USA,L21", true},
      {"USA,L21,$CA,NY", true},
      {"USA,L21,CA", false},
      {"USA,L11,New York", false},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(LL2TestElementCondition(data, test.condition, "usa"), test.fulfilled)
        << test.condition;
  }
}

TEST(ElementData, RemovesEmptyLevelsAndObjectsToo) {
  LL2Data data = TestRecord("P11:12; P12:Rose House; S11:High Street; L21:Anytown; L31:Newtown");
  AddTestRange(data, {kPremise, 1, 0}, 1, 1, 8);
  LL2RemoveElement(data, {kPremise, 1, 0});
  // Takes only the first agreeing tag, "12", so the level survives with "Rose House".
  LL2RemoveElement(data, {kPremise, kAnyElement, kAnyElement});
  LL2RemoveElement(data, {kStreet, 0, 0});
  LL2RemoveElement(data, {kStreet, 0, 0});
  LLDRemoveLevelAtPos(data, 1);
  EXPECT_THAT(DescribeData(data), ElementsAre("P1 4 0000 2:Rose House", "L2 2 0000 1:Anytown"));
}

TEST(ElementData, CollectsLevelsByPosition) {
  LL2Data data = TestRecord("P11:12; S11:\\Main Street; L21:Anytown");
  LL2Data other = TestRecord("P11:14; S11:High Street; L21:Anytown; X11:Country");
  UFAddElement(data, {kPostcode, 0, 0}, "AB1 2CD", kUnmatched, {.dwPos = 3});
  std::vector<UFLevelEntry> levels;
  UFCollectLevelsByPosition(levels, data, false);
  ASSERT_EQ(levels.size(), 2u);  // the street has no official name, the postcode's place is taken
  // The other record's levels have positions 4 down to 1. 1 and 3 are taken, so just 2 and 4 join,
  // and the entry at 3 remains premise "12", not "High Street".
  UFCollectLevelsByPosition(levels, other, true);
  ASSERT_EQ(levels.size(), 4u);
  for (uint32_t i = 0; i < 4; ++i) EXPECT_EQ(levels[i].level->dwPos, i + 1);
  EXPECT_EQ(levels[2].level->tags[0].sTagData, "12");

  bool found = true;
  EXPECT_EQ(UFFindLevelPosition(levels, 9, &found), 4u);
  EXPECT_FALSE(found);
  EXPECT_EQ(UFFindLevelPosition(levels, 1, &found), 0u);
  EXPECT_TRUE(found);
}

}  // namespace
