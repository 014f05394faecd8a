#include "tools/lldbuild/list/misspellings.h"

#include <algorithm>
#include <map>
#include <set>
#include <tuple>
#include <unordered_map>
#include <utility>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/name_likeness.h"

namespace lldbuild {

namespace {

// How near two names stand, and how much they may differ there if they are to be one. Where no
// postcode tells it, "Newbrige" is Newbridge, but "Karikari" may be another town than Kerikeri.
enum class Closeness : uint8_t { kFar, kArea, kUnknown, kDistrict, kStreet };
constexpr int MostDifference(Closeness closeness) {
  constexpr int kHundredths[] = {0, 8, 10, 17, 25};
  return kHundredths[static_cast<size_t>(closeness)];
}

// Whether it says where the town lies, too: "Adorf/Vogtl.", "Adorf (Vogtland)" and "Adorf i.V.",
// but "Adorf-Dorf" is a part of it.
bool IsTownWithRegion(std::string_view typed, std::string_view town) {
  if (!typed.starts_with(town) || typed.size() <= town.size() + 1) return false;
  const std::string_view behind = typed.substr(town.size());
  return kernel::IsAmong(behind[0], "/(") || behind.starts_with(" (") || behind.starts_with(" i");
}

// "Gala" for Galashiels, but "Ross" is another town than Ross Bay.
bool BeginsTown(std::string_view name, std::string_view town) {
  constexpr size_t kFewestLetters = 3, kFewestMissing = 2;
  return name.size() >= kFewestLetters && town.size() >= name.size() + kFewestMissing &&
         town.starts_with(name) && std::ranges::all_of(town, kernel::IsAnyLetter);
}

// "st johns" for "St. John's" and "Saint Johns", but "moosejaw" and "ploen" are other spellings of
// Moose Jaw and Plön.
std::string InPlainLetters(std::string_view name) {
  constexpr std::string_view kSaint = "saint ";
  std::string plain = kernel::Lower(name), letters;
  if (plain.starts_with(kSaint)) plain.replace(0, kSaint.size(), "st ");
  for (const char c : plain) {
    if (kernel::IsAmong(c, " -")) letters += ' ';
    if (kernel::IsAnyLetter(c)) letters += c;
  }
  return letters;
}

std::string DigitsOf(std::string name) {
  std::erase_if(name, [](char c) { return !kernel::IsDigit(c); });
  return name;
}

// The part of a postcode that neighbouring towns share: "AB1", and the "700" of "7003 AC".
std::string_view NeighbourhoodOf(std::string_view postcode) {
  constexpr size_t kDutchDigits = 3;
  const std::string_view district = DistrictOf(postcode);
  const bool is_dutch = district.size() < postcode.size() && !kernel::HasLetter(district);
  return is_dutch ? district.substr(0, kDutchDigits) : district;
}

// The postcodes that have but one street and town: none of those of whole towns, such as "B0S 1P0",
// a Canadian one of the country, nor one that only fills its column.
class StreetCodes {
 public:
  StreetCodes(std::span<const AddressRow> rows, const ListCountry& country) {
    if (country.postcodes_of == ListCountry::Postcodes::kStreets) return;
    for (const AddressRow& row : rows) streets_[row.address.postcode].insert(row.address.street);
  }

  // Empty for any other postcode.
  std::string Of(const ListedAddress& address) const {
    constexpr size_t kMostStreets = 20;  // with all that are misspelt
    const std::string& code = address.postcode;
    const auto streets = streets_.find(code);
    const bool is_one = streets != streets_.end() && streets->second.size() <= kMostStreets &&
                        code.size() > 1 && !(kernel::IsLetter(code[0]) && code[1] == '0');
    return is_one ? code : std::string();
  }

 private:
  std::unordered_map<std::string, std::set<std::string>> streets_;
};

// What the settings know of the towns where the rows lie. A row without a postcode lies where
// nearly all others do.
class TownsOfList {
 public:
  TownsOfList(std::span<const AddressRow> rows, const KnownTowns& towns) : towns_(towns) {
    constexpr int kFewest = 20, kTimesOthers = 20;
    std::map<std::string_view, int> areas;
    int all = 0;
    for (const AddressRow& row : rows) {
      if (row.address.postcode.empty()) continue;
      ++areas[AreaOf(row.address.postcode)];
      ++all;
    }
    for (const auto& [area, count] : areas) {
      if (count >= kFewest && count > kTimesOthers * (all - count)) area_ = area;
    }
  }

