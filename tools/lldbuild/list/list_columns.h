// Which columns of a list hold an address, known by the names above them.
#pragma once

#include <algorithm>
#include <span>
#include <string>
#include <vector>

#include "tools/lldbuild/list/column_names.h"
#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/list_rows.h"

namespace lldbuild {

struct ListedAddress;
class ListNames;

class ListColumns {
 public:
  // From the names above the addresses. Without names the first row must be an address itself, its
  // last fields the town and the postcode. Throws InputError when it is neither.
  ListColumns(std::span<const ListRow> rows, const CountryWords& words);

  // That has an address.
  size_t FirstRow() const { return first_row_; }
  const std::vector<std::string>& Unused() const { return unused_; }
  // Of rows that have slipped, or whose only field has been parted.
  void PutBackFields(std::span<ListRow> rows) const;
  // Into an address that holds nothing yet.
  void Read(const ListRow& row, const ListNames& names, ListedAddress& address) const;

 private:
  // From the row at the beginning.
  bool ReadNames(std::span<const ListRow> rows);
  // That the columns have by their names and fields, those apart that are set aside. Returns
  // whether they have a street.
  bool FindAddresses(std::span<const ListRow> rows, std::vector<ColumnUse> uses,
                     const std::vector<std::string>& owners, const std::vector<bool>& set_aside);
  bool TakeForAddress(const ListRow& row);

  // What the columns hold of the first address that the row has.
  const std::vector<ColumnUse>& FilledIn(const ListRow& row) const;

  const ListCountry& country_;
  const CountryWords& words_;
  std::vector<std::vector<ColumnUse>> addresses_;  // of a row, by column; at least one
  std::vector<std::string> units_;   // by column, what a mere number in it counts: "flat"
  std::vector<std::string> unused_;  // names of the columns that the first one does not use
  size_t first_row_ = 0;
};

}  // namespace lldbuild
