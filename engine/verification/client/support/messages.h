// The error codes of the search client and the matching engine, and their texts.
#pragma once

#include "kernel/types.h"

namespace support {

inline constexpr KXStatus kSupplementNotLoaded = -12105;
inline constexpr KXStatus kKernelNotStarted = -12104;
inline constexpr KXStatus kInvalidAdditionalSet = -8714;
inline constexpr KXStatus kDictionaryNotOpened = -8713;  // has no text
inline constexpr KXStatus kTooManyMatches = -8712;
inline constexpr KXStatus kSearchTimedOut = -8711;
inline constexpr KXStatus kInvalidSuppression = -8709;
inline constexpr KXStatus kInvalidEquivalence = -8708;
inline constexpr KXStatus kInvalidScript = -8707;  // has no text
inline constexpr KXStatus kEquivalenceRepeated = -8705;
inline constexpr KXStatus kNoServerInstance = -8704;
inline constexpr KXStatus kInvalidCleaningAction = -8624;
inline constexpr KXStatus kIncompatibleData = -8619;

}  // namespace support

// Makes the build mark and the texts known to the kernel; only the first call counts.
void SLHRegisterModule();

// Null for a code of another module. The language is a dialling code.
const char* SLHGetMessageText(KXStatus code, uint16_t language);
