// Finds the words of a trie that differ from a text by a few characters inserted, left out or
// replaced.
#pragma once

#include <span>
#include <string>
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

// Adds the words in their own order. *visited becomes the number of nodes that it took.
[[nodiscard]] KXStatus FindWords(const Trie& trie, const WordPattern& pattern, Pace& pace,
                                 std::vector<FoundWord>* found, size_t* visited = nullptr);

// Remembers the words of the last patterns that took long to find, as those with differences do.
// The stages of one verification ask for the same few texts again and again, and the addresses of a
// file for the same towns.
class RecentWords {
 public:
  // `words` is valid until the next call.
  [[nodiscard]] KXStatus Find(const Trie& trie, const WordPattern& pattern, Pace& pace,
                              std::span<const FoundWord>* words);

 private:
  static constexpr size_t kSlots = 256, kMostWords = 500;
  static constexpr size_t kQuicklyFound = 50;  // nodes; to look these up again is as quick

  struct Slot {
    const uint8_t* trie = nullptr;  // its first byte
    std::string text;
    unsigned differences = 0;
    bool with_reserve = false;
    std::vector<FoundWord> words;
  };

  std::vector<Slot> slots_;  // by the hash of what was asked
  std::vector<FoundWord> found_;
};

}  // namespace dictionary
