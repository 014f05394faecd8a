// The texts of the editor's windows, by name: gui::Text(text::kLayoutManager).
#pragma once

#include "gui/framework/base/texts.h"

namespace text {
#include "apps/zelsetup/texts.def"
}
