#include "engine/auxiliary/sagora/classifier/classify.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>

#include "engine/auxiliary/sagora/classifier/word_tables.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/text.h"

namespace classifier {
namespace {

using house_numbers::Counts;
using house_numbers::Number;

constexpr size_t kMostReadings = 8, kMostWords = 40, kLongestTown = 3, kShortestLoneWord = 3;
constexpr size_t kLengthOfAddOn = 4;
constexpr std::string_view kDigits = "0123456789";

bool IsDigits(std::string_view key) {
  return !key.empty() && key.find_first_not_of(kDigits) == key.npos;
}

bool IsOneLetter(std::string_view key) { return key.size() == 1 && key[0] >= 'A' && key[0] <= 'Z'; }

// Also B and G04.
bool IsUnitNumber(std::string_view key) {
  return IsOneLetter(key) || (key.find_first_of(kDigits) != key.npos && key.size() <= 7);
}

struct Word {
  std::string_view text;
  std::string key;
  bool follows_comma = false;
  bool taken = false;
};

// "2 / 14" is 2/14.
std::string CloseUpSlashes(std::string_view input) {
  std::string closed;
  for (const char c : input) {
    while (c == '/' && closed.ends_with(' ')) closed.pop_back();
    if (c != ' ' || !closed.ends_with('/')) closed += c;
  }
  return closed;
}

size_t PostcodeLength(const Tables& tables) {
  return tables.country == Country::kUsa || tables.country == Country::kFrance ? 5 : 4;
}

// The length of the first of two words that were typed as one, as in "RD1", "U2/14", "12bis" and
// "Anytown12395"; 0 for any other word.
size_t GluedLength(std::string_view text, const Tables& tables) {
  if (const size_t digits = text.find_first_not_of(kDigits); digits > 0) {
    return digits != text.npos && tables.suffixes.Has(KeyOf(text.substr(digits))) ? digits : 0;
  }
  const size_t letters = text.find_first_of(kDigits);
  if (letters == text.npos) return 0;
  const std::string_view number = text.substr(letters);
  if (letters > 2 && number.size() == PostcodeLength(tables) && IsDigits(number)) return letters;
  const std::string key = KeyOf(text.substr(0, letters));
  return tables.units.Has(key) || tables.rural.Has(key) || tables.boxes.Has(key) ? letters : 0;
}

// Broken lines and the quotation marks of a copied table part like commas and blanks.
std::vector<Word> WordsOf(std::string_view input, const Tables& tables) {
  constexpr std::string_view kCommas = ",;\r\n", kAll = ",;\r\n \t\"()";
  std::vector<Word> words;
  bool follows_comma = false;
  while (!input.empty() && words.size() < kMostWords) {
    const size_t length = input.find_first_of(kAll);
    std::string_view text = input.substr(0, length);
    const std::string before = words.empty() ? "" : words.back().key;
    if (text.starts_with('#') && tables.boxes.Has(before)) text.remove_prefix(1);
    // In "Unit L2" the L is a part of the unit's number.
    const size_t glued = tables.units.Has(before) ? 0 : GluedLength(text, tables);
    if (glued > 0) {
      const std::string_view first = text.substr(0, glued);
      words.push_back({first, KeyOf(first), std::exchange(follows_comma, false)});
      text.remove_prefix(glued);
    }
    if (std::string key = KeyOf(text); !key.empty()) {
      words.push_back({text, std::move(key), std::exchange(follows_comma, false)});
    }
    if (length == input.npos) break;
    follows_comma |= kCommas.find(input[length]) != kCommas.npos;
    input.remove_prefix(length + 1);
  }
  return words;
}

// Words that stand together, from `first` up to before `end`.
struct Run {
  size_t first = 0, end = 0;
  size_t size() const { return end - first; }
};

// The input, and the pieces that are taken out of it so far. It is copied where readings part.
class Line {
 public:
  Line(const house_numbers::TypedNumbers& numbers, const Tables& tables)
      : tables_(&tables), numbers_(&numbers), words_(WordsOf(numbers.Text(), tables)) {
    DropNamesOfNumbers();
    DropCountryOfPostcodes();
  }

  void Read(std::vector<Reading>& readings) {
    if (const auto name = PhraseAtEnd(tables_->names); name && name->first > 0) {
      // "Rue de France" is a street.
      if (!Is(Country::kFrance) || HasPostcodeBefore(name->first)) words_.resize(name->first);
    }
    if (const size_t end = EndBeforeRemark(); end < words_.size()) {
      Line line = *this;
      line.words_.resize(end);
      line.Read(readings);
    }
    TakePostcode();
    if (!postcode_) TakeArrondissement();
    if (MayBeginWithPostcode()) {
      Line line = *this;
      line.TakePostcodeAt(0);
      line.ReadFromState(readings);
    }
    if (!MayEndInUnfinishedPostcode()) return ReadFromState(readings);
    // Behind a state or a French street it is most likely one; else it may end a street's name.
    Line begun = *this;
    begun.TakePostcodeAt(words_.size() - 1);
    const bool is_likely = Is(Country::kFrance) || begun.PhraseAtEnd(tables_->states).has_value();
    (is_likely ? begun : *this).ReadFromState(readings);
    (is_likely ? *this : begun).ReadFromState(readings);
  }

