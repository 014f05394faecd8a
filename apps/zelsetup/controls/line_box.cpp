/*
 * Edits address lines as a grid that the keyboard and mouse walk through. The lines and the
 * current place live in grid_; the tree's items supply the rows and their spoken texts. Commands
 * that succeed change the grid and reach Changed, which refreshes the rows and calls on_change and
 * on_select. A drag runs from mousePressEvent to Drop, with drop_target_ set for as long as it
 * lasts. Widths are typed into one text field laid over the current row's cell, so the edit must
 * end before another row becomes current.
 */
#include "apps/zelsetup/controls/line_box.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QPainter>
#include <QRegularExpressionValidator>
#include <QScrollBar>

#include "apps/zelsetup/texts.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/colours.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"

using zelsetup::LineGrid;
using zelsetup::Place;

namespace {

// In characters.
constexpr double kGapWidth = 2, kElementPadding = 1.2, kCellMargin = 0.6;
// In lines.
constexpr double kLineRowHeight = 1.8, kElementInset = 0.2;

QString NameOnLine(const KXAddrElem& element) { return gui::ToQt(element.DisplayText()); }

}  // namespace

KXCAddrLineBox::KXCAddrLineBox() : width_edit_(new QLineEdit(viewport())) {
  setHeaderLabels({gui::QtText(text::kLineColumn), gui::QtText(text::kWidthColumn),
                   gui::QtText(text::kElementsColumn)});
  header()->setSectionResizeMode(QHeaderView::Fixed);
  // The grid holds the current place, so the tree's own selection is off, and ScrollTo does the
  // scrolling in place of auto-scroll.
  setSelectionMode(NoSelection);
  setAutoScroll(false);

  gui::SetControlId(width_edit_, kWidthEditId);
  width_edit_->setAccessibleName(gui::QtText(text::kWidthColumn));
  // Up to three digits, so 0 to 999, or empty, which EndWidthEdit takes as no change.
  width_edit_->setValidator(
      new QRegularExpressionValidator(QRegularExpression("[0-9]{0,3}"), this));
  width_edit_->installEventFilter(this);
  width_edit_->hide();
}

// --- The lines and the commands

void KXCAddrLineBox::FillLines(std::vector<KXAddrLine> lines) {
  // What was typed belongs to the old lines, so it is dropped. A fill calls neither on_change nor
  // on_select.
  EndWidthEdit(false);
  grid_ = LineGrid(std::move(lines));
  ShowLines();
}

const std::vector<KXAddrLine>& KXCAddrLineBox::Lines() {
  // Takes in a width still being typed. That can run on_change and on_select before the lines are
  // returned.
  EndWidthEdit(true);
  return grid_.Lines();
}

// Null on the end row, which comes after the last line and holds none.
const KXAddrLine* KXCAddrLineBox::CurrentLine() const {
  return Current().row < LineCount() ? &grid_.Lines()[Current().row] : nullptr;
}

void KXCAddrLineBox::Select(Place place) {
  // SetWidth is given no row and works on the current line, so the typed width must be kept before
  // the selection moves.
  EndWidthEdit(true);
  grid_.Select(place);
  ShowSelection();
  if (on_select) on_select();
}

void KXCAddrLineBox::Changed() {
  ShowLines();
  if (on_change) on_change();
  if (on_select) on_select();
}

bool KXCAddrLineBox::Conclude(LineGrid::Outcome outcome) {
  if (outcome == LineGrid::Outcome::kDone) {
    Changed();
    return true;
  }
  gui::Tell(this, outcome == LineGrid::Outcome::kTooManyLines
                      ? gui::QtText(text::kCannotInsertLine, LineGrid::kMostLines)
                      : gui::QtText(text::kTooManyElements));
  return false;
}

bool KXCAddrLineBox::InsertLine() {
  EndWidthEdit(true);
  return Conclude(grid_.InsertLine());
}

void KXCAddrLineBox::DeleteLine() {
  EndWidthEdit(false);
  grid_.DeleteLine();
  Changed();
}

