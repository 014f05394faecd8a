// Settles which element keeps the characters that several have matched exactly.
//
// For "Church Lane, Church End" the street's name Church and the locality Church End both match in
// the second token. The locality wins, because its match is the longer. The name is scored again on
// what is left of that token, finds nothing, and goes on to win the first.
#pragma once

#include "engine/verification/matching/scoring/elements/element_work.h"

namespace matching {

// At most so many entries wait for one token.
inline constexpr size_t kMostStackedEntries = 255;

// Lets a cell that has just been scored claim its characters, if it is good enough.
void RecordConflict(const MatrixScoring& scoring, SLGWordMatch& cell);

// Decides all claims that are open. The losers go on the stack, to be scored again.
[[nodiscard]] KXStatus ResolveConflicts(const MatrixScoring& scoring);

// After the last token: a loser that has found no other place takes what it had lost for the time
// being, and two elements that hold equal words in the wrong order change places.
void SLGScoreForcedPairs(const MatrixScoring& scoring);
void SLGScoreRescoreDuplicatePairs(const MatrixScoring& scoring);

}  // namespace matching
