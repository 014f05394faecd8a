// The editor's help, and the ways to it that begin at a control: "What's This?", and the help keys
// inside dialogs.
#pragma once

#include <QObject>

#include "gui/framework/qt/help.h"

class QKeyEvent;

namespace zelsetup {

class ContextHelp : public QObject, public gui::Help {
 public:
  ContextHelp();

  // The next click, or Enter, opens the page of its control.
  void EnterWhatsThisMode();
  // The control's own page, or that of the page or dialog on which it stands.
  void ShowFor(const QWidget* control);

  bool suspended = false;  // while a control takes raw keys

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
  bool TakesKey(QWidget& control, const QKeyEvent& key);
};

}  // namespace zelsetup
