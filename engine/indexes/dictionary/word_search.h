// Finds the words of a trie that differ from a text by a few characters inserted, left out or
// replaced.
#pragma once

#include <string_view>
#include <vector>

#include "engine/indexes/dictionary/pace.h"
#include "engine/indexes/dictionary/trie.h"

namespace dictionary {

// With more, any short word would be any other.
inline constexpr unsigned kMostDifferences = 8;

struct WordPattern {
  std::string_view text;  // "?" is any character, and "*" at the end any rest
  unsigned differences = 0;
  // Also finds the words that fit up to their separator, whatever qualifiers they have.
  bool with_reserve = false;
};

struct FoundWord {
  uint32_t data;
  uint16_t differences;  // or BKSTermMatch::kReserve
  uint16_t length;

  friend auto operator<=>(const FoundWord&, const FoundWord&) = default;
};

// Adds the words in their own order.
[[nodiscard]] KXStatus FindWords(const Trie& trie, const WordPattern& pattern, Pace& pace,
                                 std::vector<FoundWord>* found);

}  // namespace dictionary
