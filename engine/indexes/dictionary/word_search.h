// Finds the words of a trie that differ from a text by a few characters inserted, left out or
// replaced.
#pragma once

#include <array>
#include <bitset>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/indexes/dictionary/pace.h"
#include "engine/indexes/dictionary/trie.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"

namespace dictionary {

// With more, any short word would be any other.
inline constexpr unsigned kMostDifferences = 8;

struct WordPattern {
  std::string_view text;  // "?" is any character, and "*" any number of them
  unsigned differences = 0;
  // Also finds the words that fit up to their separator, whatever qualifiers they have.
  bool with_reserve = false;
  unsigned name_differences = kMostDifferences;  // that such a word may have, of those above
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

// With how many of the text's first letters words begin.
[[nodiscard]] KXStatus CountKnownLetters(const Trie& trie, std::string_view text, Pace& pace,
                                         size_t* letters);

// Two letters that have changed places are one slip, though a walk counts two: "Barndon" may be
// Brandon as well as Farndon. Calls look_up(text) with each two of the first letters put right, as
// far as words begin with the letters before. Numbers are right in any order.
template <typename LookUp>
[[nodiscard]] KXStatus ForEachSwap(const Trie& trie, std::string text, size_t length, Pace& pace,
                                   LookUp look_up) {
  size_t known = 0;
  RETURN_IF_ERROR(CountKnownLetters(trie, std::string_view(text).substr(0, length), pace, &known));
  for (size_t at = 1; at < length && at <= known + 1; ++at) {
    char &first = text[at - 1], &second = text[at];
    if (first == second || kernel::IsDigit(first) || kernel::IsDigit(second)) continue;
    std::swap(first, second);
    RETURN_IF_ERROR(look_up(text));
    std::swap(first, second);
  }
  return 0;
}

inline constexpr size_t kMachineWord = 64;  // bits, which suffice for all but the longest patterns

// What a walk through a trie knows at a node: see word_search.cpp.
template <size_t kBits>
struct WalkState {
  std::array<std::bitset<kBits>, kMostDifferences + 1> reached;
  unsigned letters = 0;
  bool is_reserve = false;
};

// Remembers the words of the last patterns that took long to find, as those with differences do.
// The stages of one verification ask for the same few texts again and again, and the addresses of a
// file for the same towns. A search is charged for them as if it had found them itself: what it may
// do must not depend on those before it.
class RecentWords {
 public:
  // `words` is valid until the next call.
  [[nodiscard]] KXStatus Find(const Trie& trie, const WordPattern& pattern, Pace& pace,
                              std::span<const FoundWord>* words);
  // After a search: a dear one leaves more than its connection may keep while it is silent.
  void LetGo();

 private:
  static constexpr size_t kSlots = 512, kMostWords = 512;
  // That is a megabyte: less would be asked of the system for each "s*".
  static constexpr size_t kMostKept = 1 << 17;
  static constexpr size_t kQuicklyFound = 50;  // steps; to look these up again is as quick

  struct Slot {
    const uint8_t* trie = nullptr;  // its first byte
    std::string text;
    unsigned differences = 0;
    bool with_reserve = false;
    unsigned name_differences = 0;
    std::vector<FoundWord> words;
    size_t steps = 0;   // that it took to find them
    uint64_t work = 0;  // which has paid for them
  };

  // The nodes at which the first letters of a pattern may be complete. The readings of one term
  // often begin alike, as "andrews|road*" and "andrewsroad", and walk the same way to there.
  struct Start {
    const uint8_t* trie = nullptr;
    std::string letters;
    unsigned differences = 0;
    std::vector<std::pair<size_t, WalkState<kMachineWord>>> nodes;
    size_t steps = 0;  // on the way to them
  };

  // Fills found_.
  [[nodiscard]] KXStatus Walk(const Trie& trie, const WordPattern& pattern, Pace& pace);

  std::vector<Slot> slots_;  // by the hash of what was asked
  std::vector<FoundWord> found_;
  Start start_;  // of the last pattern that had one
};

}  // namespace dictionary
