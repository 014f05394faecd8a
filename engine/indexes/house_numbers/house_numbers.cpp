#include "engine/indexes/house_numbers/house_numbers.h"

#include <algorithm>
#include <utility>

#include "engine/datafiles/records/range.h"
#include "engine/indexes/house_numbers/ordinals.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace house_numbers {
namespace {

using kernel::CharAt;
using kernel::IsAnyLetter;
using kernel::IsDigit;
using Hyphen = Habits::Hyphen;

constexpr Habits kHabits[] = {
    {.data_set = "AUS", .unit_goes_first = true, .has_short_units = true},
    {.data_set = "AUG", .unit_goes_first = true, .has_short_units = true},
    {.data_set = "AUE", .unit_goes_first = true, .has_short_units = true},
    {.data_set = "NZL", .unit_goes_first = true, .has_short_units = true},
    {.data_set = "NZG", .unit_goes_first = true, .has_short_units = true},
    {.data_set = "CAN",
     .hyphen = Hyphen::kUnitAndHouse,
     .has_directions = true,
     .has_french_streets = true,
     .unit_goes_first = true},
    {.data_set = "USA", .has_directions = true},
    {.data_set = "FRX",
     .has_bis = true,
     .has_french_ordinals = true,
     .type_leads = true,
     .country = "F"},
    {.data_set = "LUX",
     .has_bis = true,
     .has_french_ordinals = true,
     .type_leads = true,
     .country = "L"},
    {.data_set = "ESP",
     .has_doors = true,
     .type_leads = true,
     .number_follows_street = true,
     .country = "E"},
    {.data_set = "NLD",
     .hyphen = Hyphen::kAddition,
     .number_follows_street = true,
     .country = "NL"},
    {.data_set = "DEU", .number_follows_street = true, .country = "D"},
    {.data_set = "SGP", .hyphen = Hyphen::kUnit},
    {.data_set = "SGF", .hyphen = Hyphen::kUnit},
    {.data_set = "DNK", .has_sides = true, .number_follows_street = true, .country = "DK"}};

constexpr std::string_view kUnits[] = {
    "FLAT",    "FLT",       "UNIT",     "APT",         "APARTMENT", "APPARTEMENT", "APPT",
    "APP",     "STE",       "SUITE",    "BUREAU",      "ROOM",      "RM",          "SHOP",
    "OFFICE",  "VILLA",     "STUDIO",   "DESK",        "PUERTA",    "PTA",         "WHG",
    "WOHNUNG", "LEJLIGHED", "LEJL",     "MAISONETTE",  "ZIMMER",    "KAMER",       "CHAMBRE",
    "LOT",     "SPACE",     "TRLR",     "BLDG",        "FFLAT",     "LOGEMENT",    "PORTE",
    "UNITE",   "UNIT\xC9",  "BATIMENT", "B\xC2TIMENT", "BAT",       "B\xC2T",      "ESCALIER",
    "ENTREE",  "ENTR\311E"};
constexpr std::string_view kShortUnits[] = {"F", "S"};  // "F3" is Flat 3, "S2" Suite 2
constexpr std::string_view kFloors[] = {
    "FLOOR", "FLR", "FL",   "LEVEL",  "LVL",        "STOREY", "ETAGE",     "SAL",
    "STOCK", "OG",  "PISO", "PLANTA", "VERDIEPING", "HOOG",   "STOCKWERK", "OBERGESCHOSS"};
// "Ground Floor 14 High Street" is in number 14.
constexpr std::string_view kNamesOfFloors[] = {"GROUND", "TOP", "UPPER", "LOWER", "MIDDLE"};
constexpr std::string_view kBlocks[] = {"BLK", "BLOCK"};  // a house in Singapore
// "No 12" is 12.
constexpr std::string_view kNumbers[] = {"NO",     "NR",     "N\xBA",     "N\xB0",     "NUM",
                                         "NUMBER", "NUMERO", "N\xDAMERO", "NUM\xC9RO", "NUMMER"};
constexpr std::string_view kAdditions[] = {"BIS", "TER", "QUATER", "QUINQUIES"};
// The floors of a Dutch house: "12 III" is 12-3.
constexpr std::string_view kRomanFloors[] = {"I", "II", "III", "IV"};
constexpr std::string_view kFloorDigits = "1234";
// Of streets that have a letter for a name: "5 C Street".
constexpr std::string_view kTypesOfLetters[] = {"ST", "STREET", "AVE", "AVENUE", "RD", "ROAD",
                                                "PL", "PLACE",  "LN",  "LANE",   "CT", "COURT"};
constexpr std::string_view kRoutes[] = {"RR", "HC", "PSC"};
constexpr std::string_view kFrenchOrdinals[] = {"E", "ER", "RE", "EME", "IEME"};
constexpr std::string_view kFrenchNumberedStreets[] = {"AVENUE", "AVE",       "AV",   "RUE",
                                                       "RANG",   "BOULEVARD", "BOUL", "LIGNE"};
constexpr std::string_view kSides[] = {"TH", "TV", "MF"};
constexpr std::string_view kSpanishSides[] = {"IZDA", "IZQ", "IZQUIERDA", "DCHA",
                                              "DCH",  "DER", "DERECHA",   "CENTRO"};
constexpr std::string_view kOrdinalSigns[] = {"\xBA", "\xAA"};
constexpr std::string_view kLowFloors[] = {"ST", "KL"};  // in Denmark: ground floor and cellar
constexpr std::string_view kCellar = "KL";
// What the data call a floor or door, and how else people write it.
constexpr std::pair<std::string_view, std::string_view> kOtherNames[] = {
    {"ST", "STUEN"}, {"KL", "K\xC6LDER"}, {"KL", "KAELDER"},     {"DCHA", "DERECHA"},
    {"DCHA", "DCH"}, {"DCHA", "DER"},     {"IZDA", "IZQUIERDA"}, {"IZDA", "IZQ"}};
constexpr std::string_view kDirections[] = {"N", "S", "E", "W", "O"};
// What words name directions, and by which letters.
constexpr std::pair<std::string_view, std::string_view> kNamesOfDirections[] = {
    {"N", "N"},          {"NORTH", "N"}, {"NTH", "N"},        {"NORD", "N"},
    {"S", "S"},          {"SOUTH", "S"}, {"STH", "S"},        {"SUD", "S"},
    {"E", "E"},          {"EAST", "E"},  {"EST", "E"},        {"W", "W"},
    {"WEST", "W"},       {"O", "W"},     {"OUEST", "W"},      {"NE", "NE"},
    {"NORTHEAST", "NE"}, {"NW", "NW"},   {"NORTHWEST", "NW"}, {"SE", "SE"},
    {"SOUTHEAST", "SE"}, {"SW", "SW"},   {"SOUTHWEST", "SW"}};

bool IsSame(std::string_view word, std::string_view upper) {
  return std::ranges::equal(word, upper, {}, kernel::FoldUpper);
}
bool IsOneOf(std::string_view word, std::span<const std::string_view> list) {
  return std::ranges::any_of(list, [&](std::string_view each) { return IsSame(word, each); });
}

// A list of which every typed word is asked, though few are in it: mostly the first letter and the
// length tell already.
class LongList {
 public:
  constexpr explicit LongList(std::span<const std::string_view> words) : words_(words) {
    for (const std::string_view word : words) lengths_[Place(word.front())] |= 1u << word.size();
  }
  bool Has(std::string_view word) const {
    const bool may_be_in =
        !word.empty() && word.size() < kMostLetters &&
        (lengths_[Place(kernel::FoldUpper(word.front()))] >> word.size() & 1) != 0;
    return may_be_in && IsOneOf(word, words_);
  }

