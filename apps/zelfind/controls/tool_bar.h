// The tool bar: the window's commands for navigation, engines and layout, and the box of data sets.
// The window enables and checks the commands, which its menus share.
#pragma once

#include <QComboBox>
#include <QToolBar>
#include <functional>

#include "apps/zelfind/engine/univ_state.h"
#include "gui/framework/qt/commands.h"

// The data sets by name, each with its flag.
class KXCComboBox : public QComboBox {
 public:
  // Lines of CUnivState::data_sets. The selection stays with its data set.
  void Fill(const std::vector<std::string>& data_sets);
  void SelectKey(const std::string& code);
  std::string SelectedKey() const;

  // On a small screen long names are cut.
  QSize minimumSizeHint() const override;

 private:
  std::vector<std::string> data_sets_;
};

class KXCToolBar : public QToolBar {
 public:
  // The commands are those of apps/zelfind/commands.h.
  KXCToolBar(const gui::Commands& commands, bool select_database, bool select_layout,
             QWidget* parent = nullptr);

  void UpdateFromState(const CUnivState& state);

  std::function<void(const std::string& code)> on_data_set;

 private:
  void AddDataSetBox();

  QList<QAction*> engines_;  // with the separator before them
  QAction* behind_engines_ = nullptr;
  KXCComboBox* data_sets_ = nullptr;
};
