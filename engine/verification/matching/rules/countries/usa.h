// The rules of the United States, as far as their files call each other. There a house is listed by
// itself or within a run, and a building with flats has a default address of its own, whose +4 code
// serves mail without the number of a flat.
#pragma once

#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/core/types/instance.h"

// --- While positions are scored (usa_checks.cpp).

// Fills in SLGMatch::usa. With CleaningAction D it also notes the record's +4 code.
[[nodiscard]] KXStatus SLGCountryUSACheckScoredPosition(SLGInstance& instance, LL2Data& record,
                                                        SLGMatch& match,
                                                        SLGElementStateTable& states,
                                                        const matching::PositionScoring& scoring);

// Gives a house the +4 code of its only child, or else one that was noted for its street.
[[nodiscard]] KXStatus SLGCountryUSAFillPlusFour(SLGInstance& instance, LL2Data& record,
                                                 uint32_t position);

// Notes a flat that was not typed, when its building was.
void SLGCountryUSAAddHighriseDefault(SLGInstance& instance, std::span<const LL2MatchItem> path);
// Whether the match's record goes through a position that was noted so.
bool SLGTextMatchesRetainedPositions(const SLGInstance& instance, const SLGMatch& match);

// --- On the chosen matches (usa_units.cpp).

// Lets a flat that stands in the input decide between equal matches, or lead below the only one.
[[nodiscard]] KXStatus SLGCountryUSARefineBySubpremise(SLGInstance& instance);
// A match whose only address is a firm or a box becomes that address.
[[nodiscard]] KXStatus SLGCountryUSADescendToChild(SLGInstance& instance);

// --- The choice between two addresses (usa_choice.cpp).

void SLGCompareUSA(matching::Contest& contest);

namespace matching {
bool MaybeBetterInUnitedStates(Contest& contest);
}
