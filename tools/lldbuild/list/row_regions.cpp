// The county, province and country that a row names.
#include <algorithm>
#include <utility>

#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/list_names.h"
#include "tools/lldbuild/list/listed_address.h"
#include "tools/lldbuild/list/place_kind.h"
#include "tools/lldbuild/list/row_place.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

// "M4T 1W1" is Canadian, and "VIC 3056" Australian.
void PlaceReader::ReadCountryOfPostcode() {
  if (const std::string_view other = country_.OtherWithPostcode(address_.postcode);
      !other.empty()) {
    address_.country = other;
  }
  // "9190 Stekene" is Belgian, if neither other rows nor the settings have that town.
  const std::string &code = address_.postcode, &town = address_.town;
  const bool may_be_foreign =
      country_.IsHalfPostcode(code) && !list_.IsShort() && !list_.HasHalfCodesNear(code) &&
      !KnowsTown(town) && !words_.IsTownOf(code, town) &&
      words_.Towns().Meant(town, /*may_be_slip=*/true, code, /*county=*/{}) == nullptr;
  if (may_be_foreign) {
    address_.doubt = address_.postcode + " may be a postcode of another country";
  }
  if (EndsWithOtherState(kernel::Upper(address_.postcode))) address_.country = address_.postcode;
}

// "Vic 3056" and "Naples FL 34102-1234", but "FL 3" is the third floor, and "burnt down 2019" a
// note.
bool PlaceReader::EndsWithOtherState(std::string_view text) const {
  constexpr size_t kShortestCode = 4;
  const std::string_view code = kernel::LastWord(text);
  const std::string_view state = kernel::LastWord(WithoutLastWord(text));
  const bool is_code =
      code.size() >= kShortestCode && code.find_first_not_of("0123456789-") == code.npos;
  return is_code && kernel::Lower(state) != state && words_.NamesOtherRegion(state);
}

// Whether a text ends an address and says no more than its country.
bool PlaceReader::IsCountry(std::string_view text, bool may_be_town) {
  if (words_.NamesCountry(text)) return true;
  if (!words_.NamesOtherCountry(text, may_be_town)) return false;
  address_.country = text;
  return true;
}

// "Lembach (F)" and "NL Wexdorp", where people write such letters before a postcode too
bool PlaceReader::HasOtherLetters(std::string_view town) const {
  constexpr std::string_view kNeighbours = " A B CH CZ D DK F FL I L NL PL ";
  const size_t open = town.rfind('(');
  const bool ends_with_them = open != town.npos && town.ends_with(')');
  const std::string_view first = FirstWord(town);
  if (country_.postcode_letters.empty() || (!ends_with_them && first.size() != 2)) return false;
  const std::string letters =
      " " + std::string(ends_with_them ? town.substr(open + 1, town.size() - open - 2) : first) +
      " ";
  return kNeighbours.find(letters) != kNeighbours.npos &&
         country_.postcode_letters.find(letters) == country_.postcode_letters.npos;
}

// "Wexcombe England" and "Wexcombe, UK", or "France" where the address lies there
void PlaceReader::TakeCountryOffTown() {
  std::string& town = address_.town;
  const bool has_own_code = country_.IsSurelyOwn(address_.postcode);
  const bool is_other_state =  // "14 Mill Road, Hobart, Tasmania", but Washington is British too
      address_.postcode.empty() && parts_.size() > 1 && !EndsWithStreet(parts_.back().text) &&
      words_.NamesOtherRegion(town);
  const bool lies_abroad =
      !has_own_code && words_.AllProvinces().Find(address_.county) == nullptr &&
      list_.RowsOfTown(town, "") < 3 && (words_.LiesAbroad(town) || is_other_state);
  if (words_.NamesOtherCountry(town) || HasOtherLetters(town) || lies_abroad) {
    address_.country = town;
  }
  // "Buckow (Märk. Schweiz)" says in which region it is.
  const size_t at = StartOfEnding(town, [&](std::string_view ending) {
    if (ending.ends_with(')') != ending.starts_with('(')) return false;
    // But "Up Holland" with a British postcode is a town.
    return has_own_code ? words_.NamesCountry(ending) : IsCountry(ending);
  });
  if (at == town.size()) return;
  town.resize(kernel::SkipBackWhile(town, at, [](char c) { return !kernel::IsAlnum(c); }));
}

