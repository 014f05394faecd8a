#include "engine/indexes/house_numbers/comparison.h"

#include <algorithm>
#include <functional>

#include "engine/datafiles/records/walks.h"
#include "engine/indexes/house_numbers/number_words.h"
#include "engine/indexes/house_numbers/premise_numbers.h"
#include "engine/indexes/left_out.h"
#include "engine/indexes/numbered_roads.h"

namespace house_numbers {
namespace {

using datafiles::FirstName;
using datafiles::kPremise;

Number Without(Number number, std::string_view Number::*part) {
  number.*part = {};
  number.whole = {};
  return number;
}

// Whether the test holds for one of the names in the record, with its element.
template <typename Test>
bool HasName(const LL2Data& address, Test test) {
  return datafiles::AnyText(address, [&](const DDFElementCode& element, std::string_view text) {
    return datafiles::AnyName(text, [&](std::string_view name) { return test(element, name); });
  });
}

// Whether one of the runs is the number.
bool HasNumber(Runs runs, std::string_view number) {
  std::string_view run = runs.Next();
  while (!run.empty() && !IsSame(run, WithoutZeros(number))) run = runs.Next();
  return !run.empty();
}

// The number of the line that is the house's, or null.
const Number* HouseOf(const TypedLine& line, const LL2Data& address);

// --- What may answer.

// Flat 2 of number 25 is not that of 12.
Answer UnitOfHouse(const Question& asked) {
  return IsElsewhere(asked.line, asked.address) ? Answer{Verdict::kAnother} : Unit(asked);
}

// Nor is the right door of floor 3 that of floor 1.
Answer DoorOfFloor(const Question& asked) {
  const Number* floor = &asked.typed > asked.line.numbers.data() ? &asked.typed - 1 : nullptr;
  const bool has_floor = floor != nullptr && floor->counts == Counts::kFloor;
  if (has_floor && !Unit(asked.With(*floor)).IsThere()) return {Verdict::kAnother};
  Answer answer = UnitOfHouse(asked);
  answer.shares_element = true;
  return answer;
}

// The same for a number that may be something else: where no unit has it, that says nothing. But
// Unit 5B is another one than "5a", and so is the flat 4 for the 4b of "200 Main St 4b".
Answer PerhapsUnit(const Question& asked) {
  Number unit = asked.typed;
  unit.counts = Counts::kUnit;
  const Answer answer = Unit(asked.With(unit));
  if (answer.IsThere()) return answer;
  const bool is_neighbour = IsAddition(*asked.line.habits, asked.typed.addition) &&
                            Unit(asked.With(Without(unit, &Number::addition))).IsThere();
  return {is_neighbour ? Verdict::kAnother : Verdict::kSilent};
}

Answer PerhapsUnitOfHouse(const Question& asked) {
  return IsElsewhere(asked.line, asked.address) ? Answer() : PerhapsUnit(asked);
}

// Whether a name of the record begins with the letter: its street, a place, a building or a firm.
// The m of "104 m" begins both Main St and N Main St.
bool HasNameFrom(std::string_view letter, const Question& asked) {
  constexpr uint16_t kNamed[] = {datafiles::kStreet, datafiles::kPlace, datafiles::kPremise,
                                 datafiles::kOrganisation};
  constexpr size_t kLongestDirection = 2;
  auto begins_so = [&](std::string_view name) {
    return kernel::EqualFold(name.substr(0, 1), letter);
  };
  return HasName(asked.address, [&](const DDFElementCode& element, std::string_view name) {
    const size_t first = datafiles::SubItem(name, 0).size();
    const bool may_follow_direction =
        first == 0 || (asked.line.habits->has_directions && first <= kLongestDirection);
    return std::ranges::count(kNamed, element.object) > 0 &&
           (begins_so(name) || (may_follow_direction && begins_so(datafiles::SubItem(name, 1))));
  });
}

// The house without its letter, where that is no part of the number.
Answer OwnNumberBeforeName(const Question& asked) {
  Answer answer = OwnNumber(asked.With(Without(asked.typed, &Number::addition)));
  answer.leaves_letter_out = asked.EndsText(asked.typed.addition);
  return answer;
}

// "3 r" may become "3 Rose House".
Answer PerhapsUnitBeforeName(const Question& asked) {
  Answer answer = PerhapsUnit(asked.With(Without(asked.typed, &Number::addition)));
  answer.leaves_letter_out = true;
  return answer;
}

// "unit 7 m" may become "Unit 7 Maple Tower".
Answer UnitBeforeName(const Question& asked) {
  Answer answer = UnitOfHouse(asked.With(Without(asked.typed, &Number::addition)));
  answer.leaves_letter_out = true;
  return answer;
}

// "10b": the house 10 and its Flat B. But a door has the same letter on each floor, so nobody can
// be sure of "1º B".
Answer FlatOfLetter(const Question& asked) {
  const Number alone = Without(asked.typed, &Number::addition);
  if (OwnNumber(asked.With(alone)).verdict != Verdict::kWhole) return {};
  const bool is_door = asked.line.habits->has_doors;
  const Number flat{.counts = is_door ? Counts::kDoor : Counts::kUnit,
                    .value = asked.typed.addition};
  Answer answer = Unit(asked.With(flat));
  if (!answer.IsThere()) return {};
  if (is_door) answer.verdict = Verdict::kMore;
  return answer;
}

// "35/39" and "35, 39" are also 35-39, and "A/8" and "Flat A, 8" also 8A.
Answer PartOfOwnNumber(const Question& asked) {
  const Number* house = HouseOf(asked.line, asked.address);
  if (house == nullptr || !house->addition.empty() || !house->last.empty()) return {};
  const Number behind{.value = house->value, .addition = asked.typed.value};
  const Number before{.value = asked.typed.value, .addition = house->value};
  for (const Number& whole : {behind, before}) {
    Answer answer = OwnNumber(asked.With(whole));
    answer.shares_element = true;
    answer.has_word = asked.typed.word.empty();
    if (answer.verdict == Verdict::kWhole) return answer;
  }
  return {};
}

// Of "A/8" in 8A the letter makes the 8 the whole number.
Answer House(const Question& asked) {
  Answer answer = OwnNumber(asked);
  const bool is_whole =
      answer.verdict == Verdict::kMore &&
      std::ranges::any_of(asked.line.numbers, [&](const Number& other) {
        return &other != &asked.typed && PartOfOwnNumber(asked.With(other)).IsThere();
      });
  if (is_whole) {
    answer.verdict = Verdict::kWhole;
    answer.shares_element = true;
  }
  return answer;
}

// "2-25" is also Flat 2 of number 25.
Answer UnitAndHouse(const Question& asked) {
  const Number& typed = asked.typed;
  const Number house{.value = typed.addition.empty() ? typed.last : typed.addition};
  const Number unit{.counts = Counts::kUnit, .value = typed.value};
  if (OwnNumber(asked.With(house)).verdict != Verdict::kWhole) return {};
  Answer answer = Unit(asked.With(unit));
  if (!answer.IsThere()) return {};
  answer.verdict = Verdict::kMore;
  return answer;
}

// Whether the number follows a stroke behind a unit's: the 2 of "1/2".
bool FollowsStroke(const TypedLine& line, const Number& typed) {
  const Number* unit = &typed > line.numbers.data() ? &typed - 1 : nullptr;
  return unit != nullptr && unit->counts == Counts::kUnit &&
         unit->whole.end() + 1 == typed.whole.begin() && *unit->whole.end() == '/';
}

// Flat 1/2 is the second one on the first floor of a Scottish house.
Answer SecondOfUnit(const Question& asked) {
  if (!FollowsStroke(asked.line, asked.typed)) return {};
  const std::string_view first = (&asked.typed)[-1].value, second = asked.typed.value;
  const Number both{.counts = Counts::kUnit, .value = {first.begin(), second.end()}};
  Answer answer = Unit(asked.With(both));
  answer.shares_element = true;
  return answer.verdict == Verdict::kWhole ? answer : Answer();
}

// "3e rue Haute" may be the house 3E, but not 3.
Answer OwnNumberWithEnding(const Question& asked) {
  Number house = asked.typed;
  house.counts = Counts::kHouse;
  house.addition = house.whole.substr(house.value.size());
  const Answer answer = OwnNumber(asked.With(house));
  return answer.verdict == Verdict::kPart ? Answer{Verdict::kAnother} : answer;
}

Answer NumberOfRoad(const Question& asked) {
  const std::string_view street = datafiles::ElementName(asked.address, {datafiles::kStreet});
  const std::string_view own = indexes::NumberOfRoad(*asked.line.habits, street);
  return {own.empty() || IsSame(own, asked.typed.value) ? Verdict::kSilent : Verdict::kAnother};
}

// The unit's word ended a name, as in "Harbour Office 22".
Answer OwnNumberBehindName(const Question& asked) {
  Number house = asked.typed;
  house.counts = Counts::kHouse;
  const Answer answer = OwnNumber(asked.With(house));
  return answer.IsThere() ? answer : Answer();
}

Answer Name(const Question&) { return {Verdict::kMore}; }

// --- When it may answer.

bool Always(const Question&) { return true; }

// The h of "Sample House, 16 h" may begin the High Street, and "51 G Maple Rd" stand in G Maple Rd.
bool LetterMayBeginName(const Question& asked) {
  const std::string_view letter = asked.typed.addition;
  if (!IsLetter(letter)) return false;
  if (asked.EndsText(letter)) return letter.data()[-1] == ' ' && HasNameFrom(letter, asked);
  const std::string_view street = datafiles::ElementName(asked.address, {datafiles::kStreet});
  return kernel::EqualFold(Runs{street}.Next(), letter) && street.size() > 1;
}

// The letter of "Calle Mayor 2a, 1º Dcha" is no door.
bool LetterMayBeFlat(const Question& asked) {
  const std::string_view letter = asked.typed.addition;
  return IsLetter(letter) && !asked.line.habits->has_bis &&
         std::ranges::none_of(asked.line.numbers, [&](const Number& other) {
           return other.IsWithinHouse() && !kernel::EqualFold(other.value, letter);
         });
}

bool AreTwoNumbers(const Question& asked) {
  const std::string_view second =
      asked.typed.addition.empty() ? asked.typed.last : asked.typed.addition;
  return asked.line.habits->hyphen == Hyphen::kRange && IsDigit(CharAt(second, 0)) &&
         !asked.typed.HasFraction();
}

// "13/15" may be the house 13-15, but not Unit 15 in it.
bool MayBeNoUnit(const Question& asked) {
  const bool has_no_word = asked.typed.word.empty() || IsLetter(asked.typed.value);
  return has_no_word && Unit(asked).verdict != Verdict::kAnother;
}

bool HasNoHouse(const Question& asked) { return !LL2HasTag(asked.address, kOwnNumber); }

// Whoever types "2" into a list may read Flat 2 there.
bool IsAll(const Question& asked) {
  return asked.line.text != nullptr && asked.line.numbers.size() == 1 && asked.line.text->AreAll();
}

// "2 Rose House"
bool MayStandAtBuilding(const Question& asked) {
  if (asked.line.house_may_be_unit) return *asked.line.house_may_be_unit;
  const std::string_view name = datafiles::ElementName(asked.address, {kPremise, 0, 1});
  return name.size() > 1 && asked.line.text != nullptr && !IsAddition(*asked.line.habits, name) &&
         !asked.line.text->AreAll();
}

// "Harbour Office 22" has no other number.
bool WordEndsName(const Question& asked) {
  if (asked.typed.word.empty() || HouseOf(asked.line, asked.address) != nullptr) return false;
  return HasName(asked.address, [&](const DDFElementCode& element, std::string_view name) {
    const bool is_unit = element.object == kPremise && element.level > 0;
    const size_t last = kernel::SkipBackWhile(name, name.size(), kernel::IsAlnum);
    return !is_unit && kernel::EqualNoCase(name.substr(last), asked.typed.word);
  });
}

// "Villa P" begins Villa Prueba, the r of "Garden Flat r" Rose House, and a firm is called
// Studio 54.
bool IsOfName(const Question& asked) {
  if (asked.typed.word.empty() || asked.typed.whole.empty()) return false;
  const bool may_go_on =
      asked.IsOpen() && IsLetter(asked.typed.value) && HasNameFrom(asked.typed.value, asked);
  return HasName(asked.address, [&](const DDFElementCode& element, std::string_view name) {
    const size_t last = kernel::SkipBackWhile(name, name.size(), IsAnyLetter);
    const bool ends_so = element.object == kPremise && last > 0 &&
                         kernel::EqualFold(name.substr(last), asked.typed.word);
    const bool is_unit = element.object == kPremise && element.level > 0;
    return (may_go_on && ends_so) ||
           (!is_unit && kernel::FindNoCase(name, asked.typed.whole) != name.npos);
  });
}

bool IsOfRoad(const Question& asked) {
  return asked.line.text != nullptr &&
         indexes::EndsInNumberedRoad(*asked.line.habits, asked.line.text->Before(asked.typed));
}

// No name has the number, as that of the 3e Avenue does.
bool IsNoOrdinal(const Question& asked) {
  if (IsOfRoad(asked)) return false;
  const bool may_be_house = IsDigit(asked.typed.whole.front()) && asked.typed.addition.empty() &&
                            HouseOf(asked.line, asked.address) == nullptr;
  return may_be_house &&
         !HasName(asked.address, [&](const DDFElementCode& element, std::string_view name) {
           return element != kOwnNumber && element.object != datafiles::kPostcode &&
                  HasNumber({name}, asked.typed.value);
         });
}

// --- The table.

enum class Typed : uint8_t { kHouse, kBesideHouse, kUnit, kDoor, kOrdinal };

// The first row that finds the number answers; otherwise the best verdict counts.
constexpr struct {
  Typed typed;
  Answer (*element)(const Question&);
  bool (*when)(const Question&);
} kRows[] = {
    {Typed::kHouse, House, Always},                              // "12" in 12, and in 12A
    {Typed::kHouse, OwnNumberBeforeName, LetterMayBeginName},    // "51 G Maple Rd" in 51
    {Typed::kHouse, FlatOfLetter, LetterMayBeFlat},              // "10b" in Flat B, 10
    {Typed::kHouse, UnitAndHouse, AreTwoNumbers},                // "2-25" in Flat 2, 25
    {Typed::kHouse, SecondOfUnit, Always},                       // the 2 of "1/2" in Flat 1/2
    {Typed::kHouse, PerhapsUnit, HasNoHouse},                    // "2" in Flat 2, Rose House
    {Typed::kHouse, PerhapsUnit, IsAll},                         // "2" in a list with Flat 2
    {Typed::kHouse, PerhapsUnit, MayStandAtBuilding},            // "2 Rose House" in its Flat 2
    {Typed::kHouse, PerhapsUnitBeforeName, LetterMayBeginName},  // "2 r" in the same flat
    {Typed::kBesideHouse, PerhapsUnitOfHouse, Always},           // "200 Main St 5" in Apt 5
    {Typed::kUnit, UnitOfHouse, Always},                         // not the Flat 2 next door
    {Typed::kUnit, UnitBeforeName, LetterMayBeginName},          // "unit 7 m" in Maple Tower
    {Typed::kUnit, SecondOfUnit, Always},                        // the 2 of "1/2, 15 High Street"
    {Typed::kUnit, PartOfOwnNumber, MayBeNoUnit},                // the A of "A/8" in 8A
    {Typed::kUnit, OwnNumberBehindName, WordEndsName},           // "Harbour Office 22" in 22
    {Typed::kUnit, Name, IsOfName},                              // "Villa P" in Villa Prueba
    {Typed::kDoor, DoorOfFloor, Always},                         // the th of "1. th" in 1, th
    {Typed::kOrdinal, NumberOfRoad, IsOfRoad},                   // not "Highway 7" in Highway 6
    {Typed::kOrdinal, OwnNumberWithEnding, IsNoOrdinal},         // "3e rue Haute" in 3E, not 3
};

// The 3 of "Contoh Avenue 3 35", but not the first 1 of "1 Calle 1".
bool IsOfStreet(const TypedLine& line, const Number& number, const LL2Data& address) {
  std::string_view before(line.text->Text().begin(), number.whole.begin());
  before =
      before.substr(0, kernel::SkipBackWhile(before, before.size(), std::not_fn(kernel::IsAlnum)));
  if (before.empty() || !IsAnyLetter(before.back())) return false;
  return HasName(address, [&](const DDFElementCode& element, std::string_view name) {
    Runs runs{name};
    runs.Next();
    return element.object == datafiles::kStreet && HasNumber(runs, number.whole);
  });
}

// The 1 of "1, 14 High Street", behind which the house's number follows.
bool IsUnitBeforeHouse(const TypedLine& line, const Number& number) {
  if (line.house || line.numbers.size() < 2 || &number != line.numbers.data()) return false;
  const std::string_view text = line.text->Text();
  const Number& next = line.numbers[1];
  const bool are_houses = number.counts == Counts::kHouse && next.counts == Counts::kHouse;
  return are_houses && number.whole.begin() == text.begin() &&
         !kernel::HasAlnum({number.whole.end(), next.whole.begin()}) &&
         std::any_of(next.whole.end(), text.end(), IsAnyLetter);
}

// The 2 of "1/2, 15 High Street".
bool IsUnitAtStroke(const TypedLine& line, const Number& number) {
  const bool is_last = &number + 1 == line.numbers.data() + line.numbers.size();
  return !is_last && (&number)[1].counts == Counts::kHouse && FollowsStroke(line, number);
}

const Number* HouseOf(const TypedLine& line, const LL2Data& address) {
  if (line.house) return *line.house;
  const auto house = std::ranges::find_if(line.numbers, [&](const Number& number) {
    return number.counts == Counts::kHouse && !IsUnitBeforeHouse(line, number) &&
           !IsUnitAtStroke(line, number) && !IsOfStreet(line, number, address);
  });
  return house != line.numbers.end() ? &*house : nullptr;
}

Typed KindOf(const TypedLine& line, const Number& typed, const LL2Data& address) {
  // Whatever else it may count: a unit is compared only in its house, and would ask for itself.
  if (line.house && *line.house == &typed) return Typed::kHouse;
  switch (typed.counts) {
    case Counts::kHouse:
      if (IsUnitBeforeHouse(line, typed) || IsUnitAtStroke(line, typed)) return Typed::kUnit;
      if (line.house && *line.house == nullptr) return Typed::kHouse;
      return &typed == HouseOf(line, address) ? Typed::kHouse : Typed::kBesideHouse;
    case Counts::kUnit:
    case Counts::kFloor:
      return Typed::kUnit;
    case Counts::kDoor:
      return Typed::kDoor;
    case Counts::kNothing:
      break;
  }
  return Typed::kOrdinal;
}

}  // namespace

std::vector<const void*> RowsOfComparison() {
  std::vector<const void*> rows;
  for (const auto& row : kRows) rows.push_back(&row);
  return rows;
}

Answer AnswerOf(const TypedLine& line, const Number& typed, const LL2Data& address) {
  const Question asked = {line, typed, address};
  const Typed kind = KindOf(line, typed, address);
  Answer best;
  for (const auto& row : kRows) {
    if (row.typed != kind || &row == indexes::left_out || !row.when(asked)) continue;
    const Answer answer = row.element(asked);
    if (answer.IsThere()) return answer;
    if (answer.verdict > best.verdict) best = answer;
  }
  return best;
}

Answer AnswerOfHouse(const TypedLine& line, const LL2Data& address) {
  const Number* house = HouseOf(line, address);
  return house != nullptr ? AnswerOf(line, *house, address) : Answer();
}

bool IsElsewhere(const TypedLine& line, const LL2Data& address) {
  return AnswerOfHouse(line, address).verdict == Verdict::kAnother;
}

bool MayName(const TypedLine& line, const LL2Data& address) {
  return std::ranges::all_of(line.numbers, [&](const Number& number) {
    const Answer answer = AnswerOf(line, number, address);
    return answer.IsThere() || (answer.verdict == Verdict::kSilent && !number.IsWithinHouse());
  });
}

bool IsNeighbour(const TypedLine& line, const LL2Data& address) {
  const Number* house = HouseOf(line, address);
  if (house == nullptr || AnswerOf(line, *house, address).verdict != Verdict::kAnother)
    return false;
  if (house->addition.empty()) {
    return line.habits->has_long_numbers &&
           datafiles::ElementName(address, kOwnNumber).find('-') != std::string_view::npos;
  }
  return OwnNumber({line, Without(*house, &Number::addition), address}).IsThere();
}

}  // namespace house_numbers
