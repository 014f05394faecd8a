/*
 * Rewrites the numbers in street names between digits, ordinal words and Roman numerals, and
 * decides whether a typed text and a street's name disagree in number or letter. One table of
 * ordinals, where the index is the number, serves both reading and writing. The functions that
 * return a single text change one number and give an empty string when they find none, so they can
 * be tried in turn: WithOtherNumber takes Roman numerals first, then ordinals, then the numerals
 * of the vocabulary. HasOtherNumber rewrites nothing but collects the numbers or the letter of
 * both sides and compares them.
 */
#include "engine/indexes/house_numbers/ordinals.h"

#include <algorithm>
#include <functional>
#include <iterator>

#include "engine/indexes/house_numbers/number_words.h"
#include "engine/indexes/numbered_roads.h"
#include "kernel/lasting.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace house_numbers {
namespace {

// kMostInWords is the last index of the table and the limit of ReadNumber; kEnding is the length
// of "th", "st", "nd" and "rd".
constexpr size_t kTen = 10, kEnding = 2, kMostInWords = 99;
constexpr size_t kMostCompleted = 19;  // "tw" is rather the twelfth than the twenty-second

// "First" to "Ninety-Ninth", each at its number.
struct OrdinalWords : std::vector<std::string> {
  // The index is the number, so the empty entry 0 has to stay. The list fills 0 to 19, and each of
  // the eight tens adds ten more, up to 99.
  OrdinalWords()
      : vector({"",          "First",     "Second",      "Third",      "Fourth",
                "Fifth",     "Sixth",     "Seventh",     "Eighth",     "Ninth",
                "Tenth",     "Eleventh",  "Twelfth",     "Thirteenth", "Fourteenth",
                "Fifteenth", "Sixteenth", "Seventeenth", "Eighteenth", "Nineteenth"}) {
    for (const std::string tens :
         {"Twent", "Thirt", "Fort", "Fift", "Sixt", "Sevent", "Eight", "Ninet"}) {
      push_back(tens + "ieth");
      // The ones come from entries that are already there: "Fort" gives "Fortieth" at 40, and
      // at(2) then makes "Forty-Second" at 42.
      for (size_t ones = 1; ones < kTen; ++ones) push_back(tens + "y-" + at(ones));
    }
  }
};
const OrdinalWords& OrdinalsInWords() { return kernel::OfProcess<const OrdinalWords>(); }

// The number of the ordinal with which the text begins, also without its hyphen; or 0.
size_t ReadWords(std::string_view text) {
  constexpr std::string_view kInitials = "EFNST";  // of all ordinals
  // This spares texts with another initial the comparison with 99 entries. The text must not be
  // empty, as front() is read unchecked.
  if (!kernel::IsAmong(kernel::FoldUpper(text.front()), kInitials)) return 0;
  const OrdinalWords& all = OrdinalsInWords();
  // A typed blank replaces the hyphen one for one, so whatever matches is as long as the entry.
  // Callers rely on that when they skip the size of the entry in the text.
  auto is_same = [](char typed, char own) {
    return kernel::FoldUpper(typed) == kernel::FoldUpper(own) || (typed == ' ' && own == '-');
  };
  // The search begins at 1, which leaves 0 to mean none. No letter may follow the match, so
  // "Sixths" is not the sixth.
  const auto found = std::find_if(all.begin() + 1, all.end(), [&](const std::string& words) {
    return std::ranges::equal(text.substr(0, words.size()), words, is_same) &&
           !kernel::IsAnyLetter(kernel::CharAt(text, words.size()));
  });
  return found != all.end() ? static_cast<size_t>(found - all.begin()) : 0;
}

std::string InDigits(size_t number) {
  constexpr std::string_view kEndings[] = {"th", "st", "nd", "rd"};
  const size_t ones = number % kTen;
  // The tens digit 1 overrules the ones: 12 and 112 take "th", while 42 takes "nd" from index 2.
  // Ones of 0 get "th" from index 0 anyway.
  const bool is_regular = number / kTen % kTen == 1 || ones >= std::size(kEndings);
  return std::to_string(number).append(kEndings[is_regular ? 0 : ones]);
}

std::string InRoman(size_t number) {
  // The order must be descending, with XL, IX and IV as entries of their own: 14 takes X, then IV,
  // and not XIIII.
  constexpr std::pair<size_t, std::string_view> kDigits[] = {
      {50, "L"}, {40, "XL"}, {10, "X"}, {9, "IX"}, {5, "V"}, {4, "IV"}, {1, "I"}};
  std::string roman;
  for (const auto& [value, digits] : kDigits) {
    for (; number >= value; number -= value) roman += digits;
  }
  return roman;
}

// A number up to the 99th in front of the text, however it is written.
struct NameNumber {
  size_t value = 0, length = 0;  // 0 for any other text
};
// Tries ordinals in words, then a word that begins with digits, then the short form in the
// vocabulary. Callers must test the value and not the length, since "0" comes back with value 0
// and length 1.
NameNumber ReadNumber(const Habits& habits, std::string_view text) {
  if (text.empty()) return {};
  if (const size_t number = ReadWords(text); number > 0) {
    return {number, OrdinalsInWords()[number].size()};
  }
  const size_t length = kernel::SkipWhile(text, 0, kernel::IsAlnum), digits = DigitsAt(text);
  const std::string_view word = text.substr(0, length), ending = word.substr(digits);
  // Dutch streets are called Tweede, which has "2e" for a short form.
  const settings::WordRow* row = habits.words.Find(WordKind::kNumeral, word);
  if (row == nullptr) row = habits.words.Find(WordKind::kName, word);
  // Digits with letters behind them count only if those are an ordinal ending, so that a house
  // number such as "12b" is not taken for the 12th.
  const bool is_number = digits > 0 && (ending.empty() || StartsWithOrdinal(word) ||
                                        habits.words.Has(WordKind::kOrdinalEnding, ending));
  // Only the leading digits of the short form are used below: Tweede has "2e" and so becomes 2. A
  // short form without digits yields no number.
  const std::string_view in_digits = row != nullptr ? std::string_view(row->Short()) : "";
  const std::string_view value = is_number ? word : in_digits;
  const auto number = static_cast<size_t>(kernel::ToLong(value.substr(0, DigitsAt(value))));
  return number <= kMostInWords ? NameNumber{number, length} : NameNumber();
}

// "King Edward VII Avenue" for "King Edward the 7th Avenue", and "Rue Louis XIV" for "Rue Louis
// 14". Empty for any other text.
std::string WithRomanNumber(const Habits& habits, std::string_view text) {
  for (size_t at = 0; at < text.size();) {
    const size_t end = kernel::WordEnd(text, at), start = kernel::SkipBlanks(text, end);
    const bool is_ruler = habits.words.Has(WordKind::kRuler, text.substr(at, end - at));
    at = start;
    if (!is_ruler) continue;
    std::string_view rest = text.substr(start), named = rest;
    // The article is skipped in rest but start stays in front of it, so the result drops it: "King
    // Edward ", "VII" and " Avenue" are joined for "King Edward the 7th Avenue".
    if (habits.words.Has(WordKind::kArticle, kernel::TakeWord(named))) rest = named;
    const NameNumber number = ReadNumber(habits, rest);
    // WithOtherNumber calls this function too, but the recursion ends because the text behind the
    // ruler is shorter each time.
    const std::string_view behind = rest.substr(number.length);
    // The 5 of "Richard 5 Second Avenue" is the house's.
    const bool is_house = !habits.number_follows_street &&
                          !kernel::HasDigit(text.substr(0, start)) &&
                          !WithOtherNumber(habits, behind, /*is_name=*/true).empty();
    if (number.value == 0 || is_house) continue;
    return std::string(text.substr(0, start)).append(InRoman(number.value)).append(behind);
  }
  return {};
}

// The numbers of a name, however they are written: 5 for "5th Ave", "Fifth Avenue" and "George V".
std::vector<size_t> NumbersOfName(const Habits& habits, std::string_view name) {
  std::vector<size_t> numbers;
  bool is_ruler = false;  // the word before
  for (size_t at = 0; at < name.size();) {
    const std::string_view rest = name.substr(at);
    const std::string_view word = rest.substr(0, kernel::SkipWhile(rest, 0, kernel::IsAlnum));
    NameNumber number = ReadNumber(habits, rest);
    // Leading digits count here whatever follows them and however large they are, so the 1945 of a
    // date is kept although ReadNumber stops at 99.
    if (const size_t digits = DigitsAt(word); digits > 0) {
      number = {static_cast<size_t>(kernel::ToLong(word.substr(0, digits))), word.size()};
    }
    for (size_t roman = 1; is_ruler && number.value == 0 && roman <= kMostInWords; ++roman) {
      if (kernel::EqualNoCase(word, InRoman(roman))) number = {roman, word.size()};
    }
    if (number.value > 0) numbers.push_back(number.value);
    is_ruler = habits.words.Has(WordKind::kRuler, word);
    // "Forty-Second" is 12 long but its first word only 5. Taking the longer keeps "Second" from
    // being counted as another number, and the 1 keeps the loop moving when no word begins here.
    at += std::max({number.length, word.size(), size_t{1}});
    while (at < name.size() && !kernel::IsAlnum(name[at])) ++at;
  }
  return numbers;
}

// The letter that stands beside the type of a street, as in "Avenue B" and "B Street", or 0.
struct StreetLetter {
  char letter = 0;
  size_t words = 0;  // of the text
};
StreetLetter FindLetter(const Habits& habits, std::string_view text) {
  StreetLetter found;
  std::string_view before;
  // The letter must be a view into the text, as its place is worked out from the pointers. The
  // test of its size has to come first, because the word before the first one is an empty view
  // that points nowhere.
  const auto are_both = [&](std::string_view letter, std::string_view type) {
    constexpr WordKind kKinds[] = {WordKind::kType, WordKind::kLeadingType, WordKind::kTypeEnding};
    if (letter.size() != 1 || !IsAnyLetter(letter[0])) return false;
    // The d of "Rue d'Isly" and the s of "King's Road" are parts of words.
    const auto start = static_cast<size_t>(letter.data() - text.data());
    const bool is_part =
        kernel::CharAt(text, start + 1) == '\'' || (start > 0 && text[start - 1] == '\'');
    return !is_part &&
           std::ranges::any_of(kKinds, [&](WordKind kind) { return habits.words.Has(kind, type); });
  };
  for (size_t at = 0; at < text.size(); ++at) {
    const size_t end = kernel::SkipWhile(text, at, kernel::IsAlnum);
    if (end == at) continue;
    const std::string_view word = text.substr(at, end - at);
    if (found.letter == 0 && are_both(word, before)) found.letter = kernel::FoldUpper(word[0]);
    if (found.letter == 0 && are_both(before, word)) found.letter = kernel::FoldUpper(before[0]);
    ++found.words;
    before = word;
    at = end;
  }
  return found;
}

}  // namespace

