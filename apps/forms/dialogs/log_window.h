// Two forms that every program has: the log as it is written, and the system information.
#pragma once

#include "apps/forms/form.h"

namespace forms {

// The place counts from 1.
void CreateLogForm(const Cells& place);
void ForgetLogForm();
// Null when the program runs without one.
Form* LogForm();
inline bool IsLogForm(const Form& form) { return &form == LogForm(); }
bool IsLogAlwaysShown();
void ShowLog();
void HideLog();
// The kernel's log callback, for any thread. Null clears the log.
void ReceiveLogText(const char* text);

void ShowSystemInformation();
bool IsSystemInformationOpen();

}  // namespace forms
