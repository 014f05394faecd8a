// How the numbers of a text are read, one word after the other.
#include <algorithm>
#include <utility>

#include "engine/indexes/house_numbers/house_number_at.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/indexes/house_numbers/number_words.h"
#include "engine/indexes/house_numbers/text_words.h"
#include "engine/indexes/numbered_roads.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace house_numbers {
namespace {

constexpr std::string_view kOrdinalSigns[] = {"\xBA", "\xAA"};

// No house is called "1F2", the second flat on a first floor in Scotland.
bool HasLetterInside(std::string_view number) {
  const size_t letter = DigitsAt(number);
  return IsAnyLetter(CharAt(number, letter)) && IsDigit(CharAt(number, letter + 1));
}

}  // namespace

class Reader : TextWords {
 public:
  Reader(const Habits& habits, TypedNumbers& numbers)
      : TextWords(habits, numbers.text_), numbers_(numbers) {}

  void Read() {
    for (Word word = WordFrom(0); !word.text.empty();) {
      word = WordFrom(ReadFrom(word));
    }
  }

 private:
  static constexpr size_t kLongestHouse = 3;  // longer numbers behind a street are postcodes

  // A door may be called by two words: "til højre".
  Word WithSecondOfDoor(Word word) const {
    if (!habits_.has_sides || word.text.empty()) return word;
    const std::string_view second = Next(word).text;
    if (second.empty()) return word;
    const std::string_view both(word.text.begin(), second.end());
    if (Is(WordKind::kDoor, both)) {
      word.text = both;
      word.end = word.start + both.size();
    }
    return word;
  }

  bool EndsStreet(std::string_view word) const {
    return Is(WordKind::kType, word) || Is(WordKind::kNameEnding, word);
  }

  // "Hinterhaus Stock 2", but not "Ground Floor 2 High Street".
  bool HasOwnNumber(const Word& floor) const {
    return habits_.number_follows_street && HasNumberOfDoor(Next(floor).text);
  }

  // Whether a street with its number follows a number: the 2 of "Stock 2 Am Markt 4", but not the
  // 51 of "Hoge Kamer 51 3 hoog", "Hoge Kamer 51 kamer 3" or "Hoge Kamer 51 9998 ZA Proefdam".
  bool HasStreetBehind(const Word& number) const {
    Word before = Next(number), word = Next(before);
    if (!IsAnyLetter(CharAt(before.text, 0))) return false;
    for (; !word.text.empty(); before = std::exchange(word, Next(word))) {
      if (!IsDigit(word.text.front())) continue;
      return DigitsAt(word.text) <= kLongestHouse && !IsUnit(before.text) && !IsFloor(before.text);
    }
    return false;
  }

  static bool IsArticle(std::string_view word) {
    constexpr std::string_view kArticles[] = {"DE", "DEL", "DES", "DU",  "EL",
                                              "LA", "LAS", "LE",  "LES", "LOS"};
    return IsOneOf(word, kArticles);
  }

  // Whether a street's name goes on with the word: "Calle de la Puerta 51" and "Hoge Kamer 51", but
  // not "Calle Mayor Puerta 5", "Dijkweg Kamer 5" or "2. Etage Zimmer 5".
  bool GoesOnWithName(const Word& word, const Word& number) const {
    std::string_view before = WordBefore(word.start);
    if (!IsAnyLetter(CharAt(before, 0))) return false;
    const bool is_part_of_building = IsUnit(before) || IsFloor(before) ||
                                     Is(WordKind::kFloorName, before) ||
                                     Is(WordKind::kDoor, before);
    if (is_part_of_building) return false;
    const bool has_house = numbers_.House() != nullptr;
    if (habits_.number_follows_street && !habits_.type_leads) {
      return !has_house && !habits_.words.HasEnding(WordKind::kTypeEnding, before) &&
             !HasStreetBehind(number);
    }
    const std::string_view last = before;
    while (IsArticle(before)) {
      before = WordBefore(static_cast<size_t>(before.data() - text_.data()));
    }
    if (!Is(WordKind::kLeadingType, before)) return false;
    // But "Oak Ave" and "Grande Allée" have their type behind, and so has the 48 Ave of "3806 48
    // Ave".
    std::string_view name = WordBefore(static_cast<size_t>(before.data() - text_.data()));
    const bool is_number = IsDigit(CharAt(name, 0));
    if (is_number) name = WordBefore(static_cast<size_t>(name.data() - text_.data()));
    const bool may_follow_name = EndsStreet(before) || before.data() == last.data();
    return !may_follow_name || !(is_number ? IsDigit : IsAnyLetter)(CharAt(name, 0));
  }

