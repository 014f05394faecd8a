/*
 * Checks merging and cutting of records, the member arithmetic of ranges and the references built
 * from records. The tests make small records, run the functions under test on them and mostly
 * compare the lines of DescribeData, one for a level, deepest first. Several start from
 * Resident(), whose merged premise points at a range of the base data, and change its flags or
 * psMatch to reach another case.
 */
#include "engine/datafiles/records/merge.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/datafiles/records/data_ref.h"
#include "engine/datafiles/records/dump.h"
#include "engine/datafiles/records/range.h"
#include "engine/datafiles/testing/test_record.h"

namespace {

using namespace datafiles;
using testing::ElementsAre;

// A resident of 12 High Street, which the base data know as member 5 of the range 2 to 20.
LL2Data Resident() {
  LL2Data data = TestRecord("S11:High Street; L21:Anytown", 100);
  // The run starts at 2 with step 2 and 10 members, so member 5 is 2 + 5 * 2 = 12. Its level gets
  // position 3, to which dwMergedDplPos below refers.
  AddTestRange(data, {kPremise, 0, 0}, 2, 2, 10).wAdsFlags = kLevelBaseEnd;
  data.data_set = "GBRNAM";
  data.position_base = 130;  // the second additional set
  UFAddElement(
      data, {kPremise, 0, 0}, "12", kUnmatched,
      {.dwPos = 140, .wAdsFlags = kLevelMerged, .dwMergedDplPos = 3, .dwMergedRangeOffset = 5});
  UFAddElement(data, {kName, 0, 0}, "Sample", kUnmatched,
               {.dwPos = 141, .wAdsFlags = kLevelAdditionalEnd});
  SortByDepth(data);
  return data;
}

TEST(Merge, ARecordWithItselfIsUnchanged) {
  LL2Data data = Resident();
  UFAddElement(data, {kTelephoneKey, 0, 0}, "01234567890");  // has no position
  LL2Data merged = data;
  MergeData(merged, data);
  EXPECT_EQ(DescribeData(merged), DescribeData(data));
  // Source and target are one object here, so the merge must cope with reading what it writes.
  MergeData(merged, merged);
  EXPECT_EQ(DescribeData(merged), DescribeData(data));
}

TEST(Merge, AddsWhatIsNewDeepestFirst) {
  LL2Data data = TestRecord("S11:High Street; L21:Anytown", 100);
  LL2Data resident = Resident();
  // Set on the resident's side only: the street stands in both records, and its match number must
  // still reach the target.
  resident.FindObject(kStreet)->levels[0].tags[0].wMatchNum = 1;
  resident.FindObject(kRange)->levels[0].range.items[0].psMatch = "12";
  MergeData(data, resident);
  EXPECT_THAT(DescribeData(data),
              ElementsAre("N1 141 0800 1:Sample", "P1 140 8000 1:12", "R1 3 1000 P11:{2..20/2}=12",
                          "S1 2 0000 1:High Street", "L2 1 0000 1:Anytown"));
  EXPECT_EQ(data.data_set, "GBRNAM");
  EXPECT_EQ(data.position_base, 130u);
  EXPECT_EQ(data.FindObject(kStreet)->levels[0].tags[0].wMatchNum, 1);
}

TEST(Merge, CuttingKeepsTheMemberInMind) {
  LL2Data data = Resident();
  // The levels at 140 and 141 go. Member 5, for which the premise at 140 stood, survives as the
  // range's choice "=12".
  CutData(data, 3);
  EXPECT_THAT(DescribeData(data), ElementsAre("R1 3 1000 P11:{2..20/2}=12",
                                              "S1 2 0000 1:High Street", "L2 1 0000 1:Anytown"));
}

TEST(Merge, ParallelRangesBecomeOne) {
  LL2Data data = TestRecord("S11:High Street");
  AddTestRange(data, {kPostcode, 1, 0}, 1001, 1, 10);
  AddTestRange(data, {kPremise, 0, 0}, 2, 2, 10);
  AddTestRange(data, {kPremise, 1, 0}, 1, 1, 10);  // flats below the houses are no parallel run
  LL2MergeRangeLevels(data);
  // The runs at positions 2 and 3 become one level at 3, while the level at 2 stays without items.
  // The run at 4 has 10 members as well, so an equal count alone does not join runs.
  EXPECT_THAT(DescribeData(data),
              ElementsAre("R1 4 0000 P21:{1..10}", "R1 3 0000 P11:{2..20/2} C21:{1001..1010}",
                          "R1 2 0000", "S1 1 0000 1:High Street"));

  data = Resident();
  LL2MergeRangeLevels(data);
  // ChosenMember reads nothing but psMatch, so 5 shows that the premise's dwMergedRangeOffset was
  // turned into a choice.
  EXPECT_EQ(ChosenMember(*LL2GetRangeOfData(data)), 5u);
}

TEST(Range, MembersAndTheirTexts) {
  LL2Range range;
  range.dwCount = 5;
  LL2RangeItem& item = range.items.Add();
  item.dwNum = 2;
  item.dwStep = 2;
  item.bySize = 3;
  EXPECT_EQ(MemberText(item, 1).View(), "004");
  // The literal is split because \x would take the digits behind it into the same escape. The
  // first number, 010, is read as 10, and (10 - 2) / 2 = 4.
  EXPECT_EQ(MemberOfText(range, item,
                         "Flat\x11"
                         "010"),
            4u);
  // 12 would be member 5, but five members end at 4.
  EXPECT_EQ(MemberOfText(range, item, "12"), kNoMember);
  // Does not fit 32 bits, which counts as no number.
  EXPECT_EQ(MemberOfText(range, item, "99999999999"), kNoMember);
  item.bySize = 0xFFFFFFFF;  // as a damaged message may have it
  EXPECT_EQ(MemberText(item, 0).View().size(), 32u);
  // A step of 0 works as 1, so 3 comes right after 2.
  item.dwStep = 0;
  EXPECT_EQ(MemberOfText(range, item, "3"), 1u);

  item = {};
  item.bIsNumeric = false;
  item.dwNum = 'a';
  EXPECT_EQ(MemberText(item, 2).View(), "c");
  // Only the C stands alone, and case makes no difference: it is 2 behind A.
  EXPECT_EQ(MemberOfText(range, item, "Flat C"), 2u);
  EXPECT_EQ(MemberOfText(range, item, "12"), kNoMember);
}

TEST(Range, ExpandsAChosenMember) {
  LL2Data data = TestRecord("S11:High Street");
  LL2Level& level = AddTestRange(data, {kPremise, 1, 0}, 1, 1, 3, "Flat\x11");
  level.ancillary = {1, 1, 2, 2, 3, 3};
  level.wAdsFlags = kLevelBaseEnd;
  LL2RangeItem& code = level.range.items.Add();
  code.wObjType = kPostcode;
  code.dwNum = 1001;
  code.ptTag.Add().sTagData =
      "A\x07"
      "B";
  // A copy, because expanding takes the level and its items out of the record.
  LL2RangeItem chosen = level.range.items[0];
  chosen.psMatch = "4";
  ExpandRange(data, chosen);
  EXPECT_EQ(data.objects.size(), 2u);  // not a member
  chosen.psMatch = "2";
  ExpandRange(data, chosen);
  // "2" is member 1 of 1 to 3, so the parallel postcode is 1001 + 1 = 1002. Both elements take
  // over the range's position and flags; six ancillary bytes for three members make two each.
  EXPECT_THAT(DescribeData(data),
              ElementsAre("P2 2 1000 1:Flat^2", "C1 2 1000 1:A1002B", "S1 1 0000 1:High Street"));
  EXPECT_THAT(data.objects[0].levels[0].ancillary, ElementsAre(2, 2));
}

TEST(DataRef, NamesTheAddressInTheNumberingOfItsFiles) {
  LL2Data data = Resident();
  LL2DataRef reference;
  LL2BuildDataRef(data, reference);
  // The premise is known to the base data, whose companions are meant.
  LL2DataRef expected{.base_end = true,
                      .additional_end = true,
                      .positions = {1, 2, 3, 110, 111},
                      .range_offset = 5,
                      .position_limit = 100,
                      .merged = true,
                      .alternative_limit = 111};
  // Additional positions are counted on from the base limit: 140 - 130 + 100 = 110.
  EXPECT_EQ(reference, expected);

  // One that they lack, with the key of its set.
  LL2Level& premise = data.FindObject(kPremise)->levels[0];
  // Without its flags the premise stands for no member, so range_offset is -1 until psMatch is set
  // below.
  premise.wAdsFlags = 0;
  UFAddElement(data, {kCountry, 0, 0}, "Country");
  UFAddElement(data, {kCountry, 0, 1}, "NAMES");
  LL2BuildDataRef(data, reference);
  expected.data_set = "GBRNAM";
  expected.key = "NAM";
  expected.merged = false;
  expected.range_offset = -1;
  EXPECT_EQ(reference, expected);

  data.FindObject(kRange)->levels[0].range.items[0].psMatch = "6";
  LL2BuildDataRef(data, reference);
  EXPECT_EQ(reference.range_offset, 2);
}

TEST(DataRef, KeepsTheLowestPositions) {
  LL2Data data;
  data.position_limit = 1000;
  for (uint16_t i = 0; i < 25; ++i) {
    // The 25 positions arrive in falling order, from 100 to 76. The 19 lowest, 76 to 94, are kept,
    // and the entry after them is 0.
    UFAddElement(data, {kPlace, i, 0}, "", kUnmatched, {.dwPos = 100U - i});
  }
  LL2DataRef reference;
  LL2BuildDataRef(data, reference);
  EXPECT_EQ(reference.positions[0], 76u);
  EXPECT_EQ(reference.positions[18], 94u);
  EXPECT_EQ(reference.positions[19], 0u);
}

}  // namespace
