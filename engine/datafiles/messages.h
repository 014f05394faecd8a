// The module's texts and its build mark.
#pragma once

#include "kernel/types.h"

namespace datafiles {

inline constexpr KXStatus kNotStarted = -2401;

// Makes them known to the kernel, before the first error can be reported; only one call counts.
void RegisterModule();

// The answer to a request that came without an opened data set.
[[nodiscard]] KXStatus ReportNotStarted();

}  // namespace datafiles
