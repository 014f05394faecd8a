// Runs and their events. A run alternates between its queue of posted events and the user's keys,
// one key at a time, and leaves the waiting to Qt.
#pragma once

#include "apps/forms/form.h"

namespace forms {

// Calls the callback. A form that has been destroyed answers 0.
int32_t Send(Form& form, ControlId control, Event event, intptr_t parameter = 0);
template <typename T>
int32_t SendWith(Form& form, ControlId control, Event event, T& argument) {
  return Send(form, control, event, reinterpret_cast<intptr_t>(&argument));
}
void Post(Form& form, ControlId control, Event event, intptr_t parameter = 0);

// The form of the innermost run; null outside runs and once that form is destroyed.
Form* RunningForm();
// Makes the innermost run look at its queue and the focus again.
void Wake();
// Whether that run has nothing left to do but wait for the user.
bool IsWaiting();

enum class Ending { kNone, kEscaped, kClosed };
// The innermost run ends with 0.
void EndRun(Ending how);

void ForgetInRuns(const Form& form);
void ResetRuns();

}  // namespace forms