 private:
  // The "No" of "High Street No. 12" and "No.12" says nothing more, and is no part of the street.
  void DropNamesOfNumbers() {
    for (size_t at = 0; at < words_.size(); ++at) {
      Word& word = words_[at];
      const Number* number = NumberAt(at);
      if (number == nullptr || number->counts != Counts::kHouse) continue;
      const auto start =
          static_cast<size_t>(std::max(number->value.data() - word.text.data(), ptrdiff_t{0}));
      std::string_view name = word.text.substr(0, start);
      while (name.ends_with('.')) name.remove_suffix(1);
      if (!house_numbers::NamesNumber(numbers_->ReadBy(), name)) continue;
      if (start < word.text.size()) {
        word.text.remove_prefix(start);
        word.key = KeyOf(word.text);
      } else if (at + 1 < words_.size()) {
        words_[at + 1].follows_comma |= word.follows_comma;
        words_.erase(words_.begin() + static_cast<ptrdiff_t>(at));
      }
    }
  }

  // "F-96100", as it is written abroad.
  void DropCountryOfPostcodes() {
    const std::string& letters = numbers_->ReadBy().postcode_letters;
    for (Word& word : words_) {
      if (letters.empty() || !kernel::StartsWithNoCase(word.text, letters)) continue;
      std::string_view code = word.text.substr(letters.size());
      code.remove_prefix(code.starts_with('-') ? 1 : 0);
      if (code.size() != PostcodeLength(*tables_) || !IsDigits(code)) continue;
      word.text = code;
      word.key = KeyOf(code);
    }
  }

  void ReadFromState(std::vector<Reading>& readings) {
    const std::optional<Run> state = PhraseAtEnd(tables_->states);
    if (!state || !HasNameBefore(state->first)) return ReadRest(readings);
    // "Ct" may be a court, "Washington" a town, and "Wa" at the end the beginning of either.
    const std::string& key = words_[state->first].key;
    const bool may_go_on = state->end == words_.size();
    const bool is_doubtful = key.size() > 3 || tables_->street_types.Has(key) ||
                             tables_->directions.Has(key) || state->size() > 1 || may_go_on;
    Line without = *this;
    Take(*state, kState);
    ReadRest(readings);
    if (is_doubtful) without.ReadRest(readings);
  }

  bool Is(Country country) const { return tables_->country == country; }
  bool IsFree(size_t at) const { return at < words_.size() && !words_[at].taken; }
  bool GoesOn(size_t at) const { return IsFree(at) && !words_[at].follows_comma; }
  bool IsIn(const Table& table, size_t at) const { return table.Has(words_[at].key); }
  bool HasTaken(Type type) const { return std::ranges::count(pieces_, type, &Piece::type) > 0; }

  // The number that the word is of; null for other words.
  const Number* NumberAt(size_t at) const {
    return numbers_->At(static_cast<size_t>(words_[at].text.data() - numbers_->Text().data()));
  }
  const Number* NumberFrom(size_t at) const {
    const Number* number = NumberAt(at);
    return number != nullptr && number->value.data() == words_[at].text.data() ? number : nullptr;
  }
  // Also the 12 of "Flat 12 High Street", where there is no other. A postcode is taken by then.
  bool IsHouse(size_t at) const {
    const Number* number = NumberFrom(at);
    if (number == nullptr || number->counts != Counts::kUnit) {
      return number != nullptr && number->counts == Counts::kHouse;
    }
    for (size_t other = 0; other < words_.size(); ++other) {
      const Number* rival = IsFree(other) ? NumberFrom(other) : nullptr;
      if (rival != nullptr && rival->counts == Counts::kHouse) return false;
    }
    return IsDigits(number->value);
  }

  std::string Joined(Run run, bool as_key = false) const {
    std::string text;
    for (size_t at = run.first; at < run.end; ++at) {
      if (at > run.first) text += ' ';
      text += as_key ? words_[at].key : words_[at].text;
    }
    return text;
  }

  void Take(Run run, Type type, std::string text = {}) {
    if (run.size() == 0) return;
    pieces_.push_back({type, text.empty() ? Joined(run) : std::move(text), run.first});
    for (size_t at = run.first; at < run.end; ++at) words_[at].taken = true;
  }

  std::vector<Run> FreeRuns() const {
    std::vector<Run> runs;
    for (size_t at = 0; at < words_.size(); ++at) {
      if (!IsFree(at)) continue;
      if (runs.empty() || runs.back().end != at || !GoesOn(at)) runs.push_back({at, at});
      ++runs.back().end;
    }
    return runs;
  }

  std::optional<Run> PhraseAtEnd(const Table& table) const {
    const std::vector<Run> runs = FreeRuns();
    if (runs.empty()) return {};
    for (size_t size = std::min(runs.back().size(), Table::kMostWords); size > 0; --size) {
      const Run phrase{runs.back().end - size, runs.back().end};
      if (table.Has(Joined(phrase, true))) return phrase;
    }
    return {};
  }

  bool HasNameBefore(size_t end) const {
    return std::any_of(words_.begin(), words_.begin() + static_cast<ptrdiff_t>(end),
                       [](const Word& word) { return !IsUnitNumber(word.key); });
  }

  // --- Postcodes.

  bool HasPostcodeShape(size_t at) const {
    const std::string_view key = words_[at].key;
    const size_t length = PostcodeLength(*tables_);
    if (key.size() < length || !IsDigits(key.substr(0, length))) return false;
    // Of ZIP+4 any part may be typed so far, with or without the dash.
    std::string_view add_on = key.substr(length);
    if (!Is(Country::kUsa)) return add_on.empty();
    if (add_on.starts_with('-')) add_on.remove_prefix(1);
    return add_on.empty() || (add_on.size() <= kLengthOfAddOn && IsDigits(add_on));
  }

