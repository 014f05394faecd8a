#include "tools/lldbuild/list/list_columns.h"

#include <algorithm>
#include <functional>
#include <map>
#include <set>
#include <utility>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/input/input_file.h"
#include "tools/lldbuild/list/field_reader.h"
#include "tools/lldbuild/list/notes.h"
#include "tools/lldbuild/list/spellings.h"

namespace lldbuild {

namespace {

using enum ColumnUse;

// "Street,City,Postcode,Street,City,Postcode" has nobody's address, and then the next one.
void NameNextAddress(const std::vector<ColumnUse>& uses, std::vector<std::string>& owners) {
  std::vector<size_t> nobodys;
  std::map<ColumnUse, int> counts;  // of these
  for (size_t column = 0; column < uses.size(); ++column) {
    if (!owners[column].empty() || uses[column] == kUnused || uses[column] == kNameless) continue;
    nobodys.push_back(column);
    ++counts[uses[column]];
  }
  if (counts[kCode] < 2) return;

  std::set<ColumnUse> known;
  bool is_next = false;
  for (const size_t column : nobodys) {
    is_next |= known.contains(uses[column]) && known.contains(kCode);
    known.insert(uses[column]);
    if (is_next) owners[column] = "next";
  }
}

// The columns of each address that a row may have: "Company,Home street,Home city,Work street,Work
// city" has two, to which the other columns belong as well.
class AddressesOfRow {
 public:
  AddressesOfRow(const std::vector<ColumnUse>& uses, std::vector<std::string> owners)
      : uses_(uses), owners_(std::move(owners)) {
    NameNextAddress(uses, owners_);
    for (size_t column = 0; column < uses.size(); ++column) {
      if (HoldsStreet(uses[column])) with_street_.insert(owners_[column]);
      if (HoldsPlace(uses[column])) with_place_.insert(owners_[column]);
    }
    for (size_t column = 0; column < uses.size(); ++column) {
      const std::string& owner = owners_[column];
      const bool is_new = HoldsStreet(uses[column]) && std::ranges::count(whole_, owner) == 0;
      if (is_new && HasPlace(owner)) whole_.push_back(owner);
    }
    is_torn_apart_ = whole_.empty() && !with_street_.empty() && !with_place_.empty();
    if (whole_.empty()) whole_.emplace_back();
  }

  // Whether each street has an owner without a town, as in "Venue street,Event city". An address
  // such as "Hauptstraße 5,Neustadt" looks so too if "Haupt" and "Neu" may be owners.
  bool IsTornApart() const { return is_torn_apart_; }

  std::vector<std::vector<ColumnUse>> All() const {
    std::vector<std::vector<ColumnUse>> all;
    for (const std::string& owner : whole_) all.push_back(ColumnsOf(owner));
    return all;
  }

 private:
  bool HasPlace(const std::string& owner) const {
    const bool is_place_shared = with_place_.contains("") && !with_street_.contains("");
    return with_place_.contains(owner) || is_place_shared;
  }

  std::vector<ColumnUse> ColumnsOf(const std::string& owner) const {
    std::vector<ColumnUse> own = uses_;
    std::map<ColumnUse, std::string> whose;
    // Who works for a firm does not live there.
    if (owner != whole_[0]) whose[kFirm] = owner;
    for (size_t column = 0; column < own.size(); ++column) {
      if (owners_[column] == owner && !HoldsStreet(own[column])) whose[own[column]] = owner;
    }
    for (size_t column = 0; column < own.size(); ++column) {
      const std::string& other = owners_[column];
      if (own[column] == kNameless) continue;
      if (other != owner && std::ranges::count(whole_, other) > 0) {
        own[column] = kUnused;
        continue;
      }
      // "Billing address" may go on in "Address 2".
      const bool goes_on = other.empty() && HoldsStreet(own[column]);
      const bool is_known = whose.try_emplace(own[column], other).first->second != other;
      if (other != owner && is_known && !goes_on) own[column] = kUnused;
    }
    return own;
  }

