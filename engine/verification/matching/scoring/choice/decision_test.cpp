/*
 * Checks the decision through SLGBestDecideBetter, with matches whose figures are set by hand. A
 * ScoringRig supplies the instance, and its settings string and kind of data set determine which
 * rules take part. Most cases need figures alone; the British one also needs map entries and typed
 * text, because its rule looks at where the names stand in the input.
 */
#include "engine/verification/matching/scoring/choice/decision.h"

#include <gtest/gtest.h>

#include "engine/verification/matching/testing/scoring_rig.h"

namespace matching {
namespace {

using enum DataSetKind;

// Wraps both matches as contenders, the candidate first. Swapping the two arguments therefore asks
// the opposite question, which several tests do to show that a rule holds both ways.
bool Replaces(SLGInstance& instance, const SLGMatch& candidate, const SLGMatch& best,
              const DecisionOptions& options = {}) {
  return SLGBestDecideBetter(instance, Contender(candidate), Contender(best), options);
}

// Sets nothing but the figures, so the map and the record stay as a default match has them.
SLGMatch MatchWith(const Figures& figures) {
  SLGMatch match;
  match.figures = figures;
  return match;
}

// The cases fall into three groups. The first covers scores, tie-breaks and AdjustScore options,
// with PrimaryPoint tested on both sides of its margin: 210 against a sure 200 is kept out and 211
// gets in. The second covers the preferred kind of address, which lets a sure box of 100 beat a
// street of 400 but gives an unsure street no such help. The third has country rules overturning
// the order of the scores.
TEST(Decision, FollowsTheFiguresAndTheSettings) {
  const struct {
    const char* settings;
    DataSetKind kind;
    Figures candidate, best;
    bool replaces;
  } cases[] = {
      {"", kGbr, {.score = 201}, {.score = 200}, true},
      {"", kGbr, {.score = 200}, {.score = 200}, false},
      {"", kGbr, {.score = 200}, {.score = 200, .mismatches = 1}, true},
      {"", kGbr, {.score = 200, .deficit = 10, .input_coverage = 9}, {.score = 200}, false},
      {"", kGbr, {.score = 200, .input_coverage = 9}, {.score = 200, .input_coverage = 8}, true},
      {"AdjustScore=ConsiderExactMapping",
       kGbr,
       {.score = 200, .input_coverage = 9},
       {.score = 200, .input_coverage = 8, .exact_mappings = 1},
       false},
      {"AdjustScore=HigherConfidence",
       kGbr,
       {.score = 200, .confidence = 5},
       {.score = 200, .confidence = 9, .mismatches = 1},
       false},
      {"AdjustScore=PrimaryPoint",
       kAus,
       {.score = 210, .confidence = 5},
       {.score = 200, .confidence = 9},
       false},
      {"AdjustScore=PrimaryPoint",
       kAus,
       {.score = 211, .confidence = 5},
       {.score = 200, .confidence = 9},
       true},

      {"PreferredAddress=POBox",
       kAus,
       {.score = 100, .confidence = 9, .is_box = true},
       {.score = 400, .confidence = 9},
       true},
      {"PreferredAddress=POBox",
       kAus,
       {.score = 400, .confidence = 9},
       {.score = 100, .confidence = 9, .is_box = true},
       false},
      {"PreferredAddress=Street",
       kAus,
       {.score = 100, .confidence = 5},
       {.score = 400, .confidence = 9, .is_box = true},
       false},

      // Twenty points ahead by the house number, in a worse street.
      {"AdjustScore=CountryAdjust",
       kCan,
       {.score = 280, .street = {.total = 80}, .premise = {.total = 100}},
       {.score = 260, .premise_deficit = 90, .street = {.total = 90}},
       false},
      {"AdjustScore=CountryAdjust",
       kDeu,
       {.score = 200, .street = {.total = 100}, .postcode = {.total = 100}},
       {.score = 260, .street = {.total = 80}, .postcode = {.total = 100}},
       true},
      {"AdjustScore=CountryAdjust",
       kNld,
       {.score = 200,
        .input_coverage = 9,
        .data_coverage = 9,
        .exact_mappings = 3,
        .street = {.total = 100},
        .postcode = {.total = 100}},
       {.score = 260, .exact_mappings = 2, .street = {.total = 100}, .postcode = {.total = 80}},
       true},
  };
  for (const auto& c : cases) {
    // Every case gets its own rig, since the settings and the kind differ and nothing of one
    // decision may reach the next.
    ScoringRig rig(c.settings, c.kind);
    EXPECT_EQ(Replaces(rig.instance, MatchWith(c.candidate), MatchWith(c.best)), c.replaces)
        << c.settings << ", " << c.candidate.score << " against " << c.best.score;
  }

  // Without settings the confidence is still checked when the caller asks for it: 300 points at
  // confidence 5 do not replace even an empty match.
  ScoringRig rig;
  const SLGMatch unsure = MatchWith({.score = 300, .confidence = 5}), none;
  EXPECT_FALSE(Replaces(rig.instance, unsure, none, {.high_confidence_only = true}));
}

// The commune's points can outweigh the total score, but not by any lead: 100 against 85 wins
// although the score is 200 against 260, while 90 against 85 does not.
TEST(Decision, CompareFrenchTownsByTheirRank) {
  const auto with_commune = [](uint16_t points, uint16_t score) {
    Figures figures{.score = score};
    figures.place.Cell(1, 0) = points;
    return MatchWith(figures);
  };
  ScoringRig rig("AdjustScore=CountryAdjust", kFrx);
  rig.instance.options.Certification = true;
  EXPECT_TRUE(Replaces(rig.instance, with_commune(100, 200), with_commune(85, 260)));
  EXPECT_FALSE(Replaces(rig.instance, with_commune(85, 260), with_commune(100, 200)));
  EXPECT_FALSE(Replaces(rig.instance, with_commune(90, 200), with_commune(85, 260)));
}

// "Rose Garden House" is one name, or the house "Garden House" with its flat "Rose". In two tokens
// they are two names.
TEST(Decision, PrefersTheBritishNameThatSpansTwo) {
  // The character positions are inclusive and count from the start of the token. "Rose Garden
  // House" is 0 to 16, "Rose" 0 to 3 and "Garden House" 5 to 16.
  const auto entry = [](const char* element, uint8_t token, uint8_t first, uint8_t last) {
    return SLGMapEntry{
        .token = token, .characters = {first, last}, .element = ScoringRig::Code(element)};
  };
  // The parts lead by 90 points because two elements score instead of one, so the whole name can
  // win only by the rule of the country.
  SLGMatch whole = MatchWith({.score = 300, .input_coverage = 9, .premise = {.total = 100}});
  SLGMatch parts = MatchWith({.score = 390, .input_coverage = 8, .premise = {.total = 190}});
  whole.map = {entry("P12", 0, 0, 16)};
  parts.map = {entry("P22", 0, 0, 3), entry("P12", 0, 5, 16)};
  ScoringRig rig("AdjustScore=CountryAdjust");
  rig.Type("Rose Garden House, Garden House");
  EXPECT_TRUE(Replaces(rig.instance, whole, parts));
  EXPECT_FALSE(Replaces(rig.instance, parts, whole));

  // Moving the house to the second token ends the overlap with the whole name, and the higher
  // score of 390 holds again.
  parts.map.back().token = 1;
  EXPECT_FALSE(Replaces(rig.instance, whole, parts));
}

}  // namespace
}  // namespace matching
