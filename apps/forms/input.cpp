/*
 * Catches the desktop's events for the forms' windows in a filter on the application. Keys, closes
 * and changes of activation are queued there, and the running form's loop is woken to take them
 * one at a time through HasInput and HandleNextInput. Mouse events are not queued: the filter
 * follows hovering and clicks at once and then lets the widget have them, unless its form is
 * blocked. A key that neither the library nor the control wants goes back to Qt, past the filter.
 */
#include "apps/forms/input.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <deque>

#include "apps/forms/controls/control.h"
#include "apps/forms/dialogs/log_window.h"
#include "apps/forms/focus.h"
#include "apps/forms/form_window.h"
#include "apps/forms/keys.h"
#include "apps/forms/library.h"
#include "apps/forms/run_loop.h"
#include "apps/forms/status_line.h"
#include "gui/framework/qt/keys.h"
#include "gui/framework/qt/text.h"
#include "kernel/lasting.h"

namespace forms {
namespace {

// The form may be destroyed while its input waits, so test it with IsAlive before use. The event
// is a clone, as Qt's own ends with its delivery.
struct Input {
  enum Kind { kKeyDown, kKeyUp, kClose, kActivation } kind;
  Form* form = nullptr;  // whose window it came to
  ReplayKeyCode key = 0;
  std::unique_ptr<QKeyEvent> event = {};  // for the widget, should the library not want the key
};

struct InputLine {
  std::deque<Input> waiting;
  // The key event now being sent to a widget. The filter knows it by its address and lets it
  // through; otherwise it would be queued again without end.
  const QEvent* passed_on = nullptr;
};
InputLine& TheLine() { return kernel::OfProcess<InputLine>(); }

void Queue(Input input) {
  // With no run there is no loop to take the input, so it is dropped and not kept for a later run.
  if (TheLibrary().in_system_dialog || RunningForm() == nullptr) return;
  TheLine().waiting.push_back(std::move(input));
  Wake();
}

Form* FormOf(const QWidget* widget) {
  const auto* window = widget != nullptr ? dynamic_cast<FormWindow*>(widget->window()) : nullptr;
  return window != nullptr && IsAlive(&window->form) ? &window->form : nullptr;
}

bool IsBlocked(const Form& form) { return TheLibrary().in_system_dialog || !CanTakeFocus(form); }

// 0 for a key that types nothing.
char CharacterOf(const QKeyEvent& event) {
  const QString typed = event.text();
  const bool is_command = event.modifiers().testAnyFlags(Qt::ControlModifier | Qt::AltModifier);
  // A character outside Unicode's basic plane has size 2 in Qt and is left to the widget.
  if (is_command || typed.size() != 1 || !typed[0].isPrint()) return 0;
  return gui::FromQt(typed).front();
}

KXStatus HandleKeyDown(const Input& input) {
  // A form that is blocked gets keys until the desktop has moved on; they are meant for the new
  // one.
  if (IsAlive(input.form)) FollowUser(*input.form);
  if (Form* current = TheFocus().current) FollowUser(*current);

  // A key is offered in turn to the library, to the control as a character, and to the control's
  // widget. Any status but kUnknownAction means that the first has dealt with it.
  const KXStatus status = PressKey(input.key);
  if (status != kUnknownAction) return status;

  Control* control = FocusedControl();
  // A key from RequestKey carries no event, so it ends here if the library does not want it.
  if (control == nullptr || !input.event) return 0;
  const char character = CharacterOf(*input.event);
  if (character != 0 && control->OnCharacter(character)) return 0;

  const QScopedValueRollback<const QEvent*> passing(TheLine().passed_on, input.event.get());
  QCoreApplication::sendEvent(&control->widget, input.event.get());
  return 0;
}

KXStatus HandleClose(Form& form) {
  if (!CanTakeFocus(form)) return 0;
  if (IsLogForm(form)) HideLog();
  if (!CanBeCancelled(form)) return 0;

  FollowUser(form);
  CancelHeldKey();
  // A close acts as Esc, so a form that binds Esc decides for itself. Press and release are both
  // made here, since no key-up will come from the desktop. Only an unclaimed Esc ends the run.
  const KXStatus status = FRMDispatchKey(key::kEscape);
  ReleaseKey();
  if (status != kUnknownAction) return status;
  EndRun(Ending::kClosed);
  return 0;
}

// Only the last of the desktop's changes counts, so Qt is asked and not the event.
void FollowActivation() {
  Form* form = FormOf(QApplication::activeWindow());
  if (form == nullptr) {
    // Between one of the program's windows and the next, none is active for a moment.
    const Form* active = TheFocus().active;
    if (active != nullptr && active->window->AwaitsActivation()) return;
    // The release of a key that is held will go to the other program.
    CancelHeldKey();
    Deactivate();
  } else if (CanTakeFocus(*form)) {
    FollowUser(*form);
  } else if (Form* current = TheFocus().current) {
    // The user has turned to a blocked window, so the current form is brought forward again.
    current->window->Show(/*activate=*/true);
  }
}

void CheckHover(Form& form, const QPoint& on_screen) {
  const QPoint point = form.window->canvas->mapFromGlobal(on_screen);
  ControlId id = kTheForm;
  uint32_t style = 0;
  // The last one counts: buttons at the foot may stand before what has scrolled below them.
  for (const auto& control : form.controls) {
    if (!control->HoverArea().contains(point)) continue;
    id = control->id;
    style = control->bits;
  }
  // Moves within one control send nothing. The new id is stored before the callback is called, so
  // a move handled during it compares with the right one.
  if (std::exchange(form.hovered, id) == id) return;

  const StatusKept warnings_stay(form);
  SendWith(form, id, kHover, style);
}

void FollowClick(Form& form, const QWidget& widget) {
  // Clicks on labels, groups or the bare form match nothing here and leave the focus alone.
  for (const auto& control : form.controls) {
    if (&control->widget == &widget && control->IsInput()) return FollowUser(form, control.get());
  }
}

class InputFilter : public QObject {
 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override {
    // Qt also sends events to objects that are not widgets, such as the native window, and the
    // cast below relies on this test.
    if (!receiver->isWidgetType() || !IsOfInterest(event->type())) return false;
    auto* widget = static_cast<QWidget*>(receiver);
    Form* form = FormOf(widget);
    return form != nullptr && Take(*form, *widget, *event);
  }

