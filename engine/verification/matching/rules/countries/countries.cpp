/*
 * Finds the set of rules that belongs to a data set, and supplies small stock functions that such
 * a set can use. The rules themselves are constant objects defined elsewhere, and the table here
 * only points to them. A data set without a row gets a default set, so the caller has a valid
 * reference in every case.
 */
#include "engine/verification/matching/rules/countries/countries.h"

#include <algorithm>
#include <utility>

#include "engine/tokeniser/token_flags.h"
#include "engine/verification/matching/core/stages/place_search.h"
#include "engine/verification/matching/rules/partials/partials.h"
#include "engine/verification/matching/rules/results/element_flags.h"
#include "engine/verification/matching/scoring/choice/candidate.h"
#include "engine/verification/matching/scoring/choice/contest.h"

namespace matching {

// An empty span lets a caller loop over the searches without asking first whether there are any.
std::span<const PlaceSearchRow> NoPlaceSearches() { return {}; }
std::span<const FlagRule> NoFlagRules() { return {}; }
KXStatus NoteAsPartial(SLGInstance& instance, uint32_t position) {
  return SLGPartialAddPosition(instance, ObjectBit(datafiles::kPlace), position);
}

// The choice is run only for a candidate whose score is equal or lower, since a higher one needs
// no special reason to win. For a higher score the contest's preference is returned as it stood on
// entry.
bool PrefersUnlessLower(Contest& contest, void (*choose)(Contest&)) {
  if (contest.candidate.figures.score <= contest.best.figures.score) choose(contest);
  return contest.prefer;
}

const CountryRules& RulesOfCountry(DataSetKind kind) {
  using enum DataSetKind;
  static constexpr CountryRules kNoRules;
  using Row = std::pair<DataSetKind, const CountryRules*>;
  // A new set of rules takes effect only once it has a row here. The first row of a kind is the
  // one found, so a second would be ignored.
  static constexpr Row kCountries[] = {{kGbr, &kRulesOfBritain},
                                       {kAus, &kRulesOfAustralia},
                                       {kAug, &kRulesOfGeocodedAustralia},
                                       {kCan, &kRulesOfCanada},
                                       {kDeu, &kRulesOfGermany},
                                       {kFrp, &kRulesOfFrenchPostcodes},
                                       {kFrx, &kRulesOfFrance},
                                       {kIrl, &kRulesOfIreland},
                                       {kLpg, &kRulesOfBritishGazetteer},
                                       {kNld, &kRulesOfNetherlands},
                                       {kNzl, &kRulesOfNewZealand},
                                       {kSgf, &kRulesOfSingaporeByBuilding},
                                       {kUsa, &kRulesOfUnitedStates}};
  const auto own = std::ranges::find(kCountries, kind, &Row::first);
  // Both possible results have static storage, so the reference stays valid for the whole run.
  return own != std::end(kCountries) ? *own->second : kNoRules;
}

}  // namespace matching
