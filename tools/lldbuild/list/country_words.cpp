#include "tools/lldbuild/list/country_words.h"

#include <algorithm>
#include <array>

#include "engine/indexes/house_numbers/ordinals.h"
#include "engine/indexes/numbered_roads.h"
#include "engine/settings/records/tokeniser_record.h"
#include "engine/settings/settings.h"
#include "engine/tokeniser/regions.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/name_likeness.h"
#include "tools/lldbuild/list/notes.h"
#include "tools/lldbuild/list/spellings.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

namespace {

using settings::WordKind;

constexpr size_t kLongestRegionCode = 3;

template <typename Record>
std::shared_ptr<const Record> ReadRecord(const SettingsText& settings) {
  const KXErrorSuppression quiet;
  DDFCreateInstance create{.data = kernel::IniFromText(settings.Text())};
  if (DDFDispatch(create) != 0) throw std::bad_alloc();
  DDFGetRecord<Record> get{.instance = create.instance.get()};
  if (const KXStatus status = DDFDispatch(get); status != 0) {
    throw settings.ErrorAt(get.refused.section, get.refused.key, KXErrorText(status));
  }
  return get.record;
}

// The fields of a setting's rows, in capitals. Of "+Mr,M" only the first one is a title, and names
// may be written with or without accents. The "N23" before them is none.
std::set<std::string> FieldsOf(const SettingsText& settings, std::string_view section,
                               std::string_view key, bool has_names) {
  std::set<std::string> fields;
  const std::string value = settings.Value(section, key);
  for (std::string_view row : kernel::Split(value, '\n')) {
    if (row.starts_with('+')) row.remove_prefix(1);
    for (const std::string_view field : kernel::Split(row, ',')) {
      const bool is_element = has_names && kernel::HasDigit(field);
      if (!field.empty() && !is_element)
        fields.insert(has_names ? LettersOf(field) : kernel::Upper(field));
      if (has_names) break;
    }
  }
  return fields;
}

// "G05", "1F2" and "TFL", but neither "SH1" nor "4x4"
bool IsFlatCode(std::string_view word) {
  constexpr size_t kLongest = 4;
  const bool is_on_floor = word.size() == 3 && kernel::ToUpper(word[1]) == 'F' &&
                           kernel::IsAmong(kernel::ToUpper(word[2]), "123LR");
  if (is_on_floor) return true;
  return !word.empty() && word.size() <= kLongest && kernel::IsDigit(word.back()) &&
         word.find_first_of("xX") == word.npos &&
         std::ranges::count_if(word, kernel::IsLetter) == 1;
}

std::string ProvincesOf(const ListCountry& country, const SettingsText& settings) {
  for (const char* section : {"Common", "Words"}) {
    if (std::string listed = settings.Value(section, country.provinces); !listed.empty())
      return listed;
  }
  return std::string(country.provinces);
}

std::shared_ptr<const tokeniser::CountryData> ReadCountries() {
  const KXErrorSuppression quiet;
  std::shared_ptr<const tokeniser::CountryData> countries;
  const KXStatus status = tokeniser::AcquireCountryData(countries);
  if (status != 0) throw InputError("country.ini", KXErrorText(status));
  return countries;
}

}  // namespace

std::string LettersOf(std::string_view text) {
  std::string letters;
  for (char c : text) {
    if (kernel::IsAnyLetter(c)) letters += kernel::FoldUpper(c);
  }
  return letters;
}

