// What the rules StreetFail, StreetExact and StreetTypeCheck make of the step that was scored last.
#pragma once

#include "engine/verification/matching/core/types/instance.h"

namespace matching {
class SiblingStreets;
}

// Sets the step's `street_fail`. Unless that holds, the step and the levels above it are noted as
// positions for partial matches. `siblings` may be null.
[[nodiscard]] KXStatus SLGStreetFailTest(SLGInstance& instance, matching::Step& step,
                                         LL2Data& record, const SLGElementStateTable& states,
                                         matching::SiblingStreets* siblings);

// For a step that has passed: tries StreetExact when it is the best so far. Until some street is
// exact, a certified search notes the text of StreetTypeCheck for each step, with the step's
// number, so that High Street and High Road can be seen to be twins when only "High" was typed.
void SLGStreetExactStore(SLGInstance& instance, size_t step_number, LL2Data& record,
                         const SLGElementStateTable& states, bool best_so_far);
