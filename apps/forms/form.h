// The record behind a FormHandle, and the rules that say which forms can be used at the moment.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "apps/forms/forms.h"

namespace forms {

class Control;
class FormWindow;

struct Cells {
  int row = 0, column = 0, rows = 0, columns = 0;
};

struct Form {
  Form();
  ~Form();

  uint32_t Kind() const { return style & kKindBits; }
  bool Has(uint32_t bits) const { return (style & bits) != 0; }
  Control* Find(ControlId id) const;

  uint32_t style = 0;
  Cells cells;  // on the screen, from 0; a status line counts as a row
  FormEventProc callback;
  int level = 0;  // 0 for an independent form
  Form* owner = nullptr;
  bool shown = false;  // is meant to be seen, though the program may be minimised
  bool dying = false;

  // The controls are children of the window, and have to go before it.
  std::unique_ptr<FormWindow> window;
  std::vector<std::unique_ptr<Control>> controls;
  std::map<ReplayKeyCode, ControlId> keys;
  ControlId last_focused = kNoControl;
  ControlId hovered = kTheForm;

  void* user_data = nullptr;
};

// Any address may be asked about.
bool IsAlive(const Form* form);
// 0, or -1001 reported.
[[nodiscard]] KXStatus CheckForm(const Form* form);
bool CanTakeFocus(const Form& form);
// Whether Esc and the window's close button do anything.
bool CanBeCancelled(const Form& form);

// Gives the forms that cannot take the focus the look of it, and the others their own back.
void GreyBlockedForms();

// Whatever its level.
void Destroy(Form& form);

}  // namespace forms
