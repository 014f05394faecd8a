/*
 * Decides whether a new address replaces the stored one when street, postcode and premise disagree
 * with the total score. Both functions read the figures of the candidate, of the best address and
 * of the interim step, and leave their verdict in the contest. Neither says anything when the
 * scores are equal.
 */
#include "engine/verification/matching/rules/countries/by_postcode.h"

namespace matching {

void CompareByStreetAndPostcode(Contest& contest, bool street_suffices) {
  const auto wins = [&](const Contender& winner, const Contender& loser) {
    const Figures &x = winner.figures, &y = loser.figures;
    // One sign of a cleaner match is enough, as the coverage and class tests below have to hold
    // besides.
    const bool is_cleaner = x.mismatches < y.mismatches || x.confidence > y.confidence ||
                            x.exact_mappings > y.exact_mappings;
    return x.score < y.score && is_cleaner && CoversMore(x, y) && EqualIn(x, y, kBoxClass) &&
           NoWorseIn(x, y, kStreetClass, kPostcodeClass) &&
           (BetterIn(x, y, kPostcodeClass) || (street_suffices && BetterIn(x, y, kStreetClass)));
  };
  contest.BothWays(
      wins, "BUT better street and postcode combination address already stored",
      "BUT inferior score address preferred with better street and postcode combination");
  const Figures &candidate = contest.candidate.figures, &interim = contest.Interim();
  contest.KeepIf(
      contest.best.figures.score < candidate.score && BetterIn(interim, candidate, kStreetClass) &&
          NoWorseIn(interim, candidate, kPostcodeClass) && EqualIn(interim, candidate, kBoxClass),
      "BUT interim street and postcode combination is better so rejecting this match");
}

void CompareByPostcode(Contest& contest, bool street_rule_applies) {
  const Figures &candidate = contest.candidate.figures, &best = contest.best.figures;
  const Figures& interim = contest.Interim();
  // Addresses that differ in their PO box are not comparable by postcode, so the contest is left
  // as it is.
  if (!EqualIn(candidate, best, kBoxClass)) return;
  const bool has_postcode =
      candidate.postcode.total != 0 && NoWorseIn(candidate, best, kPostcodeClass);

  // A higher score is refused if the candidate leads neither by street nor by postcode, measured
  // against both the best and the interim figures. A better stored premise also refuses it, unless
  // the candidate's postcode matched and is no worse than either.
  if (best.score < candidate.score) {
    const bool has_best_street =
        NoWorseIn(candidate, best, kStreetClass) && NoWorseIn(candidate, interim, kStreetClass);
    const bool has_best_postcode =
        BetterIn(candidate, best, kPostcodeClass) && BetterIn(candidate, interim, kPostcodeClass);
    contest.KeepIf(street_rule_applies && !has_best_street && !has_best_postcode,
                   "BUT better street and postcode combination address exists");
    contest.KeepIf(BetterIn(best, candidate, kPremiseClass) &&
                       !(has_postcode && NoWorseIn(candidate, interim, kPostcodeClass)),
                   "BUT better premise and postcode combination address exists");
  } else if (candidate.score < best.score) {
    // With a lower score, the better street needs a postcode that is no worse; the better premise
    // needs one that matched as well.
    const bool by_street =
        BetterIn(candidate, best, kStreetClass) && NoWorseIn(candidate, best, kPostcodeClass);
    const bool by_premise = BetterIn(candidate, best, kPremiseClass) && has_postcode;
    contest.PreferIf(by_street || by_premise,
                     "BUT inferior score address preferred with better item matches");
  }
}

}  // namespace matching
