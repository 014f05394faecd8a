/*
 * Feeds a list widget from a kernel list and paints its items and title. ItemModel fetches an
 * item's text by index. The delegate sends a row to ItemList::PaintItem, which lays the text out
 * as fields, draws them, and then asks the program by message which stretches to draw again in
 * other colours. The title is a separate label that shares the field layout, so it needs its own
 * repaint when the columns or the sideways scroll change. SetList has to replace the model's list
 * before it selects, because the index is limited by the new count.
 */
#include "apps/forms/controls/item_list.h"

#include <QLabel>
#include <QPainter>
#include <QStyledItemDelegate>
#include <algorithm>

#include "apps/forms/form_window.h"
#include "apps/forms/metrics.h"
#include "apps/forms/run_loop.h"
#include "gui/framework/qt/colours.h"
#include "gui/framework/qt/text.h"
#include "kernel/list.h"
#include "kernel/text/scanning.h"

namespace forms {
namespace {

// A callback that never stops asking for more must not stop the painting.
constexpr uint16_t kMostHighlights = 1000;

class ItemPainter : public QStyledItemDelegate {
 public:
  explicit ItemPainter(ItemList& list) : QStyledItemDelegate(&list.widget), list_(list) {}

  void paint(QPainter* painter, const QStyleOptionViewItem& option,
             const QModelIndex& item) const override {
    // PaintItem changes the font and the pen, and the view goes on using this painter for the next
    // row.
    painter->save();
    list_.PaintItem(*painter, option, item.row());
    painter->restore();
  }
  QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override {
    // Only the height is meant: the width of 1 does not measure the text.
    return {1, ItemHeight(list_.bits)};
  }

 private:
  ItemList& list_;
};

class ListTitle : public QLabel {
 public:
  // The label is a child of the canvas and not of the list, because it lies outside the list's
  // rectangle. Plain text keeps Qt from reading markup in a title.
  explicit ListTitle(const ItemList& list) : QLabel(list.form.window->canvas), list_(list) {
    setTextFormat(Qt::PlainText);
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    list_.PaintTitle(painter, rect());
  }

