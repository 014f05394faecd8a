/*
 * Looks texts up in word lists by prefix, suffix, whole text or edit distance, and finds care-of
 * and floor words. All but the whole-text search, which bisects a sorted list, go through a list
 * in its own order and stop at the first word that fits, so that order decides between rivals. The
 * care-of functions share one prefix test, which leaves out words that may begin a street name.
 */
#include "engine/verification/matching/core/text/word_lists.h"

#include <algorithm>
#include <functional>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/verification/matching/core/text/spans.h"
#include "engine/verification/matching/core/types/instance.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

using matching::CareOfWord;
using matching::ListedWord;
using matching::WordEnd;
using matching::WordsView;

namespace {

// Both sides of a fuzzy comparison are cut to this length, which bounds the cost of the edit
// distance; differences beyond it do not count.
constexpr size_t kLongestFuzzyText = 96;

std::string FuzzyForm(std::string_view text) {
  return kernel::Lower(text.substr(0, kLongestFuzzyText));
}

// "c/o Muster" and "bei Muster". But where numbers follow the street, "Bei den Linden 3" is one.
std::optional<ListedWord> LeadingCareOf(const SLGInstance& instance, std::string_view text,
                                        WordEnd end = WordEnd::kBlankOrDigit, size_t longest = 0) {
  const std::optional<ListedWord> word =
      SLGWordListMatchPrefix(instance.tables.shared->careOf.plain, text, end, longest);
  // A word with a sign in it, such as "c/o", stays a care-of word even when the text holds a
  // digit. One of letters alone gives way to a possible street.
  const bool may_begin_street =
      word && instance.options.habits->number_follows_street && kernel::HasDigit(text) &&
      std::ranges::all_of(text.substr(0, word->length), kernel::IsAnyLetter);
  return may_begin_street ? std::nullopt : word;
}

bool IsFloorWord(const SLGInstance& instance, std::string_view word) {
  return house_numbers::NamesFloor(*instance.options.habits, word);
}

}  // namespace

// With "bei" listed ahead of "bei Familie", the text "bei Familie Muster" yields the length 3, not
// 11.
std::optional<ListedWord> SLGWordListMatchPrefix(WordsView words, std::string_view text,
                                                 WordEnd end, size_t longest) {
  if (text.empty()) return std::nullopt;
  for (size_t index = 0; index < words.size(); ++index) {
    const size_t length = words[index].size();
    if (length > text.size() || (longest != 0 && length > longest)) continue;

    // The length is compared first, so the character behind the word is read only where there is
    // one. "beim" does not begin with the word "bei", as an m follows.
    const bool ends_word = length == text.size() || kernel::IsSpace(text[length]) ||
                           (end == WordEnd::kBlankOrDigit && kernel::IsDigit(text[length]));
    if (ends_word && kernel::EqualFold(text.substr(0, length), words[index])) {
      return ListedWord{index, length};
    }
  }
  return std::nullopt;
}

// No word boundary is asked for: "strasse" is found in "Hauptstrasse" at offset 5.
std::optional<size_t> SLGWordListMatchSuffix(WordsView words, std::string_view text) {
  for (const std::string& word : words) {
    if (word.size() > text.size()) continue;
    const size_t offset = text.size() - word.size();
    if (kernel::EqualNoCase(text.substr(offset), word)) return offset;
  }
  return std::nullopt;
}

std::optional<size_t> SLGWordListFind(WordsView sorted, std::string_view text) {
  // This relies on the list being sorted by the same comparison; in another order, words that are
  // present can be missed.
  const auto found = std::ranges::partition_point(
      sorted, [&](const std::string& word) { return kernel::CompareNoCase(word, text) < 0; });
  if (text.empty() || found == sorted.end() || !kernel::EqualNoCase(*found, text)) {
    return std::nullopt;
  }
  return found - sorted.begin();
}

std::optional<ListedWord> SLGWordListFuzzyFind(std::span<const settings::TolerantWord> words,
                                               std::string_view text) {
  if (text.empty()) return std::nullopt;
  const std::string typed = FuzzyForm(text);
  for (size_t index = 0; index < words.size(); ++index) {
    if (index > 0 && kernel::EqualNoCase(words[index].word, words[index - 1].word)) continue;
    const std::string word = FuzzyForm(words[index].word);
    const size_t tolerance = words[index].tolerance;
    // The lengths are unsigned, so the start of the loop below would wrap round to a huge number.
    if (word.size() < tolerance) continue;

    const size_t last = std::min(word.size() + tolerance, typed.size());
    // Only ends at a blank or at the end of the text are compared, and the shortest that fits
    // wins. For "street" with tolerance 1 and "stret 5", the range is 5 to 7; at 5, "stret" has
    // the distance 1 and is taken.
    for (size_t end = word.size() - tolerance; end <= last; ++end) {
      if (end < typed.size() && !kernel::IsSpace(typed[end])) continue;
      if (kernel::EditDistance(std::string_view(typed).substr(0, end), word) <= tolerance) {
        return ListedWord{index, end};
      }
    }
  }
  return std::nullopt;
}

