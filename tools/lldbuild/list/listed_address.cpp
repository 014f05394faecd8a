#include "tools/lldbuild/list/listed_address.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/input/input_file.h"

namespace lldbuild {

namespace {

using house_numbers::Counts;
using house_numbers::Number;

using enum ListColumns::Use;

// By their base letters: "Post code" and "Address line 2" are here too, and the ß of "Straße" is
// one.
constexpr struct {
  std::string_view name;
  ListColumns::Use use;
} kColumnNames[] = {{"company", kFirm},
                    {"organisation", kFirm},
                    {"organization", kFirm},
                    {"firm", kFirm},
                    {"business", kFirm},
                    {"subbuilding", kFlat},
                    {"house", kPremise},
                    {"door", kPremise},
                    {"civic", kPremise},
                    {"building", kPremise},
                    {"premise", kPremise},
                    {"property", kPremise},
                    {"streetnumber", kPremise},
                    {"numberfirst", kPremise},
                    {"streetno", kPremise},
                    {"bldg", kPremise},
                    {"address", kLine},
                    {"addressline", kLine},
                    {"postaladdress", kLine},
                    {"line", kLine},
                    {"streetaddress", kLine},
                    {"street", kRoad},
                    {"streettype", kRoadPart},
                    {"streettypecode", kRoadPart},
                    {"streetsuffix", kRoadPart},
                    {"streetdirection", kRoadPart},
                    {"roadtype", kRoadPart},
                    {"road", kRoad},
                    {"thoroughfare", kRoad},
                    {"locality", kVillage},
                    {"dependentlocality", kVillage},
                    {"village", kVillage},
                    {"suburb", kVillage},
                    {"district", kVillage},
                    {"town", kTown},
                    {"city", kTown},
                    {"posttown", kTown},
                    {"municipality", kTown},
                    {"postcode", kCode},
                    {"post", kCode},
                    {"p", kCode},
                    {"postalcode", kCode},
                    {"pcode", kCode},
                    {"postal", kCode},
                    {"zip", kCode},
                    {"zipcode", kCode},
                    {"eircode", kCode},
                    {"province", kCounty},
                    {"prov", kCounty},
                    {"state", kCounty},
                    {"territory", kCounty},
                    {"stateabbreviation", kCounty},
                    {"county", kCounty},
                    // German
                    {"firma", kFirm},
                    {"adresszusatz", kFlat},
                    {"zusatz", kFlat},
                    {"haus", kPremise},
                    {"adresse", kLine},
                    {"anschrift", kLine},
                    {"strase", kRoad},
                    {"strasse", kRoad},
                    {"str", kRoad},
                    {"ortsteil", kVillage},
                    {"ort", kTown},
                    {"stadt", kTown},
                    {"wohnort", kTown},
                    {"wohnungs", kFlat},
                    {"plz", kCode},
                    {"postleitzahl", kCode},
                    // Dutch
                    {"bedrijf", kFirm},
                    {"bedrijfsnaam", kFirm},
                    {"toevoeging", kFlat},
                    {"toev", kFlat},
                    {"huisletter", kFlat},
                    {"huisnummertoevoeging", kFlat},
                    {"huis", kPremise},
                    {"adres", kLine},
                    {"straat", kRoad},
                    {"openbareruimte", kRoad},
                    {"plaats", kTown},
                    {"woonplaats", kTown},
                    {"stad", kTown},
                    // French
                    {"entreprise", kFirm},
                    {"societe", kFirm},
                    {"civique", kPremise},
                    {"rue", kRoad},
                    {"ville", kTown},
                    {"municipalite", kTown},
                    {"codepostal", kCode}};

// It is the house's, unless the name speaks of a unit: "Apartment No".
bool SaysNumber(std::string_view word) {
  return word == "n" || word == "nummer" || house_numbers::NamesNumber(word);
}

ListColumns::Use UseOfWord(std::string_view word) {
  const auto* found =
      std::ranges::find(kColumnNames, word, [](const auto& row) { return row.name; });
  if (found != std::end(kColumnNames)) return found->use;
  if (SaysNumber(word)) return kPremise;
  if (house_numbers::NamesUnit(word) || house_numbers::NamesFloor(word)) return kFlat;
  for (std::string_view ending : {"name", "naam", "number", "nummer", "no", "nr"}) {
    if (word.size() == ending.size() || !word.ends_with(ending)) continue;
    const ListColumns::Use use = UseOfWord(word.substr(0, word.size() - ending.size()));
    if (use == kFlat || use == kPremise || ending.starts_with("na")) return use;
  }
  return kUnused;
}

// Lower case without accents: "StreetName", "P/code" and "Unit #" have two words.
std::vector<std::string> WordsOf(std::string_view name) {
  std::vector<std::string> words = {""};
  char last = ' ';
  for (char c : name) {
    const bool starts_word = kernel::ToLower(c) != c && kernel::ToUpper(last) != last;
    if (!kernel::IsAnyLetter(c) || starts_word) words.emplace_back();
    last = c;
    if (kernel::IsAnyLetter(c)) {
      words.back() += kernel::ToLower(kernel::FoldUpper(c));
    } else if (c == '#') {
      words.back() = "no";
      words.emplace_back();
    } else if (kernel::IsAmong(c, "/+&,")) {
      words.back() = "and";
      words.emplace_back();
    }
  }
  std::erase(words, "");
  return words;
}

// Also of "Straße und Hausnr.", "Huisnr. + toev.", "PLZ / Ort" and "Suburb/Town". A street with its
// house is a line, and a postcode with its town is read like a town that begins with one.
ListColumns::Use UseOf(std::string_view name) {
  constexpr std::string_view kJoin[] = {"and", "or", "with", "und", "u",    "oder",
                                        "mit", "en", "et",   "met", "inkl", "incl"};
  constexpr std::string_view kSayNothing[] = {"of",   "d",       "de",      "name",       "code",
                                              "full", "billing", "mailing", "residential"};
  constexpr struct {
    ListColumns::Use one, other, both;
  } kPairs[] = {{kRoad, kPremise, kLine}, {kRoad, kFlat, kLine},      {kRoad, kLine, kLine},
                {kLine, kPremise, kLine}, {kLine, kFlat, kLine},      {kCode, kTown, kTown},
                {kVillage, kTown, kTown}, {kPremise, kFlat, kPremise}};
  ListColumns::Use use = kNameless;  // until a word has told
  bool is_number = false, is_joined = false, has_parts = false;
  std::string letters;

  for (const std::string& word : WordsOf(name)) {
    letters += word;
    if (std::ranges::count(kSayNothing, word) > 0) continue;
    if (std::ranges::count(kJoin, word) > 0) {
      is_joined = has_parts = true;
      continue;
    }
    const ListColumns::Use next = UseOfWord(word);
    const bool is_unit_number =
        !is_joined && ((use == kFlat && SaysNumber(word)) || (is_number && next == kFlat));
    const auto* pair = std::ranges::find_if(kPairs, [&](const auto& each) {
      return (use == each.one && next == each.other) || (use == each.other && next == each.one);
    });
    is_number = use == kNameless && SaysNumber(word);
    if (is_unit_number) {
      use = kFlat;
    } else if (pair != std::end(kPairs)) {
      use = pair->both;
    } else if (use != next) {
      use = use == kNameless ? next : kUnused;
    }
    is_joined = false;
  }

  const ListColumns::Use whole = has_parts ? kUnused : UseOfWord(letters);
  return whole != kUnused || use == kNameless ? whole : use;
}

// "Suite" for a column "Suite no.", whose fields hold mere numbers.
std::string UnitWordOf(std::string_view name) {
  for (const std::string& word : WordsOf(name)) {
    if (house_numbers::NamesUnit(word) || house_numbers::NamesFloor(word)) return word;
  }
  return {};
}

void AppendPart(std::string& text, std::string_view added) {
  if (!text.empty() && !added.empty()) text += ", ";
  text += added;
}

int ValueOf(std::string_view digits) {
  int value = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), value);
  return value;
}

