// Which texts of a row are notes, and where the name of a street ends before one.
#include <algorithm>

#include "engine/indexes/numbered_roads.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/list_names.h"
#include "tools/lldbuild/list/listed_address.h"
#include "tools/lldbuild/list/notes.h"
#include "tools/lldbuild/list/number_writings.h"
#include "tools/lldbuild/list/row_names.h"
#include "tools/lldbuild/list/spellings.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

using house_numbers::Number;
using settings::WordKind;

bool RowNames::IsRemark(std::string_view text, std::string_view before) const {
  std::string_view behind_type = text, name = before;
  if (words_.Has(WordKind::kLeadingType, kernel::TakeWord(behind_type))) return false;
  if (!words_.Has(WordKind::kLeadingType, kernel::TakeWord(name))) name = before;
  // Behind "rue Haute" there may be one, but "rue de la" and "rue du Bord de" go on.
  const bool goes_on =
      name.size() < before.size() && !kernel::IsDigit(name[0]) &&  // unlike "Route 880"
      (kernel::Lower(name) == name || country_.IsSmallWord(kernel::LastWord(name)));
  return !goes_on && country_.IsRemark(text, std::string(name).append(" ").append(address_.town));
}

// "Mill Lane" for "Mill Lane closed 03/2019". Behind the address, and in a column for flats, what
// stands before the note belongs to it: "prefers email" and "3 bedrooms".
std::string_view RowNames::WithoutRemark(std::string_view text, ColumnUse use) {
  size_t start = words_.StartOfNote(text);
  is_cut_ = start < text.size();
  may_go_on_ = is_cut_ && HasOwnCapitals(text) && !IsRemark(text.substr(start), "") &&
               !kernel::HasDigit(text.substr(start));
  if (!is_cut_) return text;
  const std::string_view before = kernel::Trim(text.substr(0, start));
  const size_t end = std::min(streets_.EndWithin(before), words_.EndOfHouse(before));
  const std::string_view rest = before.substr(end);
  const bool is_named = use != ColumnUse::kLine || kernel::HasDigit(before) ||
                        words_.MayEndName(kernel::LastWord(before)) ||
                        words_.EndOfHouse(before) < before.size();
  const bool has_address = HasStreet() && !address_.number.empty();
  const bool is_counted =  // "3 beds", but "7 moved" in a column for numbers
      HasStreet() && !kernel::HasLetter(before) && use != ColumnUse::kPremise;
  // "Flat 2 closed", but "shop closed" has no part.
  const bool has_part = words_.NamesPart(before) && words_.IsPart(before);
  if (!has_part && (has_address || is_counted || use == ColumnUse::kFlat || !is_named)) {
    start = 0;
  } else if (!kernel::HasDigit(rest) && !words_.NamesPart(rest)) {
    start = end;  // "Ford Road Tuesdays only"
  }
  // "Mill Lane 3 beds"
  const size_t number = kernel::WordStart(before, before.size());
  const std::string_view street = WithoutLastWord(before);
  const bool has_count = start > number && kernel::IsDigit(before[number]) &&
                         !country_.number_follows_street && streets_.HasType(street) &&
                         !streets_.MayHaveNumber(street);
  if (has_count) start = number;
  start = std::min(start, StartOfRemarkBehindHouse(before));
  address_.LoseNote(kernel::Trim(text.substr(start)));
  return kernel::Trim(text.substr(0, start));
}

// Where a note begins whose last words were known: the "gekündigt" of "Gartenweg 7 gekündigt
// zum 31.12.2020" and the "under" of "14 Broadway under renovation".
size_t RowNames::StartOfRemarkBehindHouse(std::string_view text) const {
  const size_t number = text.find_last_of("0123456789");
  if (number == text.npos) return text.size();
  const size_t end = kernel::SkipBlanks(text, kernel::WordEnd(text, number));
  const std::string_view house = kernel::Trim(text.substr(0, end)), behind = text.substr(end);
  if (behind.empty() || words_.NamesPart(behind)) return text.size();
  const size_t start = kernel::WordStart(text, number);
  const bool counts_things =  // "Mill Lane 3 doors up from the inn"
      !country_.number_follows_street && streets_.HasType(kernel::Trim(text.substr(0, start))) &&
      words_.NamesThings(FirstWord(behind));
  if (counts_things) return start;
  const bool is_all =
      kernel::HasLetter(house) && !words_.MayBeBehindHouse(behind) && IsRemark(behind, house);
  return end + (is_all ? 0 : StartOfRemark(behind));
}

