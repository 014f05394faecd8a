/*
 * Draws a flat list of search entries and turns mouse presses into selection and activation. The
 * entries live in the list itself; the model and the delegate hold only a reference back to it.
 * Fill replaces them inside a model reset and then measures the columns, which PlacesOf needs.
 * Painting, the hit test for the chevron and the tips all take their geometry from PlacesOf, so
 * what is drawn and what is clicked agree. Mouse presses bypass QListView and are reported through
 * on_click and on_activate.
 */
#include "apps/zelfind/controls/pick_list_view.h"

#include <QAbstractListModel>
#include <QMouseEvent>
#include <QPainter>
#include <QStyledItemDelegate>
#include <QToolTip>
#include <algorithm>

#include "apps/zelfind/texts.h"
#include "gui/framework/qt/colours.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/list_view.h"
#include "gui/framework/qt/text.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"

namespace {

constexpr double kRowLines = 1.6, kIndentLines = 1.0, kIconLines = 0.95, kChevronLines = 0.65;

// Measuring a thousand postcodes would take longer than the search for them.
constexpr std::string_view kWithLetters = "0XM4XW8XM9XW0XM0XM0XM0XM";
constexpr std::string_view kDigitsOnly = "489048904890489048904890";

// The first match wins, so the order ranks the flags: a full address that also has one of
// KX_RESULT_PO_BOX_TYPES shows the mailbox, not the house. An artificial range gets the slash only
// while it cannot be stepped into.
std::string_view PictureOf(const CSearchResult& entry) {
  const uint32_t flags = entry.flags;
  if (entry.is_search_level) return "search";
  if (flags & KX_RESULT_WARNING) return "slash-circle";
  if (flags & KX_RESULT_INFORMATION) return "info-circle";
  if (flags & KX_RESULT_PO_BOX_TYPES) return "mailbox";
  if ((flags & KX_RESULT_ARTIFICIAL_RANGE) && !(flags & KX_RESULT_CAN_STEP)) return "slash-circle";
  if (flags & KX_RESULT_FULL_ADDRESS) return flags & KX_RESULT_NAME ? "person" : "house";
  return "signpost-split";
}

QIcon IconOf(const CSearchResult& entry) {
  const std::string_view picture = PictureOf(entry);
  if (entry.flags & KX_RESULT_POSTCODE_RECODED) return gui::MarkedIcon(picture, "arrow-repeat");
  if (entry.flags & KX_RESULT_BORDERING_LOCALITY) return gui::MarkedIcon(picture, "geo-alt");
  if (entry.flags & KX_RESULT_ALIAS) return gui::MarkedIcon(picture, "arrow-left-right");
  return gui::Icon(picture);
}

QRect SquareIn(const QRect& place, int side) {
  return {place.left() + (place.width() - side) / 2, place.top() + (place.height() - side) / 2,
          side, side};
}

}  // namespace

// The model is there for the view's scrolling and for screen readers.
class CPickListBase::Rows : public QAbstractListModel {
 public:
  explicit Rows(CPickListBase* list) : QAbstractListModel(list), list_(*list) {}

  void Replace(std::vector<CSearchResult> entries) {
    // The entries may change only between these two calls, as the view would otherwise keep
    // indexes to rows that are gone. The reset also clears the current row.
    beginResetModel();
    list_.entries_ = std::move(entries);
    endResetModel();
  }
  int rowCount(const QModelIndex& parent) const override {
    return parent.isValid() ? 0 : static_cast<int>(list_.entries_.size());
  }
  QVariant data(const QModelIndex& index, int role) const override {
    if (!index.isValid() || (role != Qt::DisplayRole && role != Qt::AccessibleTextRole)) return {};
    const CSearchResult& entry = list_.entries_[static_cast<size_t>(index.row())];
    // A row in columns gives its main text without the right-hand one, so screen readers and tips
    // get the whole text instead.
    return list_.HasColumns(entry) ? gui::ToQt(entry.WholeText()) : list_.MainText(entry);
  }

 private:
  CPickListBase& list_;
};

class CPickListBase::Painter : public QStyledItemDelegate {
 public:
  explicit Painter(CPickListBase* list) : QStyledItemDelegate(list), list_(*list) {}

  QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override {
    // Only the height matters, since a row of a QListView stretches to the width of the viewport.
    return {1, list_.RowHeight()};
  }
  void paint(QPainter* painter, const QStyleOptionViewItem& option,
             const QModelIndex& index) const override {
    painter->save();
    list_.PaintRow(*painter, index.row(), option.rect);
    painter->restore();
  }

 private:
  const CPickListBase& list_;
};

