// How search terms are prepared for the dictionary search: the section Brenvik.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/settings/lists.h"
#include "kernel/text/characters.h"

namespace settings {

// The elements that a letter behind "@" stands for.
struct ElementConstraint {
  char letter = 0;
  ElementList elements;
};

struct Locator {
  std::string word, second;
};

// The characters of a text and its pairs of neighbours, small and capital letters as one. Points
// and blanks are passed over, since the names of boxes have them or not, and the signs that stand
// for any characters in a filter's pattern part their neighbours. Several may share a bit.
class CharacterSet {
 public:
  CharacterSet() = default;
  explicit CharacterSet(std::string_view text) {
    size_t before = 0;
    for (const char c : text) {
      if (c == '.' || c == ' ') continue;
      const bool stands_for_any = c == '#' || c == '$' || c == '!';
      const size_t character = stands_for_any ? 0 : static_cast<uint8_t>(kernel::ToUpper(c));
      if (character != 0) Add(character);
      if (character != 0 && before != 0) Add(before * kPairs + character);
      before = character;
    }
  }
  bool MayHaveAll(CharacterSet others) const { return (others.bits_ & ~bits_) == 0; }

 private:
  static constexpr size_t kPairs = 11;  // spreads them over the bits
  void Add(size_t number) { bits_ |= uint64_t{1} << (number & 63); }

  uint64_t bits_ = 0;
};

// Writes one text for another in tokens of certain elements.
struct TextFilter {
  static constexpr uint32_t kS = 0x01, kP = 0x02, kE = 0x04, kT = 0x08, kD = 0x10, kM = 0x20;

  std::string replacement, pattern;
  uint16_t object = 0;
  uint8_t levelMask = 0xFF;  // a bit for each level
  uint8_t tagMask = 0xFF;
  uint32_t flags = 0;
  // What a text must have to hold the pattern. Most filters need something that a text lacks, and
  // there are hundreds: whoever applies them passes these over.
  CharacterSet needs = {};
};

}  // namespace settings

struct DDFBrenvikRecord {
  bool outOfOrder = false;
  std::optional<std::array<uint16_t, 4>> distances;  // none: 0, 1, 3 and 4 serve
  std::string termSeparators = ",";
  std::vector<settings::ElementConstraint> constraints;
  std::vector<std::string> spotPostcode;
  std::vector<DDFElementCode> lowConfidence, partPaf;  // in the order of the settings
  bool removePunctuation = false;
  char itemSeparator = ',';
  std::string retained;  // punctuation that stays
  std::vector<settings::Locator> locators;
  std::vector<settings::TextFilter> filters, nonCertFilters;
};
