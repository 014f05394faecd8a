#include "tools/lldbuild/list/building_reader.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/indexes/house_numbers/ordinals.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/listed_address.h"
#include "tools/lldbuild/list/notes.h"

namespace lldbuild {

namespace {

using house_numbers::Counts;
using house_numbers::Number;
using house_numbers::TypedNumbers;
using settings::WordKind;

bool HasLetters(std::string_view text) { return std::ranges::any_of(text, kernel::IsAnyLetter); }

std::string_view WithoutSigns(std::string_view name) {
  constexpr std::string_view kAround = " ,-/()";
  while (!name.empty() && kernel::IsAmong(name.front(), kAround)) name.remove_prefix(1);
  while (!name.empty() && kernel::IsAmong(name.back(), kAround)) name.remove_suffix(1);
  return name;
}

// As it is written, but "5 a" and "5/a" are 5a, and "5 - 7" is 5-7.
std::string HouseNumber(const Number& number) {
  std::string text(number.value);
  const bool is_letter = number.addition.size() == 1 && !kernel::IsDigit(number.addition[0]);
  if (number.last.empty() && (is_letter || number.addition.empty())) {
    return text.append(number.addition);
  }
  if (number.addition.empty()) return text.append("-").append(number.last);
  const bool has_blank = number.whole.find(' ') != number.whole.npos;
  return has_blank ? text.append(" ").append(number.addition) : std::string(number.whole);
}

// "Flat 2" for "Flat No. 2", "Unit B" for "Unit No. B", and "Hauptstr. 13" for "Hauptstr.13".
std::string WithNumbersApart(std::string_view part, const CountryWords& words) {
  std::string text;
  bool follows_unit = true, follows_route = false;
  while (!part.empty()) {
    std::string_view word = kernel::TakeWord(part);
    const size_t digits = kernel::SkipWhile(word, 0, [](char c) { return !kernel::IsDigit(c); });
    if (digits < word.size() && words.Streets().IsOneWord(word.substr(0, digits))) {
      text.append(text.empty() ? "" : " ").append(word.substr(0, digits));
      word.remove_prefix(digits);
    }
    const bool is_sign =
        follows_unit && words.Has(WordKind::kNumber, word) &&
        (kernel::IsDigit(kernel::CharAt(part, 0)) || kernel::WordEnd(part, 0) == 1);
    if (follows_route && word.starts_with('#')) word.remove_prefix(1);  // "RR #2"
    if (!is_sign) text.append(text.empty() ? "" : " ").append(word);
    follows_unit = words.Has(WordKind::kUnit, word) || words.Has(WordKind::kFloor, word);
    follows_route = words.Has(WordKind::kRoute, word);
  }
  return text;
}

// The numbers of a part, each with the text on both sides of it up to the next ones.
class PartNumbers {
 public:
  PartNumbers(const house_numbers::Habits& habits, std::string_view text)
      : numbers_(habits, text), text_(text) {}

  std::span<const Number> All() const { return numbers_.All(); }
  bool Has(Counts counts) const { return numbers_.Find(counts) != nullptr; }
  size_t StartOf(const Number& number) const {
    return static_cast<size_t>(number.whole.data() - text_.data());
  }
  size_t EndOf(const Number& number) const { return StartOf(number) + number.whole.size(); }
  std::string_view Before(const Number& number, size_t from = 0) const {
    return kernel::Trim(text_.substr(from, StartOf(number) - from));
  }
  std::string_view Behind(const Number& number) const {
    const bool is_last = &number == &All().back();
    const size_t next = is_last ? text_.size() : StartOf(*(&number + 1));
    return kernel::Trim(text_.substr(EndOf(number), next - EndOf(number)));
  }
  std::string_view Rest(size_t from) const { return kernel::Trim(text_.substr(from)); }

 private:
  const TypedNumbers numbers_;
  const std::string_view text_;
};

// The names of a row in their order: what stands before the street is the house, the rest a
// village.
class Names {
 public:
  // What speaks for a name to be the street, the weakest first.
  enum class Sign : uint8_t { kNone, kBehindNumberAndComma, kType, kBehindNumber, kColumn };

  explicit Names(const CountryWords& words) : words_(words) {}

