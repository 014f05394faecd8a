// Walks over the gaps that a match's map leaves in the input, one after the other. At 123 Main St,
// "123 Main St Rear Apt 9" has one with a text: "Rear Apt 9". The map may grow on the way.
#pragma once

#include <optional>

#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/rules/leftovers/templates.h"

struct SLGRetentionCursor : matching::LeftoverText {
  matching::Gap gap;
  size_t token = 0, next = 0;  // where in the input the search for the next gap begins

  // The entries of the map on either side, as it was when the text was found.
  std::optional<size_t> left, right;
  bool left_adjacent = false, right_adjacent = false;  // no other gap lies between
  bool glued = false;                                  // no blank parts it from its neighbour
};

// Moves to the next gap that holds a letter or a digit; false at the end. The text is without the
// punctuation at its ends. The map must be sorted.
bool SLGTextNextUnmappedText(const SLGInstance& instance, const SLGMatch& match,
                             SLGRetentionCursor& cursor);
