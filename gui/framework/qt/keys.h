// Qt's keys as the key codes of hot keys and settings (platform/desktop/keys.h).
#pragma once

#include <Qt>

#include "platform/desktop/keys.h"

class QKeyEvent;

namespace gui {

// The virtual key of the event with its modifier bits. It is 0 for Shift, Ctrl or Alt alone, for
// the locks, and for whatever else the key table lacks. Shift+Tab is Tab with Shift, and "!" is the
// key 1 with Shift.
ReplayKeyCode KeyCodeOf(const QKeyEvent& event);
ReplayKeyCode ModifierBitsOf(Qt::KeyboardModifiers modifiers);

}  // namespace gui
