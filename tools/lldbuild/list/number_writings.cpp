/*
 * Brings the spellings of house and flat numbers in an address text into one usual form, so that a
 * reader needs to know fewer of them. The text passes through a chain of rewriting steps that each
 * return a new string: runs of neighbouring houses, ranges of letters, ranges of units, and last a
 * pass over single words. What counts as a unit, a floor or a joining sign comes from the words
 * and habits of the country. No state is kept between calls. The small tests on pairs of numbers
 * and on the sign between them are shared with other code.
 */
#include "tools/lldbuild/list/number_writings.h"

#include <algorithm>
#include <vector>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

namespace {

using settings::WordKind;

// "14-18 Mill Lane" for "14/16/18 Mill Lane", also behind a street. "Laan 14-18" has an addition.
std::string WithoutHousesBetween(std::string_view text, const ListCountry& country) {
  // A text that begins with a digit has its numbers in front; otherwise the last word is tried, as
  // in "Mill Lane 14/16/18".
  const size_t start =
      kernel::IsDigit(kernel::CharAt(text, 0)) ? 0 : kernel::WordStart(text, text.size());
  const std::string_view whole = FirstWord(text.substr(start));
  std::string houses(whole);
  std::ranges::replace(houses, '-', '/');
  // The pieces are views into houses, which must stay alive and unchanged until the result is
  // built.
  const std::vector<std::string_view> numbers = kernel::Split(houses, '/');
  const auto are_apart = [](std::string_view one, std::string_view next) {
    return StepBetween(one, next) != 2;
  };
  // Two numbers are left as they are, and each step must be exactly 2: "14/16/18" becomes "14-18",
  // but "14/15/16" and "14/18/22" stay.
  const bool are_neighbours =
      numbers.size() > 2 && std::ranges::adjacent_find(numbers, are_apart) == numbers.end();
  if (!are_neighbours) return std::string(text);
  // Where a country has no word for a unit, a hyphen would be read as an addition, so the range is
  // written "14 t/m 18". WithWholeRange must then leave that "t/m" alone.
  return std::string(text.substr(0, start))
      .append(numbers.front())
      .append(country.unit.empty() ? " t/m " : "-")
      .append(numbers.back())
      .append(text.substr(start + whole.size()));
}

// "1/L", "G/R" and "1L": a flat and the side of the stair on which it lies
bool IsOnStair(std::string_view word, const CountryWords& words) {
  const bool is_on_floor =
      kernel::IsDigit(kernel::CharAt(word, 0)) || kernel::ToUpper(kernel::CharAt(word, 0)) == 'G';
  const bool has_side = word.size() == 2 || (word.size() == 3 && word[1] == '/');
  // The size is tested before back() is called, so an empty word is no danger here.
  return !words.Country().flats_follow.empty() && is_on_floor && has_side &&
         kernel::IsAmong(kernel::ToUpper(word.back()), "LR");
}

// "12a-12c" for "12a-c", "12 a/c" and "12A - 12C".
std::string WithWholeRange(std::string_view text, const CountryWords& words) {
  const auto ends_word = [&](size_t at) { return !kernel::IsAlnum(kernel::CharAt(text, at)); };
  for (size_t at = 0; at < text.size(); ++at) {
    const size_t digits = kernel::SkipWhile(text, at, kernel::IsDigit);
    if (digits == at) continue;
    const std::string_view number = text.substr(at, digits - at);
    // In "12a-c" the digits end at 2, so first is 2, sign 3 and last 4. The result is "12", "a",
    // "-", "12" and "c".
    const size_t first = kernel::SkipBlanks(text, digits);
    const size_t sign = kernel::SkipBlanks(text, first + 1);
    size_t last = kernel::SkipBlanks(text, sign + 1);
    // In "12A - 12C" the number is repeated, so last moves on to the C and the number is not
    // written twice.
    if (last < text.size() && text.substr(last).starts_with(number)) last += number.size();
    const std::string_view word = FirstWord(text.substr(first));
    // Without the tests of the word, the "t/m" of "12 t/m 14" would pass for the letters t to m,
    // and "1/L" style sides for a range. A street type behind the last letter means that the
    // letters belong to the street's name.
    const bool is_range =
        !JoinsNumbers(word, words) && !words.PointsToNumber(word) && !IsOnStair(word, words) &&
        kernel::IsAnyLetter(kernel::CharAt(text, first)) &&
        kernel::IsAmong(kernel::CharAt(text, sign), "-/+&") &&
        kernel::IsAnyLetter(kernel::CharAt(text, last)) && ends_word(last + 1) &&
        !words.Streets().BeginsWithType(kernel::Trim(text.substr(std::min(last + 1, text.size()))));
    if (is_range) {
      std::string whole(text.substr(0, digits));
      whole.append(1, text[first]).append("-").append(number).append(text.substr(last));
      // Only the first range of the text is rewritten.
      return whole;
    }
    at = digits;
  }
  return std::string(text);
}

// The "Flat" of "Flats 1-3" and the "No" of "Nos. 4-6"; empty for a word without an s.
std::string_view SingularOf(std::string_view word) {
  if (word.ends_with('.')) word.remove_suffix(1);
  const bool is_plural = word.ends_with('s') || word.ends_with('S');
  return word.substr(0, is_plural ? word.size() - 1 : 0);
}

// "Unit 4-5 Mill Park" for "Units 4 & 5 Mill Park". But flats 4 and 5 are two.
std::string WithUnitRange(const std::string& text, const CountryWords& words) {
  std::string_view rest = text;
  const std::string_view word = kernel::TakeWord(rest), first = kernel::TakeWord(rest),
                         between = kernel::TakeWord(rest), last = kernel::TakeWord(rest);
  // "Unit 4 & 5" too, but not "Flat 2 - 14"
  const bool is_plural = words.Has(WordKind::kUnit, SingularOf(word));
  const std::string_view unit = is_plural ? SingularOf(word) : word;
  // A hyphen makes a range only behind a plural: "Flats 1 - 3" is one, while the 14 of "Flat 2 -
  // 14" may be the house. With other signs the step counts: 4 & 5 are 1 apart and pass, 3 & 9 are
  // 6 apart and do not. Flats joined that way stay two unless the country's habits put the unit
  // first.
  const bool is_range = words.Has(WordKind::kUnit, unit) && kernel::HasDigit(first) &&
                        kernel::HasDigit(last) && JoinsNumbers(between, words) &&
                        (between == "-" ? is_plural
                                        : StepBetween(first, last) <= 1 &&  // unlike "Units 3 & 9"
                                              (words.UnitType(unit) != words.Country().flat ||
                                               words.Habits().unit_goes_first));
  if (!is_range) return text;
  return std::string(unit).append(" ").append(first).append("-").append(last).append(" ").append(
      rest);
}

// "Rear of" for "R/O", and before a number "Flat" for "Flats" and "No" for "Nos."
std::string_view UsualWord(std::string_view word, bool precedes_number, const CountryWords& words) {
  const settings::WordRow* beside = words.Habits().words.Find(WordKind::kBeside, word);
  // Only a usual form of several words replaces the word, whether or not a number follows.
  const bool is_short = beside != nullptr && beside->forms.front().find(' ') != word.npos;
  if (is_short) return beside->forms.front();
  const std::string_view one = SingularOf(word);
  const bool is_known = words.Has(WordKind::kUnit, one) || words.Has(WordKind::kNumber, one) ||
                        words.Has(WordKind::kPlot, one);
  return precedes_number && is_known ? one : word;
}

// Where the first of two words written as one ends, "Unit#34" and "Hauptstr.13"; 0 if it is one.
size_t EndBeforeNumber(std::string_view word, const CountryWords& words) {
  const size_t digit = kernel::SkipWhile(word, 0, [](char c) { return !kernel::IsDigit(c); });
  if (digit == word.size()) return 0;
  // The "#" stays with the number: "Unit#34" gives 4, so the words are "Unit" and "#34". In "#34"
  // alone there is nothing to part.
  if (digit > 1 && word[digit - 1] == '#') return digit - 1;
  return words.Streets().IsOneWord(word.substr(0, digit)) ? digit : 0;
}

// The same for "21Mill" and "2.Stock", but "21ST" is one word.
size_t EndOfNumber(std::string_view word, const CountryWords& words) {
  constexpr size_t kShortestName = 4;
  const size_t end = kernel::SkipWhile(word, 0, kernel::IsDigit);
  const std::string_view name = word.substr(end);
  // A name needs four letters and a capital, which keeps "21ST" whole; words for floors are exempt
  // from this.
  const bool has_name = name.size() >= kShortestName && kernel::ToUpper(name[0]) == name[0] &&
                        std::ranges::all_of(name, kernel::IsAnyLetter);
  const size_t sign = kernel::IsAmong(kernel::CharAt(name, 0), ".-") ? 1 : 0;
  const bool are_two = end > 0 && (has_name || words.Has(WordKind::kFloor, name.substr(sign)));
  // The point stays with the number, so "2.Stock" gives 2 and becomes "2." and "Stock".
  return are_two ? end + (name[0] == '.' ? 1 : 0) : 0;
}

// The same for the flat and house "G05/28" and the fourth floor "38/IV", but "38/a" is number 38a.
size_t EndBeforeStroke(std::string_view word, const CountryWords& words) {
  const size_t stroke = std::min(word.find('/'), word.size());
  const char behind = kernel::CharAt(word, stroke + 1);
  const bool has_house = kernel::IsAnyLetter(kernel::CharAt(word, 0)) &&
                         kernel::IsDigit(kernel::CharAt(word, 1)) && kernel::IsDigit(behind);
  // The capital tells a floor from an addition, and only where the number follows the street.
  const bool has_floor = words.Country().number_follows_street &&
                         kernel::AreDigits(word.substr(0, stroke)) && kernel::IsAnyLetter(behind) &&
                         kernel::ToUpper(behind) == behind;
  return has_house || has_floor ? stroke : 0;
}

// "Flat 2" for "Flat No. 2", and "Hauptstr. 13" for "Hauptstr.13".
std::string WithNumbersApart(std::string_view part, const CountryWords& words) {
  std::string text;
  const auto add = [&](std::string_view word) {
    const bool is_half = word == "\xBD" && kernel::HasDigit(kernel::LastWord(text));  // "14 \xBD"
    if (!word.empty()) text.append(text.empty() || is_half ? "" : " ").append(word);
  };
  // The start of the text counts as if a unit stood before it. So "1L High Street" gets no "Flat",
  // and a sign such as "No." in front of the first number is dropped.
  bool follows_unit = true;
  while (!part.empty()) {
    std::string_view word = kernel::TakeWord(part);
    // Adds the first piece and leaves the rest in word, without the "-" or "/" between them. An
    // end of 0 changes nothing, so several splits can follow each other: "Hauptstr.13/IV" can lose
    // its street first and its floor next.
    const auto add_first = [&](size_t end) {
      add(word.substr(0, end));
      const bool has_sign = end > 0 && kernel::IsAmong(kernel::CharAt(word, end), "-/");
      word.remove_prefix(end + (has_sign ? 1 : 0));
    };
    add_first(EndBeforeNumber(word, words));
    add_first(EndOfNumber(word, words));
    const bool follows_number = kernel::HasDigit(kernel::LastWord(text));  // "41 A-bis"
    // The hyphen at 1 also ensures that substr(2) stays within the word. "41 A-bis" becomes "41 A
    // bis".
    if (follows_number && kernel::CharAt(word, 1) == '-' &&
        words.Has(WordKind::kAddition, word.substr(2))) {
      add_first(1);
    }
    add_first(EndBeforeStroke(word, words));
    // "14 High Street 1/L" and "12 1L", but "1L High Street"
    const bool is_side = IsOnStair(word, words) && (word.size() > 2 || follows_number);
    // "14 High Street 1/L" gets the country's word for a flat before "1/L", unless a unit or floor
    // is already named there.
    if (is_side && !follows_unit) add(words.Country().flat);
    const bool precedes_number = kernel::IsDigit(kernel::CharAt(part, 0));
    word = UsualWord(word, precedes_number, words);
    // The sign is dropped behind a unit when a digit or a word of one character follows, as in
    // "Flat No. 2" or "Flat No. B".
    const bool is_sign = follows_unit && (words.Has(WordKind::kNumber, word) || word == "#") &&
                         (precedes_number || kernel::WordEnd(part, 0) == 1);
    if (!is_sign) add(word);
    follows_unit = words.Has(WordKind::kUnit, word) || words.Has(WordKind::kFloor, word);
  }
  return text;
}

}  // namespace