  // "12395 104 Main St" or "12395 Anytown, 104 Main St", though houses have such numbers too.
  bool MayBeginWithPostcode() const {
    if (postcode_ || words_.size() <= 2 || !HasPostcodeShape(0)) return false;
    size_t part = 1;
    while (GoesOn(part)) ++part;
    const bool has_street_behind =
        part + 1 < words_.size() && IsHouse(part) && LooksLikeStreet({part + 1, words_.size()});
    // "2998 unit 2 14 High Street"
    constexpr size_t kBehindUnit = 3;
    const bool has_unit_behind =
        words_.size() > kBehindUnit + 1 && IsIn(tables_->units, 1) && IsHouse(kBehindUnit);
    return IsHouse(1) || has_unit_behind || has_street_behind;
  }

  // The addresses must stay in the list while the postcode behind them is being typed.
  bool MayEndInUnfinishedPostcode() const {
    const size_t last = words_.size() - 1;
    if (postcode_ || !IsFree(last)) return false;
    const std::string& key = words_[last].key;
    if (!IsDigits(key) || key.size() >= PostcodeLength(*tables_)) return false;
    const auto has_digit = [](const Word& word) {
      return word.key.find_first_of(kDigits) != std::string::npos;
    };
    if (std::none_of(words_.begin(), words_.end() - 1, has_digit)) return false;
    const bool is_numbered = IsIn(tables_->units, last - 1) || IsIn(tables_->rural, last - 1) ||
                             IsIn(tables_->route_types, last - 1) || words_[last - 1].key == "#";
    return !is_numbered && !IsNumberOfSomething(last) && HasNameBefore(last);
  }

  // There stands the town, unless the postcode begins the line: "96100 Villexemple, 12 Rue ...".
  bool IsBehindFrenchPostcode(Run run) const {
    return Is(Country::kFrance) && postcode_.value_or(0) > 0 && run.first > *postcode_;
  }

  bool HasPostcodeBefore(size_t end) const {
    while (end > 0 && !HasPostcodeShape(end - 1)) --end;
    return end > 0;
  }

  // What a comma parts from the postcode of a whole address is a remark: ", rear door".
  size_t EndBeforeRemark() const {
    const auto has_digit = [](const Word& word) {
      return word.key.find_first_of(kDigits) != std::string::npos;
    };
    for (size_t at = 2; at + 1 < words_.size() && !Is(Country::kFrance); ++at) {
      const auto word = words_.begin() + static_cast<ptrdiff_t>(at);
      if (words_[at + 1].follows_comma && HasPostcodeShape(at) && !IsNumberOfSomething(at) &&
          !IsStreetAhead(at + 1) && HasNameBefore(at) &&
          std::any_of(words_.begin(), word, has_digit) &&
          std::none_of(word + 1, words_.end(), has_digit)) {
        return at + 1;
      }
    }
    return words_.size();
  }

  // The number of "PO Box 2001" or "Unit 1204" is none.
  bool IsNumberOfSomething(size_t at) const {
    if (at == 0 || words_[at].follows_comma) return false;
    const std::string& before = words_[at - 1].key;
    if (before == "BAG" || tables_->boxes.Has(before)) return !tables_->states.Has(before);
    return tables_->units.Has(before) && !tables_->states.Has(before);
  }

  struct DividedTown {
    std::string_view name;
    int postcode, parts;
  };
  const DividedTown* DividedTownAt(size_t at) const {
    static constexpr DividedTown kTowns[] = {
        {"PARIS", 75000, 20}, {"LYON", 69000, 9}, {"MARSEILLE", 13000, 16}};
    const auto town = std::ranges::find(kTowns, words_[at].key, &DividedTown::name);
    return town != std::end(kTowns) ? town : nullptr;
  }

  // "Paris 19" and "Lyon 3e" name a part of the town that has a postcode of its own. "Rue de Paris
  // 19" is a house.
  void TakeArrondissement() {
    constexpr std::string_view kEndings[] = {"", "E", "EME", "ER"};
    const size_t last = words_.size() - 1;
    if (!Is(Country::kFrance) || words_.size() < 3 || !GoesOn(last)) return;
    if (IsIn(tables_->links, last - 2)) return;
    const std::string& key = words_[last].key;
    const size_t digits = std::min(key.find_first_not_of(kDigits), key.size());
    const int number = std::atoi(key.substr(0, std::min(digits, PostcodeLength(*tables_))).c_str());
    if (number == 0 || std::ranges::count(kEndings, key.substr(digits)) == 0) return;
    const DividedTown* town = DividedTownAt(last - 1);
    if (town == nullptr || number > town->parts) return;
    Take({last, last + 1}, kPostcode, std::to_string(town->postcode + number));
  }

  void TakePostcode() {
    for (size_t at = words_.size(); at-- > 0;) {
      const bool is_last = at + 1 == words_.size();
      if (Is(Country::kUsa) && !is_last) return;
      if (!HasPostcodeShape(at) || IsNumberOfSomething(at)) continue;
      // Before all names it is a house number.
      if (!is_last && !Is(Country::kFrance) && !HasNameBefore(at)) continue;
      if (!is_last && IsStreetAhead(at + 1)) continue;
      return TakePostcodeAt(at);
    }
  }

