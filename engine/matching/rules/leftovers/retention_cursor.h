// Walks over the stretches of the input that a match's map leaves out. In "123 Main St Rear Apt 9"
// at 123 Main St these are two blanks and "Rear Apt 9". The map may grow on the way.
#pragma once

#include <optional>

#include "engine/matching/core/types/instance.h"
#include "engine/matching/rules/leftovers/templates.h"

struct SLGRetentionCursor : matching::LeftoverText {
  size_t token = 0;
  bool started = false;

  // The entries of the map on either side, as it was when the text was found.
  std::optional<size_t> left, right;
  bool left_adjacent = false, right_adjacent = false;  // no other stretch lies between
  bool glued = false;                                  // no blank parts it from its neighbour
};

// Moves to the next stretch; false at the end. The text is without the punctuation at its ends. The
// map must be sorted.
bool SLGTextNextUnmappedText(const SLGInstance& instance, const SLGMatch& match,
                             SLGRetentionCursor& cursor);
