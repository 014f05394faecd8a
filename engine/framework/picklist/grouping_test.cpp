/*
 * Checks how ranges expand into their members and how lists are grouped, mostly by comparing the
 * lines that a list shows. A test makes its own TestLists for one data set, gets a list by a
 * search or by a street and an entry, and groups it in place. It then steps into entries to look
 * at the lists below, so the calls build on one another and their order counts.
 */
#include <gmock/gmock.h>

#include "engine/framework/picklist/premise_ranges.h"
#include "engine/framework/testing/test_lists.h"

namespace framework {
namespace {

using namespace datafiles;
using testing::ElementsAre;
using testing::SizeIs;
using testing::StartsWith;

TEST(Ranges, ExpandIntoTheirMembersOnce) {
  TestLists lists("GBR");
  auto members = [&](const char* street, const char* range) {
    UFMatch& from = lists.Entry(lists.Street(street), range);
    ExpandRangeEntry(from);
    // The second call must find the members there and add none, or the lines would come out twice.
    ExpandRangeEntry(from);
    EXPECT_EQ(from.children.dwMatches, from.children.dwExactMatches());
    return lists.Lines(lists.StepInto(from));
  };
  EXPECT_THAT(members("anytown high street", "2 ... 20"),
              ElementsAre("2", "4", "6", "8", "10", "12", "14", "16", "18", "20"));
  // From 22 to 68 in steps of two there are (68 - 22) / 2 + 1 = 24 numbers.
  EXPECT_THAT(members("meadow way", "22 ... 68"), SizeIs(24));
  EXPECT_THAT(members("chapel row", "A ... C"), ElementsAre("A", "B", "C"));
}

TEST(Ranges, ThatAreOpenOrHugeStayAsTheyAre) {
  TestLists lists("GBR");
  UFMatch& range = lists.Entry(lists.Street("anytown high street"), "2 ... 20");
  for (uint32_t count : {0U, 10000U, UINT32_MAX}) {
    // The count is overwritten in the entry's own data, so one entry serves for the three cases.
    // None of them may add a child; UINT32_MAX is the value at which adding one wraps to 0.
    LL2GetRangeOfData(*range.ptData)->dwCount = count;
    ExpandRangeEntry(range);
    EXPECT_THAT(range.children.entries, SizeIs(0));
  }
}

TEST(Ranges, HandTheirMemberDownToTheAddressesBelow) {
  TestLists lists("GBR");
  UFPicklist& street = lists.Street("anytown high street");
  // A copy of the range's data, taken before the step. CarryDownStepChain has to bring the 14 into
  // it from the entry above, as the last line shows by reading the copy.
  LL2Data fetched = *lists.Entry(street, "2 ... 20").ptData;
  UFMatch& below = lists.StepInto(lists.Entry(lists.Refine(street, "14"), "14")).Add();
  EXPECT_EQ(CarryDownStepChain(below, fetched), "14");
  EXPECT_EQ(RangePremiseText(fetched), "14");
}

TEST(Grouping, ABuildingHeadsWhatWasFoundInIt) {
  TestLists lists("AUS");
  UFPicklist& found = lists.Search("market square");
  ASSERT_THAT(found.entries, SizeIs(6));
  GroupPicklist(lists.context, found);
  EXPECT_THAT(lists.Lines(found), ElementsAre(StartsWith("Exchange Tower, 20 Market Square")));
  EXPECT_EQ(found.dwMatches, 1U);

  UFPicklist& tower = lists.StepInto(*found.entries[0]);
  EXPECT_THAT(lists.Lines(tower), ElementsAre("20", "West Wing, Desk 2/Office 7", "Level 2 >",
                                              "Sampleton Credit Union, Level 3"));
  EXPECT_EQ(tower.extent(), Extent::kWhole);
  // What the head does not show can still be typed.
  EXPECT_THAT(lists.Lines(lists.Refine(found, "tower archit")),
              ElementsAre(StartsWith("Example Architects")));
}

TEST(Grouping, AHierarchyHasOneEntryForEachBuilding) {
  TestLists lists("LPG");
  UFPicklist& found = lists.Search("high street");
  ASSERT_THAT(found.entries, SizeIs(8));
  GroupPicklist(lists.context, found);
  EXPECT_THAT(lists.Lines(found),
              ElementsAre(StartsWith("12 "), StartsWith("12A "), StartsWith("14A-16B "),
                          StartsWith("Bandstand"), "Rose House, High Street, Anytown\tAB1 2CD >"));
  // CreateHierarchicalPicklist leaves the count to its caller, so GroupPicklist must have brought
  // it down to the five entries.
  EXPECT_EQ(found.dwMatches, 5U);
  EXPECT_THAT(lists.Lines(lists.StepInto(*found.entries.back())),
              ElementsAre("Rose House", "1", "2A", "Garden Flat"));
}

TEST(Grouping, APersonListedUnderTwoTitlesIsOne) {
  TestLists lists("GBN");
  UFPicklist& house = lists.StepInto(lists.Entry(lists.Street("anytown station road"), "7"));
  GroupPicklist(lists.context, house);
  EXPECT_THAT(lists.Lines(house), ElementsAre("7", StartsWith("Ms Jane"), StartsWith("Mr John")));
  EXPECT_EQ(house.dwMatches, 3U);

  LL2Data address;
  auto fetch = [&](uint32_t position, LL2Data* fetched) {
    *fetched = lists.server.Get(wire::GetData{.positions = {position}}).address.value();
    return 0;
  };
  // Both positions have to be kept: the period checked below spans the two listings, and fetch
  // gets one position at a time.
  ASSERT_THAT(house.entries[1]->pdwDataObject, SizeIs(2));
  ASSERT_EQ(AddressOfEntry(*house.entries[1], fetch, &address), 0);
  EXPECT_EQ(ElementName(address, {kName, 1, 2}), "Ms");
  EXPECT_EQ(ElementName(address, {kName, 1, 3}), "199806-202603");
  EXPECT_EQ(ElementName(address, {kPostcode, 0, 0}), "AB1 3EF");
}

TEST(Grouping, PersonsStandBelowTheirAddress) {
  TestLists lists("GBN");
  UFPicklist& found = lists.Search("specimen");
  GroupPicklist(lists.context, found);
  EXPECT_THAT(lists.Lines(found), ElementsAre(testing::MatchesRegex("7 Station Road.* >")));
  EXPECT_THAT(found.entries[0]->children.entries, SizeIs(2));

  UFMatch& range = lists.Entry(lists.Street("anytown high street"), "2 ... 20");
  UFPicklist& members = lists.StepInto(range);
  ExpandRangeEntry(range);
  GroupPicklist(lists.context, members);
  EXPECT_THAT(lists.Lines(members),
              ElementsAre("2", "4", "6", "8", "10", "12 >", "14", "16", "18", "20"));

  UFPicklist& household = lists.StepInto(lists.Entry(members, "12"));
  GroupNames(lists.context, household);
  // A repeated call must not add the address again, or 12 would stand there twice.
  GroupNames(lists.context, household);
  EXPECT_THAT(lists.Lines(household), ElementsAre("12", StartsWith("Mr Alex Sample")));
}

TEST(Grouping, PremisesInARangeThatDoesNotExpandStandBelowIt) {
  TestLists lists("GBR");
  // Both settings are needed: the first chooses the hierarchical form, and the second lets that
  // form put premises below ranges.
  lists.settings.config = settings::PickListRecord::kHierarchical;
  lists.context.premise_under_unexpandable_range = true;
  UFPicklist& street = lists.Street("anytown high street");
  // Thirteen odd numbers from 1 on end at 1 + 12 * 2 = 25, where the eight of 1 ... 15 end at 15.
  LL2GetRangeOfData(*lists.Entry(street, "1 ... 15").ptData)->dwCount = 13;  // up to 25
  GroupPicklist(lists.context, street);
  EXPECT_THAT(lists.Lines(street), SizeIs(6));
  EXPECT_THAT(lists.Lines(street.entries[0]->children), ElementsAre(StartsWith("Rose House")));
}

}  // namespace
}  // namespace framework
