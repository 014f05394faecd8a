// Where Australians and Americans leave out the comma between two elements.
#include <algorithm>
#include <span>

#include "engine/auxiliary/dictionary/line_terms.h"
#include "engine/framework/base/text_filters.h"
#include "engine/indexes/dictionary/number_tests.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

using kernel::CharAt;

// Whether one of the words is a street's type. The first one is only when it is alone: "Esplanade",
// but not "St Kilda".
bool NamesStreet(const DDFBrenvikRecord& record, std::string_view text) {
  // Trimmed so that start is 0 just for the first word, and end reaches words.size() behind the
  // last one.
  const std::string_view words = kernel::Trim(text);
  for (size_t end = 0; end < words.size();) {
    const size_t start = kernel::SkipBlanks(words, end);
    end = kernel::WordEnd(words, start);
    const bool may_be_type = start > 0 || end == words.size();
    if (may_be_type && framework::NamesStreetType(record, words.substr(start, end - start))) {
      return true;
    }
  }
  return false;
}

}  // namespace

// Gives the line in the order of other countries, or an empty string where it does not apply. It
// needs two numbers with text in front: the first without a unit's word, the second a house's.
// "Rose Cafe 2/14 High St" only gets a comma, while "High St 2/14 Sampleton" has its numbers moved
// to the front.
std::string WithUnitAtStreet(const DDFBrenvikRecord& record,
                             const house_numbers::TypedNumbers& numbers) {
  using house_numbers::Counts;
  const std::span<const house_numbers::Number> all = numbers.All();
  if (all.size() < 2 || !all[0].word.empty() || all[1].counts != Counts::kHouse) return {};
  const std::string_view typed = numbers.Text();
  // Each number's whole is a view into the typed text, so the distance between the pointers is an
  // offset in it.
  const auto start = static_cast<size_t>(all[0].whole.data() - typed.data());
  const auto end = static_cast<size_t>(all[1].whole.data() - typed.data()) + all[1].whole.size();
  const std::string_view both = typed.substr(start, end - start), rest = typed.substr(end);
  const std::string_view name = kernel::Trim(typed.substr(0, start));
  const std::string_view last = kernel::LastWord(name);
  if (!kernel::HasAlnum(name)) return {};
  if (all[0].counts == Counts::kUnit) {
    // The street comes behind the numbers, so what stands before them is another element: "Rose
    // Cafe,2/14 High St".
    if (NamesStreet(record, rest)) return std::string(name).append(",").append(typed.substr(start));
    // "St 2/14" is a store, but "High St 2/14" has a street.
    const bool names_street = last.size() < name.size() && framework::NamesStreetType(record, last);
    // A name without a street's type passes as well, if its last word names no unit: "Broadway
    // 2/14" becomes "2/14 Broadway".
    if (house_numbers::NamesUnit(numbers.ReadBy(), last) && !names_street) return {};
  } else {
    // "High Street 2 14 Sampleton". At the end of a line a postcode may begin.
    const bool has_blank = both.size() == all[0].whole.size() + 1 + all[1].whole.size() &&
                           kernel::HasAlnum(rest) && !NamesStreet(record, rest) &&
                           !BKSMatchPostcodeTemplate(all[1].whole, record.spotPostcode);
    if (!has_blank || !framework::NamesStreetType(record, last)) return {};
  }
  return std::string(both).append(" ").append(name).append(rest);
}

