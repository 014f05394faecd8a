// The final address: a field for each line, and the extra data on a tab of their own. Its minimum
// size is what its rows need. Enter is left to the window.
#pragma once

#include <QWidget>
#include <functional>
#include <string>
#include <vector>

#include "apps/zelfind/engine/univ_state.h"

class CResultWnd : public QWidget {
 public:
  explicit CResultWnd(QWidget* parent = nullptr);

  void Update(const CUnivState& state);
  // One for each line of the layout, as it is to be pasted.
  std::vector<std::string> GetLineTexts();
  // At the caret; does nothing unless the control is one of the fields.
  void SplitLine(QWidget* control);
  void ToggleAddenzaView();
  // None beyond the ends. A control from elsewhere stands before the first, or behind the last.
  QWidget* GetNextControl(QWidget* control, int step) const;
  void FocusFirstLine();

  // The requests of CUnivInterface. New states may arrive within the last two. They throw nothing.
  std::function<void(int line, const std::string& text)> on_line_change;
  std::function<bool(int line, int position, bool forced)> on_split;
  std::function<bool(int line, int& join_position, bool forced)> on_join;
};
