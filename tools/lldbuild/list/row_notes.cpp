#include "tools/lldbuild/list/row_notes.h"

#include <algorithm>

#include "engine/indexes/numbered_roads.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/list_names.h"
#include "tools/lldbuild/list/listed_address.h"
#include "tools/lldbuild/list/notes.h"
#include "tools/lldbuild/list/number_writings.h"
#include "tools/lldbuild/list/spellings.h"

namespace lldbuild {

using house_numbers::Counts;
using house_numbers::Number;
using settings::WordKind;

RowNotes::RowNotes(const ListCountry& country, const CountryWords& words, const ListNames& list,
                   const RowNames& names, ListedAddress& address)
    : country_(country),
      words_(words),
      streets_(words.Streets()),
      habits_(house_numbers::HabitsOf(country.data_set)),
      list_(list),
      names_(names),
      address_(address) {}

bool RowNotes::HasAddress() const { return names_.HasStreet() && !address_.number.empty(); }

bool RowNotes::IsRemark(std::string_view text, std::string_view before) const {
  return country_.IsRemark(text, std::string(before).append(" ").append(address_.town));
}

// "Mill Lane" for "Mill Lane closed 03/2019". Behind the address, and in a column for flats, what
// stands before the note belongs to it: "prefers email" and "3 bedrooms".
std::string_view RowNotes::WithoutRemark(std::string_view text, ColumnUse use) {
  size_t start = words_.StartOfNote(text);
  if (start == text.size()) return text;
  const std::string_view before = kernel::Trim(text.substr(0, start));
  const size_t end = streets_.EndWithin(before);
  const std::string_view rest = before.substr(end);
  const bool is_named = use != ColumnUse::kLine || kernel::HasDigit(before) ||
                        streets_.HasType(before) || words_.MayEndName(kernel::LastWord(before));
  const bool is_counted = names_.HasStreet() && !kernel::HasLetter(before);  // "3 beds"
  if (!words_.NamesPart(before) &&
      (HasAddress() || is_counted || use == ColumnUse::kFlat || !is_named)) {
    start = 0;
  } else if (!kernel::HasDigit(rest) && !words_.NamesPart(rest)) {
    start = end;  // "Ford Road Tuesdays only"
  }
  address_.LoseNote(kernel::Trim(text.substr(start)));
  return kernel::Trim(text.substr(0, start));
}

size_t RowNotes::StartOfNote(std::string_view text, size_t from, const Number& number,
                             const PartNumbers& numbers, bool has_house) const {
  const std::string_view between = numbers.Before(number, from), behind = numbers.Behind(number);
  const auto start_of = [&](std::string_view words) {
    return static_cast<size_t>(words.data() - text.data());
  };
  if (JoinsNumbers(between, words_) || words_.PointsToNumber(between)) return text.size();

  const size_t end = has_house ? EndOfStreet(between) : streets_.EndWithin(between);
  const std::string_view name = between.substr(0, end), rest = kernel::Trim(between.substr(end));
  const bool says_what_it_counts = !number.word.empty();
  if (!rest.empty()) {
    const bool is_note = !says_what_it_counts || IsRemark(rest, name);
    return is_note ? start_of(rest) : text.size();
  }
  const bool follows_street = names_.HasStreet();
  // "U14" is a unit in front of its house, and a team behind it.
  const bool is_code = number.word.size() == 1 && kernel::IsLetter(number.word[0]);
  if (is_code && (follows_street || !name.empty())) return numbers.StartOf(number);
  const bool follows_name = !name.empty() && !names_.Last().empty();
  if (follows_name && !streets_.HasType(name)) {  // "3 Mill Lane, Baxi 24"
    const bool is_note = (follows_street && !says_what_it_counts) || IsRemark(name, names_.Last());
    if (is_note) return start_of(name);
  }
  // Behind the whole address a mere number needs a street of its own.
  const bool has_address = follows_street || (!address_.number.empty() && !name.empty());
  if (!has_address) return text.size();
  const std::string_view street = follows_street ? names_.Last() : name;
  if (says_what_it_counts) {
    // "ground floor bell"
    const bool is_note = kernel::HasLetter(behind) && !words_.IsPart(behind) &&
                         (!kernel::HasDigit(number.whole) || IsRemark(behind, street));
    return is_note ? numbers.StartOf(number) : text.size();
  }
  const bool is_time = std::ranges::count_if(number.whole, kernel::IsAnyLetter) > 1;  // "3pm"
  // "1 The Mews, 56 Grange Road", but "14 High Street / 3 Mill Lane" are two addresses.
  const bool names_street = words_.MayEndName(kernel::LastWord(behind)) ||
                            (HasOwnCapitals(behind) && !IsRemark(behind, street));
  const bool may_go_on =
      !kernel::HasLetter(behind) || !streets_.DirectionOf(behind).empty() ||
      (names_street && (address_.number.empty() || names_.MayBeBuilding(street)));
  return may_go_on && !is_time ? text.size() : numbers.StartOf(number);
}

size_t RowNotes::EndOfStreet(std::string_view text) const {
  const size_t end = streets_.EndWithin(text);
  // But "Longrow South" is another street than Longrow, and "John Street Lower" than John Street.
  if (!words_.MayEndName(kernel::LastWord(text))) {
    const size_t known = list_.EndOfStreet(text, address_.town);
    const bool has_village = list_.HasBelowStreet(kernel::Trim(text.substr(known)));
    if (known > 0 && (has_village || !HasOwnCapitals(text))) return known;
  }
  std::string_view rest = text;
  const bool is_whole = end < text.size() || streets_.HasType(text) ||
                        words_.Has(WordKind::kLeadingType, kernel::TakeWord(rest));
  while (!is_whole && !rest.empty()) {
    const std::string_view name = kernel::Trim(text.substr(0, text.size() - rest.size()));
    const std::string_view word = kernel::TakeWord(rest);
    const bool may_end = !rest.empty() || words_.Has(WordKind::kNameEnding, kernel::LastWord(name));
    // "2nd house on left"
    const bool is_note =
        IsRemark(word, name) || (kernel::IsDigit(word[0]) && !country_.number_follows_street);
    if (may_end && is_note && !words_.MayEndName(word) &&
        !indexes::EndsInNumberedRoad(habits_, name)) {
      return name.size();
    }
  }
  return end;
}

bool RowNotes::KnowsEndOf(std::string_view street) const {
  constexpr size_t kMostWords = 2;  // in the names of nearly all streets without a type
  const std::vector<std::string_view> names = kernel::Split(street, ' ');
  if (words_.MayEndName(names.back())) return true;
  // Beside a "Tunsgate" there may be a "Tunsgate Quarter", or somebody's note.
  const size_t known = list_.EndOfStreet(street, address_.town);
  if (known > 0) return known == street.size();
  return !list_.HasNotes() || names.size() <= kMostWords || HasOwnCapitals(street) ||
         std::ranges::any_of(names, [&](auto name) {
           return words_.Has(WordKind::kType, name) || words_.Has(WordKind::kLeadingType, name);
         });
}

}  // namespace lldbuild
