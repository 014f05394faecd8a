// Shortens a line that is longer than its width, word by word, by rules of the data set that hold
// for what the layout has on that line.
#pragma once

#include "engine/format/formatted_address.h"
#include "engine/format/layouts/layout.h"

struct FMTInstance;

namespace format {

// Leaves the line at its width. False when that meant to cut it.
bool ApplySpecialAbbreviations(const FMTInstance& instance, const FMTLayoutSpec& layout,
                               size_t line_index, KXFAddr::Line& line);

}  // namespace format