// "14 George Street, Oban" with the town "Argyll", and "14 Market Street, Ennis" with "Clare".
void PlaceReader::TakeRegionForTown() {
  std::string& town = address_.town;
  if (town.empty()) return;
  const bool is_sure = KindOfPlace(town, words_) == PlaceKind::kRegion;
  const std::string region = words_.RegionOf(town);
  if (!is_sure && region.empty()) return;
  std::string_view last = parts_.size() > 1 ? parts_.back().text : std::string_view();
  std::string_view behind = last;
  const bool is_beside = words_.PointsToNumber(kernel::TakeWord(behind)) && !behind.empty();
  if (is_beside) last = behind;  // "Burnside, by Montrose"
  const int rows = last.empty() ? 0 : list_.RowsOfTown(last, address_.postcode);
  const bool is_known = !IsVillage(last) && rows > (is_sure ? 1 : 0);
  if (!is_sure && (!is_known || !address_.county.empty())) return;
  if (address_.county.empty()) address_.county = region;
  const size_t digit = std::min(town.find_first_of("0123456789"), town.size());
  const std::string_view code = std::string_view(town).substr(kernel::WordStart(town, digit));
  if (MayBeOtherCode(code)) address_.country = town;  // "Co Fermanagh BT93 3FY" in Ireland
  if (region.empty()) address_.Lose(town, "it is no town");
  town.clear();
  TakeTownOfVillage();
  if (!town.empty() || last.empty() || !(is_known || MayBeTown(last))) return;
  town = last;
  parts_.pop_back();
}

// "Kirkmor Fifeshire" and "Whitby N Yorks", but "Dinas Powys" is a town, unless there is a Dinas.
size_t PlaceReader::StartOfCounty(std::string_view town) const {
  return StartOfEnding(town, [&](std::string_view ending) {
    const std::string_view before = town.substr(0, town.size() - ending.size() - 1);
    const std::string county = words_.CountyOf(ending);
    const bool is_known = list_.RowsOfTown(before, address_.postcode) > 0;
    const bool is_county = county.empty()
                               ? is_known && words_.ShortensCounty(ending)  // "Wellington Som"
                               : is_known || county != ending || ending.ends_with("shire");
    return is_county && kernel::IsAlnum(before.back());
  });
}

// "Kirkmor, Fife": a name with a comma would never be found for sure.
void PlaceReader::TakeCountyOffTown() {
  // "Musterstadt OT Neudorf"
  std::string& town = address_.town;
  const size_t at =
      StartOfEnding(town, [](auto ending) { return !VillageNamedIn(ending).empty(); });
  if (country_.county.empty() && at < town.size()) town[at] = ',';
  const size_t start = town.find(',') == town.npos ? StartOfCounty(town) : town.size();
  if (start < town.size()) {
    address_.county = words_.CountyOf(std::string_view(town).substr(start + 1));
    town.resize(start);
  }
  const size_t comma = address_.town.find(',');
  if (comma == address_.town.npos) return;
  const std::string_view behind = kernel::Trim(std::string_view(address_.town).substr(comma + 1));
  if (country_.county.empty() && country_.IsSmallWord(behind)) {  // "Bilt, De"
    address_.town = std::string(behind) + " " + address_.town.substr(0, comma);
    return;
  }
  if (country_.county.empty()) {
    const std::string_view village = VillageNamedIn(behind);  // "Musterstadt, OT Neudorf"
    AppendPart(address_.locality, village.empty() ? behind : village);
  } else if (kernel::HasDigit(behind)) {
    if (MayBeOtherCode(kernel::LastWord(behind)))
      address_.doubt = address_.town + " may lie in another country";  // "Salem, Mass 01970"
    address_.Lose(behind, "it is no county");
  } else if (words_.NamesOtherRegion(behind)) {  // "Dingle, Co. Kerry"
    address_.country = behind;
  } else if (const std::string county = words_.CountyOf(behind); !county.empty()) {
    address_.county = county;
  } else if (!country_.village.empty() &&
             (list_.RowsOfTown(behind, address_.postcode) > 0 || MayBeTown(behind))) {
    AppendPart(address_.locality, std::string_view(address_.town).substr(0, comma));
    address_.town.erase(0, comma + 1);  // "Nether End, Wexcombe"
    return kernel::TrimInPlace(address_.town);
  } else if (KindOfPlace(behind, words_) != PlaceKind::kRegion) {
    address_.LoseNote(behind);
  } else if (address_.county.empty()) {
    address_.county = behind;
  }
  address_.town.resize(comma);
}

