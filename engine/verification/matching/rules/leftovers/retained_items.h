// What a French match keeps of the input that it has not taken, and whether the post may rely on
// it.
#pragma once

#include "engine/verification/matching/core/types/instance.h"

// For a match that has just been stored; the states are those of its scoring. Sets its retained
// items and, with Certification, the results of the three rules of reliability. These may ask with
// the test K which of its elements were typed as something else.
void SLGTextEvaluateReliability(SLGInstance& instance, SLGMatch& match,
                                const SLGElementStateTable& states);
