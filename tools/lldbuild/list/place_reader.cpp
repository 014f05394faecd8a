#include "tools/lldbuild/list/place_reader.h"

#include <algorithm>
#include <utility>

#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/list_names.h"
#include "tools/lldbuild/list/listed_address.h"
#include "tools/lldbuild/list/notes.h"
#include "tools/lldbuild/list/place_field.h"
#include "tools/lldbuild/list/place_kind.h"
#include "tools/lldbuild/list/row_place.h"
#include "tools/lldbuild/list/spellings.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

void PlaceReader::Read(bool has_town_column) {
  // The D of a house "5 D" is not Germany.
  const bool may_be_country = !parts_.empty() && parts_.back().use == ColumnUse::kLine;
  while (may_be_country && parts_.size() > 1 && IsCountry(parts_.back().text)) parts_.pop_back();
  if (may_be_country && EndsWithOtherState(parts_.back().text)) {
    address_.country = parts_.back().text;
  }
  TakeOthersOffPostcode();
  TakeDistrictOffTown();
  LoseNotesBehindPlace();
  if (address_.town.empty() && country_.number_follows_street) TakePlaceOffParts();
  if (has_town_column && address_.town.empty()) TakeTownOfVillage();
  FindPostcode();
  ReadCountryOfPostcode();
  if (!words_.IsTownOf(address_.postcode, address_.town)) {  // "Zeeland" and "Monaco" may be one
    TakeCountryOffTown();
    TakeStreetOffTown();
    TakeRegionForTown();
    TakeCountyOffTown();
  }
  TakeRepeatedPlace();
  if (TakeCountyOffLines()) TakeRepeatedPlace();
  ReadProvince(has_town_column);
  if (address_.town.empty()) TakeTownOffLines(has_town_column);
}

// "Rathmines, Dublin 6" is a village of the city, and "Mill Road D16" a street.
void PlaceReader::TakeDistrictOffTown() {
  const std::string town = address_.town;
  for (size_t at = 0; (at = town.find_first_of(" ,", at)) != town.npos; ++at) {
    std::string end(kernel::Trim(std::string_view(town).substr(at + 1)));
    std::erase(end, '.');  // "D.6"
    const std::string district = country_.DistrictOf(end);
    if (district.empty()) continue;
    const std::string_view before = WithoutSigns(std::string_view(town).substr(0, at));
    address_.town = district;
    if (words_.Streets().IsRoad(before)) {
      parts_.push_back({std::string(before), ColumnUse::kLine});
    } else {
      AppendPart(address_.locality, before);
    }
    return;
  }
}

void PlaceReader::TakeOthersOffTown(bool has_town_column) {
  std::string& town = address_.town;
  const std::string whole(PlaceWithoutNote(town, words_, address_));
  town = whole;
  const std::string_view name = list_.TownWithin(whole, address_.postcode);
  const auto start = static_cast<size_t>(name.data() - whole.data());
  const std::string_view before = kernel::Trim(std::string_view(whole).substr(0, start)),
                         behind = kernel::Trim(std::string_view(whole).substr(start + name.size()));
  const std::string_view next = FirstWord(behind);
  // In capitals "BRISTOL TOP BELL" might be a town, but hardly in a list that has a Bristol.
  const bool may_be_town = has_town_column || HasOwnCapitals(whole);
  const bool is_note = behind.empty() || !kernel::IsAlnum(behind[0]) || !may_be_town ||
                       words_.StartOfNote(behind) == 0 ||
                       country_.IsRemark(has_town_column ? next : behind, name);
  const bool is_beside =  // "by Wexcombe", but not "Wexcombe on Clun"
      words_.PointsToNumber(before) && before.find(' ') == before.npos;
  const bool has_village = before.empty() || list_.HasVillage(name, before);
  if (!is_note || !(is_beside || has_village)) return;
  if (!behind.empty()) address_.LoseNote(behind);
  if (is_beside) {
    address_.LoseNote(before);
  } else if (!before.empty()) {
    parts_.push_back({std::string(before), ColumnUse::kLine});
  }
  town = name;
}

