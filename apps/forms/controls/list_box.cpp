// List boxes. Qt's view scrolls and paints; what is selected, and by which key or click, is decided
// here. In caret mode a list is like a text that cannot be changed, with a caret in its current
// line.
#include <QApplication>
#include <QHeaderView>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <QTableView>
#include <algorithm>

#include "apps/forms/controls/item_list.h"
#include "apps/forms/focus.h"
#include "apps/forms/metrics.h"
#include "apps/forms/run_loop.h"
#include "gui/framework/qt/list_view.h"
#include "gui/framework/qt/text.h"

namespace forms {
namespace {

// Counted in character cells. It is the margin kept before the caret, the extra width behind an
// item's text in caret mode, and the step of a sideways scroll by key.
constexpr int kCellsAroundCaret = 4;

// The box is both the Qt widget and the form's control; QTableView comes first among the bases so
// that ItemList receives a constructed widget. The selection lives in selected_, and Qt's
// selection model merely follows it in SetNumber.
class ListBox : public QTableView, public ItemList {
 public:
  ListBox(const Request& request, ItemFormatter formatter)
      : ItemList(request, kList, *this, std::move(formatter)) {
    setModel(&items);
    setItemDelegate(NewDelegate());
    setShowGrid(false);
    setSelectionMode(SingleSelection);
    setSelectionBehavior(SelectRows);
    setTabKeyNavigation(false);
    // ShowSelection does the scrolling, so the view must not scroll by itself during a drag.
    setAutoScroll(false);
    horizontalHeader()->hide();
    verticalHeader()->hide();
    // Otherwise the style's own minimum could make rows higher than RowHeight, and ItemsInView
    // would count wrongly.
    verticalHeader()->setMinimumSectionSize(1);
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    if (FillsForm()) setFrameShape(NoFrame);

    const auto policy = Has(kKeepsScrollBars) ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAsNeeded;
    setVerticalScrollBarPolicy(cells.rows == 1 ? Qt::ScrollBarAlwaysOff : policy);
    setHorizontalScrollBarPolicy(Has(kScrollsSideways) ? policy : Qt::ScrollBarAlwaysOff);
    // ScrolledBy is used as an offset in pixels for the title, the caret and the mouse, so the bar
    // has to count pixels.
    setHorizontalScrollMode(ScrollPerPixel);
    connect(horizontalScrollBar(), &QScrollBar::valueChanged, [this] { RepaintTitle(); });
  }

  QRect Place(const Grid& grid) const override {
    if (FillsForm()) return grid.Box(cells, 0);
    if (cells.rows <= 1) return grid.Strip(cells, bits, TheMetrics().control_height);

    QRect place = grid.Box(cells, bits);
    if (Has(kWholeRows | kCaretMode)) {
      // Cuts off the part of a row that would show at the bottom. With a height of 105, a frame of
      // 1 and rows of 20, the rest is 103 % 20 = 3, which leaves 102: five rows and the frame.
      place.setHeight(place.height() - (place.height() - 2 * frameWidth()) % RowHeight());
    }
    return place;
  }
  void MoveTo(const QRect& place) override {
    verticalHeader()->setDefaultSectionSize(RowHeight());
    ItemList::MoveTo(place);
  }

  // The view stays where it was, as far as the new selection allows.
  void SetList(KXList* list, int32_t selected) override {
    // Read first, because the new list resets the view.
    const int top = selected == kNoItem ? 0 : verticalScrollBar()->value();
    // The widths noted so far belong to the old list. When the same list is set again with a
    // selection they still hold, and the column does not jump.
    if (selected == kNoItem || list != items.List()) widest_ = longest_ = 0;
    caret_ = 0;
    ItemList::SetList(list, selected);
    DescribeIfEmpty();
    // The layout gives the scroll bars their new ranges. Before it, setValue would be limited by
    // the old ones.
    doItemsLayout();
    FitColumn();
    horizontalScrollBar()->setValue(0);
    verticalScrollBar()->setValue(top);
    ShowSelection();
  }

