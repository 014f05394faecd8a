/*
 * Decides which form and control have the keyboard, and tells the callbacks about each change.
 * Requests from the program, from Tab and from the user's own clicks meet in Track, which updates
 * the one shared Focus record and sends the events for leaving before those for arriving. While a
 * level or nested run is open, the place to go back to waits in that record, until SettleFocus or
 * the next FRMSetFocus takes it up. Callbacks may re-enter any of this, so the record is compared
 * again after they return.
 */
#include "apps/forms/focus.h"

#include <algorithm>

#include "apps/forms/controls/buttons.h"
#include "apps/forms/controls/control.h"
#include "apps/forms/form_window.h"
#include "apps/forms/library.h"
#include "apps/forms/run_loop.h"
#include "kernel/error.h"
#include "kernel/lasting.h"

namespace forms {
namespace {

// Each event here runs a callback, which may move the focus again or destroy the form. So the state
// is set before an event is sent, and looked at anew after it.

void LeaveControl() {
  Focus& focus = TheFocus();
  // A callback that moves the focus from here finds no control left to leave, so kFocusLost is
  // sent once.
  const ControlId left = std::exchange(focus.control, kNoControl);
  if (focus.active != nullptr && left != kNoControl) Send(*focus.active, left, kFocusLost);
}

void ActivateForm(Form& form) {
  Focus& focus = TheFocus();
  // This also marks which request is the latest. If the old form's callback picks another form, or
  // destroys this one, current no longer points here and the activation below is dropped.
  focus.current = &form;
  if (focus.active == &form) return;

  Deactivate();
  if (focus.current != &form) return;
  focus.active = focus.last_active = &form;
  Send(form, kNoControl, kFormActivated);
}

// No control stands for the form itself.
void Track(Form& form, Control* control) {
  Focus& focus = TheFocus();
  // The id is taken before any event, because a callback may destroy the control.
  const ControlId id = control != nullptr ? control->id : kNoControl;
  ActivateForm(form);
  if (focus.active != &form || (control != nullptr && focus.control == id)) return;

  LeaveControl();
  // If the kFocusLost callback has put the focus on another control, that choice stands.
  if (focus.active != &form || focus.control != kNoControl) return;
  focus.control = form.last_focused = id;
  ShowDefaultButton(form);
  if (control != nullptr) Send(form, id, kFocusGained);
}

void GiveFocus(Form& form, Control* control) {
  // Qt gives no focus to a widget in a disabled window, and GreyBlockedForms may have disabled
  // this one.
  form.window->setEnabled(true);
  if (TheFocus().active != &form || !form.shown) form.window->Show(/*activate=*/true);
  QWidget& widget = control != nullptr ? control->widget : *form.window;
  widget.setFocus(Qt::OtherFocusReason);
  if (control != nullptr) form.window->BringIntoView(widget);
  if (control != nullptr) control->OnEntered();
  Track(form, control);
}

// The first stop of Tab from the control that had the focus, with `step` from the one beside it.
Control* TabStop(const Form& form, Direction direction, bool step) {
  const int count = static_cast<int>(form.controls.size());
  const int delta = static_cast<int>(direction);
  int at = direction == Direction::kForward ? 0 : count - 1;
  // With four controls, a forward step from index 3 starts at 4, which wraps to 0 below; a
  // backward step from index 0 starts at -1, which wraps to 3. Without a step the last control
  // itself is tried first. A form without controls skips the loop and gives null.
  if (const Control* last = form.Find(form.last_focused)) at = last->Index() + (step ? delta : 0);

  for (int tried = 0; tried < count; ++tried, at += delta) {
    Control& control = *form.controls[(at + count) % count];
    if (!control.Has(kDisabled | kNoTabStop)) return &control;
  }
  return nullptr;
}

KXStatus FocusTabStop(Form& form, Direction direction, bool step) {
  const Control* target = TabStop(form, direction, step);
  return FRMSetFocus(&form, target != nullptr ? target->id : kTheForm);
}

// The control itself if it can still have the focus, else the next that can.
Control* UsableControl(const Form& form, ControlId id) {
  Control* control = form.Find(id);
  const bool is_disabled = control != nullptr && control->Has(kDisabled);
  return is_disabled ? TabStop(form, Direction::kForward, true) : control;
}

void ReturnToPendingPlace() {
  // Callers make sure that there is a pending place. It is emptied first, so that a callback
  // setting the focus does not return here a second time.
  FocusPlace place = *std::exchange(TheFocus().pending, std::nullopt);
  // IsAlive has to come first: the place may name no form or one that is gone, and then the form
  // of the run is used instead.
  const bool is_usable = IsAlive(place.form) && place.form->shown && CanTakeFocus(*place.form);
  if (!is_usable) {
    Form* running = RunningForm();
    if (running == nullptr || !running->shown || !CanTakeFocus(*running)) return;
    place = {running, running->last_focused};
  }
  GiveFocus(*place.form, UsableControl(*place.form, place.control));
}

}  // namespace

Focus& TheFocus() { return kernel::OfProcess<Focus>(); }

Control* FocusedControl() {
  const Focus& focus = TheFocus();
  return focus.active != nullptr ? focus.active->Find(focus.control) : nullptr;
}

KXStatus FocusNextControl(Direction direction) {
  Form* form = TheFocus().current;
  return form != nullptr ? FocusTabStop(*form, direction, true) : KXReportError(kInvalidControl);
}

KXStatus FocusNextForm(Direction direction) {
  const auto& forms = TheLibrary().forms;
  const int count = static_cast<int>(forms.size());
  int at = static_cast<int>(
      std::ranges::find(forms, TheFocus().current, &std::unique_ptr<Form>::get) - forms.begin());

  for (int tried = 0; tried < count; ++tried) {
    // With three forms, forward from index 2 gives 6 % 3 = 0, and backward from 0 gives 2 % 3 = 2.
    // The present form is the last one tried.
    at = (at + static_cast<int>(direction) + count) % count;
    Form& form = *forms[at];
    if (form.shown && !form.Has(kSkippedByCtrlTab) && CanTakeFocus(form)) {
      return FocusTabStop(form, direction, false);
    }
  }
  // A key that has nowhere to go is no reason to end a page.
  return 0;
}

void RememberFocus() {
  Focus& focus = TheFocus();
  if (focus.pending) return;
  // The active form is null while the user is in another program; last_active survives that.
  Form* form = focus.last_active;
  focus.pending = FocusPlace{form, form != nullptr ? form->last_focused : kNoControl};
}

void SettleFocus() {
  // Forms of an ended level's outer level are enabled again before one of them gets the focus.
  GreyBlockedForms();
  if (TheFocus().pending) ReturnToPendingPlace();

  // Looked up only now, since the return above runs callbacks that may disable or move it. If no
  // other control can be used, the form itself takes the focus.
  Control* control = FocusedControl();
  if (control != nullptr && control->Has(kDisabled)) {
    GiveFocus(control->form, UsableControl(control->form, control->id));
  }
}

void Deactivate() {
  // The control goes first, because LeaveControl sends nothing once there is no active form.
  LeaveControl();
  if (Form* form = std::exchange(TheFocus().active, nullptr)) {
    Send(*form, kNoControl, kFormDeactivated);
  }
}

void FollowUser(Form& form, Control* control) {
  const Focus& focus = TheFocus();
  // With a place pending or no current form, where the focus goes is already being decided, so a
  // click does not interfere.
  const bool run_goes_on = focus.current != nullptr && !focus.pending;
  if (!run_goes_on || !form.shown || !CanTakeFocus(form)) return;
  if (control != nullptr) return Track(form, control);
  if (focus.active == &form) return;

  control = form.last_focused != kNoControl ? UsableControl(form, form.last_focused) : nullptr;
  (control != nullptr ? control->widget : *form.window).setFocus(Qt::OtherFocusReason);
  Track(form, control);
}

void PassFocusOn(Form& form) {
  Focus& focus = TheFocus();
  const bool was_current = focus.current == &form;
  if (was_current) focus.current = nullptr;
  if (focus.active == &form) Deactivate();

  // A pending place without a form stands for that of the run.
  if (was_current && !focus.pending) focus.pending = FocusPlace{};
  Wake();
}

void ForgetInFocus(Form& form) {
  Focus& focus = TheFocus();
  if (focus.last_active == &form) {
    focus.last_active = form.owner != nullptr ? form.owner : RunningForm();
  }
  // The place is emptied rather than reset: an empty one still leads back to the form of the run,
  // while none at all would end the run.
  if (focus.pending && focus.pending->form == &form) focus.pending = FocusPlace{};
}

}  // namespace forms

KXStatus FRMSetFocus(FormHandle form, forms::ControlId control) {
  using namespace forms;
  Focus& focus = TheFocus();
  Wake();
  if (form == nullptr) {
    focus.pending.reset();
    focus.current = nullptr;
    Deactivate();
    return 0;
  }

  RETURN_IF_ERROR(CheckForm(form));
  // Inside a level that is being built, the pending place is still needed for the level's end.
  const bool may_return = focus.pending && RunningForm() != nullptr && CanTakeFocus(*RunningForm());
  if (may_return) ReturnToPendingPlace();
  // This has to precede the comparison below. kFirstControl and kNoControl are both 0xFFFF, so a
  // form that holds the focus itself would otherwise match and its first control would never get
  // it.
  if (control == kFirstControl) return FocusTabStop(*form, Direction::kForward, false);
  if (form == focus.current && control == focus.control) return 0;
  if (!CanTakeFocus(*form)) return KXReportError(kDisabledControl);

  Control* target = nullptr;
  if (control != kTheForm) {
    RETURN_IF_ERROR(FindControl(form, control, &target));
    if (target->Has(kDisabled)) return KXReportError(kDisabledControl);
  }
  GiveFocus(*form, target);
  return 0;
}
