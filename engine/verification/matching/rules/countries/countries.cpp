#include "engine/verification/matching/rules/countries/countries.h"

#include "engine/tokeniser/token_flags.h"
#include "engine/verification/matching/core/stages/place_search.h"
#include "engine/verification/matching/rules/partials/partials.h"
#include "engine/verification/matching/rules/results/element_flags.h"
#include "engine/verification/matching/scoring/choice/candidate.h"
#include "engine/verification/matching/scoring/choice/contest.h"

KXStatus matching::CountryRules::NotePlace(SLGInstance& instance, uint32_t position) const {
  return SLGPartialAddPosition(instance, ObjectBit(datafiles::kPlace), position);
}

KXStatus matching::CountryRules::ScoreCandidate(SLGInstance& instance, LL2Data& record,
                                                const Candidate& candidate) const {
  return GenericScoreResult(instance, record, candidate);
}

std::span<const matching::PlaceSearchRow> matching::CountryRules::PlaceSearches() const {
  return {};
}

std::span<const matching::FlagRule> matching::CountryRules::ElementFlagRules() const { return {}; }

bool matching::CountryRules::PrefersUnlessLower(Contest& contest) const {
  if (contest.candidate.figures.score <= contest.best.figures.score) Choose(contest);
  return contest.prefer;
}

const matching::CountryRules& matching::RulesOfCountry(DataSetKind kind) {
  struct NoRules final : CountryRules {};
  static const NoRules kNoRules;
  using enum DataSetKind;

  switch (kind) {
    case kAus:
      return RulesOfAustralia();
    case kAug:
      return RulesOfGeocodedAustralia();
    case kCan:
      return RulesOfCanada();
    case kDeu:
      return RulesOfGermany();
    case kFrp:
      return RulesOfFrenchPostcodes();
    case kFrx:
      return RulesOfFrance();
    case kGbr:
      return RulesOfBritain();
    case kIrl:
      return RulesOfIreland();
    case kLpg:
      return RulesOfBritishGazetteer();
    case kNld:
      return RulesOfNetherlands();
    case kNzl:
      return RulesOfNewZealand();
    case kSgf:
      return RulesOfSingaporeByBuilding();
    case kUsa:
      return RulesOfUnitedStates();
    default:
      return kNoRules;
  }
}
