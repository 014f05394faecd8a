// Whether a North American street was typed rightly, part by part: direction, name, type and
// direction. Scoring forgives much; this forgives only the other ways to write the same thing, such
// as "North Main Street" or "N. Main St." for N Main St.
#pragma once

#include "engine/matching/core/types/match_map.h"

struct LL2Data;
struct SLGInstance;

// True for a record without a street. The words come from Abbreviations and Translations.
bool SLGCountryStreetCheck(const SLGInstance& instance, const LL2Data& record,
                           matching::MapView map);
