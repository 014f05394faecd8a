#include "apps/forms/minimising.h"

#include "apps/forms/focus.h"
#include "apps/forms/form_window.h"
#include "apps/forms/input.h"
#include "apps/forms/library.h"
#include "apps/forms/run_loop.h"
#include "gui/framework/paste/forms_extension.h"
#include "gui/framework/qt/popup_window.h"
#include "gui/framework/qt/start.h"
#include "kernel/error.h"
#include "kernel/ini/ini.h"
#include "kernel/lasting.h"
#include "kernel/program/start.h"

namespace forms {
namespace {

struct Minimising {
  bool is_on = false;
  Form* main_form = nullptr;  // the one that is minimised or resident
  bool has_hot_keys = false;
  std::unique_ptr<gui::PopupWindow> popup;
};
Minimising& TheMinimising() { return kernel::OfProcess<Minimising>(); }

void ShowOtherForms(bool show) {
  for (const auto& form : TheLibrary().forms) {
    if (!form->shown || form.get() == TheMinimising().main_form) continue;
    show ? form->window->Show(/*activate=*/false) : form->window->hide();
  }
}

void NoteMinimised(Form& main_form) {
  Minimising& state = TheMinimising();
  state.is_on = true;
  state.main_form = &main_form;
  ShowOtherForms(false);
  Deactivate();
  Send(main_form, kNoControl, kMinimised);
  KXSetSearchText("");
}

// The request may name a section of the settings that says how to fetch the text to search for.
std::string FetchPopupRequest() {
  std::string section, sub_section;
  if (!KXFmxHasHookLibrary()) return section;

  const KXErrorSuppression settings_are_optional;
  const bool has_settings = KXKernelIniOpen(KXKernelIniFile()) == 0;
  KXFmxGetPopupRequest(section, sub_section);
  if (has_settings) KXKernelIniClose();
  return section;
}

}  // namespace

bool IsMinimised() { return TheMinimising().is_on; }

void MinimiseMainForm() {
  Minimising& state = TheMinimising();
  if (state.is_on || !state.popup || !CanTakeFocus(*state.main_form)) return;

  const KXWindow next = state.popup->Target();
  const bool minimise_first = TheLibrary().settings.minimise_on_top;
  state.popup->WaitUntilKeysAreUp();
  state.is_on = true;
  if (next != 0 && !minimise_first) KXFmxActivateWindow(next);
  state.popup->Minimise();
  if (next != 0 && minimise_first) KXFmxActivateWindow(next);
  NoteMinimised(*state.main_form);
}

void RestoreMainForm() {
  Minimising& state = TheMinimising();
  if (!state.is_on || state.main_form == nullptr) return;

  Form& form = *state.main_form;
  state.is_on = false;
  std::string request = FetchPopupRequest();
  SendWith(form, kNoControl, kRestored, request);
  KXFmxResetPopupRequest();
  if (form.dying || TheFocus().current == nullptr) return;

  ShowOtherForms(true);
  state.popup ? state.popup->BringUp() : form.window->Show(/*activate=*/true);
  FollowUser(form);
}

void FollowWindowState(Form& main_form) {
  // The pop-up window knows better which changes are the user's, and reports these.
  if (TheMinimising().popup || main_form.window->isMinimized() == IsMinimised()) return;
  if (IsMinimised()) return RestoreMainForm();

  // Behind a page it is the window manager that takes the pages along.
  if (CanTakeFocus(main_form)) NoteMinimised(main_form);
}

void StartResidentIfAsked() {
  if ((KXStartFlags() & kStartHotKey) == 0 || !KXFmxHasHookLibrary()) return;
  KXFmxDefineProgram();
  // A key that cannot be had has been reported; the program then runs like any other.
  TheMinimising().has_hot_keys = KXFmxDefineHotKeys() == 0;
}

bool BecomeResident(Form& form) {
  Minimising& state = TheMinimising();
  if (!state.has_hot_keys || state.popup || form.Kind() != kMainForm || !gui::RunsOnX())
    return false;

  form.window->Prepare();
  state.main_form = &form;
  state.popup = std::make_unique<gui::PopupWindow>(*form.window);
  state.popup->on_minimise = MinimiseMainForm;
  state.popup->on_close = [&form] { RequestClose(form); };
  state.popup->on_minimised = [&form] {
    if (CanTakeFocus(form)) NoteMinimised(form);
  };
  state.popup->on_restore = [&state](gui::PopupReason) {
    IsMinimised() ? RestoreMainForm() : state.popup->BringUp();
  };

  state.is_on = state.popup->StartWaiting();
  state.is_on ? ShowOtherForms(false) : state.popup->BringUp();
  return true;
}

ShownMeanwhile::ShownMeanwhile(bool wanted) : was_minimised_(wanted && IsMinimised()) {
  if (!was_minimised_) return;
  TheMinimising().is_on = false;
  ShowOtherForms(true);
}

ShownMeanwhile::~ShownMeanwhile() {
  if (!was_minimised_ || TheMinimising().main_form == nullptr) return;
  TheMinimising().is_on = true;
  ShowOtherForms(false);
}

void ForgetInMinimising(const Form& form) {
  Minimising& state = TheMinimising();
  if (state.main_form != &form) return;
  state.main_form = nullptr;
  state.is_on = false;
  // It may be the pop-up window's own call that has led here.
  if (state.popup) {
    state.popup->on_minimise = state.popup->on_close = state.popup->on_minimised = [] {};
    KXFmxSetPopupWindow(0);
    state.popup.release()->setParent(form.window.get());
  }
}

void ResetMinimising() { TheMinimising() = {}; }

}  // namespace forms
