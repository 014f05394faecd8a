// Shows the log after an import, and steps through its errors and warnings.
#pragma once

#include "apps/zelmigrate/conversion/log.h"

namespace migration {

// Returns when the user is done with it.
void MIGShowLog(const Log& log);

}  // namespace migration