std::string UnitType(std::string_view word, const ListCountry& country) {
  constexpr std::string_view kFlats[] = {"",      "#",         "U",      "FLAT", "FLT",
                                         "APT",   "APARTMENT", "APP",    "APPT", "APPARTEMENT",
                                         "UNITE", "UNIT\xC9",  "WOHNUNG"};
  std::string type = kernel::Upper(word);
  if (std::ranges::count(kFlats, type) > 0) return std::string(country.flat);
  return type.substr(0, 1) + kernel::Lower(type.substr(1));
}

// Whether a flat is called so without a number, as in "Basement Flat 14 High Street".
bool NamesFlat(std::string_view words) {
  constexpr std::string_view kNames[] = {"BASEMENT", "GARDEN", "GROUND", "FIRST",  "SECOND",
                                         "THIRD",    "TOP",    "ATTIC",  "UPPER",  "LOWER",
                                         "FRONT",    "REAR",   "MIDDLE", "STUDIO", "FLOOR"};
  const std::string last = kernel::Upper(words.substr(kernel::WordStart(words, words.size())));
  return std::ranges::count(kNames, last) > 0;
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

// The 12 of "P.O. Box 12".
std::string_view BoxOf(std::string_view part) {
  const size_t number = kernel::WordStart(part, part.size());
  std::string before;
  for (char c : part.substr(0, number)) {
    if (kernel::IsDigit(c)) return {};
    if (kernel::IsLetter(c)) before += kernel::ToUpper(c);
  }
  constexpr std::string_view kBoxes[] = {"POBOX", "CP", "CASEPOSTALE", "POSTFACH", "POSTBUS"};
  return std::ranges::count(kBoxes, before) > 0 ? part.substr(number) : std::string_view();
}

// "RD 2" for "R.D. 2" and "Rural Delivery 2", a round of the post; empty for what is none.
std::string RoundOf(std::string_view place) {
  const size_t number = kernel::SkipBackWhile(place, place.size(), kernel::IsDigit);
  std::string before;
  for (char c : place.substr(0, number)) {
    if (kernel::IsAnyLetter(c)) before += kernel::ToUpper(c);
  }
  const bool is_round = number < place.size() && (before == "RD" || before == "RURALDELIVERY");
  return is_round ? std::string("RD ").append(place.substr(number)) : std::string();
}

// "Flat 2" for "Flat No. 2", and "Unit B" for "Unit No. B".
std::string WithoutNumberSigns(std::string_view part) {
  std::string text;
  while (!part.empty()) {
    const std::string_view word = kernel::TakeWord(part);
    const bool is_sign =
        (kernel::EqualNoCase(word, "No") || kernel::EqualNoCase(word, "No.")) &&
        (kernel::IsDigit(kernel::CharAt(part, 0)) || kernel::WordEnd(part, 0) == 1);
    if (!is_sign) text.append(text.empty() ? "" : " ").append(word);
  }
  return text;
}

// The postcode that begins or ends the text is taken off it.
std::string TakePostcode(std::string& text, const ListCountry& country) {
  size_t start = text.size();
  for (int words = 0; words < 2; ++words) {
    start = kernel::WordStart(text, kernel::SkipBackWhile(text, start, kernel::IsSpace));
    const std::string code = country.PostcodeOf(std::string_view(text).substr(start));
    if (code.empty()) continue;
    text.resize(start);
    kernel::TrimInPlace(text);
    return code;
  }
  size_t end = 0;
  for (int words = 0; words < 2; ++words) {
    end = kernel::WordEnd(text, kernel::SkipBlanks(text, end));
    // A sheet that joins "01067" and "Dresden" writes "1067 Dresden".
    const std::string_view first = std::string_view(text).substr(0, end);
    const std::string code =
        country.number_follows_street ? country.PostcodeInColumn(first) : country.PostcodeOf(first);
    if (code.empty()) continue;
    text.erase(0, end);
    kernel::TrimInPlace(text);
    return code;
  }
  return {};
}

// Takes the parts of an address between commas, from the flat to the place below the town.
class PartReader {
 public:
  // The house may have a column of its own.
  PartReader(ListedAddress& address, const ListCountry& country, const StreetNames& streets,
             bool has_own_house)
      : address_(address), country_(country), streets_(streets), has_own_house_(has_own_house) {}

  // The fields for houses hold no street when there is one for it.
  void Read(std::string_view written, bool is_road, bool may_be_road) {
    if (const std::string_view box = BoxOf(written); !box.empty()) {
      AppendPart(address_.box, box);
      return;
    }
    const std::string part = WithoutNumberSigns(written);
    const house_numbers::TypedNumbers numbers(habits_, part);
    if (country_.number_follows_street) return ReadBehindStreet(numbers, is_road);
    const std::string_view text = part;
    const auto start_of = [&](const Number& number) {
      return static_cast<size_t>(number.whole.data() - text.data());
    };
    size_t end = 0;  // of what has been taken
    bool has_house = false;
    const Number* before = nullptr;
    for (const Number& number : numbers.All()) {
      if (number.counts == Counts::kNothing) continue;
      const size_t start = start_of(number);
      const std::string_view between = kernel::Trim(text.substr(end, start - end));
      const bool is_last = &number == &numbers.All().back();
      const size_t next = is_last ? text.size() : start_of(*(&number + 1));
      if (IsOfStreet(number, between, text.substr(start, next - start), is_road)) continue;
      end = start + number.whole.size();
      const bool is_unit = number.counts == Counts::kUnit;
      const bool is_behind_unit = before != nullptr && before->counts == Counts::kUnit;
      const bool has_named_flat = number.counts != Counts::kHouse && !number.word.empty() &&
                                  NamesFlat(between) && address_.number.empty() &&
                                  end < text.size();
      before = &number;
      if (has_house && !is_unit && (between == "-" || kernel::EqualNoCase(between, "to"))) {
        address_.number.append("-").append(HouseNumber(number));
      } else if (has_house && !is_unit && between == "&") {
        const std::string first = address_.number, last = HouseNumber(number);
        address_.number.append("-").append(last);
        address_.doubts.push_back(first + " & " + last + " to houses " + address_.number);
      } else if (is_behind_unit && between == "/") {
        AddBehindStroke(number);
        has_house = true;
      } else if (has_named_flat) {
        AppendPart(address_.part, std::string(between).append(" ").append(number.word));
        AddHouse(std::string(number.value));
        has_house = true;
        before = nullptr;  // it was no unit
      } else {
        AddName(between, false);
        if (number.counts == Counts::kHouse) {
          AddHouse(HouseNumber(number));
          has_house = true;
        } else if (is_unit) {
          units_.push_back(
              {UnitType(number.word, country_), std::string(number.value), number.word.empty()});
        } else {
          AppendPart(address_.part, number.whole);
        }
      }
    }
    AddName(text.substr(end), is_road || (has_house && may_be_road));
  }

  // Which of the names is the street: what stands before it is the house, the rest a village.
  void Finish() {
    size_t street = FindStreet();
    for (size_t i = 0; i < names_.size(); ++i) {
      std::string& element = i < street    ? address_.house
                             : i == street ? address_.street
                                           : address_.locality;
      AppendPart(element, names_[i]);
    }
    if (!stroke_.empty()) address_.doubts.push_back(stroke_);
    if (units_.empty()) return;
    address_.unit_type = units_.back().type;
    address_.unit = units_.back().value;
    units_.pop_back();
    for (const Unit& unit : units_) AppendPart(address_.part, unit.type + " " + unit.value);
    const bool has_house = !address_.number.empty() || !address_.house.empty();
    if (!has_house && address_.unit_type == "Flat" && !address_.street.empty()) {
      address_.doubts.push_back("Flat " + address_.unit + " to a flat without a house");
    }
  }

 private:
  struct Unit {
    std::string type, value;  // "Flat" and "2"
    bool may_be_house;        // a mere number
  };

  // "Hauptstr. 5 Hinterhaus". The house is the first of the last numbers, unless that is the
  // street's. With the house in a column of its own, "Plein 1944" has none.
  void ReadBehindStreet(const house_numbers::TypedNumbers& numbers, bool is_road) {
    const std::string_view text = numbers.Text();
    if (is_road && has_own_house_) return AddName(text, true);
    const auto start_of = [&](const Number& number) {
      return static_cast<size_t>(number.whole.data() - text.data());
    };
    const Number* house = nullptr;
    size_t end = 0;
    for (const Number& number : numbers.All()) {
      if (number.counts != Counts::kHouse) continue;
      const std::string_view between = text.substr(end, start_of(number) - end);
      const bool is_behind_street_number =
          house != nullptr && kernel::Trim(between).empty() &&
          EndsStreet(*house, kernel::Trim(text.substr(0, start_of(*house))));
      if (is_behind_street_number) {
        address_.doubts.push_back(std::string(text) + " to number " + std::string(number.whole));
      }
      if (house == nullptr || is_behind_street_number ||
          std::ranges::any_of(between, kernel::IsAnyLetter)) {
        house = &number;
      }
      end = start_of(number) + number.whole.size();
    }
    const bool has_unit = numbers.Find(Counts::kUnit) || numbers.Find(Counts::kFloor);
    if (house == nullptr && (has_unit || !address_.number.empty())) {
      return AppendPart(address_.part, text);
    }
    if (house == nullptr) return AddName(text, is_road);
    AddName(text.substr(0, start_of(*house)), true);
    address_.number = HouseNumber(*house);
    AppendPart(address_.part, kernel::Trim(text.substr(start_of(*house) + house->whole.size())));
  }

  // The 1944 of "Plein 1944 85", the 12 of "Straße 12 5", and the 7 of "Q 7 24".
  bool EndsStreet(const Number& number, std::string_view name) const {
    constexpr int kFirstYear = 1500, kLastYear = 2099;
    const int value = ValueOf(number.value);
    return (value >= kFirstYear && value <= kLastYear) || name.size() == 1 || streets_.IsType(name);
  }

  // The 7 of "99 Highway 7, Unit 2" and "Concession Rd 7 E": a number at the end of a name, whose
  // house has another one.
  bool IsOfStreet(const Number& number, std::string_view name, std::string_view from_number,
                  bool is_road) const {
    const std::string_view behind = kernel::Trim(from_number.substr(number.whole.size()));
    const bool has_house = (is_road && has_own_house_) || !address_.number.empty();
    return number.counts == Counts::kHouse && has_house &&
           (behind.empty() || !DirectionOf(behind).empty()) &&
           std::ranges::count_if(name, kernel::IsAnyLetter) > 1;
  }

  void AddHouse(std::string number) {
    std::string& house = address_.number;
    if (is_behind_stroke_) {
      // "2/1, 14 High Street": the first flat on the second floor
      units_.back().value.append("/").append(house);
      stroke_.clear();
    } else if (!house.empty()) {
      address_.doubts.push_back(house + ", " + number + " to flat " + house + " of " + number);
      units_.push_back({std::string(country_.flat), house, false});
    }
    is_behind_stroke_ = false;
    house = std::move(number);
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
    if (ValueOf(number.value) - ValueOf(unit.value) != 2) {
      stroke_ += "flat " + unit.value + " of " + house;
      return;
    }
    // The neighbours "12/14", and not flat 12 of number 14.
    house.insert(0, unit.value + "-");
    stroke_ += "houses " + house;
    units_.pop_back();
    is_behind_stroke_ = false;
  }

  void AddName(std::string_view name, bool is_street) {
    constexpr std::string_view kAround = " ,-/()";
    while (!name.empty() && kernel::IsAmong(name.front(), kAround)) name.remove_prefix(1);
    while (!name.empty() && kernel::IsAmong(name.back(), kAround)) name.remove_suffix(1);
    if (name.empty()) return;
    const std::vector<std::string_view> words = kernel::Split(name, ' ');
    const bool is_part = std::ranges::any_of(words, house_numbers::NamesUnit) ||
                         std::ranges::any_of(words, house_numbers::NamesFloor);
    if (is_part && !is_street) return AppendPart(address_.part, name);
    if (is_street && street_ == kNone) street_ = names_.size();
    names_.emplace_back(name);
  }

  size_t FindStreet() const {
    if (street_ != kNone) return street_;
    for (size_t i = names_.size(); i-- > 0;) {
      if (streets_.HasType(names_[i])) return i;
    }
    return address_.number.empty() ? 1 : 0;
  }

  static constexpr size_t kNone = SIZE_MAX;

  ListedAddress& address_;
  const ListCountry& country_;
  const house_numbers::Habits& habits_ = house_numbers::HabitsOf(country_.data_set);
  const StreetNames& streets_;
  const bool has_own_house_;
  std::vector<std::string> names_;
  size_t street_ = kNone;  // the name that is one by its place
  std::vector<Unit> units_;
  std::string stroke_;             // how "2/14" was read, which may be a flat or neighbours
  bool is_behind_stroke_ = false;  // whether the house may be a part of the last unit
};

}  // namespace

