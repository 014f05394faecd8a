// House numbers within a token, as the rules of several countries look at them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace tokeniser {

// The start of the number, with at most one letter behind its digits, that ends at `end`.
std::optional<size_t> NumberEndingAt(std::string_view text, size_t end);

// Whether the last word of the text is such a number.
bool EndsWithNumber(std::string_view text);

// The start of the first of two numbers that have this blank between them.
std::optional<size_t> NumberBeforeNumber(std::string_view text, size_t blank);
// Where a text is to be split that has two numbers around this blank, and words before them:
// "Gade 12 | 3" behind the first number, but "Gade 12 | 3 4" before it.
std::optional<size_t> SplitBetweenNumbers(std::string_view text, size_t blank);

// Takes the blanks out of "12 - 14" and "12A / 3", in a text whose blanks stand singly.
void CloseUpSeparators(std::string& text, std::string_view separators);

}  // namespace tokeniser
