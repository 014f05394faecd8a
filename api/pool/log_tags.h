// The tags under which the library writes to the component log.
#pragma once

#include <cstdint>

namespace api {

inline constexpr uint32_t kDataTag = 9502;
inline constexpr uint32_t kConnectionTag = 9503;
inline constexpr uint32_t kResourceTag = 9504;
inline constexpr uint32_t kServerTag = 9505;
inline constexpr uint32_t kSearchTag = 9507;
inline constexpr uint32_t kMemoryTag = 9509;

// Levels of a component.
inline constexpr uint32_t kLogEvents = 1, kLogDumps = 2, kLogMemory = 3;

}  // namespace api
