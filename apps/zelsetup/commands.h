// The numbers of the main window's commands.
#pragma once

namespace setup_command {
enum Id {
#define ZEL_COMMAND(name, number, ...) name = number,
#include "apps/zelsetup/commands.def"
#undef ZEL_COMMAND
};
}  // namespace setup_command
