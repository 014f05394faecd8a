/*
 * Edits one line of text in which a key is written as a token in braces, such as {Tab}. Insertion
 * marks the tokens in the character format, and UnitAt reads the marks back, so that stepping,
 * erasing and selecting treat a token as one character. Key presses come to event() first: while
 * recording, Record turns them into tokens, and what has none goes on to keyPressEvent. Typed and
 * pasted text has to pass TakesLetters and Room before it enters the document.
 */
#include "apps/zelsetup/controls/paste_edit.h"

#include <QKeyEvent>
#include <QMimeData>
#include <QPainter>
#include <QScrollBar>
#include <QStyleOptionFrame>
#include <QSyntaxHighlighter>
#include <QTextBlock>
#include <QTimer>
#include <QToolButton>
#include <algorithm>

#include "apps/zelsetup/controls/info_area.h"
#include "apps/zelsetup/model/key_sequence.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/editor_host.h"
#include "gui/framework/paste/unknown_keys.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/keys.h"
#include "gui/framework/qt/storable_text.h"
#include "gui/framework/qt/text.h"

namespace {

// The document only marks its tokens. Their colour is laid over it, so that it can follow the
// palette without being an edit.
constexpr int kIsTokenProperty = QTextFormat::UserProperty;
// In pixels: the room for the frame, and that between the frame and the text.
constexpr int kPasteEditFrame = 2, kPasteEditPadding = 2;

QTextCharFormat PasteFormat(bool is_token) {
  QTextCharFormat format;
  if (is_token) format.setProperty(kIsTokenProperty, true);
  return format;
}

class TokenColouring : public QSyntaxHighlighter {
 public:
  explicit TokenColouring(QTextEdit* edit) : QSyntaxHighlighter(edit->document()), edit_(edit) {}

 protected:
  void highlightBlock(const QString&) override {
    // A disabled box shows its tokens in the colour of the other text. As this is decided here,
    // event() has to rehighlight when the enabled state changes.
    if (!edit_->isEnabled()) return;
    const QColor colour =
        gui::ToneColour(gui::Tone::kError, edit_->palette().color(QPalette::Base));
    for (const QTextLayout::FormatRange& run : currentBlock().textFormats()) {
      if (run.format.hasProperty(kIsTokenProperty)) setFormat(run.start, run.length, colour);
    }
  }

 private:
  const QTextEdit* edit_;
};

// Neither key has a token, so neither is lost to recording.
bool SwitchesRecording(const QKeyEvent& event) {
  return event.key() == Qt::Key_Pause ||
         gui::KeyCodeOf(event) == (desktop::kCtrl | desktop::kSpaceKey);
}

bool IsTyping(const QKeyEvent& event) {
  // Backspace and Return carry text too, but as control characters, which isPrint turns down.
  return !event.text().isEmpty() && event.text().front().isPrint() &&
         !(event.modifiers() & (Qt::ControlModifier | Qt::AltModifier));
}

}  // namespace

KXCPasteEdit::KXCPasteEdit(KXCInfoArea* info_area)
    : record_button_(new KXCRecordBtn(this)), colouring_(new TokenColouring(this)) {
  setFrameShape(NoFrame);
  // The panel is painted on the box itself, behind the viewport, and a filled viewport would cover
  // it.
  viewport()->setAutoFillBackground(false);
  setAcceptRichText(false);
  setAcceptDrops(false);
  setTabChangesFocus(true);
  setLineWrapMode(NoWrap);
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
  document()->setDocumentMargin(kPasteEditPadding);

  record_button_->setAutoRaise(true);
  record_button_->setCheckable(true);
  // If a click on the button took the focus, focusOutEvent would stop the recording and hide the
  // button.
  record_button_->setFocusPolicy(Qt::NoFocus);
  record_button_->hide();
  gui::SetControlId(record_button_, kRecordButtonId);
  if (info_area != nullptr) info_area->Bind(record_button_, help::kRecordButton);
  connect(record_button_, &QToolButton::clicked, this, &KXCPasteEdit::SetRecording);
  ShowRecording();
}

// A box that goes away while it records would otherwise leave its host set busy.
KXCPasteEdit::~KXCPasteEdit() { SetRecording(false); }

void KXCPasteEdit::SetText(std::string_view text) {
  clear();
  InsertWithTokens(gui::ToQt(text));
  // Undo must not lead back to the text from before the call.
  document()->clearUndoRedoStacks();
  moveCursor(QTextCursor::End);
  // The cursor stands at the end, but a long text shows its beginning.
  horizontalScrollBar()->setValue(0);
}