  void Add(std::string_view name, Sign sign) {
    if (sign < Sign::kType && words_.Streets().HasType(name)) sign = Sign::kType;
    names_.push_back({std::string(name), sign});
  }
  // The number belongs to the name that was added last: "Q 7".
  void AddToLast(std::string_view number) { names_.back().text.append(" ").append(number); }
  // The same for a house with a number and a name, which lies in another one: "1 The Mews".
  void AddInFrontOfLast(std::string_view number) {
    names_.back().text.insert(0, std::string(number) + " ");
    names_.back().sign = Sign::kNone;
  }

  bool HasStreet() const { return Best() > Sign::kNone; }
  bool LastFollowsNumber() const {
    return !names_.empty() && names_.back().sign == Sign::kBehindNumber;
  }
  std::string_view Last() const {
    return names_.empty() ? std::string_view() : std::string_view(names_.back().text);
  }

  void Sort(ListedAddress& address) const {
    const size_t street = FindStreet(address);
    for (size_t i = 0; i < names_.size(); ++i) {
      const std::string& name = names_[i].text;
      if (i > street && IsRemark(name, names_[street].text)) {
        address.Lose(name, "it is a note");
        continue;
      }
      AppendPart(i < street    ? address.house
                 : i == street ? address.street
                               : address.locality,
                 name);
    }
  }

 private:
  struct Name {
    std::string text;
    Sign sign;
  };

  Sign Best() const {
    return names_.empty() ? Sign::kNone : std::ranges::max(names_, {}, &Name::sign).sign;
  }
  // Of names with a type the last one: "Mill Court, High Street".
  size_t FindStreet(const ListedAddress& address) const {
    const Sign best = Best();
    if (best == Sign::kNone) return address.number.empty() ? 1 : 0;
    const auto has_best = [&](const Name& name) { return name.sign == best; };
    if (best != Sign::kType) {
      return static_cast<size_t>(std::ranges::find_if(names_, has_best) - names_.begin());
    }
    size_t street = names_.size() - 1;
    while (!has_best(names_[street])) --street;
    return street;
  }
  // "key under the mat", where names have capitals.
  static bool IsRemark(std::string_view name, std::string_view street) {
    const auto is_small = [](char c) { return kernel::IsAnyLetter(c) && kernel::ToUpper(c) != c; };
    const bool has_capital =
        std::ranges::any_of(street, [&](char c) { return kernel::IsAnyLetter(c) && !is_small(c); });
    return has_capital && is_small(name.front()) && name.find(' ') != name.npos;
  }

  const CountryWords& words_;
  std::vector<Name> names_;
};

class BuildingReader {
 public:
  BuildingReader(std::span<const ListPart> parts, const ListCountry& country,
                 const CountryWords& words, ListedAddress& address)
      : parts_(parts), country_(country), words_(words), address_(address), names_(words) {
    has_own_house_ = std::ranges::count(parts, ColumnUse::kPremise, &ListPart::use) > 0;
    has_road_ = std::ranges::count(parts, ColumnUse::kRoad, &ListPart::use) > 0;
  }

  void Read() {
    for (const ListPart& part : parts_) {
      const std::string text = WithNumbersApart(WithoutOthers(part), words_);
      if (text.empty()) continue;
      if (country_.number_follows_street) {
        ReadBehindStreet(text, part.use);
      } else {
        ReadBeforeStreet(text, part);
      }
    }
    names_.Sort(address_);
    NameUnits();
  }

 private:
  using Sign = Names::Sign;
  struct Unit {
    std::string type, value;  // "Flat" and "2"
    bool may_be_house;        // a mere number
  };

  // What is left of a part without its box, a note, or the person who takes the letters in.
  std::string_view WithoutOthers(const ListPart& part) {
    std::string_view text = part.text;
    if (const auto box = words_.Boxes().Read(text)) {
      address_.box_element = box->element;
      AppendPart(address_.box, box->number);
      return box->rest;
    }
    // A date behind the street is none of the address.
    const bool has_date = names_.HasStreet() && !address_.number.empty() && NamesDate(text) &&
                          !words_.NamesPart(text) && !words_.Streets().HasType(text);
    size_t note = has_date || IsContact(text) ? text.size() : 0;
    if (part.use != ColumnUse::kRoad && words_.BeginsWithCareOf(text)) {
      // "c/o Jones 12 High Street", but "Bei der Kirche 5" is a street.
      const size_t digits = kernel::SkipWhile(text, 0, [](char c) { return !kernel::IsDigit(c); });
      if (digits == text.size() || !country_.number_follows_street) note = digits;
    }
    if (note > 0) {
      address_.Lose(kernel::Trim(text.substr(0, note)), "it is a note");
    }
    return text.substr(note);
  }