bool KXCAddrLineBox::FixElement(KXAddrElem element) {
  EndWidthEdit(true);
  return Conclude(grid_.InsertEntry(std::move(element)));
}

void KXCAddrLineBox::RemoveCurrent() {
  if (CurrentElement() == nullptr) return;
  grid_.RemoveEntry();
  Changed();
}

// --- What is shown

QString KXCAddrLineBox::EmptyLineText() const { return gui::QtText(text::kAutomaticLine); }

QString KXCAddrLineBox::EndText() const { return gui::QtText(text::kEndMarker); }

// The items hold only what screen readers say: drawRow paints from the grid.
void KXCAddrLineBox::ShowLines() {
  while (topLevelItemCount() > LineCount() + 1) delete topLevelItem(topLevelItemCount() - 1);
  while (topLevelItemCount() < LineCount() + 1) new QTreeWidgetItem(this);

  int widest = 0;
  for (int row = 0; row < LineCount(); ++row) {
    const KXAddrLine& line = grid_.Lines()[row];
    QStringList names;
    for (const KXAddrElem& element : line.Elements()) names << NameOnLine(element);
    const QString shown = names.isEmpty() ? EmptyLineText() : names.join(", ");
    topLevelItem(row)->setText(
        kNumber, gui::QtText(text::kSpokenLine, row + 1, line.width, gui::FromQt(shown)));

    int width = 0;
    for (int entry = 0; entry <= grid_.LastEntry(row); ++entry) width += EntryWidth({row, entry});
    widest = std::max(widest, width);
  }
  topLevelItem(LineCount())->setText(kNumber, EndText());

  SetRowHeight(gui::Lines(this, kLineRowHeight));
  for (const Column column : {kNumber, kWidth}) {
    setColumnWidth(column, header()->sectionSizeHint(column) + gui::Characters(this, 2));
  }
  // The last column takes the spare room, but never less than it was given.
  header()->setStretchLastSection(false);
  setColumnWidth(kElements, widest);
  header()->setStretchLastSection(true);
  // A scroll bar limits its value to its range, so the ranges must fit the new widths before
  // ShowSelection scrolls.
  updateGeometries();
  ShowSelection();
}

void KXCAddrLineBox::ShowSelection() {
  setCurrentItem(topLevelItem(Current().row));
  ScrollTo(Current());
  viewport()->update();
}

void KXCAddrLineBox::ScrollTo(Place place) {
  scrollToItem(topLevelItem(place.row));
  const QRect entry = EntryRect(place);
  QScrollBar* bar = horizontalScrollBar();
  // Entry 0 scrolls fully left, which brings the number and width columns back too. Other entries
  // are brought in with some room: in a viewport of 300, a right edge at 340 and a first entry 16
  // wide move the bar on by 40 + 16 = 56.
  if (place.entry == 0) {
    bar->setValue(0);
  } else if (entry.right() > viewport()->width()) {
    bar->setValue(bar->value() + entry.right() - viewport()->width() + EntryWidth({}));
  } else if (entry.left() < 0) {
    bar->setValue(bar->value() + entry.left() - EntryWidth({}));
  }
}

int KXCAddrLineBox::EntryWidth(Place place) const {
  const KXAddrElem* element = grid_.ElementAt(place);
  if (element == nullptr) return gui::Characters(this, kGapWidth);
  return fontMetrics().horizontalAdvance(NameOnLine(*element)) +
         2 * gui::Characters(this, kElementPadding);
}

QRect KXCAddrLineBox::CellRect(int row, Column column) const {
  const QRect line = visualRect(model()->index(row, kNumber));
  return {columnViewportPosition(column), line.top(), columnWidth(column), line.height()};
}

QRect KXCAddrLineBox::EntryRect(Place place) const {
  QRect rect = CellRect(place.row, kElements);
  // Entries have no stored positions: each starts where the widths before it end. With widths 16,
  // 60 and 16, entry 2 starts 76 from the column's left.
  for (int entry = 0; entry < place.entry; ++entry)
    rect.translate(EntryWidth({place.row, entry}), 0);
  rect.setWidth(EntryWidth(place));
  return rect;
}

