// "14 High Street": the number stands before the street.
#include <algorithm>
#include <utility>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/indexes/house_numbers/ordinals.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/counted_names.h"
#include "tools/lldbuild/list/number_writings.h"
#include "tools/lldbuild/list/part_reader.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

namespace {

using house_numbers::Counts;
using house_numbers::Number;
using house_numbers::TypedNumbers;
using settings::WordKind;

class NumberFirstReader : public PartReader {
 public:
  using PartReader::PartReader;

 private:
  void ReadPart(const std::string& whole, const ListPart& part) override;
  void ReadNumbers(std::string_view text, const PartNumbers& numbers, const ListPart& part);
  std::string_view WithoutFloor(std::string_view text, ColumnUse use);
  bool IsNoteBehindHouse(std::string_view rest, bool is_premise) const;
  void AddNames(std::string_view rest, ColumnUse use, bool has_house);
  bool BeginsStreet(const Number& number, const PartNumbers& numbers, ColumnUse use);
  bool EndsName(const Number& number, const PartNumbers& numbers, std::string_view between,
                const ListPart& part) const;
  bool MayEndStreet(const Number& number, const PartNumbers& numbers, const ListPart& part) const;
  bool IsOfGroup(const PartNumbers& numbers) const;
  size_t TakeNumberedStreet(std::string_view text);
  bool IsOfGroupBefore(const PartNumbers& numbers, const ListPart& part) const;
  bool BeginsWithRoute(std::string_view text, const PartNumbers& numbers) const;
  void AddRoute(std::string_view text);
  bool TakeNumber(const Number& number, std::string_view between, std::string_view behind,
                  bool has_house);
  void TakeFloor(const Number& number);
  bool TakePlot(const Number& number, std::string_view between, std::string_view behind);
  bool TakeBeside(const Number& number, std::string_view between);
  void TakeHouse(const Number& number, bool may_have_building);