// "12 Quay Road, Kirkmor, Fife", but the last line of all may be a town.
bool PlaceReader::TakeCountyOffLines() {
  Last();
  const bool may_be_county = parts_.size() > (address_.town.empty() ? 2 : 1);
  if (!may_be_county || !address_.county.empty()) return false;
  // "County Road", "3 beds", and the town of "5 Mill Lane, Durham"
  const auto is_street = [this](const ListPart& part) {
    return kernel::IsDigit(part.text[0]) || words_.Streets().HasType(part.text);
  };
  const bool has_street = address_.town.empty() && is_street(parts_[parts_.size() - 2]);
  if (is_street(parts_.back()) || has_street) return false;
  // "Alyth Perthshire" has a village, too.
  std::string& last = parts_.back().text;
  const size_t start = words_.CountyOf(last).empty() ? kernel::WordStart(last, last.size()) : 0;
  // "County Antrim"
  if (last.starts_with("Co") && words_.NamesOtherRegion(last)) address_.country = last;
  // But "Dinas Powys" is a village, unless there is a Dinas.
  const std::string_view village = kernel::Trim(std::string_view(last).substr(0, start));
  const bool may_be_village = !address_.town.empty() && start > 0 && !list_.HasBelowStreet(village);
  if (may_be_village) return false;
  address_.county = words_.CountyOf(std::string_view(last).substr(start));
  if (address_.county.empty()) return false;
  last.resize(start);
  kernel::TrimInPlace(last);
  if (last.empty()) parts_.pop_back();
  return true;
}

void PlaceReader::ReadProvince(bool has_town_column) {
  const Provinces& provinces = words_.AllProvinces();
  if (address_.county.empty()) {
    // "5 Main Street, Dublin", "5 Bohermore, Galway" and "Dale House, Galway" have the town that is
    // called like its county.
    Last();
    const std::string_view before =
        parts_.size() > 1 ? std::string_view(parts_[parts_.size() - 2].text) : std::string_view();
    const bool follows_house = kernel::IsDigit(kernel::CharAt(before, 0)) || EndsWithStreet(before);
    const bool is_town =
        follows_house || (parts_.size() == 2 && !KnowsTown(before) && KnowsTown(Last()));
    address_.county = provinces.TakeFrom(Last(), !has_town_column && !is_town);
    const bool is_part =  // the "West" of "West Cork"
        !address_.county.empty() && !words_.Streets().DirectionOf(Last()).empty();
    if (is_part) Last().clear();
  } else if (const auto* names = provinces.FindAlsoShort(address_.county)) {
    address_.county = names->front();
    std::string town = address_.town;  // "Sampleton TAS" too
    if (provinces.TakeFrom(town, false) == address_.county) address_.town = town;
  } else if (!country_.provinces.empty()) {
    // "Denmark" and "Indiana USA", in lists without a column for the country
    const auto is_country = [this](std::string_view text) {
      return IsCountry(text, /*may_be_town=*/false);
    };
    if (words_.NamesOtherRegion(address_.county)) address_.country = address_.county;
    if (!is_country(address_.county)) StartOfEnding(address_.county, is_country);
    address_.Lose(address_.county, "it is no province");
    address_.county.clear();
  }
}

}  // namespace lldbuild
