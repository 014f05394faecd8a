// Which rule set a country has for the choice between two addresses, and the short ones among them.
#include <algorithm>

#include "engine/matching/core/types/element_literal.h"
#include "engine/matching/scoring/choice/contest.h"
#include "engine/matching/scoring/choice/france.h"
#include "engine/matching/scoring/elements/thresholds.h"

namespace matching {
namespace {

// --- Canada: a well matched street beats a house number that matches in another street.

bool HasTruerStreet(const Figures& x, const Figures& y) {
  // The premise points are taken out of both scores and x gets its deficit added, so x must lead
  // on the rest. With x at street 95, score 190, premise 0 and deficit 10, and y at street 80,
  // score 200 and premise 100, the last test is 100 < 200 and x has the truer street. A street of
  // 85 or less never counts, however poor the other is.
  return x.street.total > y.street.total + 5 && x.street.total > 85 &&
         y.score - y.premise.total < x.score - x.premise.total + x.premise_deficit;
}

// The other leads only by places, of which both have matched two.
bool LostOnlyOnPlaces(const Figures& x, const Figures& y) {
  const auto rest = [](const Figures& of) { return of.score - of.place.total - of.street.total; };
  // Equal rests mean that only street and place set the two apart. Street 100 and place 200
  // against street 30 and place 300 passes with a rest of 50 each: y leads 380 to 350 by its
  // places, but x is 70 ahead in the street.
  return rest(x) == rest(y) && x.street.total > y.street.total + 60 && x.place.total >= 200 &&
         y.place.total >= 200;
}

void SLGCompareCAN(Contest& contest) {
  const Figures &candidate = contest.candidate.figures, &best = contest.best.figures;
  // A tie in the premise class is enough here to defend the best, while street_wins below asks
  // that the best be strictly better there. On a tie, a truer street alone can keep the best but
  // not replace it.
  const bool best_street_wins =
      HasTruerStreet(best, candidate) && NoWorseIn(candidate, best, kPremiseClass);
  contest.KeepIf(
      best.score < candidate.score && (best_street_wins || LostOnlyOnPlaces(best, candidate)),
      "Deeming new match worse due to premise / street conflict");

  const bool street_wins =
      HasTruerStreet(candidate, best) && BetterIn(best, candidate, kPremiseClass);
  const bool has_longer_street = candidate.street.total >= 99 &&
                                 NoWorseIn(candidate, best, kStreetClass, kPlaceClass) &&
                                 candidate.street_coverage > best.street_coverage;
  contest.PreferIf(candidate.score < best.score &&
                       (street_wins || LostOnlyOnPlaces(candidate, best) || has_longer_street),
                   "Deeming new match better due to premise / street conflict");
}

// --- Germany and Singapore: street or house, together with the postcode, outweigh the score.

void CompareByPostcode(Contest& contest, bool street_rule_applies) {
  const Figures &candidate = contest.candidate.figures, &best = contest.best.figures;
  const Figures& interim = contest.Interim();
  if (!EqualIn(candidate, best, kBoxClass)) return;
  // Two addresses without any postcode would tie, and a tie is no worse. The test for zero keeps a
  // house number from winning by a postcode that isn't there.
  const bool has_postcode =
      candidate.postcode.total != 0 && NoWorseIn(candidate, best, kPostcodeClass);

  // A candidate ahead in score can only be turned down here and one behind can only be preferred;
  // equal scores decide nothing.
  if (best.score < candidate.score) {
    // The interim address is asked as well as the best, so the candidate can't pass for the best
    // street while the interim has a better one. A tie is enough here, but the postcode below must
    // be strictly better than both.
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
    const bool by_street =
        BetterIn(candidate, best, kStreetClass) && NoWorseIn(candidate, best, kPostcodeClass);
    const bool by_premise = BetterIn(candidate, best, kPremiseClass) && has_postcode;
    contest.PreferIf(by_street || by_premise,
                     "BUT inferior score address preferred with better item matches");
  }
}

void SLGCompareDEU(Contest& contest) { CompareByPostcode(contest, true); }

void SLGCompareSGP(Contest& contest) {
  const Figures& candidate = contest.candidate.figures;
  // This switches off the street rule only; the premise rule and the preference for a lower score
  // still run. A premise of exactly 100 without a postcode is not enough.
  const bool names_its_building =
      (candidate.premise.total > 100 || candidate.postcode.total != 0) &&
      NoWorseIn(candidate, contest.Interim(), kPostcodeClass);
  CompareByPostcode(contest, !names_its_building);
}

// --- The Netherlands.

bool WinsOnStreetAndPostcode(const Contender& winner, const Contender& loser) {
  const Figures &x = winner.figures, &y = loser.figures;
  // Asking for the lower score means that this can't hold in both directions. The last three
  // figures are alternatives: one of them in the winner's favour is enough.
  return x.score < y.score && CoversMore(x, y) && NoWorseIn(x, y, kStreetClass) &&
         BetterIn(x, y, kPostcodeClass) && EqualIn(x, y, kBoxClass) &&
         (x.mismatches < y.mismatches || x.confidence > y.confidence ||
          x.exact_mappings > y.exact_mappings);
}

void SLGCompareNLD(Contest& contest) {
  CompareByStreetAndPostcode(contest, WinsOnStreetAndPostcode);
}

// --- Ireland: one street that was typed exactly beats two that both are merely close.

class IrishStreets {
 public:
  IrishStreets(const SLGInstance& instance, const Figures& figures)
      : instance_(instance), street_(figures.street) {}

