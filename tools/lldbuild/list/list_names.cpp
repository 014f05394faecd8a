#include "tools/lldbuild/list/list_names.h"

#include <algorithm>
#include <array>
#include <utility>

#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/place_kind.h"
#include "tools/lldbuild/list/row_comparison.h"
#include "tools/lldbuild/list/spellings.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

namespace {

constexpr std::string_view kAnyArea = "any";

// "Richards Castle" is Richard's Castle, and "Cleehill" Clee Hill.
std::string KeyOf(std::string_view name) {
  std::string key = kernel::Upper(name);
  std::erase_if(key, [](char c) { return !kernel::IsAlnum(c); });
  return key;
}
std::string KeyOf(std::string_view town, std::string_view name) {
  return KeyOf(town) + "|" + KeyOf(name);
}
std::string KeyOfStreet(std::string_view town, std::string_view street) {
  return KeyOf(town) + "|" + kernel::Upper(street);
}

template <typename Visit>
void ForEachName(std::string_view names, Visit visit) {
  for (const std::string_view name : kernel::Split(names, ',')) {
    if (!name.empty()) visit(kernel::Trim(name));
  }
}

// The town, and those of its neighbours there that have such a postcode.
std::array<std::string, 2> AreasOf(const ListedAddress& address) {
  constexpr size_t kLastLetters = 2;  // of "AB1 2CD"
  const std::string& code = address.postcode;
  return {KeyOf(address.town, "any"),
          KeyOf(address.town, code.substr(0, code.size() - std::min(code.size(), kLastLetters)))};
}

int RowsOf(const std::map<std::string, int>& counts, const std::string& key) {
  const auto known = counts.find(key);
  return known == counts.end() ? 0 : known->second;
}

}  // namespace

void ListNames::Learn(const ListedAddress& address) {
  ++rows_;
  has_notes_ |= address.has_note;
  persons_ += address.is_persons ? 1 : 0;
  firms_ += address.is_firms ? 1 : 0;
  if (!address.town.empty()) {
    ++(kernel::Lower(address.town) == address.town ? small_towns_ : other_towns_);
    capital_towns_ += kernel::Upper(address.town) == address.town ? 1 : 0;
  }
  ++codes_[address.postcode];
  half_codes_ += !address.postcode.empty() && kernel::AreDigits(address.postcode) ? 1 : 0;
  if (!address.elsewhere.empty()) ++elsewhere_[address.elsewhere];
  names_below_streets_ += address.below_street.empty() ? 0 : 1;
  notes_below_streets_ += address.has_note_below_street ? 1 : 0;
  const auto know = [&](std::string_view name) { ++places_[KeyOf(name)]; };
  ForEachName(address.locality + "," + address.behind_street + "," + address.below_street,
              [&](std::string_view name) {
                ++villages_[KeyOf(address.town, name)];
                ++villages_[KeyOf(DistrictOf(address.postcode), name)];
              });
  ForEachName(address.town, know);
  ForEachName(address.locality, know);
  ++towns_[KeyOf(AreaOf(address.postcode), address.town)];
  ++towns_[KeyOf(kAnyArea, address.town)];
  if (!address.street.empty() && !address.has_open_street) {
    ++streets_[KeyOfStreet(address.town, address.street)];
    ++streets_[KeyOfStreet(kAnyArea, address.street)];
  }
  const auto areas = AreasOf(address);
  for (const std::string& area : areas) areas_[area] += address.locality.empty() ? 1 : 0;
  std::string names = address.behind_street + "," + address.below_street;
  if (address.number.empty()) names += "," + address.street;  // "Rose House, Nether End"
  ForEachName(names, [&](std::string_view name) {
    ++behind_street_[KeyOf(name)];
    for (const std::string& area : areas) ++behind_street_[KeyOf(area, name)];
    ++behind_street_[KeyOf(address.street, name)];
  });
}

size_t ListNames::EndOfStreet(std::string_view text, std::string_view town) const {
  if (RowsOfStreet(text, town) > 1) return text.size();  // the text itself is one of the rows
  for (size_t end = text.size(); end > 0;) {
    end = kernel::SkipBackWhile(text, kernel::WordStart(text, end), kernel::IsSpace);
    if (RowsOfStreet(text.substr(0, end), town) > 0) return end;
  }
  return 0;
}

bool ListNames::HasStreet(std::string_view name) const { return RowsOfStreet(name) > 0; }

int ListNames::RowsOfStreet(std::string_view name) const { return RowsOfStreet(name, kAnyArea); }

int ListNames::RowsOfStreet(std::string_view name, std::string_view town) const {
  return RowsOf(streets_, KeyOfStreet(town, name));
}

int ListNames::RowsOfTown(std::string_view town, std::string_view postcode) const {
  if (postcode.empty()) return RowsOf(towns_, KeyOf(kAnyArea, town));
  return RowsOf(towns_, KeyOf(AreaOf(postcode), town)) + RowsOf(towns_, KeyOf("", town));
}

