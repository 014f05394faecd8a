// Scores the keys that the data holds for a candidate, such as meter numbers, against the key
// tokens. They earn no points, but rules can ask whether they have matched.
#pragma once

#include "engine/verification/matching/core/types/instance.h"

// Sets the states of the keys, and the match's key record and key map. Nothing for a record that
// has no key, or is one of suppression data.
[[nodiscard]] KXStatus SLGPrepareKeyFinderResult(SLGInstance& instance, const LL2Data& record,
                                                 uint32_t position, SLGMatch& match,
                                                 SLGElementStateTable& states);
