// Small services for any widget: its number, the focus when it is switched off, sizes in
// characters, the wait cursor, and a guard for code that Qt calls.
#pragma once

#include <QFont>
#include <functional>

class QWidget;

namespace gui {

// A control's number chooses its page of help, and lets tests find it.
void SetControlId(QWidget* control, int id);
// That of the control or of the nearest parent that has one; 0 when none has.
int ControlId(const QWidget* control);
QWidget* FindControl(const QWidget* window, int id);
template <typename Control>
Control* FindControl(const QWidget* window, int id) {
  return dynamic_cast<Control*>(FindControl(window, id));
}

// Sizes follow the widget's font.
int Characters(const QWidget* widget, double count);
int Lines(const QWidget* widget, double count);
QFont Scaled(QFont font, double factor, bool bold = false);
// For the least width of a part of a window. Where letters are large and the screen is small, that
// lacks room for so many, and the part gets its share of the screen.
int LeastWidth(const QWidget* widget, double characters, double share = 1);
// What a window may be wide at most, beside its frame.
int RoomOnScreen(const QWidget* widget);
// Of a window whose frame has room for the whole title beside its icon and buttons.
int WidthForTitle(const QWidget* window);

class WaitCursor {
 public:
  WaitCursor();
  ~WaitCursor();
  WaitCursor(const WaitCursor&) = delete;
  WaitCursor& operator=(const WaitCursor&) = delete;
};

// No exception may leave a slot or an event handler. This runs the work and shows the error dialog
// for whatever it throws.
void Guarded(const std::function<void()>& work);

}  // namespace gui

// A control that has the focus first hands it to `focus`, or to the next control without one.
void KXMfcEnableDlgItem(QWidget* control, bool enable, QWidget* focus = nullptr);
