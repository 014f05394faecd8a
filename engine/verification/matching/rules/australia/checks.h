// What the Australian search asks of every position once it is scored: that a bordering locality
// and postcode belong together, and how well the house and its unit have matched.
#pragma once

#include "engine/verification/matching/core/types/instance.h"

// It may change the match's map and score, and the states.
void SLGCountryAUSCheckScoredPosition(SLGInstance& instance, LL2Data& record, SLGMatch& match,
                                      SLGElementStateTable& states);