BoxNames::BoxNames(const ListCountry& country, const SettingsText& settings)
    : number_follows_street_(country.number_follows_street) {
  constexpr uint16_t kBox = 5;
  const auto add = [&](std::string_view name, uint16_t tag) {
    names_.push_back({LettersOf(name), DDFElementToText({.object = kBox, .level = 0, .tag = tag})});
  };
  // Elsewhere people write "PO Box" as well, and in the country often only "Box".
  add("PO Box", 0);
  add("POB", 0);
  add("Box", 0);
  const auto record = ReadRecord<settings::TokeniserRecord>(settings);
  for (const settings::POBoxFormat& format : record->poBoxFormats) {
    const uint16_t tag = format.elements.front().tag;
    add(format.description, tag == kAnyElement ? 0 : tag);
  }
  // "PO Box,P", "GPO Box,P" and so on, a row for each element
  const std::string types = settings.Value("Common", "POBoxTypes");
  uint16_t tag = 0;
  for (const std::string_view row : kernel::Split(types, '\n')) {
    add(row.substr(0, row.find(',')), tag++);
  }
}

std::optional<BoxNames::Box> BoxNames::Read(std::string_view text) const {
  size_t start = kernel::SkipWhile(text, 0, [](char c) { return !kernel::IsDigit(c); });
  if (start == text.size()) return {};
  const bool has_letter = start > 1 && kernel::IsLetter(text[start - 1]) && text[start - 2] == ' ';
  if (has_letter) --start;  // "PO Box A2633"
  const std::string letters = LettersOf(text.substr(0, start));
  const bool is_short = text.substr(0, start).find(". ") != text.npos && letters.size() >= 4;
  const auto name = std::ranges::find_if(names_, [&](const Name& known) {
    constexpr size_t kClearName = 5;
    const bool lacks_letter =  // "PO Bx 12"
        known.letters.size() >= kClearName && letters.size() + 1 == known.letters.size() &&
        IsPartOf(letters, known.letters);
    const bool is_box = known.letters == "BOX" && letters == "BX";
    return known.letters == letters || lacks_letter || is_box ||
           (is_short && known.letters.starts_with(letters));
  });
  if (name == names_.end()) return {};
  // All groups are the number of "Postfach 12 34", but what a street follows may be a house.
  const size_t letter =
      kernel::SkipWhile(text, start + 1, [](char c) { return !kernel::IsAnyLetter(c); });
  const bool is_all_number =
      letter == text.size() || (number_follows_street_ && kernel::IsSpace(text[letter - 1]));
  const size_t end = is_all_number ? letter : kernel::SkipWhile(text, start, kernel::IsAlnum);
  Box box{.element = name->element, .number = {}, .rest = kernel::Trim(text.substr(end))};
  for (char c : text.substr(start, end - start)) {
    if (kernel::IsAlnum(c)) box.number += kernel::ToUpper(c);
  }
  return box;
}

CountryWords::CountryWords(const ListCountry& country, const SettingsText& settings,
                           const SettingsText& towns)
    : country_(country),
      kind_(TOKLookupCountry(country.data_set).kind),
      record_(ReadRecord<settings::Habits>(settings)),
      countries_(ReadCountries()),
      care_of_(FieldsOf(settings, "VelmoraShared", "CareOf", /*has_names=*/false)),
      titles_(FieldsOf(settings, "Velmora", "Title", /*has_names=*/true)),
      forenames_(FieldsOf(settings, "Velmora", "ForenameGender", /*has_names=*/true)),
      streets_(country, record_->words),
      boxes_(country, settings),
      towns_(towns, country.language),
      provinces_(ProvincesOf(country, settings)) {}

bool CountryWords::NamesCountry(std::string_view text) const {
  const std::string key = tokeniser::NameKey(text);
  const tokeniser::HomeCountry* home = tokeniser::HomeOf(*countries_, kind_);
  const auto name = countries_->names.find(key);
  const bool is_name = name != countries_->names.end() && IsOwn(name->second);
  return is_name || (home != nullptr && home->codes.contains(key)) ||
         country_.postcode_letters.find(" " + key + " ") != std::string_view::npos;
}

bool CountryWords::NamesOtherCountry(std::string_view text, bool may_be_town) const {
  return countries_->others.contains(tokeniser::NameKey(text)) ||
         NamesCountryWithSet(text, may_be_town);
}

