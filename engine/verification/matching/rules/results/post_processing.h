// What is done to the matches of a search once they are chosen.
#pragma once

#include "kernel/types.h"

struct SLGInstance;

[[nodiscard]] KXStatus SLGPostProcessByCountry(SLGInstance& instance);
// Only for interactive verification, and after the above.
[[nodiscard]] KXStatus SLGPostProcessResults(SLGInstance& instance);
