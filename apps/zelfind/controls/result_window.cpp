/*
 * Shows a final address as one field for each line, with the lines of extra data on a second tab.
 * Update sorts the lines of the layout into these two groups; is_addenza_ and XLine::line keep the
 * mapping, by which edits are reported and GetLineTexts restores the layout order. A key reaches
 * TakeKey before its field, which lets it move between lines or join them. Joins and splits are
 * requested through callbacks, first unforced and, if the person agrees to lose text, again
 * forced. A new state may arrive inside such a call, so rows are looked up afresh afterwards.
 */
#include "apps/zelfind/controls/result_window.h"

#include <QApplication>
#include <QFormLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QTabBar>
#include <QTabWidget>
#include <algorithm>

#include "apps/zelfind/controls/addenza_list.h"
#include "apps/zelfind/controls/one_line.h"
#include "apps/zelfind/texts.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/storable_text.h"
#include "gui/framework/qt/text.h"
#include "kernel/text/characters.h"

// The field of one line.
class KXCAddressEdit : public QLineEdit {
 public:
  KXCAddressEdit() {
    setValidator(&rules_);
    rules_.on_too_long = [this] { on_full(maxLength(), text() != shown_); };
  }

  // Caret and selection keep their places.
  void Show(const QString& line, int longest) {
    shown_ = line;
    // The anchor is the end of the selection away from the caret. With a selection from 2 to 5 and
    // the caret at 2, the anchor is 5, and setSelection(5, -3) below restores both.
    const int caret = cursorPosition();
    const int anchor = !hasSelectedText()          ? caret
                       : selectionStart() == caret ? selectionEnd()
                                                   : selectionStart();
    // A limit cuts what is there already, and typed text that became an address may be longer.
    const int limit = std::max(longest, static_cast<int>(line.size()));
    rules_.has_tabs = !zelfind::OneLine::Fits(line);
    if (text() == line && maxLength() == limit) return;
    // The limit has to be set first, or setText would cut the line at the old one. setText does
    // not emit textEdited, so LineChanged is not called for it.
    setMaxLength(limit);
    setText(line);
    const int from = std::min(anchor, static_cast<int>(line.size()));
    setSelection(from, std::min(caret, static_cast<int>(line.size())) - from);
  }

  // Most styles would draw it like any other field.
  void SetReadOnly(bool read_only) {
    setReadOnly(read_only);
    QPalette colours;
    if (read_only) colours.setColor(QPalette::Base, Qt::transparent);
    setPalette(colours);
  }

  bool LastKeyWasDigit() const { return last_key_was_digit_; }

  std::function<bool(int key)> take_key;
  std::function<void(int longest, bool is_changed)> on_full;

 protected:
  void keyPressEvent(QKeyEvent* key) override {
    // Recorded before the key is handled, because QLineEdit emits textEdited from within
    // keyPressEvent and LineChanged asks for it there.
    last_key_was_digit_ = key->key() >= Qt::Key_0 && key->key() <= Qt::Key_9 &&
                          !key->modifiers().testFlag(Qt::KeypadModifier);
    // Starts as taken, so a key whose handler ends without an answer is not also typed into the
    // field.
    bool is_taken = true;
    gui::Guarded([&] { is_taken = take_key(key->key()); });
    if (!is_taken) QLineEdit::keyPressEvent(key);
  }

 private:
  zelfind::AddressText rules_{*this};
  QString shown_;  // before the person changed it
  bool last_key_was_digit_ = false;
};

namespace {

// As tall as its lines, while these leave the window most of the screen.
class LinesArea : public QScrollArea {
 public:
  explicit LinesArea(QWidget* lines) {
    setFrameShape(QFrame::NoFrame);
    setWidgetResizable(true);
    setFocusPolicy(Qt::NoFocus);
    setWidget(lines);
    // setWidget switches the filling on, so it can only be turned off afterwards.
    lines->setAutoFillBackground(false);
    viewport()->setAutoFillBackground(false);
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
      if (now != nullptr && widget()->isAncestorOf(now)) ensureWidgetVisible(now);
    });
  }

  QSize minimumSizeHint() const override {
    const QSize lines = widget()->minimumSizeHint();
    const int tallest = screen()->availableSize().height() * 2 / 5;
    if (lines.height() <= tallest) return lines;
    return {lines.width() + verticalScrollBar()->sizeHint().width(), tallest};
  }

 protected:
  bool eventFilter(QObject* object, QEvent* event) override {
    // QScrollArea filters the events of its widget, and a LayoutRequest there means that the lines
    // may need another size; the layouts outside learn of it through updateGeometry.
    if (event->type() == QEvent::LayoutRequest) updateGeometry();
    return QScrollArea::eventFilter(object, event);
  }
};

constexpr int kAddressView = 0, kAddenzaView = 1;
constexpr int kFirstRowControl = 20;

bool MayTruncate(QWidget* parent, gui::TextId question) {
  const std::vector answers = {gui::Answer::kYes, gui::Answer::kNo};
  return gui::Ask(parent, {gui::QtText(question), gui::Tone::kWarning, answers}) ==
         gui::Answer::kYes;
}

}  // namespace

