#include "tools/lldbuild/list/fields_of_columns.h"

#include <algorithm>
#include <functional>
#include <map>
#include <set>
#include <string>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/place_field.h"
#include "tools/lldbuild/list/place_kind.h"

namespace lldbuild {

namespace {

using enum ColumnUse;

bool IsUnknown(ColumnUse use) { return use == kUnused || use == kNameless; }
bool IsPlace(ColumnUse use) { return use == kVillage || use == kArea || use == kTown; }

// "Where" of "Where 2", and nothing of "(2)"
std::string LettersIn(std::string_view name) {
  std::string letters(name);
  std::erase_if(letters, [](char c) { return !kernel::IsAnyLetter(c); });
  return letters;
}

// "14 High Street, Newtown", "Rose Cottage, Newtown", "14, rue Haute" and also "Ann Lee, 14 High
// Street"
bool HoldsHouse(std::string_view text, const CountryWords& words) {
  const std::vector<std::string_view> parts = kernel::Split(text, ',');
  return std::ranges::any_of(parts, [&](std::string_view part) {
    part = kernel::Trim(part.substr(0, part.find('\n')));
    std::string_view street = part;
    const bool has_number = kernel::IsDigit(kernel::CharAt(part, 0));
    if (has_number) kernel::TakeWord(street);
    const bool begins_with_type =
        words.Has(settings::WordKind::kLeadingType, kernel::TakeWord(street));
    return words.IsHouseInStreet(part) ||
           (begins_with_type && !street.empty() && (has_number || parts.size() > 1)) ||
           (parts.size() > 1 && (words.Streets().IsRoad(part) || words.NamesHouse(part)));
  });
}

// Judges each column by its name and its fields together, and beside the others. A clear name
// counts if the fields can be that. What the address then still lacks has the column whose name
// says it half, such as "Keeper Rd", or whose fields speak for themselves, such as "14 High
// Street". What it has already is not looked for, so that no two addresses of a row are mixed.
class ColumnJudge {
 public:
  ColumnJudge(std::span<const ListRow> rows, std::span<const std::string> owners,
              std::span<const std::string> units, const CountryWords& words,
              const std::vector<bool>& set_aside, std::vector<ColumnUse>& uses)
      : names_(rows.front()),
        rows_(rows.subspan(1)),
        owners_(owners),
        units_(units),
        words_(words),
        set_aside_(set_aside),
        uses_(uses) {
    for (size_t column = 0; column < uses.size(); ++column) {
      if (set_aside[column]) uses[column] = kUnused;
      const std::string_view name = names_.Cell(column);
      const ColumnUse hint = MeaningOfColumn(name, /*may_have_any_owner=*/true).use;
      hints_.push_back(hint);
      if (!IsUnknown(hint)) continue;
      // "P/U Area" and "Town / Dublin no."
      for (const std::string_view word : {name.substr(0, name.find(' ')), kernel::LastWord(name)}) {
        const ColumnUse use = MeaningOfColumn(word).use;
        if (IsPlace(use) || use == kCode) hints_.back() = use;
      }
    }
    if (words.Country().round.empty()) {  // "Rd" is a road where there are no rounds "RD 2"
      std::ranges::replace(uses, kRound, kRoad);
      std::ranges::replace(hints_, kRound, kRoad);
    }
  }

  void Judge() {
    DropMisnamed();
    FindCode();
    FindStreet();
    GoOnWithLines();
    DropMisnamed();
    if (MostHold(Street(), [this](auto text) { return HoldsAll(text); })) {
      for (size_t column = 0; column < uses_.size(); ++column) {
        const bool has_names = uses_[column] == kPremise && !MostHold(column, kernel::HasDigit);
        if (IsPlace(uses_[column]) || has_names) uses_[column] = kUnused;
      }
    } else {
      FindTown();
    }
    FindLine();
    FindHouse();
    const size_t line = Find(kLine);
    const auto is_first = [](const std::string& name) { return name.ends_with('1'); };
    const bool is_second =  // "Steading,Address 2"
        line > 0 && line == Street() && names_.Cell(line).ends_with('2') &&
        std::ranges::none_of(names_.cells, is_first);
    const bool has_townlands =  // which are all that most rows have: "Townland,Address 2"
        is_second && uses_[line - 1] == kVillage && !IsMostlyFilled(rows_, line);
    if (is_second && (IsFree(line - 1) || has_townlands)) uses_[line - 1] = kLine;
    for (size_t column = 0; column < uses_.size(); ++column) {
      if (IsOfOther(column)) uses_[column] = kUnused;
    }
    std::ranges::replace(uses_, kNumber, kPremise);
    DecideByOwner();
  }

