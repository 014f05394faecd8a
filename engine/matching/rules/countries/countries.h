// The countries that have rules of their own. The engine reaches them through RulesOfCountry.
#pragma once

#include "engine/matching/core/types/hooks.h"

namespace matching {

const CountryRules& RulesOfAustralia();
const CountryRules& RulesOfCanada();
const CountryRules& RulesOfFrance();
const CountryRules& RulesOfIreland();
const CountryRules& RulesOfNewZealand();
const CountryRules& RulesOfUnitedStates();

}  // namespace matching
