#include "engine/verification/matching/rules/countries/countries.h"

#include "engine/tokeniser/token_flags.h"
#include "engine/verification/matching/core/stages/place_search.h"
#include "engine/verification/matching/rules/partials/partials.h"
#include "engine/verification/matching/rules/results/element_flags.h"
#include "engine/verification/matching/scoring/choice/candidate.h"
#include "engine/verification/matching/scoring/choice/contest.h"

namespace matching {

std::span<const PlaceSearchRow> NoPlaceSearches() { return {}; }
std::span<const FlagRule> NoFlagRules() { return {}; }
KXStatus NoteAsPartial(SLGInstance& instance, uint32_t position) {
  return SLGPartialAddPosition(instance, ObjectBit(datafiles::kPlace), position);
}

bool PrefersUnlessLower(Contest& contest, void (*choose)(Contest&)) {
  if (contest.candidate.figures.score <= contest.best.figures.score) choose(contest);
  return contest.prefer;
}

const CountryRules& RulesOfCountry(DataSetKind kind) {
  static constexpr CountryRules kNoRules;
  using enum DataSetKind;
  switch (kind) {
    case kAus:
      return kRulesOfAustralia;
    case kAug:
      return kRulesOfGeocodedAustralia;
    case kCan:
      return kRulesOfCanada;
    case kDeu:
      return kRulesOfGermany;
    case kFrp:
      return kRulesOfFrenchPostcodes;
    case kFrx:
      return kRulesOfFrance;
    case kGbr:
      return kRulesOfBritain;
    case kIrl:
      return kRulesOfIreland;
    case kLpg:
      return kRulesOfBritishGazetteer;
    case kNld:
      return kRulesOfNetherlands;
    case kNzl:
      return kRulesOfNewZealand;
    case kSgf:
      return kRulesOfSingaporeByBuilding;
    case kUsa:
      return kRulesOfUnitedStates;
    default:
      return kNoRules;
  }
}

}  // namespace matching
