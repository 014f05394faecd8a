// Translates what the search framework and its engines say into the numbers of zelcore.h.
#pragma once

#include <cstdint>

#include "kernel/types.h"

namespace api {

// Many codes only say how a search went: they become 0 and add their KX_STATE_ flags. Errors become
// the library's own code where it has one.
KXStatus MapStatus(KXStatus code, uint32_t* state_flags);
// Whether only the engine is missing, or something that it alone needs.
bool LacksEngine(KXStatus status);

// The KX_RESULT_ flags for the flags of a pick-list entry.
uint32_t ResultFlags(uint32_t entry_flags);
// The KX_LINE_ flags for those of a formatted line.
uint32_t LineFlags(uint32_t formatted_flags);
// The KX_STATE_ flags for the hints of a result count.
uint32_t HintFlags(uint32_t hints, bool first_can_be_stepped_into);
// A KX_VERIFY_ value.
int32_t VerifyLevel(uint32_t hints);

}  // namespace api
