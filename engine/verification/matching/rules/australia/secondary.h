// Secondary information is the flat, unit or shop before the house number. "Flat 5" and "Unit 5"
// are the same thing (the client's IdenticalFlatUnitTypes), so one matches the other perfectly.
// "Shop 5" matches "Unit 5" too, but imperfectly: that costs points, and the result says Shop.
#pragma once

#include <string_view>

#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/position/rule_evaluation.h"

// The entry for the secondary, when it has matched together with the house number; else null.
const SLGMapEntry* SLGCountryAUSFindSecondary(const SLGInstance& instance,
                                              const SLGScriptContext& scored);

// Whether the two are equal, or both among the identical types. The empty type of "2/14" is one of
// them when the list has an empty word.
bool SLGCountryAUSSameSecondaryType(const SLGInstance& instance, std::string_view a,
                                    std::string_view b);

// Whether a flat, a level or a number is left over before the first entry of the sorted map.
bool SLGCountryAUSInputHasSecondary(const SLGInstance& instance, matching::MapView map);

// Gives the best match's secondary the type that was typed.
void SLGCountryAUSSecondarySwap(SLGInstance& instance);