  // Without the +4 of a ZIP Code.
  void TakePostcodeAt(size_t at) {
    postcode_ = at;
    Take({at, at + 1}, kPostcode, words_[at].key.substr(0, 5));
  }

  bool IsStreetAhead(size_t at) const {
    if (Is(Country::kFrance)) return at == 1 && IsIn(tables_->street_types, at);
    while (GoesOn(++at)) {
      if (IsIn(tables_->street_types, at)) return true;
    }
    return false;
  }

  // --- Boxes, units and house numbers.

  // Takes each phrase of the table that has such a number behind it, in the table's spelling.
  template <typename Test>
  void TakeNumbered(const Table& table, Type type, Test is_number) {
    for (const Run run : FreeRuns()) {
      for (size_t at = run.first; at < run.end; ++at) {
        for (size_t end = std::min(at + Table::kMostWords, run.end - 1); end > at; --end) {
          const std::string* spelling = table.Find(Joined({at, end}, true));
          if (spelling == nullptr || !IsFree(at) || !is_number(end)) continue;
          Take({at, end + 1}, type, *spelling + ' ' + std::string(words_[end].text));
          break;
        }
      }
    }
  }

  void TakeBoxes() {
    auto has_digits = [this](size_t at) { return words_[at].key.find_first_of(kDigits) == 0; };
    // In New Zealand "Mill Rd 12" is a street and a number, "Mill Road RD 12" a rural round.
    auto is_round = [&](size_t at) {
      if (!Is(Country::kNewZealand)) return has_digits(at);
      return IsDigits(words_[at].key) && words_[at].key.size() <= 2;
    };
    TakeNumbered(tables_->rural, kRuralDelivery, is_round);
    if (Is(Country::kUsa) && HasTaken(kRuralDelivery)) TakeNumbered("Box", kBox, has_digits);
    TakeNumbered(tables_->boxes, kPoBox, has_digits);
  }

  // Of the units and floors that the one reading of numbers knows, those without a usual spelling:
  // "appartement 7", "2e étage".
  void TakeOtherUnits() {
    for (const Number& number : numbers_->All()) {
      const bool is_unit = number.counts == Counts::kUnit || number.counts == Counts::kFloor;
      // The Lot of an Australian address is its house.
      if (!is_unit || number.word.empty() || KeyOf(number.word) == "LOT") continue;
      const char* const end = number.whole.data() + number.whole.size();
      Run run;
      while (run.first < words_.size() && words_[run.first].text.data() < number.whole.data()) {
        ++run.first;
      }
      run.end = run.first;
      while (run.end < words_.size() && IsFree(run.end) && words_[run.end].text.data() < end) {
        ++run.end;
      }
      // "Rue de la Porte 3" has a house 3.
      const bool is_name = run.first > 0 && IsIn(tables_->links, run.first - 1);
      const bool is_whole =
          run.size() > 0 && (run.end == words_.size() || words_[run.end].text.data() >= end);
      if (is_whole && !is_name) Take(run, kSubPremise);
    }
  }

  void TakeUnits() {
    if (Is(Country::kFrance)) return TakeOtherUnits();
    // "Sample House 12 High Street" names no house 12: a unit has a house number besides.
    auto is_unit = [this](size_t at) {
      if (!IsUnitNumber(words_[at].key) || words_[at].key.find('/') != std::string::npos)
        return false;
      // "Ground Floor 14 High Street" is number 14.
      const Number* number = NumberFrom(at);
      const bool is_behind_floor =
          house_numbers::NamesFloor(numbers_->ReadBy(), words_[at - 1].text);
      if (is_behind_floor && number != nullptr && number->counts == Counts::kHouse) return false;
      const bool may_end_name = at > 1 && IsFree(at - 2) && !words_[at - 1].follows_comma;
      // Nobody else takes a House for a unit.
      const bool is_building = may_end_name && !IsIn(tables_->street_types, at - 2) &&
                               !house_numbers::NamesUnit(numbers_->ReadBy(), words_[at - 1].text) &&
                               !is_behind_floor;
      if (is_building) return false;
      for (size_t other = 0; other < words_.size(); ++other) {
        if (other != at && IsFree(other) && IsHouse(other)) return true;
      }
      return !may_end_name;
    };
    TakeOrdinalFloor();
    TakeNumbered(tables_->units, kSubPremise, is_unit);
    for (size_t at = 0; at < words_.size(); ++at) {
      const std::string_view text = words_[at].text;
      const size_t slash = text.find('/');
      if (!IsFree(at)) continue;
      if (text == "#" && GoesOn(at + 1)) {
        Take({at, at + 2}, kSubPremise, std::string(words_[at + 1].text));
      } else if (text.size() > 1 && text[0] == '#') {
        Take({at, at + 1}, kSubPremise, std::string(text.substr(1)));
      } else if (slash != text.npos && NumberFrom(at) != nullptr) {
        SplitAtSlash(at, slash);
      }
    }
    TakeOtherUnits();
  }

  // "3rd Floor" is floor 3.
  void TakeOrdinalFloor() {
    for (size_t at = 0; at < words_.size(); ++at) {
      if (!IsFree(at) || IsDigits(words_[at].key) || !GoesOn(at + 1)) continue;
      const Number* number = NumberFrom(at);
      const std::string* floor = tables_->units.Find(words_[at + 1].key);
      const bool is_floor = number != nullptr && number->counts == Counts::kFloor &&
                            NumberAt(at + 1) == number && floor != nullptr;
      if (is_floor) {
        Take({at, at + 2}, kSubPremise, *floor + ' ' + std::string(number->value));
      }
    }
  }

