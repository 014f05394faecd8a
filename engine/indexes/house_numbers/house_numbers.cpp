// What single words say of a number, and what is asked of the numbers of a text.
#include "engine/indexes/house_numbers/house_numbers.h"

#include <algorithm>
#include <functional>

#include "engine/indexes/house_numbers/number_words.h"
#include "engine/indexes/numbered_roads.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace house_numbers {

std::string_view UsualName(const Habits& habits, std::string_view floor_or_door) {
  const settings::WordRow* row = habits.words.Find(WordKind::kFloorName, floor_or_door);
  if (row == nullptr) row = habits.words.Find(WordKind::kDoor, floor_or_door);
  return row != nullptr ? std::string_view(row->forms.front()) : floor_or_door;
}

// A letter says so only in front of digits: "U3".
bool NamesUnit(const Habits& habits, std::string_view word) {
  return word.size() > 1 &&
         (habits.words.Has(WordKind::kUnit, word) || habits.words.Has(WordKind::kPlot, word));
}
bool NamesFloor(const Habits& habits, std::string_view word) {
  return word.size() > 1 && habits.words.Has(WordKind::kFloor, word);
}
bool MayNameNumber(const Habits& habits, std::string_view begun) {
  constexpr WordKind kKinds[] = {WordKind::kUnit,      WordKind::kPlot,  WordKind::kFloor,
                                 WordKind::kFloorName, WordKind::kHouse, WordKind::kNumber};
  return begun.empty() || std::ranges::any_of(kKinds, [&](WordKind kind) {
           return habits.words.BegunBy(kind, begun) != nullptr;
         });
}
bool NamesNumber(const Habits& habits, std::string_view word) {
  return habits.words.Has(WordKind::kNumber, word) || habits.words.Has(WordKind::kHouse, word);
}
bool NamesRoute(const Habits& habits, std::string_view text) {
  const size_t letters = kernel::SkipWhile(text, 0, IsAnyLetter);
  const size_t number = kernel::SkipBlanks(text, letters);
  return number < text.size() && number + DigitsAt(text.substr(number)) == text.size() &&
         habits.words.Has(WordKind::kRoute, text.substr(0, letters));
}

bool EndsDutchPostcode(std::string_view text, size_t letters) {
  constexpr size_t kDigits = 4;
  const std::string_view before = kernel::Trim(text.substr(0, letters));
  const size_t digits = kernel::SkipBackWhile(before, before.size(), IsDigit);
  const std::string_view number = before.substr(digits);
  // Streets are called by the years of the last centuries.
  const bool may_be_year =
      number.starts_with("18") || number.starts_with("19") || number.starts_with("20");
  return number.size() == kDigits && !(may_be_year && kernel::HasLetter(before.substr(0, digits)));
}

bool StartsWithOrdinal(std::string_view text) {
  constexpr size_t kLength = 2;
  const size_t digits = DigitsAt(text), end = digits + kLength;
  if (digits == 0 || end > text.size() || IsAnyLetter(CharAt(text, end))) return false;
  constexpr std::string_view kEndings[] = {"TH", "ST", "ND", "RD"};
  const bool is_teen = digits > 1 && text[digits - 2] == '1';
  const auto last = static_cast<size_t>(text[digits - 1] - '0');
  return IsSame(text.substr(digits, kLength),
                kEndings[is_teen || last >= std::size(kEndings) ? 0 : last]);
}
bool MayGoOn(std::string_view behind) {
  const size_t mark = behind.starts_with(' ') || behind.starts_with('-') ? 1 : 0;
  const bool stands_apart = mark > 0 && behind[0] == ' ';
  return IsAnyLetter(CharAt(behind, mark)) &&
         !(stands_apart && kernel::IsAlnum(CharAt(behind, mark + 1)));
}
bool IsAddition(const Habits& habits, std::string_view text) {
  return IsLetter(text) || habits.words.Has(WordKind::kAddition, text);
}

std::string_view AdditionInFull(const Habits& habits, std::string_view addition) {
  const settings::WordRow* row = habits.words.Find(WordKind::kAddition, addition);
  const bool is_short = row != nullptr && !kernel::EqualNoCase(row->forms.front(), addition);
  return is_short ? std::string_view(row->forms.front()) : std::string_view();
}

std::string_view Runs::Next() {
  for (; text_ < texts_.size(); ++text_) {
    std::string_view& text = texts_[text_];
    text.remove_prefix(kernel::SkipWhile(text, 0, std::not_fn(kernel::IsAlnum)));
    if (text.empty()) continue;
    const bool is_number = IsDigit(text.front());
    size_t end = is_number ? DigitsAt(text) : kernel::SkipWhile(text, 0, IsAnyLetter);
    const bool is_short_form = end == 1 && !is_number && CharAt(text, 1) == '.' &&
                               IsAnyLetter(CharAt(text, 2)) && !kernel::IsAlnum(CharAt(text, 3));
    if (is_short_form) end = 3;  // "t.v"
    const std::string_view run = text.substr(0, end);
    text.remove_prefix(end);
    return is_number ? WithoutZeros(run) : run;
  }
  return {};
}

bool TypedNumbers::AreAll() const {
  auto length = [](std::string_view text) { return std::ranges::count_if(text, kernel::IsAlnum); };
  auto covered = length("");
  for (const Number& number : All()) {
    const bool is_route = number.counts == Counts::kNothing && IsAnyLetter(number.whole.front());
    if (!is_route) covered += length(number.whole);
  }
  return covered > 0 && covered == length(text_);
}

bool TypedNumbers::AreWithinHouse() const {
  return std::ranges::all_of(All(), &Number::IsWithinHouse) && AreAll();
}

const Number* TypedNumbers::Find(Counts counts) const {
  const auto found = std::ranges::find(All(), counts, &Number::counts);
  return found != All().end() ? &*found : nullptr;
}

bool TypedNumbers::MayBeHouse(const Number& number, bool has_house_elsewhere) const {
  if (number.counts == Counts::kHouse) return true;
  const bool is_of_road =
      number.counts == Counts::kNothing && indexes::EndsInNumberedRoad(*habits_, Before(number));
  // "12High Street" lacks a blank, but "5th" is no house.
  if (number.counts == Counts::kNothing && !is_of_road) return !number.addition.empty();
  const bool is_plain =
      IsDigit(CharAt(number.value, 0)) && DigitsAt(number.value) + 1 >= number.value.size();
  if (!is_plain) return false;

  // Some write "25/2" for flat 2 of house 25.
  const std::string_view rest = Behind(number);
  if (number.word.empty() && !is_of_road) return rest.starts_with('/');
  // Neither "First Floor 25 High Street" nor "Flat 25 High Street" has another number.
  // And "Kamer 25" may be a house in the street Kamer.
  const bool follows_word = is_of_road || number.word.data() < number.value.data();
  return follows_word && !has_house_elsewhere && House() == nullptr &&
         (habits_->number_follows_street || std::ranges::any_of(rest, IsAnyLetter));
}

const Number* TypedNumbers::At(size_t place) const {
  const char* at = text_.begin() + place;
  const auto found = std::ranges::find_if(All(), [&](const Number& number) {
    return at >= number.whole.begin() && at < number.whole.end();
  });
  return found != All().end() ? &*found : nullptr;
}

bool TypedNumbers::GoesOnBehind(size_t place) const {
  const Number* number = At(place);
  if (number == nullptr) return false;
  const std::string_view last = number->addition.empty() ? number->value : number->addition;
  return last.data() + last.size() > text_.data() + place + 1;
}

}  // namespace house_numbers