  std::optional<int32_t> Number() const override { return selected_; }
  // Any index outside the list means no selection. The program is not told here; that is the part
  // of Choose, which is for what the user does.
  void SetNumber(int32_t item) override {
    selected_ = item >= 0 && item < items.Count() ? item : kNoItem;
    selectionModel()->setCurrentIndex(items.index(selected_), QItemSelectionModel::ClearAndSelect);
    ShowSelection();
    viewport()->update();
  }

  bool OnKey(ReplayKeyCode code) override {
    if (!Has(kCaretMode)) return TakeKey(code);
    // The program sees the key before the list acts on it, and may replace it or set it to 0 to
    // use it up. TakeKey runs only for a key that does not move the caret along the line.
    code = ReportCaret(code);
    const int column = ColumnAfterKey(code);
    const bool is_taken = code == 0 || column != caret_ || TakeKey(code);
    MoveCaret(column, 0);
    return is_taken;
  }
  bool OnCharacter(char character) override {
    const int found = Has(kCaretMode) ? kNoItem : items.Search(character, selected_);
    // The search comes back to the selected item when no other matches, and then nothing has
    // changed that the program should hear of. The character counts as taken in any case.
    if (found != kNoItem && found != selected_) Choose(found);
    return true;
  }

  void PaintItem(QPainter& painter, const QStyleOptionViewItem& shown, int item) override {
    const bool is_hidden =
        Has(kHidesSelection | kCaretMode) || (Has(kSelectionOnlyWithFocus) && !hasFocus());
    QStyleOptionViewItem plain = shown;
    // The state that Qt passes is overwritten, so that selected_ and the style alone decide. In
    // caret mode the current line gets its colour from PrepareHighlight instead.
    plain.state.setFlag(QStyle::State_Selected, item == selected_ && !is_hidden);
    ItemList::PaintItem(painter, plain, item);
    if (Has(kScrollsSideways | kCaretMode)) NoteWidth(item);

    if (Has(kCaretMode) && item == selected_ && hasFocus()) {
      painter.fillRect(shown.rect.left() + CaretX(), shown.rect.top(), 2, shown.rect.height(),
                       palette().text());
    }
  }

  // The item that a key leads to from the selected one; none for other keys.
  std::optional<int> ItemAfterKey(ReplayKeyCode code) const {
    const int last = items.Count() - 1;
    const int page = std::max(ItemsInView() - 1, 1);
    const std::pair<ReplayKeyCode, int> targets[] = {{key::kUp, selected_ - 1},
                                                     {key::kDown, selected_ + 1},
                                                     {key::kPageUp, selected_ - page},
                                                     {key::kPageDown, selected_ + page},
                                                     {key::kHome, 0},
                                                     {key::kEnd, last}};
    for (const auto& [its_key, target] : targets) {
      // The upper limit is applied last, so an empty list, whose last index is -1, gives -1 and
      // not 0. With 10 items, 4 in view and item 8 selected, a page is 3, and page down leads to
      // 11, which becomes 9.
      if (its_key == code) return std::min(std::max(target, 0), last);
    }
    return std::nullopt;
  }

  void SetEmptyText(const QString& text) {
    empty_text_ = text;
    DescribeIfEmpty();
    viewport()->update();
  }

 protected:
  int WidthInView() const override { return viewport()->width(); }
  int ScrolledBy() const override { return horizontalScrollBar()->value(); }
  // Presents the whole current line as highlighted, which the program can alter when it is asked.
  void PrepareHighlight(Highlight& highlight) const override {
    if (!Has(kCaretMode) || highlight.index != selected_) return;
    highlight.selected = true;
    highlight.end = static_cast<uint16_t>(highlight.text.size());
  }

  // The selection looks the same without the focus, so the frame shows it, as that of a field does.
  bool event(QEvent* event) override {
    const bool handled = QTableView::event(event);
    if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut) QWidget::update();
    // The base class has painted by now, so the line lies on top of the frame. It is one pixel in
    // from the right and bottom, because drawRect reaches a pixel beyond the width and height.
    if (event->type() == QEvent::Paint && hasFocus() && !FillsForm()) {
      QPainter painter(this);
      painter.setPen(palette().color(QPalette::Highlight));
      painter.drawRect(rect().adjusted(0, 0, -1, -1));
    }
    return handled;
  }

