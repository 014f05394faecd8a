// How two scored addresses stand to each other by their figures alone. Whole matches and partial
// ones are compared in the same way.
#pragma once

#include <cstdint>

#include "engine/verification/matching/core/types/instance.h"

namespace matching {

// A match with its record. A candidate's record joins its match only when that is stored.
struct Contender {
  Contender(const SLGMatch& scored, const LL2Data& data)
      : match(scored), record(data), figures(scored.figures) {}
  explicit Contender(const SLGMatch& stored) : Contender(stored, stored.data) {}

  const SLGMapEntry* Entry(const DDFElementCode& element) const {
    return FindEntry(match.map, element);
  }
  bool Maps(const DDFElementCode& element) const { return Entry(element) != nullptr; }

  const SLGMatch& match;
  const LL2Data& record;
  const Figures& figures;
};

inline bool Adjusts(const SLGInstance& instance, uint32_t option) {
  return (instance.Settings().adjustScore & option) != 0;
}

// Irish addresses have so many optional parts that fewer mismatches must not cost coverage.
bool HasFewerMismatches(const SLGInstance& instance, const Figures& candidate, const Figures& best);
// Less input is left over or, with as much, the candidate fits the input more closely in some way.
bool FitsMoreClosely(const SLGInstance& instance, const Figures& candidate, const Figures& best);
// Nothing in the input tells the two apart.
bool IsEquivalent(const Figures& candidate, const Figures& best);

// The record's levels, one a line.
void TraceRecord(const Trace& trace, const LL2Data& record);

}  // namespace matching

// Between addresses that the input does not tell apart the data sets decide: by the caller's
// precedence (see SLGPrecedenceDistance), else an additional set before the base data. Positive for
// the candidate, negative for the best, 0 when they do not decide.
int SLGBestTieBreak(const matching::Contender& candidate, const matching::Contender& best,
                    int precedence);
// Whether the names that were typed let the candidate take the place of a best of equal score.
bool SLGBestNameScoreWins(const SLGInstance& instance, const matching::Figures& best,
                          const matching::Figures& candidate);
// Writes the figures of both to the trace, under the title of the best's column.
void SLGBestCompareDump(const SLGInstance& instance, const matching::Figures& candidate,
                        const matching::Figures& best, const char* title = "Best");