  // Without any region, it may lie anywhere.
  bool Has(const std::string& name, const ListedAddress& address) const {
    return towns_.Find(name, address.postcode, address.county) != nullptr;
  }
  // In its own spelling; null if none is called so there.
  const std::string* Find(const std::string& name, const ListedAddress& address) const {
    const std::string& postcode = PostcodeOf(address);
    const bool tells_region = !postcode.empty() || !address.county.empty();
    return tells_region ? towns_.Find(name, postcode, address.county) : nullptr;
  }
  const std::string* Meant(const std::string& name, bool may_be_slip,
                           const ListedAddress& address) const {
    return towns_.Meant(name, may_be_slip, PostcodeOf(address), address.county);
  }

 private:
  const std::string& PostcodeOf(const ListedAddress& address) const {
    if (!address.postcode.empty()) return address.postcode;
    return address.district.empty() ? area_ : address.district;
  }

  const KnownTowns& towns_;
  std::string area_;
};

// The towns and villages of a list, some of which are others misspelt or shortened.
class Places {
 public:
  Places(std::span<const AddressRow> rows, const StreetCodes& codes, const TownsOfList& towns) {
    for (const AddressRow& row : rows) {
      const ListedAddress& address = row.address;
      Note(address.town, address.locality, address, codes);
      if (address.locality != address.town) {
        Note(address.locality, address.town, address, codes);
        if (!address.locality.empty()) places_[address.locality].towns.insert(address.town);
      }
      for (const std::string* name : {&address.town, &address.locality}) {
        if (towns.Has(*name, address)) places_[*name].is_known = true;
      }
    }
    // "Wexcombe Road" and "Wexcombe Hall" speak for Wexcombe.
    for (const AddressRow& row : rows) {
      for (const std::string* name : {&row.address.street, &row.address.house}) {
        for (size_t end = name->find(' '); end != name->npos; end = name->find(' ', end + 1)) {
          const auto place = places_.find(name->substr(0, end));
          if (place == places_.end()) continue;
          ++place->second.rows;
          ++place->second.namesakes;
        }
      }
    }
    // The names of many rows come first, so that a slip of a slip is known.
    std::vector<const NamedPlace*> places;
    for (const auto& place : places_) {
      places.push_back(&place);
      for (const std::string& code : place.second.codes) with_code_[code].push_back(&place);
    }
    std::ranges::stable_sort(places, std::greater(),
                             [](const auto* place) { return place->second.rows; });
    for (const auto* place : places) {
      if (!place->second.is_known) Judge(*place);
    }
    constexpr int kMostSlips = 3;  // the "Sea" that is meant by the "See" that "o/S" is short for
    for (auto& [name, meant] : meant_) {
      for (int slip = 0; slip < kMostSlips; ++slip) {
        const std::string* right = MeantBy(meant);
        if (right != nullptr && *right != name) meant = *right;
      }
    }
  }

  // What a name is meant for; null if it is right.
  const std::string* MeantBy(const std::string& name) const {
    const auto meant = meant_.find(name);
    return meant != meant_.end() ? &meant->second : nullptr;
  }
  // Whether it is the town of so few rows that they may have it wrong.
  bool MayBeSlip(const std::string& name) const {
    constexpr int kFewRows = 3;
    const auto place = places_.find(name);
    return place != places_.end() && place->second.rows < kFewRows && place->second.towns.empty();
  }
  // A name that is as likely, and may be the same place.
  const std::string* Doubtful(const std::string& name) const {
    const auto doubt = doubts_.find(name);
    return doubt != doubts_.end() ? &doubt->second : nullptr;
  }

 private:
  struct Place {
    int rows = 0;
    bool is_known = false;                                   // a town of the settings
    int namesakes = 0;                                       // of these, the "Wexcombe Road"
    std::set<std::string> codes, streets, districts, areas;  // by postcode
    std::set<std::string> beside;                            // names that stand in a row with it
    std::set<std::string> towns;                             // of a village
    std::set<std::string> counties;
  };
  using NamedPlace = std::pair<const std::string, Place>;

