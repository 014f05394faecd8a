#include "tools/lldbuild/list/list_columns.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/input/input_file.h"
#include "tools/lldbuild/list/column_judge.h"
#include "tools/lldbuild/list/field_reader.h"
#include "tools/lldbuild/list/fields_of_columns.h"
#include "tools/lldbuild/list/notes.h"
#include "tools/lldbuild/list/slipped_rows.h"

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
    if (whole_.empty()) whole_.emplace_back();
  }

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
};

// Whether rows without a town have its village in a column "Area", which may hold regions, too.
bool FillsGaps(const std::vector<ColumnUse>& uses, std::span<const ListRow> rows) {
  const auto town = static_cast<size_t>(std::ranges::find(uses, kTown) - uses.begin());
  const auto area = static_cast<size_t>(std::ranges::find(uses, kArea) - uses.begin());
  return std::ranges::any_of(
      rows, [&](const ListRow& row) { return row.Cell(town).empty() && !row.Cell(area).empty(); });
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

// Whether the next row has a field of the first one as well, as no names do: "Hill Ltd,Newtown".
bool RecursBelow(std::span<const ListRow> rows) {
  for (size_t column = 0; rows.size() > 1 && column < rows[0].cells.size(); ++column) {
    const std::string& cell = rows[0].cells[column];
    if (!cell.empty() && cell == rows[1].Cell(column)) return true;
  }
  return false;
}

// Whether a row has one text alone above the names of several columns.
bool IsTitle(std::span<const ListRow> rows, const CountryWords& words) {
  const auto has_one = [](const ListRow& row) {
    return std::ranges::count(row.cells, "") + 1 >= std::ssize(row.cells);
  };
  return rows.size() > 1 && has_one(rows[0]) && !has_one(rows[1]) && !HasFields(rows[1], words);
}

}  // namespace

ListColumns::ListColumns(std::span<const ListRow> rows, const CountryWords& words)
    : country_(words.Country()), words_(words) {
  // Programs and people write what they like above the names: the row with most known ones has
  // them. Those of another table, below the addresses, are no better.
  constexpr size_t kMostRowsAbove = 10;
  constexpr std::ptrdiff_t kSurelyNames = 3;
  std::ptrdiff_t most = -1;
  for (size_t row = 0; row < std::min(rows.size(), kMostRowsAbove); ++row) {
    const auto known = std::ranges::count_if(rows[row].cells, [](const std::string& cell) {
      return !cell.empty() && MeaningOfColumn(cell).use > kUnused;
    });
    if (IsTitle(rows.subspan(row), words)) continue;
    if (most > 1 && known == 0) break;
    // "Name,Address,Town,Postcode,24?" tells who got a card that year.
    const bool is_address = (row > 0 || known == 0) && known < kSurelyNames &&
                            (HasFields(rows[row], words) || RecursBelow(rows.subspan(row)));
    if (is_address || known <= most) continue;
    most = known;
    first_row_ = row + 1;
  }
  if (most > 0 && ReadNames(rows.subspan(first_row_ - 1))) return;
  if (TakeForAddress(rows[0])) {
    first_row_ = 0;
    return;
  }
  if (most == 0 && ReadNames(rows.subspan(first_row_ - 1))) return;
  throw InputError("expected the names of the columns, such as Number,Street,Town,Postcode");
}

bool ListColumns::ReadNames(std::span<const ListRow> rows) {
  const ListRow& names = rows.front();
  std::vector<ColumnUse> uses;
  std::vector<std::string> owners;
  units_.clear();
  for (const std::string& name : names.cells) {
    ColumnMeaning meaning = name.empty() ? ColumnMeaning() : MeaningOfColumn(name);
    if (meaning.use == kFlat && !IsUnitHere(meaning.unit, words_)) meaning.use = kUnused;
    uses.push_back(meaning.use);
    owners.push_back(std::move(meaning.owner));
    units_.push_back(std::move(meaning.unit));
  }
  std::vector<bool> is_former, comes_second;
  for (const std::string& name : names.cells) {
    std::string_view text = name;
    is_former.push_back(words_.Has(settings::WordKind::kFormer, kernel::TakeWord(text)));
    comes_second.push_back(is_former.back() || ComesSecond(name));
  }
  const bool has_street = FindAddresses(rows, uses, owners, comes_second);
  // A row may have only a "Billing street", but nobody lives with the next of kin.
  bool has_billing = false;
  for (size_t column = 0; column < uses.size(); ++column) {
    has_billing |= comes_second[column] && HoldsStreet(uses[column]) && !owners[column].empty();
  }
  if (!has_street || (has_billing && !addresses_.empty())) {
    FindAddresses(rows, uses, owners, is_former);
  }
  if (addresses_.empty()) return false;
  for (size_t column = 0; column < uses.size(); ++column) {
    if (addresses_[0][column] == kUnused) unused_.push_back(names.cells[column]);
  }
  return true;
}

