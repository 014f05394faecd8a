// Notes the positions that may serve as partial matches, should the search find no address.
#pragma once

#include <cstdint>

#include "kernel/types.h"

struct SLGInstance;

// Adds the position to the premises, the streets or the places, by the deepest of the objects that
// the bits name. An organisation is never a partial match and, unless forced, nor is a position
// that is an address itself.
[[nodiscard]] KXStatus SLGPartialAddPosition(SLGInstance& instance, uint32_t objects,
                                             uint32_t position, bool force = false);
