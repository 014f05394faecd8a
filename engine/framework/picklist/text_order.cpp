/*
 * Puts element texts in order and cuts a text down to the part that a data set sorts by.
 * CompareTags reduces both texts to their first names, then compares postcodes as whole strings
 * and other objects word by word until a pair differs. SortedPart finds the rule for the element
 * and runs its cursor steps, where a step is measured on what the step before has left, so their
 * order matters. No state is kept between calls.
 */
#include "engine/framework/picklist/text_order.h"

#include <algorithm>
#include <string>

#include "engine/datafiles/records/element_data.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

using settings::CursorStep;

constexpr size_t kLongestSortedText = 1000;
constexpr int kBaseLetters = 1;  // the level of comparison

bool IsBlankInOrder(char c) { return c == ' ' || c == '-' || c == datafiles::kNextItem; }
// A letter that lowering leaves as it is counts as small, so this test and IsSmallLetter share out
// the letters without overlap.
bool IsCapital(char c) { return kernel::IsAnyLetter(c) && kernel::ToLower(c) != c; }
bool IsSmallLetter(char c) { return kernel::IsAnyLetter(c) && !IsCapital(c); }

// The letters and digits of the next word that has any; empty at the end of the text.
std::string TakeSortWord(std::string_view& text) {
  std::string word;
  // Blanks before the word are skipped because it is still empty; after its first character a
  // blank ends it. "1/2" gives "1", and the slash left in the text is skipped when "2" is taken.
  for (; !text.empty() && (word.empty() || !IsBlankInOrder(text[0])); text.remove_prefix(1)) {
    // The slash of a fraction ends a number.
    if (text[0] == '/' && !word.empty()) break;
    if (kernel::IsAlnum(text[0])) word += text[0];
  }
  return word;
}

int CompareSortWords(const KXLocale* locale, const std::string& a, const std::string& b) {
  auto digits = [](std::string_view word) {
    return static_cast<size_t>(std::ranges::find_if_not(word, kernel::IsDigit) - word.begin());
  };
  // Comparing the length without leading zeros and then the digits orders numbers too long for an
  // integer: "007" becomes (1, "7") and comes before (2, "10").
  auto value = [](std::string_view number) {
    number.remove_prefix(std::min(number.find_first_not_of('0'), number.size()));
    return std::pair(number.size(), number);
  };
  size_t a_digits = digits(a), b_digits = digits(b);
  // A number is compared with a number only; otherwise both words go to the locale whole.
  if (a_digits == 0 || b_digits == 0) a_digits = b_digits = 0;
  const auto order = value(std::string_view(a).substr(0, a_digits)) <=>
                     value(std::string_view(b).substr(0, b_digits));
  if (order != 0) return order < 0 ? -1 : 1;
  return KXLocaleCompare(locale, kBaseLetters, a.c_str() + a_digits, b.c_str() + b_digits);
}

// These give the place where a step of the cursor ends, at most the text's length.

template <typename Test>
size_t FirstPlace(std::string_view text, Test test) {
  size_t place = 0;
  while (place < text.size() && !test(place > 0 ? text[place - 1] : ' ', text[place])) ++place;
  return place;
}

size_t StartOfLowerCaseWord(std::string_view text) {
  // "RUE Gare" first has a small letter at 5; the letter before it can only be a capital, so the
  // step ends at 4, on "Gare".
  const size_t place = FirstPlace(text, [](char, char c) { return IsSmallLetter(c); });
  const bool in_word = place > 0 && place < text.size() && kernel::IsAnyLetter(text[place - 1]);
  return in_word ? place - 1 : place;
}

size_t ChangeOfCase(std::string_view text) {
  const size_t place = FirstPlace(text, [](char before, char c) {
    return kernel::IsAnyLetter(before) ? IsCapital(c) : IsSmallLetter(c);
  });
  // A capital is found one letter late: in "Rue GARE" the test passes at the A, and the word
  // starts one before. It needs a letter before it, so the place is at least 1 here.
  return place < text.size() && IsCapital(text[place]) ? place - 1 : place;
}

size_t BehindWords(std::string_view text, uint16_t count) {
  auto in_word = [](char c) { return kernel::IsAlnum(c) || c == '-'; };
  // The count falls only at the start of a word: with 3, "Rue de la Gare" ends at "Gare". Too few
  // words use up the whole text.
  return FirstPlace(
      text, [&](char before, char c) { return in_word(c) && !in_word(before) && count-- == 0; });
}

size_t BehindItems(std::string_view text, uint16_t count) {
  return FirstPlace(text, [&](char before, char) {
    if (before == datafiles::kNextItem) --count;
    return count == 0;
  });
}

size_t LatestMarker(std::string_view text, std::string_view markers, bool behind_blank) {
  size_t latest = 0;
  for (std::string_view marker : kernel::Split(markers, '[')) {
    const size_t place = text.rfind(behind_blank ? " " + std::string(marker) : std::string(marker));
    // An empty marker would be found at the end of the text and win, so it is left out. The result
    // is where the marker, or the blank before it, starts, and 0 if none is found.
    if (!marker.empty() && place != std::string_view::npos) latest = std::max(latest, place);
  }
  return latest;
}

size_t EndOfStep(const settings::PickListRecord& settings, CursorStep step, std::string_view text) {
  switch (step.step) {
    case CursorStep::kToCapitalOrDigit:
      return FirstPlace(text, [](char, char c) { return IsCapital(c) || kernel::IsDigit(c); });
    case CursorStep::kToLowerCaseWord:
      return StartOfLowerCaseWord(text);
    case CursorStep::kToCaseChange:
      return ChangeOfCase(text);
    case CursorStep::kPastWords:
      return BehindWords(text, step.value);
    case CursorStep::kPastItems:
      return BehindItems(text, step.value);
    case CursorStep::kToMarker1:
      return LatestMarker(text, settings.markers[0], false);
    case CursorStep::kToMarker2:
      return LatestMarker(text, settings.markers[1], true);
    default:
      return 0;
  }
}

}  // namespace

std::string_view SortedPart(const settings::PickListRecord& settings, const DDFElementCode& element,
                            std::string_view text) {
  text = datafiles::FirstName(text).substr(0, kLongestSortedText);
  // The first rule that agrees wins; without one the whole shortened name is sorted.
  const auto rule = std::ranges::find_if(settings.cursorRules, [&](const auto& candidate) {
    return kernel::ElementsAgree(candidate.element, element);
  });
  if (rule == settings.cursorRules.end()) return text;
  for (CursorStep step : rule->steps) text.remove_prefix(EndOfStep(settings, step, text));
  return text;
}

}  // namespace framework

int CompareTags(const KXLocale* locale, std::string_view a, std::string_view b, uint16_t object) {
  using namespace framework;
  if (a == b) return 0;
  a = datafiles::FirstName(a);
  b = datafiles::FirstName(b);
  if (object == datafiles::kPostcode) {
    std::string first(a), second(b);
    std::ranges::replace_if(first, IsBlankInOrder, ' ');
    std::ranges::replace_if(second, IsBlankInOrder, ' ');
    return KXLocaleCompare(locale, kBaseLetters, first.c_str(), second.c_str());
  }
  for (;;) {
    const std::string first = TakeSortWord(a), second = TakeSortWord(b);
    // The text that runs out first comes first: "High" before "High Street". If both run out they
    // are equal, even where their separators differ.
    if (first.empty() || second.empty()) return !first.empty() - !second.empty();
    if (const int order = CompareSortWords(locale, first, second); order != 0) return order;
  }
}
