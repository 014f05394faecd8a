#include "tools/lldbuild/list/misspellings.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_map>
#include <utility>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/spellings.h"

namespace lldbuild {

namespace {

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
  if (typed.size() < kShortest || !meant.starts_with(typed[0])) return false;
  const auto [rest, meant_rest] = std::ranges::mismatch(typed, meant);
  const bool has_swapped = typed.end() - rest > 1 && meant.end() - meant_rest > 1 &&
                           rest[0] == meant_rest[1] && rest[1] == meant_rest[0] &&
                           std::equal(rest + 2, typed.end(), meant_rest + 2, meant.end());
  constexpr size_t kLongName = 6;  // "Nothram" for "Northam", but Cremona is no Canmore
  const bool has_same_letters = typed.size() >= kLongName && typed.size() == meant.size() &&
                                typed[1] == meant[1] && std::ranges::is_permutation(typed, meant);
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

// The most usual one of the names by which a rarer one may be meant; null if there is none.
template <typename IsMeant>
const Towns::value_type* BetterName(const std::string& name, const Towns& names, IsMeant is_meant) {
  const Towns::value_type* better = nullptr;
  for (auto other = names.lower_bound(name.substr(0, 1));
       other != names.end() && other->first[0] == name[0]; ++other) {
    // "100 Mile House" and "150 Mile House" are two.
    const bool is_better = other->second > (better != nullptr ? better->second : names.at(name)) &&
                           DigitsOf(name) == DigitsOf(other->first) && is_meant(*other);
    if (is_better) better = &*other;
  }
  return better;
}

// The town that a rarer one is a slip of, or short for.
const Towns::value_type* MeantTown(const std::string& town, const Towns& towns) {
  constexpr size_t kShortName = 4;  // "Lehr" is a slip beside many a Leer.
  constexpr int kMany = 10;
  if (town.empty()) return nullptr;
  return BetterName(town, towns, [&](const Towns::value_type& other) {
    const bool may_be_slip = town.size() > kShortName || other.second >= kMany * towns.at(town);
    return (may_be_slip && IsSlip(town, other.first)) || IsShortFor(town, other.first) ||
           IsTownWithRegion(town, other.first);
  });
}

// "Sackvile Street" is Sackville Street, but Mill Row is no Mill Road.
bool IsSlipOfStreet(std::string_view typed, std::string_view meant) {
  return std::ranges::equal(WordsOf(typed), WordsOf(meant), [](auto word, auto whole) {
    return word == whole || IsSlip(word, whole);
  });
}

// Whether letters within a long word were missed, doubled or swapped. With other letters, or others
// at the end, two streets of a town may be called: Alderson and Anderson Avenue, William and
// Williams Street.
bool HasLostLetters(std::string_view typed, std::string_view meant) {
  return std::ranges::equal(WordsOf(typed), WordsOf(meant), [](auto word, auto whole) {
    constexpr size_t kLongWord = 6;
    const bool has_lost = word.size() != whole.size() && word.back() == whole.back();
    return word == whole || (word.size() >= kLongWord && IsSlip(word, whole) &&
                             (has_lost || std::ranges::is_permutation(word, whole)));
  });
}

// A postcode that has but one street; empty for others, such as "B0S 1P0", a Canadian one of the
// country.
std::string StreetCodeOf(const ListedAddress& address, const ListCountry& country) {
  const std::string& code = address.postcode;
  const bool has_one_street = country.postcodes_of != ListCountry::Postcodes::kStreets &&
                              code.size() > 1 && !(kernel::IsLetter(code[0]) && code[1] == '0');
  return has_one_street ? code : std::string();
}

// Names that are nearly alike and stand in the same place are one: that of more rows, or else the
// first, if the place is so small that it can hardly have both. In a larger one, a name that
// several rows have is no slip.
template <typename PlaceOf>
void UniteNames(std::span<AddressRow> rows, std::string ListedAddress::*name, bool is_small,
                PlaceOf place_of, decltype(IsSlipOfStreet)* is_meant) {
  constexpr int kRow = 2;  // so that the first name of a place is one half ahead
  Towns counts;
  for (const AddressRow& row : rows) counts[row.address.*name] += kRow;
  std::unordered_map<std::string, Towns> places;
  for (const AddressRow& row : rows) {
    const std::string& text = row.address.*name;
    Towns& names = places[place_of(row.address)];
    names.emplace(text, counts.at(text) + (names.empty() && is_small ? 1 : 0));
  }
  places.erase("");
  std::erase_if(places, [&](const auto& place) {
    constexpr size_t kMostNames = 20;  // of a postcode, unless it only fills its column
    return is_small && place.second.size() > kMostNames;
  });
  for (AddressRow& row : rows) {
    std::string& text = row.address.*name;
    const auto place = places.find(place_of(row.address));
    const bool may_be_slip = is_small || counts.at(text) == kRow;
    if (text.empty() || place == places.end() || !may_be_slip) continue;
    const auto* better = BetterName(text, place->second, [&](const Towns::value_type& other) {
      return is_meant(text, other.first);
    });
    if (better == nullptr) continue;
    row.address.guesses.push_back(text + " to " + better->first + ", as in other rows");
    text = better->first;
  }
}

// Finds the towns and villages that rows have misspelt or shortened.
class TownMender {
 public:
  explicit TownMender(std::span<AddressRow> rows) : rows_(rows) {
    for (const AddressRow& row : rows) {
      const std::string &code = row.address.postcode, &town = row.address.town;
      ++districts_[""][town];
      if (!code.empty()) ++districts_[std::string(DistrictOf(code))][town];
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

// "W'ton" and "ChCh" may be districts away from what they are short for, and a long name has few
// others like it.
bool TownMender::MayBeFarAway(const std::string& town) const {
  constexpr size_t kLongName = 6;
  return town.find_first_of("'/.") != town.npos || HasNoVowel(town) ||
         (town.size() >= kLongName && !kernel::HasDigit(town) && districts_.at("").at(town) == 1);
}

void TownMender::Mend(ListedAddress& address, std::string& town, const Towns& towns) {
  constexpr size_t kCountryLetters = 2;  // "NL" is short for a town where its postcode tells so
  if (address.postcode.empty() && town.size() <= kCountryLetters) return;
  const Towns::value_type* meant = MeantTown(town, towns);
  if (meant == nullptr && &town == &address.town && MayBeFarAway(town)) {
    meant = MeantTown(town, areas_.at(std::string(AreaOf(address.postcode))));
  }
  if (meant != nullptr) {
    address.guesses.push_back(town + " to " + meant->first + ", as in other rows");
    town = meant->first;
    return;
  }
  constexpr int kMany = 10;
  const auto like = std::ranges::find_if(towns, [&](const auto& other) {
    return other.second >= kMany && MayBeSlip(town, other.first) && towns.at(town) == 1 &&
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
      const std::string district(DistrictOf(row.address.postcode));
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
  // Whitley of Goole is no slip of the Wheatley of Doncaster.
  const auto places_near = [&](const ListedAddress& address) {
    Towns near = villages[address.town];
    for (const auto& [town, rows] : areas_[std::string(AreaOf(address.postcode))]) {
      near[town] += rows;
    }
    // "Ash" of Aldershot is not short for it.
    if (!IsSlip(address.locality, address.town)) near.erase(address.town);
    return near;
  };
  for (AddressRow& row : rows_) {
    ListedAddress& address = row.address;
    const std::string others = address.street + "," + address.town;
    for (std::string* name : {&address.locality, &address.town}) {
      const bool is_town = name == &address.town;
      const std::string_view rest = is_town ? address.street : others;
      const bool is_told = kernel::FindNoCase(rest, *name) != rest.npos;
      if (all[*name] != 1 || is_told || (is_town && !MayBeFarAway(*name))) continue;
      const Towns& places = areas.at(AreaOf(address.postcode));
      const bool may_be_other = std::ranges::any_of(
          places, [&](const auto& other) { return are_alike(*name, other.first); });
      if (may_be_other) continue;
      Mend(address, *name, is_town ? places : places_near(address));
    }
    if (address.locality == address.town) address.locality.clear();
  }
}

}  // namespace

bool IsLikeTown(std::string_view typed, std::string_view meant) {
  return IsSlip(typed, meant) || IsWrittenLike(typed, meant);
}

void MendNames(std::span<AddressRow> rows, const ListCountry& country) {
  const auto in_code = [&](const ListedAddress& address) { return StreetCodeOf(address, country); };
  // The houses of a postcode or town with one number, which may stand in several streets.
  const auto with_number = [](const ListedAddress& address) {
    const std::string& place = address.postcode.empty() ? address.town : address.postcode;
    return address.number.empty() ? std::string() : place + "|" + address.number;
  };
  const auto in_code_or_house = [&](const ListedAddress& address) {
    const std::string code = in_code(address);
    const bool has_house = !address.postcode.empty() && !address.number.empty();
    return code.empty() && has_house ? with_number(address) + "|" + address.street : code;
  };
  const auto in_town = [](const ListedAddress& address) { return address.town; };
  UniteNames(rows, &ListedAddress::street, true, in_code, IsSlipOfStreet);
  UniteNames(rows, &ListedAddress::street, true, with_number, HasLostLetters);
  UniteNames(rows, &ListedAddress::town, true, in_code_or_house, IsLikeTown);
  UniteNames(rows, &ListedAddress::locality, true, in_code_or_house, IsLikeTown);
  TownMender mender(rows);
  if (country.village.empty()) mender.TakeTownsOfPostcodes();
  mender.MendTowns();
  mender.MendVillages();
  UniteNames(rows, &ListedAddress::street, false, in_town, HasLostLetters);
}

}  // namespace lldbuild
