#include "tools/lldbuild/list/known_towns.h"

#include <algorithm>
#include <limits>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/name_likeness.h"

namespace lldbuild {

KnownTowns::KnownTowns(const SettingsText& settings, uint16_t language) : spellings_(language) {
  for (const std::string& beginning : settings.KeyNames("Towns")) {
    Region& region = regions_.emplace_back(beginning);
    const std::string rows = settings.Value("Towns", beginning);
    for (std::string_view row : kernel::Split(rows, '\n')) {
      if (row.starts_with('+')) row.remove_prefix(1);
      for (const std::string_view town : kernel::Split(row, ',')) {
        spellings_.Note(region.towns.emplace_back(town), beginning);
      }
    }
  }
}

// "N1" begins N1H 3T9, and "N" the British N1 5AB, but not NE1 5AB.
bool KnownTowns::Region::Has(std::string_view postcode, std::string_view county) const {
  if (postcode.empty() && county.empty()) return true;
  const char next = kernel::CharAt(postcode, beginning.size());
  const bool ends_word = !kernel::IsLetter(beginning.back()) || !kernel::IsLetter(next);
  return (postcode.starts_with(beginning) && ends_word) || county.ends_with(" " + beginning);
}

const std::string* KnownTowns::Find(const std::string& name, std::string_view postcode,
                                    std::string_view county) const {
  const auto region = std::ranges::find_if(regions_, [&](const Region& each) {
    return each.Has(postcode, county) && spellings_.Has(name, each.beginning);
  });
  return region != regions_.end() ? &spellings_.Best(name, region->beginning) : nullptr;
}

const std::string* KnownTowns::Meant(const std::string& name, std::string_view postcode,
                                     std::string_view county) const {
  constexpr size_t kFewestLetters = 4;  // "RR" may be short for anything
  if (kernel::HasDigit(name) || name.size() < kFewestLetters) return nullptr;  // "Dublin 4"
  const std::string *meant = nullptr, *whole = nullptr;
  int least = std::numeric_limits<int>::max(), wholes = 0;
  for (const Region& region : regions_) {
    if (!region.Has(postcode, county)) continue;
    for (const std::string& town : region.towns) {
      const bool is_found =  // also by a longer beginning
          (meant != nullptr && *meant == town) || (whole != nullptr && *whole == town);
      if (is_found || kernel::FoldUpper(town[0]) != kernel::FoldUpper(name[0])) continue;
      // A letter too few is a slip, but another one may make another name.
      const int most = name.size() == town.size() ? 11 : 15;
      const int difference = DifferenceOf(name, town);
      if (difference < most && difference <= least) {
        meant = difference < least ? &town : nullptr;
        least = difference;
      }
      if (IsShortFor(name, town)) whole = ++wholes == 1 ? &town : nullptr;
    }
  }
  return least < std::numeric_limits<int>::max() ? meant : whole;
}

}  // namespace lldbuild
