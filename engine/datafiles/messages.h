// The module's texts and its build mark.
#pragma once

namespace datafiles {

// Makes them known to the kernel. Opening a data set does it; only the first call counts.
void RegisterModule();

}  // namespace datafiles
