// What leaves a doubt whether a row means the house, street or place that it was taken for.
#include "tools/lldbuild/list/row_names.h"

#include <algorithm>
#include <utility>

#include "engine/indexes/house_numbers/ordinals.h"
#include "engine/indexes/numbered_roads.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/list_names.h"
#include "tools/lldbuild/list/listed_address.h"
#include "tools/lldbuild/list/number_writings.h"
#include "tools/lldbuild/list/other_house.h"
#include "tools/lldbuild/list/place_kind.h"
#include "tools/lldbuild/list/spellings.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

using house_numbers::Number;
using settings::WordKind;

// "Pb 514" and "2 Km, Mill Road"
void RowNames::DoubtShort(std::string_view name) {
  name = kernel::Trim(name.substr(kernel::SkipWhile(name, 0, kernel::IsDigit)));
  constexpr size_t kLongest = 3;  // of "WEA 14", but the "Q 7" of Mannheim is one
  const bool is_code = name.size() > 1 && name.size() <= kLongest && kernel::Upper(name) == name &&
                       std::ranges::all_of(name, kernel::IsAnyLetter) &&
                       HasOwnCapitals(address_.town) && RowsOfStreet(name) < 2;
  if ((HasNoVowel(name) || is_code) && !words_.Has(WordKind::kType, name))  // "50 St"
    address_.doubt = "nothing tells what " + std::string(name) + " is short for";
}

void RowNames::DoubtUnit(const Number& unit, std::string_view street) {
  const bool is_other = unit.counts == house_numbers::Counts::kUnit && HasStreet() &&
                        !streets_.IsEstate(street) && !MayBeBuilding(street);
  if (is_other) {
    address_.doubt = std::string(unit.whole).append(" ").append(street) + " may be meant as well";
  }
}

void RowNames::DoubtNumber(std::string_view before, bool has_street) {
  const bool is_other =
      has_street && HasStreet() && !address_.number.empty() && !LastFollowsNumber();
  if (is_other) address_.doubt = "nothing tells which is its street";
  const bool names_house = before.find(' ') != before.npos && NamesHouse(before);
  address_.has_new_number |= TellsOtherHouse(std::string(before).append(" 1"), words_);
  const bool may_say_what = names_.empty() && kernel::HasLetter(before) && !names_house &&
                            !words_.NamesPart(before) && !words_.IsPart(before) &&
                            !(words_.BeginsLikePerson(before) && before.find(' ') != before.npos);
  if (may_say_what) address_.doubt = "nothing tells what " + std::string(before) + " counts";
}

// Whether its words tell that it is a note: "31 or next door", "1st left past the inn".
void RowNames::DoubtWords(const std::string& name) {
  if (words_.Has(WordKind::kOr, name))
    address_.doubt = name + " leaves it open";           // "31 or next door"
  const bool is_quoted = name.find('"') != name.npos ||  // Yacht "Marguerite"
                         (name.size() > 1 && name.front() == '\'' && name.back() == '\'');
  const std::string_view first = FirstWord(name);
  const bool follows_verb =  // "1 of 3 houses" and "arbeitet Rathaus 210", but "v. Alphenweg 5"
      country_.IsSmallWord(name) ||
      (country_.number_follows_street && HasOwnCapitals(name) && kernel::Lower(first) == first &&
       std::ranges::all_of(first, kernel::IsAnyLetter) && !country_.IsSmallWord(first) &&
       !streets_.HasType(name));
  std::string_view rest = name;
  kernel::TakeWord(rest);
  const std::string_view second = FirstWord(rest);
  const bool is_way =  // "12, 1st left past the inn", and what a spreadsheet made of "10-12"
      kernel::EqualNoCase(first, "th") ||  // "27 th St"
      (!house_numbers::WithOtherOrdinal(first).empty() && !words_.Has(WordKind::kType, second) &&
       !second.empty() && kernel::Lower(second) == second) ||
      IsDate(first, words_);
  const bool is_note =  // "hal bij spoor 9" in a list that has capitals
      country_.number_follows_street && !kernel::HasDigit(name) && kernel::Lower(name) == name &&
      HasOwnCapitals(address_.town) && name.find(' ') != name.npos && !streets_.HasType(name) &&
      RowsOfStreet(name) < 2;
  if (is_quoted || follows_verb || is_way || is_note) {
    address_.doubt = "nothing tells that " + name + " is a street";
  }
}