// "Hexham NE46 lAB" and "Hexham 2019" end in no number of a town, but "Dublin 4" does, and "100
// Mile House" begins with one.
void PlaceReader::TakeNumberOffTown() {
  constexpr size_t kLongestDistrict = 2, kMostMiles = 3;
  std::string& town = address_.town;
  const std::string district = country_.DistrictOf(town);
  if (!district.empty()) town = district;
  size_t first = kernel::SkipWhile(town, 0, kernel::IsDigit);
  if (first > kMostMiles || !HasOwnCapitals(town)) first = 0;
  const size_t digit = kernel::SkipWhile(town, first, [](char c) { return !kernel::IsDigit(c); });
  const size_t start = kernel::WordStart(town, digit);
  const bool may_be_district = !country_.number_follows_street && start > 0 && start == digit &&
                               town.size() - digit <= kLongestDistrict;
  if (digit == town.size() || may_be_district) return;
  const std::string_view number = std::string_view(town).substr(start);
  const bool has_note = number.find(' ') != number.npos && !list_.IsShort();
  if (MayBeOtherCode(number)) address_.doubt = town + " may lie in another country";
  address_.Lose(number, "it names no town");
  town.resize(start);
  kernel::TrimInPlace(town);
  if (has_note && list_.RowsOfTown(town, "") < 2) {  // "Samsung 43 left at the door"
    address_.doubt = "nothing tells that " + town + " is a town";
  }
}

// Whether what stands behind a town may be a postcode of another country: the "3550" of "Victoria
// 3550" and, in Ireland, the "SE1 2AB" of "London SE1 2AB", but not the year of "Hexham 2019".
bool PlaceReader::MayBeOtherCode(std::string_view number) const {
  constexpr size_t kShortestCode = 4;
  const bool has_length = number.size() >= kShortestCode && kernel::AreDigits(number);
  return !IsYear(number) && !country_.BeginsPostcode(number) &&
         (has_length || !country_.OtherWithPostcode(number).empty() ||
          (country_.HasLetters() && ListCountryOf("LPG")->BeginsPostcode(number)));  // "EH1"
}

// Whether the last line may be the town, and not the street or the house.
bool PlaceReader::MayEndWithTown() const {
  // "Nether End, Co. Galway, H91 AB12", and "Nether End, AB1 2CD" of the Mill Inn
  const bool is_told =
      (!address_.county.empty() && country_.IsOfAddress(address_.postcode)) ||
      (words_.NamesFirm(address_.owner) && !country_.PostcodeOf(address_.postcode).empty());
  const bool is_only_place = parts_.size() == 1 && is_told && MayBeTown(parts_[0].text) &&
                             !words_.NamesHouse(parts_[0].text);
  if (parts_.empty() || (parts_.size() < 2 && !is_only_place)) return false;
  // What stands in the column for streets is none, unless other rows have it.
  const std::string& end = parts_.back().text;
  const bool has_letters = std::any_of(parts_.begin(), parts_.end() - 1, [](const ListPart& part) {
    return part.use != ColumnUse::kFlat && kernel::HasLetter(part.text);
  });
  const bool
      is_street =  // "Mill Road" and "14, Mill Place", but "New Quay" if several rows have it
      words_.Streets().IsRoad(end) ||
      (words_.Streets().HasType(end) && !(has_letters && list_.IsEmpty()));
  const bool may_be_town = parts_.back().use == ColumnUse::kLine && !is_street;
  const bool is_house =  // "14 High Street", "Flat 3", "No 14" and "House 14"
      kernel::IsDigit(end[0]) ||
      (kernel::HasDigit(end) &&
       (words_.NamesPart(end) || words_.Has(settings::WordKind::kNumber, FirstWord(end)) ||
        words_.Has(settings::WordKind::kBuilding, FirstWord(end))));
  return !is_house && (may_be_town || KnowsTown(end));
}

