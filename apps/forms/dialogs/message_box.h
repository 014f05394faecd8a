// Message boxes, the prompt for one value, and what the desktop's own dialogs need around them.
#pragma once

#include "apps/forms/form.h"
#include "apps/forms/minimising.h"

class QWidget;

namespace forms {

// A level without forms, for as long as a dialog of the desktop is up.
class SystemDialog {
 public:
  SystemDialog();
  ~SystemDialog();
  SystemDialog(const SystemDialog&) = delete;
  SystemDialog& operator=(const SystemDialog&) = delete;

  QWidget* Parent() const;

 private:
  const ShownMeanwhile shown_;
  const Level level_;
  const bool was_up_;
};

// The callback of a form that any button ends with its id.
int32_t EndWithButton(FormHandle form, ControlId control, Event event, intptr_t parameter);
// Whether the form is one of the library's own message boxes.
bool IsMessageBox(const Form& form);

// The kernel's hooks.
void ShowKernelMessage(const char* text);
int PromptForInput(const char* title, const char* prompt, const char* initial, char* buffer,
                   size_t size);

}  // namespace forms
