// The extra data sets that a layout uses, and their opening. A layout has sets of its own, because
// what is open decides what a lookup answers.
#pragma once

#include <string>
#include <string_view>

#include "engine/format/formatter.h"
#include "engine/format/layouts/layout.h"

namespace format {

// Adds a set that the layout does not use yet.
void AddSet(FMTLayoutSpec& layout, std::string_view code);

// Makes layout.addenza when it is not there yet. In an instance without extra data it stays null.
[[nodiscard]] KXStatus PrepareSets(const FMTInstance& instance, FMTLayoutSpec& layout);

// Opens one of the prepared sets, unless it is open. Errors are reported.
[[nodiscard]] KXStatus OpenSet(FMTLayoutSpec& layout, const std::string& code);

}  // namespace format
