#include "tools/lldbuild/list/building_reader.h"

#include <algorithm>
#include <utility>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/house_and_units.h"
#include "tools/lldbuild/list/listed_address.h"
#include "tools/lldbuild/list/notes.h"
#include "tools/lldbuild/list/number_writings.h"
#include "tools/lldbuild/list/row_names.h"

namespace lldbuild {

namespace {

using house_numbers::Counts;
using house_numbers::Number;
using house_numbers::TypedNumbers;
using settings::WordKind;
using Sign = RowNames::Sign;

// Whether the number before the text is the 17 of "Straße des 17. Juni".
bool IsDay(std::string_view behind) { return behind.starts_with('.') && kernel::HasLetter(behind); }

class BuildingReader {
 public:
  BuildingReader(std::span<const ListPart> parts, const CountryWords& words, const ListNames& list,
                 ListedAddress& address)
      : parts_(parts),
        country_(words.Country()),
        words_(words),
        streets_(words.Streets()),
        address_(address),
        names_(words, list, address),
        house_(words, address),
        has_own_house_(HasHouseColumn(parts, country_)),
        roads_(std::ranges::count(parts, ColumnUse::kRoad, &ListPart::use)) {}

  void Read() {
    if (country_.number_follows_street) street_ = FindStreet();
    for (const ListPart& part : parts_) {
      const bool is_below_street = names_.HasStreet();
      const size_t losses = address_.losses.size();
      const std::string text = WithUsualNumbers(WithoutOthers(part), words_);
      if (country_.number_follows_street && !text.empty()) {
        ReadBehindStreet(text, part);
      } else if (!text.empty()) {
        ReadBeforeStreet(text, part);
      }
      address_.has_note_below_street |= is_below_street && address_.losses.size() > losses;
    }
    names_.Sort();
    house_.Finish();
    names_.DoubtHouse(has_own_house_);
  }

 private:
  std::string_view WithoutOthers(const ListPart& part);
  void AddName(std::string_view name, Sign sign);
  // Several texts in the column for the street tell by themselves which one it is.
  Sign SignOfColumn() const { return roads_ == 1 ? Sign::kColumn : Sign::kNone; }
  // Whether the part has the street alone, as its house has a column too.
  bool HasOwnHouse(ColumnUse use) const { return use == ColumnUse::kRoad && has_own_house_; }

  // Where the number stands before the street.
  void ReadBeforeStreet(std::string_view text, const ListPart& part);
  void AddNames(std::string_view rest, ColumnUse use, bool has_house);
  bool BeginsStreet(const Number& number, const PartNumbers& numbers, std::string_view between,
                    ColumnUse use);
  bool EndsName(const Number& number, const PartNumbers& numbers, std::string_view between,
                const ListPart& part) const;
  bool IsOfGroup(const PartNumbers& numbers) const;
  bool TakeNumber(const Number& number, std::string_view between, bool goes_on, bool has_house);
  bool TakePlot(const Number& number, std::string_view between, bool has_house);
  bool TakeBeside(const Number& number, std::string_view between);
  void TakeHouse(const Number& number, bool may_have_building);

  // Where it follows the street.
  const ListPart* FindStreet();
  int EvidenceOfStreet(const ListPart& part) const;
  void ReadBehindStreet(const std::string& text, const ListPart& part);
  void ReadBehindHouse(const std::string& text, const PartNumbers& numbers, const Number& next);
  void TakeHouse(const PartNumbers& numbers, const Number& house);
  bool AddPart(std::string_view text);
  std::string_view WithoutOwnHouse(std::string_view street) const;
  const Number* FindHouse(const PartNumbers& numbers, ColumnUse use);
  bool IsOfStreet(std::string_view number, std::string_view name) const;

