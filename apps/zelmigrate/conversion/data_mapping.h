// An old layout does not say which data it is for; a new one belongs to a data mapping. This finds
// out what the layout needs and gives it a mapping of exactly those sets.
#pragma once

#include "apps/zelmigrate/conversion/layout.h"

namespace migration {

// What all layouts of an old file are for, as DataSet bits.
uint16_t DetectInputType(KXIni& input, Log& log);

// Sets the layout's data sets and prefix. Where the output has no such mapping, a new one with the
// id GB0 to GB9 becomes its first.
[[nodiscard]] KXStatus MIGChooseDataMapping(Layout& layout, uint16_t input_type);

}  // namespace migration
