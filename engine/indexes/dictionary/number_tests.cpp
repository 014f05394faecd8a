/*
 * Decides whether a text reads as a house number, a grid reference or a postcode by eating it from
 * the front. The helpers shorten the view they are given, so the order of their calls is the
 * grammar, while the caller's own view stays as it was. NumberTestsOf picks the tests that suit a
 * country's habits and keeps a pointer to these, so the habits must outlive the result.
 * NumberTests then adds what needs the word lists: additions such as "bis", and directions.
 */
#include "engine/indexes/dictionary/number_tests.h"

#include <algorithm>

#include "engine/settings/records/habits.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace dictionary {
namespace {

using kernel::IsAnyLetter;
using kernel::IsDigit;
using kernel::IsSpace;
using settings::Habits, settings::WordKind;

// Takes the characters that pass the test off the front of the text, and counts them.
template <typename Test>
size_t TakeWhile(std::string_view& text, Test test) {
  const auto count = static_cast<size_t>(std::ranges::find_if_not(text, test) - text.begin());
  text.remove_prefix(count);
  return count;
}

// The wanted character must be a capital, since only that of the text is folded. On failure the
// text is left alone, so that another character may be tried on it.
bool TakeChar(std::string_view& text, char upper) {
  if (text.empty() || kernel::ToUpper(text.front()) != upper) return false;
  text.remove_prefix(1);
  return true;
}

std::string_view WithoutLeadingMarks(std::string_view text) {
  // Wildcards stay: "#12" becomes "12", but "*12" still begins with no digit and is refused.
  TakeWhile(text, [](char c) { return !kernel::IsAlnum(c) && c != '*' && c != '?'; });
  return text;
}

// The first word of a text that may be a number: empty when anything but a fraction follows it.
std::string_view NumberWord(std::string_view text) {
  text = WithoutLeadingMarks(text);
  std::string_view rest = text;
  const size_t length = TakeWhile(rest, [](char c) { return !IsSpace(c); });
  // With the blanks gone, "12 " still gives "12". Of "12 1/2" the rest is a fraction and the word
  // "12"; "12 x" gives nothing.
  TakeWhile(rest, IsSpace);
  // "52 1/2 High Street" is none either.
  const bool is_fraction = BKSIsFraction(rest) && std::ranges::none_of(rest, IsSpace);
  return rest.empty() || is_fraction ? text.substr(0, length) : std::string_view();
}

// Whether the word begins with a digit and ends with one but for that many letters, which may stand
// behind a hyphen.
bool HasDigitsAtBothEnds(std::string_view word, size_t most_letters) {
  if (word.empty() || !IsDigit(word.front())) return false;
  const size_t length = word.size();
  // The leading digit stops this loop, so the word never runs empty. With one letter allowed
  // "12-a" shrinks to "12-" and then to "12", while "12ab" still ends in a letter.
  for (; most_letters > 0 && IsAnyLetter(word.back()); --most_letters) word.remove_suffix(1);
  // Only a hyphen that had letters behind it goes, so "12-" is refused.
  if (word.size() < length && word.ends_with('-')) word.remove_suffix(1);
  return IsDigit(word.back());
}

bool FitsPostcodeTemplate(std::string_view text, std::string_view shape) {
  for (const char wanted : shape) {
    if (wanted == '?') {
      // Taking no blank is fine too: "AB12CD" fits "AAN?NAA".
      TakeWhile(text, IsSpace);
      continue;
    }
    if (text.empty() || wanted == '[') return false;
    const char c = text.front();
    const bool fits = wanted == 'N' ? IsDigit(c) : wanted != 'A' || IsAnyLetter(c);
    if (!fits && c != '?') return false;
    text.remove_prefix(1);
  }
  // Punctuation may be left over, but a letter or digit makes the text too long: "2cd." passes
  // where "2cde" does not.
  return !kernel::HasAlnum(text);
}

}  // namespace

NumberTests NumberTestsOf(const Habits& habits) {
  using Hyphen = Habits::Hyphen;
  if (habits.hyphen == Hyphen::kAddition) return {BKSNumberNLD, BKSNumberNLD, &habits};
  // The first habit that applies decides: with both French streets and directions the narrower
  // Canadian test wins, which refuses "5th".
  const NumberTest of_country = habits.hyphen == Hyphen::kUnit ? BKSNumberSGP
                                : habits.has_french_streets    ? BKSNumberCAN
                                : habits.has_directions        ? BKSNumberUSA
                                : habits.number_follows_street ? BKSNumberDEU
                                                               : BKSNumberGeneric;
  return {of_country, BKSNumberGeneric, &habits};
}