  // By how much the best of the elements passes its threshold.
  int AboveClose(std::initializer_list<DDFElementCode> elements) const {
    return Above(elements, CloseThreshold);
  }
  int AboveExact(std::initializer_list<DDFElementCode> elements) const {
    return Above(elements, ExactThreshold);
  }
  bool AreTwoButNoneExact() const {
    // Say the thresholds are 70 for close and 95 for exact. Cells of 80 for S21 and 75 for S11,
    // the others being 0, give +10, +5 and -15, which is true. A cell of 95 in any of the five
    // makes the last 0 and the answer false.
    return AboveClose({"S21"_element, "S22"_element}) > 0 &&
           AboveClose({"S11"_element, "S12"_element, "S31"_element}) > 0 &&
           AboveExact({"S11"_element, "S12"_element, "S21"_element, "S22"_element, "S31"_element}) <
               0;
  }

 private:
  int Above(std::initializer_list<DDFElementCode> elements,
            uint16_t (*threshold)(const SLGInstance&, const DDFElementCode&)) const {
    // No cell of zero or more can lie further below a 16-bit threshold, so any element may replace
    // this start.
    int most = -UINT16_MAX;
    for (const DDFElementCode& element : elements) {
      most =
          std::max(most, street_.Cell(element.level, element.tag) - threshold(instance_, element));
    }
    return most;
  }

