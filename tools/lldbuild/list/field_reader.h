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

// Into an address that holds nothing yet. By column, the units say what a mere number in it counts:
// "flat".
void ReadFields(const ListRow& row, const std::vector<ColumnUse>& uses,
                const std::vector<std::string>& units, const CountryWords& words,
                const ListNames& names, ListedAddress& address);

}  // namespace lldbuild
