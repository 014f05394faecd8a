// From scored steps to candidates: which steps are worth looking below, and which of them name the
// same street and so make a match ambiguous.
#pragma once

#include "engine/verification/matching/core/types/objects.h"
#include "kernel/types.h"

struct SLGInstance;

// Whether StreetFail has spared the step, and it is not far behind the best one.
bool SLGIsCandidateEligible(const SLGInstance& instance, size_t step);

// Looks for addresses below one step, if it is eligible. The lead object is what the stage looked
// up.
[[nodiscard]] KXStatus SLGScoreStreetCandidate(SLGInstance& instance, size_t step,
                                               uint16_t lead_object = matching::kAnyObject);
// The same for all steps from `search.first_pending_step` on, until the search stops.
[[nodiscard]] KXStatus SLGScoreStreetPermutations(SLGInstance& instance,
                                                  uint16_t lead_object = matching::kAnyObject);

// Marks the steps as ambiguous whose texts of StreetTypeCheck agree, and takes those texts off the
// list. With "HIGH<0<ROAD>3" and "HIGH<0<STREET>5", a typed "High" could be either of steps 3
// and 5. Texts whose second field is "1" are compared only with each other.
void SLGReduceStreetPermutations(SLGInstance& instance, bool empty_afterwards);
void SLGResetStreetPermutations(SLGInstance& instance);
