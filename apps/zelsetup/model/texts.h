// The texts that the editor's model shows, by name: gui::Text(text::kSaveFailed).
#pragma once

#include "gui/framework/base/texts.h"

namespace text {
#include "apps/zelsetup/model/texts.def"
}
