// How many of the items that may go on over several lines stand on the next one. They are shared
// out by their number, so that the lines of an address look alike; whether they also fit is for the
// line builder to see.
#pragma once

#include <vector>

#include "engine/format/values/item_values.h"

namespace format {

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
