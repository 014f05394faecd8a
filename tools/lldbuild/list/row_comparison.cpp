#include "tools/lldbuild/list/row_comparison.h"

#include <algorithm>
#include <map>
#include <unordered_map>
#include <utility>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/misspellings.h"
#include "tools/lldbuild/list/spellings.h"
#include "tools/lldbuild/list/word_ends.h"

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
    if (!row.address.postcode.empty()) continue;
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

}  // namespace

std::string_view DistrictOf(std::string_view postcode) { return FirstWord(postcode); }

std::string_view AreaOf(std::string_view postcode) {
  const size_t letters = kernel::SkipWhile(postcode, 0, kernel::IsLetter);
  return postcode.substr(0, std::max<size_t>(letters, 1));
}

void DoubtOtherNumbers(std::span<AddressRow> rows, const ListCountry& country) {
  std::unordered_map<std::string, std::vector<AddressRow*>> by_code;
  for (AddressRow& row : rows) {
    const ListedAddress& address = row.address;
    if (!country.IsOfAddress(address.postcode) || address.number.empty()) continue;
    std::vector<AddressRow*>& same = by_code[address.postcode];
    for (AddressRow* other : same) {
      const bool is_same =  // 14 and 14A
          kernel::ToLong(other->address.number) == kernel::ToLong(address.number);
      if (is_same) continue;
      const std::string both = other->address.number + " and " + address.number;
      other->address.doubt = row.address.doubt = both + " have the same postcode";
    }
    same.push_back(&row);
  }
}

void ShareTowns(std::span<AddressRow> rows, const ListCountry& country) {
  constexpr int kFewestRows = 2;
  std::unordered_map<std::string, std::pair<std::string, int>> towns;  // by area; -1 for several
  const auto areas_of = [&](const ListedAddress& address) {
    std::vector<std::string> areas;
    if (const std::string& code = address.postcode; !code.empty()) {
      areas = {code + "|" + address.street, code};
      if (country.postcodes_of == Postcodes::kSides) areas.emplace_back(DistrictOf(code));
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
    const bool is_far = area != areas.end() ? *area == DistrictOf(address.postcode)
                                            : !address.number.empty();  // "14 Mill Road, Ashby"
    if (is_far && !village.empty() && village.find(',') == village.npos) {
      address.town = std::exchange(village, {});
      address.guesses.push_back("no town to " + address.town + ", which ends the address");
      continue;
    }
    if (area == areas.end()) continue;
    const std::string& town = address.town = towns.at(*area).first;
    // "9 Main St RR 1 Ashby" may lie in Ashby.
    const auto may_be_town = [&](const ListedAddress::Loss& loss) {
      const size_t number = loss.text.find_last_of("0123456789");  // npos + 1 is 0
      const std::string name(kernel::Trim(std::string_view(loss.text).substr(number + 1)));
      return HasOwnCapitals(name) && !IsLikeTown(name, town);
    };
    if (std::ranges::any_of(address.losses, may_be_town)) {
      address.doubt = "nothing tells which town it has";
    }
    address.guesses.push_back("no town to " + town + ", as in other rows of its " +
                              (area->starts_with('|') ? "village" : "postcode"));
    if (IsLikeTown(address.locality, town)) address.locality.clear();  // "Wexcmobe"
  }
}

std::vector<SharedCounty> ShareCounties(std::span<AddressRow> rows, const ListCountry& country) {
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
  constexpr int kFew = 3;  // the others decide: "Orleton, Ludlow, Herefordshire"
  for (AddressRow& row : rows) {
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