bool SLGWordListFuzzyContains(std::span<const settings::TolerantWord> words,
                              std::string_view text) {
  if (text.empty()) return false;
  const std::string typed = FuzzyForm(text);
  for (size_t index = 0; index < words.size(); ++index) {
    const auto& [word, tolerance] = words[index];
    // The edit distance is at least the difference in length, so "weg" against "strasse" with
    // tolerance 2 is ruled out by 7 - 3 = 4. The braces make minmax return copies; two plain
    // arguments would leave references to temporaries.
    const auto [shorter, longer] =
        std::minmax({typed.size(), std::min(word.size(), kLongestFuzzyText)});
    if (longer - shorter > tolerance) continue;
    if (index > 0 && kernel::EqualNoCase(word, words[index - 1].word)) continue;
    if (kernel::EditDistance(typed, FuzzyForm(word)) <= tolerance) return true;
  }
  return false;
}

std::optional<matching::Span> FloorWordOf(const SLGInstance& instance, std::string_view text,
                                          matching::Span number) {
  // Few numbers have such a word beside them, and only these need be read.
  const size_t behind = kernel::SkipBlanks(
      text, kernel::SkipWhile(text, number.last + size_t{1}, kernel::IsAnyLetter));
  const size_t end = kernel::SkipBackWhile(text, number.first, std::not_fn(kernel::IsAlnum));
  const size_t start = kernel::SkipBackWhile(text, end, kernel::IsAlnum);
  const bool may_be_floor =
      IsFloorWord(instance, text.substr(start, end - start)) ||
      IsFloorWord(instance,
                  text.substr(behind, kernel::SkipWhile(text, behind, kernel::IsAlnum) - behind));
  if (!may_be_floor) return std::nullopt;

  // A floor word beside the number is not enough: the 25 of "2nd Floor 25 High Street" has one
  // before it too. Reading the whole text settles which number the word belongs to.
  const house_numbers::TypedNumbers numbers(*instance.options.habits, text);
  const house_numbers::Number* typed = numbers.At(number.last);
  const bool is_floor = typed != nullptr && typed->counts == house_numbers::Counts::kFloor;
  if (!is_floor || typed->word.empty()) return std::nullopt;
  // The subtraction holds only as long as the word is a view into this same text.
  const auto first = static_cast<size_t>(typed->word.data() - text.data());
  return matching::Span{static_cast<uint8_t>(first),
                        static_cast<uint8_t>(first + typed->word.size() - 1)};
}

bool HasFloorWord(const SLGInstance& instance, std::string_view text) {
  return kernel::AnyWord(text, [&](std::string_view word) { return IsFloorWord(instance, word); });
}

std::string_view SLGCareOfSkip(const SLGInstance& instance, std::string_view text) {
  const std::optional<ListedWord> word = LeadingCareOf(instance, text);
  return word ? text.substr(kernel::SkipBlanks(text, word->length)) : text;
}

void SLGCareOfStrip(const SLGInstance& instance, std::string& text) {
  // What is skipped stands at the front, so the difference in size is what has to go: 10 - 6 = 4
  // for "c/o Muster".
  text.erase(0, text.size() - SLGCareOfSkip(instance, text).size());
}

std::optional<CareOfWord> SLGCareOfFind(const SLGInstance& instance, const SLGToken& token,
                                        size_t end) {
  const std::optional<ListedWord> word =
      LeadingCareOf(instance, token.text, WordEnd::kBlankOrDigit, end);
  if (!word) return std::nullopt;
  // An `end` of 0 lifts the limit on the word but makes this 0 too, so `followed` is then false.
  const size_t to = std::min(end, token.text.size());
  return CareOfWord{.length = word->length,
                    .followed = word->length < to &&
                                SLGSpanHasSignificantText(instance, token, word->length, to)};
}

std::optional<CareOfWord> SLGCareOfElementTest(const SLGInstance& instance, const SLGToken& token,
                                               size_t end, const DDFElementCode& element,
                                               std::string_view value) {
  if (!DDFElementInList(instance.Settings().ScoreSkipCareOf, element) ||
      !LeadingCareOf(instance, value, WordEnd::kBlank)) {
    return std::nullopt;
  }
  return SLGCareOfFind(instance, token, end);
}

std::string SLGTextRemoveListedWords(std::string_view text, const settings::Words& words) {
  std::string kept;
  while (!text.empty()) {
    const std::string_view before = text;
    if (!settings::HasWord(words, kernel::TakeWord(text))) {
      kept += before.substr(0, before.size() - text.size());
    }
  }
  // With nothing but blanks left, the search gives npos, and adding 1 wraps to 0 and empties the
  // string.
  kept.resize(kept.find_last_not_of(' ') + 1);
  return kept;
}
