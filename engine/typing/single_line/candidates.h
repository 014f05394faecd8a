// What lies at and below a position that the dictionary has reported: the house 12 in the street of
// "12 high st". Of all records there those stay that account for the most of the line.
#pragma once

#include <vector>

#include "engine/typing/single_line/leftovers.h"

namespace single_line {

struct Candidate {
  uint32_t position = 0;
  Fit fit = {};
  bool has_extra_item = false;
  LL2Data data = {};
};

// All candidates that it leaves in *best cover as many words.
[[nodiscard]] KXStatus FindBestFits(const Task& task, Leftovers& leftovers, uint32_t position,
                                    const LL2Data& record, std::vector<Candidate>* best);

// Replaces the candidates by what the extra item names below them, where it names anything.
[[nodiscard]] KXStatus BKGMatchExtraItem(const Task& task, std::vector<Candidate>* best);

// Makes a result of the candidate, or where the client wants a flat list of each address there.
[[nodiscard]] KXStatus Deliver(const Task& task, Candidate& candidate, uint16_t score, Rank rank);

}  // namespace single_line
