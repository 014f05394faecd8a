// Which column of a list holds what, by their names, their fields and their places together.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "tools/lldbuild/list/column_names.h"
#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/list_rows.h"

namespace lldbuild {

// Corrects what the names said. The first row has them, each with its owner and unit. What has been
// set aside is none of the address, whatever it holds.
void JudgeColumns(std::span<const ListRow> rows, std::span<const std::string> owners,
                  std::span<const std::string> units, const CountryWords& words,
                  const std::vector<bool>& set_aside, std::vector<ColumnUse>& uses);

}  // namespace lldbuild