  const Number* before_ = nullptr;  // the last number of the part that was taken
  bool follows_unit_ = false;       // which was added as one
  bool follows_note_ = false;       // which was lost as one
  bool has_house_beside_ = false;   // of the part that is read
  bool has_street_behind_ = false;  // the last number that was taken
  bool is_behind_comma_ = false;    // the house's number ended the part before
  bool is_behind_number_ = false;   // which had nothing else: "14, Mill Road"
};

// What is left without a floor, or nothing if all of it is one, or a note.
std::string_view NumberFirstReader::WithoutFloor(std::string_view text, ColumnUse use) {
  // A house may have its name in the column for flats, but what is neither is a note.
  const bool is_plot = words_.Has(WordKind::kPlot, FirstWord(text));
  const bool is_note = use == ColumnUse::kFlat && !words_.MayBeBehindHouse(text) && !is_plot &&
                       !names_.NamesBuilding(text) &&
                       (kernel::HasDigit(text) || names_.IsRemark(text, ""));
  if (is_note) {
    address_.LoseNote(text);
    return {};
  }
  const size_t floor = words_.EndOfFloor(text);
  AppendPart(address_.part, kernel::Trim(text.substr(0, floor)));
  text.remove_prefix(floor);
  const size_t point = std::min(text.find('.'), text.size());
  if (!words_.IsPart(text) || !kernel::IsDigit(kernel::CharAt(text, point + 1))) return text;
  AppendPart(address_.part, text);  // "Suite 1.03"
  return {};
}

// "RR 2 Site 5 Box 12"
bool NumberFirstReader::BeginsWithRoute(std::string_view text, const PartNumbers& numbers) const {
  const bool has_route = std::ranges::any_of(numbers.All(), [](const Number& number) {
    return number.counts == Counts::kNothing && kernel::IsAnyLetter(number.whole.front());
  });
  return has_route && !kernel::IsDigit(text[0]) && !streets_.HasType(text);
}

// The "Site 5 Box 12" of "RR 2 Site 5 Box 12" is a house on it, and "RR 2" alone is all there is.
void NumberFirstReader::AddRoute(std::string_view text) {
  const auto route = FindRoute(text, words_);
  std::string house(text);
  if (route) house.erase(route->start, route->end - route->start);
  if (!route || CountNames(house) == 0) return AddName(text, Sign::kNone);
  AddName(house, Sign::kNone);
  AddName(route->name, Sign::kType);
}

void NumberFirstReader::ReadPart(const std::string& whole, const ListPart& part) {
  std::string_view side = whole;  // "2 Right, 14 Mill Road"
  const bool is_door = kernel::AreDigits(kernel::TakeWord(side)) &&
                       words_.Has(WordKind::kFloorName, side) && HasNumberBeside(part);
  if (is_door) return AppendPart(address_.part, whole);
  const std::string_view text = WithoutFloor(whole, part.use);
  if (text.empty()) return;
  const PartNumbers numbers(words_.Habits(), text);
  const bool may_deny =  // "14, no 41, High Street"
      part.goes_on && !address_.number.empty() && house_.CountUnits() == 0 &&
      (kernel::EqualNoCase(FirstWord(part.text), "no") ||
       (kernel::AreDigits(part.text) && kernel::EqualNoCase((&part)[-1].text, "no")));
  if (may_deny) address_.doubt = "nothing tells which number is the house's";
  const bool is_group = part.use == ColumnUse::kPremise && roads_ > 0 && IsOfGroup(numbers);
  if (is_group) return AddName(text, Sign::kNone);
  if (BeginsWithRoute(text, numbers)) return AddRoute(text);
  const size_t street = TakeNumberedStreet(text);
  if (street > 0 && street < text.size()) ReadPart(std::string(text.substr(street + 1)), part);
  if (street > 0) return;
  if (IsOfGroupBefore(numbers, part)) {
    if (names_.Last().empty()) AddName(std::exchange(address_.owner, {}), Sign::kNone);
    return names_.AddToLast(HouseAndUnits::TextOf(numbers.All()[0]), Sign::kNone);
  }
  ReadNumbers(text, numbers, part);
}

// The numbers of a part in their order, the names between them, and what is left behind the last.
void NumberFirstReader::ReadNumbers(std::string_view text, const PartNumbers& numbers,
                                    const ListPart& part) {
  size_t end = 0, note = text.size();  // of what has been taken, and where a note begins
  bool has_house = false;
  before_ = nullptr;
  follows_unit_ = follows_note_ = false;
  has_house_beside_ = HasNumberBeside(part);
  const std::string house = address_.number;
  const size_t known = names_.Size(), units = house_.CountUnits();
  for (const Number& number : numbers.All()) {
    if (number.counts == Counts::kNothing) continue;
    const std::string_view between = numbers.Before(number, end);
    note = names_.StartOfNote(text, end, number, numbers, has_house, part.use);
    if (note < text.size()) break;
    const bool is_of_name =
        number.counts == Counts::kHouse &&
        (BeginsStreet(number, numbers, part.use) || EndsName(number, numbers, between, part) ||
         (has_house && words_.PointsToNumber(between)) || streets_.GoesOn(between));
    if (is_of_name) continue;
    if (MayEndStreet(number, numbers, part)) {
      address_.doubt = "nothing tells whether " + std::string(text) + " is a street";
    }
    end = numbers.EndOf(number);
    has_street_behind_ = streets_.HasType(numbers.Behind(number));
    has_house |= TakeNumber(number, between, numbers.Rest(end), has_house);
  }
  // "6 ewes 1 tup", beside "29 Mill Road"
  const bool is_count = note > 0 && note < text.size() &&
                        !kernel::HasLetter(text.substr(0, note)) && has_house_beside_;
  if (is_count) {  // "45/55 anti-snap"
    address_.number = house;
    house_.KeepUnits(units);
    return address_.LoseNote(text);
  }
  if (note < text.size()) names_.LoseNote(text.substr(note));
  std::string_view rest = kernel::Trim(text.substr(end, note - end));
  if (rest.starts_with("& ")) {  // "14 & up the hill, Mill Road"
    names_.LoseNote(rest);
    rest = {};
  }
  // "37 or so" in a column for houses, but "30 ft ladder" beside "29 Mill Road"
  const bool is_premise = part.use == ColumnUse::kPremise && !has_house_beside_;
  if (has_house && IsNoteBehindHouse(rest, is_premise || has_house_beside_)) {
    if (!is_premise) {
      address_.number = house;
      house_.KeepUnits(units);
      names_.KeepFirst(known);  // without the "Round" of "Round 2 first call"
    }
    return address_.LoseNote(is_premise ? rest : text);
  }
  if (before_ != nullptr) names_.DoubtUnit(*before_, rest);
  AddNames(rest, part.use, has_house);
}

// The end of "Rose House, Nether End, 2 cats"
bool NumberFirstReader::IsNoteBehindHouse(std::string_view rest, bool is_premise) const {
  return !words_.MayEndName(kernel::LastWord(rest)) && !words_.IsPart(rest) &&
         (is_premise || !names_.Last().empty()) && names_.IsRemark(rest, names_.Last());
}

// What is left when the numbers are taken: the building, the street, or both.
void NumberFirstReader::AddNames(std::string_view rest, ColumnUse use, bool has_house) {
  const bool has_flat_alone =  // "Flat 5/3, Mill House"
      names_.Last().empty() && names_.NamesBuilding(rest) && !streets_.HasType(rest);
  if (has_flat_alone && house_.TakeHouseForUnit()) has_house = is_behind_comma_ = false;
  const bool may_have_building = !has_own_house_ && address_.number.empty();
  const size_t building =
      may_have_building ? words_.EndOfBuilding(rest, house_.CountUnits() > 0) : 0;
  AddName(rest.substr(0, building), Sign::kNone);
  rest.remove_prefix(building);
  const bool follows_house = has_house && !names_.LastFollowsNumber();
  const bool is_road = use == ColumnUse::kRoad;
  // The fields for houses hold no street when there is one for it.
  const bool may_be_road = is_road || use == ColumnUse::kLine || roads_ == 0;
  AddName(rest, is_road && roads_ == 1                        ? Sign::kColumn
                : use == ColumnUse::kPremise && !has_house    ? Sign::kHouse
                : !may_be_road                                ? Sign::kNone
                : follows_house                               ? Sign::kBehindNumber
                : is_behind_number_ && streets_.HasType(rest) ? Sign::kBehindNumber
                : is_behind_comma_                            ? Sign::kBehindNumberAndComma
                                                              : Sign::kNone);
  // But the number of "Mill Road 14, Nether End" has its street.
  const bool has_street = !names_.MayBeBuilding(names_.Last());
  is_behind_comma_ = has_house && rest.empty() && !has_street;
  is_behind_number_ = is_behind_comma_ && names_.Last().empty();
}

// Whether the number is the name of a street, as the house has another one: the 67 of
// "12345 67 Avenue NW".
bool NumberFirstReader::BeginsStreet(const Number& number, const PartNumbers& numbers,
                                     ColumnUse use) {
  const std::string_view behind = numbers.Behind(number);
  const bool has_miles = has_house_beside_ && kernel::EqualNoCase(FirstWord(behind), "Mile");
  if (has_miles) return true;  // "14 | 17 Mile Rocks Road"
  // Outside North America no street is called "41 Esplanade".
  const bool may_be_name = words_.Habits().has_directions;
  if (!may_be_name || !streets_.BeginsWithType(behind)) return false;
  // "4-1234 Highway 7" and "4-456 Avenue Rd", but "5020-48 Street Close"
  const bool is_numbered = &number != &numbers.All().back() && (&number + 1)->word.empty() &&
                           streets_.MayHaveNumber(behind);
  const bool is_named = behind.find(' ') != behind.npos && follows_unit_ &&
                        words_.Has(WordKind::kType, kernel::LastWord(behind)) &&
                        StepBetween(before_->value, number.value) > 0;
  if (is_numbered || is_named) return false;
  if (before_ != nullptr && before_->word.empty() && std::exchange(follows_unit_, false)) {
    house_.TakeUnitForHouse();  // "5020 - 48 Street"
    before_ = nullptr;
  }
  return HasOwnHouse(use) || !address_.number.empty();  // "12345, 67 Avenue NW"
}

// The same for a number that ends a name: the 7 of "99 Highway 7", "Concession Rd 7 E" and
// "Plot 7, 12 New Road".
bool NumberFirstReader::EndsName(const Number& number, const PartNumbers& numbers,
                                 std::string_view between, const ListPart& part) const {
  const std::string_view behind = numbers.Behind(number);
  const bool is_at_end = behind.empty() || !streets_.DirectionOf(behind).empty();
  const bool has_name = std::ranges::count_if(between, kernel::IsAnyLetter) > 1;
  if (!is_at_end || !has_name || JoinsNumbers(between, words_)) return false;
  const std::string_view last = kernel::LastWord(between);
  // "opp 14", "Sykes St S 309" and "upper 1927 26 Ave"
  if (words_.PointsToNumber(between) || !streets_.DirectionOf(last).empty() ||
      words_.IsPart(between)) {
    return false;
  }
  // No number follows an American street: "Concession 4".
  if (HasOwnHouse(part.use) || words_.Habits().has_directions || !address_.number.empty())
    return true;

  // "Plot 7, New Road" and "Rose House Cottage 4, New Road", but "Rose House 14" has the number 14.
  const auto next = parts_.subspan(static_cast<size_t>(&part - parts_.data()) + 1);
  // "Croft 11, Nether End", but the "Waterloo 9" of a street is number 9.
  if (last == between) return !next.empty() && !names_.KnowsStreet(between);
  if (part.use == ColumnUse::kPremise && roads_ > 0) return !words_.Has(WordKind::kBuilding, last);
  const bool may_have_house = kernel::EqualNoCase(last, "House") || streets_.HasType(between) ||
                              names_.KnowsStreet(between);
  if (!may_have_house) return !next.empty();  // "Beach hut 14, Castlegate"
  const auto house = std::ranges::find_if(next, [&](const ListPart& other) {
    const TypedNumbers others(words_.Habits(), other.text);
    return others.House() != nullptr && others.House()->whole.data() == other.text.data();
  });
  // But all numbers of "New Road 7, 12" are houses.
  return std::any_of(house, next.end(),
                     [](const ListPart& other) { return kernel::HasLetter(other.text); });
}

// Whether a number behind the last name of an address may belong to that: "Hortonwood 33" is a road
// of an estate, "Castlegate 12" a house, and "Stance 33" of a caravan park is neither.
bool NumberFirstReader::MayEndStreet(const Number& number, const PartNumbers& numbers,
                                     const ListPart& part) const {
  const std::string_view name = numbers.Before(number);
  const bool may_be_both =
      names_.Last().empty() || (name.find(' ') == name.npos && names_.RowsOfStreet(name) == 0);
  return number.counts == Counts::kHouse && &part == &parts_.back() && may_be_both &&
         &number == &numbers.All().front() && numbers.Rest(numbers.EndOf(number)).empty() &&
         kernel::HasLetter(name) && !streets_.HasType(name) && !words_.NamesHouse(name) &&
         !words_.Has(WordKind::kNumber, kernel::LastWord(name));
}

// "2 Ivy Cottages" in a column for houses, but the number of "14 Rose Cottage" is the street's.
bool NumberFirstReader::IsOfGroup(const PartNumbers& numbers) const {
  if (numbers.All().size() != 1 || numbers.StartOf(numbers.All()[0]) > 0) return false;
  const std::string_view name = numbers.Behind(numbers.All()[0]);
  return kernel::HasLetter(name) && !words_.Has(WordKind::kBuilding, kernel::LastWord(name)) &&
         !words_.IsPart(name) && !names_.IsRemark(name, "");
}

// Where "215 No. 3 Road" ends; 0 for any other street.
size_t NumberFirstReader::TakeNumberedStreet(std::string_view text) {
  std::string_view rest = text;
  const std::string_view house = kernel::TakeWord(rest), sign = kernel::TakeWord(rest),
                         number = kernel::TakeWord(rest), type = kernel::TakeWord(rest);
  const bool ends_with_it = rest.empty() && !type.empty();  // "324 No 1 Line"
  const bool is_street = kernel::IsDigit(house[0]) && words_.Has(WordKind::kNumber, sign) &&
                         kernel::AreDigits(number) &&
                         (ends_with_it || streets_.IsRoad("No " + std::string(type)));
  if (!is_street) return 0;
  house_.AddHouse(std::string(house), names_.HasStreet());
  const auto end = static_cast<size_t>(type.end() - text.begin());
  names_.Add(kernel::Trim(text.substr(house.size(), end - house.size())), Sign::kBehindNumber);
  return end;
}

// The 4 of "Mill Cottages, no 4", above the street on which they lie. The cottages may stand in the
// column for customers.
bool NumberFirstReader::IsOfGroupBefore(const PartNumbers& numbers, const ListPart& part) const {
  const std::string_view group = names_.Last().empty() ? address_.owner : names_.Last();
  const ListPart* next = &part + 1;
  const bool has_street = next != parts_.data() + parts_.size() && !next->goes_on &&
                          streets_.HasType(next->text) && !kernel::IsDigit(next->text[0]);
  const bool has_sign = !kernel::IsDigit(part.text[0]);
  const bool is_person =  // "Ann Court"
      names_.Last().empty() && words_.Has(WordKind::kSurname, kernel::LastWord(group)) &&
      words_.BeginsLikePerson(FirstWord(group));
  return (part.goes_on || has_sign) && !is_person && has_street && numbers.All().size() == 1 &&
         numbers.All()[0].counts == Counts::kHouse &&
         numbers.EndOf(numbers.All()[0]) == numbers.Rest(0).size() && streets_.HasType(group) &&
         names_.MayBeBuilding(group) && (!words_.EndsLikeHouse(group) || has_sign);
}

// Returns whether it is a house's.
bool NumberFirstReader::TakeNumber(const Number& number, std::string_view between,
                                   std::string_view behind, bool has_house) {
  const bool goes_on = !behind.empty();
  const Number* before = std::exchange(before_, &number);
  const bool follows_unit = std::exchange(follows_unit_, false);
  const bool is_unit = number.counts == Counts::kUnit;
  follows_note_ &= between == "/" || JoinsNumbers(between, words_);
  if (follows_note_) {  // "14 High Street, Pitch 12/13"
    address_.LoseNote(number.whole);
    return false;
  }
  const bool is_joined = !is_unit && JoinsNumbers(between, words_) &&
                         house_numbers::WithOtherOrdinal(number.whole).empty();  // "35 - 1st Tues"
  // "14 Flats 1 to 3, High Street", but the second number of "Flat 2 - 14" is the house's
  const bool ends_address = behind.empty() && !names_.Last().empty();  // "Mill Road, rooms 1-12"
  if (is_joined && follows_unit &&
      (between != "-" || has_house || has_house_beside_ || ends_address) &&
      words_.IsPartWord(before->word)) {  // also "500 High Street, suites 1-12"
    house_.AddLastUnit(number, between != "-");
    return false;
  }
  const bool follows_stroke = between == "-" && house_.IsBehindStroke();  // "2/1 - 90 High Street"
  if (is_joined && has_house && !follows_stroke) {
    house_.AddLastHouse(HouseAndUnits::TextOf(number), between != "-");
    return true;
  }
  if (follows_unit && between == "/") {
    house_.AddBehindStroke(number);
    return true;
  }
  if (TakePlot(number, between, behind)) return false;
  if (TakeBeside(number, between)) return false;

  // "84 3 Mile Road" may have the street Three Mile Road, and "11 420 Mill Road" but one number. In
  // America "103 4815 Mill Road" has a unit.
  constexpr size_t kThousand = 3;  // digits
  const bool may_have_unit =
      words_.Habits().has_directions && (number.whole.size() != kThousand ||
                                         (before != nullptr && before->whole.size() >= kThousand));
  const bool may_be_name = has_house && before != nullptr && between.empty() && !may_have_unit &&
                           !house_.IsBehindStroke() && kernel::AreDigits(before->whole) &&
                           kernel::AreDigits(number.whole);
  if (may_be_name) address_.doubt = "nothing tells which number is the house's";
  const bool has_word =  // "No. 14" and "#14"
      number.word == "#" || (!is_unit && kernel::IsAnyLetter(number.whole[0]));
  if (!has_house && goes_on && !has_word) names_.DoubtNumber(between, has_street_behind_);
  const bool is_of_group =  // "Mill Cottages No 2 High Street"
      has_word && !has_house && has_street_behind_ && streets_.HasType(between) &&
      names_.MayBeBuilding(between);
  if (is_of_group) {
    AddName(HouseAndUnits::TextOf(number) + " " + std::string(between), Sign::kNone);
    return false;
  }
  // "Fire # 211 Mill Road"
  const bool has_sign = goes_on && number.word == "#";
  const bool says_what = has_sign && !between.empty() && !names_.NamesHouse(between);
  if (says_what) {
    address_.LoseNote(between);
  } else {
    const bool is_street = streets_.HasType(between) || names_.KnowsStreet(between);
    const bool has_number =  // also of "Nether End, Rushbank 3"
        has_house || (!goes_on && (is_street || (!is_unit && !has_word && !names_.Last().empty())));
    const bool may_count = !is_unit && !has_house && !goes_on && !is_street &&
                           !has_word &&  // "Baxi Solo 26"
                           between.find(' ') != between.npos && !names_.NamesHouse(between);
    if (may_count) address_.doubt = "nothing tells what " + std::string(between) + " counts";
    AddName(between, has_number ? Sign::kBehindNumber : Sign::kNone);
  }
  const bool has_flat = behind.starts_with('/');  // "Fire #2/14 Mill Road"
  if (is_unit && (!says_what || has_flat)) {
    house_.AddUnit(number);
    follows_unit_ = true;
  } else if (number.IsWithinHouse() && !is_unit) {
    TakeFloor(number);
  } else {
    TakeHouse(number, goes_on && !has_house);
    return true;
  }
  return false;
}

// "2nd storey" and "Floor 2", but "2 storeys" are the house's height.
void NumberFirstReader::TakeFloor(const Number& number) {
  const bool is_amount =
      kernel::IsDigit(number.whole[0]) && number.whole.substr(number.value.size()).starts_with(' ');
  is_amount ? address_.LoseNote(number.whole) : AppendPart(address_.part, number.whole);
}

// Whether the number is that of another house, "Rear of 22 High Street". "The Coach House r/o 22"
// has a name of its own, and "opp 22 High Street" is any house.
bool NumberFirstReader::TakeBeside(const Number& number, std::string_view between) {
  if (!words_.PointsToNumber(between)) return false;
  const auto before = [&](std::string_view last) {
    const auto start = static_cast<size_t>(last.data() - between.data());
    return kernel::Trim(between.substr(0, start));
  };
  std::string_view last = kernel::LastWord(between);
  const std::string_view first = kernel::LastWord(before(last));  // of "next to"
  const bool is_rear = kernel::EqualNoCase(first, "rear") || kernel::EqualNoCase(first, "back");
  if (is_rear || words_.Has(WordKind::kBeside, first)) last = first;
  const std::string_view building = before(last);
  const std::string place(kernel::Trim(between.substr(building.size())));
  // "The Coach House, rear of 22"
  const bool follows_name = building.empty() && names_.NamesBuilding(names_.Last());
  const bool has_name = follows_name || names_.NamesBuilding(building);
  const bool is_beside =
      words_.Has(WordKind::kBeside, last) || (is_rear && (follows_name || !building.empty()));
  const bool is_part =  // "Rear of 22" and "Flat on 22", but not "lock on 22"
      is_beside || is_rear || names_.NamesBuilding(building) || words_.NamesPart(building) ||
      kernel::EqualNoCase(last, "of");
  if (!is_part) address_.doubt = "nothing tells what " + std::string(between) + " counts";
  if (is_beside && !has_name) address_.doubt = "it lies beside " + std::string(number.whole);
  if (is_beside && has_name) {
    AddName(building, Sign::kNone);
    address_.LoseNote(place + " " + std::string(number.whole));
  } else {
    AddName(std::string(between).append(" ").append(number.whole), Sign::kNone);
  }
  before_ = nullptr;
  return true;
}

// Whether the number is that of a plot, "Lot 7 High Street", also where these have another name.
bool NumberFirstReader::TakePlot(const Number& number, std::string_view between,
                                 std::string_view behind) {
  const std::string_view counted = number.word.empty() ? kernel::LastWord(between) : number.word;
  // "Farm 643 Mill Road" and "Garage 7, Mill Road", but the bank of "Bank 14 Mill Road" has a house
  // there, and "Rose House 14" a name and a number.
  const bool is_mere_word =
      counted == between && (words_.Has(WordKind::kBuilding, counted) ||
                             (!has_street_behind_ && words_.Has(WordKind::kFirm, counted)));
  const bool is_plot = words_.Has(WordKind::kPlot, counted) ||
                       (number.counts == Counts::kHouse && is_mere_word) ||
                       settings::IsKnownAnywhere(WordKind::kPlot, counted);
  if (!is_plot) return false;
  const std::string_view sign = FirstWord(behind);
  const bool has_next = sign.starts_with('/') || (sign != "-" && JoinsNumbers(sign, words_));
  if (has_next && !address_.number.empty()) {
    address_.LoseNote(number.whole);  // "14 High Street, Pitch 12 & 13"
    follows_note_ = true;
    return true;
  }
  if (has_next) address_.doubt = std::string(number.whole) + " is one of several";
  const std::string_view word = number.word.empty() ? counted : std::string_view();
  AddName(between.substr(0, between.size() - word.size()), Sign::kNone);
  AppendPart(address_.plot, std::string(word).append(word.empty() ? "" : " ").append(number.whole));
  before_ = nullptr;
  return true;
}

void NumberFirstReader::TakeHouse(const Number& number, bool may_have_building) {
  constexpr char kMostHouses = 'H';  // with one number: "38 J Jordan Road" may have an initial
  const bool may_be_initial = number.HasLetterApart() && may_have_building &&
                              kernel::ToUpper(number.addition[0]) > kMostHouses;
  if (may_be_initial) address_.doubt = "nothing tells where its street begins";
  const std::string house = house_.HouseOf(number);
  // "1 The Mews, 56 Grange Road", but "21 Castlegate / 4 High Street" are two houses.
  if (house_.IsBehindStroke() && names_.LastFollowsNumber()) {
    names_.TakeLastForBuilding();  // "2/4 Mill Court, 208 Grange Road" has flat 2/4.
  } else if (may_have_building && names_.LastFollowsNumber()) {
    const std::string other = address_.number + " " + std::string(names_.Last());
    const bool is_note = names_.IsRemark(names_.Last(), "");  // "2 dogs, 14 High Street"
    if (!is_note && !names_.NamesBuilding(other)) address_.doubt = other + " may be another house";
    names_.AddToLast(std::exchange(address_.number, {}), Sign::kNone);
    address_.guesses.push_back(std::string(names_.Last()) + " to a name within number " + house);
  }
  house_.AddHouse(house, names_.HasStreet());
}

}  // namespace

void ReadNumberFirst(std::span<const ListPart> parts, const CountryWords& words,
                     const ListNames& list, ListedAddress& address) {
  NumberFirstReader(parts, words, list, address).Read();
}

}  // namespace lldbuild
