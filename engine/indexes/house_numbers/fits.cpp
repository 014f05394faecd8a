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

// "3rd floor" is no Apt 3, nor "Suite 2" on Level 2; but "fl" may begin "Flat".
bool IsKindOfOther(const Number& typed, std::string_view word) {
  if (kernel::StartsWithNoCase(word, typed.word)) return false;
  return typed.counts == Counts::kFloor ? !typed.word.empty() && NamesUnit(word)
                                        : NamesUnit(typed.word) && NamesFloor(word);
}

Fit CompareFrom(const Habits& habits, const Number& typed, Runs data) {
  Runs own = Runs::Of(typed);
  std::string_view theirs = data.Next();
  if (IsKindOfOther(typed, theirs)) return Fit::kNone;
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

}  // namespace house_numbers