  // Neither the program nor the scroll bars may change anything while it is being painted.
  void paintEvent(QPaintEvent* event) override {
    QTableView::paintEvent(event);
    if (items.Count() == 0) gui::PaintEmptyText(this, empty_text_);
    const auto afterwards = [this] {
      FitColumn();
      Tell(kListShown);
    };
    // Queued, so it runs once this painting is over, and it uses the widths that PaintItem has
    // just noted. With `this` as context, Qt drops the call if the box is destroyed first.
    QMetaObject::invokeMethod(this, afterwards, Qt::QueuedConnection);
  }
  void resizeEvent(QResizeEvent* event) override {
    QTableView::resizeEvent(event);
    FitColumn();
  }
  void showEvent(QShowEvent* event) override {
    QTableView::showEvent(event);
    doItemsLayout();
    verticalScrollBar()->setValue(0);
    // ShowSelection does nothing while the box is not visible, so a selection made before that is
    // brought into view here.
    ShowSelection();
  }
  // Qt's own handling of keys and releases could move its selection without selected_ knowing.
  // Keys arrive through OnKey instead.
  void keyPressEvent(QKeyEvent*) override {}
  void mouseReleaseEvent(QMouseEvent*) override {}

  void mousePressEvent(QMouseEvent* event) override {
    const int item = rowAt(event->position().toPoint().y());
    if (event->button() != Qt::LeftButton || item < 0) return;
    const bool extends = event->modifiers().testFlag(Qt::ShiftModifier);
    // A press with Shift is reported as a drag, so that the program can tell it from the start of
    // something new.
    ChooseByMouse(item, *event, extends ? Caret::kMouseDrag : Caret::kMousePress);
  }
  void mouseMoveEvent(QMouseEvent* event) override {
    const int item = rowAt(event->position().toPoint().y());
    if (!event->buttons().testFlag(Qt::LeftButton) || item < 0) return;
    // Within the selected item only the caret can move, so the selection is not reported again for
    // each movement.
    item != selected_ ? ChooseByMouse(item, *event, Caret::kMouseDrag)
                      : MoveCaretToMouse(*event, Caret::kMouseDrag);
  }
  // Qt sends this in place of the second press, so the item has already been chosen by the first.
  void mouseDoubleClickEvent(QMouseEvent* event) override {
    const bool is_on_item = rowAt(event->position().toPoint().y()) >= 0;
    if (event->button() == Qt::LeftButton && is_on_item && Has(kActivates)) {
      Post(form, id, kItemActivated);
    }
  }

 private:
  // Counts whole rows only and can be 0 in a very low box, which is why callers raise it to at
  // least 1.
  int ItemsInView() const { return viewport()->height() / RowHeight(); }

  // For those who have the screen read aloud.
  void DescribeIfEmpty() { setAccessibleDescription(items.Count() == 0 ? empty_text_ : QString()); }

  void Choose(int item) {
    SetNumber(item);
    Tell(kListShown);
    Tell(kChanged);
  }

  void ChooseByMouse(int item, const QMouseEvent& event, ReplayKeyCode how) {
    // The item is set before the caret moves, so that the caret's report already names the new
    // item. Choose sets it once more and then tells the program.
    SetNumber(item);
    MoveCaretToMouse(event, how);
    Choose(item);
    Post(form, id, kPressed);
  }

  // The result says whether the key was used up. Enter is left to others unless the list activates
  // items, while Space counts as used even in an empty list.
  bool TakeKey(ReplayKeyCode code) {
    switch (code) {
      case key::kEnter:
        if (Has(kActivates) && selected_ != kNoItem) Post(form, id, kItemActivated);
        return Has(kActivates);
      case key::kSpace:
        if (items.Count() == 0) return true;
        // Without a selection, Space takes the first item.
        Choose(std::max(selected_, 0));
        Post(form, id, kPressed);
        return true;
      case key::kInsert:
      case key::kDelete:
        Post(form, id, code == key::kInsert ? kInsertInList : kDeleteInList);
        return true;
      default:
        // Keys that the form has claimed for itself do not scroll the list.
        return !form.keys.contains(code) && Scroll(code);
    }
  }