 private:
  static constexpr size_t kMostLetters = 32;
  static constexpr size_t Place(char letter) { return static_cast<uint8_t>(letter) % kMostLetters; }

  std::span<const std::string_view> words_;
  std::array<uint32_t, kMostLetters> lengths_ = {};  // for each first letter a bit for each length
};
constexpr LongList kUnitWords(kUnits), kFloorWords(kFloors), kNumberWords(kNumbers);

std::string_view UsualName(std::string_view floor_or_door) {
  for (const auto& [usual, other] : kOtherNames) {
    if (IsSame(floor_or_door, other)) return usual;
  }
  return floor_or_door;
}

bool IsLetter(std::string_view word) { return word.size() == 1 && IsAnyLetter(word[0]); }
size_t DigitsAt(std::string_view text) { return kernel::SkipWhile(text, 0, IsDigit); }
bool IsFraction(std::string_view word) {
  return word.size() == 3 && word[1] == '/' && IsDigit(word[0]) && word[0] < word[2] &&
         IsDigit(word[2]);
}

// No house is called "1F2", the second flat on a first floor in Scotland.
bool HasLetterInside(std::string_view number) {
  const size_t letter = DigitsAt(number);
  return IsAnyLetter(CharAt(number, letter)) && IsDigit(CharAt(number, letter + 1));
}

std::string_view WithoutZeros(std::string_view digits) {
  while (digits.size() > 1 && digits.front() == '0') digits.remove_prefix(1);
  return digits;
}
bool IsGreater(std::string_view digits, std::string_view than) {
  digits = WithoutZeros(digits.substr(0, DigitsAt(digits)));
  than = WithoutZeros(than.substr(0, DigitsAt(than)));
  return digits.size() != than.size() ? digits.size() > than.size() : digits > than;
}

}  // namespace

const Habits& HabitsOf(std::string_view data_set) {
  static constexpr Habits kUsual;
  const auto found = std::ranges::find_if(
      kHabits, [&](const Habits& habits) { return IsSame(data_set, habits.data_set); });
  return found != std::end(kHabits) ? *found : kUsual;
}