bool NumberTests::HasAddition(std::string_view text) const {
  if (habits == nullptr || !kernel::HasDigit(text)) return false;
  std::string_view word = NumberWord(text);
  // "12bis" leaves "bis" to look up. "12bis rue" has given an empty word, which fails for want of
  // digits.
  return TakeWhile(word, IsDigit) > 0 && habits->words.Has(WordKind::kAddition, word);
}

std::string_view NumberTests::Direction(std::string_view word) const {
  const settings::WordRow* row =
      habits != nullptr ? habits->words.Find(WordKind::kDirection, word) : nullptr;
  // The view points into the row of the habits, not into the word.
  return row != nullptr ? std::string_view(row->forms.front()) : std::string_view();
}

}  // namespace dictionary

using dictionary::HasDigitsAtBothEnds;
using dictionary::NumberWord;
using dictionary::TakeChar;
using dictionary::TakeWhile;

bool BKSNumberGeneric(std::string_view text) { return HasDigitsAtBothEnds(NumberWord(text), 1); }

bool BKSNumberDEU(std::string_view text) { return HasDigitsAtBothEnds(NumberWord(text), 2); }

bool BKSNumberNLD(std::string_view text) {
  constexpr size_t kLongestAddition = 6;
  if (TakeWhile(text, kernel::IsDigit) == 0) return false;
  TakeChar(text, '-');
  // The blank counts as well: "1234 AB" leaves three characters, "12 hoogstraat" eleven.
  return text.size() <= kLongestAddition &&
         std::ranges::all_of(text, [](char c) { return kernel::IsAlnum(c) || c == ' '; });
}

bool BKSNumberSGP(std::string_view text) {
  constexpr std::string_view kBlock = "blk";
  text = dictionary::WithoutLeadingMarks(text);
  if (kernel::EqualFold(text.substr(0, kBlock.size()), kBlock)) {
    text.remove_prefix(kBlock.size());
    // The digit is checked first because the generic test would skip the blank of "blk 12".
    return !text.empty() && kernel::IsDigit(text.front()) && BKSNumberGeneric(text);
  }
  if (text.empty() || !kernel::IsAnyLetter(text.front())) return BKSNumberGeneric(text);
  if (text.size() == 1) return true;
  return (kernel::IsDigit(text[1]) || text[1] == '-') && kernel::IsDigit(text.back());
}

bool BKSNumberUSA(std::string_view text) {
  return kernel::HasDigit(NumberWord(text)) || BKSLeadingLetters(text);
}

bool BKSNumberCAN(std::string_view text) { return BKSIsLoneLetter(text) || BKSNumberGeneric(text); }

bool BKSIsFraction(std::string_view text) {
  if (TakeWhile(text, kernel::IsDigit) == 0 || !TakeChar(text, '/')) return false;
  if (TakeWhile(text, kernel::IsDigit) == 0) return false;
  // The letter must be taken before the end is looked at. Other words may follow the fraction, so
  // NumberWord checks for these itself.
  return TakeWhile(text, kernel::IsAnyLetter) <= 1 &&
         (text.empty() || kernel::IsSpace(text.front()));
}

bool BKSIsGridReference(std::string_view text) {
  const bool north_first = TakeChar(text, 'N');
  if (!north_first && !TakeChar(text, 'W')) return false;
  // The first letter settles the second, so "N12N3" fails.
  return TakeWhile(text, kernel::IsDigit) > 0 && TakeChar(text, north_first ? 'W' : 'N') &&
         TakeWhile(text, kernel::IsDigit) > 0 && text.empty();
}

bool BKSIsLoneLetter(std::string_view text) {
  // Blanks may follow the letter but not precede it, as nothing is trimmed here.
  return TakeWhile(text, kernel::IsAnyLetter) == 1 && std::ranges::all_of(text, kernel::IsSpace);
}

bool BKSLeadingLetters(std::string_view text) {
  text = kernel::Trim(text);
  const size_t letters = TakeWhile(text, kernel::IsAnyLetter);
  return (letters == 1 || letters == 2) && text.empty();
}

bool BKSMatchPostcodeTemplate(std::string_view text, std::span<const std::string> templates) {
  return std::ranges::any_of(templates, [text](const std::string& shape) {
    return dictionary::FitsPostcodeTemplate(text, shape);
  });
}