 private:
  using Sign = std::function<bool(std::string_view)>;

  static constexpr size_t kEnough = 1000;  // fields that tell what a column of a long list holds

  size_t Find(ColumnUse use) const {  // the number of columns if there is none
    return static_cast<size_t>(std::ranges::find(uses_, use) - uses_.begin());
  }
  size_t Street() const {
    return static_cast<size_t>(std::ranges::find_if(uses_, HoldsStreet) - uses_.begin());
  }
  bool Has(ColumnUse use) const { return Find(use) < uses_.size(); }

  // Whether most of the filled fields of a column have a sign.
  bool MostHold(size_t column, const Sign& sign) const {
    size_t filled = 0, have_it = 0;
    for (const ListRow& row : rows_) {
      if (filled == kEnough) break;
      if (!kernel::HasAlnum(row.Cell(column))) continue;
      ++filled;
      have_it += sign(row.Cell(column)) ? 1 : 0;
    }
    return 2 * have_it > filled;
  }
  bool IsCode(std::string_view text) const { return !words_.Country().PostcodeOf(text).empty(); }
  bool HoldsCodes(size_t column) const {
    return MostHold(column, [this](std::string_view text) { return IsCode(text); });
  }
  bool HoldsHouses(size_t column) const {
    return MostHold(column, [this](std::string_view text) { return HoldsHouse(text, words_); });
  }
  // Not all streets have a type: beside "14 High Street" a "28 Welch Gate" is a house, too.
  bool MayHoldHouses(size_t column) const {
    int filled = 0, houses = 0, alike = 0;
    for (const ListRow& row : rows_.first(std::min(rows_.size(), kEnough))) {
      std::string_view text = row.Cell(column);
      if (!kernel::HasAlnum(text)) continue;
      ++filled;
      const bool is_house = HoldsHouse(text, words_);
      houses += is_house ? 1 : 0;
      const bool has_number = kernel::IsDigit(text[0]);
      if (has_number) kernel::TakeWord(text);
      const bool has_name = !text.empty() && kernel::ToLower(text[0]) != text[0];
      alike += is_house || (has_name && (has_number || words_.NamesHouse(text))) ? 1 : 0;
    }
    return 3 * houses >= filled && 4 * alike > 3 * filled;
  }
  bool HoldsRoads(size_t column) const {
    return MostHold(column, [this](auto text) { return words_.Streets().IsRoad(text); });
  }

  // Whether "Del 1" and "Del 2" hold streets: "Rose Cottage,High Street" and "14 High Street,".
  bool IsSeriesWithStreets(size_t column) const {
    const std::string series = LettersIn(names_.Cell(column));
    std::vector<size_t> columns;
    for (size_t other = 0; other < uses_.size(); ++other) {
      if (IsUnknown(uses_[other]) && series == LettersIn(names_.Cell(other)))
        columns.push_back(other);
    }
    if (series.empty() || columns.size() < 2) return false;
    const auto has_street = [&](const ListRow& row) {
      return std::ranges::any_of(columns, [&](size_t other) {
        return words_.Streets().IsRoad(row.Cell(other)) || HoldsHouse(row.Cell(other), words_);
      });
    };
    const auto first_rows = rows_.first(std::min(rows_.size(), kEnough));
    return 2 * std::ranges::count_if(first_rows, has_street) > std::ssize(first_rows);
  }

  void DropMisnamed() {
    for (size_t column = 0; column < uses_.size(); ++column) {
      if (!CanHold(column, uses_[column])) uses_[column] = kUnused;
    }
  }

