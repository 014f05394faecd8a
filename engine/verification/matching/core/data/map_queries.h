// What a map says about the input and the record that it joins.
#pragma once

#include <optional>
#include <string>

#include "engine/datafiles/records/element_data.h"
#include "engine/verification/matching/core/types/match_map.h"

struct SLGInstance;

namespace matching {

struct MappedText {
  std::string text;
  size_t first_entry = 0;  // of the element in the map
  uint16_t token = 0;      // SLGToken::index of its last entry's token
};

struct DeepestItem {
  uint32_t position = 0;
  // Only for the United States without certification: the map holds a premise of that level.
  bool has_sub_premise = false, has_premise = false;
};

}  // namespace matching

// What was typed for the element, each piece with the letters that cling to it; none when it is not
// mapped.
std::optional<matching::MappedText> SLGMapGetInputText(std::span<const SLGToken> tokens,
                                                       matching::MapView map,
                                                       const DDFElementCode& element);

namespace matching {

// The same into a text that keeps its memory, with something between what several entries have
// matched. The result is the element's first entry, or null.
const SLGMapEntry* CopyMappedText(std::span<const SLGToken> tokens, MapView map,
                                  const DDFElementCode& element, std::string& typed,
                                  std::string_view between = "");

}  // namespace matching

// The input between the element and the entry before it; empty for the first entry of the map.
std::string SLGMapTextBefore(std::span<const SLGToken> tokens, matching::MapView map,
                             const DDFElementCode& element);

// The deepest level of the record that some input was mapped to.
matching::DeepestItem SLGMapDeepestItem(const SLGInstance& instance, const LL2Data& data,
                                        matching::MapView map);

// How far apart the sub-items of the elements in SubItemDistanceCount were typed, in characters. A
// gap that is longer than the sub-item behind it counts that much less.
uint16_t SLGMeasureSplitElementGaps(const SLGInstance& instance, matching::MapView map);
