// A window's commands, from one table. Each becomes one QAction that serves menus, tool bar and
// context menu alike, and whose keys work wherever the focus is: a line edit would otherwise keep
// Ctrl+A, Ctrl+Z and others for itself.
#pragma once

#include <QObject>
#include <functional>
#include <map>
#include <span>

#include "gui/framework/base/texts.h"

class QAction;
class QMenu;
class QWidget;

namespace gui {

struct Command {
  int id;
  TextId text = {0, ""};
  const char* keys = "";  // "Ctrl+N; Ctrl+A"
  const char* icon = "";
  TextId tip = {0, ""};
};

// In a list of commands for a menu.
inline constexpr int kSeparator = 0;

class Commands : public QObject {
 public:
  // What `run` throws ends in the error dialog.
  Commands(QWidget* window, std::span<const Command> table, std::function<void(int id)> run);

  QAction* Action(int id) const { return actions_.at(id); }
  void Fill(QMenu* menu, std::initializer_list<int> ids) const;
  // While a control takes raw keys. The commands can still be clicked.
  void SuspendKeys(bool suspended);

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
  QWidget* window_;
  std::map<int, QAction*> actions_;
  bool keys_suspended_ = false;
};

}  // namespace gui
