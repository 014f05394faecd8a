// A list with columns that says in its middle why it is empty. The last column takes the spare
// room.
#pragma once

#include <QTreeWidget>

namespace gui {

// For any item view's paintEvent: quiet, wrapped text in the middle of its viewport.
void PaintEmptyText(QAbstractScrollArea* view, const QString& text);

}  // namespace gui

class CListCtrlEx : public QTreeWidget {
 public:
  explicit CListCtrlEx(QWidget* parent = nullptr);

  void SetEmptyText(const QString& text);
  // In pixels; 0 gives rows of one and a half lines.
  void SetRowHeight(int height);
  int RowHeight() const;
  // The new width, or -1 when there is no such column.
  int AutoSizeColumn(int column);
  void AutoSizeColumns();

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  QString empty_text_;
  int row_height_ = 0;
};
