// Minimising the main form puts the whole program away. A program that is started with a hot key
// is resident: it begins in that state, and returns to it whenever its main form has a result.
#pragma once

#include "apps/forms/form.h"

namespace forms {

bool IsMinimised();
void MinimiseMainForm();
void RestoreMainForm();
// The main form's window has been minimised or restored, perhaps by the user.
void FollowWindowState(Form& main_form);

// Registers the hot keys of a program that was started with one.
void StartResidentIfAsked();
// Called for a form that is about to run. True when it is the main form of a resident program, and
// now waits for the hot key.
bool BecomeResident(Form& form);

// Lets a dialog be seen although the program is minimised.
class ShownMeanwhile {
 public:
  explicit ShownMeanwhile(bool wanted = true);
  ~ShownMeanwhile();
  ShownMeanwhile(const ShownMeanwhile&) = delete;
  ShownMeanwhile& operator=(const ShownMeanwhile&) = delete;

 private:
  const bool was_minimised_;
};

void ForgetInMinimising(const Form& form);
void ResetMinimising();

}  // namespace forms
