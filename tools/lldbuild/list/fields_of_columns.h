// What the columns of a list hold, as their fields tell where the names do not.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "tools/lldbuild/list/column_names.h"
#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/list_rows.h"

namespace lldbuild {

// Whether a row has a number or a postcode, as addresses do and few names of columns: "911 #".
bool HasFields(const ListRow& row, const CountryWords& words);

// Corrects what the names said. The first row has them, each with its owner and unit. What has been
// set aside is none of the address, whatever it holds.
void DecideByFields(std::span<const ListRow> rows, std::span<const std::string> owners,
                    std::span<const std::string> units, const CountryWords& words,
                    const std::vector<bool>& set_aside, std::vector<ColumnUse>& uses);

// Whether most rows have something there.
bool IsMostlyFilled(std::span<const ListRow> rows, size_t column);

}  // namespace lldbuild