// Rows merely stores the reference here, since entries_ is not constructed yet; setModel, which
// makes the view ask for rows, waits for the body.
CPickListBase::CPickListBase(Kind kind) : kind_(kind), rows_(new Rows(this)) {
  setModel(rows_);
  setItemDelegate(new Painter(this));
  setUniformItemSizes(true);
  setFrameShape(QFrame::NoFrame);
  setFocusPolicy(Qt::NoFocus);
  setEditTriggers(NoEditTriggers);
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  setAccessibleName(gui::QtText(kind == kLevels ? text::kNameOfLevels : text::kNameOfResults));
  if (kind == kLevels) setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
}

void CPickListBase::Fill(std::vector<CSearchResult> entries, int depth) {
  depth_ = depth;
  rows_->Replace(std::move(entries));
  MeasureColumns();
  scrollToTop();
  if (kind_ == kLevels) setFixedHeight(viewportSizeHint().height());
}

QSize CPickListBase::viewportSizeHint() const {
  constexpr int kUsualRows = 8;
  const int rows = kind_ == kLevels ? static_cast<int>(entries_.size()) : kUsualRows;
  return {gui::Characters(this, 40), rows * RowHeight()};
}

void CPickListBase::MeasureColumns() {
  size_t longest = 0;
  bool has_letters = false;
  has_scores_ = false;
  for (const CSearchResult& entry : entries_) {
    const std::string_view right = HasColumns(entry) ? entry.RightText() : "";
    longest = std::max(longest, right.size());
    has_letters = has_letters || kernel::HasLetter(right);
    // One score is enough to reserve the column in each row, which keeps the texts beside it
    // aligned.
    has_scores_ = has_scores_ || entry.score != 0;
  }
  const std::string_view sample = has_letters ? kWithLetters : kDigitsOnly;
  // One character is added for room, and the sample is cut from its end: if the longest text has 5
  // digits, 6 characters remain, "904890". Without any right-hand text the sample is empty, and
  // from 23 characters on the whole sample of 24 serves.
  const size_t length = longest == 0 ? 0 : std::min(longest + 1, sample.size());
  right_sample_ = gui::ToQt(sample.substr(sample.size() - length));
}

int CPickListBase::Selected() const { return currentIndex().isValid() ? currentIndex().row() : -1; }

void CPickListBase::Select(int row) {
  // For -1 the model returns an invalid index, and making that the current one clears the
  // selection.
  selectionModel()->setCurrentIndex(rows_->index(row), QItemSelectionModel::ClearAndSelect);
  if (row >= 0) scrollTo(currentIndex());
}

int CPickListBase::RowHeight() const { return gui::Lines(this, kRowLines); }

// Decides between a row split into main and right-hand text and one that runs its whole text
// across. Notes such as warnings take the second form among the results, but not among the levels.
bool CPickListBase::HasColumns(const CSearchResult& entry) const {
  constexpr uint32_t kNotes = KX_RESULT_WARNING | KX_RESULT_INFORMATION | KX_RESULT_PO_BOX_TYPES;
  return kind_ == kLevels ? !entry.is_search_level : (entry.flags & kNotes) == 0;
}

QString CPickListBase::MainText(const CSearchResult& entry) const {
  if (entry.is_search_level) return gui::QtText(text::kSearchingOn, entry.WholeText());
  return HasColumns(entry) ? gui::ToQt(entry.MainText()) : gui::ToQt(entry.WholeText());
}

// Cuts the row from both ends, and main gets what is left. The order of the cuts is the order on
// screen: the score is taken first from the right and so stands outermost.
CPickListBase::Places CPickListBase::PlacesOf(int row, const QRect& whole) const {
  const CSearchResult& entry = entries_[static_cast<size_t>(row)];
  const int step = gui::Lines(this, kIndentLines), gap = gui::Characters(this, 1);
  // Three levels are indented by 0, 1 and 2 steps; with a depth of 3 the results follow at 3
  // steps.
  QRect rest = whole.adjusted(gap / 2 + step * (kind_ == kLevels ? row : depth_), 0, -gap, 0);
  const auto take_left = [&](int width) {
    rest.adjust(width, 0, 0, 0);
    return QRect(rest.left() - width, rest.top(), width, rest.height());
  };
  const auto take_right = [&](int width) {
    // QRect::right() is the last pixel inside, hence the 1: in a rest from 0 to 199, a width of 40
    // starts at 160.
    const QRect taken(rest.right() + 1 - width, rest.top(), width, rest.height());
    rest.adjust(0, 0, -width, 0);
    return taken;
  };

  Places places;
  places.box = take_left(step);
  places.icon = take_left(step + gap / 2);
  take_left(gap / 2);
  if (has_scores_) places.score = take_right(fontMetrics().horizontalAdvance("100%") + gap);
  if (HasColumns(entry) && !entry.RightText().empty()) {
    places.right =
        take_right(std::min(fontMetrics().horizontalAdvance(right_sample_), rest.width() / 2));
    take_right(gap);
  }
  places.main = rest;
  return places;
}