  void Note(const std::string& name, const std::string& beside, const ListedAddress& address,
            const StreetCodes& codes) {
    if (name.empty()) return;
    Place& place = places_[name];
    ++place.rows;
    place.beside.insert(beside);
    if (!address.county.empty()) place.counties.insert(address.county);
    if (address.postcode.empty()) return;
    place.codes.insert(address.postcode);
    place.streets.insert(codes.Of(address));
    place.districts.insert(std::string(NeighbourhoodOf(address.postcode)));
    place.areas.insert(std::string(AreaOf(address.postcode)));
  }

  static Closeness ClosenessOf(const Place& place, const Place& other) {
    if (place.areas.empty() || other.areas.empty()) return Closeness::kUnknown;
    if (!place.streets.contains("") && std::ranges::includes(other.streets, place.streets)) {
      return Closeness::kStreet;
    }
    if (std::ranges::includes(other.districts, place.districts)) return Closeness::kDistrict;
    return std::ranges::includes(other.areas, place.areas) ? Closeness::kArea : Closeness::kFar;
  }

  // Whether they are villages of different towns, "Elmley, Ashby" and "Emley, Wexcombe", or towns
  // of different counties.
  static bool LieApart(const Place& place, const Place& other) {
    const bool share_county = place.counties.empty() || other.counties.empty() ||
                              std::ranges::any_of(place.counties, [&](const std::string& each) {
                                return other.counties.contains(each);
                              });
    if (!share_county) return true;
    const auto is_of_other = [&](const std::string& town) {
      return std::ranges::any_of(other.towns, [&](auto& known) { return IsLikeTown(town, known); });
    };
    return !place.towns.empty() && !other.towns.empty() &&
           std::ranges::none_of(place.towns, is_of_other);
  }

  // The names that it may be meant for: they have its first letter, or a town's postcode. But
  // villages with one postcode may be Eastside and Westside.
  std::vector<const NamedPlace*> LikeNames(const NamedPlace& place) const {
    std::vector<const NamedPlace*> names;
    const char first = place.first[0];
    for (auto other = places_.lower_bound(std::string(1, first));
         other != places_.end() && other->first[0] == first; ++other) {
      names.push_back(&*other);
    }
    if (!place.second.towns.empty()) return names;
    for (const std::string& code : place.second.codes) {
      std::ranges::copy_if(with_code_.at(code), std::back_inserter(names),
                           [&](const NamedPlace* other) { return other->first[0] != first; });
    }
    return names;
  }

  // The likeliest of these.
  void Judge(const NamedPlace& judged) {
    const auto& [name, place] = judged;
    constexpr int kFew = 3, kMany = 10, kMostDoubtful = 30, kLetter = 12, kShortened = 100;
    std::tuple<Closeness, int, int> most(Closeness::kFar, 0, 0);
    for (const NamedPlace* other : LikeNames(judged)) {
      const auto& [meant, better] = *other;
      // "100 Mile House" and "150 Mile House" are two.
      if (meant == name || better.rows < place.rows || DigitsOf(name) != DigitsOf(meant)) continue;
      const Closeness closeness = ClosenessOf(place, better);
      if (closeness == Closeness::kFar) continue;
      const int difference = DifferenceOf(name, meant);
      // Of "Wexcmobe" and Wexcombe both may have a road, but that of the one is misspelt as well.
      const bool has_own_namesake = place.namesakes > 0 && better.namesakes == 0;
      const int rows = place.rows - (has_own_namesake ? 0 : place.namesakes);
      const bool may_be_slip = rows == 1 || (better.rows >= kMany * rows && !has_own_namesake);
      // One postcode may have Rollshausen, Bilshausen and Hausen.
      const int of_other_letter = name.size() == meant.size() ? kLetter + 1 : kLetter - 2;
      const int most_different = name[0] == meant[0]
                                     ? MostDifference(closeness)
                                     : std::min(MostDifference(closeness), of_other_letter);
      const bool is_slip = may_be_slip && difference < most_different;
      const bool begins_it = BeginsTown(name, meant) && better.rows >= kFew * place.rows;
      const bool is_short =
          IsShortened(name, meant, closeness) || (begins_it && closeness >= Closeness::kDistrict);
      if (!is_slip && !is_short) {
        const bool may_be_same =  // "Obam", where ten rows have Oban, and "Hoath" beside Howth
            place.rows == 1 && closeness >= Closeness::kUnknown &&
            (begins_it || difference < (better.rows >= kMany ? kMostDoubtful : kLetter)) &&
            !LieApart(place, better);
        if (may_be_same) doubts_.try_emplace(name, meant);
        continue;
      }
      const bool is_near = difference < MostDifference(Closeness::kDistrict);
      const bool is_other =  // "Ash, Aldershot", and the longer one of "Newtown" and "N'town"
          IsTownWithRegion(meant, name) ||
          (!is_near && (place.beside.contains(meant) || IsShortFor(meant, name)));
      if (closeness < Closeness::kStreet && LieApart(place, better)) continue;
      if (is_other) continue;
      const bool is_same = IsPartOf(name, meant) && IsPartOf(meant, name);  // "Rich Hill"
      // A slip tells more than a short form, and of these, the name of more rows is meant.
      const std::tuple likely(closeness, is_slip ? -difference : -kShortened, better.rows);
      if (better.rows == place.rows && (is_slip || is_same)) {
        if (rows == 1 && !is_same) doubts_.try_emplace(name, meant);
      } else if (likely > most) {
        most = likely;
        meant_[name] = meant;
      }
    }
  }