void KXCPasteEdit::SetFallback(std::string_view text) {
  fallback_ = gui::ToQt(text);
  ShowRecording();
}

// toPlainText would turn no-break spaces into plain ones.
std::string KXCPasteEdit::Text() const { return gui::FromQt(document()->toRawText()); }

void KXCPasteEdit::SetRecording(bool recording) {
  // Losing the focus and the destructor call this whether or not the box records, so the host is
  // told of real changes and nothing else.
  if (std::exchange(recording_, recording) == recording) return;
  if (zelsetup::EditorHost* host = zelsetup::HostOf(this)) host->SetBusy(recording);
  ShowRecording();
}

void KXCPasteEdit::ShowRecording() {
  const QString action = gui::QtText(recording_ ? text::kStopRecording : text::kStartRecording);
  record_button_->setChecked(recording_);
  record_button_->setIcon(
      gui::Icon(recording_ ? "stop-circle" : "record-circle", gui::Tone::kError));
  record_button_->setToolTip(action);
  record_button_->setAccessibleName(action);
  setPlaceholderText(recording_ ? gui::QtText(text::kPressKeysToRecord) : fallback_);
}

// The token around the character at this place, or else that one character. In a{Tab}b place 3
// gives 1 to 6 and place 0 gives 0 to 1. Places outside the text give an empty span at the nearer
// end, so callers may pass -1 or the length.
KXCPasteEdit::Span KXCPasteEdit::UnitAt(int place) const {
  const QTextBlock line = document()->firstBlock();
  const QString text = line.text();
  // Tokens that follow each other are one run of the document.
  for (const QTextLayout::FormatRange& run : line.textFormats()) {
    if (!run.format.hasProperty(kIsTokenProperty)) continue;
    for (int start = run.start, end = 0; start < run.start + run.length; start = end) {
      end = static_cast<int>(text.indexOf(u'}', start)) + 1;
      // Without a closing brace the rest of the run is no token, and its characters count singly.
      if (end == 0) break;
      if (place >= start && place < end) return {start, end};
    }
  }
  const int length = static_cast<int>(text.size());
  return {std::clamp(place, 0, length), std::clamp(place + 1, 0, length)};
}

int KXCPasteEdit::Room() const {
  // Inserting replaces the selection, so selected characters count as free: of 10 with 4 selected,
  // 6 are kept.
  const qsizetype kept = document()->toRawText().size() - textCursor().selectedText().size();
  return std::max(0, kMostCharacters - static_cast<int>(kept));
}

// The box is still at work on the key when it tells something.
bool KXCPasteEdit::TakesLetters(const QString& text) {
  if (gui::IsStorable(text)) return true;
  // With the box as context, the message is dropped if the box is destroyed before the event loop
  // gets to it.
  QTimer::singleShot(0, this, [this, text] { gui::TellNotStorable(this, text); });
  return false;
}

void KXCPasteEdit::TellUnknownKeys() {
  const std::vector<std::string> unknown = gui::UnknownNamesIn(Text());
  if (unknown.empty()) return;
  // The text stays as it is, and of several unknown names the first is told.
  QTimer::singleShot(0, this, [this, name = "{" + unknown.front() + "}"] {
    gui::Tell(this, gui::QtText(text::kNoSuchKey, name));
  });
}

void KXCPasteEdit::TellFull() {
  QTimer::singleShot(0, this,
                     [this] { gui::Tell(this, gui::QtText(text::kKeyBoxFull, kMostCharacters)); });
}

void KXCPasteEdit::Insert(const QString& text, bool is_token) {
  if (text.isEmpty() || !TakesLetters(text)) return;
  // Text that does not fit is refused whole, so a recorded token is not cut in two.
  if (text.size() > Room()) return TellFull();
  QTextCursor cursor = textCursor();
  cursor.insertText(text, PasteFormat(is_token));
  // textCursor() returns a copy, so the box's own cursor has to be set.
  setTextCursor(cursor);
}

void KXCPasteEdit::InsertWithTokens(const QString& text) {
  QTextCursor cursor = textCursor();
  // One edit block makes the whole insertion a single step for undo.
  cursor.beginEditBlock();
  qsizetype done = 0, open = 0, close = 0;
  // For a{Tab}b{ the first round inserts a and then {Tab} as a token. The second finds no closing
  // brace, and b{ follows as plain text.
  while ((open = text.indexOf(u'{', done)) >= 0 && (close = text.indexOf(u'}', open)) >= 0) {
    cursor.insertText(text.sliced(done, open - done), PasteFormat(false));
    cursor.insertText(text.sliced(open, close + 1 - open), PasteFormat(true));
    done = close + 1;
  }
  cursor.insertText(text.sliced(done), PasteFormat(false));
  cursor.endEditBlock();
  setTextCursor(cursor);
}