// Lists without a column for the town have it on the last line, and so do rows that have slipped.
void PlaceReader::TakeTownOffLines(bool has_town_column) {
  Last();
  // "Mill Road, Wexcombe, No 16"
  std::string_view number = parts_.size() > 2 ? std::string_view(parts_.back().text) : "";
  const bool has_sign = words_.Has(settings::WordKind::kNumber, kernel::TakeWord(number));
  if (has_sign && !kernel::HasLetter(number)) {
    std::rotate(parts_.begin() + 1, parts_.end() - 1, parts_.end());
  }
  if (parts_.size() == 1) PartOneLine();
  LoseNotesBehindTown();
  const auto is_no_town = [this](std::string_view line) {
    const PlaceKind kind = KindOfPlace(line, words_);
    return kind == PlaceKind::kRegion || kind == PlaceKind::kOther;
  };
  while (parts_.size() > 1 && is_no_town(parts_.back().text)) {
    address_.Lose(parts_.back().text, "it is no town");
    parts_.pop_back();
  }
  if (!MayEndWithTown()) return;
  // "Glenbeigh | Reen", where other rows have the town of Glenbeigh
  const bool is_first = parts_.size() == 2 && !KnowsTown(parts_.back().text) &&
                        !words_.Streets().HasType(parts_.front().text) &&
                        list_.RowsOfTown(parts_.front().text, address_.postcode) > 0;
  if (is_first) std::swap(parts_.front(), parts_.back());
  // What ends a row that lacks its town may be anything, unless its postcode tells the house.
  const std::string& last = parts_.back().text;
  const bool is_place = country_.IsOfAddress(address_.postcode) && MayBeTown(last);
  if (has_town_column && list_.HasNotes() && !is_place && !KnowsTown(last)) return;
  address_.town = std::move(parts_.back().text);
  parts_.pop_back();
  TakeCountryOffTown();
  if (has_town_column) {
    address_.guesses.push_back("no town to " + address_.town + ", which ends the address");
  }
}

// The text that ends the address: its town, unless the postcode or province has a line of its
// own.
std::string& PlaceReader::Last() {
  if (!address_.town.empty()) return address_.town;
  while (!parts_.empty() && parts_.back().text.empty()) parts_.pop_back();
  return !parts_.empty() ? parts_.back().text : nothing_;
}

// What follows the place in "14 High Street, Wexcombe, AB1 2CD, ask for Ann", or the town would
// be looked for in it. Without a note's words it must follow the postcode and the town before it.
void PlaceReader::LoseNotesBehindPlace() {
  const auto has_postcode = [&](const ListPart& part) {
    std::string text = part.text;
    return !TakePostcode(text, country_).empty();
  };
  while (parts_.size() > 1 && parts_.back().use == ColumnUse::kLine) {
    const std::string& last = parts_.back().text;
    // The last one: "3338 Huon Hwy, Wexcombe, 3999" has a house before it.
    const auto postcode = std::find_if(parts_.rbegin(), parts_.rend(), has_postcode);
    const bool follows_postcode = postcode != parts_.rbegin() && postcode != parts_.rend();
    const bool has_town = !country_.number_follows_street && parts_.rend() - postcode > 2;
    // "14 High Street | Wexcombe | small dog escapes" in a list without a column for the town
    const bool may_be_place =
        !address_.town.empty() || parts_.size() < 3 || has_postcode(parts_.back());
    // "Wexcombe, 3999, VIC"
    if (follows_postcode && !words_.RegionOf(last).empty()) return;
    const bool is_note =
        words_.StartOfNote(last) == 0 || words_.BeginsWithCareOf(last) ||
        ((follows_postcode || !may_be_place) && country_.IsRemark(last, parts_.front().text)) ||
        (follows_postcode && has_town);
    if (!is_note) return;
    address_.LoseNote(last);
    parts_.pop_back();
  }
}

