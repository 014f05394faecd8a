#include "engine/matching/rules/countries/countries.h"

const matching::CountryRules& matching::RulesOfCountry(DataSetKind kind) {
  struct NoRules final : CountryRules {};
  static const NoRules kNoRules;

  switch (kind) {
    case DataSetKind::kCan:
      return RulesOfCanada();
    case DataSetKind::kIrl:
      return RulesOfIreland();
    case DataSetKind::kUsa:
      return RulesOfUnitedStates();
    default:
      return kNoRules;
  }
}
