/*
 * Reads numbers, with or without letters, from the start of a text, and tidies blanks and
 * separators. The parsers build on SLHParseLeadingNumber and report how far they came, leaving it
 * to the caller to check what stands behind.
 */
#include "engine/verification/client/support/numbers.h"

#include <algorithm>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

using support::CharAt;
using support::SkipWhile;

namespace {

// Takes digits while the value can take another, and leaves `at` behind them.
uint32_t ReadDigits(std::string_view text, size_t& at) {
  // One more digit after this limit gives at most 2147483649, which fits 32 bits unsigned but not
  // signed. "9999999999" stops at 999999999, as that is above the limit already.
  constexpr uint32_t kLastToExtend = 214748364;
  uint32_t value = 0;
  for (; at < text.size() && value <= kLastToExtend && kernel::IsDigit(text[at]); ++at) {
    value = value * 10 + static_cast<uint32_t>(text[at] - '0');
  }
  return value;
}

}  // namespace

std::optional<support::Number> SLHParseLeadingNumber(std::string_view text) {
  // The end covers the whole run of digits, even where ReadDigits stops early and the value lacks
  // the last ones.
  const size_t end = SkipWhile(text, 0, kernel::IsDigit);
  if (end == 0) return std::nullopt;
  size_t at = 0;
  return support::Number{.end = end, .value = ReadDigits(text, at)};
}

std::optional<support::Number> SLHParseNumberSuffix(std::string_view text) {
  auto number = SLHParseLeadingNumber(text);
  // "12AB" gives value 12, letter A, end 4 and not single; a bare "12" gives nothing.
  if (!number || !kernel::IsAnyLetter(CharAt(text, number->end))) return std::nullopt;
  const size_t first = number->end;
  number->letter = text[first];
  number->end = SkipWhile(text, first, kernel::IsAnyLetter);
  number->single = number->end == first + 1;
  return number;
}

std::optional<support::Number> SLHParseLetterNumber(std::string_view text) {
  const size_t letters = SkipWhile(text, 0, kernel::IsAnyLetter);
  const auto number = SLHParseLeadingNumber(text.substr(letters));
  if (letters == 0 || !number) return std::nullopt;
  // The number was parsed behind the letters, so its end is moved by their count: "A12" ends at 3.
  return support::Number{letters + number->end, number->value, text[0], letters == 1};
}

std::optional<support::Number> SLHParseOrdinal(std::string_view text) {
  auto number = SLHParseLeadingNumber(text);
  if (!number) return std::nullopt;
  // An ending need not suit its number, and "12Street" matches too, with end 4.
  for (std::string_view ending : {"ST", "ND", "RD", "TH"}) {
    if (kernel::StartsWithNoCase(text.substr(number->end), ending)) {
      number->end += ending.size();
      return number;
    }
  }
  return std::nullopt;
}

void SLHSqueezeSpaces(std::string& text) {
  SLHCollapseSpaces(text);
  size_t kept = 0;
  for (size_t at = 0; at < text.size(); ++at) {
    const bool between_digits =
        kept > 0 && kernel::IsDigit(text[kept - 1]) && kernel::IsDigit(CharAt(text, at + 1));
    // Writes in place: `kept` never passes `at`, so the character ahead is still unchanged when it
    // is read.
    if (text[at] != ' ' || between_digits) text[kept++] = text[at];
  }
  text.resize(kept);
}

bool SLHAllDigits(std::string_view text) { return std::ranges::all_of(text, kernel::IsDigit); }

bool SLHFilterSeparators(std::string* collected, std::string& text, std::string_view exclusions) {
  constexpr std::string_view kSeparators = "%&()+'-./:;@\\^_|~#";
  std::string kept;
  for (char c : text) {
    // With "/" excluded, "A-B/C-D" becomes "--" and adds one "-" to `collected`.
    if (kSeparators.find(c) == kSeparators.npos || exclusions.find(c) != exclusions.npos) continue;
    kept += c;
    if (collected != nullptr && collected->find(c) == std::string::npos) *collected += c;
  }
  if (kept.empty()) return false;
  text = std::move(kept);
  return true;
}