bool CountryWords::NamesCountryWithSet(std::string_view text, bool may_be_town) const {
  const std::string key = tokeniser::NameKey(text);
  const tokeniser::HomeCountry* home = tokeniser::HomeOf(*countries_, kind_);
  const auto name = countries_->names.find(key);
  return name != countries_->names.end() && !IsOwn(name->second) &&
         (home == nullptr || !may_be_town || !home->conflicts.contains(key));
}

bool CountryWords::NamesOtherRegion(std::string_view text) const {
  constexpr std::string_view kNorthernIrish[] = {"Antrim",    "Armagh",      "Derry", "Down",
                                                 "Fermanagh", "Londonderry", "Tyrone"};
  if (text.empty() || provinces_.Find(text) != nullptr) return false;
  const std::string_view county = settings::WithoutCounty(text);
  const bool is_british = std::ranges::any_of(
      kNorthernIrish, [&](std::string_view name) { return kernel::EqualNoCase(name, county); });
  if (is_british) return !country_.may_lack_county;
  if (county.size() < text.size()) {
    return Provinces(ListCountryOf("IRL")->provinces).Find(text) != nullptr;
  }
  // "Southport BC" has an Australian business centre.
  const bool is_code = text.size() <= kLongestRegionCode;
  return CountyOf(text).empty() &&
         std::ranges::any_of(std::array{"AUS", "USA", is_code ? "USA" : "CAN"}, [&](auto country) {
           return settings::HabitsOf(country).words.Has(WordKind::kRegion, text);
         });
}

bool CountryWords::LiesAbroad(std::string_view town) const {
  // A German "Halle SA" is no Australian one, and a British "Lancaster LA" no American.
  const bool has_long_codes =
      country_.number_follows_street || country_.postcodes.find("AAN") != std::string_view::npos;
  while (!kernel::HasLetter(kernel::LastWord(town)) && town.find(' ') != town.npos) {
    town = kernel::Trim(town.substr(0, town.rfind(' ')));  // "Sydney NSW 2000" and "Dublin 2"
  }
  const tokeniser::HomeCountry* home = tokeniser::HomeOf(*countries_, kind_);
  if (home != nullptr && home->foreign_cities.contains(tokeniser::NameKey(town))) return true;
  // "Oakville Ontario", but "Mount Victoria" is one name.
  const size_t region = StartOfEnding(town, [this](std::string_view ending) {
    return ending.size() > kLongestRegionCode && NamesOtherRegion(ending);
  });
  if (region < town.size() && !Has(WordKind::kName, town.substr(0, region))) return true;
  const std::string_view state = kernel::LastWord(town);
  return state.size() >= (has_long_codes ? 3 : 2) && state.size() <= kLongestRegionCode &&
         kernel::Upper(state) == state &&
         (state.size() == kLongestRegionCode || state == town ||
          HasOwnCapitals(town.substr(0, town.size() - state.size()))) &&
         NamesOtherRegion(state);
}

std::string CountryWords::RegionOf(std::string_view text) const {
  const auto* province = provinces_.Find(text);
  return province != nullptr ? province->front() : CountyOf(text);
}

bool CountryWords::ShortensCounty(std::string_view text) const {
  const auto is_begun = [&](const std::string& county) {  // but "Hume" is a slip of Hulme
    return kernel::StartsWithNoCase(county, text) || kernel::Upper(text) == text;
  };
  return country_.may_lack_county && !kernel::HasDigit(text) &&  // unlike the "SY1" of Shrewsbury
         std::ranges::any_of(record_->words.Rows(), [&](const settings::WordRow& row) {
           return row.kind == WordKind::kRegion && is_begun(row.forms.front()) &&
                  tokeniser::ShortensRegion(text, row.forms.front());
         });
}

