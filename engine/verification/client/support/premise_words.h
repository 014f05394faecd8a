// Reads the premise part of an Australian address in two passes. "Unit 3A Level 2 14" is first cut
// into words of known types: a secondary word, a number with a letter, a secondary word and two
// numbers. Then words that belong together become items: the flat 3A, the level 2, the number 14.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "engine/verification/client/support/secondary_info.h"

namespace support {

inline constexpr uint32_t kNoNumber = 0xFFFF;
inline constexpr uint8_t kNoMarker = 255;
inline constexpr size_t kMostPremiseWords = 48;

struct PremiseWord {
  enum class Type : uint8_t {
    kNumber,
    kNumberWithLetter,
    kLetter,
    kOrdinal,
    kSecondary,
    kLot,
    kOther,
    kMarker,  // stands for a separator; only callers add it
  };

  Type type = Type::kOther;
  size_t start = 0, end = 0;  // in the text
  uint32_t number = kNoNumber;
  char letter = 0;  // a secondary word of one letter has it too: it may be only that
  uint8_t marker = kNoMarker;
  SecondaryWord secondary = {};

  bool MayBeLetter() const {
    return type == Type::kLetter || (type == Type::kSecondary && letter != 0);
  }
};
using PremiseWords = std::vector<PremiseWord>;

struct SecondaryItem {
  enum class Kind : uint8_t { kFlat, kLevel, kNumber, kOther };

  Kind kind = Kind::kOther;
  size_t list = 0;            // of words, which it comes from
  size_t start = 0, end = 0;  // behind a marker it starts at 0
  uint16_t entry = 0;         // of a flat or level, in the full list
  uint32_t number = kNoNumber;
  char letter = 0;
  uint8_t marker = kNoMarker;
};

// The characters that end a word besides blanks. Numbers end at all three sets, words at the last.
struct PremiseSeparators {
  std::string_view range, flat, element;
};

}  // namespace support

// Appends the words of the text from `start` on.
void SLHParsePremiseText(const support::SecondaryInfoLists& lists,
                         const support::PremiseSeparators& separators, support::PremiseWords& words,
                         std::string_view text, size_t start = 0);
// A list of kMostPremiseWords takes no more.
void SLHAddPremiseWord(support::PremiseWords& words, const support::PremiseWord& word);

// Appends the items of one list. With `combine`, a word whose number is optional takes one too.
void SLHBuildSecondaryItems(bool combine, std::vector<support::SecondaryItem>& items, size_t list,
                            std::span<const support::PremiseWord> words);
std::vector<support::SecondaryItem> SLHBuildAllSecondaryItems(
    std::span<const support::PremiseWords> lists);
