/*
 * Copies, splits, matches and reads texts byte by byte, keeping no state between calls: a caller
 * goes on from the pointer it gets back. The bounded writers end in CopyText, which cuts, sets the
 * NUL and returns its address, so that calls can be chained. The readers of numbers rest on
 * KXStrToLong, which reports through `end` how far it came.
 */
#include "kernel/text/text.h"

#include <algorithm>
#include <array>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <numeric>

#include "kernel/text/characters.h"

using kernel::OrEmpty;

namespace {

const char* SkipSpace(const char* text) {
  while (kernel::IsSpace(*text)) ++text;
  return text;
}

}  // namespace

char* KXStrCopy(char* out, const char* source, size_t size) {
  if (size == 0) return out;
  source = OrEmpty(source);
  // strnlen looks at no more than `size` bytes, so a long source is not walked to its end just to
  // be cut.
  return kernel::CopyText(out, {source, strnlen(source, size)}, size);
}

char* KXStrCat(char* out, const char* source, size_t size) {
  size_t used = strnlen(out, size);
  if (used == size) return out + used;  // no room, not even for a NUL
  return KXStrCopy(out + used, source, size - used);
}

const char* KXStrToken(char* out, const char* source, size_t size, char delimiter) {
  source = OrEmpty(source);
  if (delimiter != ' ') {
    const char* end = std::strchr(source, delimiter);
    // A NUL as delimiter makes strchr find the closing NUL, behind which nothing may be read. This
    // look at *end has to come before the copy: when a text is split in place, the NUL of the
    // token lands on the delimiter.
    const char* rest = end != nullptr && *end != 0 ? end + 1 : nullptr;
    kernel::CopyText(out, end != nullptr ? std::string_view(source, end) : source, size);
    return rest;
  }
  const char* start = SkipSpace(source);
  const char* end = start;
  while (*end != 0 && !kernel::IsSpace(*end)) ++end;
  const char* rest = SkipSpace(end);
  kernel::CopyText(out, {start, end}, size);
  return *rest != 0 ? rest : nullptr;
}

bool KXStrMatch(const char* pattern, const char* text) {
  pattern = OrEmpty(pattern);
  text = OrEmpty(text);
  // Where to go on after a mismatch: the last star takes one character more.
  const char* after_star = nullptr;
  const char* retry = nullptr;
  while (*text != 0) {
    if (*pattern == '*') {
      after_star = ++pattern;
      retry = text;
    } else if (*pattern == '?' || (kernel::ToUpper(*pattern) == kernel::ToUpper(*text))) {
      ++pattern;
      ++text;
    } else if (after_star != nullptr) {
      // Going back to the last star is enough, as an earlier one could gain nothing by taking
      // more. "*ab" on "aab" matches the first a, fails on the second, and starts again there with
      // "ab". This keeps the work within the product of both lengths.
      pattern = after_star;
      text = ++retry;
    } else {
      return false;
    }
  }
  while (*pattern == '*') ++pattern;
  // The text is used up, so only stars may be left: "a?" on "a" still has its ? and fails.
  return *pattern == 0;
}

bool KXHasWildcards(const char* name) { return std::strpbrk(OrEmpty(name), "*?") != nullptr; }

namespace {

// Value of a digit in any base up to 16; 16 for all else.
uint32_t DigitValue(char c) {
  if (kernel::IsDigit(c)) return static_cast<uint32_t>(c - '0');
  char upper = kernel::ToUpper(c);
  return upper >= 'A' && upper <= 'F' ? static_cast<uint32_t>(upper - 'A' + 10) : 16;
}

}  // namespace

int32_t KXStrToLong(const char* text, const char** end) {
  text = OrEmpty(text);
  // Set before anything is skipped, so that a text without a number gives back its very start,
  // blanks and sign included.
  if (end != nullptr) *end = text;
  const char* place = SkipSpace(text);
  bool negative = *place == '-';
  if (*place == '-' || *place == '+') ++place;

  uint32_t value = 0;
  // The test of place[1] for NUL comes first, since place[2] could lie beyond the text.
  if ((*place == '\'' || *place == '"') && place[1] != 0 && place[2] == *place) {
    value = static_cast<uint8_t>(place[1]);
    place += 3;
  } else {
    // A digit must follow the x: "0xg" is read as the number 0 and ends at the x.
    bool hexadecimal = place[0] == '0' && (place[1] | 0x20) == 'x' && DigitValue(place[2]) < 16;
    uint32_t base = hexadecimal ? 16 : 10;
    if (hexadecimal) place += 2;
    if (DigitValue(*place) >= base) return 0;
    for (; DigitValue(*place) < base; ++place) value = value * base + DigitValue(*place);
  }
  if (end != nullptr) *end = place;
  // Negated while unsigned, where wrapping is defined: "-2147483648" works though its positive
  // value does not fit an int32_t.
  return static_cast<int32_t>(negative ? 0 - value : value);
}