// "5 km past Dorf", and "29 Nether End" where others have streets in Nether End
void RowNames::DoubtStreet() {
  const std::string& name = address_.street;
  const std::string_view first = FirstWord(name);
  DoubtShort(name);
  DoubtWords(name);
  const bool has_person =  // "Fr. Orr Marktallee 14"
      country_.number_follows_street &&
      words_.Has(WordKind::kAddressee, first.substr(0, first.find('.')));
  if (has_person) address_.doubt = "nothing tells where its street begins";
  const bool is_former = words_.Has(WordKind::kFormer, first) && kernel::Lower(first) == first;
  if (is_former) address_.doubt = name + " is an old address";  // "was Mill Road 14"
  const bool is_any =  // "71 Ave" and "Str. 12", but "Ring 12" is one
      words_.Boxes().Has(name) || words_.Boxes().Has("Private " + name) ||  // "Bag 4"
      (words_.Has(WordKind::kType, name) && streets_.IsRoad("A " + name)) ||
      words_.Has(WordKind::kNumberedRoad, name) ||  // "22640 #7 Hwy"
      (name.ends_with('.') && streets_.IsMereType(name));
  if (is_any) address_.doubt = "nothing tells which " + name + " it is";
  // "14 | Wexcombe | Mill Court", but "Altdorf 7" is a house in a village without streets.
  const bool may_be_swapped = !country_.number_follows_street || streets_.HasType(address_.town);
  const bool has_swapped = may_be_swapped && !name.empty() && list_.RowsOfTown(name, "") > 1 &&
                           list_.RowsOfTown(address_.town, "") < 2;
  if (has_swapped) address_.doubt = name + " is a town";
  DoubtOtherStreets(name);
  DoubtNumberOfStreet(name);
  DoubtCounted(name);
  DoubtDescription(name);
  const bool may_be_place =  // "Kelso Downs, Craboon", where the data have no villages
      country_.village.empty() && address_.number.empty() &&
      std::ranges::all_of(name, kernel::IsAnyLetter) && !streets_.HasType(name) &&
      RowsOfStreet(name) < 2 && !name.empty();
  if (may_be_place) address_.doubt = "it may lie in " + name;
  const bool is_other =
      IsRemark(name, "") || (!address_.number.empty() && list_.RowsBehindStreet(name) > 1);
  const bool is_street = streets_.HasType(name) || RowsOfStreet(name) > 0;
  const std::string_view last = kernel::LastWord(name);
  const bool is_building =  // "Haus Sonne, Nr. 12", "Fraueninsel Haus Nr. 27" and "Heim Block 2"
      country_.number_follows_street &&
      (words_.Has(WordKind::kBuilding, first) || words_.Has(WordKind::kBuilding, last) ||
       (words_.Has(WordKind::kUnit, last) && !country_.IsSmallWord(first)));
  const bool may_be_other = is_building || (is_other && !country_.number_follows_street) ||
                            FollowsNote(name);  // "Rohbau hinter Gartenweg 9"
  if (may_be_other && (!is_street || FollowsNote(name)))
    address_.doubt = "nothing tells that " + name + " is a street";
}