// Negative if the second number is the lower one. The first operand is widened so that the
// subtraction is done in 64 bits.
int64_t StepBetween(std::string_view first, std::string_view second) {
  return int64_t{kernel::ToLong(second)} - kernel::ToLong(first);
}

// Holds for even steps from 2 to 10 upwards: a step of 4 passes, but 0, 5, 12 and -2 do not. The
// first number must also reach kSurelyHouse.
bool MayStandBeside(std::string_view first, std::string_view second) {
  constexpr int64_t kMostStep = 10;
  const int64_t step = StepBetween(first, second);
  return kernel::ToLong(first) >= kSurelyHouse && step > 0 && step <= kMostStep && step % 2 == 0;
}

// A hyphen counts as joining too, so callers for whom it may part a flat from a house must test
// for it themselves, as WithUnitRange does.
bool JoinsNumbers(std::string_view between, const CountryWords& words) {
  return between == "-" || between == "+" || kernel::EqualNoCase(between, "t/m") ||
         kernel::EqualNoCase(between, "tm") || words.Has(WordKind::kUpTo, between) ||
         words.Has(WordKind::kAnd, between);
}

// The order matters. WithNumbersApart turns "Flats" into "Flat" before a number, so WithUnitRange
// must run earlier, while the plural still shows that "Flats 1 - 3" is a range.
std::string WithUsualNumbers(std::string_view text, const CountryWords& words) {
  const std::string ranges = WithWholeRange(WithoutHousesBetween(text, words.Country()), words);
  return WithNumbersApart(WithUnitRange(ranges, words), words);
}

}  // namespace lldbuild
