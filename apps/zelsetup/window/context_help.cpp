/*
 * Watches the events of the whole application through a filter on qApp, and turns "What's This?"
 * clicks and help keys into pages of help. Each way ends in ShowFor, which looks for the nearest
 * number with a topic.
 */
#include "apps/zelsetup/window/context_help.h"

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QWhatsThis>

#include "apps/zelsetup/window/help_topics.h"
#include "gui/framework/qt/controls.h"

namespace zelsetup {

ContextHelp::ContextHelp() : Help(":/zelsetup/help", kHelpTopics) {
  qApp->installEventFilter(this);
}

void ContextHelp::EnterWhatsThisMode() {
  QWhatsThis::enterWhatsThisMode();
  // The newest filter is asked first, and Qt's own would end the mode at any key.
  qApp->installEventFilter(this);
}

// A field without a row in kHelpTopics, standing on page 104, leads to "pasting.md". With no match
// up to the outermost window, or without a control, the contents are shown.
void ContextHelp::ShowFor(const QWidget* control) {
  for (; control != nullptr; control = control->parentWidget()) {
    const int id = gui::ControlId(control);
    if (std::ranges::count(kHelpTopics, id, &gui::HelpTopic::context) != 0) return Show(id);
  }
  ShowContents();
}

bool ContextHelp::eventFilter(QObject* receiver, QEvent* event) {
  if (!receiver->isWidgetType()) return false;
  auto* control = static_cast<QWidget*>(receiver);
  switch (event->type()) {
    case QEvent::WhatsThis:
      QWhatsThis::leaveWhatsThisMode();
      ShowFor(control);
      [[fallthrough]];
    // Accepting the query tells Qt that there is help at this place.
    case QEvent::QueryWhatsThis:
      event->accept();
      return true;
    case QEvent::KeyPress:
      return TakesKey(*control, static_cast<QKeyEvent&>(*event));
    default:
      return false;
  }
}

bool ContextHelp::TakesKey(QWidget& control, const QKeyEvent& key) {
  const bool is_enter = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
  // Taken here, the key does not also press the button that has the focus.
  if (is_enter && QWhatsThis::inWhatsThisMode()) {
    QWhatsThis::leaveWhatsThisMode();
    ShowFor(&control);
    return true;
  }

  // The main window has commands for these. A control that records keys keeps them.
  const auto* dialog = qobject_cast<QDialog*>(control.window());
  const bool has_help = dialog != nullptr && gui::ControlId(dialog) != 0;
  if (key.key() != Qt::Key_F1 || !has_help || suspended) return false;
  // The modifiers must match exactly, so Ctrl+Shift+F1 does neither.
  if (key.modifiers() == Qt::ControlModifier) ShowFor(&control);
  if (key.modifiers() == Qt::ShiftModifier) EnterWhatsThisMode();
  return true;
}

}  // namespace zelsetup
