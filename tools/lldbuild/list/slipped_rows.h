// Rows whose fields stand beside their columns, as somebody typed one too many or too few before
// them.
#pragma once

#include <span>

#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/list_rows.h"

namespace lldbuild {

// Puts the fields back where they fit best, if the postcode stands beside its column `code`.
void PutBackFields(std::span<ListRow> rows, size_t code, const CountryWords& words);

}  // namespace lldbuild
