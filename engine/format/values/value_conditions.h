// Conditional formatting: which elements a layout shows in place of others, by what the address
// has.
#pragma once

#include "engine/datafiles/records/element_data.h"
#include "engine/format/layouts/layout.h"

namespace format {

// The first entry for the item that holds for the address, or null.
const settings::ConditionalFormat* FindCondition(const FMTLayoutSpec& layout,
                                                 const FMTLayoutItem& item,
                                                 const UFElementData& data);

}  // namespace format
