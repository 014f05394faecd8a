// The keyboard of the main window. The focus stays in the search field throughout a search: the
// keys of the pick list are taken from it on their way there.
#include <QApplication>
#include <QKeyEvent>
#include <QPushButton>
#include <QWindow>

#include "apps/zelfind/controls/pick_list.h"
#include "apps/zelfind/controls/result_window.h"
#include "apps/zelfind/controls/status_bar.h"
#include "apps/zelfind/controls/tool_bar.h"
#include "apps/zelfind/status_manager.h"
#include "apps/zelfind/window/search_row.h"
#include "apps/zelfind/window/zim_dialog.h"
#include "gui/framework/paste/paste.h"
#include "kernel/text/text.h"

bool CZimDlg::event(QEvent* event) {
  switch (event->type()) {
    case QEvent::Close:
      event->ignore();
      // A window that cannot wait out of sight has no other way to go.
      popup_.CanBePutAway() ? Close() : Exit();
      return true;
    case QEvent::WindowActivate:
      if (!in_other_program_ && popup_.IsUp() && std::exchange(is_delivered_, false)) NewSearch();
      break;
    case QEvent::WindowDeactivate:
      data_set_keys_.Reset();
      break;
    case QEvent::ContextMenu:
      ShowContextMenu(static_cast<QContextMenuEvent*>(event)->globalPos());
      return true;
    case QEvent::StatusTip:
      // Menus would empty the status bar with the tips that they do not have.
      return true;
    default:
      break;
  }
  return QMainWindow::event(event);
}

// Sees the events of the whole program.
bool CZimDlg::eventFilter(QObject* receiver, QEvent* event) {
  if (typing_hold_ && TakeForOtherProgram(receiver, event)) return true;
  if (event->type() == QEvent::InputMethod) {
    // What a dead key or an input method has composed is a letter like any other.
    const QString letters = static_cast<QInputMethodEvent*>(event)->commitString();
    QKeyEvent key(QEvent::KeyPress, Qt::Key_unknown, Qt::NoModifier, letters);
    return !letters.isEmpty() && eventFilter(receiver, &key);
  }
  if (manager_.IsReconnecting() || visit_.is_refused || is_asking_)
    return HoldBack(receiver, event);
  const QEvent::Type type = event->type();
  const bool is_key = type == QEvent::KeyPress || type == QEvent::KeyRelease;
  if (type == QEvent::MouseButtonPress &&
      centralWidget()->isAncestorOf(qobject_cast<QWidget*>(receiver))) {
    visit_.shows_earlier_search = false;  // the operator goes on with it
  }
  if (!is_key && type != QEvent::Wheel && type != QEvent::ContextMenu) return false;
  auto* control = qobject_cast<QWidget*>(receiver);
  if (control == nullptr || control->window() != this) return false;

  if (is_key) {
    // A key that nobody takes comes by again for each parent.
    const bool is_first_visit = control == (focusWidget() != nullptr ? focusWidget() : this);
    return is_first_visit && TakeKey(control, static_cast<QKeyEvent*>(event));
  }
  if (type == QEvent::ContextMenu) {
    if (static_cast<QContextMenuEvent*>(event)->reason() == QContextMenuEvent::Mouse) return false;
    ShowContextMenu(control->mapToGlobal(control->rect().bottomLeft()));
    return true;
  }
  if (shows_address_ || !search_->isAncestorOf(control)) return false;
  pick_list_->ForwardWheel(static_cast<QWheelEvent*>(event));
  return true;
}

// What was struck right behind the accepting Enter still comes to this window.
bool CZimDlg::TakeForOtherProgram(QObject* receiver, QEvent* event) {
  if (event->type() == QEvent::ShortcutOverride) {
    event->accept();  // or a command of this window would be given
    return true;
  }
  if (event->type() != QEvent::KeyPress || receiver != windowHandle()) return false;
  const auto& key = *static_cast<QKeyEvent*>(event);
  // Caps Lock has done its work by then, and is left as it is.
  if (key.key() == Qt::Key_CapsLock) return true;
  typing_hold_->Add({key.nativeScanCode(), key.nativeModifiers(), key.isAutoRepeat()});
  return true;
}

// While the connection is made anew the window can be moved and closed, and what is typed waits for
// it, also what a question about the connection gets. A message about a layout that is refused, and
// the question whether to leave an address, come up like such a question.
bool CZimDlg::HoldBack(QObject* receiver, QEvent* event) {
  auto* control = qobject_cast<QWidget*>(receiver);
  if (control == nullptr) return false;
  const bool is_own = control->window() == this;
  const bool is_question = control->window() == QApplication::activeModalWidget();
  switch (event->type()) {
    case QEvent::WindowActivate:
      if (is_question) type_ahead_.BeginQuestion();
      return false;
    case QEvent::KeyPress: {
      const auto& key = *static_cast<QKeyEvent*>(event);
      // For each key: the window may have been put away, which ends the wait, and come up again.
      type_ahead_.Hold();
      return is_own ? type_ahead_.Take(key) : is_question && type_ahead_.TakeFromQuestion(key);
    }
    case QEvent::ShortcutOverride: {
      // Esc puts the window away.
      const bool is_held = is_own && static_cast<QKeyEvent*>(event)->key() != Qt::Key_Escape;
      if (is_held) event->accept();
      return is_held;
    }
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::Wheel:
    case QEvent::ContextMenu:
      return is_own;
    default:
      return false;
  }
}

