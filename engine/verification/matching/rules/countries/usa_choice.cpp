// The choice between two addresses of the United States, where a house is often listed twice, by
// itself and within a range, and where the street counts for more than a matching number. Each rule
// says when x beats y.
#include <algorithm>

#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/rules/countries/usa.h"
#include "engine/verification/matching/scoring/choice/contest.h"
#include "engine/verification/matching/scoring/elements/thresholds.h"

namespace matching {
namespace {

namespace american {

// Both users compare strictly: a street nearer by 5 decides nothing, one nearer by 6 does.
// MaybeBetterInUnitedStates and the end of SLGCompareUSA have to share this value, or the first
// would let candidates through that the second does not prefer.
constexpr int kNearerBy = 5;  // characters

// The place is compared along with the street, so streets of one name in two towns are different
// streets.
bool InSameStreet(const Contender& a, const Contender& b) {
  return SLGElementsEqualForObjects(a.record, b.record,
                                    ObjectBits(datafiles::kStreet, datafiles::kPlace));
}

// Two addresses that both lack the element count as having the same text.
bool HaveSameText(const Contender& a, const Contender& b, const DDFElementCode& element) {
  std::string of_a, of_b;
  SLHGetElementText(a.record, element, of_a);
  SLHGetElementText(b.record, element, of_b);
  return of_a == of_b;
}

// The zip passes if the candidate's figures are no worse or if the texts agree, but the number's
// text must agree in either case. The order of the arguments matters, since only the candidate may
// be the better one in the postcode.
bool IsSameHouse(const Contender& candidate, const Contender& stored) {
  const bool same_zip = NoWorseIn(candidate.figures, stored.figures, kPostcodeClass) ||
                        HaveSameText(candidate, stored, "C11"_element);
  return same_zip && HaveSameText(candidate, stored, "P11"_element);
}

bool OnlyCandidateIsDefault(const Contender& candidate, const Contender& stored) {
  return candidate.match.usa.highrise_default && !stored.match.usa.highrise_default;
}

// Not symmetric: when both are runs, or neither is, a default counts only on the candidate's side.
// If the stored address alone is the default, the answer is false.
bool AreOtherKindsOfRecord(const Contender& candidate, const Contender& stored) {
  return candidate.match.usa.premise_range != stored.match.usa.premise_range ||
         OnlyCandidateIsDefault(candidate, stored);
}

// The input speaks no more for the candidate than for the best.
bool MayBeTwins(const Contender& candidate, const Contender& best) {
  const Figures &own = candidate.figures, &stored = best.figures;
  // The street class is left out on purpose of the comparison here: the callers test it
  // themselves, each in its own way.
  return EqualIn(own, stored, kPlaceClass, kBoxClass, kPremiseClass) &&
         NoWorseIn(stored, own, kPostcodeClass) && stored.exact_mappings >= own.exact_mappings &&
         CoversNoLess(stored, own) && AreOtherKindsOfRecord(candidate, best);
}

// Only writes to the trace and decides nothing. The scan ends at the first alternative that is the
// same house in another kind of record, even if neither text applies, as when the candidate is the
// run.
void TraceTwinAmongAlternatives(const Contest& contest) {
  const Contender& candidate = contest.candidate;
  for (const SLGMatch& match : contest.instance.search.alternatives) {
    const Contender alternative(match);
    if (!InSameStreet(candidate, alternative) || !AreOtherKindsOfRecord(candidate, alternative) ||
        !IsSameHouse(candidate, alternative))
      continue;
    if (!candidate.match.usa.premise_range && match.usa.premise_range) {
      contest.Tell(
          "[Prefer this address with a non primary number range match to match in additional match "
          "array]");
    } else if (OnlyCandidateIsDefault(candidate, alternative)) {
      contest.Tell("[Prefer highrise default match to match in additional match array]");
    }
    return;
  }
}

// A house's own record beats the range that also holds it, and a high-rise's default beats both.
void SLGCompareUSARanges(Contest& contest) {
  constexpr char kKeepOwnRecord[] =
      "[Prefer previously stored address with a non primary number range match]";
  const Contender &candidate = contest.candidate, &best = contest.best;
  // What follows weighs only the kind of record, so it must not run where the input itself speaks
  // for the candidate.
  if (!MayBeTwins(candidate, best)) return;
  const bool is_range = candidate.match.usa.premise_range,
             best_is_range = best.match.usa.premise_range;

  if (EqualIn(candidate.figures, best.figures, kStreetClass) && InSameStreet(candidate, best) &&
      IsSameHouse(candidate, best)) {
    // A default wins only if its name score is no lower: 80 against 80 is enough. At 79 against 80
    // it falls to the rule below, where it can still win as an own record against a run.
    if (OnlyCandidateIsDefault(candidate, best) &&
        candidate.figures.name_score >= best.figures.name_score) {
      contest.PreferIf(true, "[Prefer default highrise match]");
    } else {
      // The two conditions are exact opposites. Only an own record against a stored run is
      // preferred; run against run, own against own and run against own all keep the stored
      // address.
      contest.KeepIf(is_range || !best_is_range, kKeepOwnRecord);
      contest.PreferIf(!is_range && best_is_range,
                       "[Prefer this address with a non primary number range match]");
    }
    // The same house has been dealt with, so the weaker rule for differing addresses must not be
    // applied to it too.
    return;
  }
  // Here the street or the house differs, so a stored own record is kept against a run only if its
  // street is also better.
  contest.KeepIf(
      BetterIn(best.figures, candidate.figures, kStreetClass) && is_range && !best_is_range,
      kKeepOwnRecord);
  // Each alternative needs a Contender of its own, which is worth building only when the trace
  // wants the detail.
  if (contest.instance.trace.Detail()) TraceTwinAmongAlternatives(contest);
}

// What x lacks of a perfect street must be less than two thirds of what y lacks.
bool SLGStreetScoreBetter(int x, int y) {
  // With 90 against 80, 3 * 10 < 2 * 20 holds and x is better; with 85 against 80, 45 < 40 fails.
  // Scores above 100 are compared directly, because the formula would turn negative: two scores of
  // 110 would give -30 < -20, and each would beat the other.
  constexpr int kPerfect = 100;
  return x > kPerfect || y > kPerfect ? x > y : 3 * (kPerfect - x) < 2 * (kPerfect - y);
}

// Lets x win despite a lower score and a worse premise, provided it loses nothing in the other
// classes tested. As x must have the lower score, the rule cannot hold in both directions for one
// pair.
bool IsSurerAndCoversMore(const Figures& x, const Figures& y) {
  return x.score < y.score && x.confidence > y.confidence && BetterIn(y, x, kPremiseClass) &&
         NoWorseIn(x, y, kStreetClass, kPlaceClass, kPostcodeClass) && EqualIn(x, y, kBoxClass) &&
         CoversMore(x, y);
}

// The lead that a zip can make up for is limited, and the limit is included: 500 can beat 590 but
// not 591. Unlike the rule above, x may not be worse in the premise.
bool HasZipAndCoversMore(const Figures& x, const Figures& y) {
  constexpr int kOnePremise = 90;
  return x.score < y.score && y.score <= x.score + kOnePremise && CoversMore(x, y) &&
         x.exact_mappings > y.exact_mappings && BetterIn(x, y, kPostcodeClass) &&
         NoWorseIn(x, y, kPlaceClass, kPremiseClass);
}

// Tests neither the scores nor the premise itself. Callers must add that y has the better premise,
// since otherwise there is nothing to outweigh.
bool StreetOutweighsPremise(const Figures& x, const Figures& y) {
  return NoWorseIn(x, y, kPlaceClass, kBoxClass, kPostcodeClass, kOrganisationClass) &&
         x.street_coverage >= y.street_coverage &&
         SLGStreetScoreBetter(x.street.total, y.street.total);
}

// A street of 90 against 80 is enough to make up for the worse number, 85 against 80 is not, by
// the two-thirds rule of SLGStreetScoreBetter.
bool HasBetterStreet(const Figures& x, const Figures& y) {
  return x.score < y.score && BetterIn(y, x, kPremiseClass) && StreetOutweighsPremise(x, y);
}

// Meant for near ties: 500 can beat 509 but not 510. One of the two coverages being no less is
// enough; the other may be worse.
bool WasTypedCloserTogether(const Contender& winner, const Contender& loser) {
  const Figures &x = winner.figures, &y = loser.figures;
  return x.score < y.score && y.score < x.score + 10 && x.item_distance < y.item_distance &&
         (x.input_coverage >= y.input_coverage || x.data_coverage >= y.data_coverage);
}

// The threshold must lie strictly between the two streets. With exact at 90, 95 beats 85, but 90
// does not, as reaching the threshold is not passing it. The premise is not compared.
bool AloneHasExactStreet(const Figures& x, const Figures& y, int exact) {
  return x.score < y.score && x.input_coverage > y.input_coverage && y.street.total < exact &&
         exact < x.street.total && EqualIn(x, y, kPlaceClass, kOrganisationClass, kBoxClass) &&
         (EqualIn(x, y, kPostcodeClass) || x.exact_mappings > y.exact_mappings);
}

// Both must have matched a place, so that the zip is the one part x has beyond y. Needing fewer
// aliases is a further condition, not an alternative.
bool AloneHasZip(const Contender& winner, const Contender& loser) {
  const Figures &x = winner.figures, &y = loser.figures;
  return x.score < y.score &&
         EqualIn(x, y, kPremiseClass, kStreetClass, kOrganisationClass, kBoxClass) &&
         x.place.total != 0 && y.place.total != 0 && x.postcode.total != 0 &&
         y.postcode.total == 0 && x.aliases < y.aliases;
}

// The characters between the house number and the street's first sub-item. Its name would not do,
// for "South Hill Dr" is as near as "South St"; nor its widest, which in "5th Ave West" is the
// last.
int GapBeforeStreet(const Contender& address) {
  const SLGMapEntry* street = FindEntryOfObject(address.match.map, datafiles::kStreet);
  const SLGMapEntry* premise = nullptr;
  // There is no break, so with several premise entries the last one in the map is measured from.
  for (const SLGMapEntry& entry : address.match.map) {
    if (entry.element.object == datafiles::kPremise) premise = &entry;
  }
  // Without both a street and a number there is no distance to measure, and 0 stands for that.
  if (street == nullptr || premise == nullptr) return 0;
  // A street typed before the number would give a negative distance, which becomes 0. A number
  // ending at 4 and a street starting at 5 give 1.
  return std::max(street->characters.first - premise->characters.last, 0);
}

// By how many characters the candidate's street was typed nearer to its number; 0 unless that is
// all that tells the two apart.
int StreetNearerBy(const Contender& candidate, const Contender& best) {
  // The street test is one-sided: the candidate may be up to 10 below the best, so 85 against 95
  // is still compared and 84 is not.
  const bool comparable =
      !candidate.match.map.empty() &&
      candidate.figures.street.total + 10 >= best.figures.street.total &&
      EqualIn(candidate.figures, best.figures, kPlaceClass, kPostcodeClass, kPremiseClass);
  // Positive when the candidate's street is nearer, negative when the best's is: gaps of 12 for
  // the best and 1 for the candidate give 11.
  return comparable ? GapBeforeStreet(best) - GapBeforeStreet(candidate) : 0;
}

}  // namespace american
}  // namespace

// Finds candidates with an equal or lower score that SLGCompareUSA might still prefer. Both
// numbers must have been matched exactly; a candidate with a higher score gets false, as it is not
// the case asked about.
bool MaybeBetterInUnitedStates(Contest& contest) {
  const Contender &candidate = contest.candidate, &best = contest.best;
  if (!candidate.match.usa.premise_matched || !best.match.usa.premise_matched ||
      candidate.figures.score > best.figures.score)
    return false;
  if (!american::InSameStreet(candidate, best))
    return american::StreetNearerBy(candidate, best) > american::kNearerBy;
  // These are the conditions SLGCompareUSARanges starts from, except that the zip and number texts
  // are not compared yet. True therefore means only that a full comparison is worthwhile.
  return EqualIn(candidate.figures, best.figures, kStreetClass) &&
         american::MayBeTwins(candidate, best);
}

}  // namespace matching

