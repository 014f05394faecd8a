#include "tools/lldbuild/list/row_names.h"

#include <algorithm>
#include <utility>

#include "engine/indexes/house_numbers/ordinals.h"
#include "engine/indexes/numbered_roads.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/list_names.h"
#include "tools/lldbuild/list/listed_address.h"
#include "tools/lldbuild/list/place_kind.h"
#include "tools/lldbuild/list/spellings.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

using house_numbers::Number;
using settings::WordKind;

RowNames::RowNames(const CountryWords& words, const ListNames& list, ListedAddress& address)
    : country_(words.Country()),
      words_(words),
      streets_(words.Streets()),
      list_(list),
      address_(address) {}

void RowNames::Add(std::string_view name, Sign sign) {
  const bool has_type = sign < Sign::kType && streets_.HasType(name);
  names_.push_back({std::string(name), has_type ? Sign::kType : sign, sign == Sign::kGoesOn,
                    sign == Sign::kHouse && !is_cut_, is_cut_});
}

void RowNames::AddToLast(std::string_view number, Sign sign) {
  std::string& name = names_.back().text;
  name = country_.number_follows_street ? name + " " + std::string(number)
                                        : std::string(number) + " " + name;
  names_.back().sign = sign;
}

bool RowNames::HasStreet() const {
  return std::ranges::any_of(names_, [](const Name& name) { return name.sign > Sign::kNone; });
}

bool RowNames::LastFollowsNumber() const {
  return !names_.empty() && names_.back().sign == Sign::kBehindNumber;
}

std::string_view RowNames::Last() const {
  return names_.empty() ? std::string_view() : std::string_view(names_.back().text);
}

// "Mill Mansions" for "Mill Mansions South"
std::string RowNames::WithoutDirection(std::string_view name) const {
  std::string full = streets_.InFull(std::string(name));
  const std::string_view last = kernel::LastWord(full);
  if (last != full && !streets_.DirectionOf(last).empty())
    full.resize(full.size() - last.size() - 1);
  return full;
}

bool RowNames::MayBeBuilding(std::string_view name) const {
  return !streets_.HasType(name) ||
         words_.Has(WordKind::kFirm, kernel::LastWord(WithoutDirection(name)));
}

