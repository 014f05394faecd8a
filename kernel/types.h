// The few types that every module of the suite uses. Nothing else belongs here.
#pragma once

#include <cstddef>
#include <cstdint>

// Result of everything that can fail: 0 for success, a negative code for an error. A few functions
// return positive values; their comments say what these mean.
using KXStatus = int32_t;

// An open file; -1 is none.
using KXFileHandle = int;

inline constexpr KXStatus kOutOfMemory = -1001;
