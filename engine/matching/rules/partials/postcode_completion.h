// Gives a partial match the postcode that its own record lacks.
#pragma once

#include <optional>
#include <string_view>

#include "engine/datafiles/records/element_data.h"

// Whether the text is a former postcode of the record, and not its present one. Without a text:
// whether scoring has matched a former one.
bool SLGTextPostcodeValueFlag(const LL2Data& data, std::optional<std::string_view> text);