  size_t Add(Counts counts, size_t start, size_t end, Number number) {
    number.counts = counts;
    number.whole = text_.substr(start, end - start);
    while (number.whole.ends_with('.')) number.whole.remove_suffix(1);
    std::array<Number, TypedNumbers::kMost>& slots = numbers_.slots_.numbers;
    if (numbers_.count_ < slots.size()) slots[numbers_.count_++] = number;
    return end;
  }

  // Each of these adds the numbers that begin with a word, and returns where the rest of the text
  // begins, or 0 where the word begins no number.

  size_t ReadFrom(const Word& word) {
    if (word.text.front() == '#') return ReadSign(word);
    if (IsDigit(word.text.front())) return ReadDigits(word);
    size_t end = Is(WordKind::kFloorName, word.text) ? ReadFloorName(word) : 0;
    if (end == 0) end = ReadNamed(word);
    if (end == 0) end = ReadLetterAndHouse(word);
    return end > 0 ? end : word.end;
  }

  // A word and the number that it names, which may be glued to it: "Apt 5", "U3", "FlatB" and, in
  // Singapore, "Blk35".
  size_t ReadNamed(const Word& word) {
    const size_t name_end = GluedNumberAt(word.text);
    const bool is_glued = name_end < word.text.size();
    std::string_view name = word.text.substr(0, name_end);
    while (name.ends_with('.')) name.remove_suffix(1);
    const bool may_be_postcode = is_glued && name_end <= 2 && !habits_.number_follows_street;
    if (may_be_postcode && EndsPostcode(Next(word).text)) return 0;
    const bool is_route = Is(WordKind::kRoute, name) && !is_glued;
    const bool names_house = Is(WordKind::kHouse, name) ||
                             (Is(WordKind::kNumber, name) && !IsOfPostcode(word, is_glued));
    const bool is_floor = Is(WordKind::kFloor, name);
    const bool is_unit = is_floor || Is(WordKind::kUnit, name) || Is(WordKind::kPlot, name);
    if (!is_route && !names_house && !is_unit) return 0;

    Word number = is_glued ? WordFrom(word.start + name_end) : Next(word);
    if (number.text.starts_with('#')) number.text.remove_prefix(1);
    const bool has_digits = IsDigit(CharAt(number.text, 0));
    if (!has_digits && (is_route || names_house)) return 0;
    if (is_route) return Add(Counts::kNothing, word.start, number.end, {.value = number.text});
    if (names_house) return ReadHouse(number, word.start);

    // A letter says so only in front of digits: "U3", but not the N of "12 N 5th Ave".
    const bool is_clear =
        name.size() > 1 || (has_digits && (is_glued || !Is(WordKind::kDirection, name)));
    // "Flat B" and "Unit B603"
    const std::string_view first = number.text.substr(0, UnitEnd(number.text));
    const bool is_number = has_digits || (IsAnyLetter(CharAt(first, 0)) &&
                                          1 + DigitsAt(first.substr(1)) == first.size());
    if (!is_clear || !is_number || GoesOnWithName(word, number)) return 0;
    const size_t end =
        ReadUnit(is_floor ? Counts::kFloor : Counts::kUnit, word.start, name, number);
    return is_floor && end == number.end ? ReadSide(number) : end;
  }

  // The 2AB behind the RM1 of "RM1 2AB".
  static bool EndsPostcode(std::string_view word) {
    return word.size() == 3 && DigitsAt(word) == 1 && IsAnyLetter(word[1]) &&
           IsAnyLetter(word[2]) && !StartsWithOrdinal(word);
  }

  // The NR of "9999 NR 17" says nothing of the digits behind it.
  bool IsOfPostcode(const Word& word, bool is_glued) const {
    return is_glued ? IsDigit(CharAt(Next(word).text, 0)) : EndsDutchPostcode(text_, word.start);
  }