bool KXCPasteEdit::Record(const QKeyEvent& event) {
  const ReplayKeyCode code = gui::KeyCodeOf(event);
  std::string token;
  const bool is_token =
      CfgKeyToText(code & desktop::kVirtualKeyBits, token, (code & desktop::kCtrl) != 0,
                   (code & desktop::kShift) != 0, (code & desktop::kAlt) != 0);
  // The key counts as taken even when Insert refuses the token, or a full box would go on to treat
  // it as typing.
  if (is_token) Insert(gui::ToQt(token), true);
  return is_token;
}

void KXCPasteEdit::Step(bool forwards, bool select) {
  QTextCursor cursor = textCursor();
  if (cursor.hasSelection() && !select) {
    // Without Shift a selection collapses to its end in the direction of the key, as in other text
    // fields.
    cursor.setPosition(forwards ? cursor.selectionEnd() : cursor.selectionStart());
  } else {
    const int place = cursor.position();
    // Backwards, the unit is that of the character before the cursor: behind the token in a{Tab}b,
    // at 6, place 5 gives the start 1.
    cursor.setPosition(forwards ? UnitAt(place).end : UnitAt(place - 1).start,
                       select ? QTextCursor::KeepAnchor : QTextCursor::MoveAnchor);
  }
  setTextCursor(cursor);
}

void KXCPasteEdit::Erase(bool forwards) {
  // At either end of the text there is nothing to select in that direction, and nothing is
  // removed.
  if (!textCursor().hasSelection()) Step(forwards, true);
  textCursor().removeSelectedText();
}

// Widens the selection until no token is cut. A bare cursor inside a token selects it: at 3 in
// a{Tab}b the start becomes 1 and the end 6. At the edge of a token both stay equal and nothing
// changes.
void KXCPasteEdit::SelectWholeTokens() {
  QTextCursor cursor = textCursor();
  const int start = UnitAt(cursor.selectionStart()).start;
  const int end = UnitAt(cursor.selectionEnd() - 1).end;
  if (start == cursor.selectionStart() && end == cursor.selectionEnd()) return;

  // The moving end stays on its side, so that a drag or Shift with a key can go on from there.
  const bool backwards = cursor.position() < cursor.anchor();
  cursor.setPosition(backwards ? end : start);
  cursor.setPosition(backwards ? start : end, QTextCursor::KeepAnchor);
  setTextCursor(cursor);
}

bool KXCPasteEdit::event(QEvent* event) {
  const QEvent::Type type = event->type();
  if (type == QEvent::PaletteChange || type == QEvent::EnabledChange) {
    // Recolouring would otherwise be signalled as a change of the text.
    const QSignalBlocker no_edit(this);
    colouring_->rehighlight();
  }
  if (type == QEvent::Paint) PaintPanel();
  if (type != QEvent::KeyPress && type != QEvent::ShortcutOverride) return QTextEdit::event(event);

  // Menu keys and Tab would be gone before keyPressEvent.
  auto* key = static_cast<QKeyEvent*>(event);
  if (!recording_ && !SwitchesRecording(*key)) return QTextEdit::event(event);
  if (type == QEvent::KeyPress) {
    if (SwitchesRecording(*key)) {
      // Holding the key down would switch recording on and off in turn.
      if (!key->isAutoRepeat()) SetRecording(!recording_);
    } else if (!Record(*key)) {
      keyPressEvent(key);
    }
  }
  // An accepted ShortcutOverride makes Qt send the key on as a KeyPress instead of firing a
  // shortcut, which is how recording gets to see it.
  event->accept();
  return true;
}

void KXCPasteEdit::keyPressEvent(QKeyEvent* event) {
  const int key = event->key();
  if (key == Qt::Key_Left || key == Qt::Key_Right) {
    Step(key == Qt::Key_Right, event->modifiers().testFlag(Qt::ShiftModifier));
  } else if ((key == Qt::Key_Backspace || key == Qt::Key_Delete) &&
             !event->matches(QKeySequence::Cut)) {
    // Where the platform has Shift+Delete for Cut, it is left to the base class below.
    Erase(key == Qt::Key_Delete);
  } else if (key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Tab) {
    // They are for the dialog, and no part of one line.
    event->ignore();
  } else if (IsTyping(*event)) {
    Insert(event->text());
    // A closing brace may complete a name written by hand, so the names are checked now.
    if (event->text() == u"}") TellUnknownKeys();
  } else {
    QTextEdit::keyPressEvent(event);
    // Home, End or the Up and Down keys know nothing of tokens, so the result is put right
    // afterwards.
    SelectWholeTokens();
  }
}