  // "2/14" and "Unit 2/14" are unit 2 of house 14.
  void SplitAtSlash(size_t at, size_t slash) {
    const std::string_view unit = words_[at].text.substr(0, slash);
    const std::string_view house = words_[at].text.substr(slash + 1);
    const Number* number =
        numbers_->At(static_cast<size_t>(house.data() - numbers_->Text().data()));
    if (number == nullptr || number->counts != Counts::kHouse) return;
    const bool has_word = at > 0 && IsFree(at - 1) && IsIn(tables_->units, at - 1);
    const std::string word = has_word ? *tables_->units.Find(words_[at - 1].key) + ' ' : "";
    Take({at - has_word, at + 1}, kSubPremise, word + std::string(unit));
    TakeHouse(at, *number, std::string(house));
    premise_ = at;
  }

  // With the letter behind it: "12 a".
  void TakeHouse(size_t at, const Number& number, std::string text = {}) {
    size_t end = at + 1;
    while (GoesOn(end) && NumberAt(end) == &number) ++end;
    if (house_numbers::IsAddition(numbers_->ReadBy(), number.addition)) {
      text.assign(number.value).append(number.addition);
    }
    Take({at, end}, kPremise, std::move(text));
  }

  struct HouseAndFirst {
    std::optional<size_t> house, first;  // the first number, which may be a unit's
  };
  // The last number in front of a street, or else the first: in "2, 16 High Street" the 2 is a
  // unit's. Those of "Route 66" and "Rue du 8 Mai" are part of the name.
  HouseAndFirst FindPremise() const {
    std::optional<size_t> first, beside_street;
    for (const Run run : FreeRuns()) {
      if (IsBehindFrenchPostcode(run)) break;
      std::optional<size_t> street;
      for (size_t at = run.first; at < run.end; ++at) {
        const bool names_route = at > run.first && IsIn(tables_->route_types, at - 1);
        if (IsHouse(at) && !names_route && (!street || IsNumberBehindFrenchStreet(*street, at))) {
          if (!first) first = at;
          if (at + 1 < run.end && LooksLikeStreet({at + 1, run.end})) beside_street = at;
        }
        if (Is(Country::kFrance) && !street && IsIn(tables_->street_types, at)) street = at;
      }
    }
    return {beside_street && !HasPostcodeShape(*first) ? beside_street : first, first};
  }

  // "Rue Exemple 12", but neither "Rue du 8 Mai 1945" nor "Allée 5".
  bool IsNumberBehindFrenchStreet(size_t street, size_t at) const {
    constexpr size_t kLongestNumber = 3;
    if (GoesOn(at + 1) && IsIn(tables_->street_types, at + 1)) return true;
    return at > street + 1 && !IsIn(tables_->links, at - 1) &&
           words_[at].key.size() <= kLongestNumber;
  }

  void TakePremise() {
    if (premise_) return;
    const auto [house, first] = FindPremise();
    if (!house) return;
    premise_ = house;
    // The 2 of "2, 16 High Street" and "2 Sample House, 16 High Street"
    if (first < house && !HasTaken(kSubPremise)) Take({*first, *first + 1}, kSubPremise);
    const size_t at = *house;
    if (Is(Country::kAustralia) && at > 0 && IsFree(at - 1) && words_[at - 1].key == "LOT") {
      return Take({at - 1, at + 1}, kPremise);
    }
    Is(Country::kFrance) ? TakeFrenchHouse(at) : TakeHouse(at, *NumberAt(at));
  }

  // The French data keep the "B" of 12B apart, like the "bis" of 12 bis.
  void TakeFrenchHouse(size_t at) {
    const std::string& key = words_[at].key;
    const size_t digits = IsOneLetter(key.substr(key.size() - 1)) ? key.size() - 1 : key.size();
    Take({at, at + 1}, kPremise, key.substr(0, digits));
    if (digits < key.size()) return Take({at, at + 1}, kPremiseSuffix, key.substr(digits));
    const bool letter_follows = GoesOn(at + 1) && IsOneLetter(words_[at + 1].key) &&
                                (!IsIn(tables_->street_types, at + 1) ||
                                 (GoesOn(at + 2) && IsIn(tables_->street_types, at + 2)));
    if (letter_follows || (GoesOn(at + 1) && IsIn(tables_->suffixes, at + 1))) {
      Take({at + 1, at + 2}, kPremiseSuffix);
    }
  }

  // Americans leave out the "Apt" of "200 Main St 5". The 5 of "200 Old Highway 5" is no unit.
  std::optional<size_t> FindBareUnit() const {
    if (!Is(Country::kUsa) || !premise_ || HasTaken(kSubPremise)) return {};
    const std::vector<Run> runs = FreeRuns();
    const std::optional<size_t> street = FindStreet(runs);
    if (!street) return {};
    for (const size_t end : EndsByType(runs[*street])) {
      const bool is_number = IsFree(end) && IsHouse(end);
      if (is_number && !IsIn(tables_->route_types, end - 1)) return end;
    }
    return {};
  }

  // --- Names, streets and towns.

