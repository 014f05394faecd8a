// The error codes of the tokeniser and of country spotting, and their texts.
#pragma once

#include <cstdint>

#include "kernel/types.h"

namespace tokeniser {

inline constexpr KXStatus kKernelNotInitialised = -12002;
inline constexpr KXStatus kNoCountryFile = -12003;
inline constexpr KXStatus kBadCountryFile = -12004;
inline constexpr KXStatus kTooManyInputLines = -12005;
inline constexpr KXStatus kInvalidInputItem = -12006;
inline constexpr KXStatus kInvalidPostcodeFormat = -12007;
inline constexpr KXStatus kSpottingKernelNotStarted = -12201;

// Makes the texts and the tokeniser's build mark known to the kernel; only the first call counts.
void RegisterModule();

// What a line that holds such an object is called, in the current language; empty for none.
const char* ObjectLabel(uint16_t object);

}  // namespace tokeniser
