// Leads a scan of a large stretch to the subtrees that can hold what is typed. A word reaches from
// each node that holds it down to the leaves; what counts is where all words reach, in whatever
// order they stand on the way down. Each word in turn leaps to the next node that it reaches, until
// they agree.
#pragma once

#include <functional>

#include "engine/datafiles/scans/search_text.h"
#include "engine/datafiles/tree/tree_walk.h"

namespace datafiles {

// The words of a text that are still to be found, one bit for each.
struct WantedWords {
  const SearchText& text;
  uint32_t bits;
};

// `found` are the words that the index sees at or above the top of the stretch. No node above it in
// the same part, and below the start, has all of them.
using NarrowedWalk = std::function<KXStatus(const Stretch& stretch, uint32_t found)>;

// Calls walk, in ascending order, for stretches that together hold every node of this one at which
// all the words have been met on the way down. They may hold others too.
[[nodiscard]] KXStatus Narrow(const JoinedTree& tree, const Stretch& stretch,
                              const Anchors& anchors, const WantedWords& wanted,
                              ProgressCount& progress, const NarrowedWalk& walk);

}  // namespace datafiles
