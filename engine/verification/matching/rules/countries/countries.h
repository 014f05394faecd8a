// The countries that have rules of their own. The engine reaches them through RulesOfCountry.
#pragma once

#include "engine/verification/matching/core/types/hooks.h"

namespace matching {

extern const CountryRules kRulesOfAustralia, kRulesOfBritain, kRulesOfBritishGazetteer,
    kRulesOfCanada, kRulesOfFrance, kRulesOfFrenchPostcodes, kRulesOfGeocodedAustralia,
    kRulesOfGermany, kRulesOfIreland, kRulesOfNetherlands, kRulesOfNewZealand,
    kRulesOfSingaporeByBuilding, kRulesOfUnitedStates;

// An answer of MayPrefer: asks Choose itself, unless the score speaks for the candidate anyhow.
bool PrefersUnlessLower(Contest& contest, void (*choose)(Contest&));

}  // namespace matching
