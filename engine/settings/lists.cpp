/*
 * Finds a word by binary search, so the list must be sorted by the order of CompareNoCase; an
 * empty one holds nothing.
 */
#include "engine/settings/lists.h"

#include <algorithm>

#include "kernel/text/text.h"

namespace settings {

bool HasWord(const Words& words, std::string_view word) {
  auto place = std::ranges::lower_bound(words, word, [](std::string_view a, std::string_view b) {
    return kernel::CompareNoCase(a, b) < 0;
  });
  return place != words.end() && kernel::EqualNoCase(*place, word);
}

}  // namespace settings
