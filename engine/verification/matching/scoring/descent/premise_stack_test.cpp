/*
 * Checks which pieces of a typed input reach the premise stack, in what order, and how they are
 * rewritten. StackOf builds a step by hand, with map entries for one street and one place, and
 * runs SLGPremiseStackBuild on it. The tests compare the stack's texts, joined by Stacked, with
 * the expected string, for default, country and settings cases.
 */
#include "engine/verification/matching/scoring/descent/premise_stack.h"

#include "engine/verification/matching/testing/test_engine.h"

namespace matching {
namespace {

// The bar behind each text makes order and bounds visible: an empty stack gives "", an empty entry
// a lone "|".
std::string Stacked(const SLGInstance& instance) {
  std::string all;
  for (const SLGPremiseStackEntry& entry : instance.search.premise_stack) all += entry.text + "|";
  return all;
}

// The stack of a step that has matched those two texts of the input.
std::string StackOf(TestEngine& engine, std::string_view input, std::string_view street,
                    std::string_view place, bool push_numbers = false) {
  engine.Type(input);
  Step step;
  step.push_numbers = push_numbers;
  for (const auto& [text, object] :
       {std::pair(street, datafiles::kStreet), {place, datafiles::kPlace}}) {
    // Takes the first token that holds the text. A text found nowhere adds no entry, which is how
    // a case leaves out its place.
    for (const SLGToken& token : engine.instance.request.tokens) {
      const size_t at = token.text.find(text);
      if (at == std::string::npos) continue;
      // Both ends are inclusive: "High Street" at 0 covers characters 0 to 10.
      step.map.push_back({.token = uint8_t(token.index),
                          .characters = {uint8_t(at), uint8_t(at + text.size() - 1)},
                          .element = {object, 0, 0}});
      break;
    }
  }
  // The street was added first wherever it stands in the input, and the builder relies on entries
  // being in input order.
  SLGSortMap(step.map);
  EXPECT_EQ(SLGPremiseStackBuild(engine.instance, step), 0);
  return Stacked(engine.instance);
}

TEST(PremiseStack, HoldsWhatAStepLeavesOver) {
  TestEngine engine;
  const std::pair<const char*, const char*> cases[] = {
      {"High Street, Anytown", ""},
      {"Flat 2, 0025 High Street, Anytown, C:AB1 2CD", "Flat 2|25|"},
      {"25, c/o Rose House, High Street 7, Anytown", "Rose House|25|7|"},
      {"Anytown Library, High Street", "Anytown Library|"},
      {"High Street, Anytown Library", "Library|Anytown|"},
      {"High Street, L:Sample Green, Anytown", ""},
  };
  for (const auto& [input, expected] : cases) {
    EXPECT_EQ(StackOf(engine, input, "High Street", "Anytown"), expected) << input;
  }
  // With push_numbers only words with a digit are taken, so "Box" and "or" are missing.
  EXPECT_EQ(StackOf(engine, "Box 7A or 8, High Street", "High Street", "Anytown", true), "7A|8|");
  EXPECT_TRUE(engine.instance.search.premise_stack_has_digit);
}

TEST(PremiseStack, SplitsWhatMayBeSeveralNumbers) {
  TestEngine engine;
  // "1-99" stays whole as a long range, and the hyphen before 2147483648 is not taken for a
  // range's dash.
  const std::pair<const char*, const char*> cases[] = {
      {"25/2, Flat B19A, 304-306", "25 2|Flat 19|304 306|"},
      {"1-99, Flat 7", "1-99|Flat 7|"},
      {"u5/7-9", "5 7-9|"},
      {"-2147483648 7", "2147483648 7|"},
  };
  for (const auto& [input, expected] : cases) {
    const std::string before =
        StackOf(engine, input + std::string(", High Street"), "High Street", "none");
    // The result must be true exactly when the text changes, so "1-99, Flat 7" expects false.
    EXPECT_EQ(SLGPremiseStackSplitNumbers(engine.instance), before != expected) << input;
    EXPECT_EQ(Stacked(engine.instance), expected);
  }
}

TEST(PremiseStack, FollowsItsCountryAndSettings) {
  TestEngine australia("AUS"), netherlands("NLD"), canada("CAN");
  // Australia takes no textual premises here, so "Rose House" is gone and the number stays.
  EXPECT_EQ(StackOf(australia, "Rose House, 2 High St, Town", "High St", "Town"), "2|");
  EXPECT_EQ(StackOf(netherlands, "Kerkstraat 12 bis 3, Dorp", "Kerkstraat", "Dorp"),
            "12 bis 3|12 3|");
  EXPECT_EQ(StackOf(canada, "C-9 Lakeshore Dr, Town", "Lakeshore Dr", "Town"), "C 9|");

  // FindPlaceTokens does nothing unless both settings apply. "Shire" stands behind street and town
  // and is dropped; "Rear" stands before them and "12" has a digit, so both stay.
  TestEngine careful("GBR",
                     "[Override.Velmora]\nDontAddPlaceTokenToStack=Yes\nDontScoreStreet=L11\n");
  EXPECT_EQ(StackOf(careful, "Rear, High St, Town, Shire, 12", "High St", "Town"), "Rear|12|");
}

}  // namespace
}  // namespace matching