// Text still being composed is not shown; its commit string is empty, and Insert ignores that.
void KXCPasteEdit::inputMethodEvent(QInputMethodEvent* event) { Insert(event->commitString()); }

void KXCPasteEdit::insertFromMimeData(const QMimeData* source) {
  QString text = source->text();
  // Line breaks and tabs go, which keeps the text to one line.
  text.removeIf([](QChar character) { return !character.isPrint(); });
  if (!TakesLetters(text)) return;
  if (text.size() > Room()) {
    text.truncate(Room());
    const qsizetype open = text.lastIndexOf(u'{');
    // The cut may fall inside a token. With room for 4, a{Tab} becomes a{Ta, whose last brace is
    // an open one, and a is left.
    if (open > text.lastIndexOf(u'}')) text.truncate(open);
    TellFull();
  }
  InsertWithTokens(text);
  TellUnknownKeys();
}

void KXCPasteEdit::mousePressEvent(QMouseEvent* event) {
  QTextEdit::mousePressEvent(event);
  SelectWholeTokens();
}

void KXCPasteEdit::mouseMoveEvent(QMouseEvent* event) {
  QTextEdit::mouseMoveEvent(event);
  SelectWholeTokens();
}

void KXCPasteEdit::mouseDoubleClickEvent(QMouseEvent* event) {
  QTextEdit::mouseDoubleClickEvent(event);
  // A double click takes the word Tab out of {Tab}, and this adds the braces.
  SelectWholeTokens();
}

void KXCPasteEdit::focusInEvent(QFocusEvent* event) {
  QTextEdit::focusInEvent(event);
  record_button_->show();
  // A click sets the cursor itself; scrolling to the old one first would move the text under the
  // pointer.
  if (event->reason() != Qt::MouseFocusReason) ensureCursorVisible();
  update();
}

void KXCPasteEdit::focusOutEvent(QFocusEvent* event) {
  QTextEdit::focusOutEvent(event);
  SetRecording(false);
  // The context menu needs the selection.
  if (event->reason() == Qt::PopupFocusReason) return;
  record_button_->hide();
  QTextCursor cursor = textCursor();
  cursor.clearSelection();
  setTextCursor(cursor);
  horizontalScrollBar()->setValue(0);
  update();
}

QSize KXCPasteEdit::sizeHint() const {
  return {gui::Characters(this, 26), minimumSizeHint().height()};
}

QSize KXCPasteEdit::minimumSizeHint() const {
  // A line spacing of 16 gives a height of 24, with padding and frame above and below.
  return {gui::Characters(this, 14),
          fontMetrics().lineSpacing() + 2 * (kPasteEditPadding + kPasteEditFrame)};
}

// The button's room is kept free while it is hidden, so that the text does not move with the focus.
void KXCPasteEdit::resizeEvent(QResizeEvent* event) {
  // The button is a square within the frame: at a height of 24 its side is 20, and the right
  // margin becomes 22.
  const int side = height() - 2 * kPasteEditFrame;
  record_button_->setGeometry(width() - kPasteEditFrame - side, kPasteEditFrame, side, side);
  record_button_->setIconSize(QSize(side, side) * 0.7);
  const QMargins margins = QMargins(0, 0, side, 0) + kPasteEditFrame;
  // New margins resize the viewport, which leads back here, so they are set only when they differ.
  if (viewportMargins() != margins) setViewportMargins(margins);
  QTextEdit::resizeEvent(event);
}

// The box looks like the one-line fields beside it, and shows the focus as they do.
void KXCPasteEdit::PaintPanel() {
  QStyleOptionFrame panel;
  // This takes over the state of the box, focus included, which is why the focus events call
  // update().
  panel.initFrom(this);
  panel.state |= QStyle::State_Sunken;
  // Styles draw the field's frame only for a line width above zero.
  panel.lineWidth = style()->pixelMetric(QStyle::PM_DefaultFrameWidth, &panel, this);
  QPainter painter(this);
  style()->drawPrimitive(QStyle::PE_PanelLineEdit, &panel, &painter, this);
}