// Puts commas around a box beside a rural route, whichever comes first, or returns an empty
// string. "RR 2 Box 15 Sampleton" has end at 4, next at 5 and behind at 11, and becomes "RR 2,Box
// 15,Sampleton".
std::string WithRuralBoxApart(const house_numbers::Habits& habits, std::string_view text) {
  // Behind a word and its number.
  auto end_of = [&](size_t start) {
    const size_t number =
        kernel::SkipBlanks(text, kernel::SkipWhile(text, start, kernel::IsAnyLetter));
    return kernel::SkipWhile(text, number, kernel::IsDigit);
  };
  const size_t end = end_of(0), next = kernel::SkipBlanks(text, end), behind = end_of(next);
  const std::string_view first = text.substr(0, end), second = text.substr(next, behind - next);
  auto is_box = [](std::string_view part) {
    return kernel::StartsWithNoCase(part, "box ") && kernel::IsDigit(part.back());
  };
  const bool has_both = (house_numbers::NamesRoute(habits, first) && is_box(second)) ||
                        (is_box(first) && house_numbers::NamesRoute(habits, second));
  // Without a blank between the two, the comma would overwrite a letter of the second, or fall
  // behind the text.
  if (!has_both || next == end) return {};
  std::string parts(text);
  parts[end] = ',';
  // Commas replace blanks and the length stays, so behind still fits parts.
  if (CharAt(text, behind) == ' ') parts[behind] = ',';
  return parts;
}

// Sets at most one comma. Postcodes that lack a blank come first, as the search by words below
// cannot see them.
void SplitAtPostcode(const LineRules& rules, std::string& term) {
  constexpr size_t kMostWords = 2;
  // A view of term, which an insertion may leave dangling: hence the return right after each
  // change.
  const std::string_view text = term;
  // The 2998 of "2998 2,14 High Street" is none, as another number stands alone behind it.
  const size_t second = kernel::SkipBlanks(text, kernel::WordEnd(text, 0));
  const size_t behind = kernel::SkipWhile(text, second, kernel::IsDigit);
  const bool has_second = behind > second && (behind == text.size() || text[behind] == ',');
  const bool may_begin_with_house = !rules.habits->number_follows_street && !has_second;
  auto is_postcode = [&](std::string_view part) {
    // Digits alone pass only as the beginning of the text, and only where no house can stand
    // there. The 2998 that ends "High Street 2998" may be a house.
    const bool may_be_house = !text.starts_with(part) || may_begin_with_house;
    return kernel::HasDigit(part) && (!may_be_house || kernel::HasLetter(part)) &&
           BKSMatchPostcodeTemplate(part, rules.brenvik->spotPostcode);
  };
  // "9999xa17b" lacks the blank in front of its house.
  constexpr size_t kShortest = 5, kLongest = 8;
  // For "9999xa17b" the first digit from index 5 on is at 6, which gives "9999xa,17b".
  for (size_t house = kShortest; house <= std::min(kLongest, text.size()); ++house) {
    if (!kernel::IsDigit(CharAt(text, house))) continue;
    const std::string_view postcode = text.substr(0, house);
    // Without a letter, a long number could be cut between its own digits.
    if (!kernel::HasLetter(postcode) || !is_postcode(postcode)) continue;
    term.insert(house, ",");
    return;
  }
  // Nor does "rue Haute75011 Paris" have one in front of its postcode.
  constexpr size_t kFewestDigits = 4;
  for (size_t digits = 1; digits < text.size(); ++digits) {
    if (!kernel::IsDigit(text[digits]) || !kernel::IsAnyLetter(text[digits - 1])) continue;
    const std::string_view rest = text.substr(digits, kernel::WordEnd(text, digits) - digits);
    // "Haute12" stays whole, as its 12 is too short.
    const bool may_be_house = rest.size() < kFewestDigits;
    if (may_be_house || !BKSMatchPostcodeTemplate(rest, rules.brenvik->spotPostcode)) continue;
    term.insert(digits, ",");
    return;
  }
  // Start moves back from the end and end moves forward, a word each time, so the second pass
  // tries pairs such as "AB1 2CD".
  size_t start = text.size(), end = 0;
  for (size_t words = 0; words < kMostWords; ++words) {
    start = kernel::WordStart(text, kernel::SkipBackWhile(text, start, kernel::IsSpace));
    end = kernel::WordEnd(text, kernel::SkipBlanks(text, end));
    // One side has reached the whole term: nothing would be left to part, and there is no blank to
    // overwrite.
    if (start == 0 || end == text.size()) return;
    if (is_postcode(text.substr(start))) {
      term[start - 1] = ',';
      return;
    }
    if (is_postcode(text.substr(0, end))) {
      term[end] = ',';
      return;
    }
  }
}

}  // namespace single_line
