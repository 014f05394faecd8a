// The two pages of an interactive run: which old file, and into which configuration.
#pragma once

#include "apps/forms/forms.h"
#include "apps/zelmigrate/run.h"

namespace migration {

// The buttons at the foot of a page, and what it ends with.
enum PageResult : forms::ControlId { kBack = 21, kNext = 22, kFinish = 23, kAbandon = 24 };

// kFinish after an import, whether it succeeded or not; kAbandon; or an error.
[[nodiscard]] KXStatus MIGRunInteractive(Run& run);

}  // namespace migration