  static bool IsShortened(const std::string& name, const std::string& meant, Closeness closeness) {
    // "NL" is short for a town where its postcode tells so.
    constexpr size_t kCountryLetters = 2;
    const bool may_be_short = closeness >= Closeness::kDistrict || name.size() > kCountryLetters;
    return IsTownWithRegion(name, meant) || (may_be_short && IsShortFor(name, meant)) ||
           (closeness == Closeness::kStreet && IsPartOf(name, meant));
  }

  std::map<std::string, Place> places_;
  std::unordered_map<std::string, std::vector<const NamedPlace*>> with_code_;
  std::unordered_map<std::string, std::string> meant_, doubts_;  // by the misspelt name
};

// These get their own spelling: "Moose Jaw" for "Moosejaw".
void SpellTowns(std::span<AddressRow> rows, const TownsOfList& towns) {
  for (AddressRow& row : rows) {
    for (std::string* name : {&row.address.town, &row.address.locality}) {
      const std::string* town = towns.Find(*name, row.address);
      // The rows decide whether "St Johns" has an apostrophe, or a whole "Saint".
      if (town == nullptr || InPlainLetters(*town) == InPlainLetters(*name)) continue;
      row.changes.push_back(*name + " to " + *town + ", as it is spelt");
      *name = *town;
    }
  }
}

// Whether a name that the settings do not know there is meant for another one, which it becomes.
bool MendName(const Places& places, const TownsOfList& towns, ListedAddress& address,
              std::string& name) {
  const auto become = [&](const std::string* better, std::string_view reason) {
    if (better == nullptr) return false;
    address.guesses.push_back(name + " to " + *better + ", as " + std::string(reason));
    name = *better;
    return true;
  };
  // Other rows come first, as they may have a village that the settings do not know.
  const bool is_of_rows = become(places.MeantBy(name), "in other rows");
  if (towns.Find(name, address) != nullptr) return true;
  return become(towns.Meant(name, places.MayBeSlip(name), address), "it is spelt") || is_of_rows;
}

void MendPlaces(std::span<AddressRow> rows, const StreetCodes& codes, const CountryWords& words) {
  const ListCountry& country = words.Country();
  const TownsOfList towns(rows, words.Towns());
  SpellTowns(rows, towns);
  const Places places(rows, codes, towns);
  for (AddressRow& row : rows) {
    ListedAddress& address = row.address;
    for (std::string* name : {&address.town, &address.locality}) {
      const bool is_clear = towns.Find(*name, address) != nullptr ||
                            MendName(places, towns, address, *name) ||
                            country.IsOfAddress(address.postcode);
      const std::string* other = is_clear ? nullptr : places.Doubtful(*name);
      if (other == nullptr) continue;
      // Without its village it may be another house of the town.
      if (name == &address.town || !country.IsSurelyOwn(address.postcode)) {
        address.doubt = *name + " may be " + *other;
      } else {
        address.Lose(std::exchange(*name, {}), "it may be " + *other);
      }
    }
    if (address.locality == address.town) address.locality.clear();
  }
}

// "22 High Street, Allora" with the postcode of Allora lies there, though its town is Warwick.
void TakeTownsOfPostcodes(std::span<AddressRow> rows) {
  std::unordered_map<std::string, std::map<std::string, int>> towns;  // by postcode
  for (const AddressRow& row : rows) ++towns[row.address.postcode][row.address.town];
  for (AddressRow& row : rows) {
    ListedAddress& address = row.address;
    if (address.locality.empty() || address.postcode.empty()) continue;
    std::map<std::string, int>& known = towns.at(address.postcode);
    if (known[address.locality] <= known[address.town]) continue;
    address.guesses.push_back((address.town.empty() ? "no town" : address.town) + " to " +
                              address.locality + ", as in other rows of its postcode");
    address.town = std::exchange(address.locality, {});
  }
}

// Streets that are nearly alike and stand in the same place are one: that of more rows, or else the
// first, if the place is so small that it can hardly have both. In a larger one, a name that
// several rows have is no slip.
template <typename PlaceOf>
void UniteStreets(std::span<AddressRow> rows, const StreetNames& names, Closeness closeness,
                  bool is_small, PlaceOf place_of) {
  constexpr int kRow = 2;  // so that the first name of a place is one half ahead
  std::map<std::string, int> counts;
  for (const AddressRow& row : rows) counts[row.address.street] += kRow;
  std::unordered_map<std::string, std::map<std::string, int>> places;
  for (const AddressRow& row : rows) {
    const std::string& street = row.address.street;
    std::map<std::string, int>& streets = places[place_of(row.address)];
    streets.emplace(street, counts.at(street) + (streets.empty() && is_small ? 1 : 0));
  }
  places.erase("");
  for (AddressRow& row : rows) {
    std::string& street = row.address.street;
    const auto place = places.find(place_of(row.address));
    const bool may_be_slip = is_small || counts.at(street) == kRow;
    if (street.empty() || place == places.end() || !may_be_slip) continue;
    const std::string* better = nullptr;
    int most = place->second.at(street);
    for (auto known = place->second.lower_bound(street.substr(0, 1));
         known != place->second.end() && known->first[0] == street[0]; ++known) {
      const auto& [other, rows_of] = *known;
      // A letter too few is a slip, but another one may make another name: "Bergstraße" and
      // "Burgstraße" differ like "Berg Road" and "Burg Road".
      const int difference =
          street.size() == other.size()
              ? DifferenceOf(names.WithTypeApart(street), names.WithTypeApart(other))
              : DifferenceOf(street, other);
      const bool is_slip = rows_of > most && DigitsOf(other) == DigitsOf(street) &&
                           difference < MostDifference(closeness);
      if (!is_slip) continue;
      most = rows_of;
      better = &other;
    }
    if (better == nullptr) continue;
    row.address.guesses.push_back(street + " to " + *better + ", as in other rows");
    street = *better;
  }
}

}  // namespace

bool IsLikeTown(std::string_view typed, std::string_view meant) {
  return DifferenceOf(typed, meant) < MostDifference(Closeness::kStreet);
}

void MendNames(std::span<AddressRow> rows, const CountryWords& words) {
  const ListCountry& country = words.Country();
  const StreetCodes codes(rows, country);
  UniteStreets(rows, words.Streets(), Closeness::kStreet, /*is_small=*/true,
               [&](const ListedAddress& address) { return codes.Of(address); });
  // The houses with one number, which may stand in several streets.
  UniteStreets(
      rows, words.Streets(), Closeness::kArea, /*is_small=*/true, [](const ListedAddress& address) {
        const std::string& place = address.postcode.empty() ? address.town : address.postcode;
        return address.number.empty() ? std::string() : place + "|" + address.number;
      });
  if (country.village.empty()) TakeTownsOfPostcodes(rows);
  MendPlaces(rows, codes, words);
  UniteStreets(rows, words.Streets(), Closeness::kArea, /*is_small=*/false,
               [](const ListedAddress& address) { return address.town; });
}

}  // namespace lldbuild