  // Whether the fields may be what the name says: a "Velocity" is no city, a swimmer's "Lane" no
  // street, the "Post" of a secretary no postcode, and who "Pays" is in no country.
  bool CanHold(size_t column, ColumnUse use) const {
    const auto is_no_name = [this, use](std::string_view text) {
      constexpr int kShortestName = 3;
      const bool is_short = std::ranges::count_if(text, kernel::IsAnyLetter) < kShortestName &&
                            text.find(' ') == text.npos;  // "1st" and "Y", but "RR 2"
      const bool is_amount =                              // "7-day", but "100 Mile House" is a town
          use != kRoad && kernel::IsDigit(text[0]) && kernel::Lower(text) == text;
      return !kernel::HasLetter(text) || is_amount ||
             (is_short && words_.Country().DistrictOf(text).empty());  // "D04" is Dublin 4
    };
    const auto any_holds = [&](const Sign& sign) {
      return std::ranges::any_of(rows_, [&](const ListRow& row) { return sign(row.Cell(column)); });
    };
    const auto has_number = [this](std::string_view text) {
      const std::vector<std::string_view> parts = kernel::Split(text, ',');
      return std::ranges::any_of(
          parts, [&](auto part) { return words_.IsHouseInStreet(kernel::Trim(part)); });
    };
    const auto is_street = [this](std::string_view text) {
      return words_.Streets().HasType(text) || HoldsHouse(text, words_);
    };
    const auto is_other_house = [&] {  // "14 High Street,Folks' place"
      const size_t street = Street();
      return street < uses_.size() && street != column && HoldsHouses(street) &&
             MostHold(column, has_number);
    };
    switch (use) {
      case kPremise:
        return !is_other_house();
      case kTown:
      case kVillage:
      case kArea:
        return !MostHold(column, is_no_name) && !is_other_house();
      case kRoad:  // an "Estate" may be a place beside the streets
        for (size_t other = 0; other < uses_.size(); ++other) {
          const bool may_have_them = IsFree(other) && HoldsRoads(other);
          if (may_have_them && !any_holds(is_street)) return false;
        }
        return !MostHold(column, is_no_name);
      case kRound:
        return !HoldsRoads(column);
      case kNumber:  // but "Nr" may be the town near by
        return 8 * std::ranges::count_if(
                       rows_,
                       [&](const ListRow& row) { return kernel::HasDigit(row.Cell(column)); }) >
               CountFilled(column);
      case kBox:
        return MostHold(column, kernel::HasDigit);
      case kCountry:
        return any_holds([this](std::string_view text) {
          return words_.NamesCountry(text) || words_.NamesOtherCountry(text);
        });
      case kCode:
        for (size_t other = 0; other < uses_.size(); ++other) {
          const bool may_have_it = IsUnknown(uses_[other]) || uses_[other] == kCode;
          if (may_have_it && HoldsCodes(other)) return HoldsCodes(column);
        }
        return !HoldsHouses(column) &&  // "P/U"
               (!words_.Country().postcodes.starts_with('A') ||
                MostHold(column, [](std::string_view text) {  // unlike "P" and "L"
                  return kernel::HasLetter(text) && kernel::HasDigit(text);
                }));
      default:
        return true;
    }
  }

  // What few rows have is another address than theirs.
  bool IsFree(size_t column) const {
    return IsUnknown(uses_[column]) && !set_aside_[column] && IsMostlyFilled(rows_, column);
  }

  // Behind the next address of the row stands that one's: "Address,Town,Kin address,Kin PC".
  void FindCode() {
    const size_t street = Street();
    for (size_t column = 0; column < uses_.size() && !Has(kCode); ++column) {
      const bool is_next = column > street && uses_[column] == kUnused &&
                           (HoldsHouses(column) || HoldsRoads(column));
      if (is_next) return;
      const bool is_clear = words_.Country().HasLetters() || hints_[column] == kCode;
      if (is_clear && IsFree(column) && HoldsCodes(column)) uses_[column] = kCode;
    }
  }

  // The street stands before its postcode, and the last one there is the postcode's: "Late of,Next
  // of kin at,Postcode" and "Let,Town,Postcode,Landlord's address".
  void FindStreet() {
    const size_t known = Street(), code = Find(kCode), none = uses_.size();
    if (known < code) return;
    size_t street = none;
    for (size_t column = 0; column < none; ++column) {
      const bool has_street = (IsFree(column) && HoldsRoads(column)) ||
                              ((IsFree(column) || uses_[column] == kTown ||
                                uses_[column] == kPremise || uses_[column] == kNumber) &&
                               HoldsHouses(column));
      if (has_street && (street == none || (code < none && column < code))) street = column;
    }
    if (known < none && street > code) return;
    const auto find = [&](const std::function<bool(size_t)>& has_street) {
      for (size_t column = 0; column < none && street == none; ++column) {
        if (IsFree(column) && has_street(column)) street = column;
      }
    };
    find([this](size_t column) { return HoldsStreet(hints_[column]) && CanHold(column, kRoad); });
    find([this](size_t column) { return IsSeriesWithStreets(column); });
    find([this](size_t column) { return MayHoldHouses(column) || IsBesideNumber(column); });
    if (street == none) return;
    if (known < none) uses_[known] = kUnused;
    const bool is_line = HoldsHouses(street) || MayHoldHouses(street) || hints_[street] == kLine;
    uses_[street] = is_line ? kLine : kRoad;
    TakeSeries(street);
  }

