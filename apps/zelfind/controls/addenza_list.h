// The second tab of the final address: its extra data, and below them the buttons that page through
// the alternatives of each group.
#pragma once

#include <QWidget>
#include <vector>

#include "apps/zelfind/controls/addenza_lines.h"

class CListCtrlEx;
class QCheckBox;
class QFormLayout;
class QLabel;
class QToolButton;

class CAddenzaListCtrl : public QWidget {
 public:
  CAddenzaListCtrl();

  // Pages and ticks stay when the lines are the same as before.
  void Rebuild(std::vector<CAddenzaLine> lines);
  std::string GetReturnText(size_t line) const;
  // In the order of the Tab key; the list is the first.
  std::vector<QWidget*> Controls() const;

 private:
  struct Pager {
    size_t group;
    QToolButton *previous, *next;
    QLabel* counter;
    QCheckBox* returned;
  };

  void AddPager(size_t group);
  void TurnPage(size_t group, int step);
  void ShowPages();

  CListCtrlEx* list_;
  QFormLayout* pager_rows_;
  std::vector<CAddenzaLine> lines_;
  std::vector<CAddenzaGroup> groups_;
  std::vector<Pager> pagers_;
};
