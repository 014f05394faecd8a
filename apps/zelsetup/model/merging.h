// What other programs write into a configuration while the editor is open: the pasting wizard, the
// migrator, an installer, a second editor.
#pragma once

#include "kernel/ini/ini.h"

namespace zelsetup {

KXIni CopyOf(const KXIni& text);

// Makes the changes that lead from `origin` to `edited` in `current`, and no others. Where somebody
// else has changed the same key, the edit wins. The address lines of a layout count as one key, and
// what is said of a line goes where either side has moved it. Of lists such as DataMappings each
// entry is merged by itself.
[[nodiscard]] KXStatus ApplyEdits(const KXIni& origin, const KXIni& edited, KXIni& current);

}  // namespace zelsetup
