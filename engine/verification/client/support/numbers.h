// Numbers, words and blanks in typed text. Accented letters count as letters.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "kernel/text/scanning.h"

namespace support {

using kernel::CharAt, kernel::IsAlnum, kernel::SkipBackWhile, kernel::SkipWhile;

// What stands at the start of a text.
struct Number {
  size_t end = 0;       // the first character behind it
  uint32_t value = 0;   // of its digits
  char letter = 0;      // the first of its letters
  bool single = false;  // it has exactly one letter
};

}  // namespace support

// None of these asks what follows: "12", "12A", "A12", "12th".
std::optional<support::Number> SLHParseLeadingNumber(std::string_view text);
std::optional<support::Number> SLHParseNumberSuffix(std::string_view text);
std::optional<support::Number> SLHParseLetterNumber(std::string_view text);
std::optional<support::Number> SLHParseOrdinal(std::string_view text);

// The kernel's own, by the names that whole addresses have for them.
inline constexpr auto SLHSkipSpaces = kernel::SkipBlanks, SLHSkipToSpace = kernel::WordEnd;
inline constexpr auto SLHCollapseSpaces = kernel::CollapseBlanks;
inline constexpr auto SLHHasDigit = kernel::HasDigit;
inline size_t SLHSkipAlnum(std::string_view text, size_t at) {
  return support::SkipWhile(text, at, support::IsAlnum);
}

// Only single blanks between two digits stay: "12 34  B" becomes "12 34B".
void SLHSqueezeSpaces(std::string& text);

bool SLHAllDigits(std::string_view text);  // true for an empty text

// Reduces the text to its punctuation that may separate, without that in `exclusions`, and adds
// what is new of it to `collected`. A text without any stays as it is and gives false.
bool SLHFilterSeparators(std::string* collected, std::string& text, std::string_view exclusions);
