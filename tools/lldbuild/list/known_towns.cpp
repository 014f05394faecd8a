#include "tools/lldbuild/list/known_towns.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/name_likeness.h"

namespace lldbuild {

namespace {

constexpr std::string_view kAnywhere;  // in place of a region

// The name in letters that sound differently: "KASTRIKUM" for "Castricum", "SELLE" for "Celle" and
// "Zelle", and "ETINPURG" for "Edinborough".
std::string SoundOf(std::string_view name) {
  constexpr std::string_view kBurghs[] = {"borough", "brough", "boro", "burgh"};
  constexpr std::pair<char, char> kAlike[] = {{'B', 'P'}, {'D', 'T'}, {'Q', 'K'},
                                              {'V', 'F'}, {'Y', 'I'}, {'Z', 'S'}};
  const auto* burgh =
      std::ranges::find_if(kBurghs, [&](auto each) { return name.ends_with(each); });
  if (burgh != std::end(kBurghs)) {
    return SoundOf(std::string(name.substr(0, name.size() - burgh->size())) + "burg");
  }
  std::string sound;
  for (size_t i = 0; i < name.size(); ++i) {
    const char letter = kernel::FoldUpper(name[i]),
               next = kernel::FoldUpper(kernel::CharAt(name, i + 1));
    const auto* alike =
        std::ranges::find(kAlike, letter, [](const auto& row) { return row.first; });
    if (letter == 'C') {
      sound += kernel::IsAmong(next, "EIY") ? 'S' : 'K';
    } else if (letter == 'P' && next == 'H') {
      sound += 'F';
      ++i;
    } else if ((letter != 'J' || !sound.ends_with('I')) &&  // "IJ" is a Y, and so is "EI"
               (letter != 'E' || !kernel::IsAmong(next, "IY"))) {
      sound += alike != std::end(kAlike) ? alike->second : letter;
    }
  }
  if (sound.ends_with('E')) sound.pop_back();  // "Fernie" and "Ferny"
  return sound;
}

// How far a name is from that of a town, if it may be a slip: a letter is much of a short name, but
// "Kottmarsdorf" is not Kodersdorf. What sounds the same is one, but "Perry", which only sounds
// much alike, is not Bury. Where a postcode has but one town, "Lemster" is Leominster.
std::optional<int> SlipFrom(std::string_view town, std::string_view name, bool is_only) {
  constexpr int kSmall = 11, kLarge = 20, kOneLetter = 90;
  const int difference =
      DifferenceOf(SoundOf(name), SoundOf(town)) == 0 ? 0 : DifferenceOf(name, town);
  const int longest = static_cast<int>(std::max(name.size(), town.size()));
  const bool lacks_one = name.size() != town.size() && difference * longest < kOneLetter;
  return difference < (is_only ? kLarge : kSmall) || lacks_one ? std::optional(difference)
                                                               : std::nullopt;
}

// "Eßlingen" for "Esslingen am Neckar": the post may call a town more than people do.
bool IsFirstPartOf(std::string_view name, std::string_view town) {
  constexpr std::string_view kGaps = " -/";
  size_t end = town.find_first_of(kGaps);
  for (size_t gap = name.find_first_of(kGaps); gap != name.npos && end != town.npos;
       gap = name.find_first_of(kGaps, gap + 1)) {
    end = town.find_first_of(kGaps, end + 1);
  }
  return end != town.npos && DifferenceOf(name, town.substr(0, end)) == 0;
}

// "N1" begins N1H 3T9 and "N" the British N1 5AB, but neither NE1 5AB nor N15 5AB.
bool Begins(std::string_view beginning, std::string_view postcode) {
  if (!postcode.starts_with(beginning)) return false;
  const char next = kernel::CharAt(postcode, beginning.size());
  return kernel::HasLetter(beginning) && kernel::IsDigit(beginning.back())
             ? !kernel::IsDigit(next)
             : !kernel::IsLetter(beginning.back()) || !kernel::IsLetter(next);
}

// Null for several towns, or none. One may stand below a longer beginning as well.
const std::string* TheOnly(const std::vector<const std::string*>& towns) {
  const bool is_one = !towns.empty() && std::ranges::all_of(towns, [&](const std::string* town) {
    return *town == *towns.front();
  });
  return is_one ? towns.front() : nullptr;
}

}  // namespace

KnownTowns::KnownTowns(const SettingsText& settings, uint16_t language) : spellings_(language) {
  for (const std::string& beginning : settings.KeyNames("Towns")) {
    std::vector<std::string>& towns = regions_[beginning];
    const std::string rows = settings.Value("Towns", beginning);
    for (std::string_view row : kernel::Split(rows, '\n')) {
      if (row.starts_with('+')) row.remove_prefix(1);
      for (const std::string_view town : kernel::Split(row, ',')) {
        spellings_.Note(towns.emplace_back(town), beginning);
        spellings_.Note(towns.back(), kAnywhere);
      }
    }
  }
}

std::vector<const KnownTowns::Region*> KnownTowns::RegionsOf(std::string_view postcode,
                                                             std::string_view county) const {
  std::vector<const Region*> regions;
  const auto add = [&](std::string_view beginning) {
    const auto region = regions_.find(std::string(beginning));
    if (region != regions_.end()) regions.push_back(&*region);
  };
  const std::string district(postcode.substr(0, postcode.find(' ')));
  for (size_t size = 1; size <= district.size(); ++size) {
    const std::string_view beginning = std::string_view(district).substr(0, size);
    if (Begins(beginning, district)) add(beginning);
  }
  if (!county.empty()) add(kernel::LastWord(county));
  if (district.empty()) return regions;
  // "E" begins all of E1A, E1B and so on.
  for (auto region = regions_.upper_bound(district);
       region != regions_.end() && region->first.starts_with(district); ++region) {
    if (Begins(district, region->first)) regions.push_back(&*region);
  }
  return regions;
}

const std::string* KnownTowns::Find(const std::string& name, std::string_view postcode,
                                    std::string_view county) const {
  const auto find_in = [&](std::string_view place) {
    return spellings_.Has(name, place) ? &spellings_.Best(name, place) : nullptr;
  };
  if (postcode.empty() && county.empty()) return find_in(kAnywhere);
  for (const Region* region : RegionsOf(postcode, county)) {
    if (const std::string* town = find_in(region->first)) return town;
  }
  return nullptr;
}

const std::string* KnownTowns::Meant(const std::string& name, bool may_be_slip,
                                     std::string_view postcode, std::string_view county) const {
  constexpr size_t kFewestLetters = 4;  // "RR" may be short for anything
  const bool tells_region = !postcode.empty() || !county.empty();
  const bool may_be_meant = name.size() >= kFewestLetters && !kernel::HasDigit(name);  // "Dublin 4"
  if (!tells_region || !may_be_meant) return nullptr;
  const bool is_elsewhere = Find(name) != nullptr;
  const char first = SoundOf(name)[0];
  std::vector<const std::string*> nearest, wholes;
  int least = std::numeric_limits<int>::max();
  bool is_begun = false;
  for (const Region* region : RegionsOf(postcode, county)) {
    const bool is_only =  // "E" does not tell in which of its regions the town lies
        region->second.size() == 1 && postcode.starts_with(region->first);
    for (const std::string& town : region->second) {
      is_begun |= IsFirstPartOf(name, town);
      if (SoundOf(town.substr(0, 2))[0] != first) continue;
      const std::optional<int> slip =
          may_be_slip ? SlipFrom(town, name, is_only && !is_elsewhere) : std::nullopt;
      if (slip && (!is_elsewhere || is_only || *slip == 0) && *slip <= least) {
        if (*slip < least) nearest.clear();
        nearest.push_back(&town);
        least = *slip;
      }
      const bool is_short =  // "Soton" too where there is only Southampton
          !is_elsewhere && (IsShortFor(name, town) || (is_only && IsPartOf(name, town)));
      if (is_short) wholes.push_back(&town);
    }
  }
  if (is_begun && least > 0) return nullptr;  // it is right, unlike "Toowomba"
  return TheOnly(nearest.empty() ? wholes : nearest);
}

}  // namespace lldbuild