 private:
  const ItemList& list_;
};

// TextDontClip lets a field run past the area, so any cutting is left to the painter's clip.
// Drawing the same fields again therefore puts each glyph exactly where it was.
void PaintFields(QPainter& painter, const QRect& area, const std::vector<Field>& fields) {
  for (const Field& field : fields) {
    painter.drawText(area.translated(field.x, 0),
                     Qt::AlignVCenter | Qt::TextSingleLine | Qt::TextDontClip, field.text);
  }
}

QRect TitleAbove(const QRect& list) {
  const int height = TheMetrics().line + TheMetrics().HalfStep();
  return {list.left(), list.top() - height, list.width(), height};
}

}  // namespace

// Items have to be zero-terminated strings. Without the minimum, substr would throw for an item
// shorter than the skipped part: skipping 4 characters of "ab" gives an empty text.
ItemFormatter Skipping(size_t characters) {
  return [characters](const void* item, uint32_t) {
    const std::string_view text = static_cast<const char*>(item);
    return std::string(text.substr(std::min(characters, text.size())));
  };
}

// With a line of 20 pixels, an item is 24 high in the close style and 28 otherwise.
int ItemHeight(uint32_t style) {
  const int line = TheMetrics().line;
  // Lines of a text stand close; things to choose from need room to be hit.
  return (style & (kFixedFont | kHidesSelection)) != 0 ? line + line / 5 : line + line * 2 / 5;
}

// An empty formatter is replaced here, so TextAt can call formatter_ without a check.
ItemModel::ItemModel(QObject* parent, ItemFormatter formatter)
    : QAbstractListModel(parent), formatter_(formatter ? std::move(formatter) : Skipping(0)) {}

void ItemModel::SetList(KXList* list) {
  beginResetModel();
  list_ = list;
  // The count is taken once. Items added to the kernel list later do not show until SetList is
  // called again.
  count_ = static_cast<int>(KXListCount(list));
  endResetModel();
}

std::string ItemModel::TextAt(int item) const {
  const auto position = static_cast<uint32_t>(item);
  const void* bytes = KXListItemPtr(list_, position);
  if (bytes == nullptr) return {};
  std::string text = formatter_(bytes, position);
  // The item's bytes are used only between fetch and release, so the formatter has to return a
  // string of its own and not a view into them.
  KXListItemRelease(list_, position);
  return text;
}

// The start item is tried last: from 3 in a list of 5, the order is 4, 0, 1, 2, 3. So `from`
// itself is the result when no other item matches. A space finds nothing, and an empty list never
// reaches the division by the count.
int ItemModel::Search(char character, int from) const {
  for (int step = 1; step <= count_ && character != ' '; ++step) {
    const int item = (from + step) % count_;
    const std::string text = TextAt(item);
    const char first = kernel::CharAt(text, text.find_first_not_of(" \t"));
    if (kernel::ToUpper(first) == kernel::ToUpper(character)) return item;
  }
  return kNoItem;
}

// The delegate draws from TextAt, so this text serves whoever else asks the model, such as a
// screen reader. Tabs separate columns and become blanks here.
QVariant ItemModel::data(const QModelIndex& item, int role) const {
  if (role != Qt::DisplayRole && role != Qt::AccessibleTextRole) return {};
  return gui::WithSystemPaths(gui::ToQt(TextAt(item.row()))).replace(u'\t', u' ');
}

// The model is a child of the widget and is destroyed with it; `items` is only a reference.
ItemList::ItemList(const Request& request, Kind its_kind, QWidget& its_widget,
                   ItemFormatter formatter)
    : Control(request, its_kind, its_widget),
      items(*new ItemModel(&widget, std::move(formatter))) {}

void ItemList::SetList(KXList* list, int32_t selected) {
  items.SetList(list);
  if (selected == kNoItem && Has(kAlwaysSelected)) selected = 0;
  // In a list of 3, index 7 becomes 2. An empty list gives -1, so SetNumber has to cope with an
  // index that is no item.
  SetNumber(std::min(selected, items.Count() - 1));
}

void ItemList::SetColumns(std::span<const Column> columns) {
  columns_.assign(columns.begin(), columns.end());
  widget.update();
  RepaintTitle();
}

void ItemList::SetTitle(std::string_view title) {
  if (title_ == nullptr) title_ = new ListTitle(*this);
  title_->setText(gui::ToQt(title));
  // Extent leaves a hidden title out, so the visibility has to be settled before the window
  // rearranges.
  title_->setVisible(!title.empty());
  if (!title.empty()) widget.setAccessibleName(title_->text());
  form.window->Rearrange();
}

void ItemList::RepaintTitle() {
  if (title_ != nullptr) title_->update();
}

QRect ItemList::Extent(const Grid& grid) const {
  const QRect place = Place(grid);
  // isHidden tells whether the title itself was hidden. isVisible would also be false as long as
  // the form is not on screen, and the title would get no room.
  return title_ != nullptr && !title_->isHidden() ? place | TitleAbove(place) : place;
}

void ItemList::MoveTo(const QRect& place) {
  Control::MoveTo(place);
  if (title_ != nullptr) title_->setGeometry(TitleAbove(place));
}

QRect ItemList::HoverArea() const {
  const bool has_title = title_ != nullptr && !title_->isHidden();
  return has_title ? widget.geometry() | title_->geometry() : widget.geometry();
}

QAbstractItemDelegate* ItemList::NewDelegate() { return new ItemPainter(*this); }

int ItemList::RowHeight() const { return ItemHeight(bits); }

int ItemList::Padding() const { return TheMetrics().line / 3; }

std::vector<Field> ItemList::FieldsOf(const QString& line) const {
  const Metrics& metrics = TheMetrics();
  const bool is_fixed = Has(kFixedFont);
  // A list box in caret mode ignores its columns, since its caret is placed by counting equal
  // cells from the left. A combo box keeps them.
  const bool has_columns = kind == kCombo || !Has(kCaretMode);
  return LayOutFields(
      line, {widget.fontMetrics(), has_columns ? columns_ : std::span<const Column>(),
             is_fixed ? metrics.fixed_cell : metrics.cell,
             is_fixed ? metrics.fixed_cell : metrics.wide_cell, WidthInView() - 2 * Padding()});
}

// A selection keeps its strong colour while the focus is elsewhere: buttons act on it.
void ItemList::PaintItem(QPainter& painter, const QStyleOptionViewItem& shown, int item) {
  const bool is_enabled = widget.isEnabled();
  const bool is_selected = shown.state.testFlag(QStyle::State_Selected) && is_enabled;
  const QPalette::ColorGroup group = is_enabled ? QPalette::Active : QPalette::Disabled;
  const QPalette& colours = widget.palette();
  // The view has already painted its own idea of a selection.
  painter.fillRect(shown.rect,
                   colours.brush(group, is_selected ? QPalette::Highlight : QPalette::Base));

  const std::string text = items.TextAt(item);
  std::vector<Field> fields = FieldsOf(gui::WithSystemPaths(gui::ToQt(text)));
  const QRect area = shown.rect.adjusted(Padding(), 0, -Padding(), 0);
  // This needs at least one field, even for an empty line.
  Field& last = fields.back();
  const int room = area.width() - last.x;
  const bool runs_over = widget.fontMetrics().horizontalAdvance(last.text) > room;
  // Only the last field is shortened. Lists that scroll sideways or have a caret keep the whole
  // text, because its end can be reached there.
  if (runs_over && !Has(kScrollsSideways | kCaretMode)) {
    last.text = widget.fontMetrics().elidedText(last.text, Qt::ElideRight, room);
  }
  painter.setFont(widget.font());
  // A disabled list often says why it is so, which has to stay readable.
  const QColor ink =
      colours.color(QPalette::Active, is_selected ? QPalette::HighlightedText : QPalette::Text);
  painter.setPen(is_enabled ? ink : gui::QuietColour(ink, colours.color(group, QPalette::Base)));
  PaintFields(painter, area, fields);
  PaintHighlights(painter, area, fields,
                  {.list = items.List(), .index = item, .text = text, .selected = is_selected});
}

void ItemList::PaintHighlights(QPainter& painter, const QRect& area,
                               const std::vector<Field>& fields, Highlight highlight) {
  // The preset comes before the first question, so the program sees it and can change it. The
  // answer comes back in the same Highlight, and a positive result asks for another round with a
  // higher query_count.
  PrepareHighlight(highlight);
  for (bool asks_again = true; asks_again && highlight.query_count < kMostHighlights;) {
    asks_again = SendWith(form, id, kHighlightQuery, highlight) > 0;
    if (highlight.start < highlight.end) {
      const auto x = [&](int index) {
        return area.left() +
               PlaceOfCharacter(fields, widget.fontMetrics(), index, TheMetrics().fixed_cell);
      };
      // The end is exclusive: 2 to 5 covers the characters 2, 3 and 4.
      const QRect stretch(x(highlight.start), area.top(), x(highlight.end) - x(highlight.start),
                          area.height());
      const auto [ink, paper] = ColoursOf(highlight.colour, widget.palette());
      // The whole line is drawn again under a clip, not just the highlighted characters, so the
      // glyphs keep their places.
      painter.setClipRect(stretch);
      painter.fillRect(stretch, paper);
      painter.setPen(ink);
      PaintFields(painter, area, fields);
      painter.setClipping(false);
    }
    // Cleared so that a program which sets nothing in the next round does not get the old stretch
    // painted again.
    highlight.start = highlight.end = 0;
    ++highlight.query_count;
  }
}

void ItemList::PaintTitle(QPainter& painter, const QRect& area) const {
  const bool has_columns = kind == kList && title_->text().contains(u'\t');
  if (!has_columns) {
    const QString line = title_->text().replace(u'\t', u' ');
    return PaintFields(painter, area, {{0, line, 0}});
  }
  // A title with tabs has to line up with the items below, so it follows their padding and
  // scrolling. With a padding of 6 and a scroll of 40 it starts at 6 + 1 - 40 = -33.
  PaintFields(painter, area.translated(Padding() + 1 - ScrolledBy(), 0), FieldsOf(title_->text()));
}

}  // namespace forms

using forms::ItemList;

KXStatus FRMSetList(FormHandle form, forms::ControlId id, KXList* list, int32_t selected) {
  ItemList* control = nullptr;
  RETURN_IF_ERROR(FindControl(form, id, &control));
  control->SetList(list, selected);
  return 0;
}

KXStatus FRMSetListColumns(FormHandle form, forms::ControlId id,
                           std::span<const forms::Column> columns) {
  ItemList* control = nullptr;
  RETURN_IF_ERROR(FindControl(form, id, &control));
  control->SetColumns(columns);
  return 0;
}

KXStatus FRMSetListTitle(FormHandle form, forms::ControlId id, std::string_view title) {
  ItemList* control = nullptr;
  RETURN_IF_ERROR(FindControl(form, id, &control));
  control->SetTitle(title);
  return 0;
}