  void AddName(std::string_view name, Sign sign) {
    name = WithoutSigns(name);
    if (name.empty()) return;
    const bool is_part =
        sign < Sign::kType && words_.NamesPart(name) && !words_.Streets().HasType(name);
    if (is_part) return AppendPart(address_.part, name);
    names_.Add(name, sign);
  }

  // --- Where the number stands before the street.

  void ReadBeforeStreet(const std::string& text, const ListPart& part) {
    const PartNumbers numbers(habits_, text);
    const bool is_road = part.use == ColumnUse::kRoad;
    size_t end = 0;  // of what has been taken
    before_ = nullptr;
    bool has_house = false;
    for (const Number& number : numbers.All()) {
      if (number.counts == Counts::kNothing) continue;
      const std::string_view between = numbers.Before(number, end);
      if (IsOfName(number, between, numbers.Behind(number), part)) continue;
      end = numbers.EndOf(number);
      has_house |= TakeNumber(number, between, end < text.size(), has_house);
    }
    // The fields for houses hold no street when there is one for it.
    const bool may_be_road = part.use == ColumnUse::kLine || !has_road_;
    AddName(numbers.Rest(end), is_road            ? Sign::kColumn
                               : !may_be_road     ? Sign::kNone
                               : has_house        ? Sign::kBehindNumber
                               : is_behind_comma_ ? Sign::kBehindNumberAndComma
                                                  : Sign::kNone);
    is_behind_comma_ = has_house && numbers.Rest(end).empty();
  }

  // Whether the number is a part of the name around it, as the house has another one: the 67 of
  // "12345 67 Avenue NW", and the 7 of "99 Highway 7", "Concession Rd 7 E" and "Plot 7, 12 New
  // Road".
  bool IsOfName(const Number& number, std::string_view between, std::string_view behind,
                const ListPart& part) {
    if (number.counts != Counts::kHouse) return false;
    const StreetNames& streets = words_.Streets();
    const bool is_own = part.use == ColumnUse::kRoad && has_own_house_;
    if (!HasLetters(between) && streets.IsMereType(behind)) {
      const bool follows_number = before_ != nullptr && before_->word.empty();
      if (follows_number && before_->counts == Counts::kUnit) {
        // "5020 - 48 Street"
        address_.number = units_.back().value;
        units_.pop_back();
      }
      return follows_number || is_own || !address_.number.empty();
    }
    const bool ends_name = std::ranges::count_if(between, kernel::IsAnyLetter) > 1 &&
                           !JoinsHouses(between) &&
                           (behind.empty() || !streets.DirectionOf(behind).empty());
    // No number follows an American street: "Concession 4".
    const bool has_other = is_own || habits_.has_directions || !address_.number.empty();
    if (!ends_name || has_other) return ends_name;
    // "Plot 7, New Road", but "Rose House 14, High Street" has the number 14.
    const std::string_view last = between.substr(kernel::WordStart(between, between.size()));
    const bool may_have_house = words_.Has(WordKind::kBuilding, last) || streets.HasType(between);
    return std::ranges::any_of(PartsBehind(part), [&](const ListPart& next) {
      return BeginsWithHouse(next.text) || (!may_have_house && streets.HasType(next.text));
    });
  }
  std::span<const ListPart> PartsBehind(const ListPart& part) const {
    return parts_.subspan(static_cast<size_t>(&part - parts_.data()) + 1);
  }
  bool BeginsWithHouse(std::string_view text) const {
    const TypedNumbers numbers(habits_, text);
    return numbers.House() != nullptr && numbers.House()->whole.data() == text.data();
  }

  // "14 to 16" and "2 & 4"
  bool JoinsHouses(std::string_view between) const {
    return between == "-" || between == "&" || between == "+" ||
           kernel::EqualNoCase(between, "to") || words_.Has(WordKind::kAnd, between);
  }

