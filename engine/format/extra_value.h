// The value of an extra data item ("GBRGRD.Easting") among the results of a lookup.
#pragma once

#include "engine/format/element_value.h"

namespace format {

// The flags are those of the layout item. The picture says how a value is written; none: as it is.
void GetExtraValue(const ValueSource& source, const DDFElementCode& element, uint32_t flags,
                   std::string_view picture, ItemValue& value);

// By set, without its item; null when the lookup did not ask for it.
const AddenzaSetResult* FindSetResult(std::span<const AddenzaSetResult> results,
                                      std::string_view code);

}  // namespace format