// Whether it says where the house lies, in place of a street's name or before it.
void RowNames::DoubtDescription(const std::string& street) {
  const std::string_view first = FirstWord(street);
  const size_t link = street.find(" of ");
  const bool is_way =  // "Highway 26 E of Ashby" and "N of Mill Road"
      link != street.npos &&
      (kernel::HasDigit(street) || (link == first.size() && !streets_.DirectionOf(first).empty()));
  // "End of lane" and "bungalow past the bridge", also where all is written small
  std::string_view behind = street;
  while (!behind.empty() && !words_.NamesHouse(kernel::TakeWord(behind))) continue;
  const bool lies_there =
      address_.number.empty() && !country_.number_follows_street &&
      (kernel::StartsWithNoCase(street, "end of ") || behind.find(" the ") != behind.npos);
  if (lies_there) address_.doubt = street + " only says where it lies";
  if (is_way) address_.doubt = street + " only says where it lies";
  // "2 mls out the airport rd", but "Luck at Last Road"
  const bool is_small = kernel::Lower(street) == street;
  if (is_small && IsSentence(street) && RowsOfStreet(street) < 2) {
    address_.doubt = street + " says more than the name of a street";
  }
  if (country_.number_follows_street) return;
  const bool is_part =  // "Flat in Mill Road"
      words_.IsPartWord(first) &&
      words_.PointsToNumber(street.substr(0, kernel::WordEnd(street, first.size() + 1)));
  if (is_part) address_.doubt = "nothing tells which house it is";
  if (is_small || !kernel::IsLetter(street[0]) || kernel::Lower(first) != first) return;
  const bool follows_note =  // "miles out Mill Road"
      !words_.Has(WordKind::kLeadingType, first) && !country_.IsSmallWord(first) &&
      streets_.DirectionOf(first).empty() &&  // "14 the High Street" and "14 north Mill Road"
      streets_.HasType(kernel::Trim(street.substr(first.size())));
  const bool lies_on_it =  // "the blue house on Mill Road"
      address_.number.empty() && words_.PointsToNumber(first);
  if (follows_note || lies_on_it) address_.doubt = "nothing tells where its street begins";
}

// "East Street/West Street", "Main St and High St", "Hwy 9 & Mill St" and "Cnr Main & High St"
void RowNames::DoubtOtherStreets(const std::string& street) {
  const bool lies_beside = words_.Has(WordKind::kBeside, FirstWord(street));
  for (size_t at = 0; (at = street.find_first_of("/ ", at)) != street.npos; ++at) {
    const std::string before = street.substr(0, at);
    const std::string_view next = FirstWord(std::string_view(street).substr(at + 1));
    const bool is_link = street[at] == '/' || next == "&" || words_.Has(WordKind::kAnd, next);
    const bool is_road = lies_beside || streets_.HasType(before) ||
                         words_.Has(WordKind::kType, before) ||  // "50 Ave and 32 St"
                         !indexes::NumberOfRoad(words_.Habits(), before).empty();
    if (is_link && is_road) address_.doubt = "nothing tells which is its street";
  }
}

// Whether a number within the name may be the house's.
void RowNames::DoubtNumberOfStreet(const std::string& street) {
  // "14 Mill Road | next to no. 16", but neither "50th Street" nor "7 Mile Road"
  std::string_view behind = street;
  const std::string_view first = kernel::TakeWord(behind);
  const bool begins_with_it = kernel::AreDigits(first) && !address_.number.empty() &&
                              !country_.number_follows_street && !words_.Habits().has_directions &&
                              streets_.HasType(behind) && RowsOfStreet(street) < 2 &&
                              !kernel::EqualNoCase(FirstWord(behind), "Mile");
  // "rue Haute 2912", but "Route 132"
  const std::string_view last = kernel::LastWord(street), begin = WithoutLastWord(street);
  const bool ends_with_it = words_.Has(WordKind::kLeadingType, first) &&
                            begin.find(' ') != begin.npos && kernel::AreDigits(last) &&
                            !streets_.MayHaveNumber(begin);
  // "52 Ave 4811" and "2/4, Castlegate 103", but "5 Highway 1806" and "5 Avenue 7"
  const size_t most_digits = words_.Habits().has_directions ? 3 : 0;
  const bool is_swapped = !country_.number_follows_street && kernel::AreDigits(last) &&
                          !begin.empty() && last.size() > most_digits &&
                          !streets_.MayHaveNumber(begin);
  const bool has_several =  // "3/3/88 Mill Road" after its first number
      kernel::IsDigit(first[0]) && first.find('/') != first.npos;
  const bool has_letter =  // "13 B High" and "4819 B 51st", but "5 E High"
      !country_.number_follows_street && first.size() == 1 && kernel::IsLetter(first[0]) &&
      !behind.empty() && !country_.IsSmallWord(first) && streets_.DirectionOf(first).empty() &&
      !streets_.HasType(street);
  if (begins_with_it || ends_with_it || is_swapped || has_several || has_letter) {
    address_.doubt = street + " may have the number of the house";
  }
}