// Without any sign "Hillview, Knockbrack" is a house in a street, but "14, The Green" a street. Of
// names with a type the last one is: "Mill Court, High Street" and "2 The Mews, High Street".
// Behind them it is the name that follows the number: "Mill Court, 14, The Green".
size_t RowNames::FindStreet() const {
  size_t street = 0;
  for (size_t i = 1; i < names_.size(); ++i) {
    const Sign sign = names_[i].sign, best = names_[street].sign;
    const std::string &name = names_[i].text, &building = names_[street].text;
    if (sign < Sign::kBehindNumber && IsRemark(name, building)) continue;  // "steep drive"
    // "41 Mill Gardens, Earls Court"
    const bool has_street = best >= Sign::kBehindNumber && !words_.EndsLikeHouse(building) &&
                            !words_.Has(WordKind::kBuilding, kernel::LastWord(building));
    const bool is_village = !streets_.IsRoad(name) && list_.HasPlaceNear(address_, name);
    if (sign <= Sign::kType && has_street && is_village) continue;
    // "2 Ivy Cottages, Mill Road", but "25 Roberts Line, Kelvin Grove" has its house there.
    const bool is_group =
        !streets_.HasType(building) && streets_.IsRoad(name) && RowsOfStreet(building) == 0;
    const bool follows_building =
        best == Sign::kBehindNumber && sign == Sign::kType &&
        (is_group || (MayBeBuilding(building) && words_.NamesHouse(WithoutDirection(building))));
    const bool has_number =
        best == Sign::kType && sign == Sign::kBehindNumberAndComma;  // "Mill Terrace, 3, Ashby"
    const bool is_next_type = best == Sign::kType && sign == best &&
                              (!streets_.IsRoad(building) || streets_.IsRoad(name)) &&
                              !streets_.IsEstate(name);
    // A row that has slipped has its street in the field for the house.
    const bool has_slipped = !address_.number.empty() && sign == Sign::kColumn &&
                             best == Sign::kType && !words_.EndsLikeHouse(building) &&
                             !streets_.HasType(name) && !IsRemark(building, name);
    if (has_slipped) continue;
    if (sign > best || is_next_type || has_number || follows_building) street = i;
  }
  const auto is_place_beside = [&](const Name& name) {  // "Rear of 14"
    return kernel::HasDigit(kernel::LastWord(name.text)) && NamesBuilding(name.text);
  };
  while (street + 1 < names_.size() && is_place_beside(names_[street])) ++street;
  // "Mill View, Nether End" and "Herrnmühle"
  const bool may_be_house = country_.number_follows_street || street + 1 < names_.size();
  const std::string& name = names_[street].text;
  const bool ends_like_house =  // "Forsthaus Roth"
      country_.number_follows_street ? words_.NamesHouse(name) : words_.EndsLikeHouse(name);
  const bool is_street = country_.number_follows_street && IsStreet(name);  // "Am Markt"
  const bool is_house = may_be_house && address_.number.empty() && ends_like_house && !is_street;
  if (names_[street].sign > Sign::kNone) return street + (is_house ? 1 : 0);
  if (address_.number.empty() && address_.plot.empty() && !is_street) {
    size_t next = 1;  // "The Annexe, Dairy Cottage, Ravens Drove"
    const auto is_building = [&](const std::string& text) {
      const std::string_view last = kernel::LastWord(text);
      return words_.Has(WordKind::kBuilding, last) || kernel::HasDigit(last);
    };
    while (next < names_.size() && is_building(names_[next].text) &&
           (next + 1 < names_.size() || NamesBuilding(names_[next].text))) {
      ++next;
    }
    return next;
  }
  const bool is_building = names_.size() == 1 &&
                           words_.Has(WordKind::kFirm, kernel::LastWord(names_[0].text)) &&
                           !IsStreet(names_[0].text);  // "Am Markt"
  return is_building ? 1 : 0;                          // "Garage 7"
}

// "2nd Left" and "key under the mat" behind the street, but not "Dublin 4", and before it "widow"
// and "2nd caravan on left", but neither "rose cottage" nor "Land adj 14".
bool RowNames::IsNote(const Name& name, const Name* street) const {
  const bool has_digit = kernel::HasDigit(name.text);
  if (street != nullptr) {
    return (has_digit && !name.text.starts_with(address_.town)) ||
           IsRemark(name.text, street->text);
  }
  if (words_.Has(WordKind::kAddressee, name.text)) return true;  // "Secretary"
  const std::string_view last = kernel::LastWord(name.text);
  const bool has_number =  // unlike "ring 1st"
      kernel::HasDigit(last) && house_numbers::WithOtherOrdinal(last).empty();
  // "rose cottage", but not "tea garden"
  const bool names_house = words_.Has(WordKind::kBuilding, last) ||
                           (HasOwnCapitals(name.text) && words_.NamesHouse(name.text));
  return !has_number && !names_house && IsRemark(name.text, "");
}

bool RowNames::NamesBuilding(std::string_view name) const {
  std::string_view words = name;
  while (kernel::HasDigit(kernel::LastWord(words)) || kernel::LastWord(words).size() == 1) {
    words = WithoutLastWord(words);
  }
  const bool has_number = words.size() < name.size();
  const bool is_beside = words_.Has(WordKind::kBeside, kernel::LastWord(words));  // "opp 4"
  if (has_number && words_.PointsToNumber(words)) return !is_beside;
  const bool has_own_word = has_number || words.find(' ') != words.npos;
  const size_t letters = kernel::SkipWhile(words, 0, kernel::IsDigit);  // "2 Ivy Cottages"
  const bool is_way = kernel::HasDigit(words.substr(letters));  // "L 3091 behind the Church"
  const bool is_counted = has_number && words.find(' ') == words.npos;  // "Mill Manor, lodge 42"
  return has_own_word && !is_way && words_.NamesHouse(words) && (is_counted || !IsRemark(name, ""));
}