// "55270 Essenheim", "QLD 4570" and "AB1 2CD pm only" in the column for postcodes
void PlaceReader::TakeOthersOffPostcode() {
  const PlaceField field = ReadPlaceField(address_.postcode, words_);
  const std::string &code = field.postcode, other(WithoutSigns(field.town));
  const std::string region = words_.RegionOf(other);
  // The letters of "9711 LM" belong to it, and a telephone number is none.
  const bool is_whole = other.find(' ') == other.npos && kernel::Upper(other) == other;
  if (code.empty() || !kernel::HasLetter(other) || (is_whole && region.empty())) return;
  address_.postcode = code;
  if (address_.county.empty()) address_.county = region.empty() ? field.region : region;
  std::string& town = address_.town;
  if (!region.empty()) return;
  if (town.empty()) {
    town = other;
  } else if (list_.RowsOfTown(other, code) > 0) {
    AppendPart(address_.locality, std::exchange(town, other));
  } else if (!kernel::EqualNoCase(other, town)) {
    address_.LoseNote(other);
  }
}

// It may stand in the column for the town, with the town in its own, or among the lines.
void PlaceReader::FindPostcode() {
  if (!address_.town.empty()) {
    PlaceField field = ReadPlaceField(address_.town, words_);
    if (country_.PostcodeInColumn(address_.postcode).empty() && !field.postcode.empty()) {
      // They may have changed places.
      if (field.town.empty()) field.town = address_.postcode;
      address_.postcode = field.postcode;
    } else if (!address_.postcode.starts_with(field.postcode)) {
      address_.Lose(field.postcode, "the row has another postcode");
    }
    if (address_.county.empty()) address_.county = field.region;
    address_.town = field.town;
  } else if (address_.postcode.empty()) {
    std::string& last = Last();
    const bool is_region = parts_.size() > 2 && !words_.RegionOf(last).empty();
    std::string& place = is_region ? parts_[parts_.size() - 2].text : last;  // "Wexcombe 3999, VIC"
    address_.postcode = TakePostcode(place, country_);
  }
  // "14 High St, AB1 2CD", and "14 High St, 9912" where other rows have that postcode.
  for (size_t i = parts_.size(); i-- > 0 && address_.postcode.empty();) {
    std::string& text = parts_[i].text;
    const bool may_be_code = country_.HasLetters() || (i > 0 && list_.RowsOfCode(text) > 0);
    if (may_be_code) address_.postcode = TakePostcode(text, country_);
    if (text.empty()) parts_.erase(parts_.begin() + static_cast<std::ptrdiff_t>(i));
  }
}

// "01067 Musterstadt, Hauptstr. 5"
void PlaceReader::TakePlaceOffParts() {
  const auto place = std::ranges::find_if(parts_, [&](const ListPart& part) {
    const size_t end = kernel::WordEnd(part.text, 0);
    return end < part.text.size() && !country_.PostcodeOf(part.text.substr(0, end)).empty();
  });
  if (place == parts_.end() || parts_.size() == 1) return;
  const std::string code = TakePostcode(place->text, country_);
  if (address_.postcode.empty()) address_.postcode = code;
  address_.town = std::move(place->text);
  parts_.erase(place);
}

// "40 Bath Road, Saltford, Bristol; side door": no other row has such a town, but they have the
// one before it.
void PlaceReader::LoseNotesBehindTown() {
  const auto rows_of = [&](const ListPart& part) {
    return list_.RowsOfTown(part.text, address_.postcode);
  };
  if (parts_.size() < 3) return;
  constexpr int kFewNotes = 5;  // alike, among so many rows of a town
  const auto town = std::ranges::max_element(parts_.begin() + 1, parts_.end(), {}, rows_of);
  const int others = rows_of(parts_.back()) - 1;
  if (rows_of(*town) <= std::max(1, kFewNotes * others)) return;
  for (; &parts_.back() != &*town; parts_.pop_back()) address_.LoseNote(parts_.back().text);
}

// Whether other rows have the town. The "North" of "5 Mill Road North Wexcombe" was taken for the
// street's, so that this row is none of those with a North Wexcombe.
bool PlaceReader::KnowsTown(std::string_view name) const {
  const std::string_view first = FirstWord(name);
  const settings::WordRow* direction =
      words_.Habits().words.Find(settings::WordKind::kDirection, first);
  if (direction == nullptr) return list_.RowsOfTown(name, address_.postcode) > 1;
  const std::string full = direction->forms.front() + std::string(name.substr(first.size()));
  return list_.RowsOfTown(name, address_.postcode) + list_.RowsOfTown(full, address_.postcode) >
         1;  // "Sth Yarra" too
}

