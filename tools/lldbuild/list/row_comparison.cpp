#include "tools/lldbuild/list/row_comparison.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>
#include <unordered_map>
#include <utility>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/spellings.h"

namespace lldbuild {

namespace {

using Postcodes = ListCountry::Postcodes;

bool HasHouse(const ListedAddress& address) {
  return !address.house.empty() || !address.number.empty();
}

// The flats of a house that lack the postcode have that of the others, unless each has its own.
void ShareWithinHouses(std::span<AddressRow> rows, const ListCountry& country) {
  std::unordered_map<std::string, std::string> codes;  // by house; empty when there are several
  const auto house_of = [&](const ListedAddress& address) {
    std::string house = kernel::Join({address.county, address.town, address.locality,
                                      address.street, address.house, address.number},
                                     "|");
    if (country.postcodes_of == Postcodes::kAddresses) {
      house += kernel::Join({"", address.part, address.unit, address.firm}, "|");
    }
    return house;
  };
  for (const AddressRow& row : rows) {
    const std::string& code = row.address.postcode;
    if (code.empty() || !HasHouse(row.address)) continue;
    const auto [known, is_new] = codes.try_emplace(house_of(row.address), code);
    if (known->second != code) known->second.clear();
  }
  for (AddressRow& row : rows) {
    if (!row.address.postcode.empty() || !HasHouse(row.address)) continue;
    const auto known = codes.find(house_of(row.address));
    if (known == codes.end() || known->second.empty()) continue;
    row.address.postcode = known->second;
    row.changes.push_back("no postcode to " + known->second +
                          ", which the house has in other rows");
  }
}

// A house without a postcode has that of both its neighbours on its side of the street. Where towns
// have few postcodes, all that lies in a street has the same.
void TakeFromNeighbours(std::span<AddressRow> rows, const ListCountry& country) {
  struct House {
    int number;
    const std::string* code;
  };
  std::unordered_map<std::string, std::vector<House>> sides;
  const auto side_of = [&](const ListedAddress& address, int number) {
    const bool is_odd = country.postcodes_of == Postcodes::kSides && number % 2 != 0;
    return kernel::Join({address.county, address.town, address.locality, address.street}, "|") +
           (is_odd ? "|odd" : "");
  };
  for (const AddressRow& row : rows) {
    const ListedAddress& address = row.address;
    const int number = kernel::ToLong(address.number);
    if (number <= 0 || address.street.empty() || address.postcode.empty()) continue;
    sides[side_of(address, number)].push_back({number, &address.postcode});
  }
  for (auto& [side, houses] : sides) std::ranges::sort(houses, {}, &House::number);

  std::vector<std::pair<AddressRow*, std::string>> found;
  for (AddressRow& row : rows) {
    const int number = kernel::ToLong(row.address.number);
    const auto side = sides.find(side_of(row.address, number));
    if (number <= 0 || !row.address.postcode.empty() || side == sides.end()) continue;
    std::span<const House> neighbours = side->second;
    if (country.postcodes_of == Postcodes::kSides) {
      const auto next = std::ranges::lower_bound(neighbours, number, {}, &House::number);
      if (next == neighbours.begin() || next == neighbours.end()) continue;
      neighbours = std::span(next - 1, 2);
    }
    const std::string& code = *neighbours.front().code;
    const bool is_same = std::ranges::all_of(
        neighbours, [&](const House& neighbour) { return *neighbour.code == code; });
    if (is_same) found.emplace_back(&row, code);
  }
  for (auto& [row, code] : found) {
    row->changes.push_back("no postcode to " + code + ", which the neighbours have");
    row->address.postcode = std::move(code);
  }
}

// The "AB1" of "AB1 2CD", and the whole of "3999".
std::string DistrictOf(const std::string& postcode) {
  return postcode.substr(0, postcode.find(' '));
}

std::vector<std::string_view> WordsOf(std::string_view name) {
  std::vector<std::string_view> words;
  for (size_t at = 0; at < name.size();) {
    const size_t start = kernel::SkipWhile(name, at, [](char c) { return !kernel::IsAlnum(c); });
    at = kernel::SkipWhile(name, start, kernel::IsAlnum);
    if (at > start) words.push_back(name.substr(start, at - start));
  }
  return words;
}

// Whether a word is the other one without some of its letters, but with the first.
bool IsWordOf(std::string_view word, std::string_view whole) {
  size_t found = 0;
  for (char c : whole) {
    if (found == word.size()) break;
    if (kernel::ToUpper(word[found]) == kernel::ToUpper(c)) ++found;
    if (found == 0) return false;
  }
  return found == word.size();
}

// "Kendle" and "Kendal", "Keynsham" and "Kenysham" have the same consonants.
bool SoundsAlike(std::string_view typed, std::string_view meant) {
  constexpr size_t kShortest = 6, kMostErrors = 2;
  const auto consonants = [](std::string_view name) {
    std::string letters = kernel::Upper(name);
    std::erase_if(letters, [](char c) { return kernel::IsAmong(c, "AEIOUY"); });
    return letters;
  };
  return typed.size() >= kShortest && consonants(typed) == consonants(meant) &&
         kernel::EditDistance(typed, meant) <= kMostErrors;
}

// Whether one key was missed, hit twice or wrongly, or two were hit in the wrong order. Hardly
// anybody misses the first letter, by which Harlow differs from Marlow.
bool IsSlip(std::string_view typed, std::string_view meant) {
  constexpr size_t kShortest = 4;
  if (typed.size() < kShortest || typed[0] != meant[0]) return false;
  const auto [rest, meant_rest] = std::ranges::mismatch(typed, meant);
  const bool has_swapped = typed.end() - rest > 1 && meant.end() - meant_rest > 1 &&
                           rest[0] == meant_rest[1] && rest[1] == meant_rest[0] &&
                           std::equal(rest + 2, typed.end(), meant_rest + 2, meant.end());
  constexpr size_t kLongName = 6;  // "Nothram" for "Northam", but Cremona is no Canmore
  const bool has_same_letters = typed.size() >= kLongName && typed[1] == meant[1] &&
                                std::ranges::is_permutation(typed, meant);
  return has_swapped || has_same_letters || kernel::EditDistance(typed, meant) == 1 ||
         SoundsAlike(typed, meant);
}

// "Kendle" and "N/C Emlyn", where a Kendal or Newcastle Emlyn has the very same postcode.
bool IsWrittenLike(std::string_view typed, std::string_view meant) {
  constexpr size_t kShortest = 6, kFirstLetters = 5;
  // "Aldeborough" for "Aldeburgh"
  const size_t most_errors =
      typed.substr(0, kFirstLetters) == meant.substr(0, kFirstLetters) ? 3 : 2;
  const std::vector<std::string_view> words = WordsOf(typed), wholes = WordsOf(meant);
  return IsWordOf(kernel::Join({words.begin(), words.end()}, ""),
                  kernel::Join({wholes.begin(), wholes.end()}, "")) ||
         (typed.size() >= kShortest && kernel::EditDistance(typed, meant) <= most_errors);
}

// Whether it is short for a name, of which it has all words: "Goolwa Bch" and "S/Bridge". A single
// word must show that it is short: "MR" and "N'hampton", but not "Bath".
bool IsShortFor(std::string_view typed, std::string_view meant) {
  if (typed.size() >= meant.size()) return false;
  const std::vector<std::string_view> words = WordsOf(typed), wholes = WordsOf(meant);
  if (wholes.size() > 1 && std::ranges::equal(words, wholes, IsWordOf)) return true;
  std::string whole(typed);  // "B/mans Bay"
  std::erase_if(whole, [](char c) { return kernel::IsAmong(c, "'/"); });
  if (wholes.size() > 1) return std::ranges::equal(WordsOf(whole), wholes, IsWordOf);
  const std::string letters = kernel::Join({words.begin(), words.end()}, "");
  return (HasNoVowel(typed) || typed.find_first_of("'/") != typed.npos) && IsWordOf(letters, meant);
}

// "Braughton" beside many rows of Braunton, which may be another town as well.
bool MayBeSlip(std::string_view typed, std::string_view meant) {
  constexpr size_t kLongName = 8, kMostErrors = 2;
  return typed.size() >= kLongName && typed.substr(0, 3) == meant.substr(0, 3) &&
         kernel::EditDistance(typed, meant) <= kMostErrors;
}

// Whether it says where the town lies, too: "Adorf/Vogtl.", "Adorf (Vogtland)" and "Adorf i.V.",
// but "Adorf-Dorf" is a part of it.
bool IsTownWithRegion(std::string_view typed, std::string_view town) {
  if (!typed.starts_with(town) || typed.size() <= town.size() + 1) return false;
  const std::string_view behind = typed.substr(town.size());
  return kernel::IsAmong(behind[0], "/(") || behind.starts_with(" (") || behind.starts_with(" i");
}

std::string DigitsOf(std::string name) {
  std::erase_if(name, [](char c) { return !kernel::IsDigit(c); });
  return name;
}

using Towns = std::map<std::string, int>;  // with the number of their rows

// The most usual town that a rarer one is a slip of, or short for; null if there is none. Others
// may have the same postcode.
const std::pair<const std::string, int>* MeantTown(const std::string& town, const Towns& towns,
                                                   const Towns& of_code) {
  if (town.empty()) return nullptr;
  const std::pair<const std::string, int>* meant = nullptr;
  int most = towns.at(town);
  for (auto other = towns.lower_bound(town.substr(0, 1));
       other != towns.end() && other->first[0] == town[0]; ++other) {
    // "100 Mile House" and "150 Mile House" are two.
    if (other->second <= most || DigitsOf(town) != DigitsOf(other->first)) continue;
    constexpr size_t kShortName = 4;  // "Lehr" is a slip beside many a Leer.
    constexpr int kMany = 10;
    const bool may_be_slip = town.size() > kShortName || other->second >= kMany * towns.at(town);
    const bool is_meant = (may_be_slip && IsSlip(town, other->first)) ||
                          IsShortFor(town, other->first) || IsTownWithRegion(town, other->first) ||
                          (of_code.contains(other->first) && IsWrittenLike(town, other->first));
    if (!is_meant) continue;
    most = other->second;
    meant = &*other;
  }
  return meant;
}

// Finds the towns and villages that rows have misspelt or shortened.
class TownMender {
 public:
  explicit TownMender(std::span<AddressRow> rows) : rows_(rows) {
    for (const AddressRow& row : rows) {
      const std::string &code = row.address.postcode, &town = row.address.town;
      ++districts_[""][town];
      if (!code.empty()) ++districts_[DistrictOf(code)][town];
      ++codes_[code][town];
      ++areas_[std::string(AreaOf(code))][town];
    }
    const Towns anywhere = areas_[""];  // of rows without a postcode
    for (auto& [area, towns] : areas_) {
      for (const auto& [town, count] : anywhere) towns[town] += area.empty() ? 0 : count;
    }
  }

