#include "engine/indexes/house_numbers/comparison.h"

#include <algorithm>
#include <functional>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/scans/search_text.h"
#include "engine/indexes/house_numbers/number_words.h"

namespace house_numbers {
namespace {

using datafiles::FirstName;
using kernel::IsAnyLetter;
using kernel::IsDigit;

constexpr DDFElementCode kOwnNumber = {datafiles::kPremise, 0, 0};

struct Question {
  const TypedLine& line;
  const Number& typed;
  const LL2Data& address;

  Question With(const Number& other) const { return {line, other, address}; }
  // Whether more may still be typed at the number.
  bool IsOpen() const { return EndsText(typed.whole); }
  bool EndsText(std::string_view part) const {
    const std::string_view text = line.text != nullptr ? line.text->Text() : std::string_view();
    return line.may_go_on && part.data() + part.size() == text.data() + text.size();
  }
};

Number Without(Number number, std::string_view Number::*part) {
  number.*part = {};
  number.whole = {};
  return number;
}

// --- One number and one text.

// Run by run, so that the 17 and A of "17-a" may stand together or apart.
Verdict CompareRuns(const Question& asked, Runs data) {
  Runs own = Runs::Of(asked.typed);
  std::string_view mine = own.Next(), theirs = data.Next();
  if (mine.empty()) return Verdict::kSilent;
  while (!mine.empty()) {
    const std::string_view next = own.Next();
    if (!IsSameRun(*asked.line.habits, mine, theirs)) {
      // Of "05" the zero is lost here.
      const bool is_begun = asked.IsOpen() && next.empty() && !theirs.empty() &&
                            (mine == "0" || kernel::StartsWithNoCase(theirs, mine));
      if (is_begun) return Verdict::kMore;
      const bool lacks_last = theirs.empty() && asked.typed.MayBeRange() &&
                              asked.typed.addition.empty() &&
                              mine.data() == asked.typed.last.data();
      return lacks_last ? Verdict::kPart : Verdict::kAnother;
    }
    mine = next;
    theirs = data.Next();
  }
  return theirs.empty() ? Verdict::kWhole : Verdict::kMore;
}

Verdict CompareHouse(const Question& asked, Runs data) {
  const Verdict verdict = CompareRuns(asked, data);
  // The 7 of "5-7" in the data is that house's number too, but not the 6 of a Dutch 2-6.
  if (verdict >= Verdict::kPart || asked.line.habits->hyphen == Habits::Hyphen::kAddition) {
    return verdict;
  }
  while (!data.Next().empty()) {
    if (CompareRuns(asked, data) >= Verdict::kMore) return Verdict::kMore;
  }
  return verdict;
}

// "Suite 2" is neither on Level 2 nor the 2nd Floor, but "fl" may begin "Flat".
bool IsOtherKind(const Number& typed, std::string_view name) {
  if (typed.word.empty() || typed.word == "#") return false;
  bool has_unit = false, has_floor = false;
  Runs runs{name};
  for (std::string_view word = runs.Next(); !word.empty(); word = runs.Next()) {
    if (kernel::StartsWithNoCase(word, typed.word)) return false;
    has_unit |= NamesUnit(word);
    has_floor |= NamesFloor(word);
  }
  return typed.counts == Counts::kFloor ? has_unit && !has_floor : has_floor && !has_unit;
}

// The door typed behind a floor, or null.
const Number* DoorBehind(const TypedLine& line, const Number& floor) {
  const Number* next = &floor + 1;
  const bool is_of_line =
      &floor >= line.numbers.data() && next < line.numbers.data() + line.numbers.size();
  return is_of_line && next->counts == Counts::kDoor ? next : nullptr;
}

// The number of a unit begins its name or stands behind a word of that, as the data may have words
// that nobody else knows: "Shed 10". A door also stands behind its floor, "2º A".
Verdict CompareUnit(const Question& asked, std::string_view name) {
  if (IsOtherKind(asked.typed, name)) return Verdict::kSilent;
  Verdict best = Verdict::kSilent;
  bool may_begin = true;
  for (Runs rest{name}; best < Verdict::kWhole;) {
    if (may_begin) best = std::max(best, CompareRuns(asked, rest));
    const std::string_view run = rest.Next();
    if (run.empty()) break;
    may_begin = asked.typed.counts == Counts::kDoor || (run.size() > 1 && IsAnyLetter(run[0]));
  }
  const Number* door = asked.typed.counts == Counts::kFloor && best == Verdict::kMore
                           ? DoorBehind(asked.line, asked.typed)
                           : nullptr;
  if (door == nullptr) return best;
  return CompareUnit(asked.With(*door), name) >= Verdict::kMore ? Verdict::kWhole
                                                                : Verdict::kAnother;
}

// "1" begins the 10 of a run from 9 to 12.
bool BeginsMember(const LL2Range& range, const LL2RangeItem& run, std::string_view typed) {
  constexpr size_t kMostDigits = 9;
  const std::string_view digits = typed.substr(0, std::min(DigitsAt(typed), kMostDigits));
  uint64_t number = 0;
  for (const char digit : digits) number = number * 10 + static_cast<uint64_t>(digit - '0');
  return !digits.empty() && run.bIsNumeric &&
         datafiles::OthersBeginWith(range, run, digits, number);
}

Verdict CompareMember(const Question& asked, const LL2Level& level, const LL2RangeItem& run,
                      uint32_t* member) {
  const LL2Range& range = level.range;
  const std::string_view words =
      run.ptTag.empty() ? std::string_view() : std::string_view(run.ptTag.front().sTagData);
  if (IsOtherKind(asked.typed, words)) return Verdict::kSilent;
  *member = datafiles::MemberOfText(range, run, asked.typed.value);
  const uint32_t meant = datafiles::MemberMeant(asked.address, level);
  if (meant != datafiles::kNoMember && *member != meant) return Verdict::kAnother;
  Verdict verdict = Verdict::kAnother;
  if (*member != datafiles::kNoMember) {
    const datafiles::MemberText number(run, *member);
    verdict = CompareRuns(asked, {number.View(), datafiles::MemberEnding(range, run, *member)});
  }
  const bool is_begun =
      verdict < Verdict::kMore && asked.IsOpen() && BeginsMember(range, run, asked.typed.value);
  if (is_begun) *member = datafiles::kNoMember;
  return is_begun ? Verdict::kMore : verdict;
}

// The number of the line that is the house's, or null.
const Number* HouseOf(const TypedLine& line, const LL2Data& address);

// --- What an address has.

LL2MatchItem ItemOf(const DDFElementCode& element, const LL2Level& level,
                    uint32_t member = datafiles::kNoMember) {
  return {.position = level.dwPos,
          .object = element.object,
          .level = element.level,
          .tag = element.tag,
          .match_number = 0,
          .flags = datafiles::kMatchWhole |
                   (member != datafiles::kNoMember ? datafiles::kMatchMember : 0),
          .member = member};
}

// The best answer of the runs whose elements are wanted.
template <typename Wants>
Answer AnswerOfRuns(const Question& asked, Wants wants) {
  Answer best;
  const LL2Object* runs = asked.address.FindObject(datafiles::kRange);
  if (runs == nullptr) return best;
  for (const LL2Level& level : runs->levels) {
    for (const LL2RangeItem& run : level.range.items) {
      const DDFElementCode element = datafiles::ElementOf(run);
      if (element.object != datafiles::kPremise || !wants(element)) continue;
      uint32_t member = datafiles::kNoMember;
      const Verdict verdict = CompareMember(asked, level, run, &member);
      if (verdict <= best.verdict) continue;
      const std::string_view word =
          run.ptTag.empty() ? std::string_view() : Runs{run.ptTag.front().sTagData}.Next();
      best = {verdict, ItemOf(element, level, member), kernel::EqualFold(word, asked.typed.word)};
    }
  }
  return best;
}

// The house's own number with the letter that the data keep beside it, or the run that has it.
Answer OwnNumber(const Question& asked) {
  const LL2Object* premise = asked.address.FindObject(datafiles::kPremise);
  const LL2Level* own = premise != nullptr ? premise->FindLevel(0) : nullptr;
  const LL2Tag* number = own != nullptr ? own->FindTag(0) : nullptr;
  if (number == nullptr || number->sTagData.empty()) {
    return AnswerOfRuns(asked, [](const DDFElementCode& element) { return element.level == 0; });
  }
  const LL2Tag* tag = own->FindTag(1);
  const std::string_view beside = tag != nullptr ? FirstName(tag->sTagData) : std::string_view();
  const Runs runs{FirstName(number->sTagData), IsAddition(beside) ? beside : std::string_view()};
  return {CompareHouse(asked, runs), ItemOf(kOwnNumber, *own), true};
}

// Whatever the data call it, and at whatever level.
Answer Unit(const Question& asked) {
  Answer best =
      AnswerOfRuns(asked, [](const DDFElementCode& element) { return element != kOwnNumber; });
  const LL2Object* premise = asked.address.FindObject(datafiles::kPremise);
  if (premise == nullptr) return best;
  for (const LL2Level& level : premise->levels) {
    for (const LL2Tag& tag : level.tags) {
      const DDFElementCode element = {datafiles::kPremise, level.number, tag.number};
      if (element == kOwnNumber) continue;
      const std::string_view name = FirstName(tag.sTagData), word = Runs{name}.Next();
      const Verdict verdict = CompareUnit(asked, name);
      if (verdict <= best.verdict) continue;
      const bool has_word = asked.typed.word.empty()
                                ? IsSameRun(*asked.line.habits, Runs::Of(asked.typed).Next(), word)
                                : kernel::EqualFold(word, asked.typed.word);
      best = {verdict, ItemOf(element, level), has_word};
    }
  }
  return best;
}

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

// The same for a number that may be something else: where no unit has it, that says nothing.
Answer PerhapsUnit(const Question& asked) {
  Number unit = asked.typed;
  unit.counts = Counts::kUnit;
  const Answer answer = Unit(asked.With(unit));
  return answer.IsThere() ? answer : Answer();
}

// The 4b of "200 Main St 4b" is not the flat 4.
Answer PerhapsUnitOfHouse(const Question& asked) {
  if (IsElsewhere(asked.line, asked.address)) return {};
  const Answer answer = PerhapsUnit(asked);
  if (answer.IsThere() || !IsAddition(asked.typed.addition)) return answer;
  const Number other = Without(asked.typed, &Number::addition);
  const bool is_neighbour = PerhapsUnit(asked.With(other)).IsThere();
  return {is_neighbour ? Verdict::kAnother : Verdict::kSilent};
}

// Whether a name of the record begins with the letter: its street, a place, a building or a firm.
// The m of "104 m" begins both Main St and N Main St.
bool HasNameFrom(char letter, const Question& asked) {
  constexpr size_t kLongestDirection = 2;
  auto begins_so = [&](const LL2Tag& tag) {
    size_t passed = 0;  // letters of the name
    bool is_start = true;
    for (const char c : std::string_view(tag.sTagData)) {
      if (c == datafiles::kNextGroup || c == datafiles::kNextName) {
        passed = 0;
        is_start = true;
      } else if (c == datafiles::kNextItem) {
        is_start =
            passed == 0 || (asked.line.habits->has_directions && passed <= kLongestDirection);
      } else if (is_start && kernel::FoldUpper(c) == kernel::FoldUpper(letter)) {
        return true;
      } else {
        is_start = false;
        ++passed;
      }
    }
    return false;
  };
  return std::ranges::any_of(asked.address.objects, [&](const LL2Object& object) {
    constexpr uint16_t kNamed[] = {datafiles::kStreet, datafiles::kPlace, datafiles::kPremise,
                                   datafiles::kOrganisation};
    return std::ranges::count(kNamed, object.type) > 0 &&
           std::ranges::any_of(object.levels, [&](const LL2Level& level) {
             return std::ranges::any_of(level.tags, begins_so);
           });
  });
}

// The house without its letter, where that is no part of the number.
Answer OwnNumberBeforeName(const Question& asked) {
  Answer answer = OwnNumber(asked.With(Without(asked.typed, &Number::addition)));
  answer.leaves_letter_out = asked.EndsText(asked.typed.addition);
  return answer;
}

// "10b": the house 10 and its Flat B.
Answer FlatOfLetter(const Question& asked) {
  const Number alone = Without(asked.typed, &Number::addition);
  if (OwnNumber(asked.With(alone)).verdict != Verdict::kWhole) return {};
  const Number flat{.counts = asked.line.habits->has_doors ? Counts::kDoor : Counts::kUnit,
                    .value = asked.typed.addition};
  const Answer answer = Unit(asked.With(flat));
  return answer.IsThere() ? answer : Answer();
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
  if (is_whole) answer.verdict = Verdict::kWhole;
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

// "3e rue Haute" may be the house 3E, but not 3.
Answer OwnNumberWithEnding(const Question& asked) {
  Number house = asked.typed;
  house.counts = Counts::kHouse;
  house.addition = house.whole.substr(house.value.size());
  const Answer answer = OwnNumber(asked.With(house));
  return answer.verdict == Verdict::kPart ? Answer{Verdict::kAnother} : answer;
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

using datafiles::kPremise;

template <typename Has>
bool HasTag(const LL2Data& address, Has has) {
  return std::ranges::any_of(address.objects, [&](const LL2Object& object) {
    return std::ranges::any_of(object.levels, [&](const LL2Level& level) {
      return std::ranges::any_of(level.tags, [&](const LL2Tag& tag) {
        return has(DDFElementCode{object.type, level.number, tag.number}, FirstName(tag.sTagData));
      });
    });
  });
}

bool Always(const Question&) { return true; }

// The h of "Sample House, 16 h" may begin the High Street, and "51 G Maple Rd" stand in G Maple Rd.
bool LetterMayBeginName(const Question& asked) {
  const std::string_view letter = asked.typed.addition;
  if (!IsLetter(letter)) return false;
  if (asked.EndsText(letter)) return letter.data()[-1] == ' ' && HasNameFrom(letter.front(), asked);
  const std::string_view street = datafiles::ElementName(asked.address, {datafiles::kStreet});
  return kernel::EqualFold(Runs{street}.Next(), letter) && street.size() > 1;
}

// The letter of "Calle Mayor 2a, 1º Dcha" is no door.
bool LetterMayBeFlat(const Question& asked) {
  const std::string_view letter = asked.typed.addition;
  return IsLetter(letter) && !asked.line.habits->has_bis &&
         std::ranges::none_of(asked.line.numbers, [&](const Number& other) {
           const bool is_unit = other.counts != Counts::kHouse && other.counts != Counts::kNothing;
           return is_unit && !kernel::EqualFold(other.value, letter);
         });
}

bool AreTwoNumbers(const Question& asked) {
  const std::string_view second =
      asked.typed.addition.empty() ? asked.typed.last : asked.typed.addition;
  return asked.line.habits->hyphen == Habits::Hyphen::kRange &&
         IsDigit(kernel::CharAt(second, 0)) && !asked.typed.HasFraction();
}

bool HasNoWord(const Question& asked) {
  return asked.typed.word.empty() || IsLetter(asked.typed.value);
}

bool HasNoHouse(const Question& asked) { return !LL2HasTag(asked.address, kOwnNumber); }

// "2 Rose House"
bool MayStandAtBuilding(const Question& asked) {
  if (asked.line.house_may_be_unit) return *asked.line.house_may_be_unit;
  const std::string_view name = datafiles::ElementName(asked.address, {kPremise, 0, 1});
  return name.size() > 1 && !IsAddition(name) && !asked.line.text->AreAll();
}

// "Harbour Office 22" has no other number.
bool WordEndsName(const Question& asked) {
  if (asked.typed.word.empty() || HouseOf(asked.line, asked.address) != nullptr) return false;
  return HasTag(asked.address, [&](const DDFElementCode& element, std::string_view name) {
    const bool is_unit = element.object == kPremise && element.level > 0;
    const size_t last = kernel::SkipBackWhile(name, name.size(), kernel::IsAlnum);
    return !is_unit && kernel::EqualNoCase(name.substr(last), asked.typed.word);
  });
}

// "Villa P" begins Villa Prueba, and the r of "Garden Flat r" Rose House.
bool IsBegunName(const Question& asked) {
  if (!IsLetter(asked.typed.value) || asked.typed.word.empty()) return false;
  const bool may_go_on = asked.IsOpen() && HasNameFrom(asked.typed.value.front(), asked);
  return HasTag(asked.address, [&](const DDFElementCode& element, std::string_view name) {
    const size_t last = kernel::SkipBackWhile(name, name.size(), IsAnyLetter);
    const bool ends_so = element.object == kPremise && last > 0 &&
                         kernel::EqualFold(name.substr(last), asked.typed.word);
    const bool is_unit = element.object == kPremise && element.level > 0;
    return (may_go_on && ends_so) ||
           (!is_unit && kernel::FindNoCase(name, asked.typed.whole) != name.npos);
  });
}

// No name has the number, as that of the 3e Avenue does.
bool IsNoOrdinal(const Question& asked) {
  const bool may_be_house = IsDigit(asked.typed.whole.front()) && asked.typed.addition.empty() &&
                            HouseOf(asked.line, asked.address) == nullptr;
  return may_be_house &&
         !HasTag(asked.address, [&](const DDFElementCode& element, std::string_view name) {
           Runs runs{name};
           std::string_view run = runs.Next();
           while (!run.empty() && !IsSame(run, WithoutZeros(asked.typed.value))) run = runs.Next();
           return element != kOwnNumber && element.object != datafiles::kPostcode && !run.empty();
         });
}

// --- The table.

enum class Typed : uint8_t { kHouse, kBesideHouse, kUnit, kFloor, kDoor, kOrdinal };

// The first row that finds the number answers; otherwise the best verdict counts.
constexpr struct {
  Typed typed;
  Answer (*element)(const Question&);
  bool (*when)(const Question&);
} kRows[] = {
    {Typed::kHouse, House, Always},
    {Typed::kHouse, OwnNumberBeforeName, LetterMayBeginName},
    {Typed::kHouse, FlatOfLetter, LetterMayBeFlat},
    {Typed::kHouse, UnitAndHouse, AreTwoNumbers},
    {Typed::kHouse, PerhapsUnit, HasNoHouse},
    {Typed::kHouse, PerhapsUnit, MayStandAtBuilding},
    {Typed::kBesideHouse, PartOfOwnNumber, Always},
    {Typed::kBesideHouse, PerhapsUnitOfHouse, Always},
    {Typed::kUnit, UnitOfHouse, Always},
    {Typed::kUnit, PartOfOwnNumber, HasNoWord},
    {Typed::kUnit, OwnNumberBehindName, WordEndsName},
    {Typed::kUnit, Name, IsBegunName},
    {Typed::kFloor, UnitOfHouse, Always},
    {Typed::kFloor, OwnNumberBehindName, WordEndsName},
    {Typed::kDoor, DoorOfFloor, Always},
    {Typed::kOrdinal, OwnNumberWithEnding, IsNoOrdinal},
};

// The 3 of "Contoh Avenue 3 35", but not the first 1 of "1 Calle 1".
bool IsOfStreet(const TypedLine& line, const Number& number, const LL2Data& address) {
  const std::string_view text = line.text->Text();
  const auto start = static_cast<size_t>(number.whole.data() - text.data());
  const size_t before = kernel::SkipBackWhile(text, start, std::not_fn(kernel::IsAlnum));
  if (before == 0 || !IsAnyLetter(text[before - 1])) return false;
  return HasTag(address, [&](const DDFElementCode& element, std::string_view name) {
    if (element.object != datafiles::kStreet) return false;
    Runs runs{name};
    runs.Next();
    std::string_view run = runs.Next();
    while (!run.empty() && !IsSame(run, WithoutZeros(number.whole))) run = runs.Next();
    return !run.empty();
  });
}

// The 1 of "1, 14 High Street", behind which the house's number follows.
bool IsUnitBeforeHouse(const TypedLine& line, const Number& number) {
  if (line.house || number.counts != Counts::kHouse || &number != line.numbers.data()) return false;
  const std::string_view text = line.text->Text();
  if (number.whole.data() != text.data() || line.numbers.size() < 2) return false;
  const Number& next = line.numbers[1];
  const auto start = static_cast<size_t>(next.whole.data() - text.data());
  const std::string_view between = text.substr(0, start).substr(number.whole.size());
  return next.counts == Counts::kHouse && !kernel::HasAlnum(between) &&
         std::ranges::any_of(text.substr(start + next.whole.size()), IsAnyLetter);
}

const Number* HouseOf(const TypedLine& line, const LL2Data& address) {
  if (line.house) return *line.house;
  const auto house = std::ranges::find_if(line.numbers, [&](const Number& number) {
    return number.counts == Counts::kHouse && !IsUnitBeforeHouse(line, number) &&
           !IsOfStreet(line, number, address);
  });
  return house != line.numbers.end() ? &*house : nullptr;
}

Typed KindOf(const TypedLine& line, const Number& typed, const LL2Data& address) {
  switch (typed.counts) {
    case Counts::kHouse:
      if (IsUnitBeforeHouse(line, typed)) return Typed::kUnit;
      if (line.house && *line.house == nullptr) return Typed::kHouse;
      return &typed == HouseOf(line, address) ? Typed::kHouse : Typed::kBesideHouse;
    case Counts::kUnit:
      return Typed::kUnit;
    case Counts::kFloor:
      return Typed::kFloor;
    case Counts::kDoor:
      return Typed::kDoor;
    case Counts::kNothing:
      break;
  }
  return Typed::kOrdinal;
}

}  // namespace

Answer AnswerOf(const TypedLine& line, const Number& typed, const LL2Data& address) {
  const Question asked = {line, typed, address};
  const Typed kind = KindOf(line, typed, address);
  Answer best;
  for (const auto& row : kRows) {
    if (row.typed != kind || !row.when(asked)) continue;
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
  const Number* house = HouseOf(line, address);
  if (house == nullptr) return false;
  const Verdict verdict = AnswerOf(line, *house, address).verdict;
  return verdict == Verdict::kAnother || (verdict == Verdict::kSilent && !line.may_lack_house);
}

bool MayName(const TypedLine& line, const LL2Data& address) {
  return std::ranges::all_of(line.numbers, [&](const Number& number) {
    const Answer answer = AnswerOf(line, number, address);
    const bool is_unit = number.counts != Counts::kHouse && number.counts != Counts::kNothing;
    return answer.IsThere() || (answer.verdict == Verdict::kSilent && !is_unit);
  });
}

bool IsNeighbour(const TypedLine& line, const LL2Data& address) {
  const Number* house = HouseOf(line, address);
  if (house == nullptr || !IsAddition(house->addition)) return false;
  const Number alone = Without(*house, &Number::addition);
  return AnswerOf(line, *house, address).verdict == Verdict::kAnother &&
         OwnNumber({line, alone, address}).IsThere();
}

bool IsFlatOfLetter(const Habits& habits, const Number& house, const LL2Data& address) {
  const TypedLine line(habits, {&house, 1}, &house);
  const Question asked = {line, house, address};
  return LetterMayBeFlat(asked) && FlatOfLetter(asked).IsThere();
}

}  // namespace house_numbers
