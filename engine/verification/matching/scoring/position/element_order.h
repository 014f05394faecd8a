// Whether the elements were typed in the order that the data set gives for typed addresses.
#pragma once

#include "engine/datafiles/records/element_data.h"
#include "engine/verification/matching/core/types/flag_masks.h"
#include "engine/verification/matching/core/types/match_map.h"

namespace matching {

struct OutOfOrder {
  uint16_t charged = 0;    // entries that count as mismatches
  uint16_t overrides = 0;  // entries that an element word excuses
};

}  // namespace matching

// Counts the entries of a sorted map that should have been typed before an earlier one, and sets
// kOutOfOrder for them. The postcode may stand anywhere, and places in any order among themselves,
// also in front of all: "Anytown, 12 High Street". Behind all the flat may stand.
matching::OutOfOrder SLGMapCountOutOfOrder(const SLGInstance& instance, matching::MapView map,
                                           uint32_t& match_flags,
                                           matching::MaskKind kind = matching::MaskKind::kAddress);

// True when the entry is out of order: its neighbour in that direction (1 or -1) is not the element
// that the record has next to it. A house number must be followed by its street, not by the town.
bool SLGCheckElementOrder(const SLGInstance& instance, const LL2Data& record, matching::MapView map,
                          size_t index, int direction);

// Whether an element word lets this entry follow the one before it: "Rose House, Flat 2".
bool SLGIsListedElementWord(const SLGInstance& instance, matching::MapView map, size_t index);