 private:
  static bool IsOfInterest(QEvent::Type type) {
    switch (type) {
      case QEvent::ShortcutOverride:
      case QEvent::KeyPress:
      case QEvent::KeyRelease:
      case QEvent::InputMethod:
      case QEvent::ActivationChange:
      case QEvent::FocusIn:
      case QEvent::MouseButtonPress:
      case QEvent::MouseButtonDblClick:
      case QEvent::MouseMove:
      case QEvent::Wheel:
      case QEvent::ContextMenu:
      case QEvent::DragEnter:
      case QEvent::Drop:
        return true;
      default:
        return false;
    }
  }

  // True keeps the event from the widget.
  static bool Take(Form& form, const QWidget& widget, QEvent& event) {
    switch (event.type()) {
      case QEvent::ShortcutOverride:
        // An accepted override makes Qt send the key as a plain KeyPress instead of triggering a
        // shortcut, so it reaches TakeKey.
        event.accept();
        return true;
      case QEvent::KeyPress:
      case QEvent::KeyRelease:
        return TakeKey(form, static_cast<QKeyEvent&>(event));
      case QEvent::ActivationChange:
        // Each widget in a window is told of the change; the window alone is enough.
        if (widget.isWindow()) Queue({Input::kActivation});
        return false;
      case QEvent::FocusIn:
        // Only focus that the mouse gave is followed. Focus set by the program would otherwise
        // come back as a user's choice.
        if (static_cast<QFocusEvent&>(event).reason() == Qt::MouseFocusReason && !IsBlocked(form)) {
          FollowClick(form, widget);
        }
        return false;
      default:
        // For a blocked form this swallows mouse, wheel, context menu, input method and drops
        // alike.
        return IsBlocked(form) || WatchMouse(form, widget, event);
    }
  }

  static bool TakeKey(Form& form, QKeyEvent& event) {
    if (&event == TheLine().passed_on) return false;
    if (event.type() == QEvent::KeyPress) {
      // Keys are queued even for a blocked form, because HandleKeyDown directs them to the current
      // one. Repeats of a held key count as presses, but their releases are swallowed, so one
      // kKeyUp comes at the end.
      Queue({Input::kKeyDown, &form, gui::KeyCodeOf(event),
             std::unique_ptr<QKeyEvent>(event.clone())});
    } else if (!event.isAutoRepeat()) {
      Queue({Input::kKeyUp, &form});
    }
    event.accept();
    return true;
  }

  static bool WatchMouse(Form& form, const QWidget& widget, const QEvent& event) {
    if (event.type() == QEvent::MouseMove) {
      CheckHover(form, static_cast<const QMouseEvent&>(event).globalPosition().toPoint());
    } else if (event.type() == QEvent::MouseButtonPress) {
      // A control that is already its window's choice gets no focus event of its own.
      FollowClick(form, widget);
      FollowUser(form);
    }
    return false;
  }
};

}  // namespace

// The caller owns the filter, and destroying it ends the watching. The application object must
// already exist.
std::unique_ptr<QObject> WatchInput() {
  auto filter = std::make_unique<InputFilter>();
  qApp->installEventFilter(filter.get());
  return filter;
}

bool HasInput() { return !TheLine().waiting.empty(); }

KXStatus HandleNextInput() {
  // Call only when HasInput is true. The input leaves the queue before it is handled, as a
  // callback may start an inner run that reads the same queue.
  const Input input = std::move(TheLine().waiting.front());
  TheLine().waiting.pop_front();
  switch (input.kind) {
    case Input::kKeyDown:
      return HandleKeyDown(input);
    case Input::kKeyUp:
      ReleaseKey();
      break;
    case Input::kClose:
      return IsAlive(input.form) ? HandleClose(*input.form) : 0;
    case Input::kActivation:
      FollowActivation();
      break;
  }
  return 0;
}

// Unlike FRMDiscardKeys, this also drops closes, releases and activations.
void DropInput() { TheLine().waiting.clear(); }

void RequestClose(Form& form) { Queue({Input::kClose, &form}); }

void RequestKey(Form& form, ReplayKeyCode key) { Queue({Input::kKeyDown, &form, key}); }

}  // namespace forms

void FRMDiscardKeys() {
  if (qApp == nullptr) return;
  // What was typed during long work is still with the desktop.
  QCoreApplication::processEvents();
  // Releases stay in the queue, so a key pressed before the long work is still let go.
  std::erase_if(forms::TheLine().waiting,
                [](const forms::Input& input) { return input.kind == forms::Input::kKeyDown; });
}
