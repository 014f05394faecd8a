/*
 * A tree widget set up as a flat list, with rows of one height and a text painted over it while it
 * has no items. The height comes from RowHeight, which the EvenRows delegate asks whenever Qt
 * measures an item.
 */
#include "gui/framework/qt/list_view.h"

#include <QHeaderView>
#include <QPainter>
#include <QStyledItemDelegate>

#include "gui/framework/qt/colours.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"

namespace {

class EvenRows : public QStyledItemDelegate {
 public:
  explicit EvenRows(CListCtrlEx* list) : QStyledItemDelegate(list), list_(list) {}

  QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
    const int width = QStyledItemDelegate::sizeHint(option, index).width();
    // Two characters of extra width keep neighbouring columns apart when they are sized to their
    // contents.
    return {width + gui::Characters(list_, 2), list_->RowHeight()};
  }

 private:
  const CListCtrlEx* list_;
};

}  // namespace

void gui::PaintEmptyText(QAbstractScrollArea* view, const QString& text) {
  const QPalette& palette = view->palette();
  const int margin = Characters(view, 2);
  // Qt lets a widget be painted only during its paint event, so this must be called from there.
  QPainter painter(view->viewport());
  painter.setPen(QuietColour(palette.color(QPalette::Text), palette.color(QPalette::Base)));
  painter.drawText(view->viewport()->rect().adjusted(margin, 0, -margin, 0),
                   Qt::AlignCenter | Qt::TextWordWrap, text);
}

CListCtrlEx::CListCtrlEx(QWidget* parent)
    : QTreeWidget(parent), empty_text_(gui::QtText(text::kNoItems)) {
  setRootIsDecorated(false);
  // Qt then measures one row and takes its height for the rest, which holds because EvenRows gives
  // them the same one.
  setUniformRowHeights(true);
  setAllColumnsShowFocus(true);
  setItemDelegate(new EvenRows(this));
  header()->setSectionsMovable(false);
}

void CListCtrlEx::SetEmptyText(const QString& text) {
  empty_text_ = text;
  viewport()->update();
}

void CListCtrlEx::SetRowHeight(int height) {
  row_height_ = height;
  // Qt keeps the heights it has measured; a new layout makes it ask the delegate again.
  doItemsLayout();
}

// Worked out at each call, so it follows the font: a font 16 pixels high gives rows of 24.
int CListCtrlEx::RowHeight() const { return row_height_ > 0 ? row_height_ : gui::Lines(this, 1.5); }

int CListCtrlEx::AutoSizeColumn(int column) {
  if (column < 0 || column >= columnCount()) return -1;
  resizeColumnToContents(column);
  return columnWidth(column);
}

void CListCtrlEx::AutoSizeColumns() {
  for (int column = 0; column < columnCount(); ++column) AutoSizeColumn(column);
}

void CListCtrlEx::paintEvent(QPaintEvent* event) {
  QTreeWidget::paintEvent(event);
  // Painted after the base class, whose background would otherwise cover the text.
  if (topLevelItemCount() == 0) gui::PaintEmptyText(this, empty_text_);
}
