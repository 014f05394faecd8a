// Goes through the sorted cells of the match matrix and gives each the characters that it has
// matched, unless its element has been matched already or a better cell has taken some of them.
// What is used becomes an entry of the map, a state, and points in the class of its object.
#pragma once

#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/position/position_score.h"

// Adds to the match's map and figures, but not to its score. The result is the points of the
// objects that have no class.
int SLGScoreAssignWordMatches(SLGInstance& instance, LL2Data& record, SLGMatch& match,
                              SLGElementStateTable& states, matching::PositionScoring& scoring);

namespace matching {

// Where premises can be unknown, typing one says nothing about a record.
inline bool CountsTowardsCoverage(const Options& options, uint16_t object) {
  return object != datafiles::kPremise || !options.premise_can_be_unknown ||
         options.premise_words_count;
}

// Whether an entry is clean and exact; all such but those of another form are the exact mappings.
bool IsExactMapping(const SLGInstance& instance, const SLGMapEntry& entry);

}  // namespace matching
