// Sets of object types, and the bounds of what the engine scores.
#pragma once

#include <cstddef>
#include <cstdint>

#include "engine/datafiles/records/element_data.h"
#include "engine/verification/client/protocol/message_codes.h"

namespace matching {

// Elements beyond these levels, tags and sub-items are not scored.
inline constexpr uint16_t kScoredLevels = 5;
inline constexpr uint16_t kScoredTags = 17;
inline constexpr uint16_t kScoredItems = 5;

// Longer texts of tokens and terms are cut, so an offset into one fits a byte.
using protocol::kLongestTokenText;

// In place of an object type: none in particular.
inline constexpr uint16_t kAnyObject = kAnyElement;
inline constexpr uint32_t kAllObjects = 0xFFFFFFFF;

}  // namespace matching