  bool Scroll(ReplayKeyCode code) {
    if (code == key::kLeft || code == key::kRight) {
      const int step = static_cast<int>(kCellsAroundCaret * TheMetrics().cell);
      if (!Has(kCaretMode))
        horizontalScrollBar()->setValue(ScrolledBy() + (code == key::kLeft ? -step : step));
      return true;
    }
    std::optional<int> item = ItemAfterKey(code);
    if (!item) return false;

    // Where no selection is to be seen, a key has to move the view at once.
    if (Has(kHidesSelection)) {
      const int top = verticalScrollBar()->value();
      const bool goes_back = code == key::kUp || code == key::kPageUp;
      // Starts from the edge of the view that the key moves towards. With top row 10 and 5 rows in
      // view, down starts from 14 and leads to 15, so the top moves to 11 at once.
      selected_ = std::min(goes_back ? top : top + ItemsInView() - 1, items.Count() - 1);
      item = ItemAfterKey(code);
    }
    // At either end the key leads nowhere new: the program hears nothing, but the key is still
    // taken.
    if (*item != selected_) {
      Choose(*item);
      if (Has(kCaretMode)) ReportCaret(0);
    }
    return true;
  }

  void ShowSelection() {
    if (selected_ == kNoItem || !isVisible()) return;
    QScrollBar& bar = *verticalScrollBar();
    const int lowest_top = selected_ - std::max(ItemsInView(), 1) + 1;
    // Moves the view as little as possible. With item 12 and 5 rows in view the top may lie
    // between 8 and 12, so 3 becomes 8 and 10 stays. Counting at least one row keeps the lower
    // limit from passing the upper one, which std::clamp does not allow.
    bar.setValue(std::clamp(bar.value(), lowest_top, selected_));
  }

  // Only the items that have been seen count, so that a long list is never read as a whole.
  void NoteWidth(int item) {
    const QString line = gui::WithSystemPaths(gui::ToQt(items.TextAt(item)));
    const int length = static_cast<int>(line.size());
    // The extra cells leave room to scroll to a caret that stands behind the last character. They
    // do not count in longest_, which limits the caret itself.
    const int end = length + (Has(kCaretMode) ? kCellsAroundCaret : 0);
    longest_ = std::max(longest_, length);
    widest_ = std::max(widest_, 2 * Padding() + PlaceOfCharacter(FieldsOf(line), fontMetrics(), end,
                                                                 TheMetrics().fixed_cell));
  }

  void FitColumn() {
    // At least as wide as the view, so that the colour of a selected row reaches the right edge.
    const int wanted = std::max(WidthInView(), widest_);
    if (columnWidth(0) != wanted) setColumnWidth(0, wanted);
  }

  int CaretX() const { return Padding() + static_cast<int>(caret_ * TheMetrics().fixed_cell); }

  // The result is not limited yet; MoveCaret does that. Left in column 0 gives -1, which differs
  // from caret_, so OnKey takes the key although the caret stays.
  int ColumnAfterKey(ReplayKeyCode code) const {
    using desktop::kCtrl;
    const int page = std::max(cells.columns - 1, 1);
    const std::pair<ReplayKeyCode, int> targets[] = {{key::kLeft, caret_ - 1},
                                                     {key::kRight, caret_ + 1},
                                                     {kCtrl | key::kLeft, caret_ - page},
                                                     {kCtrl | key::kRight, caret_ + page},
                                                     {kCtrl | key::kHome, 0},
                                                     {kCtrl | key::kEnd, longest_}};
    for (const auto& [its_key, column] : targets) {
      if (its_key == code) return column;
    }
    return caret_;
  }

  // Gives the key back as the program has left it.
  ReplayKeyCode ReportCaret(ReplayKeyCode code) {
    Caret caret{items.List(), selected_, code, static_cast<uint16_t>(caret_)};
    SendWith(form, id, kCaretMoved, caret);
    // The program may have written another column into the caret, and it is adopted as it is.
    caret_ = caret.column;
    viewport()->update();
    return caret.key;
  }