std::string WithOrdinalEnding(std::string_view text) {
  constexpr size_t kMostDigits = 3;
  for (size_t at = 0; at < text.size(); ++at) {
    if (!kernel::StartsWord(text, at)) continue;
    const size_t end = kernel::SkipWhile(text, at, kernel::IsDigit);
    // Longer numbers such as years are left alone, and so is a number at the end of the text,
    // since a blank must follow.
    const bool is_number = end > at && end - at <= kMostDigits && kernel::CharAt(text, end) == ' ';
    if (!is_number) continue;
    const auto number = static_cast<size_t>(kernel::ToLong(text.substr(at, end - at)));
    return std::string(text.substr(0, at)).append(InDigits(number)).append(text.substr(end));
  }
  return {};
}

std::string WithoutOrdinalEnding(std::string_view text) {
  for (size_t at = 0; at < text.size(); ++at) {
    const bool starts_word = at == 0 || !kernel::IsAlnum(text[at - 1]);
    if (!starts_word || !StartsWithOrdinal(text.substr(at))) continue;
    return std::string(text).erase(kernel::SkipWhile(text, at, kernel::IsDigit), kEnding);
  }
  return {};
}

std::string WithOtherEnding(std::string_view text) {
  const std::string with = WithOrdinalEnding(text), without = WithoutOrdinalEnding(text);
  // An ordinal in words takes two steps: "w forty-second st" becomes "w 42nd st" and then "w 42
  // st". If there is none, the empty text passes through and stays empty.
  if (!with.empty() || !without.empty()) return with.empty() ? without : with;
  return WithoutOrdinalEnding(WithOtherOrdinal(text));
}