  // Whether it has names beside the column with the numbers of the houses: "Hse,On" and "Lage,Nr."
  bool IsBesideNumber(size_t column) const {
    const size_t number = words_.Country().number_follows_street ? column + 1 : column - 1;
    return number < uses_.size() && (uses_[number] == kPremise || uses_[number] == kNumber) &&
           CanHold(column, kRoad) &&
           MostHold(number, [](std::string_view text) { return kernel::IsDigit(text[0]); }) &&
           !MostHold(column, [this](std::string_view text) {
             return kernel::HasDigit(text) || words_.BeginsLikePerson(text);
           });
  }

  // "Where 2" behind "Where", which has the street
  void TakeSeries(size_t street) {
    const std::string series = LettersIn(names_.Cell(street));
    for (size_t column = 0; column < uses_.size() && !series.empty(); ++column) {
      const ColumnUse use = uses_[column];
      const bool is_free = IsUnknown(use) || use == kTown || use == kPremise;
      if (is_free && series == LettersIn(names_.Cell(column)))
        uses_[column] = uses_[street] = kLine;
    }
  }

  // Whether a column has the streets that a line lacks, perhaps among notes: "Rose Cottage | Mill
  // Road". Beside "14 High Street" it may be somebody's round.
  bool HasStreetsFor(size_t line, size_t column) const {
    int filled = 0, have_it = 0;
    for (const ListRow& row : rows_.first(std::min(rows_.size(), kEnough))) {
      if (row.Cell(column).empty()) continue;
      ++filled;
      const bool has_it =
          words_.Streets().IsRoad(row.Cell(column)) && !words_.IsHouseInStreet(row.Cell(line));
      have_it += has_it ? 1 : 0;
    }
    return 4 * have_it > filled;
  }

  // "Address,,,Postcode" has the name of the first line only. "Deliver to" is one if no other
  // column has the street.
  void GoOnWithLines() {
    const auto goes_on = [this](size_t line, size_t column) {
      return IsUnknown(uses_[column]) && !set_aside_[column] &&
             (LettersIn(names_.Cell(column)).empty() || HoldsRoads(column) ||
              HasStreetsFor(line, column));
    };
    for (size_t column = 1; column < uses_.size(); ++column) {
      size_t next = column;
      while (next < uses_.size() && goes_on(column - 1, next)) ++next;
      const bool follows_line = uses_[column - 1] == kLine ||
                                (uses_[column - 1] == kRecipient && Street() == uses_.size());
      const bool is_line = next > column && next < uses_.size() && follows_line &&
                           (HoldsStreet(uses_[next]) || HoldsPlace(uses_[next]) ||
                            uses_[next] == kArea || uses_[next] == kRegion);
      if (is_line) uses_[column - 1] = uses_[column] = kLine;
    }
  }

  // The last one before the postcode, as villages stand before their towns.
  void FindTown() {
    const auto holds_both = [this](size_t column) {  // "Wexcombe AB1 2CD"
      return MostHold(column, [this](std::string_view text) {
        const PlaceField place = ReadPlaceField(std::string(text), words_);
        return words_.Country().HasLetters() && IsCode(place.postcode) && !place.town.empty() &&
               !kernel::HasDigit(place.town);
      });
    };
    const auto is_called_so = [this](size_t column) {
      return IsPlace(hints_[column]) && CanHold(column, kTown);
    };
    const auto find = [this](const std::function<bool(size_t)>& has_town) {
      const size_t code = Find(kCode), count = uses_.size();
      for (size_t i = 1; i <= count && !Has(kTown); ++i) {
        const size_t column = (code + count - i) % count;
        if (IsFree(column) && has_town(column)) uses_[column] = kTown;
      }
    };
    find(holds_both);
    find(is_called_so);
    find([this](size_t column) { return HoldsTowns(column); });
    for (size_t column = uses_.size(); column-- > 0;) {  // "Keeper village,Keeper town"
      const ColumnUse hint = hints_[column];
      const bool is_wider = hint == kVillage || hint == kCounty || hint == kRegion;
      const bool can_be = IsFree(column) && CanHold(column, hint) && CountBeside(column) > 0;
      if (is_wider && !Has(hint) && can_be) uses_[column] = hint;
    }
  }