bool CountryWords::IsHouseInStreet(std::string_view text) const {
  if (country_.number_follows_street) {
    return kernel::HasDigit(kernel::LastWord(text)) && streets_.HasType(WithoutLastWord(text));
  }
  const std::string_view number = kernel::TakeWord(text);
  const char first = kernel::CharAt(text, 0);
  const bool is_numbered =  // "5214 Twp Rd 322" and "31115 RR 42"
      !indexes::NumberOfRoad(*record_, text).empty() || Has(WordKind::kRoute, FirstWord(text));
  return kernel::IsDigit(kernel::CharAt(number, 0)) && kernel::ToUpper(first) == first &&
         (is_numbered || streets_.HasType(text.substr(0, streets_.EndWithin(text))));
}

std::string_view CountryWords::WholeWordOf(std::string_view word, bool is_first,
                                           bool is_place) const {
  constexpr WordKind kKinds[] = {WordKind::kName,       WordKind::kDirection, WordKind::kType,
                                 WordKind::kNameEnding, WordKind::kBuilding,  WordKind::kUnit};
  constexpr size_t kOfPlaces = 4;  // "Gd Falls" is no General Delivery, nor "RM Condor" a room
  std::string_view whole;
  for (const WordKind kind : std::span(kKinds).first(is_place ? kOfPlaces : std::size(kKinds))) {
    const settings::WordRow* row = record_->words.Find(kind, word);
    if (row == nullptr) continue;
    const bool may_be_name =  // "Le Mans" has no Mansions, nor "Pt Augusta" a Point
        (kind == WordKind::kType || kind == WordKind::kNameEnding) &&
        (is_first || !HasNoVowel(word));
    const std::string& form = record_->words.InData(*row);
    if (may_be_name || (!whole.empty() && whole != form)) return word;
    whole = form;
  }
  const bool is_short = std::ranges::count_if(word, kernel::IsAnyLetter) > 1 &&
                        !kernel::HasDigit(word) && word.size() < whole.size();
  return is_short ? whole : word;  // but "E Street" may be called so
}

std::string CountryWords::WithWholeWords(std::string_view name, bool is_place) const {
  // "Am Inn" is not "Am Innere", and nobody knows which "Mt" it is.
  if (country_.number_follows_street || name.find(' ') == name.npos) return std::string(name);
  std::string text;
  for (const std::string_view word : kernel::Split(name, ' ')) {
    text.append(text.empty() ? "" : " ").append(WholeWordOf(word, text.empty(), is_place));
  }
  return text;
}

bool CountryWords::EndsLikeHouse(std::string_view name) const {
  return country_.streets == ListCountry::Streets::kWhole
             ? record_->words.HasEnding(WordKind::kHouseName, name)
             : Has(WordKind::kHouseName, kernel::LastWord(name));
}

bool CountryWords::NamesHouse(std::string_view name) const {
  constexpr WordKind kKinds[] = {WordKind::kBuilding, WordKind::kFirm, WordKind::kHouseName};
  std::string_view rest = name;
  const std::string_view last = kernel::LastWord(name), first = kernel::TakeWord(rest);
  // "The Laurels", but neither "New tenant" nor "RED GATE"
  const settings::WordRow* article = record_->words.Find(WordKind::kArticle, first);
  const bool may_begin = country_.number_follows_street;  // "Hotel Sonne"
  return std::ranges::any_of(
             kKinds,
             [&](WordKind each) { return Has(each, last) || (may_begin && Has(each, first)); }) ||
         EndsLikeHouse(last) || (may_begin && EndsLikeHouse(first)) ||
         Has(WordKind::kBuilding, name) ||  // "General Delivery"
         (article != nullptr && article->forms.front() == first);
}

bool CountryWords::IsPartWord(std::string_view word) const {
  return Has(WordKind::kUnit, word) || Has(WordKind::kFloor, word);
}

bool CountryWords::IsPartAlone(std::string_view word) const {
  return IsPartWord(word) && (kernel::ToUpper(word[0]) == word[0] || Has(WordKind::kFloor, word) ||
                              UnitType(word) == country_.flat);
}

bool CountryWords::NamesPart(std::string_view text) const {
  while (!text.empty()) {
    if (IsPartWord(kernel::TakeWord(text))) return true;
  }
  return false;
}