  // "B/9", "C203/9" and, where a unit stands before its house, "B-9"; also "FB/9" for Flat B.
  size_t ReadLetterAndHouse(const Word& word) {
    const bool has_name = IsAnyLetter(CharAt(word.text, 1)) && CharAt(word.text, 2) == '/' &&
                          Is(WordKind::kUnit, word.text.substr(0, 1));
    const size_t start = has_name ? 1 : 0;
    const size_t end = start + 1 + DigitsAt(word.text.substr(start + 1));
    const char mark = CharAt(word.text, end);
    const bool joins_both = habits_.hyphen == Hyphen::kUnitAndHouse || habits_.unit_goes_first;
    const bool has_both = (mark == '/' || (mark == '-' && joins_both)) &&
                          IsAnyLetter(word.text.front()) && IsDigit(CharAt(word.text, end + 1));
    if (!has_both) return 0;
    Add(Counts::kUnit, word.start, word.start + end,
        {.word = word.text.substr(0, start), .value = word.text.substr(start, end - start)});
    return ReadHouse(WordFrom(word.start + end + 1));
  }

  // "Ground Floor", the GF of "GF Suite 2" and, where the number follows the street, "st. tv",
  // "stuen tv", "stuen" and, behind a house, "kl".
  size_t ReadFloorName(const Word& word) {
    const Word next = WithSecondOfDoor(Next(word));
    // "st" may also begin the name of a saint.
    const bool is_clear = !kernel::EqualFold(UsualName(habits_, word.text), word.text) ||
                          (numbers_.House() != nullptr && !Is(WordKind::kName, word.text));
    const bool is_all = next.text.empty() || (AdjoinsHouse(word) && !IsFloor(next.text));
    // "Bajo A", but "Calle Primero d" goes on with "de Mayo".
    const bool may_have_letter =
        numbers_.House() != nullptr || (word.start == 0 && WordFrom(next.end).text.empty());
    const bool has_letter = habits_.has_doors && IsLetter(next.text) && may_have_letter;
    const bool is_low = IsDoor(next.text) || has_letter || (is_clear && is_all);
    if (is_low && habits_.number_follows_street) {
      Add(Counts::kFloor, word.start, word.end, {.value = word.text});
      return has_letter ? Add(Counts::kDoor, next.start, next.end, {.value = next.text})
                        : ReadSide(word);
    }
    if (IsFloor(next.text) && !HasOwnNumber(next)) {
      return Add(Counts::kFloor, word.start, next.end, {.word = next.text, .value = word.text});
    }
    // "GF Suite 2", but not "Basement Flat"
    const bool has_unit_behind = IsUnit(next.text) && IsDigit(CharAt(Next(next).text, 0));
    return has_unit_behind
               ? Add(Counts::kFloor, word.start, word.end, {.word = word.text, .value = word.text})
               : 0;
  }

  // "th" and, where floors have sides, the 4 and 3b of those that have more doors.
  bool IsDoor(std::string_view word) const {
    return Is(WordKind::kDoor, word) || (habits_.has_sides && HasNumberOfDoor(word));
  }

  // The 4, 3b and 2ª of a door. No postcode is that short.
  static bool HasNumberOfDoor(std::string_view word) {
    constexpr size_t kMostDigits = 3;
    const size_t digits = DigitsAt(word);
    const std::string_view ending = word.substr(digits);
    return digits > 0 && digits <= kMostDigits &&
           (ending.empty() || IsLetter(ending) || IsOneOf(ending, kOrdinalSigns));
  }

  // The "th", "dcha", 4, "dør 4" or "puerta B" behind a floor.
  size_t ReadSide(const Word& floor) {
    const Word side = WithSecondOfDoor(WordFrom(floor.end)), number = Next(side);
    const bool has_door =
        (habits_.has_sides && IsDoor(number.text)) || (habits_.has_doors && IsLetter(number.text));
    if (has_door && IsUnit(side.text)) {
      return Add(Counts::kDoor, side.start, number.end, {.value = number.text});
    }
    return IsDoor(side.text) ? Add(Counts::kDoor, side.start, side.end, {.value = side.text})
                             : floor.end;
  }

