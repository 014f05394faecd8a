// The door of the single-line engine, number 1: people type what they know of an address, best with
// commas between its parts, and get the addresses that fit best, in spite of typing errors.
#pragma once

#include "engine/framework/base/engine_client.h"

[[nodiscard]] KXStatus BKCDispatch(UFEngineInformation& request);
[[nodiscard]] KXStatus BKCDispatch(UFEngineCreate& request);

namespace single_line {

// Flags of a search, besides those of the framework.
inline constexpr uint32_t kFiltersAreCodes = 0x04;  // "high st@S11"
inline constexpr uint32_t kServerCollects = 0x08;
inline constexpr uint32_t kExactSearch = 0x2000000;

}  // namespace single_line