bool CZimDlg::TakeKey(QWidget* receiver, QKeyEvent* key) {
  if (TakeDataSetKey(*key)) return true;
  if (key->type() != QEvent::KeyPress || tool_bar_->isAncestorOf(receiver)) return false;

  if (visit_.shows_earlier_search && LeaveEarlierSearch(*key)) return true;
  const bool is_enter = zelfind::IsEnter(*key);
  const bool stops_search = is_enter && status_bar_->StopButton() != nullptr;
  if (!stops_search && type_ahead_.Take(*key)) return true;
  if (is_enter) {
    // A held Enter must not run on through the address into the other program.
    if (!key->isAutoRepeat()) OnEnter();
    return true;
  }
  if (!IsPickListKey(*key)) return false;
  pick_list_->ForwardKey(key);
  return true;
}

// A letter or a pasted text begins a new search; a key that moves or erases goes on with the one on
// show. True when the key has to wait until an address has gone.
bool CZimDlg::LeaveEarlierSearch(const QKeyEvent& key) {
  const bool brings_text = zelfind::IsText(key) || key.matches(QKeySequence::Paste);
  const bool goes_on = !brings_text && key.key() >= Qt::Key_Tab && key.key() <= Qt::Key_PageDown;
  if (!goes_on && !brings_text) return false;
  visit_.shows_earlier_search = false;
  const bool is_blank =
      !shows_address_ && search_->GetSearchText().empty() && bridge_.State().history.empty();
  if (goes_on || is_blank) return false;

  const bool must_wait = shows_address_;
  BeginAnew();
  if (must_wait) type_ahead_.PutBack(key);
  return must_wait;
}

bool CZimDlg::TakeDataSetKey(const QKeyEvent& key) {
  if (!settings_.select_database) return false;
  const std::string code = data_set_keys_.Feed(key);
  if (code.empty()) return false;
  if (code != CShortcutMatcher::kAmbiguous &&
      !kernel::EqualNoCase(code, manager_.CurrentDataSet().code)) {
    ChangeDatabase(code);
    FocusInput();
  }
  return true;
}

bool CZimDlg::IsPickListKey(const QKeyEvent& key) const {
  if (shows_address_ || search_->HistoryShown()) return false;
  switch (key.key()) {
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
      return true;
    case Qt::Key_Home:
    case Qt::Key_End:
      // With Shift they select text in the field.
      return !busy_ && pick_list_->ResultCount() > 1 &&
             !key.modifiers().testFlag(Qt::ShiftModifier);
    default:
      return false;
  }
}

void CZimDlg::OnEnter() {
  if (status_bar_->StopButton() != nullptr) {
    CancelSearch();
  } else if (search_->Button()->isEnabled()) {
    OnModeButton();
  }
}

bool CZimDlg::focusNextPrevChild(bool next) {
  // Qt asks here too when it moves the focus off a control that is hidden or disabled.
  const QWidget* focus = focusWidget();
  if (focus != nullptr && (!focus->isVisible() || !focus->isEnabled())) {
    FocusInput();
    return focusWidget() != focus;
  }
  if (typing_timer_.isActive()) SubmitSearch();
  CyclePane(next ? 1 : -1);
  return true;
}

// The ring is: search field, button, the controls of the address, Stop. The pick list needs no
// focus.
void CZimDlg::CyclePane(int step) {
  std::vector<QWidget*> ring = {search_->Input(), search_->Button()};
  if (shows_address_) {
    for (QWidget* control = this; (control = result_->GetNextControl(control, 1)) != nullptr;) {
      ring.push_back(control);
    }
  }
  ring.push_back(status_bar_->StopButton());
  std::erase_if(ring,
                [](const QWidget* control) { return control == nullptr || !control->isEnabled(); });
  if (ring.empty()) return;

  auto here = std::ranges::find(ring, focusWidget());
  if (here == ring.end()) {
    here = std::ranges::find_if(
        ring, [this](QWidget* control) { return control->isAncestorOf(focusWidget()); });
  }
  const ptrdiff_t count = std::ssize(ring);
  const ptrdiff_t next = here == ring.end() ? 0 : (here - ring.begin() + step + count) % count;
  ring[static_cast<size_t>(next)]->setFocus(step > 0 ? Qt::TabFocusReason : Qt::BacktabFocusReason);
}

void CZimDlg::FocusInput() {
  if (shows_address_) {
    result_->FocusFirstLine();
  } else if (search_->Input()->isEnabled()) {
    search_->Input()->setFocus(Qt::OtherFocusReason);
  }
}