  void MoveCaret(int column, ReplayKeyCode cause) {
    column = std::clamp(column, 0, longest_);
    // A cause is reported even if the column stays the same, as with a click on the caret's own
    // place. The limit is the longest item seen so far, so the caret can stand beyond the end of a
    // shorter line.
    if (std::exchange(caret_, column) != column || cause != 0) ReportCaret(cause);

    const int around = static_cast<int>(kCellsAroundCaret * TheMetrics().fixed_cell);
    const int least = CaretX() + Padding() - WidthInView();
    // With cells of 10, a padding of 6, a view of 200 and the caret in column 30, CaretX is 306. A
    // scroll of 0 then becomes 112, which just shows the caret at the right, and a scroll of 300
    // becomes 266, which leaves four cells before it.
    horizontalScrollBar()->setValue(std::max(std::min(ScrolledBy(), CaretX() - around), least));
  }

  void MoveCaretToMouse(const QMouseEvent& event, ReplayKeyCode how) {
    if (!Has(kCaretMode)) return;
    const double offset = event.position().x() + ScrolledBy() - Padding();
    // A click at 90 with a scroll of 100 and a padding of 6 gives 184, which is column 18 with
    // cells of 10. A place left of the text is limited to column 0 by MoveCaret.
    MoveCaret(static_cast<int>(offset / TheMetrics().fixed_cell), how);
  }

  QString empty_text_;
  int selected_ = kNoItem;
  // This and longest_ only grow while items are painted, until SetList puts them back to 0.
  int widest_ = 0;   // in pixels
  int longest_ = 0;  // in characters
  int caret_ = 0;    // its column
};

}  // namespace

KXStatus SetEmptyText(FormHandle form, ControlId id, std::string_view text) {
  ListBox* box = nullptr;
  RETURN_IF_ERROR(FindControl(form, id, &box));
  box->SetEmptyText(gui::ToQt(text));
  return 0;
}

}  // namespace forms

KXStatus FRMAddListBox(FormHandle form, forms::ControlId id, uint32_t style, int row, int column,
                       int rows, int width, KXList* list, forms::ItemFormatter formatter) {
  using namespace forms;
  RETURN_IF_ERROR(CheckForm(form));
  // The caret's place is its column times a fixed cell, and it needs a current line to stand in.
  // Because of kAlwaysSelected, the kNoItem below selects the first item.
  if ((style & kCaretMode) != 0) style |= kFixedFont | kAlwaysSelected;
  auto box = std::make_unique<ListBox>(Request{form, id, style, {row, column, rows, width}},
                                       std::move(formatter));
  box->SetList(list, kNoItem);
  Adopt(std::move(box));
  return 0;
}

KXStatus FRMListKey(FormHandle form, forms::ControlId id, ReplayKeyCode key) {
  forms::ListBox* box = nullptr;
  RETURN_IF_ERROR(FindControl(form, id, &box));
  // Moves the selection as the key would, but by SetNumber, so the program gets no kChanged for
  // it.
  if (const std::optional<int> item = box->ItemAfterKey(key)) box->SetNumber(*item);
  return 0;
}

int FRMListRows(int items, uint32_t style) {
  using namespace forms;
  const Metrics& metrics = TheMetrics();
  const QStyle& look = *QApplication::style();
  // FRMAddListBox adds the same style, and without it the item height would differ from that of
  // the real box.
  if ((style & kCaretMode) != 0) style |= kFixedFont;

  // 64 bits, since a large count times the height can exceed an int; the result is capped at the
  // end.
  int64_t height = int64_t{std::max(items, 1)} * ItemHeight(style) +
                   2 * look.pixelMetric(QStyle::PM_DefaultFrameWidth);
  if ((style & kScrollsSideways) != 0) height += look.pixelMetric(QStyle::PM_ScrollBarExtent);
  // A box is lower than its rows of the grid by the gap between two controls, which is added
  // before dividing. With a pitch of 30, controls of 24, a frame of 1 and 5 items of 20, 100 + 2 +
  // 6 = 108 rounds up to 4 rows.
  height += metrics.pitch - metrics.control_height;
  return static_cast<int>(
      std::min<int64_t>((height + metrics.pitch - 1) / metrics.pitch, INT16_MAX));
}