CResultWnd::CResultWnd(QWidget* parent)
    : QWidget(parent),
      tabs_(new QTabWidget),
      form_(new QFormLayout),
      addenza_(new CAddenzaListCtrl) {
  auto* address = new QWidget;
  address->setLayout(form_);
  form_->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
  tabs_->setTabPosition(QTabWidget::South);
  tabs_->addTab(new LinesArea(address), gui::QtText(text::kAddressTab));
  tabs_->addTab(addenza_, gui::QtText(text::kAddenzaTab));
  tabs_->tabBar()->hide();

  auto* whole = new QVBoxLayout(this);
  whole->setContentsMargins({});
  whole->addWidget(tabs_);
}

void CResultWnd::Update(const CUnivState& state) {
  const std::vector<XLineInfo>& lines = state.layout.lines;
  is_addenza_.clear();
  for (const XLineInfo& info : lines) is_addenza_.push_back(info.kind == XLineInfo::kAddenza);
  SetRowCount(static_cast<size_t>(std::ranges::count(is_addenza_, false)));

  std::vector<CAddenzaLine> addenza;
  size_t row = 0;
  for (size_t i = 0; i < lines.size(); ++i) {
    const std::string value = i < state.final_address.size() ? state.final_address[i].text : "";
    if (!is_addenza_[i]) {
      UpdateRow(row++, state.layout, static_cast<int>(i), value);
      continue;
    }
    const auto full = std::ranges::find(state.addenza_lines, i, &XFullAddenzaLine::line);
    const bool has_items = !value.empty() && full != state.addenza_lines.end();
    addenza.emplace_back(value, has_items ? full->text : value, lines[i], state.layout);
  }

  tabs_->tabBar()->setVisible(!addenza.empty());
  if (addenza.empty() || !state.HasFinalAddress()) tabs_->setCurrentIndex(kAddressView);
  addenza_->Rebuild(std::move(addenza));
  if (isVisible()) FocusFirstLine();
}

// Rows come and go only at the end, so the row number captured by a field's callbacks keeps its
// meaning as long as the row exists.
void CResultWnd::SetRowCount(size_t count) {
  while (rows_.size() > count) {
    // The state may have come while the field is still handling a key.
    const XLine gone = rows_.back();
    rows_.pop_back();
    const QFormLayout::TakeRowResult items = form_->takeRow(gone.edit);
    for (QLayoutItem* item : {items.labelItem, items.fieldItem}) {
      const std::unique_ptr<QLayoutItem> owner(item);
      item->widget()->hide();
      item->widget()->deleteLater();
    }
    // The field lives on until the event loop runs, and a row added before then takes the same
    // number.
    gui::SetControlId(gone.edit, 0);
  }
  while (rows_.size() < count) {
    const size_t row = rows_.size();
    const XLine added{new QLabel, new KXCAddressEdit};
    added.caption->setTextFormat(Qt::PlainText);
    added.caption->setBuddy(added.edit);
    added.edit->take_key = [this, row](int key) { return TakeKey(row, key); };
    added.edit->on_full = [this](int longest, bool is_changed) {
      if (on_line_full) on_line_full(longest, is_changed);
    };
    connect(added.edit, &QLineEdit::textEdited, [this, row] { LineChanged(row); });
    gui::SetControlId(added.edit, kFirstRowControl + static_cast<int>(row));
    form_->addRow(added.caption, added.edit);
    // A layout shows new widgets only later, and the focus is wanted now.
    added.caption->show();
    added.edit->show();
    rows_.push_back(added);
  }
}

void CResultWnd::UpdateRow(size_t row, const XLayoutInfo& layout, int line,
                           const std::string& value) {
  const XLineInfo& info = layout.lines[static_cast<size_t>(line)];
  const QString caption = gui::ToQt(info.caption);
  XLine& shown = rows_[row];
  shown.line = line;
  shown.caption->setText(caption.isEmpty() && line == 0 ? gui::QtText(text::kAddressTab)
                                                        : gui::Literal(caption));
  shown.edit->setAccessibleName(caption.isEmpty() ? gui::QtText(text::kNameOfAddressLine, row + 1)
                                                  : caption);
  shown.edit->SetReadOnly(!layout.allows_editing || info.read_only);
  shown.edit->Show(gui::ToQt(value), info.width);
}

std::vector<std::string> CResultWnd::GetLineTexts() {
  std::vector<std::string> texts;
  size_t row = 0, extra = 0;
  for (const bool is_addenza : is_addenza_) {
    texts.push_back(is_addenza ? addenza_->GetReturnText(extra++)
                               : gui::FromQt(rows_[row++].edit->text()));
  }
  return texts;
}

