// What becomes of a candidate that fits the input exactly as well as the best match.
//
// In batch mode nobody can be asked, so the match keeps only what both have in common: two firms at
// "42 High Street" leave the house without a firm. An operator is shown both, unless they differ
// only below what was typed; then the match goes back to the house, from which the operator steps
// down.
#pragma once

#include "engine/verification/matching/core/types/instance.h"

// The candidate's map is not empty. It may get the record and join `search.alternatives`.
void SLGResultHandleEquivalentBest(SLGInstance& instance, SLGMatch& candidate,
                                   const LL2Data& record, SLGMatch& best);
void SLGResultAddMultipleMatch(SLGInstance& instance, const SLGMatch& match);

namespace matching {

// The above, for a candidate that takes the best's confidence; both get their partial levels.
void AddEquivalent(SLGInstance& instance, SLGMatch& candidate, const LL2Data& record,
                   SLGMatch& best);

}  // namespace matching
