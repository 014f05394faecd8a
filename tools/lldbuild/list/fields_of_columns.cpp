#include "tools/lldbuild/list/fields_of_columns.h"

#include <algorithm>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <utility>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/place_field.h"

namespace lldbuild {

namespace {

using enum ColumnUse;

// Whether most of the filled fields of a column hold something.
bool MostHold(std::span<const ListRow> rows, size_t column,
              const std::function<bool(std::string_view)>& holds) {
  const auto is_filled = [&](const ListRow& row) { return !row.Cell(column).empty(); };
  const auto holds_it = [&](const ListRow& row) {
    return is_filled(row) && holds(row.Cell(column));
  };
  return 2 * std::ranges::count_if(rows, holds_it) > std::ranges::count_if(rows, is_filled);
}

// "14 High Street, Newtown", "Rose Cottage, Newtown" and also "Ann Lee, 14 High Street"
bool HoldsHouse(std::string_view text, const CountryWords& words) {
  const std::vector<std::string_view> parts = kernel::Split(text, ',');
  return std::ranges::any_of(parts, [&](std::string_view part) {
    part = kernel::Trim(part.substr(0, part.find('\n')));
    return words.IsHouseInStreet(part) ||
           (parts.size() > 1 && (words.Streets().IsRoad(part) || words.NamesHouse(part)));
  });
}

// "Where" of "Where 2"
std::string WithoutNumber(std::string_view name) {
  std::string letters(name);
  std::erase_if(letters, [](char c) { return !kernel::IsAnyLetter(c); });
  return letters;
}

// "P/U No" beside "P/U Street" has its houses, but a "Ticket No" or "Age" may count anything.
void FindNumbers(std::vector<ColumnUse>& uses, const ListRow& names) {
  const auto street = std::ranges::find_if(uses, HoldsStreet);
  if (street == uses.end()) return;
  std::string_view of_street = names.Cell(static_cast<size_t>(street - uses.begin()));
  const std::string_view owner = kernel::TakeWord(of_street);
  for (size_t column = 0; column < uses.size(); ++column) {
    std::string_view rest = names.Cell(column);
    if (uses[column] != kUnused || kernel::TakeWord(rest) != owner) continue;
    const ColumnUse use = MeaningOfColumn(rest).use;
    if (use == kPremise || use == kNumber) uses[column] = kNumber;
  }
}

// Beside columns with known names, the fields of the others show who has the street and the
// postcode: "Lives at" and "Code". "A2" and "A3" go on with "A1", and a "Box" may be large.
void KnowByFields(std::vector<ColumnUse>& uses, std::span<const ListRow> rows,
                  const CountryWords& words) {
  const ListRow& names = rows.front();
  rows = rows.subspan(1);
  const auto is_unknown = [](ColumnUse use) { return use == kUnused || use == kNameless; };
  const auto is_code = [&](std::string_view text) { return words.Country().IsSurelyOwn(text); };
  if (std::ranges::any_of(names.cells, is_code) || HasNumber(names)) return;
  const auto is_house = [&](std::string_view text) { return HoldsHouse(text, words); };
  const auto is_street = [&](std::string_view text) { return words.Streets().IsRoad(text); };
  const auto is_town = [&](std::string_view text) {  // "Wexcombe AB1 2CD"
    const PlaceField place = ReadPlaceField(std::string(text), words);
    return is_code(place.postcode) && !place.town.empty() && !kernel::HasDigit(place.town);
  };
  const bool has_code = std::ranges::count(uses, kCode) > 0;
  const bool has_town = std::ranges::count(uses, kTown) > 0;
  bool has_street = std::ranges::any_of(uses, HoldsStreet);
  std::string series;  // of lines
  for (size_t column = 0; column < uses.size(); ++column) {
    if (uses[column] == kBox && !MostHold(rows, column, kernel::HasDigit)) uses[column] = kUnused;
    if (!is_unknown(uses[column]) && uses[column] != kTown) continue;  // "Where" may be any
    std::string_view name = names.Cell(column);
    if (words.Has(settings::WordKind::kFormer, kernel::TakeWord(name))) continue;  // "Old address"
    const std::string letters = WithoutNumber(names.cells[column]);
    if (!has_code && MostHold(rows, column, is_code)) {
      uses[column] = kCode;
    } else if (!has_town && MostHold(rows, column, is_town)) {
      uses[column] = kTown;
    } else if (!series.empty() ? letters == series
                               : !has_street && MostHold(rows, column, is_house)) {
      uses[column] = kLine;
      has_street = true;
      series = letters;
    } else if (!has_street && MostHold(rows, column, is_street)) {
      uses[column] = kRoad;
      has_street = true;
    }
  }
  // What stands behind the postcode is another address: "Let,Town,PC,Landlord's address".
  const auto street = std::ranges::find_if(uses, HoldsStreet),
             code = std::ranges::find(uses, kCode);
  for (auto use = uses.begin(); use < code && code < street && street < uses.end(); ++use) {
    if (!is_unknown(*use) || !MostHold(rows, static_cast<size_t>(use - uses.begin()), is_house))
      continue;
    *use = std::exchange(*street, kUnused);
    break;
  }
  FindNumbers(uses, names);
  // Between the street and the postcode a "Let town" has the town, but not any name.
  const auto is_place = [](ColumnUse use) {
    return use == kVillage || use == kArea || use == kTown;
  };
  const bool has_place = std::ranges::any_of(uses, is_place);
  for (size_t column = 1; column + 1 < uses.size() && !has_place; ++column) {
    const ColumnUse next = uses[column + 1];
    const bool is_between =
        HoldsStreet(uses[column - 1]) && (next == kCode || next == kCounty || next == kRegion);
    if (is_between && is_unknown(uses[column]) &&
        is_place(MeaningOfColumn(kernel::LastWord(names.Cell(column))).use)) {
      uses[column] = kTown;
    }
  }
}

// Where no other column may have the street, "House" holds "14 High Street", and so does "Where"
// beside "Town". In Ireland a townland may be all.
void FindStreets(std::vector<ColumnUse>& uses, std::span<const ListRow> rows) {
  if (std::ranges::any_of(uses, HoldsStreet)) return;
  if (std::ranges::count(uses, kTown) > 1) *std::ranges::find(uses, kTown) = kLine;
  const auto house = std::ranges::find(uses, kPremise), village = std::ranges::find(uses, kVillage);
  const bool has_town = std::ranges::count(uses, kTown) > 0;
  if (house == uses.end() && village != uses.end() && has_town) *village = kLine;
  if (house == uses.end()) return;
  const auto column = static_cast<size_t>(house - uses.begin());
  if (MostHold(rows, column, kernel::HasLetter)) *house = kLine;
}

// Whether most names in a column recur in several streets, as those of teams and of kinds of houses
// do: "Drake", "Bungalow". A street with two spellings may seem to be two.
bool HoldsKinds(std::span<const ListRow> rows, size_t column, size_t street) {
  constexpr size_t kFewestStreets = 3;
  std::map<std::string_view, std::set<std::string>> streets;  // by name
  for (const ListRow& row : rows) {
    std::string name(row.Cell(street));
    std::erase_if(name, [](char c) { return !kernel::IsLetter(c); });
    streets[row.Cell(column)].insert(std::move(name));
  }
  return MostHold(rows, column, [&](std::string_view text) {
    const auto found = streets.find(text);
    return !kernel::HasDigit(text) && found != streets.end() &&
           found->second.size() >= kFewestStreets;
  });
}

// Pupils belong to a "House" beside their "House name" and "House number", a "Velocity" is no city,
// a swimmer's "Lane" no street, and the "Post" of a secretary no postcode.
void LeaveOthers(std::vector<ColumnUse>& uses, std::span<const ListRow> rows,
                 const CountryWords& words) {
  const ListRow& names = rows.front();
  rows = rows.subspan(1);
  const auto is_amount = [](std::string_view text) {
    return kernel::HasDigit(text) && !kernel::HasLetter(text);
  };
  const bool has_houses = std::ranges::count(uses, kPremise) > 2;
  const auto is_code = [&](std::string_view text) {
    return !words.Country().PostcodeOf(text).empty();
  };
  const bool has_streets = std::ranges::count_if(uses, HoldsStreet) > 1;
  const bool has_codes = std::ranges::count(uses, kCode) > 1;
  const auto street = static_cast<size_t>(std::ranges::find_if(uses, HoldsStreet) - uses.begin());
  for (size_t column = 0; column < uses.size(); ++column) {
    const ColumnUse use = uses[column];
    const bool has_words = use == kTown || use == kVillage || (use == kRoad && has_streets);
    const bool is_team = (has_houses && kernel::EqualNoCase(names.cells[column], "House")) ||
                         (use == kPremise && HoldsKinds(rows, column, street));
    const bool is_post = use == kCode && has_codes && !MostHold(rows, column, is_code);
    if (is_team || is_post || (has_words && MostHold(rows, column, is_amount))) {
      uses[column] = kUnused;
    }
  }
}

// Beside a "Town" behind the street, a "Place" in front of it is where somebody sits or came in.
void LeaveFirstPlace(std::vector<ColumnUse>& uses, std::span<const std::string> owners) {
  const auto street = std::ranges::find_if(uses, HoldsStreet);
  const auto town = std::find(street, uses.end(), kTown);
  if (town == uses.end() || std::ranges::count(uses, kCode) > 1) return;
  for (auto use = uses.begin(); use < street; ++use) {
    const bool is_of_same = owners[static_cast<size_t>(use - uses.begin())] ==
                            owners[static_cast<size_t>(town - uses.begin())];
    if (*use == kTown && is_of_same) *use = kUnused;
  }
}

// What some columns hold shows in the others of the same owner.
void DecideByOwner(std::vector<ColumnUse>& uses, std::span<const std::string> owners,
                   std::span<const ListRow> rows) {
  bool has_nobodys_street = false;
  for (size_t column = 0; column < uses.size(); ++column) {
    has_nobodys_street |= HoldsStreet(uses[column]) && owners[column].empty();
  }
  for (size_t column = 0; column < uses.size(); ++column) {
    const auto has_own = [&](ColumnUse use) {
      for (size_t other = 0; other < uses.size(); ++other) {
        if (uses[other] == use && owners[other] == owners[column]) return true;
      }
      return false;
    };
    if (uses[column] == kHomeNumber) {
      // Beside "Home street" alone it is the house's.
      uses[column] = has_own(kRoad) && !has_own(kPremise) ? kPremise : kUnused;
    } else if (uses[column] == kRecipient) {
      const bool has_address = has_own(kRoad) || has_own(kLine) || has_nobodys_street;
      // "Deliver to" may hold who gets it.
      const bool has_numbers = MostHold(rows, column, kernel::HasDigit);
      if (has_address && !has_numbers) uses[column] = kUnused;
    }
  }
  std::ranges::replace(uses, kRecipient, kLine);
}

// Whether another field has the number of the house: "14 High Street", but neither "67 Avenue" nor
// "rue du 24 Juin".
bool HasOtherNumber(const ListRow& row, const std::vector<ColumnUse>& uses,
                    std::span<const std::string> units, size_t column, const CountryWords& words) {
  const StreetNames& streets = words.Streets();
  const bool has_next = std::ranges::count(uses, kCode) > 1;  // "No.,Street,PC,No.,Street,PC"
  for (size_t other = 0; other < uses.size(); ++other) {
    const auto [first, last] = std::minmax(column, other);
    const auto between = std::span(uses).subspan(first, last - first);
    if (has_next && std::ranges::count(between, kCode) > 0) continue;
    const bool may_have_one = HoldsStreet(uses[other]) ||
                              (uses[other] == kPremise && units[other].empty()) ||
                              (uses[other] == kNumber && other > column);
    if (!may_have_one || other == column) continue;
    const house_numbers::TypedNumbers numbers(words.Habits(), row.Cell(other));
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

// Whether the numbers of a column rise from row to row, as those of houses do only within a street.
bool CountsRows(std::span<const ListRow> rows, size_t column, size_t street) {
  constexpr int kFewest = 8, kFewestInARow = 2;  // "1", "2", "3"
  int pairs = 0, rises = 0, follow = 0;
  const ListRow* last = nullptr;
  long before = 0;
  for (const ListRow& row : rows) {
    const std::string_view cell = row.Cell(column);
    const size_t digit = cell.find_first_of("0123456789");
    if (digit == cell.npos) continue;
    const long number = kernel::ToLong(cell.substr(digit));
    if (last != nullptr && row.Cell(street) != last->Cell(street)) {
      ++pairs;
      rises += number > before ? 1 : 0;
      follow += number == before + 1 ? 1 : 0;
    }
    last = &row;
    before = number;
  }
  return (pairs >= kFewest && 4 * rises > 3 * pairs) || (pairs >= kFewestInARow && follow == pairs);
}

// A column "No." counts the rows of the list if its numbers do so, or if most of the houses have
// theirs elsewhere. So a column "Plot" may tell which garden somebody has.
void DecideNumbers(std::vector<ColumnUse>& uses, std::span<const std::string> units,
                   std::span<const ListRow> rows, const CountryWords& words) {
  const auto street = static_cast<size_t>(std::ranges::find_if(uses, HoldsStreet) - uses.begin());
  for (size_t column = 0; column < uses.size(); ++column) {
    const bool has_plots = uses[column] == kFlat &&
                           settings::IsKnownAnywhere(settings::WordKind::kPlot, units[column]);
    const bool has_numbers =  // "Property" may count them
        uses[column] == kPremise && units[column].empty() &&
        MostHold(rows, column, kernel::AreDigits);
    if (uses[column] != kNumber && !has_plots && !has_numbers) continue;
    int numbered = 0, have_other = 0;
    for (const ListRow& row : rows) {
      if (row.Cell(column).empty()) continue;
      ++numbered;
      have_other += HasOtherNumber(row, uses, units, column, words) ? 1 : 0;
    }
    if (2 * have_other > numbered || CountsRows(rows, column, street)) {
      uses[column] = kUnused;
    } else if (!has_plots) {
      uses[column] = kPremise;
    }
  }
}

// "Address,,,Postcode" has the name of the first line only.
void GoOnWithLines(std::vector<ColumnUse>& uses) {
  for (size_t column = 1; column < uses.size(); ++column) {
    const auto next = std::find_if(uses.begin() + static_cast<std::ptrdiff_t>(column), uses.end(),
                                   [](ColumnUse use) { return use != kNameless; });
    const bool goes_on = uses[column] == kNameless && uses[column - 1] == kLine &&
                         next != uses.end() && (HoldsPlace(*next) || *next == kRegion);
    if (goes_on) uses[column] = kLine;
  }
}

}  // namespace

bool HasNumber(const ListRow& row) {
  return std::ranges::any_of(row.cells, [](const std::string& cell) {
    return kernel::IsDigit(kernel::CharAt(cell, 0)) && MeaningOfColumn(cell).use <= kUnused;
  });
}

void DecideByFields(std::span<const ListRow> rows, std::span<const std::string> owners,
                    std::span<const std::string> units, const CountryWords& words,
                    std::vector<ColumnUse>& uses) {
  const std::span<const ListRow> below = rows.subspan(1);
  GoOnWithLines(uses);
  KnowByFields(uses, rows, words);
  LeaveOthers(uses, rows, words);
  FindStreets(uses, below);
  LeaveFirstPlace(uses, owners);
  DecideNumbers(uses, units, below, words);
  DecideByOwner(uses, owners, below);
}

}  // namespace lldbuild
