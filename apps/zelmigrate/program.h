// zelmigrate imports the layouts of an old British configuration file into kxwserve.ini: with file
// names from its command line, which needs no display, and without any through two pages.
#pragma once

#include "kernel/types.h"

namespace migration {

inline constexpr KXStatus kUsageShown = 1;

// 0 after an import from the command line, kUsageShown, kFinish or kAbandon after the pages, or an
// error, whose text has gone to standard error.
[[nodiscard]] KXStatus MIGMain(int argc, char** argv);

}  // namespace migration
