// Push buttons, check boxes and radio buttons.
#pragma once

#include "apps/forms/form.h"

namespace forms {

// Marks the button that Enter would press: the one with the focus, else the one that it is bound
// to.
void ShowDefaultButton(const Form& form);

}  // namespace forms