  // Whether it is a house's.
  bool TakeNumber(const Number& number, std::string_view between, bool goes_on, bool has_house) {
    const Number* before = std::exchange(before_, &number);
    const bool is_unit = number.counts == Counts::kUnit;
    if (has_house && !is_unit && JoinsHouses(between)) {
      const std::string first = address_.number, last = HouseNumber(number);
      address_.number.append("-").append(last);
      if (between != "-" && !kernel::EqualNoCase(between, "to")) {
        address_.guesses.push_back(first + " & " + last + " to houses " + address_.number);
      }
      return true;
    }
    if (before != nullptr && before->counts == Counts::kUnit && between == "/") {
      AddBehindStroke(number);
      return true;
    }
    // "Basement Flat 14 High Street"
    const bool has_named_flat = number.counts != Counts::kHouse && !number.word.empty() &&
                                NamesFloor(between) && address_.number.empty() && goes_on;
    if (has_named_flat) {
      AppendPart(address_.part, std::string(between).append(" ").append(number.word));
      AddHouse(std::string(number.value));
      before_ = nullptr;  // it was no unit
      return true;
    }
    const std::string_view last_word = between.substr(kernel::WordStart(between, between.size()));
    const bool is_plot = words_.Has(WordKind::kPlot, number.word.empty() ? last_word : number.word);
    if (is_plot) {
      AppendPart(address_.plot, number.word.empty()
                                    ? std::string(between).append(" ").append(number.value)
                                    : std::string(number.whole));
      before_ = nullptr;
      return false;
    }
    AddName(between, Sign::kNone);
    if (number.counts == Counts::kHouse) {
      // "1 The Mews, 56 Grange Road"
      if (goes_on && !has_house && names_.LastFollowsNumber()) {
        names_.AddInFrontOfLast(std::exchange(address_.number, {}));
        address_.guesses.push_back(std::string(names_.Last()) + " to the name of number " +
                                   HouseNumber(number));
      }
      AddHouse(HouseNumber(number));
      return true;
    }
    if (is_unit) {
      units_.push_back(
          {words_.UnitType(number.word), std::string(number.value), number.word.empty()});
    } else {
      AppendPart(address_.part, number.whole);
    }
    return false;
  }

  // Whether a flat is called so without a number: "Basement", "Second Floor".
  bool NamesFloor(std::string_view words) const {
    const std::string_view last = words.substr(kernel::WordStart(words, words.size()));
    return !last.empty() &&
           (words_.Has(WordKind::kFloorName, last) || words_.Has(WordKind::kFloor, last) ||
            !house_numbers::WithOtherOrdinal(last).empty());
  }

  void AddHouse(std::string number) {
    std::string& house = address_.number;
    if (number == house) return;
    if (is_behind_stroke_) {
      // "2/1, 14 High Street": the first flat on the second floor
      units_.back().value.append("/").append(house);
      stroke_.clear();
    } else if (!house.empty() && !names_.HasStreet() && MayBeNeighbours(house, number)) {
      address_.guesses.push_back(house + ", " + number + " to houses " + house + "-" + number);
      number.insert(0, house + "-");
    } else if (!house.empty()) {
      const std::string both = house + ", " + number;
      // The number of the house is the one beside the street.
      if (names_.HasStreet()) std::swap(house, number);
      address_.guesses.push_back(both + " to flat " + house + " of " + number);
      units_.push_back({std::string(country_.flat), house, false});
    }
    is_behind_stroke_ = false;
    house = std::move(number);
  }

  // Of "12/14" and "12, 14" the first may be a flat, but hardly where the next house has the
  // second.
  bool MayBeNeighbours(std::string_view first, std::string_view second) const {
    const std::string_view last = first.substr(first.rfind('-') + 1);
    return !habits_.unit_goes_first && kernel::ToLong(second) - kernel::ToLong(last) == 2;
  }

  void AddBehindStroke(const Number& number) {
    Unit& unit = units_.back();
    std::string& house = address_.number;
    if (!house.empty()) {
      // "14 | Flat 2/1"
      unit.value.append("/").append(HouseNumber(number));
      return;
    }
    house = HouseNumber(number);
    is_behind_stroke_ = true;
    if (!unit.may_be_house || habits_.unit_goes_first) return;
    stroke_ = unit.value + "/" + house + " to ";
    if (!MayBeNeighbours(unit.value, number.value)) {
      stroke_ += "flat " + unit.value + " of " + house;
      return;
    }
    house.insert(0, unit.value + "-");
    stroke_ += "houses " + house;
    units_.pop_back();
    is_behind_stroke_ = false;
  }