QRect CPickListBase::ExpandBox(int row) const {
  return PlacesOf(row, visualRect(rows_->index(row))).box;
}

// The colours are always those of an active window: the focus is in the search field, and the
// selection is what Enter acts on.
void CPickListBase::PaintRow(QPainter& painter, int row, const QRect& whole) const {
  const CSearchResult& entry = entries_[static_cast<size_t>(row)];
  const bool is_prompt = kind_ == kResults && (entry.flags & KX_RESULT_INFORMATION);
  const bool is_selected = row == Selected() && !(is_prompt && hint_shown && entries_.size() == 1);
  const auto colour = [this](QPalette::ColorRole role) {
    return palette().color(QPalette::Active, role);
  };
  const QColor back = colour(is_selected        ? QPalette::Highlight
                             : kind_ == kLevels ? QPalette::AlternateBase
                                                : QPalette::Base);
  const QColor ink = colour(is_selected ? QPalette::HighlightedText : QPalette::Text);
  const QColor quiet = is_selected ? ink : gui::QuietColour(ink, back);
  painter.fillRect(whole, back);

  const Places places = PlacesOf(row, whole);
  const QIcon::Mode mode = is_selected ? QIcon::Selected : QIcon::Normal;
  if (kind_ == kLevels || (entry.flags & KX_RESULT_CAN_STEP)) {
    gui::Icon(kind_ == kLevels ? "chevron-down" : "chevron-right")
        .paint(&painter, SquareIn(places.box, gui::Lines(this, kChevronLines)), Qt::AlignCenter,
               mode);
  }
  IconOf(entry).paint(&painter, SquareIn(places.icon, gui::Lines(this, kIconLines)),
                      Qt::AlignCenter, mode);

  const auto write = [&](const QRect& place, const QString& words, Qt::Alignment side) {
    painter.drawText(place, static_cast<int>(side | Qt::AlignVCenter) | Qt::TextSingleLine,
                     painter.fontMetrics().elidedText(words, Qt::ElideRight, place.width()));
  };
  painter.setFont(font());
  painter.setPen(quiet);
  if (entry.score != 0) write(places.score, QString::number(entry.score) + '%', Qt::AlignRight);
  if (!places.right.isEmpty()) write(places.right, gui::ToQt(entry.RightText()), Qt::AlignLeft);
  // The font goes in before write, which cuts the text by the metrics of the painter's current
  // font.
  if (entry.flags & KX_RESULT_WARNING) painter.setFont(gui::Scaled(font(), 1, true));
  painter.setPen(is_prompt ? quiet : ink);
  write(places.main, MainText(entry), Qt::AlignLeft);
}

void CPickListBase::paintEvent(QPaintEvent* event) {
  QListView::paintEvent(event);
  if (entries_.empty()) gui::PaintEmptyText(this, empty_text);
}

void CPickListBase::mousePressEvent(QMouseEvent* click) {
  click_activated_ = false;
  const int row = indexAt(click->pos()).row();
  if (click_lock || click->button() != Qt::LeftButton || row < 0) return;

  const bool is_address =
      kind_ == kResults && (entries_[static_cast<size_t>(row)].flags & KX_RESULT_FULL_ADDRESS);
  // The chevron is tested before Select, which may scroll the row away from under the pointer. A
  // full address is not activated by a single click and waits for the double click.
  click_activated_ = !is_address && ExpandBox(row).contains(click->pos());
  Select(row);
  on_click();
  // Activation comes last, as it may replace the entries that row points into.
  if (click_activated_) on_activate(row);
}

// When the first click has activated a row, the second would hit whatever has taken its place.
void CPickListBase::mouseDoubleClickEvent(QMouseEvent* click) {
  // Qt delivers the second press here and not to mousePressEvent, so click_activated_ still speaks
  // of the first.
  const int row = indexAt(click->pos()).row();
  if (!click_activated_ && click->button() == Qt::LeftButton && row >= 0) on_activate(row);
}

// A row whose text is cut shows it whole in a tip.
bool CPickListBase::viewportEvent(QEvent* event) {
  if (event->type() != QEvent::ToolTip) return QListView::viewportEvent(event);
  const auto* help = static_cast<QHelpEvent*>(event);
  const QModelIndex index = indexAt(help->pos());
  QString tip;
  if (index.isValid() && !click_lock) {
    const CSearchResult& entry = entries_[static_cast<size_t>(index.row())];
    const int room = PlacesOf(index.row(), visualRect(index)).main.width();
    if (fontMetrics().horizontalAdvance(MainText(entry)) > room) {
      tip = gui::PlainTip(index.data().toString());
    }
  }
  // An empty tip hides one that is still shown, as happens while click_lock is set, below the last
  // row or over a text that fits.
  QToolTip::showText(help->globalPos(), tip, viewport(), visualRect(index));
  return true;
}