std::string WithOtherOrdinal(std::string_view text) {
  for (size_t at = 0; at < text.size(); ++at) {
    if (!kernel::StartsWord(text, at)) continue;
    const std::string_view rest = text.substr(at);
    std::string other;
    size_t length = 0;
    if (StartsWithOrdinal(rest)) {
      const size_t digits = kernel::SkipWhile(rest, 0, kernel::IsDigit);
      length = digits + kEnding;
      const auto number = static_cast<size_t>(kernel::ToLong(rest.substr(0, digits)));
      // Two digits at most keep the index within the 100 entries. For "142nd", or for "0th" with
      // its empty entry, nothing is set and the search goes on to the next word.
      if (digits <= 2) other = OrdinalsInWords()[number];
    } else if (const size_t number = ReadWords(rest); number > 0) {
      length = OrdinalsInWords()[number].size();
      other = InDigits(number);
    }
    if (!other.empty()) {
      return std::string(text.substr(0, at)).append(other).append(rest.substr(length));
    }
  }
  return {};
}

std::string WithOtherNumber(const Habits& habits, std::string_view text, bool is_name) {
  if (std::string other = WithRomanNumber(habits, text); !other.empty()) return other;
  if (std::string other = WithOtherOrdinal(text); !other.empty()) return other;
  // The number of a name stands in front of a word, and the house's beyond it: before the name, or
  // behind it where the number follows the street.
  std::string_view found;
  bool has_word_before = is_name;
  for (size_t end = 0; end < text.size();) {
    const size_t start = kernel::SkipWhile(text, end, std::not_fn(kernel::IsAlnum));
    // Behind a comma a new part begins, whose first number may be a house's again.
    if (text.substr(end, start - end).find(',') != text.npos) has_word_before = false;
    end = kernel::SkipWhile(text, start, kernel::IsAlnum);
    const std::string_view word = text.substr(start, end - start);
    const bool is_apart =
        (start == 0 || text[start - 1] == ' ') && kernel::CharAt(text, end) == ' ';
    // In "5 6 Mile Road" the 5 has no word before it and no letter behind it, while the 6 has both
    // and is taken. Where the house number comes first, a later match replaces an earlier one;
    // where it follows the street, the first one stays.
    const bool may_be_of_name = is_apart && kernel::IsAnyLetter(kernel::CharAt(text, end + 1)) &&
                                (habits.number_follows_street ? found.empty() : has_word_before);
    if (may_be_of_name && habits.words.Has(WordKind::kNumeral, word) &&
        !indexes::EndsInNumberedRoad(habits, text.substr(0, start))) {
      found = word;
    }
    has_word_before = true;
  }
  // From here on the iterators of found are used together with those of the text, so it has to
  // point into it.
  if (found.empty()) return {};
  // But "Calle 2 de Mayo" has no house.
  const std::string_view before = kernel::Trim({text.begin(), found.begin()});
  // A number behind the street is the house's unless digits come later, which may then be the
  // house's instead. So "Calle Mayor 2 Madrid" is left as it is.
  const bool is_house = habits.number_follows_street && !is_name &&
                        !habits.words.Has(WordKind::kLeadingType, kernel::LastWord(before)) &&
                        std::none_of(found.end(), text.end(), kernel::IsDigit);
  if (is_house) return {};
  // The row exists, because found was only set for a word listed as a numeral. Digits are replaced
  // by the first form of the row, and a word by its short form.
  const settings::WordRow* row = habits.words.Find(WordKind::kNumeral, found);
  const std::string& other = kernel::IsDigit(found.front()) ? row->forms.front() : row->Short();
  return std::string(text.begin(), found.begin()).append(other).append(found.end(), text.end());
}

