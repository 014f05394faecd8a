/*
 * Sorts the numbers of an address into its house and the units in it. The methods put a number
 * into address_.number or among units_, and later calls may move it: what was taken for the house
 * becomes a flat when another number follows. What "12/14" means stays open in stroke_,
 * is_behind_stroke_ and flat_follows_, which speak of the last unit and the number together and
 * must change with them. Finish settles what is open and writes the unit to the address, so it
 * comes last. Guesses and doubts go into the address on the way.
 */
#include "tools/lldbuild/list/house_and_units.h"

#include <algorithm>
#include <utility>

#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/building_reader.h"
#include "tools/lldbuild/list/listed_address.h"
#include "tools/lldbuild/list/notes.h"
#include "tools/lldbuild/list/number_writings.h"

namespace lldbuild {

namespace {

constexpr long kManyHouses = 1000;

using house_numbers::Number;

// "14-18" for "14-16" and 18, and for 14 and "16-18"
std::string RangeOf(std::string_view first, std::string_view last) {
  // Cuts at the first dash of one and the last dash of the other; a number without a dash is used
  // whole.
  return std::string(first.substr(0, first.find('-')))
      .append("-")
      .append(last.substr(last.rfind('-') + 1));
}

}  // namespace

HouseAndUnits::HouseAndUnits(const CountryWords& words, ListedAddress& address)
    : country_(words.Country()), words_(words), address_(address) {}

// "14a" keeps its letter, and "14-16" gets a plain dash whatever stood between its numbers. A
// longer addition stays as written, or is set off by one blank: "14 1/2".
std::string HouseAndUnits::TextOf(const Number& number) {
  std::string text(number.value);
  const bool is_letter = number.addition.size() == 1 && !kernel::IsDigit(number.addition[0]);
  if (number.last.empty() && (is_letter || number.addition.empty())) {
    return text.append(number.addition);
  }
  if (number.addition.empty()) return text.append("-").append(number.last);
  // Value and whole must be views of the same text, as this runs from the start of one to the end
  // of the other.
  const std::string_view whole(number.value.begin(), number.whole.end());  // without its "No."
  const bool has_blank = whole.find(' ') != whole.npos;
  return has_blank ? text.append(" ").append(number.addition) : std::string(whole);
}

// In "Mill Lodge | Hauptstr. 5" the number behind the street is the house's, so where numbers
// follow streets the answer is no, although there is a field for the house. Without a field for
// the street, any field for a house will do.
bool HasHouseColumn(std::span<const ListPart> parts, const ListCountry& country) {
  const auto house = std::ranges::find(parts, ColumnUse::kPremise, &ListPart::use);
  const auto road = std::ranges::find(parts, ColumnUse::kRoad, &ListPart::use);
  if (house == parts.end() || road == parts.end()) return house != parts.end();
  return !country.number_follows_street || kernel::IsDigit(house->text[0]) ||
         !kernel::IsDigit(kernel::LastWord(road->text)[0]);
}

std::string HouseAndUnits::HouseOf(const Number& number) {
  // Where flats follow their house, "35 1/2" is the second one on the first floor.
  if (number.HasFraction() && !country_.flats_follow.empty()) {
    units_.push_back({std::string(country_.flat), std::string(number.addition), false});
    return std::string(number.value);
  }
  std::string house = TextOf(number);
  const std::string_view between = number.last.empty()
                                       ? std::string_view()
                                       : std::string_view(number.value.end(), number.last.begin());
  const std::string_view word = kernel::Trim(between);
  // "14 & 16" is "14-16" by now. A dash was a range from the start, but a joining word makes it a
  // guess, which JoinHouses records.
  if (word != "-" && JoinsNumbers(word, words_)) JoinHouses(number.whole, house);
  return house;
}

// A number without a word, or with a mere "#", may turn out to be the house's; the "2" of "Flat 2"
// is not marked so.
void HouseAndUnits::AddUnit(const Number& unit) {
  units_.push_back(
      {words_.UnitType(unit.word), TextOf(unit), unit.word.empty() || unit.word == "#"});
}

// Needs a unit added before. The doubt is written first, as it quotes the old value: 2 and 4 give
// "2 & 4 may be several flats", and then the unit "2-4".
void HouseAndUnits::AddLastUnit(const Number& last, bool is_guess) {
  std::string& unit = units_.back().value;
  if (is_guess) address_.doubt = unit + " & " + TextOf(last) + " may be several flats";
  unit = RangeOf(unit, TextOf(last));
}

// A second number tells what the first one was: the end of a unit with a stroke, a year, a
// neighbour or a flat. The new one then becomes the house's, alone or in a range, unless it stands
// behind the street and is taken for the flat.
void HouseAndUnits::AddHouse(std::string number, bool is_behind_street) {
  std::string& house = address_.number;
  constexpr int64_t kLongestRun = 100;
  // This is 0 without a dash. For "3-209" it is 2, so "3" goes to the flat, and erasing two
  // characters leaves "209".
  const size_t last = number.find('-') + 1;
  const bool has_flat =  // "3 - 209 Mill Road", but "1-150 Mill Court" may be all its flats
      last > 0 && words_.Habits().unit_goes_first &&
      (StepBetween(number, number.substr(last)) > kLongestRun ||
       StepBetween(number, number.substr(last)) < 0);
  if (has_flat) {
    units_.push_back({std::string(country_.flat), number.substr(0, last - 1), false});
    address_.guesses.push_back(number + " to flat " + units_.back().value + " of " +
                               number.substr(last));
    number.erase(0, last);
  }
  // The same number from another field adds nothing. Behind a stroke it does: "2/14, 14 High
  // Street" is flat 2/14 of 14.
  if (number == house && !is_behind_stroke_) return;
  if (is_behind_stroke_) {
    // "2/1, 14 High Street": the first flat on the second floor
    units_.back().value.append("/").append(house);
    // The open guess and the swap were about the number that has just gone to the unit. Left as
    // they were, Finish would apply them to the new house.
    stroke_.clear();
    flat_follows_ = false;
  } else if (IsYear(house) && !words_.Habits().unit_goes_first) {
    address_.LoseNote(house);  // "d. 2023, 5 High Street"
  } else if (!house.empty()) {
    // Put together before the two change, as the guess quotes them as they came.
    const std::string both = house + ", " + number + " to ";
    if (MayBeNeighbours(house, number)) {
      // "10" and then "12-14" become "10-14".
      number = RangeOf(house, number);
      JoinHouses(both.substr(0, both.find(" to ")), number);
    } else {
      const bool is_next =  // "15, 16 High Street"
          (!words_.Habits().unit_goes_first && StepBetween(house, number) == 1) ||
          MayStandBeside(house, number);
      if (is_next || address_.has_new_number)
        address_.doubt = "nothing tells which number is the house's";
      // In "14 High Street 3" the house so far is 14 and the new number 3; swapped, 3 becomes the
      // flat of 14.
      if (is_behind_street) std::swap(house, number);
      address_.guesses.push_back(both + "flat " + house + " of " + number);
      units_.push_back({std::string(country_.flat), house, false});
    }
  }
  is_behind_stroke_ = false;
  house = std::move(number);
}

// Wants a step of two from the end of the first to the start of the second, as on one side of a
// street. Where the unit goes first, "10, 12" may be a flat and its house, so there the second
// must be a run.
bool HouseAndUnits::MayBeNeighbours(std::string_view first, std::string_view second) const {
  const std::string_view last = first.substr(first.rfind('-') + 1);
  const bool has_run = second.find('-') != second.npos;  // "10, 12 & 14"
  return (has_run || !words_.Habits().unit_goes_first) && StepBetween(last, second) == 2;
}

// Needs the unit before the stroke. Without a house so far, "12/14" leaves 12 as the unit and 14
// as the house for now; AddHouse, TakeHouseForUnit or Finish may change that.
void HouseAndUnits::AddBehindStroke(const Number& number) {
  Unit& unit = units_.back();
  std::string& house = address_.number;
  if (!house.empty()) {
    // "14 | Flat 2/1"
    unit.value.append("/").append(TextOf(number));
    return;
  }
  house = TextOf(number);
  is_behind_stroke_ = true;
  flat_follows_ = unit.may_be_house && !country_.flats_follow.empty() &&
                  address_.postcode.starts_with(country_.flats_follow);
  // Only a unit that may be a house leaves the stroke open. It is settled already where the
  // postcode says that flats follow, or where units go first.
  if (!unit.may_be_house || flat_follows_ || words_.Habits().unit_goes_first) return;
  stroke_ = unit.value + "/" + house + " to ";
  // "Unit 33, 99/109 High Street", but "Flat 6 | 6/50 High Street" has its flat again
  if (units_.size() > 1 && units_[units_.size() - 2].value != unit.value) JoinStroke();
}

// "12/14" is houses 12-14.
void HouseAndUnits::JoinStroke() {
  address_.number = RangeOf(units_.back().value, address_.number);
  // Emptying stroke_ keeps Finish from settling the same stroke again.
  address_.guesses.push_back(std::exchange(stroke_, {}) + "houses " + address_.number);
  units_.pop_back();
  is_behind_stroke_ = false;
}

void HouseAndUnits::AddLastHouse(const std::string& number, bool is_guess) {
  // RangeOf reads the old number before it is replaced: 14 and 18 store "14-18", while first is
  // still "14".
  const std::string first = std::exchange(address_.number, RangeOf(address_.number, number));
  if (is_guess) JoinHouses(first + " & " + number, address_.number);
}

// A firm may have neighbours, "14 & 16 High Street" and "14 to 18". Others have two houses.
void HouseAndUnits::JoinHouses(std::string_view both, const std::string& range) {
  constexpr int kLargestStep = 4;
  const std::string last = range.substr(range.find('-') + 1);
  // For a firm, "14-18" is a step of 4 and raises no doubt, but "14-20" does. The guess is noted
  // either way.
  const bool may_be_one = !address_.firm.empty() && StepBetween(range, last) <= kLargestStep;
  if (!may_be_one) address_.doubt = std::string(both) + " may be several houses";
  address_.guesses.push_back(std::string(both) + " to houses " + range);
}

// Takes back the units behind the first count ones. The open stroke belonged to the last of them,
// so it goes too, but address_.number stays.
void HouseAndUnits::KeepUnits(size_t count) {
  if (units_.size() <= count) return;
  units_.erase(units_.begin() + static_cast<std::ptrdiff_t>(count), units_.end());
  stroke_.clear();
  is_behind_stroke_ = flat_follows_ = false;
}

// Needs a unit. It is removed before AddHouse runs, which may itself add to the last unit or
// append one.
void HouseAndUnits::TakeUnitForHouse() {
  std::string number = std::move(units_.back().value);
  units_.pop_back();
  AddHouse(std::move(number), false);
}

// After "Flat 2/1" without a house, 1 stands as the house's number; this makes the unit "2/1" and
// empties the number. Otherwise it changes nothing and returns false.
bool HouseAndUnits::TakeHouseForUnit() {
  if (!is_behind_stroke_ || units_.back().may_be_house) return false;
  units_.back().value.append("/").append(std::exchange(address_.number, {}));
  is_behind_stroke_ = false;
  return true;
}

// "109-111 Mill St" are two neighbours, also where "3-12 Mill St" is flat 3 of number 12, and so is
// "18-20" in a column for houses. But "7-9 Mill St" may be either.
void HouseAndUnits::JoinNeighbours(bool has_own_house) {
  if (units_.size() != 1 || !units_.back().may_be_house) return;
  const std::string& first = units_.back().value;
  const bool are_halves =  // "27A/27B"
      StepBetween(first, address_.number) == 0 && first != address_.number &&
      kernel::IsAnyLetter(first.back());
  if (are_halves) return JoinStroke();
  if (!words_.Habits().unit_goes_first) return;
  // Nobody has a flat 1540 in number 1544.
  const bool is_next = StepBetween(first, address_.number) == 2;
  if (!is_next && !MayStandBeside(first, address_.number)) return;
  // A step of two in a column for houses needs no least number, and elsewhere kSurelyHouse.
  // Numbers that merely may stand beside each other need 1000, which 1540 and 1544 reach.
  const long least_sure = !is_next ? kManyHouses : has_own_house ? 0 : kSurelyHouse;
  if (kernel::ToLong(first) < least_sure) {
    if (is_behind_stroke_) return;  // "7/9" has a flat
    address_.doubt = first + "-" + address_.number + " may be two houses, or a flat and its house";
    return;
  }
  address_.number = RangeOf(first, address_.number);
  units_.pop_back();
}

// The order matters: joining neighbours and settling the stroke can use up units, and the swap
// needs both numbers in place. Only then is the last unit left the address's own.
void HouseAndUnits::Finish(bool has_own_house) {
  JoinNeighbours(has_own_house);
  if (!stroke_.empty()) {
    const long first = kernel::ToLong(units_.back().value), last = kernel::ToLong(address_.number);
    // These become houses if there is no other unit. "3/20" stays flat 3 of 20, with a guess.
    const bool may_be_houses =  // "12/14" and "13/14"
        last - first == 1 || MayBeNeighbours(units_.back().value, address_.number);
    if (first == 0) {
      address_.doubt = "nothing tells which number is the house's";  // "0/1"
    } else if (units_.size() == 1 && may_be_houses) {
      JoinStroke();
    } else {
      address_.guesses.push_back(stroke_ + "flat " + units_.back().value + " of " +
                                 address_.number);
      if (first > last) address_.doubt = "nothing tells which number is the house's";  // "14/2"
    }
  }
  // Here the house comes first: "12/3" was read as unit 12 and number 3, and becomes house 12 with
  // unit 3.
  if (flat_follows_) std::swap(address_.number, units_.back().value);
  if (units_.empty()) return;
  if (address_.number.empty() && address_.house.empty() && units_.back().may_be_house) {
    address_.number = std::move(units_.back().value);  // "#19 High Street"
    units_.pop_back();
    if (units_.empty()) return;
  }
  const bool has_house_name = address_.number.empty() && kernel::HasDigit(address_.house);
  if (has_house_name && units_.back().may_be_house) {  // "Con 8 #318"
    address_.doubt = "nothing tells what " + units_.back().value + " counts";
  }
  address_.unit_type = units_.back().type;
  address_.unit = units_.back().value;
  // Removed before the loop, so that the unit is not compared with itself; the earlier units go
  // into the part.
  units_.pop_back();
  for (const Unit& unit : units_) {
    const bool is_alike = unit.type == address_.unit_type;
    if (is_alike && unit.value == address_.unit) continue;  // "Flat 6 | 6/50 High Street"
    if (is_alike) address_.doubt = "there are several flats";
    AppendPart(address_.part, unit.type + " " + unit.value);
  }
  const bool has_house = !address_.number.empty() || !address_.house.empty();
  if (!has_house && address_.unit_type == country_.flat && !address_.street.empty()) {
    // "1st floor flat 10 | High Street"
    if (!address_.part.empty()) address_.doubt = "nothing tells which number is the house's";
    address_.guesses.push_back(address_.unit_type + " " + address_.unit +
                               " to a flat without a house");
  }
}

}  // namespace lldbuild