  std::ptrdiff_t CountFilled(size_t column) const {
    return std::ranges::count_if(rows_,
                                 [&](const ListRow& row) { return !row.Cell(column).empty(); });
  }

  // How many of its neighbours have a street or what stands below it. The house may stand between,
  // and behind a British postcode begins something else.
  int CountBeside(size_t column) const {
    const auto find = [this, column](size_t step) {
      size_t other = column + step;
      while (other < uses_.size() && uses_[other] >= kFlat && uses_[other] <= kNumber) {
        other += step;
      }
      return other < uses_.size() && uses_[other] != kCountry ? uses_[other] : kUnused;
    };
    const ColumnUse before = find(size_t{0} - 1), behind = find(1);
    const bool may_follow = before != kCode || words_.Country().number_follows_street;
    return (before >= kLine && may_follow ? 1 : 0) + (behind >= kLine ? 1 : 0);
  }

  // "14 High Street, Wexcombe AB1 2CD", beside which there are no places, but notes such as "Leave
  // where?"
  bool HoldsAll(std::string_view text) const {
    const size_t comma = text.rfind(',');
    if (comma == text.npos) return false;
    const PlaceField place = ReadPlaceField(std::string(text.substr(comma + 1)), words_);
    return IsCode(place.postcode) &&
           (place.town.empty() ? text.find(',') < comma : !kernel::HasDigit(place.town));
  }

  // Whether a line goes on with its town: "14 High Street, Wexcombe", but not "14, rue Haute"
  bool EndsWithPlaces(size_t line) const {
    return MostHold(line, [this](std::string_view text) {
      const size_t comma = text.rfind(',');
      const std::string_view last = kernel::Trim(text.substr(comma + 1));
      std::string_view rest = last;
      return comma != text.npos && !words_.Streets().HasType(last) && !HoldsHouse(last, words_) &&
             !words_.Has(settings::WordKind::kLeadingType, kernel::TakeWord(rest));
    });
  }

  // Whether the name of a column offers what its fields choose from: "Green/Brown", "Cash?"
  bool OffersChoice(size_t column) const {
    const std::string_view name = names_.Cell(column);
    return name.ends_with('?') || MostHold(column, [&](std::string_view text) {
             return kernel::Lower(name).find(kernel::Lower(text)) != name.npos;
           });
  }

  // Whether a column has towns, though its name does not say so. Between the street and its
  // postcode nothing else is likely to stand. Right behind the street it is, unless some names
  // recur; and before it may be a team.
  bool HoldsTowns(size_t column) const {
    const int beside = CountBeside(column);
    const bool has_lines =  // which may end with the town
        (beside < 2 && std::ranges::count_if(uses_, HoldsStreet) > 1) || EndsWithPlaces(Street());
    const size_t village = Find(kVillage);  // "Village,Nr", and not all lie in one
    const bool is_wider = Has(kVillage) && (column + 1 == village || column == village + 1) &&
                          CountFilled(column) > CountFilled(village);
    const bool may_have_town = is_wider || !(column < Street() || Has(kVillage) || Has(kArea) ||
                                             StandsBesideAddresses(names_.Cell(column)));
    if (has_lines || beside == 0 || !may_have_town || OffersChoice(column)) return false;

    std::set<std::string_view> names;
    std::map<std::string_view, std::string_view> towns;  // of the streets or villages
    int filled = 0, places = 0, regions = 0, persons = 0, recur = 0, differ = 0;
    for (const ListRow& row : rows_) {
      const std::string_view name = row.Cell(column);
      const std::string_view place = row.Cell(is_wider ? village : Street());
      if (place.empty()) continue;
      if (!name.empty()) {
        ++filled;
        places += MayBeTown(name, place) ? 1 : 0;
        persons += words_.BeginsLikePerson(name) ? 1 : 0;
        regions += KindOfPlace(name, words_) == PlaceKind::kRegion ? 1 : 0;
        names.insert(name);
      }
      const auto [street, is_new] = towns.try_emplace(place, name);
      recur += is_new ? 0 : 1;
      differ += street->second == name ? 0 : 1;
    }
    const bool do_recur = std::ssize(names) < filled;
    return 3 * places > 2 * filled && regions < filled && 2 * persons < filled &&
           5 * differ <= recur && (beside == 2 || do_recur);
  }

