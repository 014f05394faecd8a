/*
 * Builds a tree widget used as a flat table, where a row's first text is the key by which callers
 * know it. Append and Prepend both go through Insert, which converts the texts and hands the new
 * item to the tree. SelectedKey and Select carry a key out and back in, so a caller can restore a
 * selection without keeping item pointers.
 */
#include "apps/zelsetup/controls/column_list.h"

#include <QFocusEvent>
#include <QHeaderView>
#include <algorithm>

#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"

namespace zelsetup {

ColumnList::ColumnList(gui::TextId name, std::initializer_list<gui::TextId> columns, int rows)
    : wanted_rows_(rows) {
  QStringList labels;
  for (const gui::TextId column : columns) labels << gui::QtText(column);
  setHeaderLabels(labels);
  setAccessibleName(gui::QtText(name));
}

QTreeWidgetItem* ColumnList::Append(std::initializer_list<std::string_view> texts) {
  return Insert(topLevelItemCount(), texts);
}

QTreeWidgetItem* ColumnList::Prepend(std::initializer_list<std::string_view> texts) {
  return Insert(0, texts);
}

QTreeWidgetItem* ColumnList::Insert(int row, std::initializer_list<std::string_view> texts) {
  QStringList cells;
  for (const std::string_view text : texts) cells << gui::ToQt(text);
  auto* item = new QTreeWidgetItem(cells);
  insertTopLevelItem(row, item);
  return item;
}

std::string ColumnList::SelectedKey() const {
  const QList<QTreeWidgetItem*> selected = selectedItems();
  return selected.isEmpty() ? std::string() : gui::FromQt(selected.front()->text(0));
}

// An unknown key gives a null item, which leaves no current row. MatchFixedString ignores case,
// and of several matching rows the first is taken.
void ColumnList::Select(std::string_view key) {
  setCurrentItem(findItems(gui::ToQt(key), Qt::MatchFixedString).value(0));
}

// Without a selected row nothing would show that Tab has led here.
void ColumnList::focusInEvent(QFocusEvent* event) {
  CListCtrlEx::focusInEvent(event);
  const bool by_key =
      event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason;
  if (!by_key || topLevelItemCount() == 0) return;
  if (currentItem() == nullptr) setCurrentItem(topLevelItem(0));
  // A row can be current yet not selected, so this runs even when there was a current row.
  currentItem()->setSelected(true);
}

int ColumnList::HeightOf(int rows) const {
  return header()->sizeHint().height() + rows * RowHeight() + 2 * frameWidth();
}

QSize ColumnList::sizeHint() const { return {gui::Characters(this, 60), HeightOf(wanted_rows_)}; }

QSize ColumnList::minimumSizeHint() const {
  // A list that wants 8 rows settles for 3; one that wants 2 keeps both.
  return {gui::Characters(this, 44), HeightOf(std::min(wanted_rows_, 3))};
}

}  // namespace zelsetup
