#include "engine/settings/references.h"

#include <algorithm>

namespace settings {

// Takes away, again and again, the entries that name none of those left.
size_t FindCircle(const std::vector<std::vector<size_t>>& references) {
  std::vector<std::vector<size_t>> named_by(references.size());
  std::vector<size_t> names_left(references.size());
  std::vector<size_t> free;
  for (size_t entry = 0; entry < references.size(); ++entry) {
    for (size_t named : references[entry]) named_by[named].push_back(entry);
    names_left[entry] = references[entry].size();
    if (names_left[entry] == 0) free.push_back(entry);
  }
  while (!free.empty()) {
    const size_t entry = free.back();
    free.pop_back();
    for (size_t other : named_by[entry]) {
      if (--names_left[other] == 0) free.push_back(other);
    }
  }
  auto left = std::ranges::find_if(names_left, [](size_t n) { return n > 0; });
  return static_cast<size_t>(left - names_left.begin());
}

}  // namespace settings