// "N314 hmp 32", "Haven Ligplaats 14" and "Parzelle 214/7", but "Am Stellplatz 5" is a street, and
// so may be the "lange steeg" of those who write everything small.
void RowNames::DoubtCounted(std::string_view street) {
  const std::string_view last = kernel::LastWord(street), before = WithoutLastWord(street);
  const bool ends_with_road =  // "Parkplatz an der B 56", but the Dutch "Hoge der A" is a street
      last.size() == 1 && country_.number_follows_street && !country_.unit.empty() &&
      country_.IsSmallWord(kernel::LastWord(before));
  if (ends_with_road) address_.doubt = "nothing tells which house it is";
  const bool is_name =
      before.empty() || country_.IsSmallWord(kernel::LastWord(before)) || RowsOfStreet(street) > 0;
  if (!country_.number_follows_street || is_name || !address_.doubt.empty()) return;
  const bool is_small = kernel::HasLetter(last) && kernel::Lower(last) == last &&
                        kernel::Lower(before) != before && !streets_.HasType(street);
  const bool is_thing =
      words_.Has(WordKind::kThing, last) || words_.Has(WordKind::kThing, FirstWord(street));
  if (is_small || is_thing) address_.doubt = "nothing tells what " + std::string(last) + " counts";
}

// Whether the row tells the street, or the village, in which its number is.
void RowNames::DoubtPlace() {
  const std::string_view route = address_.street.empty() ? address_.house : address_.street;
  // "RR 3, Site 6 Comp 12" and "C-31, S-2, RR 1"
  const bool has_route = words_.Has(WordKind::kRoute, FirstWord(route));
  const bool has_numbers =
      !address_.unit.empty() || (address_.number.empty() && address_.HasLostNumber());
  // "Pitch 6, Greenacres caravan site, Mill Road" and "Workshop 2, rear of 40 Mill Road"
  // But "Burgers, Unit 5, Mill Court" has its site.
  const bool has_site = !address_.house.empty() && !kernel::HasDigit(address_.house);
  const bool is_counted = !address_.plot.empty() || !address_.unit.empty() || has_route ||
                          kernel::HasDigit(address_.house);
  const bool has_lost_site =
      address_.HasLostNumber() || std::ranges::any_of(address_.losses, [](const auto& loss) {
        return HasOwnCapitals(loss.text);
      });
  if (is_counted && !has_site && has_lost_site && address_.number.empty()) {
    address_.doubt = "nothing tells which house it is";
  }
  if (has_route && has_numbers) address_.doubt = "nothing tells which house it is";
  // "12" may be in any street, but villages may have none. "L 3091" is a road.
  const bool may_lack_street = country_.number_follows_street && address_.losses.empty();
  const bool has_place = country_.IsOfAddress(address_.postcode) ||
                         (may_lack_street && address_.street.size() != 1) ||
                         address_.street.size() > 1 || !address_.house.empty() ||
                         (!address_.locality.empty() && address_.plot.empty() &&
                          address_.losses.empty());  // "No. 7 garages, Hopton"
  // "Farm 643" and its town may be all, but neither "Plot 31" nor "Stall 41", whose market was lost
  // as a note.
  const std::string_view plot = address_.plot;
  const bool is_plot = words_.Has(WordKind::kPlot, FirstWord(plot));
  const bool is_flat_alone =
      !address_.unit.empty() && (address_.box + address_.firm + address_.locality).empty();
  const bool may_lack_place =
      address_.number.empty() && !is_flat_alone &&
      (plot.empty() || (address_.losses.empty() && !(is_plot && address_.postcode.empty())));
  const bool is_mere_flat =  // "Flat 3, Hopton", unlike the only "Caravan 6" there
      !address_.unit.empty() && address_.unit_type == country_.flat &&
      !country_.IsOfAddress(address_.postcode) &&
      (address_.number + address_.plot + address_.house + address_.street + address_.firm +
       address_.box)
          .empty();
  if (is_mere_flat || (!has_place && !may_lack_place)) address_.doubt = "nothing tells its street";
}

