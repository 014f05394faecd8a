// What several programs write into one configuration at the same time: the editor, the pasting
// wizard, the migrator, an installer, a second editor.
#pragma once

#include "kernel/ini/ini.h"

namespace kernel {

// Makes the changes that lead from `origin` to `edited` in `current`, and no others. Where somebody
// else has changed the same key, the edit wins. Of lists such as DataMappings each entry is merged
// by itself, and so is each line of a layout, whatever number it has by now.
[[nodiscard]] KXStatus ApplyIniEdits(const KXIni& origin, const KXIni& edited, KXIni& current);

}  // namespace kernel