bool CountryWords::IsPart(std::string_view text) const {
  // Who lived there has gone, or that is the way: unlike the flats "Left" and "Right".
  if (text == "left" || text == "LEFT" || text == "right") return false;
  if (!country_.number_follows_street && IsFlatCode(text)) return true;
  const std::vector<std::string_view> words = kernel::Split(text, ' ');
  // But the "Garden" may be one, and "left 2018" is a note.
  const auto names_floor = [&](std::string_view word) {
    const settings::WordRow* floor = record_->words.Find(WordKind::kFloorName, word);
    return floor != nullptr && kernel::IsAnyLetter(floor->forms.front()[0]) &&
           !Has(WordKind::kFirm, word) && !IsYear(kernel::LastWord(text));
  };
  const bool has_number = kernel::HasDigit(text) || kernel::LastWord(text).size() == 1;
  const auto is_part = [&](std::string_view word) {
    return has_number ? IsPartWord(word) : IsPartAlone(word);
  };
  const bool names_part = std::ranges::any_of(
      words, [&](std::string_view word) { return is_part(word) || names_floor(word); });
  return names_part && std::ranges::all_of(words, [&](std::string_view word) {
           return is_part(word) || Has(WordKind::kFloorName, word) || Has(WordKind::kDoor, word) ||
                  word.size() == 1 || kernel::HasDigit(word);
         });
}

bool CountryWords::MayBeBehindHouse(std::string_view text) const {
  constexpr WordKind kKinds[] = {WordKind::kUnit,      WordKind::kFloor,   WordKind::kFloorName,
                                 WordKind::kDoor,      WordKind::kAnd,     WordKind::kBuilding,
                                 WordKind::kDirection, WordKind::kAddition};
  const std::string_view first = FirstWord(text);
  const bool is_ordinal =
      text.ends_with('.') && !kernel::HasLetter(text);          // "4." of a "4. Klingel"
  if (country_.IsSmallWord(first) || is_ordinal) return false;  // "Am Markt 2" is another address
  if (Has(WordKind::kBuilding, first)) return !country_.IsRemark(text, "");
  const auto is_known = [&](std::string_view word) {
    return std::ranges::any_of(kKinds, [&](WordKind kind) { return Has(kind, word); });
  };
  const std::vector<std::string_view> words = kernel::Split(text, ' ');
  const bool says_what = std::ranges::any_of(
      words, [&](std::string_view word) { return is_known(word) && !Has(WordKind::kAnd, word); });
  // "3", but neither "32 und 40" nor "442 Hz"
  if (!says_what && words.size() > 1 && kernel::HasDigit(words[0])) return false;
  // "Zi. 1204", but "Kd 4711" is a customer
  const std::ptrdiff_t most_digits = says_what ? 4 : 3;
  return std::ranges::all_of(words, [&](std::string_view word) {
    // "WE", "3F2" and "c", but neither "1.4.21" nor "zu"
    constexpr std::ptrdiff_t kMostLetters = 2;
    const std::ptrdiff_t letters = std::ranges::count_if(word, kernel::IsAnyLetter);
    const bool is_short =
        letters < kMostLetters || kernel::HasDigit(word) || kernel::Upper(word) == word;
    const bool is_code = ((letters <= kMostLetters && is_short) ||
                          word.find_first_not_of("IVX.") == word.npos) &&  // "III. Etage"
                         std::ranges::count_if(word, kernel::IsDigit) <= most_digits &&
                         std::ranges::count(word, '.') <= 1;
    return is_code || (says_what && country_.IsSmallWord(word)) || is_known(word);
  });
}