std::vector<std::string> WithOrdinalCompleted(std::string_view text) {
  const size_t start = kernel::WordStart(text, text.size());
  const std::string_view begun = text.substr(start);
  std::vector<std::string> completed;
  for (size_t number = 1; number <= kMostCompleted && !begun.empty(); ++number) {
    const std::string& word = OrdinalsInWords()[number];
    // A word already typed in full is not completed. "s" gives 2nd, 6th, 7th, 16th and 17th, in
    // that order.
    const bool may_be_meant = begun.size() < word.size() && kernel::StartsWithNoCase(word, begun);
    if (may_be_meant) completed.push_back(std::string(text.substr(0, start)) + InDigits(number));
  }
  return completed;
}

bool HasOtherNumber(const Habits& habits, std::string_view typed, std::string_view name) {
  // Two words mean that the name is nothing but a type and a letter. A typed text with neither
  // letter nor number, such as "avenue", contradicts nothing and gives false.
  if (const StreetLetter own = FindLetter(habits, name); own.letter != 0 && own.words == 2) {
    return !kernel::HoldsWords(typed, {&own.letter, 1}) &&
           (FindLetter(habits, typed).letter != 0 || !NumbersOfName(habits, typed).empty());
  }
  const std::vector<size_t> own = NumbersOfName(habits, name);
  if (own.empty()) return false;
  // For Rue du 8 Mai 1945 own is 8 and 1945. "8 mai 45" shares the 8; "mai 1945" shares the 1945
  // and has fewer numbers; "9 mai 1945" has as many but lacks the leading 8, so it is another
  // street.
  const std::vector<size_t> numbers = NumbersOfName(habits, typed);
  if (numbers.empty()) return FindLetter(habits, typed).letter != 0;
  // Of a date one is enough: "8 mai 45" is Rue du 8 Mai 1945, and so is "mai 1945", but not "9 mai
  // 1945".
  return std::ranges::find_first_of(own, numbers) == own.end() ||
         (numbers.size() >= own.size() && std::ranges::count(numbers, own.front()) == 0);
}

}  // namespace house_numbers
