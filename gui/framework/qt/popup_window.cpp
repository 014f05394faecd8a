#include "gui/framework/qt/popup_window.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMessageBox>
#include <QSystemTrayIcon>
#include <QWidget>
#include <QWindow>

#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/start.h"
#include "kernel/logs/log.h"
#include "platform/desktop/desktop.h"

namespace gui {
namespace {

// A window manager that has not minimised a window by then has no such thing, as tiling ones do
// not.
constexpr std::chrono::milliseconds kTimeToMinimise(500);

// Hiding makes a widget inactive at once, but Qt takes in the loss of the focus only a moment
// later. When the window is back by then, Qt sees no change and would leave it deaf to all keys.
void RemindQtOfFocus(QWidget& window) {
  if (QGuiApplication::focusWindow() != window.windowHandle()) return;
  QT_IGNORE_DEPRECATIONS(QApplication::setActiveWindow(&window);)
}

}  // namespace

bool HasTray() { return QSystemTrayIcon::isSystemTrayAvailable(); }

PopupWindow::PopupWindow(QWidget& window)
    : window_(window), desktop_(RunsOnX() ? &TheDesktop() : nullptr) {
  window_.installEventFilter(this);
  minimising_.setSingleShot(true);
  connect(&minimising_, &QTimer::timeout, this, [this] { HideUnlessMinimised(); });
  if (desktop_ != nullptr) {
    qApp->installNativeEventFilter(this);
    connect(qApp, &QGuiApplication::applicationStateChanged, this,
            [this](Qt::ApplicationState state) { Guarded([&] { FollowUser(state); }); });
  }
  if (RunsUnderWayland()) {
    KXLogMessage("Wayland desktop: hot keys and typing reach only programs that run under X");
  }
}

PopupWindow::~PopupWindow() { KXFmxSetPopupWindow(0); }

KXWindow PopupWindow::Id() const { return static_cast<KXWindow>(window_.winId()); }

bool PopupWindow::HasWindowManager() const {
  return desktop_ == nullptr || desktop_->HasWindowManager();
}

bool PopupWindow::CanBePutAway() const {
  return HasWindowManager() || KXFmxHasHookLibrary() || HasTray();
}

bool PopupWindow::StartWaiting() {
  if (!KXFmxHasHookLibrary()) return false;

  // The window must be known to the display before another program can ask for it.
  const KXWindow id = Id();
  QGuiApplication::sync();
  if (desktop_ != nullptr) desktop_->AnswerHotKey(id, 0, false);
  KXFmxSetPopupWindow(id);
  if (!HasWindowManager()) return false;
  if (HasTray()) return true;

  // Without a tray the task bar shows that the program runs. Qt cannot show a window minimised from
  // the first, so it is minimised as soon as it is there.
  AwaitExposure(OnceExposed::kMinimise);
  window_.setAttribute(Qt::WA_ShowWithoutActivating);
  window_.show();
  window_.setAttribute(Qt::WA_ShowWithoutActivating, false);
  return true;
}

void PopupWindow::BringUp() {
  const KXWindow users_window = UsersWindow();
  is_up_ = true;
  const bool refuses_focus = once_exposed_ == OnceExposed::kAcceptFocus;
  StopAwaitingExposure();
  // Otherwise the desktop would be asked for the focus before it knows that the window accepts it.
  if (refuses_focus) QGuiApplication::sync();
  if (desktop_ != nullptr) {
    const KXWindow active = desktop_->ActiveWindow();
    if (active != Id()) active_at_popup_ = active;
    users_window_ = users_window;
    user_is_elsewhere_ = false;
    if (window_.isVisible()) desktop_->MoveToCurrentWorkspace(Id());
  }

  window_.setWindowState(window_.windowState() & ~Qt::WindowMinimized);
  window_.show();
  window_.raise();
  if (desktop_ == nullptr) return window_.activateWindow();

  BringForward(window_);
}

void PopupWindow::BringBackFrom(KXWindow window) {
  const std::optional<desktop::Window> left =
      desktop_ != nullptr ? desktop_->Describe(window) : std::nullopt;
  const KXWindow active = left ? desktop_->ActiveWindow() : 0;
  const bool has_closed = !left || (!left->visible && !left->minimised);
  if (has_closed || active == 0 || active == window || active == Id()) return BringUp();

  is_up_ = user_is_elsewhere_ = true;
  users_window_ = 0;
  window_.windowHandle()->setFlag(Qt::WindowDoesNotAcceptFocus);
  AwaitExposure(OnceExposed::kAcceptFocus);
  window_.setWindowState(window_.windowState() & ~Qt::WindowMinimized);
  window_.show();
  QGuiApplication::sync();
  desktop_->PutBehind(Id(), active);
  QApplication::alert(&window_);
}

void PopupWindow::AwaitExposure(OnceExposed then) {
  once_exposed_ = then;
  window_.windowHandle()->installEventFilter(this);
}

void PopupWindow::StopAwaitingExposure() {
  if (std::exchange(once_exposed_, OnceExposed::kNothing) == OnceExposed::kAcceptFocus) {
    window_.windowHandle()->setFlag(Qt::WindowDoesNotAcceptFocus, false);
  }
}

// What is typed behind the hot key waits for that, and only the last answer can be read.
void PopupWindow::AnswerHotKey() {
  if (desktop_ != nullptr && key_time_ != 0) desktop_->AnswerHotKey(Id(), key_time_, is_up_);
}

// A window manager gives the focus away only for something that the user has just done.
void PopupWindow::BringForward(QWidget& window) {
  AnswerHotKey();
  const auto id = static_cast<KXWindow>(window.winId());
  if (desktop_->Activate(id, std::exchange(key_time_, 0))) RemindQtOfFocus(window);
}

void PopupWindow::Minimise() {
  is_up_ = false;
  if (!HasWindowManager()) return window_.hide();
  window_.setWindowState(window_.windowState() | Qt::WindowMinimized);
  if (desktop_ != nullptr) minimising_.start(kTimeToMinimise);
}

// Qt believes its own request, so the desktop is asked.
void PopupWindow::HideUnlessMinimised() {
  if (is_up_ || !window_.isVisible()) return;
  const std::optional<desktop::Window> seen = desktop_->Describe(Id());
  if (!seen || seen->minimised || !seen->visible) return;
  if (KXFmxHasHookLibrary() || HasTray()) {
    window_.hide();
  } else {
    on_restore(PopupReason::kOrdinary);
  }
}

void PopupWindow::Hide() {
  if (!HasTray()) return Minimise();
  is_up_ = false;
  window_.hide();
}

KXWindow PopupWindow::UsersWindow() const {
  if (desktop_ == nullptr) return 0;
  const bool is_known = is_up_ && users_window_ != 0 && desktop_->ActiveWindow() == Id();
  return is_known ? users_window_ : KXFmxFindTargetWindow();
}

KXWindow PopupWindow::Target() const {
  if (desktop_ == nullptr) return 0;
  const KXWindow target = UsersWindow();
  // Under Wayland the window in use may be one that X cannot see, and the first behind it a
  // stranger.
  return !desktop_->IsWayland() || target == active_at_popup_ ? target : 0;
}

KXWindow PopupWindow::TargetOfPaste() {
  if (desktop_ == nullptr) return 0;
  const KXWindow meant = std::exchange(users_window_, 0);
  const std::optional<desktop::Window> seen = desktop_->Describe(meant);
  const bool is_minimised = seen && seen->minimised;
  const bool is_in_view = seen && seen->visible && !is_minimised;
  // Many programs only hide a window that is closed.
  const bool has_closed = meant != 0 && !is_in_view && !is_minimised;
  if (has_closed) return 0;
  if (desktop_->IsWayland()) return Target();
  if (is_in_view) return meant;
  // What lies behind this window is the user's choice only while the user looks at both.
  return desktop_->ActiveWindow() == Id() ? Target() : 0;
}

// The events may come late, so the desktop is asked where the focus is now.
void PopupWindow::FollowUser(Qt::ApplicationState state) {
  const bool is_here = desktop_->ActiveWindow() == Id();
  if (state != Qt::ApplicationActive) {
    user_is_elsewhere_ |= is_up_ && !is_here;
  } else if (is_here && std::exchange(user_is_elsewhere_, false)) {
    const bool has_closed = users_window_ != 0 && !desktop_->Describe(users_window_);
    if (!has_closed) users_window_ = KXFmxFindTargetWindow();
  }
}

void PopupWindow::WaitUntilKeysAreUp() const {
  if (desktop_ != nullptr) desktop_->WaitForKeysUp();
}

bool PopupWindow::nativeEventFilter(const QByteArray& type, void* message, qintptr*) {
  if (type != "xcb_generic_event_t") return false;
  const std::optional<desktop::PopupMessage> popup = desktop_->ReadPopupMessage(message);
  if (!popup) return false;

  // Qt is in the middle of reading its events here.
  const bool is_restored = popup->command == desktop::PopupCommand::kRestore;
  if (is_restored && once_exposed_ == OnceExposed::kMinimise) once_exposed_ = OnceExposed::kNothing;
  QMetaObject::invokeMethod(
      this, [this, popup] { Guarded([&] { Receive(*popup); }); }, Qt::QueuedConnection);
  return true;
}

void PopupWindow::Receive(const desktop::PopupMessage& message) {
  if (message.command == desktop::PopupCommand::kClose) return on_close();
  key_time_ = message.time;

  const bool is_hot_key = message.reason == desktop::PopupReason::kHotKey;
  if (message.command == desktop::PopupCommand::kMinimise &&
      QApplication::activeModalWidget() == nullptr) {
    // Right after Escape the desktop may still show the window, and the key is to bring it back.
    if (!is_up_) return on_restore(PopupReason::kHotKey);
    on_minimise();
    return AnswerHotKey();
  }
  // A hot key may ask to minimise although a question is in front, as the desktop learns of that
  // late. Then it is as if it had asked to restore.
  if (message.command != desktop::PopupCommand::kRestore && !is_hot_key) return;
  // The hot key closes a message that is in front: it has been read, and asks nothing.
  const auto* text = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
  if (is_hot_key && text != nullptr && text->isActiveWindow() && text->buttons().size() == 1) {
    text->buttons().front()->click();
  }
  if (QWidget* question = QApplication::activeModalWidget()) {
    if (is_hot_key && answers_question && answers_question()) {
      question->close();
      return on_restore(PopupReason::kHotKey);
    }
    KXFmxResetPopupRequest();
    return BringForward(*question);
  }
  switch (message.reason) {
    case desktop::PopupReason::kHotKey:
      return on_restore(PopupReason::kHotKey);
    case desktop::PopupReason::kRequest:
      return on_restore(PopupReason::kRequest);
    case desktop::PopupReason::kActivateOnly:
      if (is_up_) return BringUp();
      [[fallthrough]];
    default:
      return on_restore(PopupReason::kOrdinary);
  }
}

bool PopupWindow::eventFilter(QObject* /*window*/, QEvent* event) {
  const QEvent::Type type = event->type();
  if (type == QEvent::Expose && window_.windowHandle()->isExposed()) {
    const bool is_to_wait = once_exposed_ == OnceExposed::kMinimise;
    StopAwaitingExposure();
    if (is_to_wait) Minimise();
  } else if (type == QEvent::WindowStateChange && event->spontaneous()) {
    QMetaObject::invokeMethod(
        this, [this] { Guarded([this] { FollowWindowManager(); }); }, Qt::QueuedConnection);
  } else if ((type == QEvent::WindowBlocked || type == QEvent::WindowUnblocked) &&
             desktop_ != nullptr) {
    desktop_->SetEnabled(Id(), type == QEvent::WindowUnblocked);
  }
  return false;
}

// Qt also hears, late, of the changes that this class has made itself. Only a state that the
// desktop has now, and that differs from ours, is the user's doing, and not while the window
// manager has still to put the window away.
void PopupWindow::FollowWindowManager() {
  const std::optional<desktop::Window> seen =
      desktop_ != nullptr ? desktop_->Describe(Id()) : std::nullopt;
  const bool minimised = window_.isMinimized();
  if (once_exposed_ == OnceExposed::kMinimise || !window_.isVisible() ||
      (seen && seen->minimised != minimised))
    return;

  if (minimised && is_up_) {
    is_up_ = false;
    on_minimised();
  } else if (!minimised && !is_up_ && !minimising_.isActive()) {
    on_restore(PopupReason::kOrdinary);
  }
}

}  // namespace gui
