// The texts of the extra data files' codes, -2300 to -2311.
#pragma once

namespace addenza {

// Makes the texts and the module known to the kernel, once however often it is called.
void RegisterSetFiles();

}  // namespace addenza
