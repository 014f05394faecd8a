#include "tools/lldbuild/list/name_likeness.h"

#include <algorithm>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/spellings.h"

namespace lldbuild {

namespace {

// The letters of words in capitals, without accents and each only once in a row.
std::string SingleLetters(std::span<const std::string_view> words) {
  std::string letters;
  for (const std::string_view word : words) {
    for (const char c : word) {
      const char letter = kernel::FoldUpper(c);
      if (kernel::IsAnyLetter(c) && !letters.ends_with(letter)) letters += letter;
    }
  }
  return letters;
}

bool IsSoft(char letter) { return kernel::IsAmong(letter, "AEIOUYHW"); }

std::vector<std::string_view> WordsOf(std::string_view name) {
  std::vector<std::string_view> words;
  for (size_t at = 0; at < name.size();) {
    const size_t start = kernel::SkipWhile(name, at, [](char c) { return !kernel::IsAlnum(c); });
    at = kernel::SkipWhile(name, start, kernel::IsAlnum);
    if (at > start) words.push_back(name.substr(start, at - start));
  }
  return words;
}

// Whether it has the first letter of the whole word and others of it.
bool IsWordOf(std::string_view word, std::string_view whole) {
  size_t found = 0;
  for (const char c : whole) {
    if (found == word.size()) break;
    if (kernel::ToUpper(word[found]) == kernel::ToUpper(c)) ++found;
    if (found == 0) return false;
  }
  return found == word.size();
}

// "Wex", "Wxc", "Wxcombe" and "W" for Wexcombe, but not the "The" of "The Hill" for Tighes
bool IsShortWord(std::string_view word, std::string_view whole) {
  if (kernel::HasDigit(word)) return kernel::EqualNoCase(word, whole);  // "Dublin 6" and "6W"
  return IsWordOf(word, whole) && (HasNoVowel(word) || kernel::StartsWithNoCase(whole, word) ||
                                   kernel::ToUpper(word.back()) == kernel::ToUpper(whole.back()));
}

}  // namespace

int DifferenceOf(std::string_view name, std::string_view other) {
  constexpr int kSoft = 5, kMissing = 8, kWrong = 10, kSwapped = 4;  // tenths of a letter
  const std::vector<std::string_view> words = WordsOf(name), others = WordsOf(other);
  const size_t fewest = std::min(words.size(), others.size());
  size_t first = 0, last_words = 0;  // that are the same
  while (first < fewest && kernel::EqualFold(words[first], others[first])) ++first;
  while (last_words < fewest - first && kernel::EqualFold(words[words.size() - last_words - 1],
                                                          others[others.size() - last_words - 1])) {
    ++last_words;
  }
  const auto between = [&](const std::vector<std::string_view>& all) {
    return SingleLetters(std::span(all).subspan(first, all.size() - first - last_words));
  };
  const std::string a = between(words), b = between(others);
  const bool is_shuffled =  // "Te Ahora" and "Te Aroha"
      a.size() > 2 && std::ranges::is_permutation(a, b) && a.front() == b.front() &&
      a.back() == b.back();
  if (is_shuffled && a != b) return 10 * kSwapped / static_cast<int>(a.size());
  const auto missing = [](char letter) { return IsSoft(letter) ? kSoft : kMissing; };
  std::vector<int> before_last, last(b.size() + 1), row(b.size() + 1);
  for (size_t j = 0; j < b.size(); ++j) last[j + 1] = last[j] + missing(b[j]);
  for (size_t i = 0; i < a.size(); ++i) {
    row[0] = last[0] + missing(a[i]);
    for (size_t j = 0; j < b.size(); ++j) {
      const int wrong = a[i] == b[j] ? 0 : IsSoft(a[i]) && IsSoft(b[j]) ? kSoft : kWrong;
      row[j + 1] = std::min({last[j] + wrong, last[j + 1] + missing(a[i]), row[j] + missing(b[j])});
      const bool is_swapped = i > 0 && j > 0 && a[i] == b[j - 1] && a[i - 1] == b[j];
      if (is_swapped) row[j + 1] = std::min(row[j + 1], before_last[j - 1] + kSwapped);
    }
    before_last = std::exchange(last, row);
  }
  return 10 * last.back() / static_cast<int>(std::max({a.size(), b.size(), size_t{1}}));
}

bool IsShortFor(std::string_view typed, std::string_view meant) {
  if (typed.size() >= meant.size()) return false;
  const std::vector<std::string_view> words = WordsOf(typed), wholes = WordsOf(meant);
  if (wholes.size() > 1 && std::ranges::equal(words, wholes, IsShortWord)) return true;
  std::string whole(typed);  // "B/mans Bay"
  std::erase_if(whole, [](char c) { return kernel::IsAmong(c, "'/"); });
  const bool has_initials =  // "KW" for "Koenigs Wusterhausen"
      wholes.size() > 1 && std::ranges::equal(whole, wholes, [](char c, std::string_view word) {
        return kernel::FoldUpper(c) == kernel::FoldUpper(word[0]);
      });
  if (has_initials) return true;
  if (wholes.size() > 1) return std::ranges::equal(WordsOf(whole), wholes, IsShortWord);
  const bool has_several =  // "D/L" is short for two words
      words.size() > 1 && std::ranges::all_of(words, [](auto word) { return word.size() == 1; });
  if (has_several) return false;
  const bool is_short =
      HasNoVowel(typed) || typed.ends_with('.') || typed.find_first_of("'/") != typed.npos;
  return is_short && IsPartOf(typed, meant);
}

bool IsPartOf(std::string_view typed, std::string_view whole) {
  const std::vector<std::string_view> words = WordsOf(typed), wholes = WordsOf(whole);
  return IsWordOf(kernel::Join({words.begin(), words.end()}, ""),
                  kernel::Join({wholes.begin(), wholes.end()}, ""));
}

}  // namespace lldbuild
