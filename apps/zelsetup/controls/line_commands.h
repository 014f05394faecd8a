// The column of buttons beside a box of lines. Each command is also an item of the box's context
// menu.
#pragma once

#include <QVBoxLayout>
#include <functional>
#include <map>

#include "gui/framework/base/texts.h"

class KXCAddrLineBox;
class KXCInfoArea;
class QAction;
class QMenu;
class QPushButton;

namespace zelsetup {

class LineCommands : public QVBoxLayout {
 public:
  struct Names {
    int id;
    gui::TextId button, item, help;
  };

  LineCommands(KXCAddrLineBox& box, KXCInfoArea& info_area);

  void Add(const Names& names, const std::function<void()>& work);
  // A command that only opens a menu, which stays the caller's.
  void Add(const Names& names, QMenu* menu);
  void AddGap();

  // A button that is switched off hands the focus to the box.
  void Enable(int id, bool enabled);

 private:
  struct Command {
    QPushButton* button;
    QAction* item;
  };
  const Command& Create(const Names& names);

  KXCAddrLineBox& box_;
  KXCInfoArea& info_area_;
  QMenu* context_menu_;
  std::map<int, Command> commands_;
};

}  // namespace zelsetup
