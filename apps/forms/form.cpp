// Forms come and go here, one by one or with their level.
#include "apps/forms/form.h"

#include <algorithm>

#include "apps/forms/controls/control.h"
#include "apps/forms/focus.h"
#include "apps/forms/form_window.h"
#include "apps/forms/library.h"
#include "apps/forms/metrics.h"
#include "apps/forms/minimising.h"
#include "apps/forms/run_loop.h"
#include "gui/framework/qt/text.h"
#include "kernel/error.h"

namespace forms {
namespace {

// The address is only compared, never followed, so it may be null or that of a form long gone.
auto PlaceInTable(const Form* form) {
  return std::ranges::find(TheLibrary().forms, form, &std::unique_ptr<Form>::get);
}

// A form that stands over another is a dialog, whatever it was meant to be.
uint32_t StyleUnderOwner(uint32_t style) {
  // Only the kind bits are replaced; the other style bits stay.
  return (style & kKindBits) == kToolWindow ? style : (style & ~kKindBits) | kDialog;
}

// FRMEndLevel searches afresh after each Destroy, since callbacks may change the table meanwhile.
// Dying forms are passed over, because Destroy returns at once for them and the loop would not
// end.
Form* FirstFormFromLevel(int level) {
  for (const auto& form : TheLibrary().forms) {
    if (form->level >= level && !form->dying) return form.get();
  }
  return nullptr;
}

}  // namespace

// Defined here because the unique pointers need the full types of Control and FormWindow, which
// form.h only declares.
Form::Form() = default;
Form::~Form() = default;

Control* Form::Find(ControlId id) const {
  for (const auto& control : controls) {
    // kNoControl finds nothing, so last_focused can be passed in without a check.
    if (control->id == id && id != kNoControl) return control.get();
  }
  return nullptr;
}

bool IsAlive(const Form* form) { return PlaceInTable(form) != TheLibrary().forms.end(); }

KXStatus CheckForm(const Form* form) { return IsAlive(form) ? 0 : KXReportError(kOutOfMemory); }

bool CanTakeFocus(const Form& form) {
  // While an inner level is open, the forms of outer levels are blocked, except independent ones.
  const bool is_of_this_level = form.Has(kIndependent) || form.level == TheLibrary().Level();
  return is_of_this_level && !form.Has(kFormDisabled) && !form.dying;
}

bool CanBeCancelled(const Form& form) {
  const bool ends_by_itself =
      form.Kind() == kMainForm || form.Kind() == kDialog || form.Kind() == kToolWindow;
  return form.keys.contains(key::kEscape) || (ends_by_itself && form.level == TheLibrary().Level());
}

void GreyBlockedForms() {
  for (const auto& form : TheLibrary().forms) form->window->setEnabled(CanTakeFocus(*form));
}

void Destroy(Form& form) {
  // The callbacks below may ask to destroy the same form again; that second call ends here.
  if (std::exchange(form.dying, true)) return;
  ForgetInRuns(form);
  ForgetInMinimising(form);
  FRMHideForm(&form);
  ForgetInFocus(form);
  // Sent while the form is still in the table, so the callback can use its handle, for instance to
  // fetch its user data.
  Send(form, kNoControl, kFormDestroyed);

  // The program may have destroyed its lists by now.
  for (const auto& control : form.controls) control->LetGo();
  Library& library = TheLibrary();
  // The entry is emptied, not removed: FRMEndLevel pops one for each level.
  std::ranges::replace(library.owners, &form, static_cast<Form*>(nullptr));
  for (const auto& other : library.forms) {
    if (other->owner == &form) other->owner = nullptr;
  }
  // Looked up this late because the callbacks may have added or removed forms, which moves the
  // places in the vector.
  const auto place = PlaceInTable(&form);
  // The record is kept rather than freed, as callers further up, such as Track or FRMCreateForm,
  // still hold references to the form and read them.
  library.destroyed.push_back(std::move(*place));
  library.forms.erase(place);
}

}  // namespace forms

using forms::CheckForm;
using forms::IsAlive;
using forms::TheLibrary;