  // The 12 of "#12 High Street", but not that of "#12, 30 High Street" or "30 High Street #12".
  bool IsLoneNumberOfStreet(const Word& number) const {
    return numbers_.All().empty() && !kernel::HasLetter(text_.substr(0, number.end)) &&
           DigitsAt(number.text) == number.text.size() && !Next(number).text.empty() &&
           !kernel::HasDigit(text_.substr(number.end));
  }

  size_t ReadSign(const Word& word) {
    Word number = word;
    number.text.remove_prefix(1);
    if (number.text.empty()) number = Next(word);
    if (number.text.empty()) return word.end;
    if (IsLoneNumberOfStreet(number)) return ReadHouse(number, word.start);
    return ReadUnit(Counts::kUnit, word.start, word.text.substr(0, 1), number);
  }

  // "Apt 4 B, 200 Main St", but neither "Apt 4 N Main St" nor the L of "Suite 2 L 3 20 Market St",
  // which counts a number of its own in front of the house's.
  bool IsLetterOfUnit(const Word& word) const {
    constexpr char kLast = 'M';
    const Word number = Next(word), house = Next(number);
    const bool has_own_number = IsDigit(CharAt(number.text, 0)) && !house.text.empty() &&
                                DigitsAt(house.text) == house.text.size();
    return IsLetter(word.text) && kernel::FoldUpper(word.text.front()) <= kLast &&
           !IsDirection(word.text) && !has_own_number;
  }

  // "Unit 2/14" goes on with the house, and so does the Canadian "#3-400".
  size_t UnitEnd(std::string_view number) const {
    return number.find_first_of(habits_.hyphen == Hyphen::kUnitAndHouse ? "/-" : "/");
  }
  size_t ReadUnit(Counts counts, size_t start, std::string_view word, const Word& number) {
    const size_t stroke = UnitEnd(number.text);
    const size_t at = static_cast<size_t>(number.text.data() - text_.data()) + stroke;
    const std::string_view behind =
        stroke != number.text.npos ? WordFrom(at + 1).text : std::string_view();
    const bool has_house = IsDigit(CharAt(behind, 0));
    if (!has_house && !IsUnit(behind) && !IsFloor(behind)) {
      const Word next = Next(number);
      const bool has_letter =
          IsDigit(CharAt(number.text, number.text.size() - 1)) && IsLetterOfUnit(next);
      if (!has_letter) return Add(counts, start, number.end, {.word = word, .value = number.text});
      return Add(counts, start, next.end,
                 {.word = word, .value = number.text, .addition = next.text});
    }
    Add(counts, start, at, {.word = word, .value = number.text.substr(0, stroke)});
    return has_house ? ReadHouse(WordFrom(at + 1)) : at + 1;
  }

  // "Hauptstr. 5/3" is number 5, and "Calle Mayor 2/1" number 2.
  bool HouseGoesFirst() const { return habits_.number_follows_street && numbers_.All().empty(); }

  // Whether the number is that of the floor behind it: "2nd Floor", but not "51 Storey Lane" and
  // "2 Floor 12 High St", nor "51 Storey Laen" with its misspelt type.
  bool CountsFloor(const Word& number, const Word& floor) const {
    if (!IsFloor(floor.text)) return false;
    const std::string_view behind = Next(floor).text;
    const std::string_view ending = number.text.substr(DigitsAt(number.text));
    const bool is_known = behind.empty() || Is(WordKind::kFloorName, behind) || IsUnit(behind);
    const bool may_be_type =
        !is_known && !habits_.number_follows_street && numbers_.House() == nullptr;
    return IsOrdinal(number, floor) || Is(WordKind::kOrdinalEnding, ending) || IsDoor(behind) ||
           !(IsDigit(CharAt(behind, 0)) || EndsStreet(behind) || may_be_type);
  }

  // "5 to 7"
  size_t ReadUpTo(const Word& word, const Word& next) {
    const Word last = Is(WordKind::kUpTo, next.text) ? Next(next) : Word();
    if (!IsDigit(CharAt(last.text, 0)) || !IsGreater(last.text, word.text)) return 0;
    return Add(Counts::kHouse, word.start, last.end, {.value = word.text, .last = last.text});
  }

