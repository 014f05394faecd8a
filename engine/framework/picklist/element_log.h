// The elements of an address as lines of the log, for developers who follow the grouping.
#pragma once

#include "engine/datafiles/records/element_data.h"

namespace framework {

// The deepest level first; without street, places and country.
void LogElements(const LL2Data& address);

}  // namespace framework
