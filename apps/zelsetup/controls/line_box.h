// The boxes in which the lines of a layout are arranged: a row for each line with its number, its
// width and its elements. They show and work a LineGrid, and ask the questions that go with it. A
// page fills its box once, gives it commands and a context menu, and reads the lines back.
#pragma once

#include <functional>
#include <optional>

#include "apps/zelsetup/controls/line_grid.h"
#include "gui/framework/qt/list_view.h"

class QLineEdit;
class QMenu;

class KXCAddrLineBox : public CListCtrlEx {
 public:
  static constexpr int kWidthEditId = 118;

  KXCAddrLineBox();

  void FillLines(std::vector<KXAddrLine> lines);
  // A width that is still being typed is taken first.
  const std::vector<KXAddrLine>& Lines();
  int LineCount() const { return grid_.EndRow(); }
  // It stays the caller's.
  void SetContextMenu(QMenu* menu) { context_menu_ = menu; }

  zelsetup::Place Current() const { return grid_.Current(); }
  void Select(zelsetup::Place place);
  // Null on the end marker.
  const KXAddrLine* CurrentLine() const;
  // Null in a gap.
  const KXAddrElem* CurrentElement() const { return grid_.ElementAt(Current()); }

  // These act on the current place as LineGrid's do. False after a refusal, which they explain.
  bool InsertLine();
  void DeleteLine();
  bool FixElement(KXAddrElem element);
  void RemoveCurrent();
  void EditWidth();

  // In the viewport.
  QRect EntryRect(zelsetup::Place place) const;

  // After the lines have changed; and after that or any other change of the current place.
  std::function<void()> on_change, on_select;
  // The page's last word before a dropped element takes the place of this one.
  std::function<bool(const KXAddrElem& replaced)> may_replace;

 protected:
  virtual QString EmptyLineText() const;
  // What stands behind the last line.
  virtual QString EndText() const;
  // The Delete key, and dragging out of the box.
  virtual void RemoveItem() { RemoveCurrent(); }
  void ShowLines();

  void drawRow(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override;
  void changeEvent(QEvent* event) override;
  void focusInEvent(QFocusEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;
  void scrollContentsBy(int dx, int dy) override;
  bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
  enum Column { kNumber, kWidth, kElements };

  int EntryWidth(zelsetup::Place place) const;
  QRect CellRect(int row, Column column) const;
  zelsetup::Place HitTest(QPoint point) const;
  void DrawEntry(QPainter& painter, zelsetup::Place place) const;
  void ScrollTo(zelsetup::Place place);
  void ShowSelection();
  void Changed();
  bool Conclude(zelsetup::LineGrid::Outcome outcome);
  bool Confirm(const QString& question);
  void Drop(QPoint point);
  void EndDrag();
  void EndWidthEdit(bool keep);

  zelsetup::LineGrid grid_;
  QMenu* context_menu_ = nullptr;
  QLineEdit* width_edit_;
  bool editing_width_ = false;
  // While the current element is held with the mouse: where it would be dropped.
  std::optional<zelsetup::Place> drop_target_;
};

class CAddenzaLineBox : public KXCAddrLineBox {
 public:
  void SetItemsAvailable(bool available);

  // The page's own command, which may warn first. It ends in RemoveCurrent.
  std::function<void()> on_remove_item;

 protected:
  QString EmptyLineText() const override { return {}; }
  QString EndText() const override;
  void RemoveItem() override { on_remove_item ? on_remove_item() : RemoveCurrent(); }

 private:
  bool items_available_ = true;
};
