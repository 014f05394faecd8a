#include "engine/format/line_share.h"

#include <algorithm>

namespace format {

size_t LineShare::Count(const FMTLayoutSpec& layout, ItemValues& values, size_t first,
                        size_t line) {
  totals_.clear();
  const FMTLayoutItem* previous = nullptr;
  bool alone = true;      // the previous one, in its group
  size_t kept_lines = 0;  // that these items must leave to others
  bool broken = false;    // the rest may not stand on this line
  size_t due = 0;         // items that may stand on no later line
  for (size_t i = first; i < layout.items.size(); ++i) {
    const FMTLayoutItem& item = layout.items[i];
    if (!item.MayStandOn(static_cast<uint16_t>(line))) {
      // The item may share a line with the last group, which then waits for it.
      const bool shares = previous != nullptr && item.first_line <= previous->last_line;
      if (shares && !broken) totals_.pop_back();
      break;
    }
    if (values.Get(i, line).text.empty()) continue;
    if (previous != nullptr && item.last_line > line &&
        DDFIsBreakPair(*layout.variation, previous->element, item.element)) {
      broken = true;
      ++kept_lines;
    }
    if (!broken) {
      const bool joined = previous != nullptr && GoesWith(*previous, alone, item);
      const size_t total = totals_.empty() ? 0 : totals_.back();
      if (joined) {
        totals_.back() = total + 1;
      } else {
        totals_.push_back(total + 1);
      }
      alone = !joined;
      if (item.last_line == line) due = totals_.back();
    }
    previous = &item;
    if (item.repeat > 0 && item.last_line > line) {
      kept_lines += item.repeat > 2 ? item.repeat - 2U : 0;
      break;
    }
  }
  if (totals_.empty()) return 0;

  const std::span<const FMTLayoutLine> range(layout.lines.data() + line,
                                             previous->last_line - line + 1U);
  const auto left =
      static_cast<size_t>(std::ranges::count(range, false, &FMTLayoutLine::is_constant));
  const size_t lines = left > kept_lines ? left - kept_lines : 1;
  const size_t all = totals_.back();
  const size_t target = layout.variation->evenFill ? all / lines : (all + lines - 1) / lines;
  // The first group is taken whole, however large it is.
  const auto beyond = std::upper_bound(totals_.begin() + 1, totals_.end(), target);
  return std::max(due, *(beyond - 1));
}

}  // namespace format