namespace {

// Whether somebody typed a letter for a digit: "1I6" and "5o". But "5 o" may have an addition.
bool HasLetterForDigit(std::string_view number) {
  for (size_t at = 1; at < number.size(); ++at) {
    const char next = kernel::CharAt(number, at + 1);
    const bool is_like_digit = kernel::IsAmong(number[at], "OoIl") && kernel::IsDigit(next);
    const bool is_zero = kernel::ToUpper(number[at]) == 'O' && at + 1 == number.size();
    if (kernel::IsDigit(number[at - 1]) && (is_like_digit || is_zero)) return true;
  }
  return false;
}

}  // namespace

// Whether the numbers may be those of one flat and one house.
void RowNames::DoubtNumbers() {
  for (const std::string& text : {address_.number, address_.unit, address_.box}) {
    if (HasLetterForDigit(text)) address_.doubt = text + " has a letter for a digit";
  }
  const std::string_view unit = address_.unit, number = address_.number;
  const bool is_times = number.ends_with('x') || number.ends_with('X');  // "2x Mill Road"
  if (is_times) address_.doubt = "nothing tells what " + address_.number + " counts";
  const size_t point = number.find('.');  // "12.50"
  if (point < number.size() && kernel::IsDigit(kernel::CharAt(number, point + 1))) {
    address_.doubt = address_.number + " is no number of a house";
  }
  const bool is_beside =  // "11, 11a High Street"
      !unit.empty() && unit.size() + 1 == number.size() && number.starts_with(unit);
  if (is_beside && kernel::IsAnyLetter(number.back())) {
    address_.doubt = std::string(unit) + ", " + address_.number + " may be several houses";
  }
  const std::string_view last = unit.substr(std::min(unit.find('/'), unit.size()));
  if (kernel::IsAnyLetter(kernel::CharAt(last, 1)) && kernel::HasDigit(last)) {  // "U2/U3"
    address_.doubt = address_.unit + " may be several flats";
  }
  // Where a number has additions in place of flats, "14-3", the "14-16" may be two houses.
  const size_t digits = kernel::SkipWhile(number, 0, kernel::IsDigit);
  const size_t next = std::min(number.find_first_of("0123456789", digits), number.size());
  const bool may_be_two = country_.unit.empty() && address_.firm.empty() &&
                          (StepBetween(number, number.substr(next)) == 2 ||
                           MayStandBeside(number, number.substr(next)));
  if (may_be_two) address_.doubt = address_.number + " may be several houses";
  constexpr size_t kMostDigits = 5;  // of a house's number, nearly everywhere
  const bool is_code = digits == kMostDigits && !country_.PostcodeOf(number).empty();
  const size_t most = kMostDigits + (words_.Habits().has_directions ? 1 : 0);  // in Canada
  if (is_code || digits > most) address_.doubt = address_.number + " is no number of a house";
}

