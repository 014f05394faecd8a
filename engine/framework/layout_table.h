// The layouts of a selected data map: the data set's own, and one for each section of the layout
// configuration that fits the map.
#pragma once

#include "engine/framework/instance.h"

namespace framework {

// The selection has its formatter. A section that does not load is passed over without a report.
[[nodiscard]] KXStatus LoadLayouts(const UFInstance& instance, Selection& data);

// Loads the data set's own layout for a purpose, unless the selection has it already.
[[nodiscard]] KXStatus LoadOwnLayout(Selection& data, FMTPurpose purpose);

}  // namespace framework
