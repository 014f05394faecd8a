// The options of a layout: what is abbreviated, capitalised and left out, and the characters that
// pad lines, end them and stand between elements.
#pragma once

#include "apps/zelmigrate/conversion/layout.h"

namespace migration {

// After the lines, whose names and organisations have a say in them.
void MIGConvertOptions(Layout& layout);

}  // namespace migration
