// How many of the items that may go on over several lines stand on the next one. They are shared
// out by their number, so that the lines of an address look alike; whether they also fit is for the
// line builder to see.
#pragma once

#include <vector>

#include "engine/format/values/item_values.h"

namespace format {

// Whether an item stays on the line of the one in front of it, which may be `alone` or belong to
// others already. In the order "P11&S11&P21,L21" a house without a flat lets the town go; only a
// number that has lost its street goes with whatever follows.
inline bool GoesWith(const FMTLayoutItem& last, bool alone, const FMTLayoutItem& item) {
  if ((last.flags & settings::kJoinsNext) == 0) return false;
  const bool lone_number = alone && last.element.object == datafiles::kPremise;
  return lone_number || (item.flags & settings::kJoinsPrevious) != 0;
}

class LineShare {
 public:
  // The items from `first` on, of which none stands on the line yet. Items without a value are not
  // counted.
  size_t Count(const FMTLayoutSpec& layout, ItemValues& values, size_t first, size_t line);

 private:
  // Items that belong together stay on one line: these are the numbers of items up to the end of
  // each such group.
  std::vector<size_t> totals_;
};

}  // namespace format
