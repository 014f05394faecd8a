/*
 * Supplies the base class's own answers for places and candidates, and picks the rules object that
 * goes with a kind of data set. A caller asks RulesOfCountry once it knows the kind and then works
 * through the reference it gets.
 */
#include "engine/matching/rules/countries/countries.h"

#include "engine/matching/rules/partials/partial_positions.h"
#include "engine/matching/scoring/choice/candidate.h"
#include "engine/tokeniser/token_flags.h"

KXStatus matching::CountryRules::NotePlace(SLGInstance& instance, uint32_t position) const {
  return SLGPartialAddPosition(instance, ObjectBit(datafiles::kPlace), position);
}

KXStatus matching::CountryRules::ScoreCandidate(SLGInstance& instance, LL2Data& record,
                                                const Candidate& candidate) const {
  return GenericScoreResult(instance, record, candidate);
}

const matching::CountryRules& matching::RulesOfCountry(DataSetKind kind) {
  // The empty subclass adds nothing, so a kind without a case below gets the base class's
  // behaviour. Callers receive a real object either way and need no test for a missing one.
  struct NoRules final : CountryRules {};
  static const NoRules kNoRules;

  switch (kind) {
    case DataSetKind::kAus:
      return RulesOfAustralia();
    case DataSetKind::kCan:
      return RulesOfCanada();
    case DataSetKind::kFrx:
      return RulesOfFrance();
    case DataSetKind::kIrl:
      return RulesOfIreland();
    case DataSetKind::kNzl:
      return RulesOfNewZealand();
    case DataSetKind::kUsa:
      return RulesOfUnitedStates();
    default:
      return kNoRules;
  }
}
