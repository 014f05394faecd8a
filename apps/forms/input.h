// What the user does reaches the library here. Keys do not go straight to Qt's widgets: they wait
// in a line, from which the run takes one after the other. So a key that is typed ahead meets the
// page that the keys before it have opened, and Qt's own shortcuts and Tab chain never act.
#pragma once

#include <memory>

#include "apps/forms/form.h"

class QObject;

namespace forms {

// Watches the whole application for as long as the result lives.
std::unique_ptr<QObject> WatchInput();

bool HasInput();
// An error ends the run.
[[nodiscard]] KXStatus HandleNextInput();
void DropInput();

// The window's close button.
void RequestClose(Form& form);
// Acts as if the key had been typed on the form.
void RequestKey(Form& form, ReplayKeyCode key);

}  // namespace forms