FormHandle FRMCreateForm(uint32_t style, int top_row, int left_column, int rows, int columns,
                         std::string_view title, FormEventProc callback) {
  using namespace forms;
  const Metrics& metrics = TheMetrics();
  if (rows > metrics.screen_rows || columns > metrics.screen_columns) {
    KXReportError(kCannotDisplayForm, "Screen size too small");
    return nullptr;
  }
  rows = std::clamp(rows, 1, metrics.MostRows());
  // The status line gets a row of its own where there is room: 20 rows become 21, while a form
  // already at the most rows stays as it is.
  if ((style & kStatusLine) != 0 && rows < metrics.MostRows()) ++rows;
  columns = std::clamp(columns, 1, metrics.MostColumns());

  Library& library = TheLibrary();
  auto record = std::make_unique<Form>();
  Form& form = *record;
  form.style = (style & kCentred) != 0 ? style & ~kRelative : style;
  // Programs count rows and columns from 1, the record from 0, so row 1 is kept as 0.
  form.cells = {top_row - 1, left_column - 1, rows, columns};
  form.callback = std::move(callback);
  if (!form.Has(kIndependent)) {
    form.level = library.Level();
    form.owner = library.Owner();
  }
  if (form.owner != nullptr) form.style = StyleUnderOwner(form.style);
  form.window = std::make_unique<FormWindow>(form, gui::ToQt(title));
  // The form enters the table before its first event, or the callback's calls with the handle
  // would be refused.
  library.forms.push_back(std::move(record));

  if (Send(form, kNoControl, kFormCreated) != 0) Destroy(form);
  // Dying is asked, not the answer, since the callback may also have destroyed the form itself.
  return form.dying ? nullptr : &form;
}

KXStatus FRMDestroyForm(FormHandle form) {
  if (!IsAlive(form)) return 0;
  // Destroy takes any level, so the program is kept from destroying outer forms here. An
  // independent form may go at any time.
  const bool is_of_outer_level =
      !form->Has(forms::kIndependent) && form->level < TheLibrary().Level();
  if (is_of_outer_level) return KXReportError(forms::kInvalidLevel);
  Destroy(*form);
  return 0;
}

void FRMBeginLevel() {
  using namespace forms;
  RestoreMainForm();
  Form* last = TheFocus().last_active;
  TheLibrary().owners.push_back(last != nullptr && !last->Has(kIndependent) ? last : nullptr);
  RememberFocus();
}

void FRMEndLevel() {
  forms::Library& library = TheLibrary();
  if (library.owners.empty()) return;
  while (forms::Form* form = forms::FirstFormFromLevel(library.Level())) Destroy(*form);
  // The level is given up last, because the search above goes by library.Level().
  library.owners.pop_back();
}

void FRMShowForm(FormHandle form) {
  if (!IsAlive(form)) return;
  forms::Form* current = forms::TheFocus().current;
  if (form == current) return;

  form->window->Show(/*activate=*/false);
  const bool stays_in_front = current != nullptr && CanTakeFocus(*current);
  // The newly shown window may cover the current form, which therefore comes to the front again
  // with the keyboard.
  if (stays_in_front) current->window->Show(/*activate=*/true);
}

void FRMHideForm(FormHandle form) {
  if (!IsAlive(form)) return;
  // Cleared before the focus is passed on, so that this form is not chosen to receive it.
  form->shown = false;
  // Else the desktop would pass the keyboard to another program until the next form is up.
  const bool has_keyboard = form->window->isActiveWindow() || form->window->AwaitsActivation();
  if (has_keyboard && form->owner != nullptr && form->owner->shown) {
    form->owner->window->activateWindow();
  }
  form->window->hide();
  PassFocusOn(*form);
}

KXStatus FRMSetTitle(FormHandle form, std::string_view title) {
  RETURN_IF_ERROR(CheckForm(form));
  form->window->setWindowTitle(gui::ToQt(title));
  return 0;
}

// The rows include the status line, so a form made with 20 may answer 21.
KXStatus FRMGetFormSize(FormHandle form, int* rows, int* columns) {
  RETURN_IF_ERROR(CheckForm(form));
  *rows = form->cells.rows;
  *columns = form->cells.columns;
  return 0;
}

KXStatus FRMSetUserData(FormHandle form, void* value) {
  RETURN_IF_ERROR(CheckForm(form));
  form->user_data = value;
  return 0;
}

void* FRMGetUserData(FormHandle form) { return IsAlive(form) ? form->user_data : nullptr; }
