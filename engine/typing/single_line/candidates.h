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

// Whether the item is a house of another number than the one set aside from the term, as its own
// texts tell before its address is read: the "bi" of "16 bi" begins the additions of all houses 12
// BIS, too.
bool IsOtherHouse(const LL2Search& data, uint32_t item, const BKSTermMatch& term);

// All candidates that it leaves in *best cover as many words.
[[nodiscard]] KXStatus FindBestFits(const Task& task, Leftovers& leftovers, uint32_t position,
                                    const LL2Data& record, std::vector<Candidate>* best);

// Replaces the candidates by what the extra item names below them, where it names anything.
[[nodiscard]] KXStatus BKGMatchExtraItem(const Task& task, std::vector<Candidate>* best);

}  // namespace single_line
