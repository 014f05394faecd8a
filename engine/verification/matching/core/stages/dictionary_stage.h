// The stage BKS asks the dictionary where enough of the tokens meet, and makes steps of those
// positions. The terms begin without errors and are allowed more, up to the stage's EditDistance,
// until there is a hit; with the option "ca" the hits do not end that.
#pragma once

#include <cstdint>

#include "kernel/types.h"

struct SLGInstance;

namespace matching {

// No token could be a place or a postcode, so no later stage is worth running. It is no error.
inline constexpr KXStatus kNoPlaceToken = -2;
bool HasPlaceToken(const SLGInstance& instance);

// The two halves of the stage, for a country that makes its own terms: the search with the
// instance's term parts, and the look below the steps that it has left pending.
[[nodiscard]] KXStatus SearchWithTermParts(SLGInstance& instance, uint16_t missing_terms);
[[nodiscard]] KXStatus LookBelowAllHits(SLGInstance& instance);

}  // namespace matching

[[nodiscard]] KXStatus SLGBrenvikSearch(SLGInstance& instance);