  const SLGInstance& instance_;
  const ClassScore& street_;
};

void SLGCompareIRL(Contest& contest) {
  const Figures &candidate = contest.candidate.figures, &best = contest.best.figures;
  const IrishStreets own(contest.instance, candidate), stored(contest.instance, best);
  // The score plays no part in these two rules. To be kept, the best must pass the exact threshold
  // with one of its streets; the candidate below need only reach it, and S31 does not count for
  // it.
  contest.KeepIf(NoWorseIn(best, candidate, kPlaceClass) && own.AreTwoButNoneExact() &&
                 stored.AboveExact({"S21"_element, "S22"_element, "S31"_element}) > 0);
  contest.PreferIf(!contest.keep && NoWorseIn(candidate, best, kPlaceClass) &&
                   stored.AreTwoButNoneExact() &&
                   own.AboveExact({"S21"_element, "S22"_element}) >= 0);
}

// --- New Zealand: of equals, the one that was typed by its official names.

bool UsesFewerAliases(const Contender& winner, const Contender& loser) {
  const Figures &x = winner.figures, &y = loser.figures;
  // Fewer aliases must not be paid for elsewhere: one alias less wins with equal figures, but not
  // with one exact mapping less. As the count must be strictly lower, two addresses can't both
  // win.
  return EqualButForOrganisation(x, y) && x.aliases < y.aliases && x.deficit <= y.deficit &&
         x.exact_mappings >= y.exact_mappings && x.end_points >= y.end_points &&
         x.item_distance == y.item_distance && x.order_overrides <= y.order_overrides;
}

void SLGCompareNZL(Contest& contest) { contest.BothWays(UsesFewerAliases, nullptr, nullptr); }

// Each kind stands here once, so at most one rule set runs; a kind that is not listed leaves the
// contest as it was.
constexpr struct {
  DataSetKind kind;
  void (*compare)(Contest&);
} kRuleSets[] = {
    {DataSetKind::kAug, SLGCompareAUG},      {DataSetKind::kCan, SLGCompareCAN},
    {DataSetKind::kDeu, SLGCompareDEU},      {DataSetKind::kGbr, SLGCompareWithBest},
    {DataSetKind::kLpg, SLGCompareWithBest}, {DataSetKind::kIrl, SLGCompareIRL},
    {DataSetKind::kNld, SLGCompareNLD},      {DataSetKind::kNzl, SLGCompareNZL},
    {DataSetKind::kFrp, SLGCompareFRX},      {DataSetKind::kFrx, SLGCompareFRX},
    {DataSetKind::kSgf, SLGCompareSGP},      {DataSetKind::kUsa, SLGCompareUSA},
};

}  // namespace

void CompareByStreetAndPostcode(Contest& contest,
                                bool (*wins)(const Contender&, const Contender&)) {
  contest.BothWays(
      wins, "BUT better street and postcode combination address already stored",
      "BUT inferior score address preferred with better street and postcode combination");
  // A third address can also stand in the way: if the interim one has the better street, no worse
  // a postcode and an equal box class, a candidate ahead of the best in score is turned down.
  const Figures &candidate = contest.candidate.figures, &interim = contest.Interim();
  contest.KeepIf(
      contest.best.figures.score < candidate.score && BetterIn(interim, candidate, kStreetClass) &&
          NoWorseIn(interim, candidate, kPostcodeClass) && EqualIn(interim, candidate, kBoxClass),
      "BUT interim street and postcode combination is better so rejecting this match");
}

}  // namespace matching

void SLGCompareByCountry(matching::Contest& contest) {
  for (const auto& [kind, compare] : matching::kRuleSets) {
    if (kind == contest.instance.options.kind) compare(contest);
  }
}

bool SLGCountryMaybeBetter(const SLGInstance& instance, const matching::Contender& candidate,
                           const matching::Contender& best) {
  if (!matching::Adjusts(instance, DDFVelmoraSettings::kCountryAdjust)) return false;
  const matching::Trace::Muted quiet(instance.trace);  // the decision will give the reason
  matching::Contest contest(instance, candidate, best);
  const matching::Figures &own = candidate.figures, &stored = best.figures;
  switch (instance.options.kind) {
    case DataSetKind::kAug:
    case DataSetKind::kNzl:
      if (own.score <= stored.score) SLGCompareByCountry(contest);
      return contest.prefer;
    case DataSetKind::kCan:
      // The Canadian reasons to prefer all need a lower score and a street that doesn't fall
      // behind, so this cheaper test stands in for them.
      return own.score < stored.score && own.street.total >= stored.street.total;
    case DataSetKind::kFrx:
      // To be no worse is not enough: a twin must come out as the equal of the best.
      if (instance.options.Certification && own.score <= stored.score) SLGCompareFRX(contest);
      return contest.prefer;
    case DataSetKind::kIrl:
      // Each further mismatch must be made up by a further exact mapping: 3 mismatches and 5 exact
      // mappings against 2 and 4 pass, 3 and 4 against 2 and 4 do not.
      return own.mismatches > stored.mismatches &&
             own.mismatches - stored.mismatches == own.exact_mappings - stored.exact_mappings;
    case DataSetKind::kGbr:
    case DataSetKind::kLpg:
      return matching::MaybeBetterInBritain(contest);
    case DataSetKind::kUsa:
      return matching::MaybeBetterInUnitedStates(contest);
    default:
      return false;
  }
}