ListColumns::ListColumns(const ListRow& first, const ListCountry& country) : country_(country) {
  for (const std::string& name : first.cells) {
    uses_.push_back(name.empty() ? kNameless : UseOf(name));
    units_.push_back(UnitType(UnitWordOf(name), country));
    // British addresses do without their county.
    if (uses_.back() == kCounty && country.provinces.empty()) uses_.back() = kUnused;
    if (uses_.back() == kUnused) unused_.push_back(name);
  }
  const auto has = [&](Use use) { return std::ranges::count(uses_, use) > 0; };
  // An Australian suburb is what others call a town.
  if (country.village.empty() && !has(kTown)) std::ranges::replace(uses_, kVillage, kTown);
  if (has(kLine) || (has(kRoad) && has(kTown))) return;

  has_names_ = false;
  unused_.clear();
  const auto code = std::ranges::find_if(
      first.cells, [&](const std::string& cell) { return !country.PostcodeOf(cell).empty(); });
  const auto place = static_cast<size_t>(code - first.cells.begin());
  if (code == first.cells.end() || place < 2) {
    throw InputError("expected the names of the columns, such as Number,Street,Town,Postcode");
  }
  uses_.assign(place + 1, kLine);
  uses_[place - 1] = kTown;
  uses_[place] = kCode;
}