  // Whether a street is called by the number: "102 St NW" and "3e Avenue", but not "102 St Johns
  // Rd".
  bool IsOfStreet(const Word& number) const {
    const Word type = Next(number), behind = Next(type);
    return IsOrdinal(number, type) ||
           (Is(WordKind::kType, type.text) && (behind.text.empty() || IsDirection(behind.text)));
  }

  // "2/14" and "5-7", also with blanks at the mark, unless both may be one number.
  size_t ReadTwo(const Word& word, const Word& next) {
    auto mark_in_word = [&](char mark) {
      const size_t at = word.text.find(mark);
      const size_t after = word.start + at + 1;  // "5/ 99999 Musterstadt" ends in no unit
      const size_t behind = HouseGoesFirst() ? after : kernel::SkipBlanks(text_, after);
      return at != word.text.npos && IsDigit(CharAt(text_, behind)) ? word.start + at : 0;
    };
    const size_t stroke = mark_in_word('/'), glued = stroke > 0 ? stroke : mark_in_word('-');
    const bool stands_apart =
        glued == 0 && (next.text.starts_with('/') || next.text.starts_with('-'));
    const size_t mark = stands_apart ? next.start : glued, end = std::min(mark, word.end);
    const Word second = mark > 0 ? WordFrom(mark + 1) : Word();
    if (!IsDigit(CharAt(second.text, 0))) return 0;

    const std::string_view first = text_.substr(word.start, end - word.start);
    // "Hauptstr. 5/2. Stock", "Dijkweg 12-2 hoog" and "12-2hoog"
    const bool has_floor =
        CountsFloor(second, Next(second)) || IsFloor(second.text.substr(DigitsAt(second.text)));
    if (!has_floor && habits_.hyphen == Hyphen::kAddition) return 0;
    const bool has_unit = text_[mark] == '/' && (HouseGoesFirst() || HasLetterInside(second.text));
    if (has_floor || has_unit) {
      ReadHouse({first, word.start, end});
      return has_floor ? second.start
                       : Add(Counts::kUnit, second.start, second.end, {.value = second.text});
    }
    if (text_[mark] == '-' && habits_.hyphen == Hyphen::kUnitAndHouse && IsOfStreet(second)) {
      ReadHouse({first, word.start, end});
      return second.start;
    }
    if (text_[mark] == '/' || habits_.hyphen == Hyphen::kUnitAndHouse) {
      Add(Counts::kUnit, word.start, end, {.value = first});
      return ReadHouse(second);
    }
    if (habits_.hyphen == Hyphen::kUnit) {
      const std::string_view both = text_.substr(word.start, second.end - word.start);
      return Add(Counts::kUnit, word.start, second.end, {.value = both});
    }
    // "Hauptstr. 5 - 05999 Musterstadt"
    const bool is_postcode = habits_.number_follows_street &&
                             DigitsAt(second.text) > std::max(kLongestHouse, first.size());
    const bool is_range = stands_apart && !is_postcode && habits_.hyphen == Hyphen::kRange &&
                          IsGreater(second.text, first);
    if (!is_range) return 0;
    return Add(Counts::kHouse, word.start, second.end, {.value = first, .last = second.text});
  }

  // Whether the number stands directly behind a street's: the 2 of "Havnegade 7, 2.", but not the 7
  // of "1099 Havnegade 7".
  bool AdjoinsHouse(const Word& word) const {
    if (numbers_.All().empty()) return false;
    const std::string_view before = numbers_.All().back().whole;
    return numbers_.All().back().counts == Counts::kHouse &&
           kernel::HasLetter({text_.begin(), before.begin()}) &&
           !kernel::HasAlnum({before.end(), text_.begin() + word.start});
  }

