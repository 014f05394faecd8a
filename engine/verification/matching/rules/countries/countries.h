// The countries that have rules of their own. The engine reaches them through RulesOfCountry.
#pragma once

#include "engine/verification/matching/core/types/hooks.h"

namespace matching {

const CountryRules& RulesOfAustralia();
const CountryRules& RulesOfBritain();
const CountryRules& RulesOfBritishGazetteer();
const CountryRules& RulesOfCanada();
const CountryRules& RulesOfFrance();
const CountryRules& RulesOfFrenchPostcodes();
const CountryRules& RulesOfGeocodedAustralia();
const CountryRules& RulesOfGermany();
const CountryRules& RulesOfIreland();
const CountryRules& RulesOfNetherlands();
const CountryRules& RulesOfNewZealand();
const CountryRules& RulesOfSingaporeByBuilding();
const CountryRules& RulesOfUnitedStates();

}  // namespace matching
