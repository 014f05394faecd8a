// The names of towns, villages and streets that rows have misspelt or shortened, where other rows
// have them as they are.
#pragma once

#include <span>
#include <string_view>

#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/row_comparison.h"

namespace lldbuild {

// Whether two towns of one postcode are the same: "Kendle" and "Kendal"
bool IsLikeTown(std::string_view typed, std::string_view meant);
void MendNames(std::span<AddressRow> rows, const CountryWords& words);

}  // namespace lldbuild
