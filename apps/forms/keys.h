// What a key does. It is offered to the focused control, then to the library's own keys, then to
// the form's bindings. Buttons and Esc act when the key comes up again, so that a key which is held
// down does not run through a row of pages.
#pragma once

#include "apps/forms/form.h"

namespace forms {

inline constexpr ReplayKeyCode kShowLogKey = desktop::kAlt | key::kPeriod;
inline constexpr ReplayKeyCode kHideLogKey = desktop::kAlt | key::kComma;
inline constexpr ReplayKeyCode kSystemInfoKey = desktop::kAlt | key::kPlus;

// kUnknownAction, unreported, leaves the key to the widget.
[[nodiscard]] KXStatus PressKey(ReplayKeyCode code);
void ReleaseKey();

// Pushes a button, check box or radio button until the key is released.
void HoldByKey(Control& control);
void CancelHeldKey();

inline bool IsStepKey(ReplayKeyCode code) {
  return code == key::kUp || code == key::kDown || code == key::kPageUp || code == key::kPageDown;
}

}  // namespace forms
