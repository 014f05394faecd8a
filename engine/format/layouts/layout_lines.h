// The texts AddressLine1 and so on of a layout, wherever they stand.
//
// The layouts that a data set brings along name a BaseLayout: a section with the lines for the base
// data alone. Additional data sets can have sections of their own with more lines, for the names of
// persons and the like. The section with the most lines serves, and where several additional sets
// have as many, the first line joins what theirs hold.
#pragma once

#include <string>
#include <vector>

#include "engine/format/formatter.h"
#include "engine/format/layouts/layout_keys.h"

namespace format {

// 0 when there is no layout.
int32_t LayoutLineCount(LayoutKeys& keys, const HKDataMap_t& map, bool prefixed);

std::vector<std::string> LayoutLineTexts(LayoutKeys& keys, const HKDataMap_t& map,
                                         FMTPurpose purpose, uint16_t count);

}  // namespace format