// Whether anything but its place tells that a name is a building's: quotes, a column for houses, or
// its words.
bool RowNames::IsBuilding(const Name& name) const {
  return !words_.NamesPerson(name.text) &&
         (NamesBuilding(name.text) ||
          (name.is_in_column && !IsRemark(name.text, "") && !list_.HasBelowStreet(name.text)));
}

// "The last house on the left" and "Yard at Dale Farm", but "The old mill" is a name.
bool RowNames::IsSentence(std::string_view name) const {
  constexpr int kMostSmall = 2;
  constexpr std::string_view kLinks[] = {"at", "from"};
  const std::vector<std::string_view> words = kernel::Split(name, ' ');
  const auto is_small = [&](std::string_view word) {
    return kernel::Lower(word) == word && kernel::HasLetter(word) && !country_.IsSmallWord(word);
  };
  const auto is_link = [&](std::string_view word) {
    return std::ranges::any_of(kLinks, [&](auto link) { return kernel::EqualNoCase(link, word); });
  };
  const bool has_names = kernel::Lower(name) != name || HasOwnCapitals(address_.town);
  const std::string_view last = kernel::LastWord(name);
  const bool names_house = words_.Has(WordKind::kBuilding, last) && kernel::Lower(last) == last;
  const std::string_view before = kernel::LastWord(WithoutLastWord(name));
  const bool ends_in_day =  // "Guides 2nd Fri"
      words_.Has(WordKind::kDate, last) && !house_numbers::WithOtherOrdinal(before).empty();
  return ends_in_day ||
         (has_names && !names_house && std::ranges::count_if(words, is_small) > kMostSmall) ||
         (words.size() > 2 && std::ranges::any_of(words, is_link));
}

// A name among the first ones, of which nothing tells that it is a building's. What follows them is
// the street.
void RowNames::LoseBuilding(const std::string& name, size_t count) {
  const bool may_be_village =  // where the data have some, houses are called so too
      !country_.IsSurelyOwn(address_.postcode) && SoundsLikeTown(name) && country_.village.empty();
  if (may_be_village) address_.doubt = "it may lie in " + name;
  address_.Lose(name, "nothing tells that a building is called so");
  address_.unknown = name;
  // "Campingplatz am See, Platz 44"
  const bool has_next = count < names_.size();
  const std::string& street = names_[has_next ? count : count - 1].text;
  const bool is_street =
      country_.number_follows_street
          ? RowsOfStreet(street) > 0 || (IsStreet(street) && !streets_.IsMereType(street))
          : !address_.number.empty() || MayBeBuilding(name) ||
                streets_.IsRoad(street);  // "Mill Place, Walpole Highway"
  if (!is_street) address_.doubt = "nothing tells that " + street + " is a street";
  const bool is_numbered = address_.number.empty() && kernel::IsDigit(name[0]);
  if (is_numbered) address_.doubt = name + " may be the house";
  // "Ocean Park, no. 41"
  const bool may_be_of_it = has_next && names_[count].sign == Sign::kBehindNumberAndComma &&
                            (words_.MayEndName(kernel::LastWord(name)) ||
                             KnowsPlace(street));  // "Roseland Parc, 3 | Tregony"
  if (may_be_of_it) address_.doubt = "nothing tells what " + address_.number + " counts";
}

