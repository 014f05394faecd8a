// Saves kxwserve.ini as a client has edited it. A configuration travels as its sections alone, so
// the rest of the file is kept here; and a client on another machine may change layouts and data
// maps, but not what makes programs here write files or load code.
#pragma once

#include "kernel/ini/ini.h"

namespace housekeeping {

// -4886 for a paste file that only a client of this process may set, and then nothing is changed.
[[nodiscard]] KXStatus SaveEditedConfig(KXIni edited, bool from_this_process);

}  // namespace housekeeping
