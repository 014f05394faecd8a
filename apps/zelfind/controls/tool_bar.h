// The tool bar: the window's commands for navigation, engines and layout, and the box of data sets.
// The window enables and checks the commands, which its menus share.
#pragma once

#include <QToolBar>
#include <functional>

#include "apps/zelfind/engine/univ_state.h"
#include "gui/framework/qt/commands.h"

class KXCToolBar : public QToolBar {
 public:
  // The commands are those of apps/zelfind/commands.h.
  KXCToolBar(const gui::Commands& commands, bool select_database, bool select_layout,
             QWidget* parent = nullptr);

  void UpdateFromState(const CUnivState& state);

  std::function<void(const std::string& code)> on_data_set;
};