// "Lock-up 9, Mill Road", the boat "Dipper" and "Plot 6" of the allotments
void RowNames::DoubtThing() {
  const auto is_thing = [this](std::string_view word) {
    return words_.Has(WordKind::kThing, word);
  };
  const bool has_code = country_.IsSurelyOwn(address_.postcode);
  const std::string names = address_.house + "," + address_.plot;
  const bool names_thing =
      !has_code && std::ranges::any_of(kernel::Split(names, ','), [this](auto name) {
        return words_.NamesThing(kernel::Trim(name));
      });
  const bool is_of_thing =
      (!address_.plot.empty() || (!has_code && !words_.NamesHouse(address_.house))) &&
      std::ranges::any_of(address_.losses, [&](const ListedAddress::Loss& loss) {
        return kernel::AnyWord(loss.text, is_thing);
      });
  const bool is_owners =  // "Allotments | Plot 6"
      !has_code && !address_.plot.empty() && address_.number.empty() &&
      kernel::AnyWord(address_.owner + " " + address_.firm, is_thing);
  const bool has_house = !(address_.number + address_.firm).empty();
  const bool counts_pitches =  // "Camping De Kuil, plaats 14"
      country_.number_follows_street && kernel::Lower(address_.street) == address_.street &&
      std::ranges::any_of(address_.losses, [&](const ListedAddress::Loss& loss) {
        return kernel::AnyWord(loss.text, is_thing);
      });
  const bool is_stage =  // "Lot 7, Phase 2"
      kernel::AreDigits(kernel::LastWord(address_.street)) &&
      is_thing(WithoutLastWord(address_.street));
  const bool may_be_thing =  // "Lock-up 12" alone is read like "Castlegate 12"
      is_thing(address_.street) || counts_pitches || is_stage || is_owners ||
      (!has_house && (names_thing || is_of_thing));
  if (may_be_thing && address_.doubt.empty()) {
    address_.doubt = "nothing tells that post comes there";
  }
}

// Whether the name of a house without a number says something else: where it lies, or what a number
// counts.
void RowNames::DoubtName(const std::string& house) {
  const size_t number = kernel::SkipWhile(house, 0, [](char c) { return !kernel::IsDigit(c); });
  const std::string_view road = kernel::Trim(std::string_view(house).substr(0, number));
  const bool is_road =  // "Highway 3 E" and "Road 9"
      indexes::EndsInNumberedRoad(words_.Habits(), road) ||
      (number < house.size() && streets_.MayHaveNumber(road));
  if (is_road) address_.doubt = house + " is a road";
  const bool is_choice = kernel::AnyWord(house, [this](std::string_view word) {
    return word == "+" || words_.Has(WordKind::kOr, word);  // "Rose Cottage + Ivy Cottage"
  });
  if (is_choice) address_.doubt = house + " may be either";
  if (house.ends_with(" of")) address_.doubt = "nothing tells which house it is";  // "3 of 10"
  const bool was_once =  // "Ann Orr's old house", but "The Old House"
      HasOwnCapitals(house) && kernel::AnyWord(house, [this](std::string_view word) {
        return words_.Has(WordKind::kFormer, word) && kernel::Lower(word) == word;
      });
  if (was_once) address_.doubt = house + " may have another name now";
  std::string_view name = house;  // "Jim Orr | Orr's, Mill Road"
  if (name.ends_with("'s")) name.remove_suffix(2);
  const bool is_customers = !country_.IsOfAddress(address_.postcode) && !words_.NamesHouse(name) &&
                            std::ranges::any_of(address_.remarks, [&](const std::string& remark) {
                              return kernel::EqualNoCase(kernel::LastWord(remark), name);
                            });
  if (is_customers) address_.doubt = house + " may be somebody";
  const bool is_county = !words_.CountyOf(house).empty() && !words_.NamesHouse(house);
  if (is_county) address_.doubt = house + " is a county";
  const bool is_any = !address_.losses.empty() && !country_.IsOfAddress(address_.postcode) &&
                      words_.Has(WordKind::kFirm, house);
  if (is_any)
    address_.doubt = "nothing tells which " + house + " it is";  // "Barn opposite the inn"
  // "School Wynd 4" and "SO 218 503", but "Croft 11", "Beach Hut 4" and "Box 17, RR 1"
  const std::string_view last = kernel::LastWord(house);
  const std::string counted(WithoutLastWord(house));
  const bool has_route = words_.Has(WordKind::kRoute, FirstWord(address_.street)) ||
                         words_.Has(WordKind::kRoute, counted);
  const bool is_short =  // "Km 12" and "UHF 40"
      HasNoVowel(counted) || (counted.size() < 4 && kernel::Upper(counted) == counted);
  const bool is_counted =
      kernel::IsDigit(last[0]) && (counted.find(' ') != counted.npos || is_short) && !has_route &&
      !words_.NamesHouse(counted) && !words_.NamesPart(counted) && !words_.PointsToNumber(counted);
  if (is_counted) address_.doubt = "nothing tells what " + counted + " counts";
  // "Garage rear of flats", but "Rear of 14"
  const bool lies_beside = !kernel::HasDigit(house) && kernel::AnyWord(house, [](auto word) {
    return kernel::EqualNoCase(word, "rear");
  });
  const bool counts_houses =  // "2nd house past the inn"
      !house_numbers::WithOtherOrdinal(FirstWord(house)).empty();
  if (lies_beside || counts_houses) address_.doubt = house + " only says where it lies";
  const bool has_swapped =  // "Ashby | Dale House", unlike Rocky Mountain House
      words_.Has(WordKind::kBuilding, kernel::LastWord(address_.town)) &&
      !words_.IsTownOf(address_.postcode, address_.town) && list_.RowsOfTown(address_.town, "") < 2;
  if (has_swapped) address_.doubt = address_.town + " is a house";
  const bool is_village =  // also "Ashby | Ashby Island"
      !country_.IsOfAddress(address_.postcode) &&
      (MeaningOfColumn(last).use == ColumnUse::kVillage || address_.town.starts_with(house + " "));
  if (is_village) address_.doubt = house + " is a village";
}