  // "Wexcombe" and "Dublin 4", but neither "Side gate" nor "2 + dog"
  bool MayBeTown(std::string_view text, std::string_view street) const {
    constexpr std::ptrdiff_t kFewestLetters = 3;
    const PlaceKind kind = KindOfPlace(text, words_);
    const bool is_person = text.find(' ') != text.npos && words_.BeginsLikePerson(text);
    const bool has_number = kernel::HasDigit(text) && words_.Country().DistrictOf(text).empty();
    const bool is_day =  // "Tue B"
        words_.Has(settings::WordKind::kDate, text.substr(0, text.find(' ')));
    return !has_number && !is_person && !is_day && !words_.NamesFirm(text) &&
           text.find_first_of("+&?!:;=*@") == text.npos &&
           std::ranges::count_if(text, kernel::IsAnyLetter) >= kFewestLetters &&
           kernel::Upper(text.substr(0, 1)) == text.substr(0, 1) &&
           !words_.Country().IsRemark(text, street) &&
           (kind == PlaceKind::kPlace || kind == PlaceKind::kRegion);
  }

  // Where no column has streets, "House" holds "14 High Street", and so does "Where" beside "Town".
  // In Ireland a townland may be all.
  void FindLine() {
    if (Street() < uses_.size()) return;
    const auto is_house = [this](std::string_view text) { return words_.NamesHouse(text); };
    const bool has_village = !Has(kPremise) && Has(kTown);
    for (size_t column = 0; column < uses_.size(); ++column) {
      const ColumnUse use = IsFree(column) ? hints_[column] : uses_[column];
      const bool has_other_town = column != Find(kTown) || std::ranges::count(uses_, kTown) > 1;
      const bool is_line = (use == kPremise && MostHold(column, kernel::HasLetter)) ||
                           (use == kVillage && has_village) || (use == kTown && has_other_town) ||
                           (IsFree(column) && has_village && MostHold(column, is_house));
      if (!is_line) continue;
      uses_[column] = kLine;
      return TakeSeries(column);
    }
  }

  // Beside streets without numbers there are those of the houses, or their names.
  void FindHouse() {
    const size_t street = Street();
    for (size_t column = 0; column < uses_.size(); ++column) {
      const ColumnUse use = uses_[column];
      const bool may_have = HoldsStreet(use) || use == kPremise || use == kNumber;
      if (may_have && MostHold(column, kernel::HasDigit)) return;
    }
    // Beside "Rose Cottage" they may be lockers.
    if (street == uses_.size() || !(uses_[street] == kRoad || HoldsRoads(street))) return;
    size_t beside = street + 1;
    if (!words_.Country().number_follows_street) {
      beside = street - 1;
      while (beside < street && (uses_[beside] == kPremise || uses_[beside] == kFlat)) --beside;
    }
    const auto last_word = [this](size_t column) {
      return MeaningOfColumn(kernel::LastWord(names_.Cell(column))).use;
    };
    const auto take = [&](size_t column) {
      uses_[column] = last_word(column) == kFlat ? kFlat : kNumber;
    };
    const std::string_view of_street = names_.Cell(street);
    // "Farm,Gate,Road", where few have a name, but not "Weight,Farm,Road"
    const bool is_next = beside + 1 == street || beside == street + 1;
    bool is_named = Has(kPremise) && (!is_next || IsMostlyFilled(rows_, Find(kPremise)));
    for (size_t column = 0; column < uses_.size(); ++column) {
      if (!IsFree(column)) continue;
      const std::string_view name = names_.Cell(column);
      const ColumnUse last = last_word(column);
      const bool is_of_street =  // "P/U No" and "P/U Street"
          column == beside ||
          name.substr(0, name.find(' ')) == of_street.substr(0, of_street.find(' '));
      if (hints_[column] == kPremise || (is_of_street && (last == kPremise || last == kNumber))) {
        take(column);
        is_named = true;
      }
    }
    if (!is_named && beside < uses_.size() && IsFree(beside) && HoldsNumbers(beside)) take(beside);
  }

