/*
 * Builds the column of buttons and the items of the box's context menu from the same calls, so
 * that a command has one state in both. A click on a button triggers the item, and the item runs
 * the work; a command with a menu opens it from either place.
 */
#include "apps/zelsetup/controls/line_commands.h"

#include <QMenu>
#include <QPushButton>

#include "apps/zelsetup/controls/info_area.h"
#include "apps/zelsetup/controls/line_box.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"

namespace zelsetup {

LineCommands::LineCommands(KXCAddrLineBox& box, KXCInfoArea& info_area)
    : box_(box), info_area_(info_area), context_menu_(new QMenu(&box)) {
  box.SetContextMenu(context_menu_);
  addStretch();
}

const LineCommands::Command& LineCommands::Create(const Names& names) {
  auto* button = info_area_.Bound(new QPushButton(gui::QtText(names.button)), names.id, names.help);
  // The stretch from the constructor has to stay last, so what is added goes in just before it.
  insertWidget(count() - 1, button);
  return commands_[names.id] = {button, context_menu_->addAction(gui::QtText(names.item))};
}

void LineCommands::Add(const Names& names, const std::function<void()>& work) {
  const auto& [button, item] = Create(names);
  connect(button, &QPushButton::clicked, item, &QAction::trigger);
  connect(item, &QAction::triggered, this, [work] { gui::Guarded(work); });
}

void LineCommands::Add(const Names& names, QMenu* menu) {
  const auto& [button, item] = Create(names);
  button->setMenu(menu);
  item->setMenu(menu);
}

void LineCommands::AddGap() {
  context_menu_->addSeparator();
  insertSpacing(count() - 1, gui::Lines(&box_, 0.5));
}

void LineCommands::Enable(int id, bool enabled) {
  // An id that was not added makes at() throw.
  const auto& [button, item] = commands_.at(id);
  KXMfcEnableDlgItem(button, enabled, &box_);
  item->setEnabled(enabled);
}

}  // namespace zelsetup