  // Where a street that begins the run may end by its type, the last place first.
  std::vector<size_t> EndsByType(Run run) const {
    std::vector<size_t> ends;
    for (size_t at = run.end; at-- > run.first && !Is(Country::kFrance);) {
      const bool has_next = at + 1 < run.end;
      size_t end = at + 1;
      if (has_next && IsIn(tables_->route_types, at) && IsUnitNumber(words_[end].key)) {
        ++end;
      } else if (at == run.first || !IsIn(tables_->street_types, at)) {
        continue;
      }
      if (end < run.end && IsDirection(end)) ends.push_back(end + 1);
      ends.push_back(end);
    }
    return ends;
  }

  // Or the beginning of one at the end of the input.
  bool IsDirection(size_t at) const {
    return IsIn(tables_->directions, at) ||
           (at + 1 == words_.size() &&
            !house_numbers::DirectionBegunBy(numbers_->ReadBy(), words_[at].key).empty());
  }

  bool LooksLikeStreet(Run run) const {
    return Is(Country::kFrance) ? IsIn(tables_->street_types, run.first) : !EndsByType(run).empty();
  }

  // "Rue de la" would fit most of the streets in France, and so would the "Rue d'e" of Rue d'Essai,
  // as apostrophes do not count. With a place behind it, "Rue A" is a street.
  bool IsMereType(Run run) const {
    if (!Is(Country::kFrance) || !IsIn(tables_->street_types, run.first)) return false;
    if (run.end < words_.size()) return false;
    return std::all_of(words_.begin() + static_cast<ptrdiff_t>(run.first) + 1,
                       words_.begin() + static_cast<ptrdiff_t>(run.end), [this](const Word& word) {
                         std::string key = word.key;
                         std::erase(key, '\'');
                         return tables_->links.Has(key);
                       });
  }

  // "Saint Modèle les Bains", behind a street. 0 where the run ends with no such town.
  size_t StartOfLongTown(Run run) const {
    for (size_t at = run.end; Is(Country::kFrance) && at-- > run.first + 1;) {
      const std::string& key = words_[at].key;
      const bool is_saint = key == "SAINT" || key == "SAINTE" || key == "ST" || key == "STE";
      if (is_saint && !IsIn(tables_->links, at - 1)) return run.end - at > kLongestTown ? at : 0;
    }
    return 0;
  }

  std::vector<size_t> EndsOfStreet(Run run) const {
    std::vector<size_t> ends = EndsByType(run);
    const bool has_type = !ends.empty();
    const size_t shortest = Is(Country::kFrance) && LooksLikeStreet(run) ? 2 : 1;
    // A type may be part of the name, as in "Mill Road Hollow", or be one that we do not know.
    const size_t after = has_type ? ends.front() : run.first + shortest - 1;
    for (size_t town = 1; town <= kLongestTown && run.end > after + town; ++town) {
      const size_t end = run.end - town;
      const bool is_mere_number = town == 1 && IsDigits(words_[end].key);
      if (!is_mere_number && !IsIn(tables_->links, end - 1)) ends.push_back(end);
    }
    if (const size_t end = StartOfLongTown(run); end > after) ends.push_back(end);
    if (!has_type) ends.push_back(run.end);
    if (has_type && ends.front() == run.end && ends.size() > 1 &&
        IsIn(tables_->street_types, run.end - 1)) {
      std::rotate(ends.begin(), ends.begin() + 1, ends.end());
    }
    return ends;
  }

  void TakeName(Run run) {
    if (Is(Country::kFrance)) return Take(run, kAdditionalGeographicData);
    Take(run, IsIn(tables_->leading, run.first) ? kLeadingText : kPremiseName);
  }

  void TakePlaces(Type only_place) {
    const std::vector<Run> runs = FreeRuns();
    for (const Run& run : runs) {
      const bool is_last = &run == &runs.back();
      if (Is(Country::kNewZealand) && runs.size() > 1) {
        Take(run, is_last ? kTown : HasTaken(kPoBox) ? kLobby : kSuburb);
      } else {
        Take(run, only_place);
      }
    }
  }

  void Offer(std::vector<Reading>& readings) const {
    const bool has_box = HasTaken(kPoBox);
    if (Is(Country::kNewZealand)) {
      OfferWithPlace(has_box ? kLobbyOrTown : kSuburbOrTown, readings);
      if (has_box) OfferWithPlace(kTown, readings);
      OfferWithTwoPlaces(readings);
    } else {
      // The client searches no name with a place that may be a mere locality.
      const bool may_be_locality = Is(Country::kFrance) && (HasTaken(kStreet) || postcode_);
      OfferWithPlace(may_be_locality ? kPostalLocalityOrTown : kTown, readings);
    }
  }

  // "Beach Road Example Bay Sampleton" names a suburb and a town, though no comma says where they
  // meet. Only tried where the street's end is certain, so as to leave room for its other cuts.
  void OfferWithTwoPlaces(std::vector<Reading>& readings) const {
    constexpr size_t kLongestCity = 2;  // words
    const std::vector<Run> runs = FreeRuns();
    if (runs.size() != 1 || runs[0].first == 0) return;
    const Run run = runs[0];
    const bool follows_street =
        IsIn(tables_->street_types, run.first - 1) || IsIn(tables_->directions, run.first - 1);
    if (!follows_street && !words_[run.first].follows_comma && !HasTaken(kPoBox)) return;
    for (size_t town = 1; town <= kLongestCity && town < run.size(); ++town) {
      const bool is_mere_direction = town + 1 == run.size() && IsIn(tables_->directions, run.first);
      if (is_mere_direction) continue;  // "Queen Street East Sampleton" has no suburb East
      Line line = *this;
      line.words_[run.end - town].follows_comma = true;
      line.OfferWithPlace(kTown, readings);
    }
  }