  // Whether most are numbers of houses, which differ more than what else is counted, or names. In
  // British streets most are small, unlike the numbers of pupils.
  bool HoldsNumbers(size_t column) const {
    constexpr size_t kFewestRows = 8, kLongest = 6, kManyNumbers = 16;
    constexpr long kSmall = 100;
    const bool may_be_great = !words_.Country().HasLetters() || words_.Habits().has_directions;
    const auto is_small = [](std::string_view text) { return kernel::ToLong(text) < kSmall; };
    std::set<std::string_view> numbers;
    for (const ListRow& row : rows_) numbers.insert(row.Cell(column));
    return rows_.size() >= kFewestRows &&
           numbers.size() > std::min(rows_.size() / 2, kManyNumbers) &&
           (may_be_great || MostHold(column, is_small)) &&
           MostHold(column, [&](std::string_view text) {
             return words_.EndsLikeHouse(text) ||
                    (kernel::IsDigit(text[0]) && text.size() <= kLongest &&
                     std::ranges::all_of(text, kernel::IsAlnum));
           });
  }

  // Whether a house, flat or number is none of the address.
  bool IsOfOther(size_t column) const {
    const ColumnUse use = uses_[column];
    const bool has_words = !MostHold(column, kernel::AreDigits);
    if (use == kFlat) {
      size_t next = column + 1;  // A guest's room stands apart from the guest's address.
      while (next < uses_.size() && IsUnknown(uses_[next])) ++next;
      const bool is_apart = (column == 0 || IsUnknown(uses_[column - 1])) &&
                            (next > column + 2 || next == uses_.size());
      const bool is_plot = settings::IsKnownAnywhere(settings::WordKind::kPlot, units_[column]);
      return Street() == uses_.size() || is_apart || CountsRows(column) ||
             (is_plot && MostHaveOtherNumber(column));
    }
    if (use == kPremise) {
      // Pupils belong to a "House" beside their "House name" and "House number".
      const bool is_team = std::ranges::count(uses_, kPremise) > 2 &&
                           kernel::EqualNoCase(names_.Cell(column), "House");
      if (is_team || HoldsKinds(column)) return true;
    }
    const bool may_count =  // "Property" may count them
        use == kNumber || (use == kPremise && units_[column].empty() && !has_words);
    return may_count && (CountsRows(column) || MostHaveOtherNumber(column));
  }

  // Whether most names in a column recur in several streets, as those of teams and of kinds of
  // houses do: "Drake", "Bungalow". A street with two spellings may seem to be two.
  bool HoldsKinds(size_t column) const {
    constexpr size_t kFewestStreets = 3;
    std::map<std::string_view, std::set<std::string>> streets;  // by name
    for (const ListRow& row : rows_) {
      streets[row.Cell(column)].insert(LettersIn(row.Cell(Street())));
    }
    return MostHold(column, [&](std::string_view text) {
      return !kernel::HasDigit(text) && streets[text].size() >= kFewestStreets;
    });
  }

  // Whether the numbers of a column rise from row to row, as those of houses do only within a
  // street.
  bool CountsRows(size_t column) const {
    constexpr int kFewest = 8, kFewestInARow = 2;  // "1", "2", "3"
    int pairs = 0, rises = 0, follow = 0;
    const ListRow* last = nullptr;
    long before = 0;
    for (const ListRow& row : rows_) {
      const std::string_view cell = row.Cell(column);
      const size_t digit = cell.find_first_of("0123456789");
      if (digit == cell.npos) continue;
      const long number = kernel::ToLong(cell.substr(digit));
      if (last != nullptr && row.Cell(Street()) != last->Cell(Street())) {
        ++pairs;
        rises += number > before ? 1 : 0;
        follow += number == before + 1 ? 1 : 0;
      }
      last = &row;
      before = number;
    }
    return (pairs >= kFewest && 8 * rises > 7 * pairs) ||
           (pairs >= kFewestInARow && follow == pairs);
  }

