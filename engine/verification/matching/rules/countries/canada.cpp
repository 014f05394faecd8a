// The rules of Canada.
#include "engine/verification/client/protocol/check_flags.h"
#include "engine/verification/matching/core/text/token_text.h"
#include "engine/verification/matching/rules/countries/countries.h"
#include "engine/verification/matching/rules/countries/north_america.h"
#include "engine/verification/matching/scoring/choice/contest.h"
#include "engine/verification/matching/scoring/position/assignment.h"
#include "engine/verification/matching/scoring/position/position_score.h"

namespace matching {
namespace {

// Compared with the typed tokens to find out whether the province was given as a code or by name.
constexpr std::string_view kProvinceCodes = "AB BC MB NB NL NS NT NU ON PE QC SK YT";

// A typed code is checked against the code element alone. Without one, the province counts as
// unmatched only if both name elements failed, so either name is accepted.
bool IsProvinceUnmatched(const SLGInstance& instance, const LL2Data& record, MapView map) {
  if (IsRegionCodeTyped(instance.request.tokens, kProvinceCodes)) {
    return IsUnmatched(instance, record, map, "L11"_element);
  }
  return IsUnmatched(instance, record, map, "L12"_element) &&
         IsUnmatched(instance, record, map, "L13"_element);
}

void SLGCountryCANCheckMatch(const SLGInstance& instance, const LL2Data& record, SLGMatch& match) {
  FlagIfUnmatched(instance, record, match, "P11"_element, CheckFlags::kNumber);
  FlagIfUnmatched(instance, record, match, "O11"_element, CheckFlags::kOrganisation);
  // A building name reports under the firm's flag, so that flag does not tell which of the two
  // failed.
  FlagIfUnmatched(instance, record, match, "P12"_element, CheckFlags::kOrganisation);
  FlagIfUnmatched(instance, record, match, "C11"_element, CheckFlags::kPostalCode);
  CheckStreetAndCity(instance, record, match);
  // A town with a French name has two that are right.
  const SLGMapEntry* other_name = FindEntry(match.map, "L32"_element);
  // Has to follow CheckStreetAndCity, which judges the city without regard to the other name; an
  // exact match of that name then takes the flag back.
  if (other_name != nullptr && IsExactMapping(instance, *other_name))
    match.check_flags &= ~CheckFlags::kCity;
  if (IsProvinceUnmatched(instance, record, match.map)) match.check_flags |= CheckFlags::kState;
}

void SLGCountryCANDowngrade(SLGInstance& instance) {
  constexpr uint32_t kTownAndProvince = CheckFlags::kCity | CheckFlags::kState;
  constexpr uint32_t kCorrections = kTownAndProvince | CheckFlags::kStreet |
                                    CheckFlags::kOrganisation | CheckFlags::kNumber |
                                    CheckFlags::kPostalCode;
  constexpr uint32_t kMayBeLeftOut = CheckFlags::kState | CheckFlags::kPostalCode;
  LowerEachMatch(instance.search, [](SLGMatch& match) {
    // What was not typed has not been corrected. A wrong province would be left over, and a town
    // that was misspelt needs the postal code.
    const bool is_clean =
        match.figures.deficit == 0 && (match.check_flags & CheckFlags::kCity) == 0;
    // For a clean match the province and the postal code are taken out of the corrections, which
    // leaves city, street, firm and number. With a deficit or a wrong city, all six count.
    const uint32_t untyped = is_clean ? kMayBeLeftOut : 0;
    SLGDowngradeByFlags(match, kCorrections & ~untyped, 2, kTownAndProvince);
  });
}

void SLGTextCANRetainedBits(SLGMatch& match) {
  NoteRetainedLevels(match.data, 5, CheckFlags::kRetained, match.check_flags);
}

// --- The choice: a well matched street beats a house number that matches in another street.

bool HasTruerStreet(const Figures& x, const Figures& y) {
  // The street must lead by more than 5 and exceed 85, so 95 against 80 qualifies and 90 against
  // 85 does not. The scores are then compared without the premise, and x gets its premise deficit
  // back. With 300 less 0 plus 20 for x and 390 less 100 for y, 320 beats 290.
  return x.street.total > y.street.total + 5 && x.street.total > 85 &&
         y.score - y.premise.total < x.score - x.premise.total + x.premise_deficit;
}

// The other leads only by places, of which both have matched two.
bool LostOnlyOnPlaces(const Figures& x, const Figures& y) {
  // Equal remainders prove that the scores differ by place and street alone. A street of 100 with
  // places of 200 trails a street of 30 with places of 300 by 30 points, yet wins, since its
  // street leads by more than 60.
  const auto rest = [](const Figures& of) { return of.score - of.place.total - of.street.total; };
  return rest(x) == rest(y) && x.street.total > y.street.total + 60 && x.place.total >= 200 &&
         y.place.total >= 200;
}

void SLGCompareCAN(Contest& contest) {
  const Figures &candidate = contest.candidate.figures, &best = contest.best.figures;
  // Equal premises are enough to keep the stored address, whereas the candidate's truer street
  // below counts only if the stored premise is really better.
  const bool best_street_wins =
      HasTruerStreet(best, candidate) && NoWorseIn(candidate, best, kPremiseClass);
  contest.KeepIf(
      best.score < candidate.score && (best_street_wins || LostOnlyOnPlaces(best, candidate)),
      "Deeming new match worse due to premise / street conflict");

  const bool street_wins =
      HasTruerStreet(candidate, best) && BetterIn(best, candidate, kPremiseClass);
  // A nearly full street that covers more of its name wins too, provided that street and places
  // score no worse.
  const bool has_longer_street = candidate.street.total >= 99 &&
                                 NoWorseIn(candidate, best, kStreetClass, kPlaceClass) &&
                                 candidate.street_coverage > best.street_coverage;
  contest.PreferIf(candidate.score < best.score &&
                       (street_wins || LostOnlyOnPlaces(candidate, best) || has_longer_street),
                   "Deeming new match better due to premise / street conflict");
}

// A rural route is an address by itself. It must not win by its town and postal code alone over the
// street that was typed.
KXStatus LowerUntypedRoute(SLGInstance& instance, LL2Data& record, SLGMatch& match,
                           SLGElementStateTable&, const PositionScoring& scoring) {
  constexpr int kDeficit = 90;
  constexpr uint32_t kOwnObjects = ObjectBits(datafiles::kStreet, datafiles::kPremise,
                                              datafiles::kOrganisation, datafiles::kPoBox);
  Figures& figures = match.figures;
  // Of street, premise, firm and PO box, the address has a street only, and that street earned
  // nothing. Places and postal code may be present and are what its score consists of.
  const bool is_untyped_route = scoring.leaf && figures.street.total == 0 &&
                                (figures.objects & kOwnObjects) == ObjectBit(datafiles::kStreet);
  // The score must exceed the deficit before it is subtracted: 91 becomes 1, and 90 stays as it
  // is, so the result cannot fall to zero or below.
  if (is_untyped_route && figures.score > kDeficit &&
      SLGTokenHasListedText(instance, record, datafiles::kStreet)) {
    figures.score -= kDeficit;
    instance.trace.Tell("Total Score = %u\n\n", figures.score);
  }
  return 0;
}

}  // namespace

constinit const CountryRules kRulesOfCanada = {
    .CheckScoredPosition = LowerUntypedRoute,
    .Choose = SLGCompareCAN,
    .MayPrefer =
        [](Contest& contest) {
          // SLGCompareCAN prefers a lower score only with a street that is at least as good, so a
          // candidate with a worse one can be turned away here.
          const Figures &candidate = contest.candidate.figures, &best = contest.best.figures;
          return candidate.score < best.score && NoWorseIn(candidate, best, kStreetClass);
        },
    .CheckMatch = SLGCountryCANCheckMatch,
    .NoteRetainedText = SLGTextCANRetainedBits,
    .LowerConfidence = SLGCountryCANDowngrade,
};

}  // namespace matching
