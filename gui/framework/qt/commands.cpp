#include "gui/framework/qt/commands.h"

#include <QAction>
#include <QComboBox>
#include <QCoreApplication>
#include <QKeyEvent>
#include <QMainWindow>
#include <QMenu>
#include <QMenuBar>
#include <QProxyStyle>
#include <QStyleOption>

#include "gui/framework/base/app_common.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/text.h"

namespace gui {
namespace {

class MenuStyle : public QProxyStyle {
 public:
  explicit MenuStyle(QMenuBar* bar) : QProxyStyle(bar->style()->name()) { setParent(bar); }

  int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                QStyleHintReturn* details) const override {
    // A tap on Alt, and Esc in a menu, would give the keyboard to the menu bar, which does not show
    // it: what is typed next would be lost. Menus open by their underlined letters.
    if (hint == SH_MenuBar_AltKeyNavigation) return 0;
    // A menu that is taller than the screen would go on beside it.
    if (hint == SH_Menu_Scrollable) return 1;
    return QProxyStyle::styleHint(hint, option, widget, details);
  }

  // A menu adds the width of its keys to that of its texts. Qt's own style has added it by then, so
  // that the keys would lie beside a small screen.
  QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                         const QWidget* widget) const override {
    const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
    if (item == nullptr) return QProxyStyle::sizeFromContents(type, option, contents, widget);
    QStyleOptionMenuItem text = *item;
    text.reservedShortcutWidth = 0;
    return QProxyStyle::sizeFromContents(type, &text, contents, widget);
  }
};

}  // namespace

Commands::Commands(QWidget* window, std::span<const Command> table, std::function<void(int)> run)
    : window_(window) {
  if (auto* main_window = qobject_cast<QMainWindow*>(window)) {
    main_window->menuBar()->setStyle(new MenuStyle(main_window->menuBar()));
  }
  for (const Command& command : table) {
    auto* action = new QAction(ToQt(CAppCommon::Instance().Branded(Pattern(command.text))), window);
    action->setIconText(WithoutMnemonic(action->text().section(u'\t', 0, 0)));
    action->setToolTip(QtText(command.tip));
    if (*command.keys != 0) action->setShortcuts(QKeySequence::listFromString(command.keys));
    if (*command.icon != 0) action->setIcon(Icon(command.icon));
    connect(action, &QAction::triggered, this,
            [run, id = command.id] { Guarded([&] { run(id); }); });

    // As the window's own, the keys work while the menu bar is hidden too.
    window->addAction(action);
    actions_[command.id] = action;
  }
  QCoreApplication::instance()->installEventFilter(this);
}

void Commands::Fill(QMenu* menu, std::initializer_list<int> ids) const {
  for (const int id : ids) {
    if (id == kSeparator) {
      menu->addSeparator();
    } else {
      menu->addAction(Action(id));
    }
  }
}

void Commands::SuspendKeys(bool suspended) {
  keys_suspended_ = suspended;
  for (const auto& [id, action] : actions_) {
    action->setShortcutContext(suspended ? Qt::WidgetShortcut : Qt::WindowShortcut);
  }
}

bool Commands::eventFilter(QObject* receiver, QEvent* event) {
  if (event->type() != QEvent::ShortcutOverride || !receiver->isWidgetType()) return false;
  const auto* control = static_cast<QWidget*>(receiver);
  // In the open list of a box, Esc closes it and Enter chooses: Qt does both upon this event, and
  // the window behind the list must get neither key.
  const bool is_open_list =
      control->window()->windowType() == Qt::Popup && !control->window()->inherits("QMenu");
  if (is_open_list) {
    // Alt closes it as it closes a menu. A hot key would not get past the open list, which has
    // taken the whole keyboard.
    auto* box = qobject_cast<QComboBox*>(control->window()->parentWidget());
    if (box != nullptr && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Alt) box->hidePopup();
    event->accept();
    return false;
  }
  if (keys_suspended_ || control->window() != window_) return false;

  const auto* key = static_cast<QKeyEvent*>(event);
  const QKeySequence pressed(
      QKeyCombination(key->modifiers() & ~Qt::KeypadModifier, Qt::Key(key->key())));
  for (const auto& [id, action] : actions_) {
    if (action->isEnabled() && action->shortcuts().contains(pressed)) {
      event->ignore();
      return true;
    }
  }
  return false;
}

}  // namespace gui