  // A floor with the side, number or letter that says which door it is.
  size_t ReadFloorWithDoor(const Word& word, const Word& next) {
    const size_t digits = DigitsAt(word.text);
    const std::string_view value = word.text.substr(0, digits), ending = word.text.substr(digits);
    // "Havnegade 7, 2." and "Havnegade 7, 2. 4", and "2. 4" by itself
    constexpr size_t kMostDigits = 2;
    const bool may_be_floor =
        habits_.has_sides && ending.empty() && digits <= kMostDigits && !IsFloor(next.text);
    const bool has_only_door =
        word.start == 0 && IsDoor(next.text) && WordFrom(next.end).text.empty();
    if (may_be_floor && (has_only_door || AdjoinsHouse(word))) {
      Add(Counts::kFloor, word.start, word.end, {.value = value});
      return ReadSide(word);
    }
    // "1. th", "1 th" and "1th"; but the 7 of "Havnegade 7 th" is the house.
    if (habits_.has_sides && ending.empty() && Is(WordKind::kDoor, next.text)) {
      const bool is_house = word.start > 0 && numbers_.House() == nullptr;
      Add(is_house ? Counts::kHouse : Counts::kFloor, word.start, word.end, {.value = value});
      return Add(Counts::kDoor, next.start, next.end, {.value = next.text});
    }
    if (habits_.has_sides && Is(WordKind::kDoor, ending)) {
      Add(Counts::kFloor, word.start, word.start + digits, {.value = value});
      return Add(Counts::kDoor, word.start + digits, word.end, {.value = ending});
    }
    // "2º A", "2º 4", "1º Izda" and "1 izda"
    const bool has_side = Is(WordKind::kDoor, next.text);
    const auto are_all = [&] { return word.start == 0 && WordFrom(next.end).text.empty(); };
    const bool is_spelt_out =
        has_side && (IsSame(ending, "O") || numbers_.House() != nullptr || are_all());
    if (IsOneOf(ending, kOrdinalSigns) || (is_spelt_out && ending.size() <= 1)) {
      const size_t end = Add(Counts::kFloor, word.start, word.end, {.value = value});
      const bool has_door = IsLetter(next.text) || has_side || HasNumberOfDoor(next.text);
      return has_door ? Add(Counts::kDoor, next.start, next.end, {.value = next.text}) : end;
    }
    return 0;
  }

  size_t ReadDigits(const Word& word) {
    if (indexes::EndsInNumberedRoad(habits_, text_.substr(0, word.start))) {
      return Add(Counts::kNothing, word.start, word.end, {.value = word.text});
    }
    const size_t digits = DigitsAt(word.text);
    const std::string_view value = word.text.substr(0, digits), ending = word.text.substr(digits);
    const Word next = WithSecondOfDoor(Next(word));

    if (const size_t end = ReadUpTo(word, next); end > 0) return end;
    if (const size_t end = ReadTwo(word, next); end > 0) return end;
    if (const size_t end = ReadFloorWithDoor(word, next); end > 0) return end;
    // "3-hoog" and "2sal"
    if (IsFloor(ending.substr(ending.starts_with('-')))) {
      return Add(Counts::kFloor, word.start, word.end, {.word = ending, .value = value});
    }
    if (CountsFloor(word, next)) {
      Add(Counts::kFloor, word.start, next.end, {.word = next.text, .value = value});
      return ReadSide(next);
    }
    return IsOrdinal(word, next) ? Add(Counts::kNothing, word.start, word.end, {.value = value})
                                 : ReadHouse(word);
  }

  // "5th", the "5e" of a Canadian "5e Avenue", and that of a French "rue du 5e Bataillon". But a
  // "26e" with which the text ends is number 26E, and so is that behind a Dutch street.
  bool IsOrdinal(const Word& word, const Word& next) const {
    const bool may_follow = word.start == 0 || !habits_.number_follows_street;
    const bool may_be_one = habits_.has_french_streets ? Is(WordKind::kLeadingType, next.text)
                                                       : may_follow && !next.text.empty();
    return StartsWithOrdinal(word.text) ||
           (may_be_one && Is(WordKind::kOrdinalEnding, word.text.substr(DigitsAt(word.text))));
  }

  size_t ReadHouse(const Word& word) { return ReadHouse(word, word.start); }
  size_t ReadHouse(const Word& word, size_t start) {
    const HouseNumber house = HouseNumberAt(*this, word);
    return Add(house.number.counts, start, house.end, house.number);
  }

  TypedNumbers& numbers_;
};

TypedNumbers::TypedNumbers(const Habits& habits, std::string_view text)
    : habits_(&habits), text_(text) {
  Reader(habits, *this).Read();
}

}  // namespace house_numbers
