#include "engine/indexes/house_numbers/ordinals.h"

#include <algorithm>
#include <iterator>
#include <span>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace house_numbers {
namespace {

constexpr std::string_view kOrdinals[] = {
    "First",     "Second",    "Third",       "Fourth",     "Fifth",     "Sixth",      "Seventh",
    "Eighth",    "Ninth",     "Tenth",       "Eleventh",   "Twelfth",   "Thirteenth", "Fourteenth",
    "Fifteenth", "Sixteenth", "Seventeenth", "Eighteenth", "Nineteenth"};
constexpr size_t kTen = 10;
struct Tens {
  std::string_view alone, before_ones;  // "Twentieth", "Twenty-First"
};
constexpr Tens kTens[] = {{"Twentieth", "Twenty"}, {"Thirtieth", "Thirty"},
                          {"Fortieth", "Forty"},   {"Fiftieth", "Fifty"},
                          {"Sixtieth", "Sixty"},   {"Seventieth", "Seventy"},
                          {"Eightieth", "Eighty"}, {"Ninetieth", "Ninety"}};

// The number of a word in a list that begins with `first`, or 0.
size_t NumberIn(std::span<const std::string_view> words, std::string_view word) {
  const auto found = std::ranges::find_if(
      words, [&](std::string_view own) { return kernel::EqualNoCase(own, word); });
  return found != words.end() ? static_cast<size_t>(found - words.begin()) + 1 : 0;
}

struct Ordinal {
  size_t number = 0, length = 0;
};

// At the beginning of the text.
Ordinal ReadWords(std::string_view text) {
  constexpr size_t kOnes = 9;
  const size_t end = kernel::SkipWhile(text, 0, kernel::IsAnyLetter);
  const std::string_view word = text.substr(0, end);
  if (const size_t number = NumberIn(kOrdinals, word); number > 0) return {number, end};
  for (const Tens& tens : kTens) {
    const size_t value = (static_cast<size_t>(&tens - kTens) + 2) * kTen;
    if (kernel::EqualNoCase(word, tens.alone)) return {value, end};
    if (!kernel::EqualNoCase(word, tens.before_ones) || end >= text.size()) continue;
    const std::string_view rest = text.substr(end + 1);
    const size_t rest_end = kernel::SkipWhile(rest, 0, kernel::IsAnyLetter);
    const size_t ones = NumberIn(std::span(kOrdinals).first(kOnes), rest.substr(0, rest_end));
    if (ones > 0) return {value + ones, end + 1 + rest_end};
  }
  return {};
}

std::string InWords(size_t number) {
  if (number == 0 || number >= kTen * kTen) return {};
  if (number <= std::size(kOrdinals)) return std::string(kOrdinals[number - 1]);
  const Tens& tens = kTens[number / kTen - 2];
  const size_t ones = number % kTen;
  return ones == 0 ? std::string(tens.alone)
                   : std::string(tens.before_ones).append("-").append(kOrdinals[ones - 1]);
}

std::string InDigits(size_t number) {
  constexpr std::string_view kEndings[] = {"th", "st", "nd", "rd"};
  const size_t ones = number % kTen;
  const bool is_regular = number / kTen % kTen == 1 || ones >= std::size(kEndings);
  return std::to_string(number).append(kEndings[is_regular ? 0 : ones]);
}

}  // namespace

std::string WithOrdinalEnding(std::string_view text) {
  constexpr size_t kMostDigits = 3;
  for (size_t at = 0; at < text.size(); ++at) {
    if (!kernel::StartsWord(text, at)) continue;
    const size_t end = kernel::SkipWhile(text, at, kernel::IsDigit);
    const bool is_number = end > at && end - at <= kMostDigits && kernel::CharAt(text, end) == ' ';
    if (!is_number) continue;
    const auto number = static_cast<size_t>(kernel::ToLong(text.substr(at, end - at)));
    return std::string(text.substr(0, at)).append(InDigits(number)).append(text.substr(end));
  }
  return {};
}

std::string WithOtherOrdinal(std::string_view text) {
  constexpr size_t kEnding = 2;
  for (size_t at = 0; at < text.size(); ++at) {
    if (!kernel::StartsWord(text, at)) continue;
    const std::string_view rest = text.substr(at);
    std::string other;
    size_t length = 0;
    if (StartsWithOrdinal(rest)) {
      const size_t digits = kernel::SkipWhile(rest, 0, kernel::IsDigit);
      length = digits + kEnding;
      if (digits <= 2) other = InWords(static_cast<size_t>(kernel::ToLong(rest.substr(0, digits))));
    } else if (const Ordinal ordinal = ReadWords(rest); ordinal.number > 0) {
      length = ordinal.length;
      other = InDigits(ordinal.number);
    }
    if (!other.empty()) {
      return std::string(text.substr(0, at)).append(other).append(rest.substr(length));
    }
  }
  return {};
}

std::vector<std::string> WithOrdinalCompleted(std::string_view text) {
  const size_t start = kernel::WordStart(text, text.size());
  const std::string_view begun = text.substr(start);
  std::vector<std::string> completed;
  for (size_t i = 0; i < std::size(kOrdinals) && !begun.empty(); ++i) {
    const bool may_be_meant =
        begun.size() < kOrdinals[i].size() && kernel::StartsWithNoCase(kOrdinals[i], begun);
    if (may_be_meant) completed.push_back(std::string(text.substr(0, start)) + InDigits(i + 1));
  }
  return completed;
}

}  // namespace house_numbers