ListedAddress ListColumns::Read(const ListRow& row, const StreetNames& streets,
                                const Provinces& provinces) const {
  ListedAddress address;
  struct Part {
    std::string text;
    Use use;
  };
  std::vector<Part> parts;
  bool has_road = false;
  std::string road_start;  // the "Rue" of a column before "Principale"
  const auto forget = [&](const std::string& cell) {
    address.doubts.push_back(cell + " to nothing, as its column has no name");
  };
  for (size_t column = 0; column < uses_.size(); ++column) {
    std::string cell(row.Cell(column));
    if (cell.empty()) continue;
    switch (uses_[column]) {
      case kUnused:
        break;
      case kNameless:
        forget(cell);
        break;
      case kFirm:
        AppendPart(address.firm, cell);
        break;
      case kVillage:
        AppendPart(address.locality, cell);
        break;
      case kTown:
        AppendPart(address.town, cell);
        break;
      case kCounty:
        AppendPart(address.county, cell);
        break;
      case kCode:
        AppendPart(address.postcode, cell);
        break;
      case kRoadPart: {
        const auto road = std::ranges::find(parts, kRoad, &Part::use);
        if (road != parts.end()) {
          road->text.append(" ").append(cell);
        } else {
          road_start += cell + " ";
        }
        break;
      }
      case kFlat:
        if (country_.number_follows_street) {
          // "2. OG" is no flat of that number.
          const house_numbers::TypedNumbers numbers(house_numbers::HabitsOf(country_.data_set),
                                                    cell);
          const bool is_flat = kernel::IsDigit(cell[0]) && numbers.Find(Counts::kFloor) == nullptr;
          if (is_flat) cell.insert(0, units_[column] + " ");
          AppendPart(address.part, kernel::Trim(cell));
          break;
        }
        if (kernel::IsDigit(cell[0]) || cell.size() == 1) cell.insert(0, units_[column] + " ");
        [[fallthrough]];
      default:
        if (uses_[column] == kRoad) cell.insert(0, std::exchange(road_start, {}));
        for (std::string_view part : kernel::Split(cell, ',')) {
          if (!part.empty()) parts.push_back({std::string(part), uses_[column]});
        }
        has_road |= uses_[column] == kRoad;
    }
  }
  for (size_t column = uses_.size(); column < row.cells.size(); ++column) {
    if (!row.cells[column].empty()) forget(row.cells[column]);
  }
  const bool has_town = std::ranges::count(uses_, kTown) > 0;
  if (!has_town && parts.size() > 1 && country_.IsNamed(parts.back().text)) parts.pop_back();
  // The text that ends the address: its town, unless the postcode or province has a line of its
  // own.
  std::string nothing;
  const auto last = [&]() -> std::string& {
    if (!address.town.empty()) return address.town;
    while (!parts.empty() && parts.back().text.empty()) parts.pop_back();
    return !parts.empty() ? parts.back().text : nothing;
  };
  if (address.postcode.empty()) address.postcode = TakePostcode(last(), country_);
  // "Kirkmor, Fife": a name with a comma would never be found for sure.
  if (const size_t comma = address.town.find(','); comma != address.town.npos) {
    address.county = kernel::Trim(std::string_view(address.town).substr(comma + 1));
    address.town.resize(comma);
    if (kernel::EqualNoCase(address.county, address.town)) address.county.clear();
  }
  if (address.county.empty()) {
    // "5 Main Street, Dublin" has the town that is called like its county.
    last();
    const std::string_view above = parts.size() > 1 ? parts[parts.size() - 2].text : nothing;
    const bool follows_street =
        streets.HasType(kernel::Trim(above.substr(kernel::SkipWhile(above, 0, kernel::IsDigit))));
    address.county = provinces.TakeFrom(last(), !has_town && !follows_street);
  } else if (const auto* names = provinces.FindAlsoShort(address.county)) {
    address.county = names->front();
  } else if (!country_.provinces.empty()) {
    address.doubts.push_back(address.county + " to nothing, as it is no province");
    address.county.clear();
  }
  last();
  // Lists without a column for the town have it on the last line.
  if (!has_town && parts.size() > 1) {
    address.town = std::move(parts.back().text);
    parts.pop_back();
  }
  PartReader reader(address, country_, streets,
                    std::ranges::count(parts, kPremise, &Part::use) > 0);
  for (const Part& part : parts) {
    reader.Read(part.text, part.use == kRoad, part.use == kLine || !has_road);
  }
  reader.Finish();
  if (!country_.round.empty()) {
    const std::string places = std::exchange(address.locality, {});
    for (std::string_view place : kernel::Split(places, ',')) {
      const std::string round = RoundOf(kernel::Trim(place));
      AppendPart(round.empty() ? address.locality : address.round,
                 round.empty() ? kernel::Trim(place) : round);
    }
  }
  if (!address.unit.empty() && country_.unit == country_.part) {
    AppendPart(address.part, address.unit_type + " " + std::exchange(address.unit, {}));
  }
  // Where houses have no units, their numbers have additions: "5 A-2".
  if (country_.unit.empty() && !address.part.empty()) {
    std::string additions = std::exchange(address.part, {});
    for (size_t at = 0; (at = additions.find(", ")) != additions.npos;)
      additions.replace(at, 2, "-");
    address.number.append(" ").append(additions);
  }
  return address;
}

}  // namespace lldbuild