  void TakeTownsOfPostcodes();
  void MendTowns();
  void MendVillages();

 private:
  bool MayBeFarAway(const std::string& town) const;
  void Mend(ListedAddress& address, std::string& town, const Towns& towns);

  const std::span<AddressRow> rows_;
  // With the whole country, for rows without a postcode. A full British one lies in one town.
  std::unordered_map<std::string, Towns> districts_, codes_, areas_;
};

// "22 High Street, Allora" with the postcode of Allora lies there, though its town is Warwick.
void TownMender::TakeTownsOfPostcodes() {
  for (AddressRow& row : rows_) {
    ListedAddress& address = row.address;
    if (address.locality.empty() || address.postcode.empty()) continue;
    Towns& towns = codes_.at(address.postcode);
    if (towns[address.locality] <= towns[address.town]) continue;
    address.guesses.push_back(address.town + " to " + address.locality +
                              ", as in other rows of its postcode");
    address.town = std::exchange(address.locality, {});
  }
}

// "W'ton" may be districts away from what it is short for, and a long name has few others like it.
bool TownMender::MayBeFarAway(const std::string& town) const {
  constexpr size_t kLongName = 6;
  return town.find_first_of("'/.") != town.npos ||
         (town.size() >= kLongName && !kernel::HasDigit(town) && districts_.at("").at(town) == 1);
}

void TownMender::Mend(ListedAddress& address, std::string& town, const Towns& towns) {
  const std::string& code = address.postcode;
  // A full one, unless it is a Canadian one of the country, "B0S 1P0".
  const bool is_streets =
      code.find(' ') != code.npos && !(kernel::IsLetter(code[0]) && kernel::CharAt(code, 1) == '0');
  const Towns of_code = is_streets ? codes_.at(code) : Towns();
  const Towns::value_type* meant = MeantTown(town, towns, of_code);
  if (meant == nullptr && &town == &address.town && MayBeFarAway(town)) {
    meant = MeantTown(town, areas_.at(std::string(AreaOf(code))), {});
  }
  if (meant != nullptr) {
    address.guesses.push_back(town + " to " + meant->first + ", as in other rows");
    town = meant->first;
    return;
  }
  constexpr int kMany = 10;
  const auto like = std::ranges::find_if(towns, [&](const auto& other) {
    return towns.at(town) == 1 && other.second >= kMany && MayBeSlip(town, other.first) &&
           !IsShortFor(other.first, town);  // "Lohr a.Main" is Lohr am Main
  });
  if (like != towns.end()) address.doubt = town + " may be " + like->first;
}

// A town that another one is meant by must be the rarer one. One that a postcode speaks for is no
// slip in rows without any either.
void TownMender::MendTowns() {
  std::set<std::string> sure;
  for (const bool has_district : {true, false}) {
    for (AddressRow& row : rows_) {
      std::string& town = row.address.town;
      const std::string district = DistrictOf(row.address.postcode);
      if (has_district == district.empty() || (!has_district && sure.contains(town))) continue;
      Mend(row.address, town, districts_.at(district));
      if (has_district) sure.insert(town);
    }
  }
}

// Neighbouring villages may be called alike, so that only a single row is a slip, and no other
// letter in the same place: Bromfield is next to Brimfield. Nor is what the rest of the row says as
// well: Sowerby of Sowerby Bridge.
void TownMender::MendVillages() {
  const auto are_alike = [](std::string_view name, std::string_view other) {
    constexpr size_t kLongName = 10;
    return name.size() == other.size() && name.size() < kLongName &&
           kernel::EditDistance(name, other) == 1;
  };
  std::unordered_map<std::string_view, Towns> areas;  // with their villages and towns
  std::unordered_map<std::string, Towns> villages;    // by town
  Towns all;  // the Bromfield that lies in a street's place, too
  for (const AddressRow& row : rows_) {
    const ListedAddress& address = row.address;
    for (const std::string& name : {address.locality, address.town}) {
      ++areas[AreaOf(address.postcode)][name];
      ++all[name];
    }
    ++all[address.street];
    ++villages[address.town][address.locality];
  }
  for (AddressRow& row : rows_) {
    ListedAddress& address = row.address;
    const Towns& places = areas.at(AreaOf(address.postcode));
    // Whitley of Goole is no slip of the Wheatley of Doncaster.
    Towns near = villages[address.town];
    for (const auto& [town, rows] : areas_[std::string(AreaOf(address.postcode))])
      near[town] += rows;
    // "Ash" of Aldershot is not short for it.
    if (!IsSlip(address.locality, address.town)) near.erase(address.town);
    const std::string others = address.street + "," + address.town;
    for (std::string* name : {&address.locality, &address.town}) {
      const bool may_be_other = std::ranges::any_of(
          places, [&](const auto& other) { return are_alike(*name, other.first); });
      const std::string_view rest = name == &address.town ? address.street : others;
      const bool is_told = kernel::FindNoCase(rest, *name) != rest.npos;
      if (all[*name] != 1 || may_be_other || is_told) continue;
      Mend(address, *name, name == &address.town ? places : near);
    }
    if (address.locality == address.town) address.locality.clear();
  }
}

}  // namespace

std::string_view AreaOf(std::string_view postcode) {
  const size_t letters = kernel::SkipWhile(postcode, 0, kernel::IsLetter);
  return postcode.substr(0, std::max<size_t>(letters, 1));
}

void MendTowns(std::span<AddressRow> rows, const ListCountry& country) {
  TownMender mender(rows);
  if (country.village.empty()) mender.TakeTownsOfPostcodes();
  mender.MendTowns();
  mender.MendVillages();
}

void ShareTowns(std::span<AddressRow> rows, const ListCountry& country) {
  constexpr int kFewestRows = 2;
  std::unordered_map<std::string, std::pair<std::string, int>> towns;  // by area; -1 for several
  const auto areas_of = [&](const ListedAddress& address) {
    std::vector<std::string> areas;
    if (const std::string& code = address.postcode; !code.empty()) {
      areas = {code + "|" + address.street, code};
      if (country.postcodes_of == Postcodes::kSides) areas.push_back(DistrictOf(code));
    }
    if (!address.locality.empty()) areas.push_back("|" + address.locality);
    return areas;
  };
  for (const AddressRow& row : rows) {
    const std::string& own = row.address.town;
    if (own.empty()) continue;
    for (const std::string& area : areas_of(row.address)) {
      auto& [town, count] = towns.try_emplace(area, own, 0).first->second;
      count = town == own && count >= 0 ? count + 1 : -1;
    }
  }
  for (AddressRow& row : rows) {
    ListedAddress& address = row.address;
    if (address.town.empty() && country.village.empty()) {  // "Hobart" among the lines
      address.town = std::exchange(address.locality, {});
    }
    if (!address.town.empty()) continue;
    const std::vector<std::string> areas = areas_of(address);
    const auto area = std::ranges::find_if(areas, [&](const std::string& each) {
      const auto known = towns.find(each);
      // A British postcode is that of a street, so that one neighbour tells.
      const bool is_neighbour = country.postcodes_of == Postcodes::kSides &&
                                each == address.postcode + "|" + address.street;
      return known != towns.end() && known->second.second >= (is_neighbour ? 1 : kFewestRows);
    });
    // "The Mill, Fairford" with the GL7 of Cirencester names its town.
    std::string& village = address.locality;
    const bool is_far = area != areas.end() && *area == DistrictOf(address.postcode);
    if (is_far && !village.empty() && village.find(',') == village.npos) {
      address.town = std::exchange(village, {});
      address.guesses.push_back("no town to " + address.town + ", which ends the address");
      continue;
    }
    if (area == areas.end()) continue;
    const std::string& town = address.town = towns.at(*area).first;
    address.guesses.push_back("no town to " + town + ", as in other rows of its " +
                              (area->starts_with('|') ? "village" : "postcode"));
    // "13 Mill Lane Wexcombe", whose end could not be told
    std::string& street = address.street;
    if (street.ends_with(" " + town)) street.resize(street.size() - town.size() - 1);
    if (address.house == town && !address.number.empty()) address.house.clear();  // "Craven Arms"
    const size_t comma = address.locality.rfind(',');  // "Nether End, Wexcmobe"
    const size_t last = comma == address.locality.npos ? 0 : comma + 1;
    const std::string_view place = kernel::Trim(std::string_view(address.locality).substr(last));
    if (place == town || IsSlip(place, town) || IsWrittenLike(place, town)) {
      address.locality.resize(last > 0 ? comma : 0);
    }
  }
}

std::vector<SharedCounty> ShareCounties(std::span<AddressRow> rows, const ListCountry& country) {
  constexpr int kFew = 5;                              // one among so many
  std::unordered_map<std::string, std::string> areas;  // by town; kSeveral for namesakes
  const std::string kSeveral = "several";
  for (const AddressRow& row : rows) {
    const std::string_view area = AreaOf(row.address.postcode);
    if (area.empty()) continue;
    const auto [known, is_new] = areas.try_emplace(row.address.town, area);
    if (known->second != area) known->second = kSeveral;
  }
  // Empty for a row that may lie in any of several towns.
  const auto town_of = [&](const ListedAddress& address) {
    const auto known = areas.find(address.town);
    if (known == areas.end() || known->second != kSeveral) return address.town;
    const std::string_view area = AreaOf(address.postcode);
    return area.empty() ? std::string() : address.town + "|" + std::string(area);
  };

  std::map<std::string, SharedCounty> counties;  // those that several have are empty
  std::unordered_map<std::string, int> all, told;
  for (const AddressRow& row : rows) {
    const std::string &county = row.address.county, town = town_of(row.address);
    ++all[town];
    if (county.empty()) continue;
    ++told[town];
    const auto [known, is_new] =
        counties.try_emplace(town, SharedCounty{row.address.town, county, {}});
    if (known->second.county != county) known->second.county.clear();
  }
  for (AddressRow& row : rows) {  // "Orleton, Ludlow, Herefordshire"
    std::string &county = row.address.county, town = town_of(row.address);
    if (!country.may_lack_county || county.empty() || kFew * told[town] >= all[town]) continue;
    row.changes.push_back(county + " to nothing, as other rows of " + row.address.town +
                          " have no county");
    county.clear();
    counties.erase(town);
  }
  for (AddressRow& row : rows) {
    const std::string town = row.address.county.empty() ? town_of(row.address) : std::string();
    const auto known = counties.find(town);
    if (town.empty() || known == counties.end() || known->second.county.empty()) continue;
    row.address.county = known->second.county;
    known->second.lines.push_back(row.line);
  }

  std::vector<SharedCounty> shared;
  for (auto& [town, county] : counties) {
    if (!county.lines.empty()) shared.push_back(std::move(county));
  }
  return shared;
}

void SharePostcodes(std::span<AddressRow> rows, const ListCountry& country) {
  ShareWithinHouses(rows, country);
  if (country.postcodes_of != Postcodes::kAddresses) TakeFromNeighbours(rows, country);
}

}  // namespace lldbuild
