/*
 * Helpers that work on any QWidget without a subclass: a number kept as a dynamic property and
 * found by walking the widget tree, sizes taken from the font and the screen, and guards for the
 * cursor and for exceptions. The sizes build on one another: LeastWidth caps what Characters gives
 * by what RoomOnScreen leaves, and WidthForTitle measures with a font from Scaled. Guarded sends
 * failures to CErrorLog, then opens its dialog.
 */
#include "gui/framework/qt/controls.h"

#include <QApplication>
#include <QScreen>
#include <QVariant>
#include <QWidget>
#include <algorithm>
#include <cmath>

#include "gui/framework/base/error_log.h"
#include "gui/framework/base/exception.h"
#include "kernel/error.h"

namespace gui {
namespace {

constexpr char kControlIdProperty[] = "controlId";

// Qt itself moves the focus to the next control when it is left to do so.
void HandFocusOver(const QWidget* control, QWidget* focus) {
  // The window's own focusWidget also names the control while the window is inactive, when
  // hasFocus would be false.
  if (focus != nullptr && control->window()->focusWidget() == control) focus->setFocus();
}

}  // namespace

void SetControlId(QWidget* control, int id) { control->setProperty(kControlIdProperty, id); }

int ControlId(const QWidget* control) {
  // The walk ends at a window even if that has a parent, so an unnumbered dialog gives 0 and not
  // its owner's number.
  for (; control != nullptr; control = control->isWindow() ? nullptr : control->parentWidget()) {
    if (const int id = control->property(kControlIdProperty).toInt()) return id;
  }
  return 0;
}

QWidget* FindControl(const QWidget* window, int id) {
  for (QWidget* control : window->findChildren<QWidget*>()) {
    if (control->property(kControlIdProperty).toInt() == id) return control;
  }
  return nullptr;
}

int Characters(const QWidget* widget, double count) {
  return static_cast<int>(std::lround(widget->fontMetrics().horizontalAdvance(u'x') * count));
}

int RoomOnScreen(const QWidget* widget) {
  constexpr double kBesideFrame = 0.95;
  return static_cast<int>(widget->screen()->availableSize().width() * kBesideFrame);
}

int LeastWidth(const QWidget* widget, double characters, double share) {
  const int margins = Characters(widget, 6);
  // With an x of 10 pixels and a screen of 1000, the room is (950 - 60) * 0.5 = 445 for a share of
  // one half: 40 characters get their 400 pixels, 60 get 445.
  const int room = static_cast<int>((RoomOnScreen(widget) - margins) * share);
  return std::min(Characters(widget, characters), room);
}

int WidthForTitle(const QWidget* window) {
  constexpr int kIconAndButtons = 18;
  const QFontMetrics bold(Scaled(window->font(), 1, true));
  return bold.horizontalAdvance(window->windowTitle()) + Characters(window, kIconAndButtons);
}

int Lines(const QWidget* widget, double count) {
  return static_cast<int>(std::lround(widget->fontMetrics().height() * count));
}

QFont Scaled(QFont font, double factor, bool bold) {
  // A font set in pixels reports a point size of -1, so it is scaled in its own unit.
  if (font.pointSizeF() > 0) {
    font.setPointSizeF(font.pointSizeF() * factor);
  } else {
    font.setPixelSize(static_cast<int>(std::lround(font.pixelSize() * factor)));
  }
  if (bold) font.setBold(true);
  return font;
}

WaitCursor::WaitCursor() { QApplication::setOverrideCursor(Qt::WaitCursor); }
WaitCursor::~WaitCursor() { QApplication::restoreOverrideCursor(); }

void Guarded(const std::function<void()>& work) {
  CErrorLog& log = CErrorLog::Instance();
  try {
    work();
    return;
  } catch (const COrvoException&) {
    // It is in the log already.
  } catch (const std::bad_alloc&) {
    // bad_alloc is itself a std::exception, so its handler has to stand before the general one.
    log.Report(kOutOfMemory);
  } catch (const std::exception& error) {
    log.Report(kNotPossible, error.what());
  }
  log.ShowErrorDialog();
}

}  // namespace gui

void KXMfcEnableDlgItem(QWidget* control, bool enable, QWidget* focus) {
  // This must come before setEnabled: once Qt has moved the focus off a disabled control, `focus`
  // would be ignored.
  if (!enable) gui::HandFocusOver(control, focus);
  control->setEnabled(enable);
}
