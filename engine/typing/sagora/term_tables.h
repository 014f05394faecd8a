// Which elements of each data set a classified text may be.
#pragma once

#include <optional>
#include <string_view>

#include "engine/typing/sagora/classifier_binding.h"
#include "engine/typing/sagora/engine/tarquesh.h"

// The terms of one alternative; none for a data set that Sagora does not know.
TQETermList ITMBuildTerms(std::string_view data_set, const sagora::Classification& alternative);

// The same as a record, for those who only want to know what was typed.
std::optional<LL2Data> ITMBuildElements(std::string_view data_set,
                                        const sagora::Classification& alternative);
