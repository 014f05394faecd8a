// The error codes of the single-line engine's client, and its texts in each language.
#pragma once

#include "kernel/types.h"

namespace single_line {

inline constexpr KXStatus kKernelNotStarted = -8650;
inline constexpr KXStatus kBadRange = -8652;
inline constexpr KXStatus kNoTerm = -8653;
inline constexpr KXStatus kClientOutOfMemory = -8654;
inline constexpr KXStatus kMatchLimit = -8655;
inline constexpr KXStatus kCancelled = -8660;
inline constexpr KXStatus kTimedOut = -8661;
inline constexpr KXStatus kBadBookSetting = -8662;
inline constexpr KXStatus kBookNotInitialised = -8663;
inline constexpr KXStatus kBookNotFound = -8664;
inline constexpr KXStatus kInvalidSearch = -8670;
inline constexpr KXStatus kInvalidPostcode = -8671;
inline constexpr KXStatus kInvalidArea = -8672;

enum class Text { kPrompt, kExact, kClose, kNormal, kExtensive, kMinimumRange, kMaximumRange };
const char* TextIn(uint16_t language, Text text);

// Makes the module, its error texts and their levels known to the kernel.
void RegisterClient();

}  // namespace single_line
