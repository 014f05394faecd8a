// One of the two lists of CPickList: its rows, how they are drawn, and what the mouse does to them.
#pragma once

#include <QListView>
#include <functional>
#include <vector>

#include "apps/zelfind/engine/univ_state.h"

class CPickListBase : public QListView {
 public:
  // Each level is indented one step further; all results stand at the same depth.
  enum Kind { kLevels, kResults };
  explicit CPickListBase(Kind kind);

  // Nothing is selected afterwards.
  void Fill(std::vector<CSearchResult> entries, int depth);
  const std::vector<CSearchResult>& Entries() const { return entries_; }
  // -1 is none.
  int Selected() const;
  void Select(int row);
  int RowHeight() const;
  // The chevron, one click on which activates the row.
  QRect ExpandBox(int row) const;

  using QListView::keyPressEvent;
  using QListView::wheelEvent;

  bool click_lock = false;  // the list is about to be replaced
  bool hint_shown = false;
  QString empty_text;
  std::function<void()> on_click;  // after the selection has moved
  std::function<void(int row)> on_activate;

 protected:
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* click) override;
  void mouseDoubleClickEvent(QMouseEvent* click) override;
  // Dragging would move the selection without anybody hearing of it.
  void mouseMoveEvent(QMouseEvent*) override {}
  void mouseReleaseEvent(QMouseEvent*) override {}
  bool viewportEvent(QEvent* event) override;
  QSize viewportSizeHint() const override;

 private:
  class Rows;
  class Painter;
  struct Places {
    QRect box, icon, main, right, score;
  };

  void MeasureColumns();
  Places PlacesOf(int row, const QRect& whole) const;
  bool HasColumns(const CSearchResult& entry) const;
  QString MainText(const CSearchResult& entry) const;
  void PaintRow(QPainter& painter, int row, const QRect& whole) const;

  const Kind kind_;
  Rows* rows_;
  std::vector<CSearchResult> entries_;
  int depth_ = 0;
  QString right_sample_;  // as wide as the right-hand column
  bool has_scores_ = false;
  bool click_activated_ = false;
};
