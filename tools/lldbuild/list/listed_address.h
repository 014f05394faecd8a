// What a row of a list says. Its columns are known by their names; the fields are read by
// building_reader.h and place_reader.h.
#pragma once

#include <algorithm>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/text/text.h"
#include "tools/lldbuild/list/column_names.h"
#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/list_country.h"
#include "tools/lldbuild/list/list_rows.h"

namespace lldbuild {

// An element with several texts has commas between them.
struct ListedAddress {
  std::string firm;
  std::string unit_type, unit;  // "Flat" and "2"
  std::string part;             // of a house, by name: "Garden Flat"
  std::string house, number;    // "Rose House" and "14"
  std::string plot;             // of a house that has no number yet: "Plot 7"
  std::string box_element, box;
  std::string round, street, locality, town, county, postcode;
  std::string country;           // where it lies, if the list's data have no place for it
  std::string behind_street;     // names that are villages if the list knows them
  std::string before_town;       // such names that have the town behind them
  bool is_town_on_line = false;  // behind the street, not in a column
  bool is_before_town = false;   // whether what is read stands apart between the two
  bool has_note = false, has_note_before_town = false;
  std::vector<std::string> losses;   // what is not kept: "key under the mat to nothing, as ..."
  std::vector<std::string> guesses;  // what may mean something else: "12/14 to houses 12-14"

  void Lose(std::string_view text, std::string_view reason) {
    losses.push_back(std::string(text).append(" to nothing, as ").append(reason));
  }
  void LoseNote(std::string_view text) {
    has_note = true;
    has_note_before_town |= is_before_town;
    Lose(text, "it is a note");
  }
};

// Unless the text has that part already.
inline void AppendPart(std::string& text, std::string_view added) {
  if (added.empty()) return;
  const bool is_known = std::ranges::any_of(kernel::Split(text, ','), [&](std::string_view part) {
    return kernel::EqualNoCase(kernel::Trim(part), added);
  });
  if (is_known) return;
  if (!text.empty()) text += ", ";
  text += added;
}

class ListNames;

class ListColumns {
 public:
  // From the names above the addresses. Without names the first row must be an address itself, its
  // last fields the town and the postcode. Throws InputError when it is neither.
  ListColumns(std::span<const ListRow> rows, const ListCountry& country, const CountryWords& words);

  // That has an address.
  size_t FirstRow() const { return first_row_; }
  const std::vector<std::string>& Unused() const { return unused_; }
  // Into an address that holds nothing yet.
  void Read(const ListRow& row, const ListNames& names, ListedAddress& address) const;

 private:
  // From the row at the beginning.
  bool ReadNames(std::span<const ListRow> rows, bool may_have_any_owner);
  bool TakeForAddress(const ListRow& row);

  // Of several addresses in a row.
  struct AddressColumns {
    std::vector<ColumnUse> uses;  // by column
    size_t first_line;            // the first column for a line or street
  };

  // The first address that the row has.
  const AddressColumns& FilledIn(const ListRow& row) const;
  // How many fields a row has too many, as a comma in the address has no quotes around it.
  size_t CountAdded(const ListRow& row, const std::vector<ColumnUse>& uses) const;

  const ListCountry& country_;
  const CountryWords& words_;
  std::vector<AddressColumns> addresses_;  // at least one
  std::vector<std::string> units_;         // by column, what a mere number in it counts: "flat"
  std::vector<std::string> unused_;        // names of the columns that the first one does not use
  size_t first_row_ = 0;
};

}  // namespace lldbuild