  // Mere numbers or a lone beginning would keep the engine from trying the readings behind them.
  void OfferWithPlace(Type place, std::vector<Reading>& readings) const {
    Line line = *this;
    line.TakePlaces(place);
    Reading& pieces = line.pieces_;
    std::ranges::stable_sort(pieces, {}, &Piece::word);
    auto says_nothing = [&](const Piece& piece) {
      return piece.type == kPremise || piece.type == kSubPremise || piece.type == kPremiseSuffix ||
             (&piece == &pieces.back() && piece.text.size() < kShortestLoneWord);
    };
    auto is_same = [&](const Reading& other) {
      return std::ranges::equal(pieces, other, [](const Piece& a, const Piece& b) {
        return a.type == b.type && a.text == b.text;
      });
    };
    if (std::ranges::all_of(pieces, says_nothing) || std::ranges::any_of(readings, is_same)) return;
    if (readings.size() < kMostReadings) readings.push_back(std::move(pieces));
  }

  // "Anytown, 12 High Street": what stands before the street may as well be its place, and behind a
  // postcode most likely is.
  void OfferWithTownBefore(const std::vector<Run>& runs, std::vector<Reading>& readings) const {
    if (IsMereType(runs.back())) return;
    Line line = *this;
    line.Take(runs.back(), kStreet);
    line.Offer(readings);
  }

  // The run that has the street: the first that looks like one, else the first behind the number.
  std::optional<size_t> FindStreet(const std::vector<Run>& runs) const {
    std::optional<size_t> first;
    for (size_t i = 0; i < runs.size(); ++i) {
      if (IsBehindFrenchPostcode(runs[i])) break;
      if (premise_ && runs[i].first < *premise_) continue;
      if (LooksLikeStreet(runs[i])) return i;
      if (!first) first = i;
    }
    // "High Street 12 Anytown"
    for (size_t i = 0; premise_ && i < runs.size() && runs[i].first < *premise_; ++i) {
      if (runs[i].end == *premise_ && (!first || LooksLikeStreet(runs[i]))) return i;
    }
    return HasTaken(kPoBox) || HasTaken(kBox) ? std::nullopt : first;
  }

  void ReadRest(std::vector<Reading>& readings) {
    TakeBoxes();
    TakeUnits();
    TakePremise();
    // The number may also end the street's name, as in "County Road 5".
    if (const std::optional<size_t> unit = FindBareUnit()) {
      Line line = *this;
      line.Take({*unit, *unit + 1}, kSubPremise);
      line.ReadStreet(readings);
    }
    ReadStreet(readings);
  }

  void ReadStreet(std::vector<Reading>& readings) {
    const std::vector<Run> runs = FreeRuns();
    const std::optional<size_t> street = FindStreet(runs);
    if (!street) {
      const auto box = std::ranges::find(pieces_, kPoBox, &Piece::type);
      const size_t names_end = box != pieces_.end() ? box->word : 0;
      Line named = *this;
      for (const Run run : runs) {
        if (run.first < names_end) named.TakeName(run);
      }
      named.Offer(readings);
      // "Anytown PO Box 1": where no place follows the box, the one before it may be meant.
      if (named.FreeRuns().empty()) Offer(readings);
      return;
    }
    const Run run = runs[*street];
    // "Rue Exemple Paris 75011" has its town in front of the postcode, which few write so.
    const bool ends_with_town =
        Is(Country::kFrance) && run.end == postcode_ && DividedTownAt(run.end - 1) != nullptr;
    const bool ends_here =
        !ends_with_town && (*street + 1 < runs.size() || (Is(Country::kFrance) && postcode_));
    const bool may_follow_town = *street > 0 && *street + 1 == runs.size();
    if (may_follow_town && postcode_ == 0) OfferWithTownBefore(runs, readings);
    const Line before = *this;
    for (size_t i = 0; i < *street; ++i) TakeName(runs[i]);
    std::vector<size_t> ends = EndsOfStreet(run);
    if (ends_here) {
      // "Rue Haute Villexemple 96100"
      const bool may_end_with_town = run.end == postcode_ && run.end + 1 == words_.size();
      ends.resize(may_end_with_town ? ends.size() : 0);
      ends.insert(ends.begin(), run.end);
    }
    for (const size_t end : ends) {
      if (IsMereType({run.first, end})) continue;
      Line line = *this;
      line.Take({run.first, end}, kStreet);
      line.Offer(readings);
    }
    if (may_follow_town) before.OfferWithTownBefore(runs, readings);
    // "16 High St, Sample House"
    if (*street + 1 < runs.size() && MayNameBuilding(runs[*street + 1], false)) {
      OfferNamed({run.first, run.end}, runs[*street + 1], readings);
    }
    const size_t longest_town = ends_here ? 0 : kLongestTown;
    if (LooksLikeStreet(run)) return OfferWithNameBeside(run, longest_town, readings);
    OfferWithFrenchStreetBehind(run, longest_town, readings);
    // "Sample Savings Bank Anytown" names no street at all, and a French hamlet has none.
    if (premise_ && !Is(Country::kFrance)) return;
    for (size_t town = 0; town <= longest_town && town < run.size(); ++town) {
      const Run name{run.first, run.end - town};
      if (!premise_) OfferNamed({}, name, readings);
      if (!Is(Country::kFrance)) continue;
      Line line = *this;
      line.Take(name, kPostalLocality);
      line.Offer(readings);
    }
  }

