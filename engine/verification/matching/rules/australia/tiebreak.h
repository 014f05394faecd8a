// A certified search corrects one thing in an address, and only when it is clear which. Say that
// "Beech Road, Sampleton 2998" was typed, Sampleton has a Beach Road, and another locality of that
// postcode a Beech Road. Either the name or the locality is wrong, and so there is no match at all.
#pragma once

#include "engine/verification/matching/scoring/position/rule_evaluation.h"
#include "kernel/types.h"

// Notes in which respect a step of a certified tolerant stage differs from the input.
void SLGCountryAUSTiebreak(SLGInstance& instance, const SLGScriptContext& step);

// Stepping lists a street by its first letters, so it may have missed the typed locality's own
// street for a slip in those. This looks for one.
[[nodiscard]] KXStatus SLGTypedownTiebreakCheck(SLGInstance& instance);
