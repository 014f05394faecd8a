// A window that waits in the background and is popped up by hot keys and zelshow. This is its end
// of that channel, and all that it must know of the desktop to come and go. One rule holds on every
// desktop: a window that could not be brought back is never put away.
#pragma once

#include <QAbstractNativeEventFilter>
#include <QObject>
#include <QTimer>
#include <functional>

#include "gui/framework/paste/forms_extension.h"

class QWidget;

namespace desktop {
class Desktop;
struct PopupMessage;
}  // namespace desktop

namespace gui {

enum class PopupReason { kOrdinary = 0, kHotKey = 1, kRequest = 2 };

class PopupWindow : public QObject, private QAbstractNativeEventFilter {
 public:
  // Registers the window with the hook library, for as long as this lives.
  explicit PopupWindow(QWidget& window);
  ~PopupWindow() override;

  // Puts the window into its state of waiting. False when it has to stay up.
  bool StartWaiting();
  // In front, on the present workspace and with the focus.
  void BringUp();
  // The same after the window was put away to work in that one. A user who has left that one for a
  // third window stays there: this one then waits on show, without the focus.
  void BringBackFrom(KXWindow window);
  void Minimise();
  // Into the tray; without one the window is minimised.
  void Hide();
  bool IsUp() const { return is_up_; }
  bool CanBePutAway() const;

  // The window that the user works in or, in this one, was last in. Another that has come to lie
  // behind this one since is not meant.
  KXWindow UsersWindow() const;
  // The window to go back to: the user's, if typing can reach it. 0 when there is none.
  KXWindow Target() const;
  // The user's window. 0 once after that has closed: another is not the user's choice until the
  // user has been told.
  KXWindow TargetOfPaste();
  // A key that is still down would go on repeating in the window that gets the focus next.
  void WaitUntilKeysAreUp() const;

  // What the hook library asks for, and what the user has already done through the window manager.
  // The first three are expected to call the functions above.
  std::function<void(PopupReason)> on_restore;
  std::function<void()> on_minimise, on_close, on_minimised;
  // Whether what a hot key asks for answers the open dialog, which then goes.
  std::function<bool()> answers_question;

 protected:
  bool eventFilter(QObject* window, QEvent* event) override;

 private:
  bool nativeEventFilter(const QByteArray& type, void* message, qintptr* result) override;
  void Receive(const desktop::PopupMessage& message);
  void AnswerHotKey();
  void BringForward(QWidget& window);
  // What is still to be done when the desktop has begun to show the window.
  enum class OnceExposed { kNothing, kMinimise, kAcceptFocus };
  void AwaitExposure(OnceExposed then);
  // The window accepts the focus in any case, and is no longer to be minimised.
  void StopAwaitingExposure();
  void FollowWindowManager();
  void FollowUser(Qt::ApplicationState state);
  void HideUnlessMinimised();
  bool HasWindowManager() const;
  KXWindow Id() const;

  QWidget& window_;
  desktop::Desktop* const desktop_;  // none unless the windows are those of X
  bool is_up_ = false;
  OnceExposed once_exposed_ = OnceExposed::kNothing;
  QTimer minimising_;      // runs while the window manager has time to do that
  uint32_t key_time_ = 0;  // of the press that asked for the pop-up under way
  KXWindow active_at_popup_ = 0;
  KXWindow users_window_ = 0;       // see TargetOfPaste
  bool user_is_elsewhere_ = false;  // while this window is up
};

bool HasTray();

}  // namespace gui
