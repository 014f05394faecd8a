/*
 * Refines small address lists with typed texts and compares the lines that result. A TestLists
 * object opens a street or steps into an entry, Refine applies a text to that list, and Lines
 * gives the entries as shown. Some tests refine a refinement again, so that a member chosen in the
 * first step becomes the source of the next. Scores and the template for unmatched input are
 * tested on their own, without a list.
 */
#include <gmock/gmock.h>

#include "engine/datafiles/scans/match.h"
#include "engine/framework/base/address_questions.h"
#include "engine/framework/testing/test_lists.h"

namespace framework {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

TEST(Refinement, KeepsWhatFitsAndChoosesMembers) {
  TestLists lists("GBR");
  UFPicklist& street = lists.Street("anytown high street");
  for (const auto& held : street.entries) {
    for (const LL2Tag& tag : held->ptData->FindObject(datafiles::kPostcode)->levels[0].tags) {
      // Matched elements cannot be typed again, so digits are compared with the premises and not
      // with the postcode.
      AddMatchedElement(street, {datafiles::kPostcode, 0, tag.number});
    }
  }
  // "1" picks house 1 from the odd run, keeps that run because 11, 13 and 15 also begin so, and
  // keeps the even run for 10 to 18.
  const std::pair<const char*, std::vector<std::string>> cases[] = {
      {"1", {"1", "1 ... 15   [odd] >", "2 ... 20   [even] >"}},
      {"12", {"12"}},
      {"rose", {"Rose House, 25 >"}},
      {"HALL 44", {"Town Hall, 44 >"}},
      {"25 flat 2", {}},  // lies below the entries
      {"99", {}},
      {"high", {}},  // known already
      {"kingdom", {}},
  };
  for (const auto& [text, lines] : cases) {
    EXPECT_EQ(lists.Lines(lists.Refine(street, text)), lines) << text;
  }
}

TEST(Refinement, ANumberFitsAHouseBetterThanAUnit) {
  constexpr DDFElementCode kUnit{datafiles::kPremise, 3, 0}, kHouse{datafiles::kPremise, 0, 0};
  constexpr uint16_t kSorted[] = {datafiles::kPremise};
  constexpr DDFElementCode kWritten[] = {kUnit, kHouse};
  // The layout writes the unit before the house, yet the house has to score higher.
  const std::vector<DDFElementCode> order = ScoringOrder(kSorted, kWritten);
  const auto score_of = [&](const DDFElementCode& element) {
    LL2MatchItem item;
    item.object = element.object;
    item.level = element.level;
    item.flags = datafiles::kMatchWhole;
    return LL2ScoreMatchItems({&item, 1}, order);
  };
  EXPECT_LT(score_of(kUnit), score_of(kHouse));
}

TEST(Refinement, APostcodeNamesNoHouse) {
  TestLists lists("GBR");
  // The 2 of "2ce" counts as no house here, so HasNumbers turns down a premise that it fits.
  EXPECT_THAT(lists.Lines(lists.Refine(lists.Street("anytown high street"), "ab1 2ce")),
              testing::Each(testing::HasSubstr("\tAB1 2CE")));
}

TEST(Refinement, TreatsChosenMembersAndTheWordsOfARangeAsTexts) {
  TestLists lists("GBR");
  UFPicklist& street = lists.Street("anytown high street");
  UFPicklist& house = lists.StepInto(lists.Entry(street, "Rose House"));
  EXPECT_THAT(lists.Lines(lists.Refine(house, "fl")), ElementsAre("Flat 1 ... 4 >"));
  UFPicklist& flat = lists.Refine(house, "flat 2");
  EXPECT_THAT(lists.Lines(flat), ElementsAre("Flat 2"));
  EXPECT_THAT(lists.Lines(lists.Refine(flat, "2 fl")), ElementsAre("Flat 2"));
  // Once 12 is chosen it is compared as a text, so "1" begins it and does not go back to house 1.
  EXPECT_THAT(lists.Lines(lists.Refine(lists.Refine(street, "12"), "1")),
              ElementsAre(StartsWith("12\t")));
}

TEST(Refinement, ParallelRunsFollowTheChosenMember) {
  TestLists lists("USA");
  // One member is chosen for the whole range, and each parallel run gives its own text for it:
  // house 105 brings 1013.
  EXPECT_THAT(lists.Lines(lists.Refine(lists.Street("anytown main st"), "105")),
              ElementsAre("105\t12395-1013"));
}

TEST(Refinement, ARangeThatDoesNotExpandHidesBehindItsMemberAndComesBack) {
  TestLists lists("GBR");
  lists.context.expand_ranges = false;
  UFPicklist& one = lists.Refine(lists.Street("anytown high street"), "1");
  EXPECT_THAT(lists.Lines(one), ElementsAre(StartsWith("1\tAB1"), StartsWith("2 ... 20")));
  EXPECT_EQ(one.dwMatches, 2U);
  // A run that is neither expanded nor narrowed to a member names no single premise, so it cannot
  // be selected.
  EXPECT_TRUE(one.entries[1]->Is(entry::kCantSelect));

  // 11 is odd and thus not in the 2 ... 20 still listed; it has to come from the run behind house
  // 1.
  UFPicklist& eleven = lists.Refine(one, "11b");
  ASSERT_THAT(lists.Lines(eleven), ElementsAre(StartsWith("11")));
  EXPECT_EQ(RangePremiseText(*eleven.entries[0]->ptData), "11b");
  EXPECT_FALSE(eleven.entries[0]->Is(entry::kCantSelect));
}

TEST(Refinement, AnUnknownPremiseIsWhateverIsTyped) {
  TestLists lists("GBR");
  UFPicklist& street = lists.Street("mill lane");
  street.entries.resize(1);
  // The assignment replaces all flags, so kCantSearch is unset and TakesAnyText accepts the entry
  // before anything is compared.
  street.entries[0]->dwFlags = entry::kDummy | entry::kBottom;
  EXPECT_THAT(lists.Lines(street), ElementsAre("( Enter building details )\tAB1 3HJ"));
  EXPECT_THAT(lists.Lines(lists.Refine(street, "The Barn")), ElementsAre("The Barn\tAB1 3HJ"));
}

TEST(EntryText, UnmatchedInputStandsWhereTheFormatSays) {
  EXPECT_EQ(WithUnmatchedText("#PICKLIST# (#UNMATCHED#)", "1 High Street", "flat 2"),
            "1 High Street (flat 2)");
  // A doubled mark gives one "#", and an unknown name stays as plain text without its marks.
  EXPECT_EQ(WithUnmatchedText("##1 #x#", "line", "input"), "#1 x");
  // With no unmatched input the line comes back as it is, although the template does not mention
  // it.
  EXPECT_EQ(WithUnmatchedText("#UNMATCHED#", "line", ""), "line");
  EXPECT_EQ(WithUnmatchedText("#PICKLIST#!", std::string(200, 'a'), "b").size(), kLongestEntryText);
}

}  // namespace
}  // namespace framework
