// What the files of this folder ask of single words and digits. Nobody else includes it.
#pragma once

#include <algorithm>
#include <functional>
#include <span>
#include <string_view>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace house_numbers {

using Hyphen = Habits::Hyphen;
using kernel::CharAt;
using kernel::IsAnyLetter;
using kernel::IsDigit;
using kernel::WithoutZeros;
using settings::WordKind;

inline bool IsSame(std::string_view word, std::string_view upper) {
  return std::ranges::equal(word, upper, {}, kernel::FoldUpper);
}
inline bool IsOneOf(std::string_view word, std::span<const std::string_view> list) {
  return std::ranges::any_of(list, [&](std::string_view each) { return IsSame(word, each); });
}
inline bool IsLetter(std::string_view word) { return word.size() == 1 && IsAnyLetter(word[0]); }
// Where the number of "Flat34" or the letter of "FlatB" begins; the size of any other word.
inline size_t GluedNumberAt(std::string_view word) {
  const size_t last = word.size() - 1;
  const bool has_letter = word.size() > 2 && IsAnyLetter(word[last]) &&
                          IsAnyLetter(word[last - 1]) &&
                          kernel::ToUpper(word[last]) == word[last] &&
                          kernel::ToUpper(word[last - 1]) != word[last - 1];
  return kernel::SkipWhile(word.substr(0, has_letter ? last : word.size()), 0,
                           std::not_fn(IsDigit));
}
inline size_t DigitsAt(std::string_view text) { return kernel::SkipWhile(text, 0, IsDigit); }
inline bool IsGreater(std::string_view digits, std::string_view than) {
  digits = WithoutZeros(digits.substr(0, DigitsAt(digits)));
  than = WithoutZeros(than.substr(0, DigitsAt(than)));
  return digits.size() != than.size() ? digits.size() > than.size() : digits > than;
}

}  // namespace house_numbers