  void NameUnits() {
    if (!stroke_.empty()) address_.guesses.push_back(stroke_);
    if (units_.empty()) return;
    address_.unit_type = units_.back().type;
    address_.unit = units_.back().value;
    units_.pop_back();
    for (const Unit& unit : units_) AppendPart(address_.part, unit.type + " " + unit.value);
    const bool has_house = !address_.number.empty() || !address_.house.empty();
    if (!has_house && address_.unit_type == country_.flat && !address_.street.empty()) {
      address_.guesses.push_back(address_.unit_type + " " + address_.unit +
                                 " to a flat without a house");
    }
  }

  // --- Where the number follows the street.

  void ReadBehindStreet(const std::string& text, ColumnUse use) {
    const bool is_road = use == ColumnUse::kRoad;
    // With the house in a column of its own, "Plein 1944" has none.
    if (is_road && has_own_house_) return AddName(text, Sign::kColumn);
    if (use == ColumnUse::kFlat) return AppendPart(address_.part, text);
    const PartNumbers numbers(habits_, text);
    const Number* house = FindHouse(numbers);
    const bool has_house = !address_.number.empty();
    if (house == nullptr) {
      // "OT Beispielhausen"
      std::string_view name = text;
      if (has_house && UseOfColumn(kernel::TakeWord(name)) == ColumnUse::kVillage) {
        return AppendPart(address_.locality, name);
      }
      const bool is_part = has_house || numbers.Has(Counts::kUnit) || numbers.Has(Counts::kFloor);
      return is_part ? AppendPart(address_.part, text)
                     : AddName(text, is_road ? Sign::kColumn : Sign::kNone);
    }
    const std::string_view before = numbers.Before(*house);
    const std::string_view behind = WithoutSigns(numbers.Rest(numbers.EndOf(*house)));
    if (has_house && !IsOfStreet(address_.number, names_.Last())) {
      address_.guesses.push_back(text + " to a part of number " + address_.number);
      return AppendPart(address_.part, text);
    }
    if (has_house) {
      // "Q 7, 24"
      names_.AddToLast(address_.number);
      address_.guesses.push_back(std::string(names_.Last()) + ", " + text + " to number " + text);
    }
    address_.number = HouseNumber(*house);
    AddName(before, Sign::kBehindNumber);
    // "5 Hauptstraße"
    if (names_.Last().empty() && words_.Streets().HasType(behind)) {
      return AddName(behind, Sign::kBehindNumber);
    }
    AppendPart(address_.part, behind);
  }

  // The first number, unless it belongs to the street: "Straße des 17. Juni 5", "Plein 1944 85".
  const Number* FindHouse(const PartNumbers& numbers) {
    const Number* house = nullptr;
    for (const Number& number : numbers.All()) {
      if (number.counts != Counts::kHouse) continue;
      if (house == nullptr) {
        house = &number;
        continue;
      }
      const std::string_view before = numbers.Before(*house), behind = numbers.Behind(*house);
      const bool is_named = behind.empty() && IsOfStreet(house->value, before);
      if (is_named) {
        address_.guesses.push_back(std::string(numbers.Rest(0)) + " to number " +
                                   std::string(number.whole));
      }
      const bool is_day = behind.starts_with('.') || before.empty();
      if (!is_named && !is_day) break;
      house = &number;
    }
    return house;
  }

  // The 1944 of "Plein 1944 85", the 12 of "Straße 12 5", and the 7 of "Q 7 24".
  bool IsOfStreet(std::string_view number, std::string_view name) const {
    constexpr int kFirstYear = 1500, kLastYear = 2099;
    const int value = kernel::ToLong(number);
    return (value >= kFirstYear && value <= kLastYear) || name.size() == 1 ||
           words_.Streets().IsMereType(name);
  }

  const std::span<const ListPart> parts_;
  const ListCountry& country_;
  const CountryWords& words_;
  const house_numbers::Habits& habits_ = house_numbers::HabitsOf(country_.data_set);
  ListedAddress& address_;
  bool has_own_house_ = false, has_road_ = false;  // in columns of their own
  Names names_;
  std::vector<Unit> units_;
  const Number* before_ = nullptr;  // the last number of the part that was taken
  bool is_behind_comma_ = false;    // the house's number ended the part before
  std::string stroke_;              // how "2/14" was read, which may be a flat or neighbours
  bool is_behind_stroke_ = false;   // whether the house may be a part of the last unit
};

}  // namespace

void ReadBuilding(std::span<const ListPart> parts, const ListCountry& country,
                  const CountryWords& words, ListedAddress& address) {
  BuildingReader(parts, country, words, address).Read();
}

}  // namespace lldbuild