// Whether a line ends with its street: "12 High Street"
bool PlaceReader::EndsWithStreet(std::string_view line) const {
  return words_.Streets().HasType(
      kernel::Trim(line.substr(kernel::SkipWhile(line, 0, kernel::IsDigit))));
}

// A row may have its town in the column for villages.
void PlaceReader::TakeTownOfVillage() {
  std::string& village = address_.locality;
  if (village.empty()) return;
  const size_t comma = village.rfind(',');
  const size_t start = comma == village.npos ? 0 : comma + 1;
  const std::string_view name = kernel::Trim(std::string_view(village).substr(start));
  // But the others may have it as a village, too.
  if (list_.RowsOfPlace(name) > 2 * list_.RowsOfTown(name, "")) return;
  address_.town = name;
  village.resize(start > 0 ? comma : 0);
  address_.guesses.push_back("no town to " + address_.town + ", which stands for a village");
}

// Many lists have the whole address in a line, beside the columns for its town and postcode.
void PlaceReader::TakeRepeatedPlace() {
  if (address_.town.empty()) return;
  const std::string place =
      " " + address_.town + " " + address_.county + " " + address_.postcode + " ";
  while (!parts_.empty()) {
    std::string& line = parts_.back().text;
    size_t end = line.size();
    while (end > 0) {
      const size_t start = kernel::WordStart(line, end);
      const std::string word = " " + line.substr(start, end - start) + " ";
      if (kernel::FindNoCase(place, word) == place.npos) break;
      end = kernel::SkipBackWhile(line, start, kernel::IsSpace);
    }
    // The "North" of "5 Main Street North" is not that of North Bay.
    const std::string_view repeated = std::string_view(line).substr(end);
    const std::string_view names[] = {address_.town, address_.county, address_.postcode};
    const bool is_whole = std::ranges::any_of(names, [&](std::string_view name) {
      return !name.empty() && kernel::FindNoCase(repeated, name) != repeated.npos;
    });
    if (!is_whole) return;
    if (end > 0) {
      if (EndsWithStreet(std::string_view(line).substr(0, end))) line.resize(end);
      return;
    }
    if (parts_.size() == 1) return;
    parts_.pop_back();
  }
}

// "22 High St Wexcombe" and "Lindenweg 5 01067 Musterstadt"
void PlaceReader::PartOneLine() {
  std::string line = parts_.front().text;
  const auto knows_town = [&](std::string_view ending) { return KnowsTown(ending); };
  const size_t note = words_.StartOfNote(line);
  const std::string named(kernel::Trim(std::string_view(line).substr(0, note)));
  if (StartOfEnding(named, knows_town) < named.size()) {  // "50 Mill Road Wexcombe not Ashby"
    address_.LoseNote(line.substr(note));
    line = named;
  }
  // "50 Ashley Hill Wexcombe", which other rows have
  size_t end = StartOfEnding(line, knows_town);
  if (end == line.size()) end = words_.Streets().EndWithin(line);
  std::string town(kernel::Trim(std::string_view(line).substr(end)));
  for (size_t at = kernel::WordEnd(line, 0); at < line.size() && address_.postcode.empty();
       at = kernel::WordEnd(line, at + 1)) {
    std::string rest = line.substr(at + 1);
    address_.postcode = TakePostcode(rest, country_);
    if (address_.postcode.empty()) continue;
    if (end < at) {
      town = line.substr(end + 1, at - end - 1);
      if (!rest.empty()) address_.LoseNote(rest);
    } else {
      end = at;
      town = std::move(rest);
    }
  }
  if (town.empty()) return;
  const std::string_view before = std::string_view(line).substr(0, end);
  const size_t street = words_.Streets().EndWithin(before);
  parts_.front().text.resize(street);
  if (street < end) {  // "22 High St Nether End Wexcombe"
    parts_.push_back({std::string(kernel::Trim(before.substr(street))), ColumnUse::kLine});
  }
  parts_.push_back({town, ColumnUse::kLine});
  address_.guesses.push_back(line + " to " + parts_.front().text + ", " + town);
}

