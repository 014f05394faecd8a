// Finds the nodes at which the terms of a search meet, and reports them. Internal to the module.
#pragma once

#include <span>

#include "engine/indexes/dictionary/instance.h"

namespace dictionary {

// A term that has wanted groups.
struct TermSize {
  uint16_t term = 0;
  uint64_t entries = 0;
  bool is_sub_premise = true;  // all its groups are flats and the like
};

struct Meeting {
  std::span<const TermSize> terms;  // the rarest first
  bool with_reserve = false;
  int required = 0;
  int required_expected = 0;
};

// Reports each node of a term that lies within the nodes of enough other terms, the deepest first.
[[nodiscard]] KXStatus BKSIntersect(Search& search, const Meeting& meeting);

}  // namespace dictionary