  // A column "No." counts something else if most of the houses have their numbers elsewhere, and a
  // column "Plot" may tell which garden somebody has.
  bool MostHaveOtherNumber(size_t column) const {
    int numbered = 0, have_other = 0;
    for (const ListRow& row : rows_) {
      if (row.Cell(column).empty()) continue;
      ++numbered;
      have_other += HasOtherNumber(row, column) ? 1 : 0;
    }
    return 2 * have_other > numbered;
  }

  // Whether another field has the number of the house: "14 High Street", but neither "67 Avenue"
  // nor "rue du 24 Juin".
  bool HasOtherNumber(const ListRow& row, size_t column) const {
    const StreetNames& streets = words_.Streets();
    const bool has_next = std::ranges::count(uses_, kCode) > 1;  // "No.,Street,PC,No.,Street,PC"
    for (size_t other = 0; other < uses_.size(); ++other) {
      const auto [first, last] = std::minmax(column, other);
      const auto between = std::span(uses_).subspan(first, last - first);
      if (has_next && std::ranges::count(between, kCode) > 0) continue;
      const bool may_have_one = HoldsStreet(uses_[other]) ||
                                (uses_[other] == kPremise && units_[other].empty()) ||
                                (uses_[other] == kNumber && other > column);
      if (!may_have_one || other == column) continue;
      const house_numbers::TypedNumbers numbers(words_.Habits(), row.Cell(other));
      const house_numbers::Number* house = numbers.House();
      if (house == nullptr) continue;
      const std::string_view before = kernel::Trim(numbers.Before(*house));
      const std::string_view behind = kernel::Trim(numbers.Behind(*house));
      const bool is_of_street = behind.empty()
                                    ? streets.MayBeCalled(before, house->value)
                                    : streets.BeginsWithType(behind) || streets.GoesOn(before);
      if (!is_of_street) return true;
    }
    return false;
  }

  // Beside "Home street" alone a "Home number" is the house's, and "Deliver to" may hold who gets
  // it.
  void DecideByOwner() {
    for (size_t column = 0; column < uses_.size(); ++column) {
      const auto has = [&](ColumnUse use, std::string_view owner) {
        for (size_t other = 0; other < uses_.size(); ++other) {
          if (uses_[other] == use && owners_[other] == owner) return true;
        }
        return false;
      };
      const std::string& owner = owners_[column];
      if (uses_[column] == kHomeNumber) {
        uses_[column] = has(kRoad, owner) && !has(kPremise, owner) ? kPremise : kUnused;
      } else if (uses_[column] == kRecipient) {
        const bool has_address =
            has(kRoad, owner) || has(kLine, owner) || has(kRoad, "") || has(kLine, "");
        if (has_address && !MostHold(column, kernel::HasDigit)) uses_[column] = kUnused;
      }
    }
    std::ranges::replace(uses_, kRecipient, kLine);
  }

  const ListRow& names_;
  const std::span<const ListRow> rows_;
  const std::span<const std::string> owners_, units_;
  const CountryWords& words_;
  const std::vector<bool>& set_aside_;
  std::vector<ColumnUse>& uses_;
  std::vector<ColumnUse> hints_;  // what the names may say, by column
};

}  // namespace

bool IsMostlyFilled(std::span<const ListRow> rows, size_t column) {
  const auto is_filled = [&](const ListRow& row) { return !row.Cell(column).empty(); };
  return 2 * std::ranges::count_if(rows, is_filled) > std::ssize(rows);
}

bool HasFields(const ListRow& row, const CountryWords& words) {
  return std::ranges::any_of(row.cells, [&](const std::string& cell) {
    const bool is_year =  // when cards were sent
        cell.size() == 4 && cell.starts_with("20") && kernel::AreDigits(cell);
    if (is_year) return false;
    const bool has_number = kernel::IsDigit(kernel::CharAt(cell, 0)) &&
                            (MeaningOfColumn(cell).use <= kUnused || HoldsHouse(cell, words));
    return has_number || (!words.Country().PostcodeOf(cell).empty() &&  // unlike "P1 Road"
                          MeaningOfColumn(kernel::LastWord(cell)).use <= kUnused);
  });
}

void DecideByFields(std::span<const ListRow> rows, std::span<const std::string> owners,
                    std::span<const std::string> units, const CountryWords& words,
                    const std::vector<bool>& set_aside, std::vector<ColumnUse>& uses) {
  ColumnJudge(rows, owners, units, words, set_aside, uses).Judge();
}

}  // namespace lldbuild
