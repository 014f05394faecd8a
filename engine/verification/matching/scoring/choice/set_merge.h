// After the stages, makes one best match of those that the base data and each additional set have.
#pragma once

#include "kernel/types.h"

struct SLGInstance;

// The best matches of the sets compete with that of the base data. Where a key has found an
// address, the winner also takes in what the other sets hold for it, as its supplements.
[[nodiscard]] KXStatus SLGMergeKeyFinderMatches(SLGInstance& instance);
