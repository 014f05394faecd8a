#include "engine/indexes/house_numbers/premise_numbers.h"

#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/scans/search_text.h"
#include "engine/indexes/house_numbers/number_words.h"
#include "kernel/lasting.h"

namespace house_numbers {
namespace {

using datafiles::FirstName;

// Whether a typed run of digits or letters is that of the data: BIS for the B of "12B", and II or
// Second for the 2 of "12-2" and "2nd Floor".
bool IsSameRun(const Question& asked, std::string_view typed, std::string_view data) {
  if (kernel::EqualFold(typed, data)) return true;
  const bool is_number = IsDigit(CharAt(typed, 0));
  if (data.empty() || (is_number && IsDigit(data.front()))) return false;
  const std::string_view known = is_number ? data : typed, other = is_number ? typed : data;
  const Habits& habits = *asked.line.habits;
  const bool is_floor = asked.typed.counts == Counts::kFloor || asked.typed.counts == Counts::kDoor;
  return kernel::EqualFold(is_floor ? UsualName(habits, known) : AdditionInFull(habits, known),
                           other);
}

// Run by run, so that the 17 and A of "17-a" may stand together or apart.
Verdict CompareRuns(const Question& asked, Runs data) {
  Runs own = Runs::Of(asked.typed);
  std::string_view mine = own.Next(), theirs = data.Next();
  if (mine.empty()) return Verdict::kSilent;
  while (!mine.empty()) {
    const std::string_view next = own.Next();
    if (!IsSameRun(asked, mine, theirs)) {
      // "125-1" is no range, but begins 125-131. And of "05" the zero is lost here.
      const bool is_half_range = mine.data() == asked.typed.addition.data() && IsDigit(mine[0]) &&
                                 asked.line.habits->hyphen == Hyphen::kRange;
      const bool is_begun = (asked.IsOpen() || is_half_range) && next.empty() && !theirs.empty() &&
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

// `house` is the text with the first of the runs.
Verdict CompareHouse(const Question& asked, std::string_view house, Runs data) {
  const Verdict verdict = CompareRuns(asked, data);
  // The 7 of "5-7" in the data is that house's number too, as the 6 is of "4-8", but not that of a
  // Dutch 2-6 or an American 41-45.
  const Habits& habits = *asked.line.habits;
  const bool is_one_number = habits.hyphen == Hyphen::kAddition || habits.has_long_numbers;
  if (verdict >= Verdict::kPart || is_one_number) return verdict;
  while (!data.Next().empty()) {
    if (CompareRuns(asked, data) >= Verdict::kMore) return Verdict::kMore;
  }
  const bool is_bare = asked.typed.addition.empty() && asked.typed.last.empty();
  const bool is_around = is_bare && datafiles::LiesWithinHouse(asked.typed.value, house);
  return is_around ? Verdict::kAround : verdict;
}

// "Suite 2" is neither on Level 2 nor the 2nd Floor nor Lot 2, but "fl" may begin "Flat". And Rose
// House has no number of any kind.
bool IsOtherKind(const Question& asked, std::string_view name, bool has_number) {
  const Number& typed = asked.typed;
  if (typed.word.empty() || typed.word == "#") return false;
  const settings::Vocabulary& words = asked.line.habits->words;
  const bool names_plot = words.Has(WordKind::kPlot, typed.word);
  bool has_unit = false, has_floor = false;
  Runs runs{name};
  for (std::string_view word = runs.Next(); !word.empty(); word = runs.Next()) {
    if (kernel::StartsWithNoCase(word, typed.word)) return false;
    const bool is_unit = NamesUnit(*asked.line.habits, word);
    if (is_unit && words.Has(WordKind::kPlot, word) != names_plot) return true;
    has_unit |= is_unit;
    has_floor |= NamesFloor(*asked.line.habits, word);
    has_number |= word.size() == 1 || IsDigit(word[0]);
  }
  if (!has_unit && !has_floor && !has_number) return true;
  // The 1 of a Danish "1. th" is a floor.
  has_floor |= !has_unit && asked.line.habits->has_sides;
  return typed.counts == Counts::kFloor ? has_unit && !has_floor : has_floor && !has_unit;
}

// The next number of the line, or null.
const Number* NumberBehind(const TypedLine& line, const Number& number) {
  const Number* next = &number + 1;
  const bool is_of_line =
      &number >= line.numbers.data() && next < line.numbers.data() + line.numbers.size();
  return is_of_line ? next : nullptr;
}

// Whether the data call the unit as it was typed, "Apartment" for "apt". "2/25" says no word, and
// needs none where a unit always stands before its house. "#2" is Suite 2 as well as Apt 2.
bool IsCalledSo(const Question& asked, std::string_view name) {
  const Number& typed = asked.typed;
  if (typed.word == "#") return true;
  const std::string_view word = Runs{name}.Next();
  if (!typed.word.empty() || word.empty()) {
    const auto row_of = [&](std::string_view unit) {
      return asked.line.habits->words.Find(WordKind::kUnit, unit);
    };
    return kernel::EqualFold(word, typed.word) ||
           (row_of(word) != nullptr && row_of(word) == row_of(typed.word));
  }
  const Number* next = NumberBehind(asked.line, typed);
  const bool joins_house = next != nullptr && next->counts == Counts::kHouse &&
                           typed.whole.end() + 1 == next->whole.begin() &&
                           *typed.whole.end() != ' ';
  return (joins_house && asked.line.habits->unit_goes_first) ||
         IsSameRun(asked, Runs::Of(typed).Next(), word);
}

// The number of a unit begins its name or stands behind a word of that, as the data may have words
// that nobody else knows: "Shed 10". A door also stands behind its floor, "2º A".
Verdict CompareUnit(const Question& asked, std::string_view name) {
  if (IsOtherKind(asked, name, false)) return Verdict::kSilent;
  // "Puerta A" is one too.
  const bool may_be_door = asked.typed.counts == Counts::kDoor ||
                           (asked.typed.counts == Counts::kUnit && asked.line.habits->has_doors);
  Verdict best = Verdict::kSilent;
  bool may_begin = true;
  for (Runs rest{name}; best < Verdict::kWhole;) {
    const Verdict verdict = may_begin ? CompareRuns(asked, rest) : Verdict::kSilent;
    const std::string_view run = rest.Next();
    // The f of "flat f" begins no "Flat 2".
    const bool is_of_word = verdict > best && !asked.typed.word.empty() &&
                            IsAnyLetter(CharAt(run, 0)) && NamesUnit(*asked.line.habits, run);
    if (!is_of_word) best = std::max(best, verdict);
    if (run.empty()) break;
    may_begin = may_be_door || (run.size() > 1 && IsAnyLetter(run[0]));
  }
  const Number* door = asked.typed.counts == Counts::kFloor && best == Verdict::kMore
                           ? NumberBehind(asked.line, asked.typed)
                           : nullptr;
  if (door == nullptr || door->counts != Counts::kDoor) return best;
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
  const uint32_t meant = datafiles::MemberMeant(asked.address, level);
  const bool is_known = meant != datafiles::kNoMember;
  *member = is_known ? meant : datafiles::MemberOfText(range, run, asked.typed.value);
  Verdict verdict = Verdict::kAnother;
  if (*member != datafiles::kNoMember) {
    const datafiles::MemberText number(run, *member);
    verdict = CompareRuns(asked, {number.View(), datafiles::MemberEnding(range, run, *member)});
  }
  // But "4b" begins no 40.
  const bool is_begun = verdict < Verdict::kMore && !is_known &&
                        asked.EndsText(asked.typed.value) &&
                        BeginsMember(range, run, asked.typed.value);
  if (is_begun) *member = datafiles::kNoMember;
  return is_begun ? Verdict::kMore : verdict;
}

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

// Whether that level can have the number. Where floors have sides the data keep the doors below the
// floors, and the 2 of "2. 4" is no door on the first floor.
bool MayBeAtLevel(const Question& asked, uint16_t level) {
  constexpr uint16_t kFloors = 1;
  const bool is_number = IsDigit(CharAt(asked.typed.value, 0));
  if (!asked.line.habits->has_sides || !is_number) return true;
  return asked.typed.counts == Counts::kFloor  ? level == kFloors
         : asked.typed.counts == Counts::kDoor ? level > kFloors
                                               : true;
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
      const std::string_view words =
          run.ptTag.empty() ? std::string_view() : std::string_view(run.ptTag.front().sTagData);
      if (IsOtherKind(asked, words, true)) continue;
      uint32_t member = datafiles::kNoMember;
      const Verdict verdict = CompareMember(asked, level, run, &member);
      if (verdict <= best.verdict) continue;
      best = {verdict, ItemOf(element, level, member), IsCalledSo(asked, words)};
    }
  }
  return best;
}

}  // namespace

Verdict Compare(const Habits& habits, const Number& typed, std::string_view house) {
  const auto& no_address = kernel::OfProcess<const LL2Data>();
  return CompareHouse({{habits, {&typed, 1}, &typed}, typed, no_address}, FirstName(house),
                      Runs{FirstName(house)});
}

Answer OwnNumber(const Question& asked) {
  const LL2Level* own = asked.address.FindLevel(datafiles::kPremise, 0);
  const LL2Tag* number = own != nullptr ? own->FindTag(0) : nullptr;
  if (number == nullptr || number->sTagData.empty()) {
    return AnswerOfRuns(asked, [](const DDFElementCode& element) { return element.level == 0; });
  }
  const LL2Tag* tag = own->FindTag(1);
  const std::string_view beside = tag != nullptr ? FirstName(tag->sTagData) : std::string_view();
  const std::string_view house = FirstName(number->sTagData);
  const Runs runs{house, IsAddition(*asked.line.habits, beside) ? beside : std::string_view()};
  return {CompareHouse(asked, house, runs), ItemOf(kOwnNumber, *own), true};
}

Answer Unit(const Question& asked) {
  Answer best = AnswerOfRuns(asked, [&](const DDFElementCode& element) {
    return element != kOwnNumber && MayBeAtLevel(asked, element.level);
  });
  const LL2Object* premise = asked.address.FindObject(datafiles::kPremise);
  if (premise == nullptr) return best;
  for (const LL2Level& level : premise->levels) {
    if (!MayBeAtLevel(asked, level.number)) continue;
    for (const LL2Tag& tag : level.tags) {
      const DDFElementCode element = {datafiles::kPremise, level.number, tag.number};
      const std::string_view name = FirstName(tag.sTagData);
      // The B of number 42B is no flat where people also write BIS so.
      const bool is_of_house = element == kOwnNumber ||
                               (level.number == 0 && asked.line.habits->has_bis &&
                                !asked.typed.word.empty() && IsAddition(*asked.line.habits, name));
      if (is_of_house) continue;
      const Verdict verdict = CompareUnit(asked, name);
      if (verdict <= best.verdict) continue;
      best = {verdict, ItemOf(element, level), IsCalledSo(asked, name)};
    }
  }
  return best;
}

}  // namespace house_numbers
