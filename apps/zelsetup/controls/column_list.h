// The lists of the dataset manager and its dialogs: rows of plain texts under named columns.
#pragma once

#include <initializer_list>
#include <string_view>

#include "gui/framework/base/texts.h"
#include "gui/framework/qt/list_view.h"

namespace zelsetup {

class ColumnList : public CListCtrlEx {
 public:
  // The name is for screen readers. The list asks for room for so many rows, and can do with less.
  ColumnList(gui::TextId name, std::initializer_list<gui::TextId> columns, int rows);

  QTreeWidgetItem* Append(std::initializer_list<std::string_view> texts);
  QTreeWidgetItem* Prepend(std::initializer_list<std::string_view> texts);

  // A row is known by its first text. Empty when none is selected.
  std::string SelectedKey() const;
  void Select(std::string_view key);

  QSize sizeHint() const override;
  QSize minimumSizeHint() const override;

 protected:
  void focusInEvent(QFocusEvent* event) override;

 private:
  QTreeWidgetItem* Insert(int row, std::initializer_list<std::string_view> texts);
  int HeightOf(int rows) const;

  const int wanted_rows_;
};

}  // namespace zelsetup
