// The module's texts and its build mark.
#pragma once

#include <string_view>

#include "kernel/types.h"

namespace format {

// Makes them known to the kernel. Creating an instance does it; only the first call counts.
void RegisterModule();

// Reports -3801 with the key or token at fault.
[[nodiscard]] KXStatus RefuseLayout(std::string_view detail);

// What stands for the last member of an open range in an address, in the current language.
const char* OpenEnd();

}  // namespace format