size_t RowNames::StartOfNote(std::string_view text, size_t from, const Number& number,
                             const PartNumbers& numbers, bool has_house, ColumnUse use) const {
  const std::string_view between = numbers.Before(number, from), behind = numbers.Behind(number);
  const auto start_of = [&](std::string_view words) {
    return static_cast<size_t>(words.data() - text.data());
  };
  // "no # yet", but "Flat One"
  const bool counts_nothing =
      number.value.size() > 1 && IsRemark(number.value, "") && !words_.IsPart(number.whole);
  const bool is_measure = kernel::IsAmong(number.whole.back(), "'\"%#");  // "90' deep"
  const size_t point = numbers.EndOf(number);
  const size_t decimals = kernel::SkipWhile(text, point + 1, kernel::IsDigit);
  const bool has_decimals =  // "1.2km" and "9.45", but "Flat 1.2b"
      kernel::CharAt(text, point) == '.' && decimals > point + 1 && number.word.empty();
  if (counts_nothing || is_measure || has_decimals) return numbers.StartOf(number);
  const bool is_second_half = between == "/" && !kernel::HasLetter(behind);  // of "Flat 2/1"
  // "Rear of 14", but "bill to 14"
  const std::string_view begin = FirstWord(between);
  const bool says_where = words_.PointsToNumber(between) &&
                          (words_.Has(WordKind::kFloorName, begin) || !IsRemark(begin, ""));
  const bool is_whole = HasStreet() && !address_.number.empty();  // and "bills to 6 Mill Lane"
  const bool begins_street =                                      // "Mill Place, 4213 55 Street"
      has_house && between.empty() && words_.Habits().has_directions &&
      streets_.BeginsWithType(behind);
  if (is_second_half || begins_street || JoinsNumbers(between, words_) ||
      (says_where && !is_whole)) {
    return text.size();
  }

  const size_t end = has_house ? EndOfStreet(between) : streets_.EndWithin(between);
  const std::string_view name = between.substr(0, end), rest = kernel::Trim(between.substr(end));
  const bool says_what_it_counts = !number.word.empty();
  const bool is_choice = has_house && kernel::Lower(between) == between;
  if (is_choice && IsRemark(between, "")) return start_of(between);  // "67 or 69"
  // "33 Grey Road 25 blue house": no number of a house follows an American street.
  const bool is_of_road = rest.empty() && streets_.HasType(name) && streets_.MayHaveNumber(name);
  if (is_of_road) return IsRemark(behind, name) ? start_of(behind) : text.size();
  if (!rest.empty()) {
    const bool is_note = !says_what_it_counts || IsRemark(rest, name);
    return is_note ? start_of(rest) : text.size();
  }
  const bool follows_street = HasStreet();
  // "U14" is a unit in front of its house, and a team behind it.
  const bool is_code = number.word.size() == 1 && kernel::IsLetter(number.word[0]);
  if (is_code && (follows_street || !name.empty())) return numbers.StartOf(number);
  const bool follows_name = !name.empty() && !Last().empty();
  const bool counts_houses =  // "Mill Manor, lodge 42"
      address_.number.empty() && !words_.Habits().has_directions &&
      (words_.Has(WordKind::kBuilding, name) || words_.Has(WordKind::kFirm, name));
  if (follows_name && !counts_houses && !streets_.HasType(name)) {  // "3 Mill Lane, Baxi 24"
    const bool is_of_name =  // "Ashby Reserve #29", but "Mill Towers #29" has a flat
        !says_what_it_counts || (number.word == "#" && !words_.NamesHouse(name));
    const bool is_note = (follows_street && is_of_name) || IsRemark(name, Last());
    if (is_note) return start_of(name);
  }
  // Behind the whole address a mere number needs a street of its own.
  const bool has_address = follows_street || (!address_.number.empty() && !name.empty());
  // "Rose House, 2 stoves" and "Mill Inn, room 6 clock"
  const bool is_of_house = use != ColumnUse::kPremise && name.empty() && !Last().empty() &&
                           !streets_.HasType(behind) && IsRemark(behind, Last());
  if (!has_address) return is_of_house ? numbers.StartOf(number) : text.size();
  const std::string_view street = follows_street ? Last() : name;
  if (says_what_it_counts) {
    // "ground floor bell", but "Flat 4 burnt 2020" has a note
    const bool is_flat = words_.UnitType(number.word) == country_.flat;
    const bool is_note = !is_flat && !words_.IsPart(behind) && IsRemark(behind, street);
    return is_note ? numbers.StartOf(number) : text.size();
  }
  const bool is_other =  // "no 50", "14 et 22" and "9-5"
      std::ranges::count_if(number.whole, kernel::IsAnyLetter) > 1 || IsTime(number.whole, words_);
  // "1 The Mews, 56 Grange Road", but "14 High Street / 3 Mill Lane" are two addresses.
  const bool names_street =
      !IsRemark(behind, street) &&
      (words_.MayEndName(kernel::LastWord(behind)) || RowsOfStreet(behind) > 0 ||
       ((address_.number.empty() || NamesHouse(street)) && HasOwnCapitals(behind)));
  const bool may_go_on = !kernel::HasLetter(behind) ||
                         (names_street && (address_.number.empty() || MayBeBuilding(street)));
  return may_go_on && !is_other ? text.size() : numbers.StartOf(number);
}

