// The final address: a field for each line, and the extra data on a tab of their own. Its minimum
// size is what its rows need. Enter is left to the window.
#pragma once

#include <QWidget>
#include <functional>
#include <string>
#include <vector>

#include "apps/zelfind/engine/univ_state.h"

class CAddenzaListCtrl;
class KXCAddressEdit;
class QFormLayout;
class QLabel;
class QTabWidget;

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
  // What was typed or pasted into a line had no room there. If the line is changed all the same,
  // the next state is on its way.
  std::function<void(int longest, bool is_changed)> on_line_full;

 protected:
  void showEvent(QShowEvent* event) override;

 private:
  struct XLine {
    QLabel* caption;
    KXCAddressEdit* edit;
    int line = 0;  // of the layout, where lines of extra data count too
  };

  void SetRowCount(size_t count);
  void UpdateRow(size_t row, const XLayoutInfo& layout, int line, const std::string& value);
  bool ShowsAddenza() const;
  void FocusView();
  void FocusRow(size_t row, int caret);
  void LineChanged(size_t row);
  void JoinLines(size_t row);
  bool TakeKey(size_t row, int key);

  QTabWidget* tabs_;
  QFormLayout* form_;
  CAddenzaListCtrl* addenza_;
  std::vector<XLine> rows_;
  std::vector<bool> is_addenza_;  // for each line of the layout
  char first_character_ = ' ';    // of the first row, as last reported
};