Place KXCAddrLineBox::HitTest(QPoint point) const {
  // Row 0's top goes negative once scrolled, so the division still counts from the first row. With
  // rows 20 high and that top at -40, y = 50 gives 90 / 20 = 4; with three lines this is clamped
  // to 3, the end row. Points past the last entry give the last entry.
  const int below_top = point.y() - CellRect(0, kNumber).top();
  Place place{std::clamp(below_top / RowHeight(), 0, LineCount()), 0};
  while (place.entry < grid_.LastEntry(place.row) && EntryRect(place).right() < point.x()) {
    ++place.entry;
  }
  return place;
}

void KXCAddrLineBox::drawRow(QPainter* painter, const QStyleOptionViewItem& option,
                             const QModelIndex& index) const {
  const int row = index.row(), margin = gui::Characters(this, kCellMargin);
  const QColor ink = palette().color(QPalette::Text);
  QColor ground = palette().color(QPalette::Base);
  if (row == Current().row) {
    ground = gui::Mix(ground, palette().color(hasFocus() ? QPalette::Highlight : QPalette::Text),
                      hasFocus() ? 0.14 : 0.06);
  }
  const QColor quiet = gui::QuietColour(ink, ground);
  auto write = [&](int left, const QColor& colour, const QString& words) {
    painter->setPen(colour);
    painter->drawText(QRect(left, option.rect.top(), QWIDGETSIZE_MAX, option.rect.height()),
                      Qt::AlignVCenter, words);
  };

  painter->save();
  // Covers the viewport's whole width, since the tree's own row painting is not called.
  painter->fillRect(0, option.rect.top(), viewport()->width(), option.rect.height(), ground);
  painter->setRenderHint(QPainter::Antialiasing);
  const int number_left = columnViewportPosition(kNumber) + margin;
  if (row == LineCount()) {
    write(number_left, quiet, topLevelItem(row)->text(kNumber));
  } else {
    write(number_left, quiet, QString::number(row + 1));
    write(columnViewportPosition(kWidth) + margin, ink, QString::number(grid_.Lines()[row].width));
    if (grid_.LastEntry(row) == 0) write(EntryRect({row, 0}).right(), quiet, EmptyLineText());
  }
  // The loop covers the end row too, as its place can be current. With no lines at all only the
  // end text is drawn.
  if (LineCount() > 0) {
    for (int entry = 0; entry <= grid_.LastEntry(row); ++entry) DrawEntry(*painter, {row, entry});
  }
  painter->restore();
}

// An element is a rounded tile. A gap shows only when it is meant, as a bar like a text cursor.
void KXCAddrLineBox::DrawEntry(QPainter& painter, Place place) const {
  const QColor base = palette().color(QPalette::Base), ink = palette().color(QPalette::Text);
  const QColor highlight = palette().color(QPalette::Active, QPalette::Highlight);
  const bool is_current = place == Current();
  const bool is_target = drop_target_ == place && !is_current;
  const double inset = gui::Lines(this, kElementInset) + 0.5;
  const QRectF tile = QRectF(EntryRect(place)).adjusted(0.5, inset, -0.5, -inset);

  const KXAddrElem* element = grid_.ElementAt(place);
  if (element == nullptr) {
    if (!is_current && !is_target) return;
    // Cuts 38% off each side, leaving the middle 24% as the bar: 3.6 of a tile 15 wide.
    const double side = tile.width() * 0.38;
    painter.setPen(Qt::NoPen);
    painter.setBrush(hasFocus() ? highlight : gui::Mix(base, ink, 0.5));
    return painter.drawRoundedRect(tile.adjusted(side, 0, -side, 0), 1, 1);
  }

  const bool is_lit = is_current && hasFocus();
  painter.setBrush(is_lit ? highlight : gui::Mix(base, ink, is_current ? 0.2 : 0.06));
  painter.setPen(is_lit || is_target ? QPen(highlight, is_target ? 2 : 1)
                                     : QPen(gui::Mix(base, ink, is_current ? 0.6 : 0.25)));
  painter.drawRoundedRect(tile, inset, inset);
  painter.setPen(is_lit ? palette().color(QPalette::Active, QPalette::HighlightedText) : ink);
  painter.drawText(tile, Qt::AlignCenter, NameOnLine(*element));
}

