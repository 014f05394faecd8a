#include "apps/forms/run_loop.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QTimer>
#include <algorithm>
#include <deque>
#include <optional>

#include "apps/forms/dialogs/help.h"
#include "apps/forms/focus.h"
#include "apps/forms/input.h"
#include "apps/forms/keys.h"
#include "apps/forms/library.h"
#include "apps/forms/minimising.h"
#include "apps/forms/status_line.h"
#include "gui/framework/qt/controls.h"
#include "kernel/error.h"
#include "kernel/lasting.h"

namespace forms {
namespace {

// A delayed event whose form is blocked by a level tries again after this time.
constexpr int kRetryMilliseconds = 1000;

struct Posted {
  Form* form = nullptr;
  ControlId control = kNoControl;
  Event event = kOwnEvent;
  intptr_t parameter = 0;
};

struct Run {
  Form* form;
  Run* outer;
  std::deque<Posted> queue = {};
  Ending ending = Ending::kNone;
  QEventLoop* waiting = nullptr;
};

struct Runs {
  Run* innermost = nullptr;
  int callbacks_at_work = 0;
  Posted delayed;
  std::unique_ptr<QTimer> timer;
  std::optional<gui::WaitCursor> wait_cursor;
};
Runs& TheRuns() { return kernel::OfProcess<Runs>(); }

void PostDelayedEvent() {
  Runs& runs = TheRuns();
  const Form* form = runs.delayed.form;
  if (form == nullptr) return;
  const bool is_blocked = !form->Has(kIndependent) && form->level != TheLibrary().Level();
  if (is_blocked) return runs.timer->start(kRetryMilliseconds);

  const Posted due = std::exchange(runs.delayed, {});
  Post(*due.form, due.control, due.event, due.parameter);
}

void WaitForUser(Run& run) {
  Runs& runs = TheRuns();
  runs.wait_cursor.reset();
  ReleaseLastingStatus();
  if (run.outer == nullptr && runs.callbacks_at_work == 0) TheLibrary().destroyed.clear();

  QEventLoop loop;
  run.waiting = &loop;
  // Qt refuses to wait once it has been told to quit.
  if (loop.exec() < 0) run.ending = Ending::kClosed;
  run.waiting = nullptr;
}

int32_t Serve(Run& run) {
  run.ending = Ending::kNone;
  for (;;) {
    SettleFocus();
    const bool is_over = run.form == nullptr || TheFocus().current == nullptr;
    if (is_over || run.ending != Ending::kNone) return 0;

    if (!run.queue.empty()) {
      const Posted next = run.queue.front();
      run.queue.pop_front();
      const int32_t answer = Send(*next.form, next.control, next.event, next.parameter);
      if (answer != 0) return answer;
    } else if (HasInput()) {
      RETURN_IF_ERROR(HandleNextInput());
    } else {
      WaitForUser(run);
    }
  }
}

bool HasUsableMainForm() {
  return std::ranges::any_of(TheLibrary().forms, [](const auto& form) {
    return form->Kind() == kMainForm && form->shown && CanTakeFocus(*form);
  });
}

// A resident program is not ended by a result: it is put away until the next hot key.
int32_t ServeAndConclude(Run& run, bool repeats) {
  for (;;) {
    int32_t result = Serve(run);
    if (result < 0) return result;

    SettleFocus();
    Form* current = TheFocus().current;
    if (current == nullptr || run.ending == Ending::kClosed || !HasUsableMainForm()) return result;
    if (repeats) {
      CloseHelp();
      MinimiseMainForm();
    }
    if (result > 0) SendWith(*current, kNoControl, kRunResult, result);
    if (!repeats) return result;
  }
}

}  // namespace

int32_t Send(Form& form, ControlId control, Event event, intptr_t parameter) {
  if (!IsAlive(&form) || !form.callback) return 0;
  Wake();
  ++TheRuns().callbacks_at_work;
  // The caller may be Qt, through which no exception must pass.
  const int32_t answer =
      kernel::AtDoor([&] { return form.callback(&form, control, event, parameter); });
  --TheRuns().callbacks_at_work;
  return answer;
}

void Post(Form& form, ControlId control, Event event, intptr_t parameter) {
  Run* run = TheRuns().innermost;
  if (run == nullptr || form.dying) return;
  run->queue.push_back({&form, control, event, parameter});
  Wake();
}

Form* RunningForm() {
  const Run* run = TheRuns().innermost;
  return run != nullptr ? run->form : nullptr;
}

void Wake() {
  Run* run = TheRuns().innermost;
  if (run != nullptr && run->waiting != nullptr) std::exchange(run->waiting, nullptr)->quit();
}

bool IsWaiting() {
  const Run* run = TheRuns().innermost;
  return run != nullptr && run->waiting != nullptr;
}

void EndRun(Ending how) {
  if (Run* run = TheRuns().innermost) run->ending = how;
  Wake();
}

void ForgetInRuns(const Form& form) {
  Runs& runs = TheRuns();
  if (runs.delayed.form == &form) runs.delayed = {};
  for (Run* run = runs.innermost; run != nullptr; run = run->outer) {
    if (run->form == &form) run->form = nullptr;
    std::erase_if(run->queue, [&](const Posted& posted) { return posted.form == &form; });
  }
}

void ResetRuns() {
  Runs& runs = TheRuns();
  runs.timer.reset();
  runs.wait_cursor.reset();
}

}  // namespace forms

