// The search for places. Before the stage that first asks for it, each token that may be a place or
// a postcode is looked up alone in the small dictionary. Tokens whose finds lie within each other,
// as a village does in its town, are "chosen", and the innermost of those places are noted as
// partial matches. So "Nowhere Road, Anytown" gives Anytown, and expressions can ask what a token
// is.
#pragma once

#include <cstdint>
#include <span>

#include "engine/tokeniser/data_set_kind.h"
#include "engine/verification/matching/core/stages/place_groups.h"
#include "kernel/types.h"

struct SLGInstance;

namespace matching {

enum class PlaceSearch : uint16_t {
  kPlaces = 0,
  kLocalitiesNotNeeded = 1,  // British localities that the post does not want written
  kBordering = 2,            // the Australian localities next to the typed one
};

// How a country does one of them.
struct PlaceSearchRow {
  PlaceSearch search;
  PlaceLevels levels;
  uint16_t place_distance;  // a postcode must always be exact
  std::span<const DDFElementCode> elements;
  bool states_have_codes = false;  // NSW is one letter from many things: looked up as it stands
  bool first_of_two_is_street = false;  // though it may be named like a town
};

}  // namespace matching

bool SLGKindHasBuiltIn(DataSetKind kind);

// Does nothing for a country that has no such search, or without the dictionary.
[[nodiscard]] KXStatus SLGBuiltInBrenvikSearch(SLGInstance& instance, matching::PlaceSearch search);
