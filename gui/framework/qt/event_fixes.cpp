#include "gui/framework/qt/event_fixes.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QKeyEvent>
#include <QPlainTextEdit>
#include <QTextEdit>
#include <QWindow>
#include <utility>

#include "gui/framework/qt/placement.h"

namespace gui {
namespace {

// On X, Qt gives the focus to any window that is clicked. When a dialog blocks that, all keys would
// be lost.
class BlockedWindows : public QObject {
 public:
  using QObject::QObject;

  bool eventFilter(QObject* receiver, QEvent* event) override {
    const bool is_blocked = event->type() == QEvent::WindowBlocked;
    if (!is_blocked && event->type() != QEvent::WindowUnblocked) return false;
    if (auto* window = qobject_cast<QWindow*>(receiver)) {
      window->setFlag(Qt::WindowDoesNotAcceptFocus, is_blocked);
    }
    return false;
  }
};

class WindowSizes : public QObject {
 public:
  using QObject::QObject;

  bool eventFilter(QObject* receiver, QEvent* event) override {
    if (event->type() != QEvent::Show || event->spontaneous()) return false;
    auto* window = qobject_cast<QWidget*>(receiver);
    const bool has_frame = window != nullptr && (window->windowType() == Qt::Window ||
                                                 window->windowType() == Qt::Dialog);
    if (has_frame) FitIntoScreen(*window);
    return false;
  }
};

// Of the two keys that open a context menu, Qt knows only Menu on X. Controls that record keys take
// both.
class ContextMenuKey : public QObject {
 public:
  using QObject::QObject;

  bool eventFilter(QObject* receiver, QEvent* event) override {
    if (event->type() != QEvent::KeyPress || !receiver->isWindowType()) return false;
    const auto* key = static_cast<QKeyEvent*>(event);
    QWidget* control = QApplication::focusWidget();
    const bool is_meant = key->key() == Qt::Key_F10 && key->modifiers() == Qt::ShiftModifier;
    if (!is_meant || control == nullptr || QApplication::activePopupWidget() != nullptr) {
      return false;
    }
    QKeyEvent question(QEvent::ShortcutOverride, key->key(), key->modifiers());
    question.ignore();
    QCoreApplication::sendEvent(control, &question);
    if (question.isAccepted()) return false;

    QContextMenuEvent menu(QContextMenuEvent::Keyboard, {}, {});
    QCoreApplication::sendEvent(receiver, &menu);
    return true;
  }
};

// A key that is held comes as releases and presses, each pair at one time. Qt sees that only if the
// press is already there when it handles the release, and calls it a new press otherwise.
class HeldKeys : public QObject {
 public:
  using QObject::QObject;

  bool eventFilter(QObject* receiver, QEvent* event) override {
    const bool is_press = event->type() == QEvent::KeyPress;
    if (!receiver->isWindowType() || (!is_press && event->type() != QEvent::KeyRelease)) {
      return false;
    }
    const auto& key = *static_cast<QKeyEvent*>(event);
    const Stroke stroke = {key.timestamp(), key.nativeScanCode()};
    if (!is_press) last_release_ = stroke;
    if (!is_press || key.isAutoRepeat() || stroke.first == 0 || stroke != last_release_) {
      return false;
    }
    QKeyEvent held(QEvent::KeyPress, key.key(), key.modifiers(), key.nativeScanCode(),
                   key.nativeVirtualKey(), key.nativeModifiers(), key.text(), true);
    held.setTimestamp(key.timestamp());
    QCoreApplication::sendEvent(receiver, &held);
    event->setAccepted(held.isAccepted());
    return true;
  }

 private:
  using Stroke = std::pair<quint64, quint32>;  // time and key
  Stroke last_release_;
};

// Qt's fields write the letter of a menu key that no menu has. A field that records keys takes no
// input methods, and gets them all.
class MenuLetters : public QObject {
 public:
  using QObject::QObject;

  bool eventFilter(QObject* receiver, QEvent* event) override {
    if (event->type() != QEvent::KeyPress) return false;
    const auto* field = qobject_cast<QWidget*>(receiver);
    const auto& key = *static_cast<QKeyEvent*>(event);
    return field != nullptr && field->testAttribute(Qt::WA_InputMethodEnabled) &&
           key.modifiers() == Qt::AltModifier && !key.text().isEmpty() && key.text()[0].isPrint();
  }
};

// When selected text is drawn out of its box quickly, Qt begins one drag after another, and nothing
// else can be done. So a press ends the selection, and there is nothing to drag.
class TextDrags : public QObject {
 public:
  using QObject::QObject;

  bool eventFilter(QObject* receiver, QEvent* event) override {
    if (event->type() != QEvent::MouseButtonPress) return false;
    const auto* press = static_cast<QMouseEvent*>(event);
    if (press->button() != Qt::LeftButton || press->modifiers() != Qt::NoModifier) return false;
    EndSelection(qobject_cast<QTextEdit*>(receiver->parent()));
    EndSelection(qobject_cast<QPlainTextEdit*>(receiver->parent()));
    return false;
  }

 private:
  template <typename Box>
  static void EndSelection(Box* box) {
    if (box == nullptr) return;
    QTextCursor cursor = box->textCursor();
    cursor.clearSelection();
    box->setTextCursor(cursor);
  }
};

}  // namespace

void FixEvents(QApplication& application) {
  application.installEventFilter(new BlockedWindows(&application));
  application.installEventFilter(new WindowSizes(&application));
  application.installEventFilter(new ContextMenuKey(&application));
  application.installEventFilter(new TextDrags(&application));
  application.installEventFilter(new HeldKeys(&application));
  application.installEventFilter(new MenuLetters(&application));
}

}  // namespace gui
