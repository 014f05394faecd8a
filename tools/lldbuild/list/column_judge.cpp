#include "tools/lldbuild/list/column_judge.h"

#include <algorithm>
#include <string>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/fields_of_columns.h"
#include "tools/lldbuild/list/place_field.h"

namespace lldbuild {

namespace {

using enum ColumnUse;

bool IsUnknown(ColumnUse use) { return use == kUnused || use == kNameless; }
bool IsPlace(ColumnUse use) { return use == kVillage || use == kArea || use == kTown; }

// How well a column fits a use that nothing has yet: its place among the others allows it, its name
// says it half, or its fields speak for themselves.
enum Fit : uint8_t { kNoFit, kPossible, kLikely, kSure };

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
        fields_(rows.subspan(1), words),
        owners_(owners),
        units_(units),
        words_(words),
        set_aside_(set_aside),
        uses_(uses) {
    for (size_t column = 0; column < uses.size(); ++column) {
      if (set_aside[column]) uses[column] = kUnused;
      hints_.push_back(HintOf(names_.Cell(column)));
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
    fields_.HoldsAll(Street()) ? DropPlaces() : FindTown();
    FindLine();
    FindHouse();
    FindLineAbove();
    for (size_t column = 0; column < uses_.size(); ++column) {
      if (IsOfOther(column)) uses_[column] = kUnused;
    }
    std::ranges::replace(uses_, kNumber, kPremise);
    DecideByOwner();
  }

 private:
  // What a name may say: all of it, or its last word, as in "P/U Area", or its first one, as in
  // "Town / Dublin no.", but not in "District nurse"
  static ColumnUse HintOf(std::string_view name) {
    ColumnUse hint = MeaningOfColumn(name, /*may_have_any_owner=*/true).use;
    if (!IsUnknown(hint)) return hint;
    for (const std::string_view word : {name.substr(0, name.find(" /")), kernel::LastWord(name)}) {
      const ColumnUse known = MeaningOfColumn(word).use;
      const ColumnUse use = IsUnknown(known) ? PlaceLike(word) : known;
      if (IsPlace(use)) hint = use;
    }
    return hint;
  }

  size_t Find(ColumnUse use) const {  // the number of columns if there is none
    return static_cast<size_t>(std::ranges::find(uses_, use) - uses_.begin());
  }
  size_t Street() const {
    return static_cast<size_t>(std::ranges::find_if(uses_, HoldsStreet) - uses_.begin());
  }
  bool Has(ColumnUse use) const { return Find(use) < uses_.size(); }

  void DropMisnamed() {
    for (size_t column = 0; column < uses_.size(); ++column) {
      if (!CanHold(column, uses_[column])) uses_[column] = kUnused;
    }
  }

  // Beside whole addresses a "Leave where?" has no town, nor a column "Bezoek door" a house.
  void DropPlaces() {
    for (size_t column = 0; column < uses_.size(); ++column) {
      const bool has_names =
          uses_[column] == kPremise && !fields_.MostHold(column, kernel::HasDigit);
      if (IsPlace(uses_[column]) || has_names) uses_[column] = kUnused;
    }
  }

  // Whether the fields may be what the name says: a "Velocity" is no city, a swimmer's "Lane" no
  // street, the "Post" of a secretary no postcode, and who "Pays" is in no country.
  bool CanHold(size_t column, ColumnUse use) const {
    switch (use) {
      case kTown:
      case kVillage:
      case kArea:
        return fields_.HoldsNames(column) && !HoldsOtherHouses(column) &&
               !fields_.MostHold(column, [](std::string_view text) {  // "7-day"
                 return kernel::IsDigit(text[0]) && kernel::Lower(text) == text;
               });
      case kRoad:
        return fields_.HoldsNames(column) && (fields_.HasStreets(column) || !HasFreeRoads());
      case kNumber:  // but "Nr" may be the town near by
        return 8 * fields_.Count(column, kernel::HasDigit) > fields_.CountFilled(column);
      case kBox:
        return fields_.MostHold(column, kernel::HasDigit);
      case kCountry:
        return fields_.Count(column, [this](std::string_view text) {
          return words_.NamesCountry(text) || words_.NamesOtherCountry(text);
        }) > 0;
      case kCode:
        return fields_.HoldsCodes(column) || MayHoldCodes(column);
      default:
        return true;
    }
  }

  // "14 High Street,Folks' place"
  bool HoldsOtherHouses(size_t column) const {
    const size_t street = Street();
    return street < uses_.size() && street != column && fields_.HoldsHouses(street) &&
           fields_.HoldsNumberedHouses(column);
  }

  // Beside streets whose column has an unknown name, an "Estate" may be a place.
  bool HasFreeRoads() const {
    for (size_t column = 0; column < uses_.size(); ++column) {
      if (IsFree(column) && fields_.HoldsRoads(column)) return true;
    }
    return false;
  }

  // Misspelt ones, unlike "P" and "L", or the houses of a "P/U"
  bool MayHoldCodes(size_t column) const {
    const auto is_mixed = [](std::string_view text) {
      return kernel::HasLetter(text) && kernel::HasDigit(text);
    };
    return !fields_.HoldsHouses(column) &&
           (!words_.Country().postcodes.starts_with('A') || fields_.MostHold(column, is_mixed));
  }

  // What few rows have is another address than theirs.
  bool IsFree(size_t column) const {
    return IsUnknown(uses_[column]) && !set_aside_[column] && IsMostlyFilled(rows_, column);
  }

  void FindCode() {
    for (size_t column = 0; column < uses_.size() && !Has(kCode); ++column) {
      const bool is_clear = words_.Country().HasLetters() || hints_[column] == kCode;
      if (is_clear && IsFree(column) && fields_.HoldsCodes(column)) uses_[column] = kCode;
    }
  }

  Fit FitAsStreet(size_t column) const {
    const ColumnUse use = uses_[column];
    const bool may_have_one =  // "Where" and "Deliver to", too
        use == kTown || use == kPremise || use == kNumber || use == kRecipient;
    if (!IsFree(column) && !may_have_one) return kNoFit;
    if (fields_.HoldsHouses(column)) return kSure;
    if (!IsFree(column)) return kNoFit;
    if (fields_.HoldsRoads(column)) return kSure;
    if (HoldsStreet(hints_[column]) && CanHold(column, kRoad)) return kLikely;
    return fields_.MayHoldHouses(column) || IsBesideNumber(column) ? kPossible : kNoFit;
  }

  // The street stands before its postcode, and the last one there is the postcode's: "Late of,Next
  // of kin at,Postcode" and "Let,Town,Postcode,Landlord's address".
  void FindStreet() {
    const size_t known = Street(), code = Find(kCode), none = uses_.size();
    if (known < code) return;
    size_t street = none;
    Fit best = kNoFit;
    for (size_t column = 0; column < none; ++column) {
      const Fit fit = FitAsStreet(column);
      const bool is_nearer = fit == kSure && fit == best && code < none && column < code;
      if (fit <= best && !is_nearer) continue;
      street = column;
      best = fit;
    }
    if (street == none || (known < none && (best < kSure || street > code))) return;
    if (known < none) uses_[known] = kUnused;
    const bool is_line =
        fields_.HoldsHouses(street) || fields_.MayHoldHouses(street) || hints_[street] == kLine;
    uses_[street] = is_line ? kLine : kRoad;
    TakeSeries(street);
  }

  // Whether it has names beside the column with the numbers of the houses: "Hse,On" and "Lage,Nr."
  bool IsBesideNumber(size_t column) const {
    const size_t number = words_.Country().number_follows_street ? column + 1 : column - 1;
    return number < uses_.size() && (uses_[number] == kPremise || uses_[number] == kNumber) &&
           CanHold(column, kRoad) &&
           fields_.MostHold(number,
                            [](std::string_view text) { return kernel::IsDigit(text[0]); }) &&
           !fields_.MostHold(column, [this](std::string_view text) {
             return kernel::HasDigit(text) || words_.BeginsLikePerson(text);
           });
  }

  // "Where 2" behind "Where", which has the street
  void TakeSeries(size_t street) {
    const std::string series = LettersIn(names_.Cell(street));
    for (size_t column = 0; column < uses_.size() && !series.empty(); ++column) {
      const ColumnUse use = uses_[column];
      const bool is_free = IsUnknown(use) || use == kTown || use == kPremise || use == kRecipient;
      if (is_free && series == LettersIn(names_.Cell(column)))
        uses_[column] = uses_[street] = kLine;
    }
  }

  // "Address,,,Postcode" has the name of the first line only.
  void GoOnWithLines() {
    const auto goes_on = [this](size_t line, size_t column) {
      return IsUnknown(uses_[column]) && !set_aside_[column] &&
             (LettersIn(names_.Cell(column)).empty() || fields_.HasStreetsFor(line, column));
    };
    for (size_t column = 1; column < uses_.size(); ++column) {
      size_t next = column;
      while (next < uses_.size() && goes_on(column - 1, next)) ++next;
      const bool is_line = next > column && next < uses_.size() && uses_[column - 1] == kLine &&
                           (HoldsStreet(uses_[next]) || HoldsPlace(uses_[next]) ||
                            uses_[next] == kArea || uses_[next] == kRegion);
      if (is_line) uses_[column] = kLine;
    }
  }

  Fit FitAsTown(size_t column) const {
    const auto has_code = [this](std::string_view text) {  // "Wexcombe AB1 2CD", "38640 Goslar"
      constexpr size_t kFewestDigits = 5;  // "2000 Sydney" may as well be "2000 Litres"
      const PlaceField place = ReadPlaceField(std::string(text), words_);
      const bool is_clear = words_.Country().HasLetters() || place.postcode.size() >= kFewestDigits;
      return is_clear && !words_.Country().PostcodeOf(place.postcode).empty() &&
             !place.town.empty() && !kernel::HasDigit(place.town);
    };
    if (!IsFree(column)) return kNoFit;
    if (fields_.MostHold(column, has_code)) return kSure;
    if (IsPlace(hints_[column]) && CanHold(column, kTown)) return kLikely;
    return HoldsTowns(column) ? kPossible : kNoFit;
  }

  // The last one before the postcode, as villages stand before their towns.
  void FindTown() {
    const size_t code = Find(kCode), count = uses_.size();
    size_t town = count;
    Fit best = kNoFit;
    for (size_t i = 1; i <= count && !Has(kTown); ++i) {
      const size_t column = (code + count - i) % count;
      const Fit fit = FitAsTown(column);
      if (fit <= best) continue;
      town = column;
      best = fit;
    }
    if (town < count) uses_[town] = kTown;
    for (size_t column = uses_.size(); column-- > 0;) {  // "Keeper village,Keeper town"
      const ColumnUse hint = hints_[column];
      const bool is_wider = hint == kVillage || hint == kCounty || hint == kRegion;
      const bool can_be = IsFree(column) && CanHold(column, hint) && CountBeside(column) > 0;
      if (is_wider && !Has(hint) && can_be) uses_[column] = hint;
    }
  }

  // How many of its neighbours have a street or what stands below it. The house may stand between.
  // Behind a British postcode begins something else, and behind a German one stands its town.
  int CountBeside(size_t column) const {
    const auto find = [this, column](size_t step) {
      size_t other = column + step;
      while (other < uses_.size() && uses_[other] >= kFlat && uses_[other] <= kNumber) {
        other += step;
      }
      return other < uses_.size() && uses_[other] != kCountry ? uses_[other] : kUnused;
    };
    const ColumnUse before = find(size_t{0} - 1), behind = find(1);
    if (before == kCode) return words_.Country().number_follows_street ? 2 : behind >= kLine;
    return (before >= kLine ? 1 : 0) + (behind >= kLine ? 1 : 0);
  }

  // Whether a column has towns, though its name does not say so. Between the street and its
  // postcode hardly anything else stands, but right behind the street it may, and before it a team.
  bool HoldsTowns(size_t column) const {
    const int beside = CountBeside(column);
    const size_t village = Find(kVillage);  // "Village,Nr", and not all lie in one
    const bool is_wider = Has(kVillage) && (column + 1 == village || column == village + 1) &&
                          fields_.CountFilled(column) > fields_.CountFilled(village);
    const bool has_place = Has(kVillage) || Has(kArea) || fields_.EndsWithPlaces(Street());
    if (beside == 0 || (!is_wider && (has_place || column < Street()))) return false;
    return fields_.MayHoldTowns(column, is_wider ? village : Street()) &&
           (beside == 2 || fields_.HoldsClearTowns(column));
  }

  // "Steading,Address 2", where the first line has a name of its own, and "Townland,Address 2",
  // where most rows have the townland alone
  void FindLineAbove() {
    const size_t line = Find(kLine);
    const auto is_first = [](const std::string& name) { return name.ends_with('1'); };
    const bool is_second = line > 0 && line == Street() && names_.Cell(line).ends_with('2') &&
                           std::ranges::none_of(names_.cells, is_first);
    if (!is_second) return;
    const bool has_townlands = uses_[line - 1] == kVillage && !IsMostlyFilled(rows_, line);
    if (IsFree(line - 1) || has_townlands) uses_[line - 1] = kLine;
  }

  // Where no column has streets, "Where" beside "Town" has the houses. In Ireland a townland may be
  // all.
  void FindLine() {
    if (Street() < uses_.size()) return;
    const auto is_house = [this](std::string_view text) { return words_.NamesHouse(text); };
    const bool has_village = !Has(kPremise) && Has(kTown);
    for (size_t column = 0; column < uses_.size(); ++column) {
      const ColumnUse use = IsFree(column) ? hints_[column] : uses_[column];
      const bool has_other_town = column != Find(kTown) || std::ranges::count(uses_, kTown) > 1;
      const bool is_line = (use == kVillage && has_village) || (use == kTown && has_other_town) ||
                           (IsFree(column) && has_village && fields_.MostHold(column, is_house));
      if (!is_line) continue;
      uses_[column] = kLine;
      return;
    }
  }

  bool HasHouseNumbers() const {
    for (size_t column = 0; column < uses_.size(); ++column) {
      const ColumnUse use = uses_[column];
      const bool may_have = HoldsStreet(use) || use == kPremise || use == kNumber;
      if (may_have && fields_.MostHold(column, kernel::HasDigit)) return true;
    }
    return false;
  }

  // Beside streets without numbers there are those of the houses, or their names.
  void FindHouse() {
    const size_t street = Street();
    // Beside "Rose Cottage" they may be lockers.
    const bool may_lack_house =
        street < uses_.size() && (uses_[street] == kRoad || fields_.HoldsRoads(street));
    if (!may_lack_house || HasHouseNumbers()) return;
    const size_t beside = words_.Country().number_follows_street ? street + 1 : street - 1;
    const auto first_word = [this](size_t column) {
      const std::string_view name = names_.Cell(column);
      return name.substr(0, name.find(' '));
    };
    bool is_named = false;
    for (size_t column = 0; column < uses_.size(); ++column) {
      if (!IsFree(column)) continue;
      const ColumnUse last = MeaningOfColumn(kernel::LastWord(names_.Cell(column))).use;
      const bool is_of_street =  // "P/U No" and "P/U Street"
          column == beside || first_word(column) == first_word(street);
      const bool is_number = is_of_street && (last == kPremise || last == kNumber);
      if (hints_[column] != kPremise && !is_number) continue;
      uses_[column] = last == kFlat ? kFlat : kNumber;
      is_named = true;
    }
    if (!is_named && beside < uses_.size() && IsFree(beside) && fields_.HoldsNumbers(beside))
      uses_[beside] = kNumber;
  }

  // Whether a house, flat or number is none of the address.
  bool IsOfOther(size_t column) const {
    const ColumnUse use = uses_[column];
    const bool has_words = !fields_.MostHold(column, kernel::AreDigits);
    if (use == kFlat) {
      size_t next = column + 1;  // A guest's room stands apart from the guest's address.
      while (next < uses_.size() && IsUnknown(uses_[next])) ++next;
      const bool is_apart = (column == 0 || IsUnknown(uses_[column - 1])) &&
                            (next > column + 2 || next == uses_.size());
      const bool is_plot = settings::IsKnownAnywhere(settings::WordKind::kPlot, units_[column]);
      return Street() == uses_.size() || is_apart || (is_plot && MostHaveOtherNumber(column));
    }
    if (use == kPremise) {
      // Pupils belong to a "House" beside their "House name" and "House number".
      const bool is_team = std::ranges::count(uses_, kPremise) > 2 &&
                           kernel::EqualNoCase(names_.Cell(column), "House");
      if (is_team || fields_.HoldsKinds(column, Street())) return true;
    }
    const bool may_count =  // "Property" may count them
        use == kNumber || (use == kPremise && units_[column].empty() && !has_words);
    return may_count && (fields_.CountsRows(column, Street()) || MostHaveOtherNumber(column));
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
        if (has_address && !fields_.MostHold(column, kernel::HasDigit)) uses_[column] = kUnused;
      }
    }
    std::ranges::replace(uses_, kRecipient, kLine);
  }

  const ListRow& names_;
  const std::span<const ListRow> rows_;
  const ColumnFields fields_;
  const std::span<const std::string> owners_, units_;
  const CountryWords& words_;
  const std::vector<bool>& set_aside_;
  std::vector<ColumnUse>& uses_;
  std::vector<ColumnUse> hints_;  // what the names may say, by column
};

}  // namespace

void JudgeColumns(std::span<const ListRow> rows, std::span<const std::string> owners,
                  std::span<const std::string> units, const CountryWords& words,
                  const std::vector<bool>& set_aside, std::vector<ColumnUse>& uses) {
  ColumnJudge(rows, owners, units, words, set_aside, uses).Judge();
}

}  // namespace lldbuild