// Where words begin that are written otherwise than a name: the "blue" of "Kingsway blue door" and
// the "2nd" of "Kingsway 2nd house on left", but neither "Church fold" nor "Mill lane" has any.
size_t RowNames::StartOfRemark(std::string_view text) const {
  std::string_view rest = text;
  const bool is_french = words_.Has(WordKind::kLeadingType, kernel::TakeWord(rest)) &&
                         !kernel::IsDigit(kernel::CharAt(rest, 0));  // unlike "Route 880"
  while (!rest.empty()) {
    const std::string_view name = kernel::Trim(text.substr(0, text.size() - rest.size()));
    const std::string_view word = kernel::TakeWord(rest);
    const bool may_end = is_french ? is_cut_ || KnowsStreet(name) ||
                                         (!rest.empty() && streets_.DirectionOf(rest).empty())
                                   : !rest.empty() || streets_.HasType(name) ||
                                         words_.Has(WordKind::kNameEnding, kernel::LastWord(name));
    // "Bruce Road 11", "Road 37 N" and "West 45th Ave"
    const bool is_road =
        words_.Habits().has_directions &&
        ((streets_.MayHaveNumber(name) && (rest.empty() || !streets_.DirectionOf(rest).empty())) ||
         streets_.BeginsWithType(rest));
    const bool ends_name =  // "Church street North", but "rue du Lac fermé" is no farm
        (is_french ? !streets_.DirectionOf(word).empty() : words_.MayEndName(word)) &&
        !IsRemark(rest, name);
    const bool goes_on = streets_.HasType(text) && !streets_.HasType(name);  // "Mill gap rd"
    const bool is_remark = (IsRemark(word, name) && !ends_name && !goes_on) ||
                           (kernel::IsDigit(word[0]) && !is_road && !streets_.GoesOn(name));
    if (may_end && is_remark && !indexes::EndsInNumberedRoad(words_.Habits(), name)) {
      return name.size();
    }
  }
  return text.size();
}

size_t RowNames::EndOfStreet(std::string_view text) const {
  text = text.substr(0, StartOfRemark(text));
  // But "Longrow South" is another street than Longrow, and "John Street Lower" than John Street.
  if (!words_.MayEndName(kernel::LastWord(text))) {
    const size_t known = list_.EndOfStreet(text, address_.town);
    const bool has_village = list_.HasBelowStreet(kernel::Trim(text.substr(known)));
    if (known > 0 && (has_village || !HasOwnCapitals(text))) return known;
  }
  return streets_.EndWithin(text);
}

bool RowNames::KnowsEndOf(std::string_view street, std::string_view behind) const {
  constexpr size_t kMostWords = 2;  // in the names of nearly all streets without a type
  const std::vector<std::string_view> names = kernel::Split(street, ' ');
  // "rue des Pins gris" may be whole, and "rue du Lac vide" have a note.
  const std::string_view begin = WithoutLastWord(street);
  const bool may_end_before = words_.Has(WordKind::kLeadingType, names.front()) &&
                              streets_.DirectionOf(names.back()).empty() &&
                              IsRemark(names.back(), begin);
  if (may_end_before && !list_.IsEmpty()) {
    return list_.EndOfStreet(street, address_.town) == street.size();
  }
  if (streets_.HasType(street) || words_.Has(WordKind::kNameEnding, names.back()) ||
      words_.Has(WordKind::kName, names.back())) {
    return true;
  }
  if (kernel::IsDigit(names.back()[0]) && streets_.MayHaveNumber(begin)) return true;
  const std::string_view number = kernel::LastWord(begin);  // "Concession 2 NDR"
  const bool has_township = !number.empty() && kernel::IsDigit(number[0]) &&
                            indexes::EndsInNumberedRoad(words_.Habits(), WithoutLastWord(begin));
  if (has_township) return true;
  // "The Strand" and "Upper Castlegate"
  const bool is_one_name = names.size() == 2 && (words_.Has(WordKind::kArticle, names[0]) ||
                                                 words_.Has(WordKind::kName, names[0]));
  if (is_one_name) return true;
  // The note of "Derngate Last house" begins before its first small word.
  const bool may_have_note = names.size() > 1 && (is_cut_ || IsRemark(behind, street));
  if (!may_have_note && words_.MayEndName(names.back())) return true;
  // "Chase Side Baxi 24"
  if (kernel::IsDigit(names.back()[0]) && !words_.Habits().has_directions) {
    return indexes::EndsInNumberedRoad(words_.Habits(), begin);
  }
  // Beside a "Tunsgate" there may be a "Tunsgate Quarter", or somebody's note.
  const size_t known = list_.EndOfStreet(street, address_.town);
  if (known > 0 || may_have_note || may_go_on_) return known == street.size();
  return names.size() <= kMostWords || HasOwnCapitals(street);
}

}  // namespace lldbuild