// "Wardrobe" and "clerk of works", where the row names the firm that has them, but not "Eastgate",
// where the firm may stand. Nobody else's house is called "Canteen" or "School kitchen" either.
bool RowNames::IsRoomOfOwner(std::string_view house) const {
  const std::string_view first = FirstWord(house);
  const auto says_what = [this](std::string_view word) {
    return words_.Has(WordKind::kFirm, word) || words_.IsPartWord(word);
  };
  const bool has_name = words_.Has(WordKind::kBuilding, kernel::LastWord(house)) ||
                        !std::ranges::all_of(kernel::Split(house, ' '), says_what);
  const bool is_room =
      (first == house && !address_.street.empty()) || words_.Has(WordKind::kAddressee, first);
  const bool is_owners =
      has_name ? is_room && words_.NamesFirm(address_.owner) : !address_.owner.empty();
  return is_owners && !house.empty() && !kernel::HasDigit(house) &&
         !(address_.street + address_.locality).empty();
}

// Whether a name was lost that may say where it is: "Tanglewood", "c/o Mill Hall" and "3-May", but
// not "next to the church", "Clubhouse" or "Mr Orr".
bool RowNames::HasLostName() const {
  return std::ranges::any_of(address_.losses, [this](const ListedAddress::Loss& loss) {
    const std::string& text = loss.text;
    if (words_.BeginsWithCareOf(text) || IsDate(text, words_)) return true;
    return HasOwnCapitals(text) && !words_.NamesFirm(text) && !words_.NamesHouse(text) &&
           !words_.IsPersonWithTitle(text);
  });
}

// "The Plough Inn | Main Road" and "Drovers Arms | Howey", where the inn stands in the column for
// customers, and what lies above the town is no house but where it stands.
bool RowNames::TakeOwnerForHouse() {
  const std::string& owner = address_.owner;
  std::string& house = address_.house;
  const bool has_house = !(address_.number + address_.plot + address_.box + address_.firm).empty();
  const std::string& street = address_.street;
  const bool is_any =  // "Parkplatz Edeka", where a street has its house
      country_.number_follows_street && !street.empty() && !IsStreet(street) && !KnowsPlace(street);
  if (owner.empty() || has_house || is_any || words_.NamesThing(owner)) return false;
  // "Long Dock", but in a list of persons "Kit Lee" is one. Only a postcode tells that there is
  // such a house at all.
  const bool may_be_firm = streets_.HasType(street) && !list_.IsOfPersons() &&
                           !words_.BeginsLikePerson(owner) &&
                           country_.IsSurelyOwn(address_.postcode);
  const bool has_room = IsRoomOfOwner(house), has_lost_name = HasLostName();
  if (!has_room && !words_.NamesFirm(owner) && !may_be_firm) return false;
  if (has_room) address_.LoseNote(std::exchange(house, {}));
  const bool may_be_place = !kernel::HasDigit(house) && !IsRemark(house, "") &&
                            !NamesHouse(house) && KindOfPlace(house, words_) == PlaceKind::kPlace &&
                            (!country_.number_follows_street || KnowsPlace(house));
  if (!house.empty() && !may_be_place) {
    if (kernel::HasDigit(house)) address_.doubt = "nothing tells what " + house + " counts";
    return false;
  }
  const bool has_village =
      !(address_.locality + address_.below_street + address_.behind_street).empty();
  const bool is_village = !has_village && !country_.village.empty();
  if (address_.street.empty()) {
    (is_village ? address_.locality : address_.street) = std::exchange(house, {});
  }
  const bool is_nowhere = !has_village && (address_.street + address_.locality).empty();
  const bool has_code =
      country_.IsSurelyOwn(address_.postcode) &&
      (address_.losses.empty() || country_.IsOfAddress(address_.postcode));  // "barn by hole 7"
  if (is_nowhere && !has_code) return false;
  if (has_lost_name) address_.doubt = "nothing tells where " + owner + " is";
  address_.firm = owner;
  address_.guesses.push_back("no house to " + owner + ", which no column for houses has");
  return true;
}

