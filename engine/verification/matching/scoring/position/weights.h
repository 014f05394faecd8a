// ScoreWeighting shares the 100 points of an element among its sub-items. With "S11:100(70,30)" a
// typed "High Road" earns 70 at High Street: all of the name's share and none of the type's. The
// sum of the shares then grades the element as a whole.
#pragma once

#include "engine/verification/matching/core/types/instance.h"

// The points that a match which is used earns; its share is noted in `scratch.weights`.
int SLGPafEntryWeight(SLGInstance& instance, const SLGWordMatch& cell);

// Sets the summary state of each weighted element. One that stays below its close threshold, as a
// street of which only the type matched, leaves the map.
void SLGPafTotalClassScores(const SLGInstance& instance, LL2Data& record, SLGMatch& match,
                            SLGElementStateTable& states);

// DuplicateResolutionByContext: of the tokens that match one element, the one in the best company
// keeps it, and the cells of the others are rejected.
void SLGPafApplyElementPairs(SLGInstance& instance);