size_t CountryWords::EndOfFloor(std::string_view text) const {
  bool has_name = false, has_part = false;
  size_t end = 0;
  for (std::string_view rest = text; !rest.empty(); end = text.size() - rest.size()) {
    const std::string_view word = kernel::TakeWord(rest);
    const bool is_number = kernel::IsDigit(word.front());
    const bool is_part =  // "Basement suite 1352", but "front room" is where something stands
        IsPartAlone(word) ||
        (has_name && IsPartWord(word) && kernel::IsDigit(kernel::CharAt(rest, 0)));
    const bool is_name = !house_numbers::WithOtherOrdinal(word).empty() ||
                         (!is_number && Has(WordKind::kFloorName, word)) ||
                         (end == 0 && !is_number && !is_part &&  // "Hall Floor"
                          Has(WordKind::kFloor, FirstWord(rest)));
    has_part |= is_part;
    has_name |= is_name;
    if (is_part || is_name) continue;
    // But the number of "Ground Floor Flat 2" is the flat's.
    std::string_view type = rest;  // of "5116 50 St"
    const bool has_street = !kernel::TakeWord(type).empty() && streets_.BeginsWithType(type);
    const bool is_house = is_number && (kernel::HasLetter(rest.substr(0, 1)) || has_street);
    return has_name && has_part && is_house ? end : 0;
  }
  return has_name && has_part ? end : 0;
}

size_t CountryWords::EndOfBuilding(std::string_view text, bool is_of_flat) const {
  std::string_view rest = text;
  kernel::TakeWord(rest);
  while (!rest.empty()) {
    const std::string_view word = kernel::TakeWord(rest);
    const bool is_building =
        Has(WordKind::kBuilding, word) ||
        (Has(WordKind::kFirm, word) && Has(WordKind::kType, word)) ||  // "Court"
        (is_of_flat && (Has(WordKind::kFirm, word) || Has(WordKind::kType, word)));
    const bool has_street =
        streets_.HasType(rest) && !Has(WordKind::kBuilding, FirstWord(rest));  // "White House Farm"
    if (is_building && has_street && !streets_.IsEstate(rest)) {
      return text.size() - rest.size();
    }
  }
  return 0;
}

size_t CountryWords::EndOfHouse(std::string_view text) const {
  if (country_.number_follows_street) return text.size();
  size_t end = text.size();
  for (size_t at = kernel::WordEnd(text, 0); at < text.size();) {
    const size_t next = kernel::WordEnd(text, at + 1);
    const std::string_view house = text.substr(0, at), behind = text.substr(at + 1, next - at - 1);
    const auto is_building = [this](std::string_view word) {
      return Has(WordKind::kBuilding, word) || Has(WordKind::kFirm, word);
    };
    const bool is_note =  // but "Mill Arms cottage" and "Church hill"
        !MayEndName(behind) &&
        (country_.IsRemark(behind, house) || !house_numbers::WithOtherOrdinal(behind).empty());
    const bool has_name = house.find(' ') != house.npos;  // unlike "Bungalow at Mill Farm"
    if (has_name && is_building(kernel::LastWord(house))) end = is_note ? at : text.size();
    at = next;
  }
  return end;
}

bool CountryWords::MayEndName(std::string_view word) const {
  constexpr WordKind kKinds[] = {WordKind::kType, WordKind::kNameEnding, WordKind::kDirection,
                                 WordKind::kName, WordKind::kBuilding,   WordKind::kFirm};
  return std::ranges::any_of(kKinds, [&](WordKind kind) { return Has(kind, word); });
}

std::string CountryWords::UnitType(std::string_view word) const {
  constexpr std::string_view kFlats[] = {"Flat", "Apartment", "Appartement", "Unit\xE9", "Wohnung"};
  if (word.empty() || word == "#") return std::string(country_.flat);
  const settings::WordRow* row = record_->words.Find(WordKind::kUnit, word);
  const std::string type = row != nullptr ? row->forms.front() : kernel::Lower(word);
  if (std::ranges::any_of(kFlats, [&](auto flat) { return kernel::EqualFold(flat, type); })) {
    return std::string(country_.flat);
  }
  return kernel::Upper(type.substr(0, 1)) + type.substr(1);
}