bool NamesUnit(std::string_view word) { return kUnitWords.Has(word); }
bool NamesFloor(std::string_view word) { return kFloorWords.Has(word); }
bool NamesNumber(std::string_view word) { return kNumberWords.Has(word); }
bool MayNameUnit(std::string_view begun) {
  auto is_begun = [&](std::string_view word) { return kernel::StartsWithNoCase(word, begun); };
  return std::ranges::any_of(kUnits, is_begun) || std::ranges::any_of(kFloors, is_begun);
}
bool MayBeginFloor(const Habits& habits, std::string_view begun) {
  const std::string_view word = kernel::Trim(begun);
  auto is_begun = [&](std::string_view name) { return kernel::StartsWithNoCase(name, word); };
  return habits.has_sides && !word.empty() &&
         (std::ranges::any_of(kLowFloors, is_begun) || std::ranges::any_of(kSides, is_begun));
}
bool NamesRoute(std::string_view text) {
  const size_t letters = kernel::SkipWhile(text, 0, IsAnyLetter);
  const size_t number = kernel::SkipBlanks(text, letters);
  return number < text.size() && number + DigitsAt(text.substr(number)) == text.size() &&
         IsOneOf(text.substr(0, letters), kRoutes);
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
bool IsAddition(std::string_view text) { return IsLetter(text) || IsOneOf(text, kAdditions); }

std::string_view AdditionInFull(const Habits& habits, std::string_view addition) {
  if (habits.hyphen == Habits::Hyphen::kAddition) {
    for (size_t i = 0; i < std::size(kRomanFloors); ++i) {
      if (IsSame(addition, kRomanFloors[i])) return kFloorDigits.substr(i, 1);
    }
  }
  if (!habits.has_bis || !IsLetter(addition)) return {};
  for (const std::string_view full : kAdditions) {
    if (kernel::FoldUpper(addition[0]) == full[0]) return full;
  }
  return {};
}

// Goes through the words of a text. Words end at blanks and commas, and a full stop behind one is
// left out: "1." is 1.
class Reader {
 public:
  Reader(const Habits& habits, TypedNumbers& numbers)
      : habits_(habits), numbers_(numbers), text_(numbers.text_) {}

  void Read() {
    for (Word word = WordFrom(0); !word.text.empty();) {
      word = WordFrom(ReadFrom(word));
    }
  }

 private:
  struct Word {
    std::string_view text = {};
    size_t start = 0, end = 0;
    bool follows_comma = false;
  };

  Word WordFrom(size_t at) const {
    auto ends_word = [](char c) { return kernel::IsSpace(c) || kernel::IsAmong(c, ",;()\""); };
    Word word{.start = at};
    for (; word.start < text_.size() && ends_word(text_[word.start]); ++word.start) {
      word.follows_comma = word.follows_comma || kernel::IsAmong(text_[word.start], ",;");
    }
    word.end = kernel::SkipWhile(text_, word.start, std::not_fn(ends_word));
    word.text = text_.substr(word.start, word.end - word.start);
    while (word.text.ends_with('.')) word.text.remove_suffix(1);
    return word.text.empty() && word.end > word.start ? WordFrom(word.end) : word;
  }
  // The next word, unless a comma parts them.
  Word Next(const Word& word) const {
    const Word next = WordFrom(word.end);
    return next.follows_comma ? Word{} : next;
  }

  std::string_view WordBefore(const Word& word) const {
    const std::string_view before = kernel::Trim(text_.substr(0, word.start));
    return before.substr(kernel::WordStart(before, before.size()));
  }

  size_t Add(Counts counts, size_t start, size_t end, Number number) {
    number.counts = counts;
    number.whole = text_.substr(start, end - start);
    while (number.whole.ends_with('.')) number.whole.remove_suffix(1);
    std::array<Number, TypedNumbers::kMost>& slots = numbers_.slots_.numbers;
    if (numbers_.count_ < slots.size()) slots[numbers_.count_++] = number;
    return end;
  }

  // Adds what begins with the word, and returns where the rest of the text begins.
  size_t ReadFrom(const Word& word) {
    if (word.text.front() == '#') return ReadSign(word);
    if (IsDigit(word.text.front())) return ReadDigits(word);
    if (habits_.has_sides) {
      if (const size_t end = ReadLowFloor(word, Next(word)); end > 0) return end;
    }
    if (habits_.has_directions && IsOneOf(word.text, kRoutes)) {
      const Word number = Next(word);
      if (!IsDigit(CharAt(number.text, 0))) return word.end;
      return Add(Counts::kNothing, word.start, number.end, {.value = number.text});
    }
    const bool is_floor = NamesFloor(word.text);
    const bool is_unit =
        NamesUnit(word.text) || (IsSame(word.text, "U") && IsDigit(CharAt(Next(word).text, 0)));
    if (is_floor || is_unit) {
      Word number = Next(word);
      if (number.text.starts_with('#')) number.text.remove_prefix(1);
      const bool is_number =
          IsDigit(CharAt(number.text, 0)) || IsLetter(number.text.substr(0, number.text.find('/')));
      const std::string_view before = is_floor ? WordBefore(word) : std::string_view();
      const bool has_name = IsOneOf(before, kNamesOfFloors) || !WithOtherOrdinal(before).empty();
      if (!is_number || has_name) return word.end;
      const Counts counts = is_floor ? Counts::kFloor : Counts::kUnit;
      const size_t end = ReadUnit(counts, word.start, word.text, number);
      return is_floor && end == number.end ? ReadSide(number) : end;
    }
    // "B/9" and, in Canada, "B-9"
    const char mark = CharAt(word.text, 1);
    const bool is_unit_and_house =
        (mark == '/' || (mark == '-' && habits_.hyphen == Hyphen::kUnitAndHouse)) &&
        IsDigit(CharAt(word.text, 2));
    if (is_unit_and_house) {
      Add(Counts::kUnit, word.start, word.start + 1, {.value = word.text.substr(0, 1)});
      return ReadHouse(WordFrom(word.start + 2));
    }
    // "No. 12", "No.12" and, in Singapore, "Blk 35"
    const size_t name_end = kernel::SkipWhile(word.text, 0, std::not_fn(IsDigit));
    std::string_view name = word.text.substr(0, name_end);
    while (name.ends_with('.')) name.remove_suffix(1);
    const bool is_glued = name_end < word.text.size();
    const bool names_house = (kNumberWords.Has(name) && !IsOfPostcode(word, name_end)) ||
                             (habits_.hyphen == Hyphen::kUnit && IsOneOf(name, kBlocks));
    if (names_house) {
      const Word house = is_glued ? WordFrom(word.start + name_end) : Next(word);
      return IsDigit(CharAt(house.text, 0)) ? ReadHouse(house, word.start) : word.end;
    }
    // "U3", "Apt.5" and, in Australia, "L2"
    const bool is_short_floor = habits_.has_short_units && IsSame(name, "L");
    const bool is_short_unit =
        IsSame(name, "U") || (habits_.has_short_units && IsOneOf(name, kShortUnits));
    if (!is_glued || !(is_short_floor || is_short_unit || NamesUnit(name))) return word.end;
    Word number = word;
    number.text.remove_prefix(name_end);
    return ReadUnit(is_short_floor ? Counts::kFloor : Counts::kUnit, word.start, name, number);
  }

  // The NR of "NR2 0AB", "D04 NR12" and "9999 NR 17" says nothing of the digits behind it.
  bool IsOfPostcode(const Word& word, size_t name_end) const {
    constexpr size_t kDutchDigits = 4;
    const bool is_glued = name_end < word.text.size();
    if (is_glued) {
      const bool is_area =
          !habits_.number_follows_street && IsSame(word.text.substr(0, name_end), "NR");
      return is_area || IsDigit(CharAt(Next(word).text, 0));
    }
    const size_t before = kernel::SkipBackWhile(text_, word.start, kernel::IsSpace);
    return before - kernel::SkipBackWhile(text_, before, IsDigit) == kDutchDigits;
  }

  // "st. tv", "stuen tv", "st.tv", "stuen" and, behind a house, "kl". Returns 0 for anything else.
  size_t ReadLowFloor(const Word& word, const Word& next) {
    const size_t point = std::min(word.text.find('.'), word.text.size());
    const std::string_view floor = word.text.substr(0, point);
    if (!IsOneOf(UsualName(floor), kLowFloors)) return 0;
    const std::string_view side = word.text.substr(std::min(point + 1, word.text.size()));
    const bool is_clear =
        UsualName(floor) != floor || (IsSame(floor, kCellar) && numbers_.House() != nullptr);
    const bool has_side = IsOneOf(side, kSides) || IsOneOf(next.text, kSides);
    if (!has_side && !(is_clear && next.text.empty())) return 0;
    const size_t floor_end = side.empty() ? word.end : word.start + point;
    Add(Counts::kFloor, word.start, floor_end, {.value = floor});
    if (!side.empty()) {
      return Add(Counts::kDoor, word.start + point + 1, word.end, {.value = side});
    }
    return ReadSide(word);
  }

  // The "th" or "dcha" behind a floor.
  size_t ReadSide(const Word& floor) {
    const Word side = WordFrom(floor.end);
    const bool has_side =
        (habits_.has_sides && IsOneOf(side.text, kSides)) || IsOneOf(side.text, kSpanishSides);
    return has_side ? Add(Counts::kDoor, side.start, side.end, {.value = side.text}) : floor.end;
  }

  size_t ReadSign(const Word& word) {
    Word number = word;
    number.text.remove_prefix(1);
    if (number.text.empty()) number = Next(word);
    if (number.text.empty()) return word.end;
    return ReadUnit(Counts::kUnit, word.start, word.text.substr(0, 1), number);
  }

  // "Apt 4 B, 200 Main St", but not "Apt 4 N Main St".
  bool IsLetterOfUnit(const Word& word) const {
    constexpr char kLast = 'M';
    return IsLetter(word.text) && kernel::FoldUpper(word.text.front()) <= kLast &&
           !(habits_.has_directions && IsOneOf(word.text, kDirections));
  }

  // "Unit 2/14" goes on with the house.
  size_t ReadUnit(Counts counts, size_t start, std::string_view word, const Word& number) {
    const size_t stroke = number.text.find('/');
    const std::string_view behind =
        stroke != number.text.npos ? number.text.substr(stroke + 1) : std::string_view();
    const bool has_house = IsDigit(CharAt(behind, 0));
    if (!has_house && !NamesUnit(behind) && !NamesFloor(behind)) {
      const Word next = Next(number);
      const bool has_letter =
          IsDigit(CharAt(number.text, number.text.size() - 1)) && IsLetterOfUnit(next);
      if (!has_letter) return Add(counts, start, number.end, {.word = word, .value = number.text});
      return Add(counts, start, next.end,
                 {.word = word, .value = number.text, .addition = next.text});
    }
    const size_t at = static_cast<size_t>(number.text.data() - text_.data()) + stroke;
    Add(counts, start, at, {.word = word, .value = number.text.substr(0, stroke)});
    return has_house ? ReadHouse(WordFrom(at + 1)) : at + 1;
  }

  // "Hauptstr. 5/3" is number 5, and "Calle Mayor 2/1" number 2.
  bool HouseGoesFirst() const { return habits_.number_follows_street && numbers_.All().empty(); }

  // "2 / 14" and "5 - 7", with blanks around the mark. Returns 0 for anything else.
  size_t ReadApart(const Word& word, const Word& mark) {
    const size_t digits = DigitsAt(word.text);
    const Word last = Next(mark);
    if (digits + 1 < word.text.size() || !IsDigit(CharAt(last.text, 0))) return 0;
    if (NamesFloor(Next(last).text)) return 0;  // "Hauptstr. 5 / 2. Stock"
    if (mark.text == "/" && HouseGoesFirst()) {
      Add(Counts::kHouse, word.start, word.end, {.value = word.text});
      return Add(Counts::kUnit, last.start, last.end, {.value = last.text});
    }
    if (mark.text == "/" || habits_.hyphen == Hyphen::kUnitAndHouse) {
      Add(Counts::kUnit, word.start, word.end, {.value = word.text});
      return ReadHouse(last);
    }
    const std::string_view value = word.text.substr(0, digits);
    if (habits_.hyphen != Hyphen::kRange || !IsGreater(last.text, value)) return 0;
    return Add(Counts::kHouse, word.start, last.end, {.value = value, .last = last.text});
  }

  size_t ReadDigits(const Word& word) {
    const size_t digits = DigitsAt(word.text);
    const std::string_view value = word.text.substr(0, digits), ending = word.text.substr(digits);
    const Word next = Next(word);

    if (next.text == "/" || next.text == "-") {
      if (const size_t end = ReadApart(word, next); end > 0) return end;
    }
    // "1. th", "1 th", "1th" and "1.th"; but the 7 of "Havnegade 7 th" is the house.
    if (habits_.has_sides && ending.empty() && IsOneOf(next.text, kSides)) {
      const bool is_house = word.start > 0 && numbers_.House() == nullptr;
      Add(is_house ? Counts::kHouse : Counts::kFloor, word.start, word.end, {.value = value});
      return Add(Counts::kDoor, next.start, next.end, {.value = next.text});
    }
    const size_t point = ending.starts_with('.') ? 1 : 0;
    if (habits_.has_sides && IsOneOf(ending.substr(point), kSides)) {
      Add(Counts::kFloor, word.start, word.start + digits, {.value = value});
      const size_t side = word.start + digits + point;
      return Add(Counts::kDoor, side, word.end, {.value = ending.substr(point)});
    }
    // "2º A", "1º Izda" and "1 izda"
    const bool has_side = IsOneOf(next.text, kSpanishSides);
    const bool are_all = word.start == 0 && WordFrom(next.end).text.empty();
    const bool is_spelt_out =
        has_side && (IsSame(ending, "O") || are_all || numbers_.House() != nullptr);
    if (IsOneOf(ending, kOrdinalSigns) || (is_spelt_out && ending.size() <= 1)) {
      const size_t end = Add(Counts::kFloor, word.start, word.end, {.value = value});
      const bool has_door = IsLetter(next.text) || has_side;
      return has_door ? Add(Counts::kDoor, next.start, next.end, {.value = next.text}) : end;
    }
    // "3-hoog" and "2sal"
    if (NamesFloor(ending.substr(ending.starts_with('-')))) {
      return Add(Counts::kFloor, word.start, word.end, {.word = ending, .value = value});
    }
    const bool may_be_french =
        habits_.has_french_ordinals ||
        (habits_.has_french_streets && IsOneOf(next.text, kFrenchNumberedStreets));
    const bool is_ordinal =
        StartsWithOrdinal(word.text) || (may_be_french && IsOneOf(ending, kFrenchOrdinals));
    if (NamesFloor(next.text)) {
      const Word behind = Next(next);
      const bool has_own_number = IsDigit(CharAt(behind.text, 0)) && !is_ordinal;
      if (!has_own_number) {
        // "Hauptstr. 5/2. Stock"
        if (const size_t stroke = word.text.find('/'); stroke != word.text.npos) {
          Add(Counts::kHouse, word.start, word.start + stroke, {.value = value});
          return ReadDigits(WordFrom(word.start + stroke + 1));
        }
        Add(Counts::kFloor, word.start, next.end, {.word = next.text, .value = value});
        return ReadSide(next);
      }
    }
    if (is_ordinal) return Add(Counts::kNothing, word.start, word.end, {.value = value});

    const size_t stroke = word.text.find('/');
    if (stroke != word.text.npos && IsDigit(CharAt(word.text, stroke + 1))) {
      const size_t at = word.start + stroke;
      const std::string_view first = word.text.substr(0, stroke);
      const std::string_view second = word.text.substr(stroke + 1);
      if (HasLetterInside(second) || HouseGoesFirst()) {
        Add(Counts::kHouse, word.start, at, {.value = first});
        return Add(Counts::kUnit, at + 1, word.end, {.value = second});
      }
      Add(Counts::kUnit, word.start, at, {.value = first});
      return ReadHouse(WordFrom(at + 1));
    }
    const size_t hyphen = word.text.find('-');
    const bool are_two = hyphen != word.text.npos && IsDigit(CharAt(word.text, hyphen + 1));
    if (are_two && habits_.hyphen == Hyphen::kUnit) {
      return Add(Counts::kUnit, word.start, word.end, {.value = word.text});
    }
    if (are_two && habits_.hyphen == Hyphen::kUnitAndHouse) {
      const size_t at = word.start + hyphen;
      Add(Counts::kUnit, word.start, at, {.value = word.text.substr(0, hyphen)});
      return ReadHouse(WordFrom(at + 1));
    }
    return ReadHouse(word);
  }

  // "16 A High Street", "16 A N Main St", "16 A St Johns Road" and "16 A r. Haute", but not "5 C
  // Street", "31 E K Avenue" or "12 O Connell Street".
  bool IsLetterOfHouse(const Word& word) const {
    constexpr char kLast = 'M', kTer = 'T';
    const Word behind = Next(word);
    if (!IsLetter(word.text) || behind.text.empty()) return IsLetter(word.text);
    // French streets begin with their types. Americans have so many letters for names that one word
    // is rather a misspelt type.
    const auto is_type = [](const Word& type) { return IsOneOf(type.text, kTypesOfLetters); };
    const Word name = Next(behind);
    const bool is_saint = IsSame(behind.text, "ST") && !name.text.empty() && is_type(Next(name));
    const bool has_direction = habits_.has_directions && IsOneOf(behind.text, kDirections) &&
                               !name.text.empty() && !is_type(name);
    const bool has_initials = IsLetter(behind.text) && !has_direction && !habits_.type_leads;
    const bool names_street = has_initials ||
                              (!habits_.has_french_ordinals && is_type(behind) && !is_saint) ||
                              (habits_.has_directions && name.text.empty());
    const char letter = kernel::FoldUpper(word.text.front());
    return !names_street && (letter <= kLast || (habits_.has_bis && letter == kTer));
  }

  // The "ab" of a German "2 ab" and the "III" of a Dutch "12 III", but not the town of "2 Au".
  bool IsLongAddition(std::string_view word) const {
    constexpr char kLast = 'D';
    if (habits_.hyphen == Hyphen::kAddition) return IsOneOf(word, kRomanFloors);
    return habits_.number_follows_street && word.size() == 2 && IsAnyLetter(word[0]) &&
           kernel::FoldUpper(word[0]) < kernel::FoldUpper(word[1]) &&
           kernel::FoldUpper(word[1]) <= kLast;
  }

  size_t ReadHouse(const Word& word) { return ReadHouse(word, word.start); }
  size_t ReadHouse(const Word& word, size_t start) {
    const size_t digits = DigitsAt(word.text);
    Number house{.value = word.text.substr(0, digits)};
    std::string_view ending = word.text.substr(digits);
    const size_t hyphen = ending.find('-');
    const std::string_view behind_hyphen =
        hyphen != ending.npos ? ending.substr(hyphen + 1) : std::string_view();
    if (IsDigit(CharAt(behind_hyphen, 0))) {
      if (IsGreater(behind_hyphen, house.value)) house.last = behind_hyphen;
      const bool has_letter = hyphen > 0;  // "122A-122C"
      if (has_letter || habits_.hyphen == Hyphen::kAddition || house.last.empty()) {
        house.addition = has_letter ? ending : behind_hyphen;
      }
      return Add(Counts::kHouse, start, word.end, house);
    }
    if (ending.starts_with('-') || ending.starts_with('/')) ending.remove_prefix(1);
    // The b of "3b*" is one even if more may follow.
    if (ending.size() > 1 && ending.ends_with('*')) ending.remove_suffix(1);
    house.addition = ending;
    const bool may_be_house = ending.size() <= 1 || IsOneOf(ending, kAdditions) ||
                              IsLongAddition(ending) || habits_.hyphen == Hyphen::kAddition;
    if (!may_be_house) return Add(Counts::kNothing, start, word.end, house);

    const Word next = Next(word);
    const bool is_direction = habits_.has_directions && IsOneOf(next.text, kDirections);
    const bool is_addition = ending.empty() && !is_direction &&
                             (IsLetterOfHouse(next) || IsOneOf(next.text, kAdditions) ||
                              IsFraction(next.text) || IsLongAddition(next.text));
    if (!is_addition) return Add(Counts::kHouse, start, word.end, house);
    house.addition = next.text;
    return Add(Counts::kHouse, start, next.end, house);
  }

  const Habits& habits_;
  TypedNumbers& numbers_;
  const std::string_view text_;
};

TypedNumbers::TypedNumbers(const Habits& habits, std::string_view text)
    : habits_(&habits), text_(text) {
  Reader(habits, *this).Read();
}

std::string_view Runs::Next() {
  for (; text_ < texts_.size(); ++text_) {
    std::string_view& text = texts_[text_];
    text.remove_prefix(kernel::SkipWhile(text, 0, std::not_fn(kernel::IsAlnum)));
    if (text.empty()) continue;
    const bool is_number = IsDigit(text.front());
    const size_t end = is_number ? DigitsAt(text) : kernel::SkipWhile(text, 0, IsAnyLetter);
    const std::string_view run = text.substr(0, end);
    text.remove_prefix(end);
    return is_number ? WithoutZeros(run) : run;
  }
  return {};
}

namespace {

// The text without the words for units, and its numbers as `add_number` writes them.
template <typename AddNumber>
std::string Rewritten(const TypedNumbers& numbers, AddNumber add_number) {
  std::string parts;
  auto add = [&](std::string_view part) { (parts += parts.empty() ? "" : " ") += part; };
  auto add_words = [&](std::string_view words) {
    words.remove_prefix(kernel::SkipWhile(words, 0, std::not_fn(kernel::IsAlnum)));
    words =
        words.substr(0, kernel::SkipBackWhile(words, words.size(), std::not_fn(kernel::IsAlnum)));
    if (!words.empty()) add(words);
  };
  std::string_view rest = numbers.Text();
  for (const Number& number : numbers.All()) {
    const auto start = static_cast<size_t>(number.whole.data() - rest.data());
    add_words(rest.substr(0, start));
    const bool is_name = number.counts == Counts::kNothing && number.addition.empty();
    if (is_name) {
      add(number.whole);  // "5th", "RR 2"
    } else {
      add_number(number, add);
    }
    rest.remove_prefix(start + number.whole.size());
  }
  add_words(rest);
  return parts;
}

// "1b 14" for "Unit 1b/14", and "35 05-12" for "Blk 35, Unit 05-12".
std::string WithoutUnitWords(const TypedNumbers& numbers) {
  return Rewritten(numbers, [](const Number& number, auto add) {
    std::string value(UsualName(number.value));
    add(value.append(number.addition));
  });
}

}  // namespace

std::string WithLetterJoined(const TypedNumbers& numbers) {
  const Number* house = numbers.House();
  if (house == nullptr || !house->addition.empty()) return {};
  const std::string_view text = numbers.Text();
  const size_t end = static_cast<size_t>(house->whole.data() - text.data()) + house->whole.size();
  const bool has_letter = CharAt(text, end) == ' ' && IsAnyLetter(CharAt(text, end + 1)) &&
                          CharAt(text, end + 2) == ' ';
  return has_letter ? std::string(text.substr(0, end)).append(text.substr(end + 1)) : std::string();
}

std::string WithoutUnits(const TypedNumbers& numbers) {
  const auto is_unit = [](const Number& number) {
    return number.counts != Counts::kHouse && number.counts != Counts::kNothing;
  };
  if (std::ranges::none_of(numbers.All(), is_unit)) return std::string(numbers.Text());
  const std::string rest = Rewritten(numbers, [&](const Number& number, auto add) {
    if (!is_unit(number)) add(number.whole);
  });
  return rest.empty() ? std::string(numbers.Text()) : rest;
}

std::string WithPartsApart(const TypedNumbers& numbers) {
  return Rewritten(numbers, [](const Number& number, auto add) { ForEachRun(number, add); });
}

std::string WithAdditionJoined(const TypedNumbers& numbers) {
  const Number* house = numbers.House();
  const bool has_letters = house != nullptr && !house->addition.empty() &&
                           house->addition.size() <= 2 &&
                           std::ranges::all_of(house->addition, IsAnyLetter);
  if (!has_letters) return {};
  const std::string_view text = numbers.Text();
  const auto value_end =
      static_cast<size_t>(house->value.data() - text.data()) + house->value.size();
  const auto addition = static_cast<size_t>(house->addition.data() - text.data());
  const bool is_hyphen = numbers.ReadBy().hyphen != Hyphen::kAddition && text[value_end] == '-';
  if (text[value_end] != ' ' && !is_hyphen) return {};
  return std::string(text.substr(0, value_end)).append(text.substr(addition));
}

std::optional<Number> HouseWithWordBehind(const TypedNumbers& numbers) {
  constexpr size_t kFewestLetters = 2, kMostLetters = 3;
  const Number* house = numbers.House();
  if (house == nullptr || !house->last.empty()) return std::nullopt;
  if (!house->addition.empty()) {
    const bool is_apart = !IsDigit(house->addition.data()[-1]);  // "12 III" and "12-III"
    return is_apart ? std::optional(*house) : std::nullopt;
  }
  const std::string_view text = numbers.Text();
  const auto start = static_cast<size_t>(house->whole.data() - text.data());
  const size_t blank = start + house->whole.size();
  if (CharAt(text, blank) != ' ') return std::nullopt;
  const size_t end = kernel::SkipWhile(text, blank + 1, IsAnyLetter), letters = end - blank - 1;
  const bool is_short = letters >= kFewestLetters && letters <= kMostLetters;
  if (!is_short || kernel::IsAlnum(CharAt(text, end))) return std::nullopt;
  Number longer = *house;
  longer.whole = text.substr(start, end - start);
  longer.addition = text.substr(blank + 1, letters);
  return longer;
}

std::string WithUnitFirst(const TypedNumbers& numbers) {
  const std::span<const Number> all = numbers.All();
  const std::string_view text = numbers.Text();
  if (numbers.ReadBy().unit_goes_first || all.size() < 2) return {};
  const Number &first = all[0], &second = all[1];
  const char* stroke = first.whole.data() + first.whole.size();
  const bool are_two = first.word.empty() && first.counts == Counts::kUnit &&
                       second.counts == Counts::kHouse && second.whole.data() == stroke + 1 &&
                       *stroke == '/';
  if (!are_two) return {};
  const auto start = static_cast<size_t>(first.whole.data() - text.data());
  const size_t end = start + first.whole.size() + 1 + second.whole.size();
  return std::string(text.substr(0, start))
      .append(second.whole)
      .append("/")
      .append(first.whole)
      .append(text.substr(end));
}

std::string WithFloorAsAddition(const TypedNumbers& numbers) {
  const Number *house = numbers.House(), *floor = numbers.Find(Counts::kFloor);
  const bool has_both = house != nullptr && floor != nullptr && house->addition.empty();
  if (numbers.ReadBy().hyphen != Hyphen::kAddition || !has_both) return {};
  const std::string_view text = numbers.Text();
  const auto house_end =
      static_cast<size_t>(house->whole.data() - text.data()) + house->whole.size();
  const auto start = static_cast<size_t>(floor->whole.data() - text.data());
  const bool adjoins = house_end <= start &&
                       kernel::SkipWhile(text, house_end, std::not_fn(kernel::IsAlnum)) == start;
  if (!adjoins) return {};
  return std::string(text.substr(0, house_end))
      .append("-")
      .append(floor->value)
      .append(text.substr(start + floor->whole.size()));
}

std::vector<std::string> OtherWritings(const TypedNumbers& numbers) {
  std::vector<std::string> writings;
  for (const std::string& text :
       {WithAdditionJoined(numbers), WithoutUnitWords(numbers), WithPartsApart(numbers)}) {
    const bool is_new =
        !text.empty() && text != numbers.Text() && std::ranges::count(writings, text) == 0;
    if (is_new) writings.push_back(text);
  }
  return numbers.All().empty() ? std::vector<std::string>() : writings;
}

std::string_view DirectionOf(std::string_view word) {
  for (const auto& [name, letters] : kNamesOfDirections) {
    if (IsSame(word, name)) return letters;
  }
  return {};
}

std::string_view DirectionBegunBy(std::string_view begun) {
  constexpr size_t kShortestWord = 4;
  for (const auto& [name, letters] : kNamesOfDirections) {
    const bool goes_on = !begun.empty() && name.size() > std::max(begun.size(), kShortestWord - 1);
    if (goes_on && IsSame(begun, name.substr(0, begun.size()))) return name;
  }
  return {};
}

std::string WithDirectionMoved(const Habits& habits, std::string_view street) {
  const size_t first_end = street.find(' '), last = street.rfind(' ') + 1;
  if (!habits.has_directions || last == 0) return {};
  const std::string_view begin = street.substr(0, first_end), end = street.substr(last);
  if (!DirectionOf(end).empty()) {
    return std::string(end).append(" ").append(street.substr(0, last - 1));
  }
  if (DirectionOf(begin).empty()) return {};
  return std::string(street.substr(first_end + 1)).append(" ").append(begin);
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

const Number* TypedNumbers::Find(Counts counts) const {
  const auto found = std::ranges::find(All(), counts, &Number::counts);
  return found != All().end() ? &*found : nullptr;
}

bool TypedNumbers::MayBeHouse(const Number& number, bool has_house_elsewhere) const {
  if (number.counts == Counts::kHouse) return true;
  // "12High Street" lacks a blank, but "5th" is no house.
  if (number.counts == Counts::kNothing) return !number.addition.empty();
  const bool is_plain =
      IsDigit(CharAt(number.value, 0)) && DigitsAt(number.value) + 1 >= number.value.size();
  if (!is_plain) return false;

  // Some write "25/2" for flat 2 of house 25.
  const std::string_view rest =
      text_.substr(static_cast<size_t>(number.whole.data() - text_.data()) + number.whole.size());
  if (number.word.empty()) return rest.starts_with('/');
  // Neither "First Floor 25 High Street" nor "Flat 25 High Street" has another number.
  const bool follows_word = number.word.data() < number.value.data();
  return follows_word && !has_house_elsewhere && House() == nullptr &&
         std::ranges::any_of(rest, IsAnyLetter);
}

const Number* TypedNumbers::At(size_t place) const {
  const auto found = std::ranges::find_if(All(), [&](const Number& number) {
    const auto start = static_cast<size_t>(number.whole.data() - text_.data());
    return place >= start && place < start + number.whole.size();
  });
  return found != All().end() ? &*found : nullptr;
}

bool TypedNumbers::GoesOnBehind(size_t place) const {
  const Number* number = At(place);
  if (number == nullptr) return false;
  const std::string_view last = number->addition.empty() ? number->value : number->addition;
  return last.data() + last.size() > text_.data() + place + 1;
}

namespace {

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
