// The texts of the capture program, by name: gui::Text(text::kCannotStepOut).
#pragma once

#include "gui/framework/base/texts.h"

namespace text {
#include "apps/zelfind/texts.def"
}
