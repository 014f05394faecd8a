// Where the keyboard is. The library decides that and tells Qt: a desktop activates windows late
// or not at all, while a callback must find the focus where it has just put it.
#pragma once

#include <optional>

#include "apps/forms/form.h"

namespace forms {

struct FocusPlace {
  Form* form = nullptr;
  ControlId control = kNoControl;
};

struct Focus {
  // Keys go to this form. When there is none, and no place to return to, the run is over.
  Form* current = nullptr;
  // The current form has been told that it is active, unless the user is in another program.
  Form* active = nullptr;
  Form* last_active = nullptr;
  ControlId control = kNoControl;  // of the active form
  // Where the focus returns after a nested run or level. That waits until the outer run goes on, so
  // that a row of pages does not flash the form behind them.
  std::optional<FocusPlace> pending;
};
Focus& TheFocus();
Control* FocusedControl();

enum class Direction { kBackward = -1, kForward = 1 };
[[nodiscard]] KXStatus FocusNextControl(Direction direction);
[[nodiscard]] KXStatus FocusNextForm(Direction direction);

// Makes the present place the pending one, unless there is one already.
void RememberFocus();
// Returns to the pending place, and leaves a control that has been disabled.
void SettleFocus();
// The focused control and the active form are told that they are so no more.
void Deactivate();

// The user has turned to a form: to a control of it, or with none to where the focus was.
void FollowUser(Form& form, Control* control = nullptr);

// A form has been hidden; if it was the current one, the form of the run takes over.
void PassFocusOn(Form& form);
void ForgetInFocus(Form& form);

}  // namespace forms