// The number tells which house it is, or else a building's name. What stands beside them may be
// anything: "Concrete tank, 14 High Street".
void RowNames::SortBuildings(std::span<const Name> names) {
  const bool is_known =
      !address_.number.empty() || std::ranges::any_of(names, [&](const Name& name) {
        const bool is_counted = kernel::HasDigit(kernel::LastWord(name.text));  // "House 3"
        return IsBuilding(name) && !is_counted;
      });
  for (const Name& name : names) {
    const bool is_repeated = names.size() < names_.size() &&  // "Mill Hill | 14 Mill Hill"
                             kernel::EqualNoCase(name.text, names_[names.size()].text);
    if (is_repeated) continue;
    const bool is_place = names.size() > 1 && IsNoHouse(name.text);  // "Wexcombe | The Nook"
    const bool is_green =                                            // "The Green, 2 Mill Cottages"
        !address_.number.empty() && !name.is_in_column && name.text.starts_with("The ") &&
        words_.Has(WordKind::kNameEnding, std::string_view(name.text).substr(4));
    if (IsNote(name, nullptr) || IsSentence(name.text)) {
      address_.LoseNote(name.text);
    } else if ((!is_known && !is_place) || (IsBuilding(name) && !is_green)) {
      AppendPart(address_.house, name.text);
      address_.names_building |= IsBuilding(name);
      // "Main hall not the annexe", but "RR 2 moved 2020"
      const bool is_route = words_.Has(WordKind::kRoute, name.text.substr(0, name.text.find(' ')));
      if (name.is_cut && !is_route && !IsBuilding(name)) {
        address_.doubt = "nothing tells that " + name.text + " is a house";
      }
      DoubtShort(name.text);
    } else if (address_.town.empty() && list_.RowsOfPlace(name.text) > 1) {
      address_.town = name.text;  // "Wexcombe | 14 Mill Road"
      address_.guesses.push_back("no town to " + name.text + ", which stands before the street");
    } else if (!country_.village.empty() && list_.RowsOfTown(name.text, address_.postcode) >
                                                2 * list_.RowsOfTown(address_.town, "")) {
      const std::string place = std::exchange(address_.town, name.text);
      AppendPart(address_.locality, place);
      address_.guesses.push_back(place + " to " + address_.town +
                                 ", which stands before the street");
    } else if (list_.HasBelowStreet(name.text)) {
      AppendPart(address_.behind_street, name.text);  // "Nether End | 14 Mill Road"
    } else if (MayBeDistrict(name.text)) {
      AppendPart(address_.locality, name.text);
      address_.guesses.push_back("no village to " + name.text + ", which stands before the street");
    } else {
      LoseBuilding(name.text, names.size());
    }
  }
}

// Where houses have no names, the district of a town may stand above the street, "Altdorf a.d.
// Aue", as do firms and people. Two whole words are rather a home or a farm.
bool RowNames::MayBeDistrict(std::string_view name) const {
  const size_t end = kernel::WordEnd(name, 0);
  const char second = kernel::CharAt(name, end + 1);
  return !list_.IsEmpty() && MayBePlace(name.substr(0, end), address_) && country_.house.empty() &&
         country_.postcodes_of == ListCountry::Postcodes::kStreets && HasOwnCapitals(name) &&
         kernel::ToLower(second) == second && !kernel::HasDigit(name) &&
         KindOfPlace(name, words_) == PlaceKind::kPlace && !words_.NamesFirm(name) &&
         !NamesHouse(name) && !words_.NamesPart(name) && !words_.Has(WordKind::kRemark, name);
}

void RowNames::LoseNote(std::string_view note) {
  address_.LoseNote(note);
  if (words_.Has(WordKind::kFormer, note.substr(0, note.find_first_of(" :")))) return;
  const auto is_no_digit = [](char c) { return !kernel::IsDigit(c); };
  // "new: 3 High Street" and "per 1 mei Kerkstraat 12"
  for (size_t digit = kernel::SkipWhile(note, 0, is_no_digit), start = 0; digit < note.size();) {
    const size_t end = kernel::WordEnd(note, digit);
    std::string_view before = kernel::Trim(note.substr(start, digit - start));
    if (words_.Has(WordKind::kAt, FirstWord(before)))
      kernel::TakeWord(before);  // "naar Kerkstraat 12"
    const std::string_view behind = kernel::Trim(note.substr(end));
    const std::string_view street =
        !country_.number_follows_street
            ? behind.substr(0, EndOfStreet(behind))  // "9 Mill Road ex-wife"
        : start == 0 ? before
                     : kernel::LastWord(before);
    if ((IsStreet(street) || (!country_.number_follows_street && KnowsStreet(street))) &&
        !IsRemark(street, "")) {
      address_.doubt = std::string(note) + " may be meant as well";
    }
    start = end;
    digit = kernel::SkipWhile(note, end, is_no_digit);
  }
}