// Alone above the town, any name may be a street or a village as well. Where each house has its
// postcode that does no harm, unless other rows tell that it is one.
void RowNames::DoubtHouse(bool has_column) {
  // A column for houses may hold the street, too.
  const bool may_be_owners = !has_column || address_.house.empty() || IsRoomOfOwner(address_.house);
  const bool is_owners = may_be_owners && TakeOwnerForHouse();
  DoubtPlace();
  DoubtThing();
  DoubtNumbers();
  std::string& house = address_.house;
  const bool has_number =
      !address_.number.empty() || !address_.plot.empty() || !address_.unit.empty();
  if (house.empty() || has_number || is_owners) return;
  const bool may_be_note =  // "ring before 9 | Mill Road"
      kernel::Lower(house) == house && HasOwnCapitals(address_.street + address_.town);
  if (!has_column || may_be_note) DoubtName(house);
  const std::string_view first = FirstWord(house);
  const bool begins_small =  // "corner Mill Road and RR 23" and "by the steps", but "rear of 14"
      kernel::ToUpper(house[0]) != house[0] && kernel::Lower(house) != house &&
      !NamesBuilding(house) && !words_.Has(WordKind::kArticle, first) && !words_.IsPartWord(first);
  if (begins_small) address_.doubt = "nothing tells that " + house + " is a house";
  if (has_column) return;
  const std::string_view last = kernel::LastWord(house);
  // With a postcode of its own a house needs no name: "Ashby Village".
  const bool has_own_code = country_.IsOfAddress(address_.postcode);
  const bool names_village = has_own_code && kernel::EqualNoCase(last, "Village");
  const bool may_be_place = names_village || IsNoHouse(house);  // "Old Town" and "The Plains"
  if (NamesHouse(house) && !may_be_place) return;
  // "PO Box 12, Nether End"
  const bool is_place = has_own_code && (names_village || list_.HasBelowStreet(house));
  if (!address_.box.empty() || !address_.firm.empty() || is_place) {
    return AppendPart(address_.locality, std::exchange(house, {}));
  }
  // "Jim Orr, Mill Road"
  if (words_.NamesPerson(house)) {
    address_.doubt = house + " may be somebody";
  }
  if (has_own_code && !address_.street.empty()) return;
  const bool is_alone = address_.street.empty() && address_.locality.empty() &&
                        country_.postcodes_of != ListCountry::Postcodes::kAddresses;
  // "Worships Hill, Riverhead"
  const bool has_village =  // "Sunny Corner, Rose Hill, Ashby"
      !address_.street.empty() && !(address_.locality + address_.below_street).empty();
  const bool may_be_street =
      !has_own_code && last != house && !has_village && words_.Has(WordKind::kNameEnding, last) &&
      !streets_.HasType(address_.street) && RowsOfStreet(address_.street) == 0;
  if (is_alone || may_be_place || may_be_street) {
    address_.doubt = house + " may be a street or a village";
  }
}

}  // namespace lldbuild
