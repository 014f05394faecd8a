/*
 * Checks the order of pick lists from the inside out: first the comparison of two texts, then the
 * choice of the part of a street's name that sorts, and last the order of whole entries. The entry
 * tests take a street's list from TestLists or fill one by hand.
 */
#include <gmock/gmock.h>

#include <random>

#include "engine/framework/testing/test_lists.h"
#include "kernel/text/accents.h"

namespace framework {
namespace {

using namespace datafiles;
using namespace kernel::literals;
using settings::CursorStep;
using testing::ElementsAre;
using testing::StartsWith;

TEST(TextOrder, NumbersCountAsNumbersAndAccentsNotAtAll) {
  // Each text meets each other one in both directions and itself once, so the sign of the result
  // must match that of the two indices.
  const char* const ascending[] = {"",
                                   "2",
                                   "2 1/2",
                                   "2a",
                                   "2AB",
                                   "10",
                                   "12-14",
                                   "012A",
                                   "Flat\x11"
                                   "2",
                                   "Flat 10",
                                   u"Flät 11"_w,
                                   "Flatford"};
  for (size_t i = 0; i < std::size(ascending); ++i) {
    for (size_t j = 0; j < std::size(ascending); ++j) {
      EXPECT_EQ(CompareTags(nullptr, ascending[i], ascending[j], kPremise) <=> 0, i <=> j)
          << i << " " << j;
    }
  }
  EXPECT_EQ(CompareTags(nullptr, "Anytown\x05Newtown", "ANYTOWN", kPlace), 0);
  // As numbers 9 would come first; as characters '1' is below '9'.
  EXPECT_LT(CompareTags(nullptr, "10 AB", "9 AB", kPostcode), 0);
}

TEST(TextOrder, RulesSayWhereTheNameOfAStreetBegins) {
  struct Case {
    std::vector<CursorStep> steps;
    const char *text, *sorted;
  };
  // The steps of a case run in turn: past one word leaves "de la Gare", then on to a capital gives
  // "Gare". Running off the end gives an empty text.
  const Case cases[] = {
      {{{CursorStep::kPastWords, 1}, {CursorStep::kToCapitalOrDigit}}, "Rue de la Gare", "Gare"},
      {{{CursorStep::kPastItems, 1}}, "N\x11Main\x11St", "Main\x11St"},
      {{{CursorStep::kToLowerCaseWord}}, "12 Oak", "Oak"},
      {{{CursorStep::kToCaseChange}}, "Van der Weg", "der Weg"},
      {{{CursorStep::kToMarker1}}, "Calle de los Olmos", "los Olmos"},
      {{{CursorStep::kPastWords, 9}}, "Too short", ""},
  };
  settings::PickListRecord settings;
  settings.markers[0] = "de[los";
  for (const Case& c : cases) {
    settings.cursorRules = {{{kStreet, 0}, c.steps}};
    EXPECT_EQ(SortedPart(settings, {kStreet, 0, 0}, c.text), c.sorted);
    // The rule is for level 0 of the street, so level 1 keeps its whole text.
    EXPECT_EQ(SortedPart(settings, {kStreet, 1, 0}, c.text), c.text);
  }
}

TEST(EntryOrder, GoesByKindThenScoreThenElements) {
  TestLists lists("GBR");
  UFPicklist& road = lists.Street("anytown station road");
  std::ranges::reverse(road.entries);
  road.entries.erase(road.entries.begin());  // the yard behind it
  EXPECT_THAT(lists.Lines(road), ElementsAre(StartsWith("7\t"), StartsWith("12\t"),
                                             StartsWith("12A\t"), StartsWith("Station Hotel")));
  // The indices count in the sorted order: number 7 becomes informational and goes last in spite
  // of its score of 100, while 12A and the hotel pass 12 with 95.
  road.entries[0]->dwFlags |= entry::kInformational;
  road.entries[0]->wScore = 100;
  road.entries[2]->wScore = road.entries[3]->wScore = 95;
  EXPECT_THAT(lists.Lines(road), ElementsAre(StartsWith("12A\t"), StartsWith("Station Hotel"),
                                             StartsWith("12\t"), StartsWith("7\t")));
}

TEST(EntryOrder, IsStableForLongLists) {
  const TestLists lists("GBR");
  std::mt19937 random(1);
  UFPicklist list;
  // With 500 entries and only 120 possible values many must be equal; engine_index records the
  // order in which they were added.
  for (uint32_t i = 0; i < 500; ++i) {
    UFMatch& added = list.Add();
    added.value = static_cast<uint32_t>(random() % 120);
    added.engine_index = i;
    added.ptData = std::make_unique<LL2Data>();
    UFAddElement(*added.ptData, {kPremise, 0, 0}, std::to_string(added.value));
  }
  SortPicklist(lists.context, list);
  EXPECT_TRUE(std::ranges::is_sorted(list.entries, {}, [](const auto& held) {
    return std::pair(held->value, held->engine_index);
  }));
}

}  // namespace
}  // namespace framework