// "Station Estate" and "St Joseph's Park", but no note
bool RowNames::IsVillage(const Name& name) const {
  const std::string_view last = kernel::LastWord(name.text);
  return name.sign == Sign::kType ||
         (last != name.text &&
          (words_.Has(WordKind::kNameEnding, last) || words_.Has(WordKind::kName, last)));
}

// Whether anything tells that a name is that of a street or place: "The Green", or another row. Two
// of one village may have the same farm.
bool RowNames::IsNoHouse(std::string_view name) const {
  const std::string_view first = FirstWord(name);
  const std::string_view last = kernel::LastWord(name);
  if (words_.Has(WordKind::kBuilding, last)) return false;
  const bool may_be_street =
      words_.Has(WordKind::kArticle, first) && !words_.Has(WordKind::kFirm, last);
  return (may_be_street &&
          (words_.Has(WordKind::kNameEnding, last) || words_.Has(WordKind::kType, last))) ||
         list_.RowsOfStreet(name, address_.town) > 0 || list_.HasPlaceNear(address_, name);
}

// "Mill Farm" and "The Old Chapel", but "Mill Garage" may be called after a village.
bool RowNames::IsSurelyBuilding(std::string_view name) const {
  const std::string_view last = kernel::LastWord(name);
  const std::string_view first = FirstWord(name);
  return NamesBuilding(name) &&
         (words_.Has(WordKind::kBuilding, last) ||
          (words_.Has(WordKind::kArticle, first) && words_.Has(WordKind::kFirm, last)));
}

// "Nether End, The Old Chapel" and "Mill Road, Mill Farm", but "Hillcrest, Hopton Castle" has its
// house in front.
void RowNames::PutHouseFirst() {
  if (!address_.number.empty() || names_.size() < 2) return;
  const auto is_building = [&](const Name& name) {
    return (name.is_in_column && !streets_.HasType(name.text)) || IsSurelyBuilding(name.text);
  };
  const std::string& first = names_[0].text;
  const bool may_be_place = !HasStreet() && names_.size() == 2 && !NamesHouse(first);
  const bool is_street = !MayBeBuilding(first);
  if (!is_street && !may_be_place && !IsNoHouse(first)) return;
  const auto house = std::ranges::find_if(names_.begin() + 1, names_.end(), is_building);
  if (house != names_.end()) std::rotate(names_.begin(), house, house + 1);
}

void RowNames::Sort() {
  // A house without a number may lie "up the track past the Horse", but no street is called so.
  // Where the number follows the street, nothing but words and rows tells that a name is one.
  const auto is_way = [&](const Name& name) {
    const bool may_be_lane = name.sign == Sign::kType && kernel::Split(name.text, ' ').size() == 2;
    const bool may_be_street = !country_.number_follows_street || name.sign > Sign::kNone ||
                               IsStreet(name.text) || list_.HasStreet(name.text);
    return !may_be_street || (name.sign <= Sign::kType && !may_be_lane && IsRemark(name.text, ""));
  };
  PutHouseFirst();
  size_t street = names_.empty() ? 0 : FindStreet();
  while (street < names_.size() && address_.number.empty() && is_way(names_[street])) {
    const std::string& name = names_[street].text;
    IsRemark(name, "") ? address_.LoseNote(name) : AppendPart(address_.behind_street, name);
    names_.erase(names_.begin() + static_cast<std::ptrdiff_t>(street));
    street = names_.empty() ? 0 : FindStreet();
  }
  if (names_.empty()) return;
  for (size_t i = 0; i < std::min(street, names_.size()); ++i) {
    if (names_[i].sign != Sign::kBehindNumber || address_.number.empty()) continue;
    const bool is_street = RowsOfStreet(names_[i].text) > 0;
    names_[i].text.insert(0, std::exchange(address_.number, {}) + " ");
    if (is_street) address_.doubt = names_[i].text + " may be another house";
    address_.guesses.push_back(names_[i].text + " to a house in " + names_[street].text);
  }
  const auto buildings = std::span(names_).first(std::min(street, names_.size()));
  const bool is_road = street < names_.size() && streets_.IsRoad(names_[street].text);
  const bool has_road_before =  // "Mill Lane, 14 High Street" and "Mill Lane / High Street"
      is_road && std::ranges::any_of(buildings, [&](const Name& name) {
        return streets_.IsRoad(name.text) && !kernel::HasDigit(name.text) &&
               !kernel::EqualNoCase(name.text, names_[street].text);
      });
  if (has_road_before) address_.doubt = "nothing tells which is its street";
  SortBuildings(buildings);
  SortFromStreet(street);
  DoubtStreet();
}

