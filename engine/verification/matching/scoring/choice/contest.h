// The rules of a country (CountryRules::Choose) may overturn the order of the scores: keep the
// stored best although the candidate scores higher, or prefer the candidate although it scores
// lower. Most rules hold for both sides alike, and are written once as "does x beat y?".
#pragma once

#include "engine/verification/matching/scoring/choice/comparison.h"

namespace matching {

class Contest {
 public:
  Contest(const SLGInstance& of, const Contender& challenger, const Contender& holder)
      : instance(of), candidate(challenger), best(holder) {}

  // The first rule that sets a flag gives the reason for the trace. Both flags can be set.
  void KeepIf(bool holds, const char* reason = nullptr) { Set(keep, holds, reason); }
  void PreferIf(bool holds, const char* reason = nullptr) { Set(prefer, holds, reason); }
  template <typename Beats>
  void BothWays(Beats beats, const char* reason_to_keep, const char* reason_to_prefer) {
    KeepIf(!keep && beats(best, candidate), reason_to_keep);
    PreferIf(!prefer && beats(candidate, best), reason_to_prefer);
  }
  bool IsOpen() const { return !keep && !prefer; }
  void Tell(const char* reason) const {
    if (reason != nullptr && instance.trace.Detail()) instance.trace.Print("\n%s\n\n", reason);
  }
  // The best step so far, which may never have led to an address.
  const Figures& Interim() const { return instance.search.interim.figures; }

  const SLGInstance& instance;
  const Contender candidate, best;
  bool keep = false, prefer = false;

 private:
  void Set(bool& flag, bool holds, const char* reason) {
    if (flag || !holds) return;
    flag = true;
    Tell(reason);
  }
};

// The classes of Figures, for rules that ask the same of several.
using ScoreClass = ClassScore Figures::*;
inline constexpr ScoreClass kStreetClass = &Figures::street, kPremiseClass = &Figures::premise,
                            kPostcodeClass = &Figures::postcode, kPlaceClass = &Figures::place,
                            kBoxClass = &Figures::box, kOrganisationClass = &Figures::organisation;

template <typename... Classes>
bool EqualIn(const Figures& x, const Figures& y, Classes... classes) {
  return (((x.*classes).total == (y.*classes).total) && ...);
}
template <typename... Classes>
bool NoWorseIn(const Figures& x, const Figures& y, Classes... classes) {
  return (((x.*classes).total >= (y.*classes).total) && ...);
}
template <typename... Classes>
bool BetterIn(const Figures& x, const Figures& y, Classes... classes) {
  return (((x.*classes).total > (y.*classes).total) && ...);
}
inline bool EqualButForOrganisation(const Figures& x, const Figures& y) {
  return x.score == y.score &&
         EqualIn(x, y, kStreetClass, kPremiseClass, kPostcodeClass, kPlaceClass, kBoxClass);
}

// Of the input and of the record.
inline bool CoversMore(const Figures& x, const Figures& y) {
  return x.input_coverage > y.input_coverage && x.data_coverage > y.data_coverage;
}
inline bool CoversNoLess(const Figures& x, const Figures& y) {
  return x.input_coverage >= y.input_coverage && x.data_coverage >= y.data_coverage;
}
// The counters agree, but perhaps for the coverage of the record.
inline bool CountsAlike(const Figures& candidate, const Figures& best) {
  return candidate.mismatches == best.mismatches && candidate.deficit == best.deficit &&
         candidate.aliases == best.aliases && candidate.input_coverage == best.input_coverage &&
         candidate.exact_mappings == best.exact_mappings &&
         candidate.item_distance == best.item_distance && candidate.end_points >= best.end_points &&
         candidate.order_overrides <= best.order_overrides;
}

}  // namespace matching