int32_t KXStrToLongSep(const char* text, const char** end) {
  const char* place = nullptr;
  int32_t value = KXStrToLong(text, &place);
  place = SkipSpace(place);
  // One separator at most is passed, even where no number was read: ",8" gives 0 and goes on at
  // "8", while "5,,6" goes on at ",6".
  if (*place == ',' || *place == '/' || *place == ':') place = SkipSpace(place + 1);
  if (end != nullptr) *end = place;
  return value;
}

namespace kernel {

std::string_view Trim(std::string_view text) {
  while (!text.empty() && IsSpace(text.front())) text.remove_prefix(1);
  while (!text.empty() && IsSpace(text.back())) text.remove_suffix(1);
  return text;
}

char* CopyText(char* out, std::string_view source, size_t size) {
  if (size == 0) return out;
  size_t length = std::min(source.size(), size - 1);
  if (length > 0) std::memmove(out, source.data(), length);  // an empty view may have no address
  out[length] = 0;
  return out + length;
}

std::string Upper(std::string_view text) {
  std::string out(text);
  for (char& c : out) c = ToUpper(c);
  return out;
}

std::string Lower(std::string_view text) {
  std::string out(text);
  for (char& c : out) c = ToLower(c);
  return out;
}

bool IsTrue(std::string_view text) {
  text = Trim(text);
  // One character decides, except for O, which "On" and "Off" share.
  return !text.empty() && (text.front() == '1' || ToUpper(text.front()) == 'T' ||
                           ToUpper(text.front()) == 'Y' || StartsWithNoCase(text, "On"));
}

// The copy supplies the closing NUL that a view may lack.
int32_t ToLong(std::string_view text) { return KXStrToLong(std::string(text).c_str()); }

std::string Join(const std::vector<std::string>& parts, std::string_view between) {
  std::string text;
  for (const std::string& part : parts) {
    // The first part is known by its address, not its value, so equal parts are joined properly.
    if (&part != parts.data()) text += between;
    text += part;
  }
  return text;
}

std::vector<std::string_view> Split(std::string_view text, char delimiter) {
  std::vector<std::string_view> parts;
  if (text.empty()) return parts;
  while (true) {
    size_t end = text.find(delimiter);
    // At npos this takes all that is left, so "a," gives "a" and an empty part.
    parts.push_back(Trim(text.substr(0, end)));
    if (end == std::string_view::npos) return parts;
    text.remove_prefix(end + 1);
  }
}

size_t EditDistance(std::string_view a, std::string_view b) {
  constexpr size_t kLimit = 128;
  a = a.substr(0, kLimit);
  b = b.substr(0, kLimit);
  // What both begin or end with parts them no further.
  const auto differ = std::ranges::mismatch(a, b);
  a.remove_prefix(static_cast<size_t>(differ.in1 - a.begin()));
  b.remove_prefix(static_cast<size_t>(differ.in2 - b.begin()));
  while (!a.empty() && !b.empty() && a.back() == b.back()) {
    a.remove_suffix(1);
    b.remove_suffix(1);
  }
  // Distances of the beginning of a, so far, from every beginning of b.
  std::array<uint8_t, kLimit + 1> row;
  std::iota(row.begin(), row.begin() + b.size() + 1, uint8_t{0});
  for (size_t i = 0; i < a.size(); ++i) {
    // The first column grows by one for each letter of a that is deleted. Its old value is the
    // diagonal neighbour, which the single row would otherwise lose. For "CAT" and "CUT" only A
    // and U remain: the row 0 1 becomes 1 1, and the distance is 1.
    uint8_t above_left = row[0]++;
    for (size_t j = 0; j < b.size(); ++j) {
      uint8_t above = row[j + 1];
      int replaced = above_left + (a[i] != b[j] ? 1 : 0);
      row[j + 1] = static_cast<uint8_t>(std::min({replaced, above + 1, row[j] + 1}));
      above_left = above;
    }
  }
  return row[b.size()];
}

std::string Format(const char* format, ...) {
  va_list arguments, again;
  va_start(arguments, format);
  va_copy(again, arguments);
  // The first pass only measures and uses up its argument list, hence the copy for the second. A
  // negative length, which means failure, leaves the text empty.
  int length = std::vsnprintf(nullptr, 0, format, arguments);
  va_end(arguments);
  std::string text(length > 0 ? static_cast<size_t>(length) : 0, '\0');
  std::vsnprintf(text.data(), text.size() + 1, format, again);
  va_end(again);
  return text;
}

}  // namespace kernel
