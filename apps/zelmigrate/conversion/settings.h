// What an old layout says beside its lines and options: how it is pasted, its hot key, and settings
// of the program, some of which have a new name.
#pragma once

#include "apps/zelmigrate/conversion/layout.h"

namespace migration {

void MIGConvertPasteKeys(Layout& layout);
[[nodiscard]] KXStatus MIGConvertSettings(Layout& layout);

}  // namespace migration
