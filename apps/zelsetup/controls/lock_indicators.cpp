/*
 * Names the locks that are on in a label. A filter on the whole application watches for the
 * moments at which a lock may have changed, and ShowLocks then reads them anew and rewrites the
 * text.
 */
#include "apps/zelsetup/controls/lock_indicators.h"

#include <QApplication>

#include "apps/zelsetup/texts.h"
#include "gui/framework/paste/forms_extension.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"
#include "platform/desktop/desktop.h"

namespace zelsetup {

LockIndicators::LockIndicators() {
  gui::SetControlId(this, kId);
  qApp->installEventFilter(this);
}

// A lock changes by a key, which may have been pressed in another program.
bool LockIndicators::eventFilter(QObject* receiver, QEvent* event) {
  // A key release reaches the QWindow before the widgets; counting it there reads the locks once
  // for each release.
  const bool may_have_changed =
      event->type() == QEvent::WindowActivate
          ? receiver == window()
          : event->type() == QEvent::KeyRelease && receiver->isWindowType();
  if (may_have_changed) ShowLocks();
  return false;
}

void LockIndicators::ShowLocks() {
  const desktop::Desktop::Locks locks = gui::TheDesktop().KeyLocks();
  QStringList names;
  if (locks.caps) names << gui::QtText(::text::kCapsLockOn);
  if (locks.num) names << gui::QtText(::text::kNumLockOn);
  if (locks.scroll) names << gui::QtText(::text::kScrollLockOn);
  setText(names.join("   "));
}

}  // namespace zelsetup
