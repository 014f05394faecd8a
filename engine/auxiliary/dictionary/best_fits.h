// Of all that one position leads to, the records that account for the most of what is left of a
// line: for the 12 of "12 high st" the house below the street.
#pragma once

#include "engine/auxiliary/dictionary/leftovers.h"

namespace single_line {

struct Candidate {
  uint32_t position = 0;
  Fit fit = {};
  bool has_extra_item = false;
  LL2Data data = {};
};

// Leaves in *best the record at the position, or those below it that account for more. All of them
// cover as many words.
[[nodiscard]] KXStatus FindBestFits(const Task& task, Leftovers& leftovers, uint32_t position,
                                    const LL2Data& record, std::vector<Candidate>* best);

}  // namespace single_line