bool CountryWords::BeginsLikePerson(std::string_view text) const {
  std::string_view word = kernel::TakeWord(text);
  if (word.ends_with('.')) word.remove_suffix(1);
  // "The Manager", but the titles have "The" for "The Hon J Sample".
  if (Has(WordKind::kArticle, word)) return Has(WordKind::kAddressee, text);
  // "Lord Nelson" is an inn, and "St Andrews" a school.
  constexpr WordKind kOthers[] = {WordKind::kHouseName, WordKind::kName};
  if (std::ranges::any_of(kOthers, [&](WordKind kind) { return Has(kind, word); })) return false;
  const std::string first = LettersOf(word);
  if (titles_.contains(first) || Has(WordKind::kAddressee, word)) return true;
  return forenames_.contains(first) &&
         std::ranges::none_of(kernel::Split(text, ' '), [this](std::string_view other) {
           return Has(WordKind::kFirm, other);
         });
}

bool CountryWords::IsPersonWithTitle(std::string_view text) const {
  const std::string_view title = FirstWord(text);
  return titles_.contains(LettersOf(title)) && NamesPerson(text);
}

bool CountryWords::NamesFirm(std::string_view text) const {
  const auto is_firm = [this](std::string_view word) {
    return Has(WordKind::kBuilding, word) || Has(WordKind::kFirm, word) ||
           Has(WordKind::kCompany, word);
  };
  return MayNameFirm(text) && !streets_.IsRoad(text) &&
         std::ranges::any_of(kernel::Split(text, ' '), is_firm);
}

bool CountryWords::MayNameFirm(std::string_view text) const {
  const std::vector<std::string_view> words = kernel::Split(text, ' ');
  if (words.size() < 2) return false;
  const bool has_initial =  // "J Hall" and "Hall J.", but "St Giles"
      (words[0].size() <= 2 && !Has(WordKind::kName, words[0])) ||
      std::ranges::count_if(words.back(), kernel::IsAnyLetter) == 1;
  return !has_initial && !BeginsLikePerson(text) &&
         !BeginsLikePerson(words.back());  // "Smith John"
}

bool CountryWords::NamesPerson(std::string_view text) const {
  if (!BeginsLikePerson(text)) return false;
  if (kernel::HasDigit(text) || text.find(' ') == text.npos || streets_.HasType(text)) return false;
  const std::string_view last = kernel::LastWord(text);  // "Lydia Park", "Richard Moss Unit"
  return !Has(WordKind::kName, last) && !Has(WordKind::kUnit, last) &&
         !kernel::AnyWord(text, [this](std::string_view word) {  // "Ivy House", "Dan y Graig"
           return Has(WordKind::kBuilding, word) ||
                  (country_.IsSmallWord(word) && !Has(WordKind::kArticle, word));
         });
}

bool CountryWords::NamesThing(std::string_view text) const {
  const std::string_view last = kernel::LastWord(text);
  const std::string_view counted = WithoutLastWord(text);
  const bool has_number = kernel::HasDigit(last);
  return Has(WordKind::kThing, text) ||
         (has_number && (Has(WordKind::kThing, counted) || PointsToNumber(counted) ||
                         Has(WordKind::kThing, kernel::LastWord(counted))));
}

bool CountryWords::NamesThings(std::string_view word) const {
  return word.size() > 2 && word.ends_with('s') && !word.ends_with("ss") &&
         kernel::Lower(word) == word && !Has(WordKind::kRemark, word) &&
         !house_numbers::IsAddition(*record_, word) && !country_.IsSmallWord(word);
}

bool CountryWords::PointsToNumber(std::string_view text) const {
  const std::string_view last = kernel::LastWord(text);
  const std::string_view before = WithoutLastWord(text);
  return (country_.IsSmallWord(last) && !Has(WordKind::kArticle, last)) ||
         Has(WordKind::kBeside, last) ||  // "next to", but not "bill to"
         (kernel::EqualNoCase(last, "to") && Has(WordKind::kBeside, kernel::LastWord(before)));
}

