#include "tools/lldbuild/list/place_kind.h"

#include <algorithm>

#include "engine/indexes/numbered_roads.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/column_names.h"
#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/listed_address.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

namespace {

using settings::WordKind;

bool IsAmongNames(std::string_view names, std::string_view name) {
  return std::ranges::any_of(kernel::Split(names, ','),
                             [&](std::string_view each) { return kernel::EqualFold(each, name); });
}

// "Digby Co", "Landkreis Uckermark" and "Tasman District", but in Ontario a Norfolk County has
// post.
bool SaysRegion(std::string_view text) {
  constexpr std::string_view kBefore = "Co,Co.,County,Landkreis,Lkr,Lkr.,LK,Provincie",
                             kBehind = "Co,Co.,District,Region";
  const std::string_view last = kernel::LastWord(text), first = FirstWord(text);
  return first != text && (IsAmongNames(kBefore, first) || IsAmongNames(kBehind, last));
}

bool IsRegion(std::string_view text, const CountryWords& words) {
  if (text.find(',') != text.npos) return false;  // "Kirkmor, Fife"
  const ListCountry& country = words.Country();
  const bool is_listed =
      words.AllProvinces().Find(text) != nullptr || !words.CountyOf(text).empty();
  return SaysRegion(text) || IsAmongNames(country.regions, text) ||
         (is_listed && !IsAmongNames(country.towns_like_regions, text));
}

// Whose address it is: "Head Office", "Delivery", "Postal address", "Hon Treasurer"
bool IsLabel(std::string_view text, const CountryWords& words) {
  const std::string_view last = kernel::LastWord(text);
  // Australia has many a "Sandy Flat", and Canada a "Rose Bay".
  const bool ends_in_part =
      last != text && words.Has(WordKind::kUnit, last) && !SoundsLikeTown(text) &&
      !(words.Habits().unit_goes_first && words.UnitType(last) == words.Country().flat);
  const ColumnUse use = MeaningOfColumn(text).use;
  return ends_in_part || use == ColumnUse::kLine || use == ColumnUse::kFirm ||
         (words.Has(WordKind::kAddressee, last) && words.BeginsLikePerson(text)) ||
         std::ranges::all_of(kernel::Split(text, ' '), [](std::string_view word) {
           return kernel::EqualNoCase(MeaningOfColumn(word).owner, word);
         });
}

}  // namespace

bool SoundsLikeTown(std::string_view name) {
  constexpr std::string_view kEndings =  // English ones first, then German and Dutch ones
      "ton,ham,ford,bury,burgh,borough,ley,leigh,field,wick,wich,worth,mouth,port,pool,chester,"
      "caster,cester,thorpe,stead,stow,don,dale,combe,bridge,minster,hurst,land,ville,town,haven,"
      "by,bay,beach,wells,vale,hill,wood,stone,bourne,burn,low,market,wold,rua,roa,nui,"
      "dorf,heim,hausen,stadt,stedt,burg,berg,ingen,ungen,feld,bach,furt,hofen,kirchen,rode,"
      "dorp,dam,dijk,hoven,drecht,veen,wijk,woude,kerk,huizen,stede,recht";
  constexpr std::string_view kBeginnings =
      "St,Saint,Bury,Market,Mount,Port,New,Great,Little,Bally,Kil,Dun,Clon,Bad,Sankt,Den,Lac";
  const std::string small = kernel::Lower(name);
  return std::ranges::any_of(kernel::Split(kEndings, ','),
                             [&](std::string_view ending) {
                               return small.size() > ending.size() + 1 && small.ends_with(ending);
                             }) ||
         std::ranges::any_of(kernel::Split(kBeginnings, ','), [&](std::string_view beginning) {
           return name.size() > beginning.size() + 2 && name.starts_with(beginning);
         });
}

bool MayBePlace(std::string_view name, const ListedAddress& address) {
  const auto names_it = [name](const std::string& remark) {
    return kernel::FindNoCase(remark, name) != remark.npos;
  };
  return SoundsLikeTown(name) ||
         (!address.remarks.empty() && std::ranges::none_of(address.remarks, names_it));
}

bool HasOddCapitals(std::string_view name) {
  constexpr size_t kFewestLetters = 3;  // "TV" may be short
  return kernel::Upper(name) != name && kernel::AnyWord(name, [](std::string_view word) {
           return word.size() >= kFewestLetters && kernel::HasLetter(word) &&
                  kernel::Upper(word) == word;
         });
}

PlaceKind KindOfPlace(std::string_view text, const CountryWords& words) {
  const bool is_country = words.NamesCountry(text) || words.NamesOtherCountry(text) ||
                          (SaysRegion(text) && words.NamesOtherRegion(text));
  if (is_country) return PlaceKind::kCountry;
  if (IsRegion(text, words)) return PlaceKind::kRegion;
  // But the "D6" of Dublin is a district.
  const bool may_be_district =
      kernel::HasDigit(text) && !words.NamesPart(text) && !words.Country().number_follows_street;
  const bool is_short = FirstWord(text).size() == 1 && !kernel::HasDigit(text);  // "T Bay"
  if (words.IsPart(text) && !may_be_district && !is_short) return PlaceKind::kPart;
  const bool is_day =  // "Wed" and "M W F", but not "T A"
      words.Has(WordKind::kDate, text) ||
      (text.size() > 3 && std::ranges::all_of(kernel::Split(text, ' '), [](std::string_view word) {
         return word.size() == 1 && kernel::IsLetter(word[0]);
       }));
  const bool is_road = !indexes::NumberOfRoad(words.Habits(), text).empty();  // "County Road 10"
  return is_day || is_road || IsLabel(text, words) ? PlaceKind::kOther : PlaceKind::kPlace;
}

}  // namespace lldbuild