void CResultWnd::LineChanged(size_t row) {
  if (row >= rows_.size()) return;
  KXCAddressEdit* edit = rows_[row].edit;
  std::string line = gui::FromQt(edit->text());

  // A house number that is typed in front of a street is parted from it.
  const bool is_new_number = row == 0 && line.size() > 1 && kernel::IsDigit(line[0]) &&
                             kernel::IsAnyLetter(line[1]) && edit->LastKeyWasDigit() &&
                             line[0] != first_character_;
  // With "Station Road" in the first field, a 4 typed in front gives "4Station Road" and then "4
  // Station Road". The caret stays at 1, before the space, so a 2 typed next makes "42 Station
  // Road". Once the 4 has been reported, first_character_ keeps the same digit from being parted
  // again.
  if (is_new_number) {
    line.insert(1, " ");
    edit->Show(gui::ToQt(line), edit->maxLength());
  }
  if (row == 0 && !line.empty()) first_character_ = line[0];
  if (on_line_change) on_line_change(rows_[row].line, line);
}

// Returns true if the field must not see the key, as for a row that is gone while its field still
// handles one.
bool CResultWnd::TakeKey(size_t row, int key) {
  if (row >= rows_.size()) return true;
  const KXCAddressEdit* edit = rows_[row].edit;
  if (key == Qt::Key_Up || key == Qt::Key_Down) {
    // Above row 0 the unsigned subtraction wraps to a huge number, and the test against the size
    // stops it; JoinLines is protected in the same way.
    const size_t next = key == Qt::Key_Up ? row - 1 : row + 1;
    if (next < rows_.size()) rows_[next].edit->setFocus(Qt::TabFocusReason);
    return true;
  }

  const bool joins_up = key == Qt::Key_Backspace && edit->cursorPosition() == 0;
  const bool joins_down = key == Qt::Key_Delete && edit->cursorPosition() == edit->text().size();
  if (edit->hasSelectedText() || (!joins_up && !joins_down)) return false;
  // Backspace passes the row above, since JoinLines joins at the end of the row it is given. A
  // read-only field swallows the key.
  if (!edit->isReadOnly()) JoinLines(joins_up ? row - 1 : row);
  return true;
}

void CResultWnd::JoinLines(size_t row) {
  if (row >= rows_.size() || !on_join) return;
  const int line = rows_[row].line;
  // The end of the first line is where the second is expected to begin; on_join takes the position
  // by reference and may move it.
  int caret = static_cast<int>(rows_[row].edit->text().size());
  if (!on_join(line, caret, false)) {
    if (!MayTruncate(this, text::kAskTruncatingJoin)) return;
    on_join(line, caret, true);
  }
  FocusRow(row, caret);
}

void CResultWnd::SplitLine(QWidget* control) {
  const auto found = std::ranges::find(rows_, control, &XLine::edit);
  if (found == rows_.end() || found->edit->isReadOnly() || !on_split) return;
  // Copied out before on_split, since a state that arrives within it may change rows_ and leave
  // found dangling.
  const size_t row = static_cast<size_t>(found - rows_.begin());
  const int line = found->line, caret = found->edit->cursorPosition();
  if (!on_split(line, caret, false)) {
    if (!MayTruncate(this, text::kAskTruncatingSplit)) return;
    on_split(line, caret, true);
  }
  FocusRow(row + 1, 0);
}

void CResultWnd::FocusRow(size_t row, int caret) {
  if (row >= rows_.size()) return;
  rows_[row].edit->setFocus(Qt::OtherFocusReason);
  rows_[row].edit->setCursorPosition(caret);
}

bool CResultWnd::ShowsAddenza() const { return tabs_->currentIndex() == kAddenzaView; }

void CResultWnd::ToggleAddenzaView() {
  if (tabs_->tabBar()->isHidden()) return;
  tabs_->setCurrentIndex(ShowsAddenza() ? kAddressView : kAddenzaView);
  tabs_->tabBar()->setFocus(Qt::TabFocusReason);
}

QWidget* CResultWnd::GetNextControl(QWidget* control, int step) const {
  std::vector<QWidget*> chain;
  if (ShowsAddenza()) {
    chain = addenza_->Controls();
  } else {
    for (const XLine& row : rows_) chain.push_back(row.edit);
  }
  if (!tabs_->tabBar()->isHidden()) chain.push_back(tabs_->tabBar());

  // A control outside the chain gets the place after the last. For a step forward that becomes -1,
  // so a step of 1 gives the first; with three controls, a step of -1 goes from 3 to the last, at
  // 2.
  ptrdiff_t place = std::ranges::find(chain, control) - chain.begin();
  if (place == std::ssize(chain) && step >= 0) place = -1;
  place += step;
  return place >= 0 && place < std::ssize(chain) ? chain[static_cast<size_t>(place)] : nullptr;
}

void CResultWnd::FocusFirstLine() {
  if (!isAncestorOf(window()->focusWidget())) FocusView();
}

void CResultWnd::FocusView() {
  if (QWidget* first = GetNextControl(nullptr, 1)) first->setFocus(Qt::OtherFocusReason);
}

void CResultWnd::showEvent(QShowEvent* event) {
  QWidget::showEvent(event);
  // Forgets the first character reported for an earlier address, so the same digit typed in front
  // of the next one is parted as well.
  first_character_ = ' ';
  FocusView();
}
