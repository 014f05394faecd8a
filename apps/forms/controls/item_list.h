// What list boxes and combo boxes share. Their items stay in the program's kernel list: the model
// knows only how many there are, and fetches one when it is painted.
#pragma once

#include <QAbstractListModel>
#include <vector>

#include "apps/forms/controls/columns.h"
#include "apps/forms/controls/control.h"

class QLabel;
class QPainter;
class QStyleOptionViewItem;
class QAbstractItemDelegate;

namespace forms {

class ItemModel : public QAbstractListModel {
 public:
  ItemModel(QObject* parent, ItemFormatter formatter);

  void SetList(KXList* list);
  KXList* List() const { return list_; }
  int Count() const { return count_; }
  // Empty for an item that the list has lost since.
  std::string TextAt(int item) const;
  // The next item after `from` that begins with the character, round the end; else kNoItem.
  int Search(char character, int from) const;

  int rowCount(const QModelIndex& parent) const override { return parent.isValid() ? 0 : count_; }
  QVariant data(const QModelIndex& item, int role) const override;

 private:
  const ItemFormatter formatter_;
  KXList* list_ = nullptr;
  int count_ = 0;
};

class ItemList : public Control {
 public:
  // An index beyond the end selects the last item.
  virtual void SetList(KXList* list, int32_t selected);
  void SetColumns(std::span<const Column> columns);
  void SetTitle(std::string_view title);

  // `shown` has the item's place and state.
  virtual void PaintItem(QPainter& painter, const QStyleOptionViewItem& shown, int item);
  void PaintTitle(QPainter& painter, const QRect& area) const;

  QRect Extent(const Grid& grid) const override;
  void MoveTo(const QRect& place) override;
  QRect HoverArea() const override;
  void LetGo() override { SetList(nullptr, kNoItem); }

  ItemModel& items;

 protected:
  ItemList(const Request& request, Kind its_kind, QWidget& its_widget, ItemFormatter formatter);

  // It paints by PaintItem, and belongs to the widget.
  QAbstractItemDelegate* NewDelegate();
  int RowHeight() const;
  // From an item's edge to its text.
  int Padding() const;
  std::vector<Field> FieldsOf(const QString& line) const;
  void RepaintTitle();

  virtual int WidthInView() const = 0;
  virtual int ScrolledBy() const { return 0; }
  // For a list that marks parts of an item before the program has been asked.
  virtual void PrepareHighlight(Highlight&) const {}

 private:
  void PaintHighlights(QPainter& painter, const QRect& area, const std::vector<Field>& fields,
                       Highlight highlight);

  std::vector<Column> columns_;
  QLabel* title_ = nullptr;
};

// The height of an item in a list of this style.
int ItemHeight(uint32_t style);

}  // namespace forms
