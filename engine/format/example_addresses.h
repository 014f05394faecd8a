// The example addresses of a data set, by which people judge a layout. Its settings have them as
// element codes with values; here they become records like those of any address.
#pragma once

#include "engine/format/instance.h"

namespace format {

// Fills instance.examples from its settings; the first example is empty. Lines whose element the
// data set does not have are left out.
[[nodiscard]] KXStatus BuildExamples(FMTInstance& instance);

}  // namespace format
