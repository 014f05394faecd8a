// The few types that every module of the suite uses. Nothing else belongs here.
#pragma once

#include <cstddef>
#include <cstdint>

// Result of everything that can fail: 0 for success, a negative code for an error. A few functions
// return positive values; their comments say what these mean.
using KXStatus = int32_t;

// Passes a status on: leaves the function with it unless it is 0.
#define RETURN_IF_ERROR(...)                                                           \
  do {                                                                                 \
    if (const KXStatus passed_on_ = (__VA_ARGS__); passed_on_ != 0) return passed_on_; \
  } while (false)

// An open file; -1 is none.
using KXFileHandle = int;

inline constexpr KXStatus kOutOfMemory = -1001;
