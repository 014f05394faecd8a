/*
 * Finds numbers by looking backwards from a given end: over at most one letter, then over the
 * digits. The other functions build on NumberEndingAt, so "12A" counts as a number for them too.
 */
#include "engine/tokeniser/house_numbers.h"

#include "kernel/text/scanning.h"

namespace tokeniser {

using kernel::CharAt;

std::optional<size_t> NumberEndingAt(std::string_view text, size_t end) {
  if (kernel::IsAnyLetter(CharAt(text, end - 1))) --end;
  const size_t start = kernel::SkipBackWhile(text, end, kernel::IsDigit);
  return start < end ? std::optional(start) : std::nullopt;
}

bool EndsWithNumber(std::string_view text) {
  const auto start = NumberEndingAt(text, text.size());
  return start && kernel::StartsWord(text, *start);
}

std::optional<size_t> NumberBeforeNumber(std::string_view text, size_t blank) {
  const bool digit_follows =
      kernel::IsSpace(text[blank]) && kernel::IsDigit(CharAt(text, blank + 1));
  return digit_follows ? NumberEndingAt(text, blank) : std::nullopt;
}

std::optional<size_t> SplitBetweenNumbers(std::string_view text, size_t blank) {
  const auto start = NumberBeforeNumber(text, blank);
  if (!start || !kernel::IsSpace(CharAt(text, *start - 1))) return std::nullopt;

  const char before = CharAt(text, *start - 2);
  // In "Gade 12 3" the 12 follows a word, so the split is at the blank behind it. Between 3 and 4
  // of "Gade 12 3 4" a digit comes before, so it moves back one blank.
  if (kernel::IsAnyLetter(before)) return blank;
  return kernel::IsDigit(before) ? std::optional(*start - 1) : std::nullopt;
}

void CloseUpSeparators(std::string& text, std::string_view separators) {
  for (size_t at = 0; at < text.size(); ++at) {
    if (!kernel::IsAmong(text[at], separators)) continue;

    const bool ends_word = kernel::IsAnyLetter(CharAt(text, at - 1)) && !NumberEndingAt(text, at);
    if (!ends_word && kernel::IsSpace(CharAt(text, at + 1)) &&
        kernel::IsDigit(CharAt(text, at + 2))) {
      text.erase(at + 1, 1);
    }
    // Stepping back keeps `at` on the separator, which has moved one place to the left.
    if (kernel::IsSpace(CharAt(text, at - 1)) && NumberEndingAt(text, at - 1)) text.erase(--at, 1);
  }
}

}  // namespace tokeniser