void KXCAddrLineBox::changeEvent(QEvent* event) {
  CListCtrlEx::changeEvent(event);
  // Entry widths and row height come from the font, so everything is measured anew.
  if (event->type() == QEvent::FontChange) ShowLines();
}

void KXCAddrLineBox::focusInEvent(QFocusEvent* event) {
  CListCtrlEx::focusInEvent(event);
  viewport()->update();
}

void KXCAddrLineBox::focusOutEvent(QFocusEvent* event) {
  CListCtrlEx::focusOutEvent(event);
  // A release after the focus has gone must not drop anything. EndDrag also repaints, now without
  // the focus colours.
  EndDrag();
}

// --- Keyboard and mouse

void KXCAddrLineBox::keyPressEvent(QKeyEvent* event) {
  EndDrag();
  const auto [row, entry] = Current();
  const bool with_ctrl = event->modifiers().testFlag(Qt::ControlModifier);
  const int page = viewport()->height() / RowHeight();
  switch (event->key()) {
    case Qt::Key_Home:
      return Select({with_ctrl ? 0 : row, 0});
    case Qt::Key_End:
      return Select({with_ctrl ? LineCount() : row, grid_.LastEntry(row)});
    case Qt::Key_Left:
      // Nothing here limits the place: from entry 0 the grid's Select is given -1.
      return Select({row, entry - 1});
    case Qt::Key_Right:
      return Select({row, entry + 1});
    case Qt::Key_Up:
      return Select({row - 1, entry});
    case Qt::Key_Down:
      return Select({row + 1, entry});
    case Qt::Key_PageUp:
      return Select({row - page, entry});
    case Qt::Key_PageDown:
      return Select({row + page, entry});
    case Qt::Key_Delete:
      if (CurrentElement() != nullptr) RemoveItem();
      return;
    default:
      // Other keys go on to the parent. The base class is not asked, as it could move the tree's
      // current item apart from the grid's place.
      event->ignore();
  }
}

void KXCAddrLineBox::mousePressEvent(QMouseEvent* event) {
  EndDrag();
  Select(HitTest(event->pos()));
  // The target starts at the dragged element itself, so a plain click ends in Drop with nothing to
  // do.
  if (event->button() == Qt::LeftButton && CurrentElement() != nullptr) drop_target_ = Current();
}

void KXCAddrLineBox::mouseMoveEvent(QMouseEvent* event) {
  if (!drop_target_) return;
  const bool is_inside = viewport()->rect().contains(event->pos());
  const Place hit = HitTest(event->pos());
  // Scrolling to the entry under the mouse lets a drag reach entries that are out of view.
  ScrollTo(hit);
  drop_target_ = is_inside ? hit : Current();
  viewport()->setCursor(is_inside ? Qt::ClosedHandCursor : Qt::ForbiddenCursor);
  viewport()->update();
}

void KXCAddrLineBox::mouseReleaseEvent(QMouseEvent* event) {
  if (drop_target_) Drop(event->pos());
}

void KXCAddrLineBox::EndDrag() {
  drop_target_.reset();
  viewport()->unsetCursor();
  viewport()->update();
}

bool KXCAddrLineBox::Confirm(const QString& question) {
  return gui::Ask(this, {.text = question,
                         .tone = gui::Tone::kInformation,
                         .answers = {gui::Answer::kYes, gui::Answer::kNo},
                         .title = gui::QtText(text::kElementFormatting)}) == gui::Answer::kYes;
}