  const std::vector<ColumnUse>& uses_;
  std::vector<std::string> owners_;  // by column
  std::set<std::string> with_street_, with_place_;
  std::vector<std::string> whole_;  // who has an address, in the order of the streets
  bool is_torn_apart_ = false;
};

// Whether most of the filled fields of a column hold something.
bool MostHold(std::span<const ListRow> rows, size_t column,
              const std::function<bool(std::string_view)>& holds) {
  const auto is_filled = [&](const ListRow& row) { return !row.Cell(column).empty(); };
  const auto holds_it = [&](const ListRow& row) { return holds(row.Cell(column)); };
  return 2 * std::ranges::count_if(rows, holds_it) > std::ranges::count_if(rows, is_filled);
}

// Few houses lie in villages, but all have a town.
bool IsMostlyFilled(const std::vector<ColumnUse>& uses, ColumnUse use,
                    std::span<const ListRow> rows) {
  const auto column = static_cast<size_t>(std::ranges::find(uses, use) - uses.begin());
  const auto is_filled = [&](const ListRow& row) { return !row.Cell(column).empty(); };
  return 2 * std::ranges::count_if(rows, is_filled) > std::ssize(rows);
}

// Whether rows without a town have its village in a column "Area", which may hold regions, too.
bool FillsGaps(const std::vector<ColumnUse>& uses, std::span<const ListRow> rows) {
  const auto town = static_cast<size_t>(std::ranges::find(uses, kTown) - uses.begin());
  const auto area = static_cast<size_t>(std::ranges::find(uses, kArea) - uses.begin());
  return std::ranges::any_of(
      rows, [&](const ListRow& row) { return row.Cell(town).empty() && !row.Cell(area).empty(); });
}

// Whether a field begins with a number, as addresses do and names of columns do not.
bool HasNumber(const ListRow& row) {
  return std::ranges::any_of(
      row.cells, [](const std::string& cell) { return kernel::IsDigit(kernel::CharAt(cell, 0)); });
}

// Whether a text is a house and its street: "14 High Street"
bool IsHouse(std::string_view text, const CountryWords& words) {
  const size_t digit = kernel::SkipWhile(text, 0, [](char c) { return !kernel::IsDigit(c); });
  if (digit == text.size()) return false;
  if (words.Country().number_follows_street) {
    return words.Streets().HasType(kernel::Trim(text.substr(0, digit)));
  }
  kernel::TakeWord(text);
  return digit == 0 && words.Streets().HasType(text.substr(0, words.Streets().EndWithin(text)));
}

// "14 High Street, Newtown", and also "Ann Lee, 14 High Street"
bool HoldsHouse(std::string_view text, const CountryWords& words) {
  return std::ranges::any_of(kernel::Split(text, ','), [&](std::string_view part) {
    return IsHouse(kernel::Trim(part.substr(0, part.find('\n'))), words);
  });
}

// Beside columns with known names, the fields of the others show who has the street and the
// postcode: "Lives at" and "Code". "A2" and "A3" go on with "A1", and a "Box" may be large.
void KnowByFields(std::vector<ColumnUse>& uses, std::span<const ListRow> rows,
                  const CountryWords& words) {
  const ListRow& names = rows.front();
  rows = rows.subspan(1);
  const auto is_unknown = [](ColumnUse use) { return use == kUnused || use == kNameless; };
  if (std::ranges::all_of(uses, is_unknown) || HasNumber(names)) return;
  const auto is_code = [&](std::string_view text) {
    return words.Country().HasLetters() && !words.Country().PostcodeOf(text).empty();
  };
  const auto is_house = [&](std::string_view text) { return HoldsHouse(text, words); };
  const bool has_code = std::ranges::count(uses, kCode) > 0;
  bool has_street = std::ranges::any_of(uses, HoldsStreet), is_series = false;
  for (size_t column = 0; column < uses.size(); ++column) {
    if (uses[column] == kBox && !MostHold(rows, column, kernel::HasDigit)) uses[column] = kUnused;
    if (!is_unknown(uses[column]) && uses[column] != kTown) continue;  // "Where" may be any
    const bool has_digit = kernel::HasDigit(names.cells[column]);
    if (!has_code && MostHold(rows, column, is_code)) {
      uses[column] = kCode;
    } else if (is_series ? has_digit : !has_street && MostHold(rows, column, is_house)) {
      uses[column] = kLine;
      has_street = true;
      is_series = has_digit;
    }
  }
  // "P.O." between the street and the province has the town.
  const bool has_place = std::ranges::any_of(
      uses, [](ColumnUse use) { return use == kVillage || use == kArea || use == kTown; });
  const auto may_be_place = [](std::string_view text) {
    return !kernel::HasDigit(text) && HasOwnCapitals(text);
  };
  for (size_t column = 1; column + 1 < uses.size() && !has_place; ++column) {
    const ColumnUse next = uses[column + 1];
    const bool is_between =
        HoldsStreet(uses[column - 1]) && (next == kCode || next == kCounty || next == kRegion);
    if (is_between && is_unknown(uses[column]) && MostHold(rows, column, may_be_place)) {
      uses[column] = kTown;
    }
  }
}

// Where no other column may have the street, "House" holds "14 High Street", and so does "Where"
// beside "Town".
void FindStreets(std::vector<ColumnUse>& uses, std::span<const ListRow> rows) {
  if (std::ranges::any_of(uses, HoldsStreet)) return;
  if (std::ranges::count(uses, kTown) > 1) *std::ranges::find(uses, kTown) = kLine;
  const auto house = std::ranges::find(uses, kPremise);
  if (house == uses.end()) return;
  const auto column = static_cast<size_t>(house - uses.begin());
  if (MostHold(rows, column, kernel::HasLetter)) *house = kLine;
}

// What some columns hold shows in the others of the same owner.
void DecideByOwner(std::vector<ColumnUse>& uses, const std::vector<std::string>& owners,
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
                    const std::vector<std::string>& units, size_t column,
                    const CountryWords& words) {
  const StreetNames& streets = words.Streets();
  for (size_t other = 0; other < uses.size(); ++other) {
    const bool may_have_one = HoldsStreet(uses[other]) ||
                              (uses[other] == kPremise && units[other].empty()) ||
                              (uses[other] == kNumber && other > column);
    if (!may_have_one) continue;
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

// A column "No." counts the rows of the list if most of them have the number of a house elsewhere.
void DecideNumbers(std::vector<ColumnUse>& uses, const std::vector<std::string>& units,
                   std::span<const ListRow> rows, const CountryWords& words) {
  for (size_t column = 0; column < uses.size(); ++column) {
    if (uses[column] != kNumber) continue;
    int numbered = 0, have_other = 0;
    for (const ListRow& row : rows) {
      if (row.Cell(column).empty()) continue;
      ++numbered;
      have_other += HasOtherNumber(row, uses, units, column, words) ? 1 : 0;
    }
    uses[column] = 2 * have_other > numbered ? kUnused : kPremise;
  }
}

// Whether a word for a flat is English or of the country's language: a British "Stock" is no floor.
bool IsUnitHere(std::string_view unit, const CountryWords& words) {
  constexpr settings::WordKind kKinds[] = {settings::WordKind::kUnit, settings::WordKind::kFloor,
                                           settings::WordKind::kPlot};
  const settings::Vocabulary& english = settings::HabitsOf("GBR").words;
  return unit.empty() || std::ranges::any_of(kKinds, [&](settings::WordKind kind) {
           return words.Has(kind, unit) || english.Has(kind, unit);
         });
}

// "Members 2024", alone in a row above the names of the columns
bool IsTitle(const ListRow& row) {
  const auto has_text = [](const std::string& cell) { return !cell.empty(); };
  return row.cells.size() > 1 && std::ranges::count_if(row.cells, has_text) == 1 &&
         MeaningOfColumn(*std::ranges::find_if(row.cells, has_text)).use == kUnused;
}

}  // namespace

ListColumns::ListColumns(std::span<const ListRow> rows, const CountryWords& words)
    : country_(words.Country()), words_(words) {
  while (first_row_ + 1 < rows.size() && IsTitle(rows[first_row_])) ++first_row_;
  if (ReadNames(rows.subspan(first_row_), false)) {
    ++first_row_;
    return;
  }
  if (TakeForAddress(rows[first_row_])) return;

  // Programs write what they like above the names, or call an address by a word that nobody knows.
  constexpr size_t kMostRowsAbove = 10;
  const size_t rows_above = std::min(rows.size(), kMostRowsAbove);
  for (const bool may_have_any_owner : {false, true}) {
    size_t names = 0;
    while (names < rows_above && !ReadNames(rows.subspan(names), may_have_any_owner)) ++names;
    if (names == rows_above) continue;
    if (HasNumber(rows[names])) break;  // "14 High Street,Newtown" is an address
    first_row_ = names + 1;
    return;
  }
  throw InputError("expected the names of the columns, such as Number,Street,Town,Postcode");
}

bool ListColumns::ReadNames(std::span<const ListRow> rows, bool may_have_any_owner) {
  const ListRow& names = rows.front();
  std::vector<ColumnUse> uses;
  std::vector<std::string> owners;
  units_.clear();
  for (const std::string& name : names.cells) {
    ColumnMeaning meaning =
        name.empty() ? ColumnMeaning() : MeaningOfColumn(name, may_have_any_owner);
    if (meaning.use == kFlat && !IsUnitHere(meaning.unit, words_)) meaning.use = kUnused;
    uses.push_back(meaning.use);
    owners.push_back(std::move(meaning.owner));
    units_.push_back(std::move(meaning.unit));
  }
  KnowByFields(uses, rows, words_);
  FindStreets(uses, rows.subspan(1));
  DecideNumbers(uses, units_, rows.subspan(1), words_);
  DecideByOwner(uses, owners, rows.subspan(1));
  // British addresses do without their county, but people may write a country there.
  if (country_.provinces.empty()) std::ranges::replace(uses, kCounty, kRegion);
  const AddressesOfRow addresses(uses, std::move(owners));
  const bool has_digit = std::ranges::any_of(names.cells, kernel::HasDigit);
  if (may_have_any_owner && has_digit && addresses.IsTornApart()) return false;
  for (std::vector<ColumnUse>& own : addresses.All()) {
    const auto has = [&](ColumnUse use) { return std::ranges::count(own, use) > 0; };
    if (!country_.provinces.empty()) {
      std::ranges::replace(own, kRegion, has(kCounty) ? kUnused : kCounty);
    }
    const bool has_place = has(kVillage) || (has(kTown) && !FillsGaps(own, rows.subspan(1)));
    std::ranges::replace(own, kArea, has_place ? kUnused : kVillage);
    // An Australian suburb is what others call a town, and some shops call all towns so.
    const bool has_town = has(kTown) || (has(kLine) && !country_.village.empty() &&
                                         !IsMostlyFilled(own, kVillage, rows.subspan(1)));
    if (!has_town) std::ranges::replace(own, kVillage, kTown);
    if (!has(kLine) && !(has(kRoad) && has(kTown))) continue;
    const auto line = std::ranges::find_if(own, HoldsStreet) - own.begin();
    addresses_.push_back({std::move(own), static_cast<size_t>(line)});
  }
  if (addresses_.empty()) return false;
  for (size_t column = 0; column < uses.size(); ++column) {
    if (addresses_[0].uses[column] == kUnused) unused_.push_back(names.cells[column]);
  }
  return true;
}

bool ListColumns::TakeForAddress(const ListRow& row) {
  const auto code = std::ranges::find_if(
      row.cells, [&](const std::string& cell) { return !country_.PostcodeOf(cell).empty(); });
  const auto place = static_cast<size_t>(code - row.cells.begin());
  if (code == row.cells.end() || place < 2) return false;
  std::vector<ColumnUse> uses(place + 1, kLine);
  uses[place - 1] = kTown;
  uses[place] = kCode;
  addresses_.push_back({std::move(uses), 0});
  return true;
}

const ListColumns::AddressColumns& ListColumns::FilledIn(const ListRow& row) const {
  const auto is_filled = [&](const AddressColumns& address) {
    for (size_t column = 0; column < address.uses.size(); ++column) {
      const ColumnUse use = address.uses[column];
      const bool is_of_house = HoldsStreet(use) || use == kPremise || use == kBox;
      if (is_of_house && !SaysNothing(row.Cell(column), words_)) return true;
    }
    return false;
  };
  const auto found = std::ranges::find_if(addresses_, is_filled);
  return found != addresses_.end() ? *found : addresses_[0];
}

size_t ListColumns::CountAdded(const ListRow& row, const std::vector<ColumnUse>& uses) const {
  const auto code = static_cast<size_t>(std::ranges::find(uses, kCode) - uses.begin());
  if (row.cells.size() <= uses.size() || code == uses.size()) return 0;
  const size_t added = row.cells.size() - uses.size();
  const bool has_moved = country_.PostcodeOf(row.cells[code]).empty() &&
                         !country_.PostcodeOf(row.cells[code + added]).empty();
  return has_moved ? added : 0;
}

void ListColumns::Read(const ListRow& row, const ListNames& names, ListedAddress& address) const {
  const AddressColumns& columns = FilledIn(row);
  const auto& [uses, first_line] = columns;
  if (&columns != &addresses_[0]) {
    address.guesses.push_back("no first address to the next one");
  }
  const size_t added = CountAdded(row, uses);
  if (added > 0) {
    address.guesses.push_back(row.cells[first_line] + "," + row.cells[first_line + 1] +
                              " to one field");
  }
  ReadFields(row, {uses, units_, first_line, added}, words_, names, address);
}

}  // namespace lldbuild