int32_t FRMRunForm(FormHandle form, forms::ControlId control) {
  using namespace forms;
  if (!IsAlive(form)) return KXReportError(kInvalidControl);
  const bool repeats = BecomeResident(*form);
  const ShownMeanwhile even_if_minimised(form->Kind() != kMainForm);

  Focus& focus = TheFocus();
  RememberFocus();
  const FocusPlace way_back = *std::exchange(focus.pending, std::nullopt);
  Wake();
  Run run{form, TheRuns().innermost};
  TheRuns().innermost = &run;
  CancelHeldKey();

  int32_t result = FRMSetFocus(form, control);
  if (result == 0) {
    Post(*form, control, kRunStarted);
    result = ServeAndConclude(run, repeats);
  }

  CancelHeldKey();
  focus.current = nullptr;
  Deactivate();
  focus.pending = way_back;
  TheRuns().innermost = run.outer;
  return result;
}

int32_t FRMSendEvent(FormHandle form, forms::ControlId control, forms::Event event,
                     intptr_t parameter) {
  if (form != nullptr) return forms::IsAlive(form) ? Send(*form, control, event, parameter) : 0;

  // The callbacks may change the table.
  std::vector<FormHandle> receivers;
  for (const auto& each : forms::TheLibrary().forms) receivers.push_back(each.get());
  for (FormHandle receiver : receivers) {
    if (!forms::IsAlive(receiver) || receiver->Has(forms::kFormDisabled)) continue;
    if (const int32_t answer = Send(*receiver, control, event, parameter)) return answer;
  }
  return 0;
}

KXStatus FRMPostEvent(FormHandle form, forms::ControlId control, forms::Event event,
                      intptr_t parameter) {
  RETURN_IF_ERROR(CheckForm(form));
  Post(*form, control, event, parameter);
  return 0;
}

void FRMPostDelayed(FormHandle form, forms::ControlId control, forms::Event event,
                    intptr_t parameter, int milliseconds) {
  forms::Runs& runs = forms::TheRuns();
  runs.delayed = {};
  if (!IsAlive(form) || form->dying) return;

  if (!runs.timer) {
    runs.timer = std::make_unique<QTimer>();
    runs.timer->setSingleShot(true);
    runs.timer->callOnTimeout(forms::PostDelayedEvent);
  }
  runs.delayed = {form, control, event, parameter};
  runs.timer->start(std::max(milliseconds, 0));
}

void FRMPostFromThread(FormHandle form, forms::ControlId control, intptr_t parameter) {
  const auto post = [=] {
    if (IsAlive(form)) Post(*form, control, forms::kRaised, parameter);
  };
  QMetaObject::invokeMethod(QCoreApplication::instance(), post, Qt::QueuedConnection);
}

void FRMShowWaitCursor() {
  auto& cursor = forms::TheRuns().wait_cursor;
  if (QCoreApplication::instance() != nullptr && !cursor) cursor.emplace();
}
