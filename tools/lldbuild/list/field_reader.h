// The address that the fields of a row make, by what their columns hold.
#pragma once

#include <string>
#include <vector>

#include "tools/lldbuild/list/column_names.h"
#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/list_rows.h"
#include "tools/lldbuild/list/listed_address.h"

namespace lldbuild {

class ListNames;

struct RowColumns {
  const std::vector<ColumnUse>& uses;     // by column
  const std::vector<std::string>& units;  // by column, what a mere number in it counts: "flat"
  size_t first_line;                      // the first column for a line or street
  size_t added;                           // fields that commas without quotes have made of that one
};

// Into an address that holds nothing yet.
void ReadFields(const ListRow& row, const RowColumns& columns, const CountryWords& words,
                const ListNames& names, ListedAddress& address);

}  // namespace lldbuild