  // Whether a building may stand behind its street: a lone word is rather a misspelt direction or a
  // town. American names are mostly those of firms, often called like the town that is meant.
  bool MayNameBuilding(Run name, bool town_follows) const {
    const bool may_lack_town = !HasTaken(kState) && !postcode_;
    return !Is(Country::kFrance) && !Is(Country::kUsa) && name.size() > 1 &&
           (town_follows || may_lack_town);
  }

  void OfferNamed(Run street, Run name, std::vector<Reading>& readings) const {
    Line line = *this;
    line.Take(street, kStreet);
    line.TakeName(name);
    line.Offer(readings);
  }

  // No comma parts the street from the building before it, as in "Sample House High Street", or in
  // France from the quarter behind it.
  void OfferWithNameBeside(Run run, size_t longest_town, std::vector<Reading>& readings) const {
    constexpr size_t kShortestName = 1;  // words
    constexpr size_t kShortestStreet = 2, kLongestStreet = 4;
    if (Is(Country::kFrance)) {
      const size_t quarter = FindQuarter(run);
      for (size_t town = 0; town <= longest_town && quarter + town < run.end; ++town) {
        OfferNamed({run.first, quarter}, {quarter, run.end - town}, readings);
      }
      // "14 rue de la Gare Boulangerie Dupont 96100 ...", but a short street is most likely whole.
      constexpr size_t kLeastOfFirm = 2, kLeastOfStreet = 3;
      const bool may_have_firm =
          quarter == run.end && longest_town == 0 && run.size() >= kLeastOfStreet + kLeastOfFirm;
      for (size_t size = kLeastOfFirm; may_have_firm && size + kLeastOfStreet <= run.size();
           ++size) {
        if (IsIn(tables_->links, run.end - size - 1)) continue;
        OfferNamed({run.first, run.end - size}, {run.end - size, run.end}, readings);
        break;
      }
      return;
    }
    // "16 High St Sample House Sampleton"
    size_t street_end = EndsByType(run).back();
    if (street_end < run.end && IsDirection(street_end)) ++street_end;
    const bool ends_with_name = MayNameBuilding({street_end, run.end}, longest_town == 0);
    for (size_t town = ends_with_name ? 0 : 1; town <= longest_town && street_end + town < run.end;
         ++town) {
      OfferNamed({run.first, street_end}, {street_end, run.end - town}, readings);
    }
    const size_t end = EndsByType(run).front();
    if (!premise_ && IsIn(tables_->lone_streets, end - 1) && end > run.first + kShortestName) {
      OfferNamed({end - 1, end}, {run.first, end - 1}, readings);
    }
    // "Main St North" is no North Street beside a building called Main.
    const size_t shortest = kShortestStreet + IsIn(tables_->directions, end - 1);
    for (size_t size = shortest; !premise_ && size <= kLongestStreet; ++size) {
      if (run.first + kShortestName + size > end) return;
      OfferNamed({end - size, end}, {run.first, end - size}, readings);
    }
  }

  // "Boulangerie Dupont Rue Haute". The 9e of "9e rue Haute" is no ordinal, but a house.
  void OfferWithFrenchStreetBehind(Run run, size_t longest_town,
                                   std::vector<Reading>& readings) const {
    size_t start = run.first + 1;
    auto begins_street = [&] {
      return IsIn(tables_->street_types, start) && !IsIn(tables_->links, start - 1);
    };
    if (!Is(Country::kFrance)) return;
    while (start < run.end && !begins_street()) ++start;
    const bool has_house = start == run.first + 1 && NumberFrom(run.first) != nullptr &&
                           IsDigits(words_[run.first].key.substr(0, 1));
    for (size_t town = 0; town <= longest_town && start + 1 + town < run.end; ++town) {
      Line line = *this;
      line.Take({start, run.end - town}, kStreet);
      has_house ? line.TakeFrenchHouse(run.first) : line.TakeName({run.first, start});
      line.Offer(readings);
    }
  }

  // Where a word such as "Quartier" stands behind the name of a street; else the end.
  size_t FindQuarter(Run run) const {
    for (size_t at = run.first + 2; at < run.end; ++at) {
      if (IsIn(tables_->quarters, at) && !IsIn(tables_->links, at - 1)) return at;
    }
    return run.end;
  }

  const Tables* tables_;
  const house_numbers::TypedNumbers* numbers_;
  std::vector<Word> words_;
  Reading pieces_;
  std::optional<size_t> postcode_, premise_;  // their words
};

}  // namespace

std::vector<Reading> Classify(std::string_view input, std::string_view data_set) {
  std::vector<Reading> readings;
  const std::string line = CloseUpSlashes(input);
  const house_numbers::TypedNumbers numbers(house_numbers::HabitsOf(data_set), line);
  if (const auto tables = TablesOf(data_set)) Line(numbers, *tables).Read(readings);
  return readings;
}

Type PrincipalType(const Reading& reading) {
  for (const Piece& piece : reading) {
    if (piece.type != kStreet) return piece.type;
  }
  return kStreet;
}

}  // namespace classifier
