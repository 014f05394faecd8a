#include "apps/forms/keys.h"

#include "apps/forms/controls/buttons.h"
#include "apps/forms/controls/control.h"
#include "apps/forms/dialogs/log_window.h"
#include "apps/forms/focus.h"
#include "apps/forms/run_loop.h"
#include "kernel/error.h"
#include "kernel/lasting.h"
#include "kernel/text/characters.h"

namespace forms {
namespace {

using desktop::kAlt;
using desktop::kCtrl;
using desktop::kShift;

struct HeldKey {
  bool escape = false;
  Form* form = nullptr;
  ControlId control = kNoControl;

  Control* Target() const { return IsAlive(form) ? form->Find(control) : nullptr; }
};
HeldKey& TheHeldKey() { return kernel::OfProcess<HeldKey>(); }

KXStatus PressLibraryKey(Form& form, ReplayKeyCode code) {
  switch (code) {
    case key::kTab:
      return FocusNextControl(Direction::kForward);
    case kShift | key::kTab:
      return FocusNextControl(Direction::kBackward);
    case kCtrl | key::kTab:
      return FocusNextForm(Direction::kForward);
    case kCtrl | kShift | key::kTab:
      return FocusNextForm(Direction::kBackward);
    case key::kF1:
      Post(form, TheFocus().control, kHelpKey);
      return 0;
    // The menu names these by their upper characters: "Alt+>" may be pressed with Shift.
    case kShowLogKey:
    case kShift | kShowLogKey:
      ShowLog();
      return 0;
    case kHideLogKey:
    case kShift | kHideLogKey:
      if (!IsLogForm(form)) HideLog();
      return 0;
    case kSystemInfoKey:
      ShowSystemInformation();
      return 0;
    default:
      return kUnknownAction;
  }
}

// The key of a label or a group leads to the input control that follows it.
ControlId TargetOfBinding(const Form& form, ControlId bound) {
  const Control* control = form.Find(bound);
  if (control == nullptr) return bound;
  for (size_t at = control->Index(); at < form.controls.size(); ++at) {
    if (form.controls[at]->IsInput()) return form.controls[at]->id;
  }
  return kNoControl;
}

}  // namespace

KXStatus PressKey(ReplayKeyCode code) {
  HeldKey& held = TheHeldKey();
  Form* form = TheFocus().current;
  if (form == nullptr || held.escape || held.form != nullptr) return 0;
  if (code == 0) return kUnknownAction;

  Control* control = FocusedControl();
  if (control != nullptr && control->OnKey(code)) return 0;
  KXStatus status = PressLibraryKey(*form, code);
  if (status == kUnknownAction) status = FRMDispatchKey(code);
  if (status != kUnknownAction) return status;

  if (code == key::kEscape) {
    held.escape = CanBeCancelled(*form);
    return 0;
  }
  const bool is_stray_accelerator = (code & (kAlt | kCtrl)) == kAlt && desktop::IsLetterKey(code);
  return is_stray_accelerator ? 0 : kUnknownAction;
}

void ReleaseKey() {
  const HeldKey held = std::exchange(TheHeldKey(), {});
  if (held.escape) return EndRun(Ending::kEscaped);

  Control* control = held.Target();
  if (control == nullptr) return;
  control->ShowPushed(false);
  if (!control->Has(kDisabled)) control->Push();
}

void HoldByKey(Control& control) {
  CancelHeldKey();
  if (control.ShowPushed(true)) TheHeldKey() = {false, &control.form, control.id};
}

void CancelHeldKey() {
  if (Control* control = std::exchange(TheHeldKey(), {}).Target()) control->ShowPushed(false);
}

}  // namespace forms

KXStatus FRMDispatchKey(ReplayKeyCode key, bool post) {
  using namespace forms;
  Form* form = TheFocus().current;
  RETURN_IF_ERROR(CheckForm(form));
  const auto binding = form->keys.find(key);
  const ControlId target =
      binding != form->keys.end() ? TargetOfBinding(*form, binding->second) : kNoControl;
  if (target == kNoControl) return kUnknownAction;

  Control* control = form->Find(target);
  if (control != nullptr) {
    if (control->Has(kDisabled) || !CanTakeFocus(*form)) return 0;
    // Whoever is asked after Esc, and stays, goes on typing where he was.
    if (key != key::kEscape) RETURN_IF_ERROR(FRMSetFocus(form, target));
  }
  if (control == nullptr || post) {
    Post(*form, target, kPressed);
  } else {
    HoldByKey(*control);
  }
  return 0;
}

KXStatus FRMFormBindKey(FormHandle form, ReplayKeyCode key, forms::ControlId control) {
  RETURN_IF_ERROR(CheckForm(form));
  if (key == 0) return 0;

  if (control == forms::kNoControl) {
    form->keys.erase(key);
  } else {
    form->keys[key] = control;
  }
  if (key == forms::key::kEnter) ShowDefaultButton(*form);
  return 0;
}

void FRMBindCaptionKey(FormHandle form, forms::ControlId control, std::string_view caption) {
  if (IsAlive(form)) FRMFormBindKey(form, FRMAcceleratorKey(caption), control);
}

ReplayKeyCode FRMAcceleratorKey(std::string_view caption) {
  const size_t mark = caption.find('&');
  if (mark == std::string_view::npos || mark + 1 == caption.size()) return 0;

  const char plain = kernel::FoldUpper(caption[mark + 1]);
  const bool has_key = kernel::IsLetter(plain) || kernel::IsDigit(plain);
  return has_key ? desktop::kAlt | static_cast<uint8_t>(plain) : 0;
}