// "65 Mill Road, The Old Vicarage"
bool RowNames::IsHouseBehindStreet(const Name& name) const {
  const bool is_building =
      IsSurelyBuilding(name.text) &&
      (name.text.starts_with("The ") ||
       words_.Has(WordKind::kBuilding, kernel::LastWord(name.text)));  // but "Old Town"
  // "14 High Street, Block C"
  const bool is_block =
      kernel::LastWord(name.text).size() == 1 && words_.Has(WordKind::kFirm, FirstWord(name.text));
  if (is_block) return true;
  return !name.goes_on && !streets_.HasType(name.text) && (name.is_in_column || is_building) &&
         !list_.IsEmpty() && list_.RowsBehindStreet(name.text) < 2;
}

// "14 High Street, Top Right" and "Annexe"
bool RowNames::IsPartBehindStreet(std::string_view name) const {
  const std::string_view last = kernel::LastWord(name);
  const bool is_side = kernel::EqualNoCase(last, "left") || kernel::EqualNoCase(last, "right");
  return is_side || words_.Has(WordKind::kFirm, name);
}

// "Lock up 4, rear of 47"
bool RowNames::EndsBesideHouse(std::string_view name) const {
  const std::string_view last = kernel::LastWord(name);
  return kernel::IsDigit(last[0]) && words_.PointsToNumber(WithoutLastWord(name));
}

// The street, and what follows it.
void RowNames::SortFromStreet(size_t street) {
  for (size_t i = street; i < names_.size(); ++i) {
    const Name& name = names_[i];
    if (i > street && IsNote(name, &names_[street])) {
      LoseNote(name.text);  // "14 High Street and 3 Mill Lane"
      continue;
    }
    const bool may_be_village = list_.IsEmpty() || list_.RowsOfPlace(name.text) > 1;
    const bool is_other =
        i > street && !name.goes_on && !may_be_village && streets_.IsRoad(name.text);
    if (i > street && IsPartBehindStreet(name.text)) {
      address_.LoseNote(name.text);
      continue;
    }
    if (is_other) {  // "4 Mill Close, High Street"
      address_.Lose(name.text, "it is another street");
      continue;
    }
    const std::string_view first = FirstWord(name.text);
    // "Mill Street Central" and "Concession Rd A", but "Mill Road Sea View" ends with its type.
    if (name.goes_on && first == name.text) address_.street_end = name.text;
    const bool has_number = i > 0 && EndsBesideHouse(names_[i - 1].text);  // "Rear of 47 Eastgate"
    const bool is_village = i == street && i > 0 && !has_number && IsMerePlace(name);
    AppendPart(i > street && IsHouseBehindStreet(name) ? address_.house
               : is_village                            ? address_.locality
               : i == street                           ? address_.street
               : name.goes_on                          ? address_.behind_street
               : IsVillage(name)                       ? address_.locality
                                                       : address_.below_street,
               name.text);
    // "Great St Thomas Apostle", but "Bay St South Tower"
    const bool may_be_saint = name.goes_on && address_.street.ends_with(" St") &&
                              streets_.DirectionOf(first).empty() &&
                              list_.RowsBehindStreet(name.text) < 2;
    if (may_be_saint) address_.doubt = "nothing tells where its street ends";
  }
}