// Puts the rules to the contest in a fixed order, from the kind of record through coverage and
// street to the distance as typed. Most rules come as a pair with the arguments swapped, once for
// the candidate and once for the best, so a change to one side usually has to be made on the
// other.
void SLGCompareUSA(matching::Contest& contest) {
  using namespace matching;
  using namespace matching::american;
  constexpr char kKeepForStreet[] =
      "BUT previous inferior score address preferred with better street score";
  constexpr char kForZip[] = "BUT prefer address with postcode match";
  const Figures &candidate = contest.candidate.figures, &best = contest.best.figures;
  const Figures& interim = contest.Interim();

  SLGCompareUSARanges(contest);
  contest.PreferIf(IsSurerAndCoversMore(candidate, best) || HasZipAndCoversMore(candidate, best),
                   "BUT inferior score address preferred with better confidence and coverage");
  contest.PreferIf(HasBetterStreet(candidate, best),
                   "BUT inferior score address preferred with better street score");
  contest.KeepIf(IsSurerAndCoversMore(best, candidate),
                 "BUT better confidence and coverage combination address exists");
  contest.KeepIf(HasBetterStreet(best, candidate), kKeepForStreet);
  // The street rule once more, with the interim figures in place of the best's. The scores
  // compared are still those of the best, and a best score of 0 rules it out.
  contest.KeepIf(best.score != 0 && best.score < candidate.score &&
                     BetterIn(interim, candidate, kStreetClass) &&
                     BetterIn(candidate, interim, kPremiseClass) &&
                     StreetOutweighsPremise(interim, candidate),
                 kKeepForStreet);
  contest.BothWays(WasTypedCloserTogether,
                   "BUT better input coverage and lower sub item distance address exists",
                   "BUT better input coverage and lower sub item distance address preferred");
  // Read once, so that both directions below are measured against the same threshold.
  const int exact = ExactThreshold(contest.instance, "S11"_element);
  contest.KeepIf(AloneHasExactStreet(best, candidate, exact),
                 "BUT address with better street confidence exists");
  contest.PreferIf(AloneHasExactStreet(candidate, best, exact),
                   "BUT inferior address with better street confidence preferred");
  contest.BothWays(AloneHasZip, kForZip, kForZip);

  // The distance is the last resort and counts only if no rule above has decided.
  if (!contest.IsOpen()) return;
  const int nearer = StreetNearerBy(contest.candidate, contest.best);
  // At 6 the candidate is preferred, at -6 the best is kept, and from -5 to 5 neither line
  // applies.
  contest.PreferIf(nearer > kNearerBy);
  contest.KeepIf(nearer < -kNearerBy);
}
