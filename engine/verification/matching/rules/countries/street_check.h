// Whether a North American street was typed rightly, part by part: direction, name, type and
// direction. Scoring forgives much; this forgives only the other ways to write the same thing, such
// as "North Main Street" or "N. Main St." for N Main St.
#pragma once

#include <string_view>

#include "engine/verification/matching/core/types/match_map.h"

struct DDFVelmoraSettings;
struct LL2Data;
struct SLGInstance;

// Whether a word is one of the directions that a North American street may have.
bool SLGIsDirection(const DDFVelmoraSettings& settings, std::string_view word);

// True for a record without a street. The words come from Abbreviations and Translations.
bool SLGCountryStreetCheck(const SLGInstance& instance, const LL2Data& record,
                           matching::MapView map);
