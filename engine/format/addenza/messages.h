// The texts of error codes: those of the extra data files, -2300 to -2311, and of the outside
// engines that complete them, -5600 and -3480 to -3485.
#pragma once

namespace addenza {

// Each makes its texts and its module known to the kernel, once however often it is called.
void RegisterSetFiles();
void RegisterOutsideLookup();

}  // namespace addenza
