// How typed numbers fit the houses and units of records.
#include <algorithm>
#include <functional>
#include <utility>

#include "engine/datafiles/records/range.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/indexes/house_numbers/number_words.h"

namespace house_numbers {
namespace {

using kernel::IsAnyLetter;
using kernel::IsDigit;
using Hyphen = Habits::Hyphen;

bool IsSameRun(const Habits& habits, std::string_view typed, std::string_view data) {
  if (std::ranges::equal(UsualName(typed), data, {}, kernel::FoldUpper, kernel::FoldUpper)) {
    return true;
  }
  const std::string_view full = AdditionInFull(habits, typed);
  return !full.empty() && IsSame(data, full);
}

// "3rd floor" is no Apt 3, nor "Suite 2" on Level 2; but "fl" may begin "Flat".
bool IsOtherKind(const Number& typed, std::string_view word) {
  if (kernel::StartsWithNoCase(word, typed.word)) return false;
  return typed.counts == Counts::kFloor ? !typed.word.empty() && NamesUnit(word)
                                        : NamesUnit(typed.word) && NamesFloor(word);
}

Fit CompareFrom(const Habits& habits, const Number& typed, Runs data) {
  Runs own = Runs::Of(typed);
  std::string_view theirs = data.Next();
  if (IsOtherKind(typed, theirs)) return Fit::kNone;
  if (typed.counts != Counts::kHouse && (NamesUnit(theirs) || NamesFloor(theirs))) {
    theirs = data.Next();
  }
  bool has_value = false;
  for (std::string_view mine = own.Next(); !mine.empty(); mine = own.Next()) {
    if (!IsSameRun(habits, mine, theirs)) return has_value ? Fit::kOtherAddition : Fit::kNone;
    has_value = true;
    theirs = data.Next();
  }
  if (!has_value) return Fit::kNone;
  return theirs.empty() ? Fit::kWhole : Fit::kMoreInData;
}

Fit CompareRuns(const Habits& habits, const Number& typed, Runs data) {
  const Fit fit = CompareFrom(habits, typed, data);
  // "1º Dcha" is a floor with its door.
  const bool may_be_last = typed.counts == Counts::kDoor ||
                           (typed.counts == Counts::kHouse && habits.hyphen != Hyphen::kAddition);
  if (fit != Fit::kNone || !may_be_last) return fit;
  // The 7 of "5-7" in the data is that house's number too, but not the 6 of a Dutch 2-6.
  while (!data.Next().empty()) {
    if (CompareFrom(habits, typed, data) >= Fit::kMoreInData) return Fit::kMoreInData;
  }
  return Fit::kNone;
}

Fit CompareMember(const Habits& habits, const Number& typed, const LL2Range& range,
                  const LL2RangeItem& run) {
  const uint32_t member = datafiles::MemberOfText(range, run, typed.value);
  if (member == datafiles::kNoMember) return Fit::kNone;
  const datafiles::MemberText number(run, member);
  const std::string ending = datafiles::MemberEnding(range, run, member);
  return CompareRuns(habits, typed, Runs{number.View(), ending});
}
Fit CompareRun(const Habits& habits, const Number& typed, const LL2Range& range, uint8_t level) {
  Fit best = Fit::kNone;
  for (const LL2RangeItem& run : range.items) {
    const DDFElementCode element = datafiles::ElementOf(run);
    if (element.object != datafiles::kPremise || element.level != level) continue;
    best = std::max(best, CompareMember(habits, typed, range, run));
  }
  return best;
}
Fit CompareWithRuns(const Habits& habits, const Number& typed, const LL2Data& premise,
                    uint8_t level) {
  Fit best = Fit::kNone;
  const LL2Object* runs = premise.FindObject(datafiles::kRange);
  if (runs == nullptr) return best;
  for (const LL2Level& of_runs : runs->levels) {
    best = std::max(best, CompareRun(habits, typed, of_runs.range, level));
  }
  return best;
}

}  // namespace

Fit Compare(const Habits& habits, const Number& typed, std::string_view data) {
  return CompareRuns(habits, typed, Runs{datafiles::FirstName(data)});
}

Fit CompareHouse(const Habits& habits, const Number& typed, const LL2Data& premise) {
  const std::string_view number = datafiles::ElementName(premise, {datafiles::kPremise, 0, 0});
  const std::string_view beside = datafiles::ElementName(premise, {datafiles::kPremise, 0, 1});
  if (number.empty()) return CompareWithRuns(habits, typed, premise, 0);
  return CompareRuns(habits, typed, Runs{number, IsAddition(beside) ? beside : std::string_view()});
}

Fit CompareUnit(const Habits& habits, const Number& typed, const LL2Data& premise,
                DDFElementCode element) {
  Number anywhere = typed;
  anywhere.counts = Counts::kDoor;
  const std::string_view name = datafiles::ElementName(premise, element);
  return name.empty() ? CompareWithRuns(habits, anywhere, premise, element.level)
                      : Compare(habits, anywhere, name);
}

namespace {

// "1" begins 12, and "#05-1" begins #05-12.
bool BeginsRun(std::string_view typed, Runs data) {
  for (std::string_view run = data.Next(); !run.empty(); run = data.Next()) {
    Runs own{typed}, rest = data;
    std::string_view mine = own.Next(), theirs = run;
    for (std::string_view next = own.Next(); !next.empty() && IsSame(mine, theirs);) {
      mine = std::exchange(next, own.Next());
      theirs = rest.Next();
    }
    const bool is_last = mine.data() + mine.size() == typed.data() + typed.size();
    // Of "05" the zero is lost here.
    if (is_last && (mine == "0" || kernel::StartsWithNoCase(theirs, mine))) return true;
  }
  return false;
}

// "1" begins the 10 of a run from 9 to 12.
bool BeginsMember(const LL2Range& range, const LL2RangeItem& run, std::string_view typed) {
  constexpr size_t kMostDigits = 9;
  const size_t digits = std::min(DigitsAt(typed), kMostDigits);
  uint64_t number = 0;
  for (const char digit : typed.substr(0, digits)) {
    number = number * 10 + static_cast<uint64_t>(digit - '0');
  }
  return digits == 0 || !run.bIsNumeric ||
         datafiles::OthersBeginWith(range, run, typed.substr(0, digits), number);
}

// Whether an element or run other than the house's number has the unit, floor or door.
bool HasUnit(const Habits& habits, const Number& typed, bool is_unfinished,
             const LL2Data& premise) {
  constexpr DDFElementCode kHouse = {datafiles::kPremise, 0, 0};
  auto has = [&](const DDFElementCode& element, std::string_view text) {
    if (element.object != datafiles::kPremise || element == kHouse) return false;
    const std::string_view name = datafiles::FirstName(text), first = Runs{name}.Next();
    const bool is_other_kind =
        !typed.word.empty() && typed.word != "#" &&
        (typed.counts == Counts::kFloor ? NamesUnit(first) : NamesFloor(first));
    if (is_other_kind) return false;  // "Suite 2" is not on Level 2
    // The data may have words for units that nobody else knows: "Shed 10".
    Runs behind_word{name};
    const bool has_word =
        element.level > 0 && behind_word.Next().size() > 1 && IsAnyLetter(name[0]);
    const bool is_same = Compare(habits, typed, name) >= Fit::kMoreInData ||
                         (has_word && CompareRuns(habits, typed, behind_word) >= Fit::kMoreInData);
    return is_same || (is_unfinished && BeginsRun(typed.value, Runs{name}));
  };
  for (const LL2Object& object : premise.objects) {
    for (const LL2Level& level : object.levels) {
      for (const LL2Tag& tag : level.tags) {
        if (has({object.type, level.number, tag.number}, tag.sTagData)) return true;
      }
      for (const LL2RangeItem& run : level.range.items) {
        const DDFElementCode element = datafiles::ElementOf(run);
        if (element.object != datafiles::kPremise || element == kHouse) continue;
        const std::string_view words =
            run.ptTag.empty() ? std::string_view() : std::string_view(run.ptTag.front().sTagData);
        if (IsOtherKind(typed, Runs{words}.Next())) continue;
        if (CompareMember(habits, typed, level.range, run) >= Fit::kMoreInData) return true;
        if (is_unfinished && BeginsMember(level.range, run, typed.value)) return true;
      }
    }
  }
  return false;
}

// "2 Rose House": the flat of a building that is known by its name.
bool IsFlatOfNamed(const TypedNumbers& typed, Number number, const LL2Data& premise) {
  const std::string_view name = datafiles::ElementName(premise, {datafiles::kPremise, 0, 1});
  number.counts = Counts::kUnit;
  return name.size() > 1 && !IsAddition(name) && !typed.AreAll() &&
         HasUnit(typed.ReadBy(), number, false, premise);
}

// "1, 14 High Street": the flat of a house whose number follows.
bool IsFlatBeforeHouse(const TypedNumbers& typed, const Number& number, const LL2Data& premise) {
  const bool has_house = std::ranges::any_of(typed.All(), [&](const Number& other) {
    return other.whole.data() > number.whole.data() && other.counts == Counts::kHouse &&
           CompareHouse(typed.ReadBy(), other, premise) == Fit::kWhole;
  });
  Number unit = number;
  unit.counts = Counts::kUnit;
  return has_house && HasUnit(typed.ReadBy(), unit, false, premise);
}

// Whether what was taken for a unit belongs to a name: "Villa P" begins Villa Prueba, and in
// "Harbour Office 22", which has no other house, is no office 22 but that house.
bool IsPartOfName(const Habits& habits, Number number, bool is_unfinished, bool has_house,
                  const LL2Data& premise) {
  if (number.word.empty()) return false;
  const std::string_view own = datafiles::ElementName(premise, {datafiles::kPremise, 0, 0});
  number.counts = Counts::kHouse;
  const bool may_be_house =
      !has_house && (CompareHouse(habits, number, premise) >= Fit::kMoreInData ||
                     (is_unfinished && BeginsRun(number.value, Runs{own})));
  auto has_it = [&](const LL2Tag& tag) {
    std::string name(datafiles::FirstName(tag.sTagData));
    std::ranges::replace(name, datafiles::kNextItem, ' ');
    const size_t last_word = kernel::SkipBackWhile(name, name.size(), kernel::IsAlnum);
    const bool ends_so = kernel::EqualNoCase(std::string_view(name).substr(last_word), number.word);
    return (may_be_house && ends_so) ||
           (IsLetter(number.value) && kernel::FindNoCase(name, number.whole) != name.npos);
  };
  return std::ranges::any_of(premise.objects, [&](const LL2Object& object) {
    return std::ranges::any_of(object.levels, [&](const LL2Level& level) {
      const bool is_unit = object.type == datafiles::kPremise && level.number > 0;
      return !is_unit && std::ranges::any_of(level.tags, has_it);
    });
  });
}

}  // namespace

bool IsFlatOfLetter(const Habits& habits, const Number& house, const LL2Data& premise) {
  if (!IsLetter(house.addition) || habits.has_bis) return false;
  const Number flat{.counts = habits.has_doors ? Counts::kDoor : Counts::kUnit,
                    .value = house.addition};
  Number alone = house;
  alone.addition = {};
  return CompareHouse(habits, alone, premise) == Fit::kWhole &&
         HasUnit(habits, flat, false, premise);
}

namespace {

bool EndsText(const TypedNumbers& typed, const Number& number) {
  return number.whole.data() + number.whole.size() == typed.Text().data() + typed.Text().size();
}

// Whether a name of the record begins with the letter: its street, a place, a building or a firm.
// The m of "104 m" begins both Main St and N Main St.
bool HasNameFrom(char letter, const Habits& habits, const LL2Data& premise) {
  constexpr size_t kLongestDirection = 2;
  auto begins_so = [&](const LL2Tag& tag) {
    size_t passed = 0;  // letters of the name
    bool is_start = true;
    for (const char c : std::string_view(tag.sTagData)) {
      if (c == datafiles::kNextGroup || c == datafiles::kNextName) {
        passed = 0;
        is_start = true;
      } else if (c == datafiles::kNextItem) {
        is_start = passed == 0 || (habits.has_directions && passed <= kLongestDirection);
      } else if (is_start && kernel::FoldUpper(c) == kernel::FoldUpper(letter)) {
        return true;
      } else {
        is_start = false;
        ++passed;
      }
    }
    return false;
  };
  return std::ranges::any_of(premise.objects, [&](const LL2Object& object) {
    constexpr uint16_t kNamed[] = {datafiles::kStreet, datafiles::kPlace, datafiles::kPremise,
                                   datafiles::kOrganisation};
    return std::ranges::count(kNamed, object.type) > 0 &&
           std::ranges::any_of(object.levels, [&](const LL2Level& level) {
             return std::ranges::any_of(level.tags, begins_so);
           });
  });
}

// The h of "Sample House, 16 h" may begin the High Street. A letter that begins nothing there
// belongs to the number.
bool MayGoOnWithName(const TypedNumbers& typed, const Number& number, const LL2Data& premise) {
  const std::string_view letter = number.addition, text = typed.Text();
  return IsLetter(letter) && *(letter.data() - 1) == ' ' &&
         letter.data() + 1 == text.data() + text.size() &&
         HasNameFrom(letter.front(), typed.ReadBy(), premise);
}

// The r of "Garden Flat r" may begin Rose House.
bool MayGoOnBehindUnit(const TypedNumbers& typed, const Number& number, const LL2Data& premise) {
  if (!IsLetter(number.value) || number.word.empty() || !EndsText(typed, number)) return false;
  auto ends_so = [&](const LL2Tag& tag) {
    const std::string_view name = datafiles::FirstName(tag.sTagData);
    const size_t last_word = kernel::SkipBackWhile(name, name.size(), IsAnyLetter);
    return last_word > 0 && IsSame(number.word, kernel::Upper(name.substr(last_word)));
  };
  const LL2Object* premises = premise.FindObject(datafiles::kPremise);
  return premises != nullptr && HasNameFrom(number.value.front(), typed.ReadBy(), premise) &&
         std::ranges::any_of(premises->levels, [&](const LL2Level& level) {
           return std::ranges::any_of(level.tags, ends_so);
         });
}

bool HasRun(Runs name, std::string_view digits) {
  for (std::string_view run = name.Next(); !run.empty(); run = name.Next()) {
    if (IsSame(run, WithoutZeros(digits))) return true;
  }
  return false;
}

// The 3 of "Contoh Avenue 3 35", but not the first 1 of "1 Calle 1".
bool IsOfStreet(const TypedNumbers& typed, const Number& number, const LL2Data& premise) {
  const std::string_view text = typed.Text();
  const auto start = static_cast<size_t>(number.whole.data() - text.data());
  const size_t before = kernel::SkipBackWhile(text, start, std::not_fn(kernel::IsAlnum));
  const LL2Object* streets = premise.FindObject(datafiles::kStreet);
  if (before == 0 || !IsAnyLetter(text[before - 1]) || streets == nullptr) return false;
  return std::ranges::any_of(streets->levels, [&](const LL2Level& level) {
    return std::ranges::any_of(level.tags, [&](const LL2Tag& tag) {
      Runs name{datafiles::FirstName(tag.sTagData)};
      name.Next();
      return HasRun(name, number.whole);
    });
  });
}

// "3e rue Haute": of a text without another house this can be the house 3E, but not 3, unless a
// name has the number, as that of the 3e Avenue.
bool IsNeighboursOrdinal(const Habits& habits, const Number& number, const LL2Data& premise) {
  if (!IsDigit(number.whole.front()) || !number.addition.empty()) return false;
  Number house = number;
  house.counts = Counts::kHouse;
  house.addition = number.whole.substr(number.value.size());
  auto has_it = [&](const LL2Tag& tag) { return HasRun(Runs{tag.sTagData}, number.value); };
  return CompareHouse(habits, house, premise) == Fit::kOtherAddition &&
         std::ranges::none_of(premise.objects, [&](const LL2Object& object) {
           return object.type != datafiles::kPremise && object.type != datafiles::kPostcode &&
                  std::ranges::any_of(object.levels, [&](const LL2Level& level) {
                    return std::ranges::any_of(level.tags, has_it);
                  });
         });
}

// The house's number, if the text has one, where it is compared with that address.
const Number* HouseIn(const TypedNumbers& typed, const LL2Data& premise) {
  const auto house = std::ranges::find_if(typed.All(), [&](const Number& number) {
    return number.counts == Counts::kHouse && !IsOfStreet(typed, number, premise);
  });
  return house != typed.All().end() ? &*house : nullptr;
}

}  // namespace

bool BeginsHouse(const TypedNumbers& typed, const LL2Data& premise) {
  const Number* house = HouseIn(typed, premise);
  if (house == nullptr || house->addition.empty() || !EndsText(typed, *house)) return false;
  const auto value = static_cast<size_t>(house->value.data() - house->whole.data());
  const std::string_view own = datafiles::ElementName(premise, {datafiles::kPremise, 0, 0});
  const std::string_view beside = datafiles::ElementName(premise, {datafiles::kPremise, 0, 1});
  return BeginsRun(house->whole.substr(value), Runs{own, beside});
}

bool MayName(const TypedNumbers& typed, const LL2Data& premise) {
  const Habits& habits = typed.ReadBy();
  const Number* house = HouseIn(typed, premise);
  for (const Number& number : typed.All()) {
    const bool is_unfinished = EndsText(typed, number) && IsDigit(number.whole.back());
    if (&number == house) {
      const Fit fit = CompareHouse(habits, number, premise);
      const std::string_view own = datafiles::ElementName(premise, {datafiles::kPremise, 0, 0});
      const bool is_begun = is_unfinished && BeginsRun(number.value, Runs{own});
      const bool is_open = is_begun || number.MayBeRange() || own.empty();
      const bool is_neighbour = fit == Fit::kOtherAddition &&
                                !MayGoOnWithName(typed, number, premise) &&
                                !BeginsHouse(typed, premise);
      const bool is_another = is_neighbour || (fit == Fit::kNone && !is_open);
      const bool is_flat = is_another && (IsFlatOfNamed(typed, number, premise) ||
                                          IsFlatBeforeHouse(typed, number, premise) ||
                                          IsFlatOfLetter(habits, number, premise));
      if (is_another && !is_flat) return false;
    } else if (number.counts != Counts::kHouse && number.counts != Counts::kNothing) {
      Number unit = number;
      if (MayGoOnWithName(typed, number, premise)) unit.addition = {};
      const bool is_there = HasUnit(habits, unit, is_unfinished, premise) ||
                            MayGoOnBehindUnit(typed, number, premise) ||
                            IsPartOfName(habits, unit, is_unfinished, house != nullptr, premise);
      if (!is_there) return false;
    } else if (house == nullptr && IsNeighboursOrdinal(habits, number, premise)) {
      return false;
    } else if (IsAddition(number.addition)) {
      // The 4b of "200 Main St 4b" is not the flat 4.
      Number unit = number, other = number;
      unit.counts = other.counts = Counts::kUnit;
      other.addition = {};
      const bool is_neighbour =
          !HasUnit(habits, unit, false, premise) && HasUnit(habits, other, false, premise);
      if (is_neighbour) return false;
    }
  }
  return true;
}

bool IsNeighbour(const TypedNumbers& typed, const LL2Data& premise) {
  const Number* house = typed.House();
  return house != nullptr && IsAddition(house->addition) &&
         CompareHouse(typed.ReadBy(), *house, premise) == Fit::kOtherAddition &&
         !IsFlatOfLetter(typed.ReadBy(), *house, premise) && !BeginsHouse(typed, premise);
}

bool IsSurelyNeighbour(const TypedNumbers& typed, const LL2Data& premise) {
  return IsNeighbour(typed, premise) && !MayGoOnWithName(typed, *typed.House(), premise);
}

}  // namespace house_numbers
