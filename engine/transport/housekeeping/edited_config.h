// Saves kxwserve.ini as a client has edited it. A configuration travels as its sections alone, so
// the rest of the file is kept here; and a client on another machine may change layouts and data
// maps, but not what makes programs here write files or load code.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "kernel/ini/ini.h"

namespace housekeeping {

// Every capture program that uses a layout overwrites its paste file, with texts that the layout
// chooses too. The editor must be able to set one, but only this machine may aim it anywhere: from
// elsewhere a name is taken that leads to a text file in the current directory.
bool IsPasteFileForClients(std::string_view name);

// Whether a key makes programs write files or load code, or says where such names lead. Each
// machine has its own.
bool IsLocalSetting(std::string_view key);

struct RefusedSetting {
  std::string section, key, reason;
};
// What a client on another machine may not set, unless `current` has it, maybe for another layout.
std::vector<RefusedSetting> RefusedSettings(const KXIni& current, const KXIni& edited);

// `seen` is what the client has read or written last, if anything, and then what it has written
// now. Only the changes from there to `edited` are made, so what others have written since stays.
// -4886 for a setting that only a client of this process may change, and then nothing is changed.
[[nodiscard]] KXStatus SaveEditedConfig(KXIni edited, bool from_this_process, KXIni& seen);

}  // namespace housekeeping