bool ListColumns::FindAddresses(std::span<const ListRow> rows, std::vector<ColumnUse> uses,
                                const std::vector<std::string>& owners,
                                const std::vector<bool>& set_aside) {
  JudgeColumns(rows, owners, units_, words_, set_aside, uses);
  // British addresses do without their county, but people may write a country there.
  if (country_.provinces.empty()) std::ranges::replace(uses, kCounty, kRegion);
  const AddressesOfRow addresses(uses, owners);
  for (std::vector<ColumnUse>& own : addresses.All()) {
    const auto has = [&](ColumnUse use) { return std::ranges::count(own, use) > 0; };
    if (!country_.provinces.empty()) {
      std::ranges::replace(own, kRegion, has(kCounty) ? kUnused : kCounty);
    }
    const bool has_place = has(kVillage) || (has(kTown) && !FillsGaps(own, rows.subspan(1)));
    std::ranges::replace(own, kArea, has_place ? kUnused : kVillage);
    // An Australian suburb is what others call a town, and some shops call all towns so. Few houses
    // lie in villages, but all have a town.
    const auto village = static_cast<size_t>(std::ranges::find(own, kVillage) - own.begin());
    const bool has_town = has(kTown) || (has(kLine) && !country_.village.empty() &&
                                         !IsMostlyFilled(rows.subspan(1), village));
    if (!has_town) std::ranges::replace(own, kVillage, kTown);
    if (!has(kLine) && !((has(kRoad) || has(kBox)) && has(kTown))) continue;
    addresses_.push_back(std::move(own));
  }
  return std::ranges::any_of(uses, HoldsStreet);
}

bool ListColumns::TakeForAddress(const ListRow& row) {
  const auto code = std::ranges::find_if(row.cells, [&](const std::string& cell) {
    return !country_.PostcodeOf(cell).empty() &&
           MeaningOfColumn(kernel::LastWord(cell)).use <= kUnused;  // unlike "P1 Road"
  });
  const auto place = static_cast<size_t>(code - row.cells.begin());
  if (code == row.cells.end() || place < 2 || !kernel::HasLetter(row.cells[place - 1]))
    return false;
  std::vector<ColumnUse> uses(place + 1, kLine);
  uses[place - 1] = kTown;
  uses[place] = kCode;
  addresses_.push_back(std::move(uses));
  return true;
}

void ListColumns::PutBackFields(std::span<ListRow> rows) const {
  const std::vector<ColumnUse>& uses = addresses_[0];
  // Below one name alone, the commas of "5 High St, Wexcombe" part no columns.
  for (ListRow& row : rows.subspan(uses.size() == 1 ? first_row_ : rows.size())) {
    std::erase(row.cells, "");
    row.cells = {kernel::Join(row.cells, ", ")};
  }
  const auto code = static_cast<size_t>(std::ranges::find(uses, kCode) - uses.begin());
  if (code < uses.size()) lldbuild::PutBackFields(rows.subspan(first_row_), code, words_);
}

const std::vector<ColumnUse>& ListColumns::FilledIn(const ListRow& row) const {
  const auto is_filled = [&](const std::vector<ColumnUse>& uses) {
    for (size_t column = 0; column < uses.size(); ++column) {
      const ColumnUse use = uses[column];
      const bool is_of_house = HoldsStreet(use) || use == kPremise || use == kBox;
      if (is_of_house && !SaysNothing(row.Cell(column), words_)) return true;
    }
    return false;
  };
  const auto found = std::ranges::find_if(addresses_, is_filled);
  return found != addresses_.end() ? *found : addresses_[0];
}

void ListColumns::Read(const ListRow& row, const ListNames& names, ListedAddress& address) const {
  const std::vector<ColumnUse>& columns = FilledIn(row);
  if (&columns != &addresses_[0]) {
    address.guesses.push_back("no first address to the next one");
  }
  ReadFields(row, columns, units_, words_, names, address);
  // "ASHBY & HOPTON" above the rows of a round
  constexpr std::ptrdiff_t kFewest = 3;
  const auto is_filled = [](const std::string& cell) { return !cell.empty(); };
  const auto cell = std::ranges::find_if(row.cells, is_filled);
  const bool is_heading =
      std::ranges::count_if(row.cells, is_filled) == 1 &&
      cell->find_first_of("0123456789,\n") == cell->npos &&
      std::ranges::count(columns, ColumnUse::kUnused) + kFewest <= std::ssize(columns);
  if (is_heading) address.doubt = *cell + " stands alone in its row";
}

}  // namespace lldbuild
