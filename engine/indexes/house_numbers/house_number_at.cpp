#include "engine/indexes/house_numbers/house_number_at.h"

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace house_numbers {
namespace {

bool IsFraction(std::string_view word) {
  return word.size() == 3 && word[1] == '/' && IsDigit(word[0]) && word[0] < word[2] &&
         IsDigit(word[2]);
}

class HouseReader : TextWords {
 public:
  explicit HouseReader(const TextWords& words) : TextWords(words) {}

  HouseNumber Read(const Word& word) const {
    const size_t digits = DigitsAt(word.text);
    Number house{.counts = Counts::kHouse, .value = word.text.substr(0, digits)};
    std::string_view ending = word.text.substr(digits);
    if (IsRangeOfLetters(ending)) {
      house.value = word.text.substr(0, digits + 1);
      house.last = ending.substr(2);
      return {house, word.end};
    }
    const size_t second = ending.find_first_of(MarksOfAddition()) + 1;
    if (second > 0 && IsDigit(CharAt(ending, second))) {
      AddSecond(ending, second, house);
      return {house, word.end};
    }
    if (ending.starts_with('-') || ending.starts_with('/')) ending.remove_prefix(1);
    // The b of "3b*" is one even if more may follow.
    if (ending.size() > 1 && ending.ends_with('*')) ending.remove_suffix(1);
    house.addition = ending;
    const bool may_be_house = ending.size() <= 1 || Is(WordKind::kAddition, ending) ||
                              IsLongAddition(ending) || habits_.hyphen == Hyphen::kAddition;
    if (!may_be_house) house.counts = Counts::kNothing;
    if (!ending.empty()) return {house, word.end};

    Word next = Next(word);
    const bool is_mark = next.text.size() == 1 && habits_.hyphen == Hyphen::kAddition &&
                         MarksOfAddition().find(next.text) != std::string_view::npos;
    if (is_mark) next = Next(next);
    if (!IsAdditionTo(house.value, next)) return {house, word.end};
    house.addition = next.text;
    return {house, next.end};
  }

 private:
  // "16 A High Street", "16 A N Main St", "16 A St Johns Road" and "28 N rue Haute", but not "5 C
  // Street", "31 E K Avenue", "12 O Connell Street" or "253 B and B Lane".
  bool IsLetterOfHouse(const Word& word) const {
    constexpr char kLast = 'M';
    if (!IsLetter(word.text)) return false;
    const Word behind = Next(word);
    if (behind.text.empty()) return true;
    if (habits_.type_leads && Is(WordKind::kLeadingType, behind.text)) return true;
    const auto is_type = [&](const Word& type) { return Is(WordKind::kType, type.text); };
    const Word name = Next(behind);
    const bool has_type_behind = !name.text.empty() && (is_type(name) || is_type(Next(name)));
    const bool has_direction = IsDirection(behind.text) && !name.text.empty() && !is_type(name);
    const bool has_initials = ((IsLetter(behind.text) && !has_direction) ||
                               (IsLetter(name.text) && !IsDirection(name.text))) &&
                              !habits_.type_leads;
    // Americans have so many letters for names that one word is rather a misspelt type.
    const bool names_street = has_initials || (is_type(behind) && !has_type_behind) ||
                              (habits_.has_directions && name.text.empty());
    return !names_street &&
           (kernel::FoldUpper(word.text.front()) <= kLast || Is(WordKind::kAddition, word.text));
  }

  // The "ab" of a German "2 ab", but not the town of "2 Au"; and the "b2" of a Dutch "22 b2".
  bool IsLongAddition(std::string_view word) const {
    constexpr char kLast = 'D';
    if (word.size() != 2 || !IsAnyLetter(word[0])) return false;
    if (habits_.hyphen == Hyphen::kAddition) return IsDigit(word[1]);
    return habits_.number_follows_street &&
           kernel::FoldUpper(word[0]) < kernel::FoldUpper(word[1]) &&
           kernel::FoldUpper(word[1]) <= kLast;
  }

  // Whether the word belongs to the number in front of it: the b of "8 b" and the 4 of a Dutch
  // "8 4" and "8 4b", but neither the 12 of "Plein 1945 12" nor the "2e" of a town.
  bool IsAdditionTo(std::string_view house, const Word& word) const {
    constexpr size_t kLongest = 3;
    const std::string_view ending = word.text.substr(DigitsAt(word.text));
    const bool has_letter = IsLetter(ending) && !Is(WordKind::kOrdinalEnding, ending);
    if (IsDigit(CharAt(word.text, 0)) && (ending.empty() || has_letter)) {
      return habits_.hyphen == Hyphen::kAddition && !IsFloor(Next(word).text) &&
             house.size() <= kLongest && word.text.size() <= kLongest;
    }
    const bool has_floor = IsDigit(CharAt(word.text, 0)) && IsFloor(Next(word).text);
    return !has_floor && !IsDirection(word.text) &&
           (IsLetterOfHouse(word) || Is(WordKind::kAddition, word.text) || IsFraction(word.text) ||
            IsLongAddition(word.text));
  }

  // What may part it from the number: the Dutch have "2-6", "2/6" and "2 - B".
  std::string_view MarksOfAddition() const {
    return habits_.hyphen == Hyphen::kAddition ? "-/" : "-";
  }

  // The 7 of "5-7", the 6 of a Dutch "2-6", which is an addition, and all the ending of
  // "122A-122C".
  void AddSecond(std::string_view ending, size_t second, Number& house) const {
    const std::string_view number = ending.substr(second);
    if (IsGreater(number, house.value)) house.last = number;
    const bool has_letter = second > 1;
    const bool is_addition = house.last.empty() || habits_.hyphen == Hyphen::kAddition;
    if (has_letter || is_addition) house.addition = has_letter ? ending : number;
  }

  // Whether that is the ending of "12a-c" or "12a-12c": several houses, from 12a on.
  bool IsRangeOfLetters(std::string_view ending) const {
    const char first = CharAt(ending, 0), last = CharAt(ending, 2);
    const bool has_later = ending.size() == 3 && IsAnyLetter(last) &&
                           kernel::FoldUpper(first) < kernel::FoldUpper(last);
    return habits_.hyphen == Hyphen::kRange && IsAnyLetter(first) &&
           ((CharAt(ending, 1) == '-' && IsDigit(last)) ||
            (kernel::IsAmong(CharAt(ending, 1), "-/") && has_later));
  }
};

}  // namespace

HouseNumber HouseNumberAt(const TextWords& words, const TextWords::Word& word) {
  return HouseReader(words).Read(word);
}

}  // namespace house_numbers
