// When the stages have found no address, the best of the noted premises, streets or places becomes
// a partial match.
#pragma once

#include <cstdint>

#include "kernel/types.h"

struct SLGInstance;

// `levels` is an object mask: the premise, the street, the place.
[[nodiscard]] KXStatus SLGConsiderPartials(SLGInstance& instance, uint32_t levels);
