// The candidates of the exact and the bordering stages. They are not ranked: one that no rule
// refuses is legitimate, and a stage accepts it only if it is the only one. But a unit that has
// matched perfectly goes before its building and before units of another type.
#pragma once

#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/choice/candidate.h"

// A candidate that is not accepted is no error.
[[nodiscard]] KXStatus SLGCountryAUSAcceptCandidate(SLGInstance& instance, LL2Data& record,
                                                    const matching::Candidate& candidate);

namespace matching::australia {

// Gives the match its record and its element flags, and makes it the only best match.
void StoreAsBest(SLGInstance& instance, SLGMatch& match, const LL2Data& record, uint32_t position);

}  // namespace matching::australia
