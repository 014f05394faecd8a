// Which elements of each data set a classified text may be.
#pragma once

#include <string_view>

#include "engine/auxiliary/sagora/classifier_binding.h"
#include "engine/auxiliary/sagora/engine/tarquesh.h"

// The terms of one alternative.
TQETermList ITMBuildTerms(std::string_view data_set, const sagora::Classification& alternative);

// The same as a record, for those who only want to know what was typed.
LL2Data ITMBuildElements(std::string_view data_set, const sagora::Classification& alternative);
