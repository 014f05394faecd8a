// The value of an extra data item ("GBRGRD.Easting") among the results of a lookup.
#pragma once

#include "engine/format/values/element_value.h"

namespace format {

// The flags are those of the layout item. The picture says how a value is written; none: as it is.
void GetExtraValue(const ValueSource& source, const DDFElementCode& element, uint32_t flags,
                   std::string_view picture, ItemValue& value);

// A set and a field of it, by their names without case; null when the lookup has not brought them.
const AddenzaSetResult* FindSetResult(std::span<const AddenzaSetResult> results,
                                      std::string_view code);
const AddenzaFieldValue* FindField(const AddenzaResultLine& line, std::string_view name);

}  // namespace format
