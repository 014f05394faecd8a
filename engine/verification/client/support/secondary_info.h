// The Australian words for flats and levels ("Unit", "U", "Level", "Basement"), as the client reads
// them from the settings and sends them to the engine.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace support {

enum class SecondaryType : uint8_t { kFlat = 0, kLevel = 1 };
enum class NumberStyle : uint8_t { kNeeded = 0, kNever = 1, kOptional = 2 };

// The entries have the form in which they travel.
struct SecondaryInfoLists {
  static constexpr size_t kNumberWidth = 3, kLetters = 2;

  // One for each meaning: F or L, then N, O or S for its number, then its name. "FNUnit"
  std::vector<std::string> full;
  // One for each spelling: the place of its meaning in `full`, then the word. "7  U"
  std::vector<std::string> complete;

  // Looking up needs `complete` in the order of SLHCompareSecondaryWords.
  void Sort();
  // Empty for an entry that is not there.
  std::string_view Name(size_t entry) const;
};

struct SecondaryWord {
  size_t end = 0;      // in the text that was looked up
  uint16_t entry = 0;  // in the full list
  SecondaryType type = SecondaryType::kFlat;
  NumberStyle style = NumberStyle::kNeeded;
};

}  // namespace support

// Orders entries of the complete list by their first word, without regard to case.
int SLHCompareSecondaryWords(std::string_view a, std::string_view b);

// The longest spelling that the text begins with and whose first word is the text's first word.
std::optional<support::SecondaryWord> SLHLookupSecondaryInfo(
    const support::SecondaryInfoLists& lists, std::string_view text);
