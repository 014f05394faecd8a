// The scores from which an element counts as a close and as an exact match.
#pragma once

#include "engine/settings/records/matching_record.h"

struct SLGInstance;

// Chooses one of the data set's threshold sets, from 0; one that it lacks is its last.
void SLGSelectStageWeights(SLGInstance& instance, uint16_t set);

// The entry for exactly that code, in which kAnyElement equals only itself; without one, the
// default of the object.
uint16_t SLGLookupWeight(const settings::ScoreThresholds::Table& table, const DDFElementCode& code);

namespace matching {

// Of the element as a whole, in the current set.
uint16_t CloseThreshold(const SLGInstance& instance, const DDFElementCode& element);
uint16_t ExactThreshold(const SLGInstance& instance, const DDFElementCode& element);

}  // namespace matching

inline bool SLGScoreReachesThreshold(const SLGInstance& instance, const DDFElementCode& element,
                                     int score, bool close) {
  return score >= (close ? matching::CloseThreshold(instance, element)
                         : matching::ExactThreshold(instance, element));
}