// "Hillcrest, Hopton Castle": behind a house without a number, a name that nothing tells to be a
// street is a village.
bool RowNames::IsMerePlace(const Name& name) const {
  const std::string_view first = FirstWord(name.text);
  const bool may_be_street = words_.Has(WordKind::kArticle, first) || IsVillage(name);
  return !country_.village.empty() && !country_.number_follows_street && address_.number.empty() &&
         RowsOfStreet(name.text) == 0 && !streets_.IsRoad(name.text) &&
         (list_.HasPlaceNear(address_, name.text) ||  // "Kirkmor Lea, New Abbey"
          (name.sign <= Sign::kNone && !may_be_street));
}

bool RowNames::NamesHouse(std::string_view name) const {
  // "RR 2", but the number of "Mill Road 5" stands behind a street.
  const std::string_view first = FirstWord(name);
  return words_.NamesHouse(name) || words_.Has(WordKind::kHouseName, first) ||
         (kernel::HasDigit(name) && !streets_.HasType(WithoutLastWord(name)));
}

bool RowNames::IsStreet(std::string_view name) const {
  const std::string_view first = FirstWord(name);
  return streets_.HasType(name) || (country_.IsSmallWord(first) && first != name);
}

bool RowNames::FollowsNote(std::string_view street) const {
  constexpr size_t kShortestWord = 4;
  if (!country_.number_follows_street) return false;
  while (!street.empty()) {
    const std::string_view word = kernel::TakeWord(street);
    const bool is_small = word.size() >= kShortestWord && word.find('.') == word.npos &&  // "burg."
                          IsRemark(word, "");
    if (is_small && streets_.HasType(street) && !streets_.IsMereType(street)) return true;
  }
  return false;
}

size_t RowNames::StartOfStreet(std::string_view name) const {
  name = kernel::Trim(name);
  for (size_t at = kernel::WordEnd(name, 0); at < name.size(); at = kernel::WordEnd(name, at)) {
    const size_t next = kernel::SkipBlanks(name, at);
    const std::string_view street = name.substr(next), before = kernel::Trim(name.substr(0, at));
    at = next;
    const std::string_view word = FirstWord(street);
    // "Seniorenstift Bahnhofstr.", but "Alte Bahnhofstr." is another street.
    const bool is_apart = !country_.IsSmallWord(kernel::LastWord(before)) &&
                          (country_.IsSmallWord(word) || !kernel::IsAmong(before.back(), "enrs."));
    // Neu Temmen is not Temmen, nor Nieuw Kerkweg the Kerkweg.
    constexpr std::string_view kSisters[] = {"Neu",   "Alt",   "Gro\xDF", "Klein", "Hohen", "Bad",
                                             "Sankt", "Nieuw", "Oud",     "Groot", "Sint"};
    const bool is_sister = std::ranges::count(kSisters, before) > 0;
    const bool is_known = is_apart && !is_sister && !streets_.IsMereType(street) &&
                          RowsOfStreet(name) == 0 && KnowsStreet(street);
    const bool follows_number =  // but "Plein 40 45" is whole
        kernel::IsDigit(before.back()) && streets_.HasType(street) &&
        !streets_.IsMereType(street) && !streets_.IsOfMonth(street);
    if (is_known || follows_number) return next;
  }
  return 0;
}

bool RowNames::KnowsStreet(std::string_view name) const {
  return list_.HasStreet(name) || list_.HasStreet(streets_.InFull(std::string(name)));
}

bool RowNames::KnowsPlace(std::string_view name) const { return list_.RowsOfPlace(name) > 0; }

int RowNames::RowsOfStreet(std::string_view name) const {
  return std::max(list_.RowsOfStreet(name, address_.town) - 1, 0);
}

}  // namespace lldbuild