std::string_view ListNames::TownWithin(std::string_view text, std::string_view postcode) const {
  constexpr int kFewNotes = 5;  // alike, among so many rows of a town
  const int others = RowsOfTown(text, postcode) - 1;
  for (size_t start = 0; start < text.size();
       start = kernel::SkipBlanks(text, kernel::WordEnd(text, start))) {
    for (size_t end = text.size(); end > start; --end) {
      // "Frankfurt/Main" and "Wexcombe-Ashby" are whole names.
      const bool may_end = end == text.size() || kernel::IsAmong(text[end], " .,;:!?(");
      if (!may_end || !kernel::IsAlnum(text[end - 1])) continue;
      const std::string_view name = text.substr(start, end - start);
      if (RowsOfTown(name, postcode) > std::max(1, kFewNotes * others)) return name;
    }
  }
  return text;
}

int ListNames::RowsBehindStreet(std::string_view name) const {
  return RowsOf(behind_street_, KeyOf(name));
}

bool ListNames::HasHalfCodesNear(std::string_view postcode) const {
  constexpr int kMany = 10;  // a tenth
  constexpr size_t kDigitsOfArea = 2;
  const std::string_view area = postcode.substr(0, kDigitsOfArea);
  int rows = 0;
  for (auto code = codes_.lower_bound(std::string(area));
       code != codes_.end() && code->first.starts_with(area); ++code) {
    rows += code->second;
  }
  return kMany * half_codes_ > rows_ && rows > 1;
}

int ListNames::RowsOfCode(std::string_view postcode) const {
  return RowsOf(codes_, std::string(postcode));
}

int ListNames::RowsOfPlace(std::string_view name) const { return RowsOf(places_, KeyOf(name)); }

int ListNames::RowsElsewhere(std::string_view house) const {
  return RowsOf(elsewhere_, std::string(house));
}

bool ListNames::HasVillage(std::string_view town, std::string_view name) const {
  return RowsOf(villages_, KeyOf(town, name)) > 0;
}

bool ListNames::HasPlaceNear(const ListedAddress& address, std::string_view name) const {
  return HasVillage(address.town, name) || HasVillage(DistrictOf(address.postcode), name) ||
         RowsOfTown(name, "") > 0;
}

bool ListNames::HasBelowStreet(std::string_view name) const {
  return RowsOfPlace(name) > 0 || RowsBehindStreet(name) > 0;
}

// Neighbours are in the same village, but have notes of their own, which are spread over the list.
bool ListNames::IsVillage(std::string_view name, const ListedAddress& address) const {
  // But the Halifax of other postcodes is no village here.
  const bool is_none_here = RowsOfPlace(name) == RowsOf(towns_, KeyOf(kAnyArea, name)) &&
                            RowsOfTown(name, address.postcode) == 0;
  if (!is_none_here) return true;
  if (!has_notes_ && (!IsShort() || HasOwnCapitals(name))) return true;
  return std::ranges::any_of(AreasOf(address), [&](const std::string& area) {
    const int rows = RowsOf(areas_, area), together = RowsOf(behind_street_, KeyOf(area, name));
    const bool is_only_here = 4 * rows <= rows_ && 3 * together > 2 * RowsBehindStreet(name);
    return together > 1 && (is_only_here || 2 * together >= rows);
  });
}

namespace {

// Where the number comes first, hardly anything else stands behind the street in capitals. Where it
// follows the street, and houses have no names, a single word may: "Hoofdstraat 5 Hopdorp", but
// "Hoofdstraat 5 Rechts".
bool MayBeVillage(std::string_view name, const CountryWords& words, const ListedAddress& address) {
  const ListCountry& country = words.Country();
  const bool may_be =
      country.number_follows_street
          ? country.unit.empty() && name.find(' ') == name.npos && MayBePlace(name, address)
          : !country.village.empty();
  return may_be && HasOwnCapitals(name) && !words.Streets().HasType(name) &&
         KindOfPlace(name, words) == PlaceKind::kPlace && !words.NamesHouse(name) &&
         !words.NamesFirm(name) && !words.NamesPart(name) && !words.IsPartWord(FirstWord(name)) &&
         !words.NamesPerson(name);
}

}  // namespace

void ListNames::SortBehindStreet(const CountryWords& words, ListedAddress& address) const {
  // Notes end an address, so that what has its town behind it is a village.
  constexpr int kFewNotes = 8;  // among so many names
  const bool is_place_of_villages = kFewNotes * notes_below_streets_ < names_below_streets_;
  if (is_place_of_villages && HasOwnCapitals(address.below_street)) {
    AppendPart(address.locality, std::exchange(address.below_street, {}));
  }
  AppendPart(address.behind_street, std::exchange(address.below_street, {}));
  ForEachName(std::exchange(address.behind_street, {}), [&](std::string_view name) {
    if (kernel::EqualNoCase(name, address.town)) return;
    // "New Road Side", where no other street has a "Side" behind it
    const int rows = RowsBehindStreet(name);
    const bool is_of_street = name == address.street_end && rows > 1 && RowsOfPlace(name) == 0 &&
                              RowsOf(behind_street_, KeyOf(address.street, name)) == rows;
    if (is_of_street) {
      address.street.append(" ").append(name);
    } else if (IsVillage(name, address)) {
      AppendPart(address.locality, name);
    } else {
      address.unknown = name;
      if (!MayBeVillage(name, words, address)) return address.LoseNote(name);
      AppendPart(address.locality, name);
      address.guesses.push_back("no village to " + std::string(name) + ", which ends the address");
    }
  });
}

}  // namespace lldbuild
