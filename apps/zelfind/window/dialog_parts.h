// What the dialogs of the capture program have in common.
#pragma once

#include <functional>

#include "gui/framework/base/texts.h"

namespace zelfind {

// Makes requests to the bridge. After a failure it shows the error dialog with this text and gives
// false.
bool Attempt(gui::TextId failure, const std::function<void()>& requests);
// The same without a word.
bool AttemptQuietly(const std::function<void()>& requests);

}  // namespace zelfind
