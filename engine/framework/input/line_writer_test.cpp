/*
 * Checks how US address lines are split and how typed lines become one search text. The first two
 * tests call SplitUsLine directly, with plain rules and then with its switches turned on. The last
 * one goes through JoinTypedLines, where the split, the prompts' filters and the held sub-premise
 * come together, and ends with the quoted form.
 */
#include "engine/framework/input/line_writer.h"

#include <gtest/gtest.h>

#include "engine/framework/base/flags.h"

namespace framework {
namespace {

const std::vector<std::vector<std::string>> kAbbreviations = {{"Street", "Str"}};
// The cases expect the first word of a group in place of the others: "apt 4" comes out as
// "Apartment 4" and "22ND fl" as "22ND Floor".
const std::vector<std::vector<std::string>> kSubPremises = {{"Apartment", "Apt"}, {"Floor", "Fl"}};
const UsLineRules kRules{.abbreviations = kAbbreviations,
                         .sub_premise_words = kSubPremises,
                         .habits = &settings::HabitsOf("USA")};

TEST(UsAddressLine, FallsIntoStreetAndSubPremise) {
  // Each row has the typed line, the street and the sub-premise. A trailing "4b" is split off, but
  // a number behind "route" or "hwy" belongs to the street's name and stays.
  const char* const cases[][3] = {
      {"123 main st", "123 Main St", ""},
      {" 123,  main str. ", "123 Main Street", ""},
      {"123 main str apt 4", "123 Main Str", "Apartment 4"},
      {"123 1/2 main st #4", "123 1/2 Main St", "# 4"},
      {"123 1/2", "123 1/2 1/2", ""},
      {"10 oak ave 22ND fl", "10 Oak Ave", "22ND Floor"},
      {"10 oak ave 4b", "10 Oak Ave", "4b"},
      {"100 old route 9", "100 Old Route 9", ""},
      {"100 old hwy 9", "100 Old Hwy 9", ""},
      {"100 w 21st", "100 W 21st", ""},
      {"5th avenue", "5th Avenue", ""},
      {"hc68 box", "Hc68 Box", ""},
      {"rr 1 box 7", "Rr 1 Box 7", ""},
      {"P.O. Box12", "P O Box 12", ""},
      {"po bx 5 apt 1", "po bx 5 apt 1", ""},
      {"pbx 5", "Pbx 5", ""},
      {"box elder rd", "Box Elder Rd", ""},
      {" . ", "", ""},
  };
  for (const auto& [line, street, sub_premise] : cases) {
    const UsLine parts = SplitUsLine(kRules, line, "");
    EXPECT_EQ(parts.street, street) << line;
    EXPECT_EQ(parts.sub_premise, sub_premise) << line;
  }
}

TEST(UsAddressLine, NamesItsCategoriesWhenAskedTo) {
  // A copy, because the switches are changed between the checks.
  UsLineRules rules = kRules;
  auto whole = [&] {
    const UsLine parts = SplitUsLine(rules, "123 main st apt 4", "P,S,1,P,2");
    return parts.street + "|" + parts.sub_premise;
  };
  rules.marks_categories = true;
  EXPECT_EQ(whole(), "123 Main St|Apartment 4@P2");
  rules.separates_premise = true;
  EXPECT_EQ(whole(), "123@P,Main St@S1|Apartment 4@P2");
  rules.marks_categories = false;
  // Without marks, the separated number is set off by a comma alone.
  EXPECT_EQ(whole(), "123,Main St|Apartment 4");
}

TEST(TypedLines, BecomeTermsWithTheSubPremiseLast) {
  settings::PromptSet prompts(3);
  prompts[0].flags = settings::PromptLine::kUSAddressLine;
  // The test for apartments looks at the first four characters only, and "(Apt" just fits.
  prompts[1].example = "(Apt 4B)";
  prompts[2].filter = "T";
  auto join = [&](const char* text, const UsLineRules* rules, bool pair = false) {
    return JoinTypedLines(
               {.text = text, .prompts = prompts, .us_rules = rules, .joins_first_two = pair})
        .text;
  };
  // The typed "@S" goes, and both parts of the third line get the filter "T" of their prompt. The
  // empty second line adds nothing.
  EXPECT_EQ(join("1 main st||Anytown@S, NY|12395", &kRules), "1 Main St,Anytown@T,NY@T,12395,");
  EXPECT_EQ(join("1 main st|#12|Anytown", &kRules), "1 Main St,Anytown@T,,# 12,");
  // Two sub-premises: the one from the street's line moves into the text, and only the one from
  // its own field goes last.
  EXPECT_EQ(join("1 main st fl 2|#12|Anytown", &kRules), "1 Main St,Floor 2,Anytown@T,,# 12,");
  // The first two lines become "1 main st"; "Anytown" keeps index 2 and with it the filter.
  EXPECT_EQ(join("1|main st|Anytown", &kRules, true), "1 Main St,Anytown@T,");
  // Without rules the apartment field is an ordinary term and stays in its place.
  EXPECT_EQ(join("1 main st|#12|Anytown", nullptr), "1 main st,#12,Anytown@T,");
  EXPECT_EQ(join("one line@S", &kRules), "one line@S");
  EXPECT_EQ(QuotedLines("a|b, c|d", '|'), "\"a\",\"b, c\",d");
}

}  // namespace
}  // namespace framework