  const std::span<const ListPart> parts_;
  const ListCountry& country_;
  const CountryWords& words_;
  const StreetNames& streets_;
  ListedAddress& address_;
  RowNames names_;
  HouseAndUnits house_;
  const bool has_own_house_;          // in a column
  const std::ptrdiff_t roads_;        // texts in the column for the street
  const ListPart* street_ = nullptr;  // the part with the street and its number
  const Number* before_ = nullptr;    // the last number of the part that was taken
  bool has_street_behind_ = false;    // the last number that was taken
  bool is_behind_comma_ = false;      // the house's number ended the part before
};

// What is left of a part without its box, a note, or the person who takes the letters in.
std::string_view BuildingReader::WithoutOthers(const ListPart& part) {
  const std::string_view text = names_.WithoutRemark(part.text, part.use);
  // "3 Bedroom cottage, 28 Mill Road" and "Mill House, Nether End, 3 bedrooms"
  const bool is_count = text.size() < part.text.size() && !text.empty() &&
                        !kernel::HasLetter(text) && part.use == ColumnUse::kLine &&
                        ((!country_.number_follows_street && !names_.Last().empty()) ||
                         std::ranges::any_of(parts_, [&](const ListPart& other) {
                           return &other != &part && kernel::IsDigit(other.text[0]);
                         }));
  if (is_count) {
    address_.LoseNote(text);
    return {};
  }
  const auto box = words_.Boxes().Read(text);
  const bool has_address =
      (names_.HasStreet() && !address_.number.empty()) || (street_ != nullptr && &part != street_);
  const bool is_mere_box = kernel::EqualNoCase(text.substr(0, kernel::WordEnd(text, 0)), "Box");
  if (box && (is_mere_box || has_address) &&
      (names_.IsRemark(box->rest, names_.Last()) || (is_mere_box && has_address))) {
    address_.LoseNote(text);  // "box 3 in the cellar"
    return {};
  }
  if (box) {
    address_.box_element = box->element;
    AppendPart(address_.box, box->number);
    const bool has_address_too = kernel::HasDigit(box->rest) || streets_.HasType(box->rest);
    if (has_address_too || box->rest.empty()) return box->rest;
    address_.Lose(box->rest, "it is the post office's");  // "Station A"
    return {};
  }
  const bool may_be_street = part.use == ColumnUse::kRoad && !names_.HasStreet() &&
                             text.substr(0, kernel::WordEnd(text, 0)).find('/') == text.npos;
  if (may_be_street || !words_.BeginsWithCareOf(text)) return text;
  // "c/o Jones 12 High Street", but "Bei der Kirche 5" is a street.
  const size_t digits = kernel::SkipWhile(text, 0, [](char c) { return !kernel::IsDigit(c); });
  if (digits < text.size() && country_.number_follows_street) {
    if (text.find('/') < digits) address_.doubt = "nothing tells where its street begins";
    return text;
  }
  address_.LoseNote(kernel::Trim(text.substr(0, digits)));
  return text.substr(digits);
}

void BuildingReader::AddName(std::string_view name, Sign sign) {
  name = WithoutSigns(name);
  if (name.empty()) return;
  const bool is_part = sign < Sign::kType && words_.IsPart(name) && !streets_.HasType(name);
  if (is_part) return AppendPart(address_.part, name);
  const bool is_firm =
      sign <= Sign::kNone && words_.Has(WordKind::kCompany, kernel::LastWord(name));
  if (is_firm) return AppendPart(address_.firm, name);
  // Where a street ends is told by the number behind it, or by a column that has nothing else.
  const bool is_whole = country_.number_follows_street || (sign == Sign::kColumn && has_own_house_);
  // "School Lane by the blue door"
  const bool follows_house = sign >= Sign::kBehindNumber && !is_whole;
  const size_t end = follows_house ? names_.EndOfStreet(name) : streets_.EndWithin(name);
  const std::string_view behind = kernel::Trim(name.substr(end));
  const bool is_note = names_.IsRemark(behind, name.substr(0, end)) && !words_.IsPart(behind);
  if (follows_house && !names_.KnowsEndOf(name.substr(0, end), behind)) {
    address_.doubt = "nothing tells where its street ends";
  }
  // "14 High Street Nether End" goes on, but "Mill Road Surgery" is a name.
  if (behind.empty() || !(is_note || follows_house)) return names_.Add(name, sign);
  names_.Add(kernel::Trim(name.substr(0, end)), sign);
  is_note ? address_.LoseNote(behind) : AddName(behind, Sign::kGoesOn);
}

// --- Where the number stands before the street.

void BuildingReader::ReadBeforeStreet(std::string_view text, const ListPart& part) {
  // A house may have its name in the column for flats, but what is neither is a note.
  const bool is_note = part.use == ColumnUse::kFlat && !words_.MayBeBehindHouse(text) &&
                       !names_.NamesBuilding(text) &&
                       (kernel::HasDigit(text) || names_.IsRemark(text, ""));
  if (is_note) return address_.LoseNote(text);
  const size_t floor = words_.EndOfFloor(text);
  AppendPart(address_.part, kernel::Trim(text.substr(0, floor)));
  text.remove_prefix(floor);
  if (text.empty()) return;
  const size_t point = std::min(text.find('.'), text.size());
  if (words_.IsPart(text) && kernel::IsDigit(kernel::CharAt(text, point + 1))) {
    return AppendPart(address_.part, text);  // "Suite 1.03"
  }
  const PartNumbers numbers(words_.Habits(), text);
  if (part.use == ColumnUse::kPremise && roads_ > 0 && IsOfGroup(numbers))
    return AddName(text, Sign::kNone);
  // "RR 2 Site 5 Box 12"
  const bool has_route = std::ranges::any_of(numbers.All(), [](const Number& number) {
    return number.counts == Counts::kNothing && kernel::IsAnyLetter(number.whole.front());
  });
  if (has_route && !kernel::IsDigit(text[0]) && !streets_.HasType(text)) {
    return AddName(text, Sign::kNone);
  }
  size_t end = 0, note = text.size();  // of what has been taken, and where a note begins
  bool has_house = false;
  before_ = nullptr;
  const std::string house = address_.number;
  const size_t known = names_.Size();
  for (const Number& number : numbers.All()) {
    if (number.counts == Counts::kNothing) continue;
    const std::string_view between = numbers.Before(number, end);
    note = names_.StartOfNote(text, end, number, numbers, has_house);
    if (note < text.size()) break;
    const bool is_of_name =
        number.counts == Counts::kHouse &&
        (BeginsStreet(number, numbers, between, part.use) ||
         EndsName(number, numbers, between, part) || (has_house && words_.PointsToNumber(between)));
    if (is_of_name) continue;
    end = numbers.EndOf(number);
    has_street_behind_ = streets_.HasType(numbers.Behind(number));
    has_house |= TakeNumber(number, between, end < text.size(), has_house);
  }
  if (note < text.size()) names_.LoseNote(text.substr(note));
  std::string_view rest = kernel::Trim(text.substr(end, note - end));
  // "37 or so" in a column for houses, but "Rose House, Nether End, 2 cats"
  const bool is_premise = part.use == ColumnUse::kPremise;
  const bool may_be_note = has_house && !words_.MayEndName(kernel::LastWord(rest)) &&
                           !words_.IsPart(rest) && (is_premise || !names_.Last().empty());
  if (may_be_note && names_.IsRemark(rest, names_.Last())) {
    if (!is_premise) {
      address_.number = house;
      names_.KeepFirst(known);  // without the "Round" of "Round 2 first call"
    }
    return address_.LoseNote(is_premise ? rest : text);
  }
  if (before_ != nullptr) names_.DoubtUnit(*before_, rest);
  AddNames(rest, part.use, has_house);
}

// What is left when the numbers are taken: the building, the street, or both.
void BuildingReader::AddNames(std::string_view rest, ColumnUse use, bool has_house) {
  const bool may_have_building = !has_house && !has_own_house_ && address_.number.empty();
  const size_t building = may_have_building ? words_.EndOfBuilding(rest) : 0;
  AddName(rest.substr(0, building), Sign::kNone);
  rest.remove_prefix(building);
  const bool follows_house = has_house && !names_.LastFollowsNumber();
  const bool is_road = use == ColumnUse::kRoad;
  // The fields for houses hold no street when there is one for it.
  const bool may_be_road = is_road || use == ColumnUse::kLine || roads_ == 0;
  AddName(rest, is_road && roads_ == 1                     ? Sign::kColumn
                : use == ColumnUse::kPremise && !has_house ? Sign::kHouse
                : !may_be_road                             ? Sign::kNone
                : follows_house                            ? Sign::kBehindNumber
                : is_behind_comma_                         ? Sign::kBehindNumberAndComma
                                                           : Sign::kNone);
  // But the number of "Mill Road 14, Nether End" has its street.
  const bool has_street = streets_.HasType(names_.Last()) && !names_.MayBeBuilding(names_.Last());
  is_behind_comma_ = has_house && rest.empty() && !has_street;
}

// Whether the number is the name of a street, as the house has another one: the 67 of
// "12345 67 Avenue NW".
bool BuildingReader::BeginsStreet(const Number& number, const PartNumbers& numbers,
                                  std::string_view between, ColumnUse use) {
  if (kernel::HasLetter(between) || !streets_.BeginsWithType(numbers.Behind(number))) return false;
  const bool follows_number = before_ != nullptr && before_->word.empty();
  if (follows_number && before_->counts == Counts::kUnit) {
    house_.TakeUnitForHouse();  // "5020 - 48 Street"
    before_ = nullptr;
  }
  return follows_number || HasOwnHouse(use) || !address_.number.empty();
}

// The same for a number that ends a name: the 7 of "99 Highway 7", "Concession Rd 7 E" and
// "Plot 7, 12 New Road".
bool BuildingReader::EndsName(const Number& number, const PartNumbers& numbers,
                              std::string_view between, const ListPart& part) const {
  const std::string_view behind = numbers.Behind(number);
  const bool is_at_end = behind.empty() || !streets_.DirectionOf(behind).empty();
  const bool has_name = std::ranges::count_if(between, kernel::IsAnyLetter) > 1;
  if (!is_at_end || !has_name || JoinsNumbers(between, words_)) return false;
  if (part.use == ColumnUse::kPremise && words_.PointsToNumber(between)) return false;  // "opp 14"
  const std::string_view last_word = kernel::LastWord(between);  // "Sykes St S 309"
  if (streets_.HasType(between) && !streets_.DirectionOf(last_word).empty()) return false;
  // No number follows an American street: "Concession 4".
  if (HasOwnHouse(part.use) || words_.Habits().has_directions || !address_.number.empty())
    return true;

  // "Plot 7, New Road" and "Rose House Cottage 4, New Road", but "Rose House 14" has the number 14.
  const std::string_view last = kernel::LastWord(between);
  const auto next = parts_.subspan(static_cast<size_t>(&part - parts_.data()) + 1);
  if (last == between) return !next.empty();  // "Croft 11, Nether End"
  if (part.use == ColumnUse::kPremise && roads_ > 0) return !words_.Has(WordKind::kBuilding, last);
  const bool may_have_house = kernel::EqualNoCase(last, "House") || streets_.HasType(between) ||
                              names_.KnowsStreet(between);
  if (!may_have_house) return !next.empty();  // "Beach hut 14, Castlegate"
  return std::ranges::any_of(next, [&](const ListPart& other) {
    const TypedNumbers others(words_.Habits(), other.text);
    return others.House() != nullptr && others.House()->whole.data() == other.text.data();
  });
}

// "2 Ivy Cottages" in a column for houses, but the number of "14 Rose Cottage" is the street's.
bool BuildingReader::IsOfGroup(const PartNumbers& numbers) const {
  if (numbers.All().size() != 1 || numbers.StartOf(numbers.All()[0]) > 0) return false;
  const std::string_view name = numbers.Behind(numbers.All()[0]);
  return kernel::HasLetter(name) && !words_.Has(WordKind::kBuilding, kernel::LastWord(name)) &&
         !words_.IsPart(name) && !names_.IsRemark(name, "");
}

// Returns whether it is a house's.
bool BuildingReader::TakeNumber(const Number& number, std::string_view between, bool goes_on,
                                bool has_house) {
  const Number* before = std::exchange(before_, &number);
  const bool is_unit = number.counts == Counts::kUnit;
  if (has_house && !is_unit && JoinsNumbers(between, words_)) {
    house_.AddLastHouse(HouseAndUnits::TextOf(number), !IsUpTo(between, words_));
    return true;
  }
  if (before != nullptr && before->counts == Counts::kUnit && between == "/") {
    house_.AddBehindStroke(number);
    return true;
  }
  // "Flats 1 to 3, 14 High Street"
  const bool is_last_unit = before != nullptr && before->counts == Counts::kUnit && !is_unit &&
                            !goes_on && between != "-" && JoinsNumbers(between, words_);
  if (is_last_unit) {
    house_.AddLastUnit(number);
    return false;
  }
  if (TakePlot(number, between, has_house)) return false;
  if (TakeBeside(number, between)) return false;

  const bool begins_address = (before == nullptr || !names_.IsRemark(between, "")) && !has_house &&
                              (is_unit || number.counts == Counts::kHouse) && goes_on;
  const bool has_word =  // "No. 14" and "#14"
      number.word == "#" || (!is_unit && kernel::IsAnyLetter(number.whole[0]));
  if (begins_address && !has_word) names_.DoubtNumber(between, has_street_behind_);
  // "Fire No 211 Mill Road"
  const bool has_sign = goes_on && ((number.word.empty() && kernel::IsAnyLetter(number.whole[0])) ||
                                    number.word == "#");
  const bool says_what = has_sign && !between.empty() && !names_.NamesHouse(between);
  if (says_what) {
    address_.LoseNote(between);
  } else {
    const bool is_street = streets_.HasType(between) || names_.KnowsStreet(between);
    const bool has_number = has_house || (!goes_on && is_street);
    AddName(between, has_number ? Sign::kBehindNumber : Sign::kNone);
  }
  if (is_unit && !says_what) {
    house_.AddUnit(number);
  } else if (number.IsWithinHouse() && !is_unit) {
    // "2nd storey" and "Floor 2", but "2 storeys" are its height
    const bool is_amount = kernel::IsDigit(number.whole[0]) &&
                           number.whole.starts_with(number.value) &&
                           number.whole.substr(number.value.size()).starts_with(' ');
    is_amount ? address_.LoseNote(number.whole) : AppendPart(address_.part, number.whole);
  } else {
    TakeHouse(number, goes_on && !has_house);
    return true;
  }
  return false;
}

// Whether the number is that of another house, "Rear of 22 High Street". "The Coach House r/o 22"
// has a name of its own, and "opp 22 High Street" is any house.
bool BuildingReader::TakeBeside(const Number& number, std::string_view between) {
  if (!words_.PointsToNumber(between)) return false;
  const std::string_view last = kernel::LastWord(between);
  const std::string_view building = kernel::Trim(between.substr(0, between.size() - last.size()));
  const std::string place = std::string(last).append(" ").append(number.whole);
  const bool is_beside = words_.Has(WordKind::kBeside, last);
  if (is_beside && building.empty()) address_.doubt = "it lies beside " + std::string(number.whole);
  if (is_beside && names_.NamesBuilding(building)) {
    AddName(building, Sign::kNone);
    address_.LoseNote(place);
  } else {
    AddName(std::string(building).append(building.empty() ? "" : " ").append(place), Sign::kNone);
  }
  before_ = nullptr;
  return true;
}

// Whether the number is that of a plot, "Lot 7 High Street", also where these have another name.
bool BuildingReader::TakePlot(const Number& number, std::string_view between, bool has_house) {
  const std::string_view counted = number.word.empty() ? kernel::LastWord(between) : number.word;
  // "Farm 643 Mill Road" and "Garage 7, Mill Road", but the bank of "Bank 14 Mill Road" has a house
  // there, and "Rose House 14" a name and a number.
  const bool is_mere_word =
      counted == between && (words_.Has(WordKind::kBuilding, counted) ||
                             (!has_street_behind_ && words_.Has(WordKind::kFirm, counted)));
  const bool is_plot = words_.Has(WordKind::kPlot, counted) ||
                       (number.counts == Counts::kHouse && is_mere_word) ||
                       (number.word.empty() && settings::IsKnownAnywhere(WordKind::kPlot, counted));
  if (!is_plot) return false;
  if (has_house || !address_.number.empty()) {
    address_.LoseNote(number.whole);  // "14 High Street, Pitch 12"
    return true;
  }
  const std::string_view word = number.word.empty() ? counted : std::string_view();
  AddName(between.substr(0, between.size() - word.size()), Sign::kNone);
  AppendPart(address_.plot, std::string(word).append(word.empty() ? "" : " ").append(number.whole));
  before_ = nullptr;
  return true;
}

void BuildingReader::TakeHouse(const Number& number, bool may_have_building) {
  const std::string house = house_.HouseOf(number);
  // "1 The Mews, 56 Grange Road", but "21 Castlegate / 4 High Street" are two houses.
  if (may_have_building && names_.LastFollowsNumber()) {
    const std::string other = address_.number + " " + std::string(names_.Last());
    const bool is_note = names_.IsRemark(names_.Last(), "");  // "2 dogs, 14 High Street"
    if (!is_note && !names_.NamesBuilding(other)) address_.doubt = other + " may be another house";
    names_.AddToLast(std::exchange(address_.number, {}), Sign::kNone);
    address_.guesses.push_back(std::string(names_.Last()) + " to a name within number " + house);
  }
  house_.AddHouse(house, names_.HasStreet());
}

// --- Where the number follows the street.

// "Hinterhaus", "links" and "3 hoog", but neither "verzogen" nor "Klingel 3". "Musterdorf" is what
// the other rows say.
bool BuildingReader::AddPart(std::string_view text) {
  const std::string_view village = VillageNamedIn(text);  // "OT Beispielhausen"
  const bool is_part = village.empty() && words_.MayBeBehindHouse(text);
  if (is_part) {
    AppendPart(address_.part, text);
  } else if (!village.empty()) {
    AppendPart(address_.locality, village);
  } else if (kernel::HasDigit(text) || names_.IsRemark(text, "")) {
    names_.LoseNote(text);
  } else {
    AppendPart(address_.behind_street, text);
  }
  return is_part;
}

// What tells that the number of a part stands behind a street: its words, "Rheinstr. 1", other
// rows, both, or nothing, "Halle 2". -1 if there is no such number.
int BuildingReader::EvidenceOfStreet(const ListPart& part) const {
  const std::string text = WithUsualNumbers(part.text, words_);
  const PartNumbers numbers(words_.Habits(), text);
  int most = -1;
  for (const Number& number : numbers.All()) {
    const std::string_view name = numbers.Before(number);
    const bool may_be_house = number.counts == Counts::kHouse && kernel::HasLetter(name) &&
                              !IsDay(numbers.Behind(number)) && !words_.MayBeBehindHouse(text);
    if (!may_be_house) continue;
    const int by_words = names_.IsStreet(name) ? (part.use == ColumnUse::kFlat ? 2 : 3) : 0;
    most = std::max(most, by_words + (names_.RowsOfStreet(name) > 0 ? 1 : 0));
  }
  return most;
}

// Of "Halle 2, Rheinstr. 1" the second part.
const ListPart* BuildingReader::FindStreet() {
  const ListPart* street = nullptr;
  int most = -1, numbered = 0;
  for (const ListPart& part : parts_) {
    const int evidence = HasOwnHouse(part.use) ? -1 : EvidenceOfStreet(part);
    numbered += evidence >= 0 ? 1 : 0;
    if (evidence <= most) continue;
    most = evidence;
    street = &part;
  }
  if (numbered > 1 && most == 0) address_.doubt = "nothing tells which is its street";
  return street;
}

void BuildingReader::ReadBehindStreet(const std::string& text, const ListPart& part) {
  const ColumnUse use = part.use;
  if (HasOwnHouse(use)) return AddName(WithoutOwnHouse(text), SignOfColumn());
  if (street_ != nullptr && &part < street_ && use != ColumnUse::kFlat) {
    return AddName(text, Sign::kNone);
  }
  if (use == ColumnUse::kFlat && &part != street_) {
    AddPart(text);
    return;
  }
  const PartNumbers numbers(words_.Habits(), text);
  const Number* house = FindHouse(numbers, use);
  const bool has_house = !address_.number.empty();
  if (house == nullptr) {
    const bool is_part = has_house || !VillageNamedIn(text).empty() || numbers.Has(Counts::kUnit) ||
                         numbers.Has(Counts::kFloor);
    if (is_part) {
      AddPart(text);
      return;
    }
    return AddName(text, use == ColumnUse::kRoad ? SignOfColumn() : Sign::kNone);
  }

  if (has_house) {
    ReadBehindHouse(text, numbers, *house);
  } else {
    TakeHouse(numbers, *house);
  }
}

// What follows the number of a house and has one, too.
void BuildingReader::ReadBehindHouse(const std::string& text, const PartNumbers& numbers,
                                     const Number& next) {
  const std::string last(names_.Last());
  const bool is_next_house = last.size() > 1 && numbers.Before(next).empty() &&
                             house_.MayBeNeighbours(address_.number, next.value);
  if (is_next_house) return house_.AddLastHouse(HouseAndUnits::TextOf(next), true);
  if (IsOfStreet(address_.number, last)) {  // "Q 7, 24"
    names_.AddToLast(std::exchange(address_.number, {}), Sign::kBehindNumber);
    address_.guesses.push_back(std::string(names_.Last()) + ", " + text + " to number " + text);
    TakeHouse(numbers, next);
  } else if (AddPart(text)) {
    address_.guesses.push_back(text + " to a part of number " + address_.number);
  }
}

void BuildingReader::TakeHouse(const PartNumbers& numbers, const Number& house) {
  address_.number = house_.HouseOf(house);
  // "Haus Nr. 7" is in no street.
  std::string_view street = numbers.Before(house);
  const std::string_view sign = kernel::LastWord(street);
  if (words_.Has(WordKind::kNumber, sign)) street.remove_suffix(sign.size());  // "Plein 1813 nr 4"
  const size_t start = names_.StartOfStreet(street);
  AddName(street.substr(0, start), Sign::kNone);
  street.remove_prefix(start);
  if (!words_.Has(WordKind::kBuilding, street)) AddName(street, Sign::kBehindNumber);
  size_t end = numbers.EndOf(house);
  for (const Number& next : numbers.All()) {
    if (&next <= &house) continue;
    // "5 + 7", "5 u. 7" and "5/7", but "5/3" is a part of number 5
    const std::string_view between = numbers.Before(next, end);
    const bool is_pair = between == "/" && house_.MayBeNeighbours(address_.number, next.value);
    const bool is_greater = kernel::ToLong(next.value) > kernel::ToLong(house.value);
    const bool is_next =
        is_pair || (next.counts == Counts::kHouse && is_greater && JoinsNumbers(between, words_)) ||
        words_.Has(WordKind::kAnd, next.word);
    if (!is_next) break;
    house_.AddLastHouse(HouseAndUnits::TextOf(next), true);
    end = numbers.EndOf(next);
  }
  const std::string_view behind = WithoutSigns(numbers.Rest(end));
  const bool has_street = streets_.HasType(behind);
  if (has_street && names_.HasStreet() && !names_.IsStreet(street)) {  // "Flst. 214/3 Hauptstr."
    address_.doubt = "nothing tells which is its street";
  }
  if (has_street && !names_.HasStreet()) {  // "5 Hauptstraße"
    AddName(behind, Sign::kBehindNumber);
  } else if (!behind.empty() && !AddPart(behind) && house.HasLetterApart()) {
    address_.number = house.value;  // "Kerkstraat 13 1 wit"
  }
}

// "Hauptstr." for a "Hauptstr. 5" beside the column with the 5, but "Plein 1944" is called so.
std::string_view BuildingReader::WithoutOwnHouse(std::string_view street) const {
  const auto house = std::ranges::find(parts_, ColumnUse::kPremise, &ListPart::use);
  const bool is_same = kernel::LastWord(street) == house->text;
  return is_same ? kernel::Trim(street.substr(0, street.size() - house->text.size())) : street;
}

// The first number, unless it belongs to the street: "Straße des 17. Juni 5", "Plein 1944 85".
const Number* BuildingReader::FindHouse(const PartNumbers& numbers, ColumnUse use) {
  const bool may_begin_street = use != ColumnUse::kPremise && names_.Last().empty();
  const Number* house = nullptr;
  for (const Number& number : numbers.All()) {
    if (number.counts != Counts::kHouse || IsDay(numbers.Behind(number))) continue;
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
    const bool begins_street = before.empty() && may_begin_street;
    const bool follows_street =  // "Heim Abendruh Zi. 12 Hauptstr. 4"
        !streets_.HasType(before) &&
        streets_.HasType(numbers.Before(number, numbers.EndOf(*house)));
    const bool has_sign =  // "An der B 7 Nr. 12"
        words_.Has(WordKind::kNumber, behind) ||
        (behind.empty() && kernel::HasLetter(number.whole.substr(0, 1)));
    if (!is_named && !begins_street && !has_sign && !follows_street) break;
    house = &number;
  }
  return house;
}

// The 1944 of "Plein 1944 85", the 12 of "Straße 12 5", and the 7 of "Q 7 24".
bool BuildingReader::IsOfStreet(std::string_view number, std::string_view name) const {
  constexpr int kFirstYear = 1500, kLastYear = 2099;
  const int value = kernel::ToLong(number);
  const bool may_be_year = !name.empty() && value >= kFirstYear && value <= kLastYear;
  return may_be_year || name.size() == 1 || streets_.IsMereType(name);
}

}  // namespace

void ReadBuilding(std::span<const ListPart> parts, const CountryWords& words, const ListNames& list,
                  ListedAddress& address) {
  BuildingReader(parts, words, list, address).Read();
}

}  // namespace lldbuild
