// What of the French rules the sample's two towns cannot show. Whole searches are tested with the
// client, in engine/verification/client/search/countries_test.cpp.
#include "engine/verification/matching/rules/countries/france_choice.h"

#include <gtest/gtest.h>

#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/matching/core/stages/best_places.h"
#include "engine/verification/matching/core/stages/place_groups.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/testing/scoring_rig.h"

namespace matching {
namespace {

constexpr char kFrenchRig[] = R"(ReliableAddress=!S11K
ReliableAddressSpecial=L21M
ScoreWeighting=S11:100(20,10,70)
[Override.VelmoraShared]
StreetDesc=RUE)";

// Stores the record that was scored last as the best match, and finishes the search.
SLGMatch& FinishFrenchSearch(ScoringRig& rig) {
  // The reference points at the search's own stored match, so the record set next and whatever the
  // two hooks change end up there, and the tests read that same object.
  SLGMatch& best = rig.instance.search.best = rig.match;
  best.data = rig.record;
  const CountryRules& france = RulesOfCountry(DataSetKind::kFrx);
  // NoteStoredMatch runs first, so that PostProcess works on a match whose scoring states the
  // French rules have already seen.
  france.NoteStoredMatch(rig.instance, best, rig.states);
  EXPECT_EQ(france.PostProcess(rig.instance), 0);
  return best;
}

TEST(France, KeepsTheLinesAboveAnOverseasTownAsTheyAre) {
  ScoringRig rig(kFrenchRig, DataSetKind::kFrx);
  rig.Type("Aa, Bb, Cc, Dd, Ee, Ff, 3 rue Haute, C:97400, L:Outremer");
  rig.Score("C11:97400; L21:Outremer");
  const SLGMatch& best = FinishFrenchSearch(rig);

  std::string kept;
  for (const SLGRetainedItem& item : best.retained)
    kept += std::to_string(item.line) + item.text + "|";
  EXPECT_EQ(kept, "0Aa|0Bb|1Cc|2Dd|3Ee|4Ff|53 rue Haute|");
  EXPECT_EQ(best.element_flags, ElementFlags::Frx::kReliable);
  EXPECT_TRUE(best.frx.needs_no_street);
}

TEST(France, KnowsWhichElementWasTypedAsSomethingElse) {
  ScoringRig rig(kFrenchRig, DataSetKind::kFrx);
  // Both inputs meet the same record. In the first the street comes without a tag and agrees with
  // the record; in the second Zzz is tagged as the street and agrees with nothing, which must cost
  // the reliability.
  for (const auto& [input, is_reliable] : {std::pair("3 rue Haute, C:96100, L:Ville", true),
                                           std::pair("S:Zzz, C:96100, L:Ville", false)}) {
    rig.Type(input);
    rig.Score("P11:3; S11:Rue^^Haute; C11:96100; L21:Ville");
    EXPECT_EQ(FinishFrenchSearch(rig).frx.reliable, is_reliable) << input;
  }
}

TEST(France, WithdrawsWhatMatchedByChance) {
  ScoringRig rig(kFrenchRig, DataSetKind::kFrx);
  constexpr char kHouse[] = "P11:12; P12:BIS; S11:Rue^^Haute; L21:Ville; L11:96";
  rig.Type("12 bis rue Haute, L:Ville, L:96");
  // The department typed by itself sets the mark. The same 96 inside "Lot 96" must then score
  // exactly 50 less and lose its L11 match, while the place total stays at 100 because the town
  // still matches.
  const int with_department = rig.Score(kHouse);
  rig.Type("12 bis rue Haute, L:Ville, L:Lot 96");
  EXPECT_EQ(rig.Score(kHouse), with_department - 50);
  EXPECT_FALSE(rig.Holds("L11M"));
  EXPECT_EQ(rig.match.figures.place.total, 100);

  // House 7 is not house 12, so the "bis" that both have in common must not count either: no
  // premise element stays in the map and the premise total is 0.
  rig.Type("7 bis rue Haute, L:Ville");
  rig.Score(kHouse);
  EXPECT_EQ(rig.Mapped(), "S111=rue S113=Haute L21=Ville");
  EXPECT_EQ(rig.match.figures.premise.total, 0);
}

TEST(France, AccreditationGoesByThePlacesWhateverTheScore) {
  struct Side {
    uint16_t postcode = 0, commune = 0, cedex_town = 0, street = 0;
    bool alias = false;
  };
  // Each row is asked both ways round. The losers of the first rows have the better street or
  // postcode, so a rule that merely added up the figures would fail here.
  const struct {
    const char* why;
    bool cedex;
    Side winner, loser;
    bool decides = true;
  } kCases[] = {
      {"the exact commune",
       false,
       {.commune = 100},
       {.postcode = 100, .commune = 85, .street = 100}},
      {"its own name", false, {.commune = 100}, {.commune = 100, .street = 100, .alias = true}},
      {"the postcode besides",
       false,
       {.postcode = 100, .commune = 100},
       {.commune = 100, .street = 100}},
      {"the CEDEX town",
       true,
       {.postcode = 100, .cedex_town = 90},
       {.postcode = 100, .commune = 100}},
      {"20 ahead", true, {.postcode = 100, .cedex_town = 95}, {.postcode = 100, .cedex_town = 75}},
      {"too close",
       true,
       {.postcode = 100, .cedex_town = 95},
       {.postcode = 100, .cedex_town = 90},
       false}};
  // Only the figures that the ladder looks at are filled in. Both sides keep the same default
  // score, so no verdict can come from a difference in score.
  const auto figures = [](const Side& side) {
    Figures of;
    of.postcode.total = side.postcode;
    of.place.Cell(1, 0) = side.commune;
    of.place.Cell(1, 1) = side.cedex_town;
    of.street.total = side.street;
    of.commune_alias = side.alias;
    return of;
  };
  SLGInstance instance;
  for (const auto& row : kCases) {
    instance.search.has_cedex = row.cedex;
    EXPECT_TRUE(SLGAccreditationNotWorse(instance, figures(row.winner), figures(row.loser)))
        << row.why;
    // With the sides swapped, a deciding row must give false. The undecided row, 95 against 90 for
    // the CEDEX town, must give true both ways, whereas 95 against 75 decides.
    EXPECT_NE(SLGAccreditationNotWorse(instance, figures(row.loser), figures(row.winner)),
              row.decides)
        << row.why;
  }
}

TEST(France, LooksOnlyWhereTheTokensAgree) {
  ScoringRig rig("", DataSetKind::kFrx);
  rig.Type("C:96100, L:Ville, L:Essai");
  Tokens& tokens = rig.instance.request.tokens;
  const auto agreed = [&] {
    SLGScoreFindBestPlacePositions(rig.instance);
    std::string text;
    for (const AgreedPlace& place : rig.instance.search.agreed_places)
      text += kernel::Format("%u:%x ", place.range.start, place.tokens);
    return text;
  };
  EXPECT_EQ(agreed(), "");

  // Two communes of that name, and a department of that name too, which one token cannot be as
  // well.
  SLGAddDataInfo(tokens[1], datafiles::kPlace, 1, {10, 20});
  SLGAddDataInfo(tokens[1], datafiles::kPlace, 1, {110, 120});
  SLGAddDataInfo(tokens[1], datafiles::kPlace, 0, {1, 100});
  // Each piece is the start of a range and, in hexadecimal, a bit for each token that agrees on
  // it: 2 is token 1 alone, 6 is tokens 1 and 2, and 5 is tokens 0 and 2.
  EXPECT_EQ(agreed(), "10:2 110:2 ");
  SLGAddDataInfo(tokens[2], datafiles::kPlace, 0, {100, 200});
  // Token 2 now stands for 100 to 200. The commune at 110 lies inside that and gains its bit; the
  // one at 10 lies outside and drops out.
  EXPECT_EQ(agreed(), "110:6 ");
  SLGAddDataInfo(tokens[0], datafiles::kPostcode, 0, {131, 140});
  // The postcode range from 131 lies within token 2's department but beside the commune of token
  // 1, so the two places are listed separately.
  EXPECT_EQ(agreed(), "110:6 131:5 ");
}

}  // namespace
}  // namespace matching