void KXCAddrLineBox::Drop(QPoint point) {
  // EndDrag clears drop_target_, so it is copied first. The drag is over before a question opens.
  const Place target = *drop_target_;
  EndDrag();
  // The point decides, not the target: outside the viewport mouseMoveEvent sets the target back to
  // the source, which looks the same as a click.
  if (!viewport()->rect().contains(point)) {
    if (Confirm(gui::QtText(text::kConfirmUnfix))) RemoveItem();
    return;
  }
  if (target == Current()) return;

  const KXAddrElem* replaced = grid_.ElementAt(target);
  // A gap takes the element without a question. For an occupied place may_replace is asked only
  // after a Yes. When refused, or when the drop fails, the target just becomes the current place.
  const bool may_drop =
      replaced == nullptr ||
      (Confirm(gui::QtText(text::kConfirmReplaceElement, replaced->DisplayText())) &&
       (!may_replace || may_replace(*replaced)));
  if (!may_drop || !Conclude(grid_.DropEntry(target))) Select(target);
}

void KXCAddrLineBox::mouseDoubleClickEvent(QMouseEvent* event) {
  // Qt sends a double click in place of the second press, so the press is handled here.
  mousePressEvent(event);
  if (CellRect(Current().row, kWidth).contains(event->pos())) EditWidth();
}

void KXCAddrLineBox::contextMenuEvent(QContextMenuEvent* event) {
  if (context_menu_ == nullptr) return;
  const bool by_mouse = event->reason() == QContextMenuEvent::Mouse;
  context_menu_->popup(by_mouse ? event->globalPos()
                                : viewport()->mapToGlobal(EntryRect(Current()).bottomLeft()));
}

// --- The field in which a width is typed

void KXCAddrLineBox::EditWidth() {
  if (CurrentLine() == nullptr || editing_width_) return;
  // The field is placed from CellRect, so the width column must be scrolled into view first.
  ScrollTo({Current().row, 0});
  editing_width_ = true;
  width_edit_->setGeometry(CellRect(Current().row, kWidth));
  width_edit_->setText(QString::number(CurrentLine()->width));
  width_edit_->setModified(false);
  width_edit_->selectAll();
  width_edit_->show();
  width_edit_->setFocus();
}

void KXCAddrLineBox::EndWidthEdit(bool keep) {
  // The flag is cleared before setFocus, because that takes the focus from the field and
  // eventFilter then calls EndWidthEdit(true). With the flag still set, Escape would keep the
  // typed width.
  if (!std::exchange(editing_width_, false)) return;
  if (width_edit_->hasFocus()) setFocus();
  width_edit_->hide();
  if (!keep || !width_edit_->isModified() || width_edit_->text().isEmpty()) return;
  grid_.SetWidth(width_edit_->text().toInt());
  Changed();
}

void KXCAddrLineBox::scrollContentsBy(int dx, int dy) {
  CListCtrlEx::scrollContentsBy(dx, dy);
  if (editing_width_) width_edit_->setGeometry(CellRect(Current().row, kWidth));
}

bool KXCAddrLineBox::eventFilter(QObject* receiver, QEvent* event) {
  if (receiver != width_edit_) return CListCtrlEx::eventFilter(receiver, event);
  if (event->type() == QEvent::FocusOut) EndWidthEdit(true);
  if (event->type() != QEvent::KeyPress) return false;

  const int key = static_cast<QKeyEvent*>(event)->key();
  const bool accepts =
      key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Tab || key == Qt::Key_Backtab;
  if (!accepts && key != Qt::Key_Escape) return false;
  EndWidthEdit(accepts);
  // Keeps these keys from the field and its window, where Enter could press the default button,
  // Escape close a dialog and Tab move the focus on.
  return true;
}

// --- Addenza lines

void CAddenzaLineBox::SetItemsAvailable(bool available) {
  items_available_ = available;
  // The end row shows a text stored in its item, so a new EndText appears only once ShowLines has
  // run.
  ShowLines();
}

QString CAddenzaLineBox::EndText() const {
  // The usual end marker needs at least one line before it; an empty box says why it is empty
  // instead.
  if (LineCount() > 0) return KXCAddrLineBox::EndText();
  return gui::QtText(items_available_ ? text::kNoLines : text::kNoAddenzaInstalled);
}