// "5 High Street, Wexcombe" in the field for the town
void PlaceReader::TakeStreetOffTown() {
  size_t comma = std::min(address_.town.find(','), address_.town.size());
  // "High Street Wexcombe"
  const size_t end = words_.Streets().EndWithin(address_.town);
  const std::string_view behind = kernel::Trim(std::string_view(address_.town).substr(end));
  const std::string_view road = std::string_view(address_.town).substr(0, end);
  const bool is_road = words_.Streets().IsRoad(road) &&  // unlike "Burgh St Peter"
                       !words_.Has(settings::WordKind::kName, kernel::LastWord(road));
  if (end < comma && (KnowsTown(behind) || (is_road && MayBeTown(behind)))) comma = end;
  if (comma == address_.town.size()) return;
  const std::string_view street = std::string_view(address_.town).substr(0, comma);
  if (!words_.Streets().HasType(street)) return;
  parts_.push_back({std::string(street), ColumnUse::kLine});
  address_.town.erase(0, comma + 1);
  kernel::TrimInPlace(address_.town);
}

// Whether other rows have a name for a village of theirs.
bool PlaceReader::IsVillage(std::string_view name) const {
  return list_.RowsOfPlace(name) + list_.RowsBehindStreet(name) > 2 * list_.RowsOfTown(name, "");
}

// Whether a name may be that of a town, where another one is none: "Wexcombe" beside "Fife".
bool PlaceReader::MayBeTown(std::string_view name) const {
  constexpr std::ptrdiff_t kMostBlanks = 2;
  name = kernel::Trim(name.substr(0, words_.StartOfNote(name)));  // "Wexcombe via Ashby"
  return HasOwnCapitals(name) && !words_.Streets().HasType(name) &&
         std::ranges::count(name, ' ') <= kMostBlanks && !IsVillage(name) &&
         KindOfPlace(name, words_) == PlaceKind::kPlace;
}

std::string_view PlaceWithoutNote(std::string_view place, const CountryWords& words,
                                  ListedAddress& address) {
  if (words.IsTownOf(address.postcode, place)) return place;
  std::string_view behind = place;
  const std::string_view first = kernel::TakeWord(behind);
  if (words.Has(settings::WordKind::kBeside, first)) {
    address.LoseNote(first);
    place = behind;
  }
  // "Wexcombe. Dog bites!", but "St. Ives"
  constexpr size_t kShortestWord = 4;
  const size_t sign =
      std::min({place.find_first_of("(["), place.find(". ", kShortestWord), place.size()});
  const bool is_note = words.Country().IsRemark(place.substr(sign), place.substr(0, sign));
  // "Lakes Entrance" is a town.
  const size_t word = words.StartOfNote(place);
  const bool may_be_name =
      word > 0 && !words.Country().IsRemark(place.substr(word), "") && !kernel::HasDigit(place);
  const size_t note = words.BeginsWithCareOf(place) ? 0 : may_be_name ? place.size() : word;
  const size_t start = std::min(note, is_note ? sign : place.size());
  if (start == place.size()) return place;
  address.LoseNote(WithoutSigns(place.substr(start)));
  place = place.substr(0, start);
  while (!place.empty() && !kernel::IsAlnum(place.back())) place.remove_suffix(1);
  return place;
}

void ReadPlace(bool has_town_column, const CountryWords& words, const ListNames& list,
               std::vector<ListPart>& parts, ListedAddress& address) {
  // A column for flats may stand behind the whole address.
  std::vector<ListPart> flats;
  while (!has_town_column && !parts.empty() && parts.back().use == ColumnUse::kFlat) {
    flats.push_back(std::move(parts.back()));
    parts.pop_back();
  }
  PlaceReader reader(words, list, parts, address);
  reader.Read(has_town_column);
  reader.TakeOthersOffTown(has_town_column);
  reader.TakeNumberOffTown();
  std::move(flats.rbegin(), flats.rend(), std::back_inserter(parts));
}

}  // namespace lldbuild