size_t CountryWords::StartOfNote(std::string_view text) const {
  const auto is_beside_number = [&](size_t at) {
    if (country_.number_follows_street) return false;
    const size_t digit = kernel::SkipWhile(text, at, [](char c) { return !kernel::IsDigit(c); });
    return digit < text.size() && PointsToNumber(kernel::Trim(text.substr(0, digit)));
  };
  size_t start = text.size();
  for (size_t at = 0, end; at < text.size(); at = end) {
    at = kernel::SkipBlanks(text, at);
    end = kernel::WordEnd(text, at);
    std::string_view word = text.substr(at, end - at);
    while (!word.empty() && kernel::IsAmong(word.back(), "!?:,")) word.remove_suffix(1);
    // "no dogs", but "Flat no B"
    const bool is_denial = kernel::EqualNoCase(word, "no") &&
                           kernel::IsAnyLetter(kernel::CharAt(text, end + 1)) &&
                           kernel::IsAnyLetter(kernel::CharAt(text, end + 2));
    // "Hindmarsh Is" is no sentence.
    const bool is_cut = word.size() == 2 && end == text.size() &&
                        kernel::IsLetter(kernel::CharAt(text, at - 2)) &&
                        kernel::ToUpper(word[0]) == word[0];
    const bool is_street =  // "14 See St" and "14 Above Bar St", but "3 Bedroom house Mill St"
        at > 1 && kernel::IsDigit(text[at - 2]) && kernel::Lower(word) != word &&
        end + 1 < text.size() && streets_.HasType(text.substr(at)) &&
        !country_.IsRemark(text.substr(at), "") && EndOfBuilding(text.substr(at)) == 0;
    // The Dutch "10-5" is a house, and "Unit 10-5" a flat.
    const bool may_be_house =
        !kernel::HasLetter(word) && word.find_first_of(".:") == word.npos &&
        (country_.number_follows_street ||
         UnitType(kernel::LastWord(kernel::Trim(text.substr(0, at)))) == country_.flat);
    const bool is_time =
        (at > 0 || kernel::HasLetter(word)) && !may_be_house && IsTime(word, *this);
    const bool is_date =  // "3/2020", but "1/2/14" may be a flat and its house
        at > 0 && IsYear(word.substr(word.find_last_of("/.") + 1)) && IsDate(word, *this);
    const bool is_note = is_denial || IsAmount(word) || is_time || is_date ||
                         (!is_street && ((Has(WordKind::kRemark, word) && !is_cut) ||
                                         (Has(WordKind::kBeside, word) && !is_beside_number(at))));
    if (is_note) return std::min(start, at);
    // "new tenant", "under refurbishment" and "rechts klingeln"
    const bool stands_alone = !Has(WordKind::kArticle, word) && !country_.IsSmallWord(word) &&
                              !Has(WordKind::kDoor, word);
    start = stands_alone ? text.size() : std::min(start, at);
  }
  return text.size();
}

bool CountryWords::BeginsWithCareOf(std::string_view text) const {
  const auto is_begin = [&](std::string_view word) {
    return kernel::StartsWithNoCase(text, word) && kernel::IsBlankOrEnd(text, word.size());
  };
  const size_t first = FirstWord(text).size();
  const size_t second = kernel::WordEnd(text, std::min(first + 1, text.size()));  // "Care of"
  return std::ranges::any_of(care_of_, is_begin) || Has(WordKind::kAttention, FirstWord(text)) ||
         Has(WordKind::kAttention, text.substr(0, second));
}

size_t CountryWords::FindCareOf(std::string_view text) const {
  // "bei" and "chez" are in the names of streets too.
  for (size_t sign = text.find('/'); sign != text.npos; sign = text.find('/', sign + 1)) {
    const size_t start = kernel::WordStart(text, sign);
    if (start > 0 && BeginsWithCareOf(text.substr(start))) return start;
  }
  return text.npos;
}

}  // namespace lldbuild
