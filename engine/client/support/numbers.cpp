#include "engine/client/support/numbers.h"

#include <algorithm>

#include "kernel/text/text.h"

using support::CharAt;
using support::SkipWhile;

namespace {

// Digits are taken while the value is no more than this.
constexpr uint32_t kLastDecimalToExtend = 214748364;
constexpr uint32_t kLastHexadecimalToExtend = 0x0FFFFFFF;

int HexadecimalDigit(char c) {
  const size_t digit = std::string_view("0123456789ABCDEF").find(kernel::ToUpper(c));
  return digit == std::string_view::npos ? -1 : static_cast<int>(digit);
}

// Leaves `at` behind the digits that were taken.
uint32_t ReadDigits(std::string_view text, size_t& at, int base) {
  const uint32_t last = base == 10 ? kLastDecimalToExtend : kLastHexadecimalToExtend;
  uint32_t value = 0;
  for (; at < text.size() && value <= last; ++at) {
    const int digit = HexadecimalDigit(text[at]);
    if (digit < 0 || digit >= base) break;
    value = value * static_cast<uint32_t>(base) + static_cast<uint32_t>(digit);
  }
  return value;
}

}  // namespace

int32_t SLHParseNumber(std::string_view text, size_t* end) {
  size_t at = SLHSkipSpaces(text);
  uint32_t value = 0;
  bool found = true;
  if (CharAt(text, at) == '\'' && at + 1 < text.size()) {
    value = static_cast<uint8_t>(text[at + 1]);
    at += 2;
  } else {
    const bool negative = CharAt(text, at) == '-';
    if (negative || CharAt(text, at) == '+') ++at;
    const bool hexadecimal = kernel::StartsWithNoCase(text.substr(at), "0x");
    if (hexadecimal) at += 2;
    const size_t first = at;
    value = ReadDigits(text, at, hexadecimal ? 16 : 10);
    found = at > first;
    if (negative) value = 0 - value;
  }
  if (end != nullptr) *end = found ? SLHSkipSpaces(text, at) : 0;
  return static_cast<int32_t>(value);
}

std::optional<support::Number> SLHParseLeadingNumber(std::string_view text) {
  const size_t end = SkipWhile(text, 0, kernel::IsDigit);
  if (end == 0) return std::nullopt;
  size_t at = 0;
  return support::Number{.end = end, .value = ReadDigits(text, at, 10)};
}

std::optional<support::Number> SLHParseNumberSuffix(std::string_view text) {
  auto number = SLHParseLeadingNumber(text);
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
  return support::Number{letters + number->end, number->value, text[0], letters == 1};
}

std::optional<support::Number> SLHParseOrdinal(std::string_view text) {
  auto number = SLHParseLeadingNumber(text);
  if (!number) return std::nullopt;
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
    if (text[at] != ' ' || between_digits) text[kept++] = text[at];
  }
  text.resize(kept);
}

size_t SLHWordLength(std::string_view text, size_t position) {
  if (!support::IsAlnum(CharAt(text, position))) return 0;
  return SLHSkipAlnum(text, position) - support::SkipBackWhile(text, position, support::IsAlnum);
}

bool SLHHasDigit(std::string_view text) { return std::ranges::any_of(text, kernel::IsDigit); }

bool SLHAllDigits(std::string_view text) { return std::ranges::all_of(text, kernel::IsDigit); }

bool SLHFilterSeparators(std::string* collected, std::string& text, std::string_view exclusions) {
  constexpr std::string_view kSeparators = "%&()+'-./:;@\\^_|~#";
  std::string kept;
  for (char c : text) {
    if (kSeparators.find(c) == kSeparators.npos || exclusions.find(c) != exclusions.npos) continue;
    kept += c;
    if (collected != nullptr && collected->find(c) == std::string::npos) *collected += c;
  }
  if (kept.empty()) return false;
  text = std::move(kept);
  return true;
}
