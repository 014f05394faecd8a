// A one-line box for a key sequence: plain text mixed with keys in braces, as in "Dear {Tab}". Such
// a token stands out, and the caret, the selection and deleting treat it as one character. While
// the box records, a key with a name or with Ctrl or Alt becomes its token instead of acting.
#pragma once

#include <QTextEdit>
#include <string>

class KXCInfoArea;
class QSyntaxHighlighter;
class QToolButton;
using KXCRecordBtn = QToolButton;

class KXCPasteEdit : public QTextEdit {
 public:
  // Of what is typed. A longer text from the configuration is kept whole.
  static constexpr int kMostCharacters = 99;
  static constexpr int kRecordButtonId = 115;

  // The record button tells the area what it is for.
  explicit KXCPasteEdit(KXCInfoArea* info_area = nullptr);
  ~KXCPasteEdit() override;

  void SetText(std::string_view text);
  std::string Text() const;
  // What counts while the box is empty; it shows faintly then.
  void SetFallback(std::string_view text);

  // The record button, Ctrl+Space and Pause switch it too. Leaving the box ends it.
  void SetRecording(bool recording);
  bool IsRecording() const { return recording_; }

  QSize sizeHint() const override;
  QSize minimumSizeHint() const override;

 protected:
  bool event(QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void inputMethodEvent(QInputMethodEvent* event) override;
  void insertFromMimeData(const QMimeData* source) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void focusInEvent(QFocusEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;

 private:
  struct Span {
    int start, end;
  };
  // The token that holds the character at this place, else that character alone.
  Span UnitAt(int place) const;
  // Nothing happens when the text would not fit.
  void Insert(const QString& text, bool is_token = false);
  // Whether the configuration can hold it. If not, the person is told.
  bool TakesLetters(const QString& text);
  void TellUnknownKeys();
  void TellFull();
  int Room() const;
  // Puts the text in the place of the selection; what stands in braces becomes a token.
  void InsertWithTokens(const QString& text);
  bool Record(const QKeyEvent& event);
  void Step(bool forwards, bool select);
  void Erase(bool forwards);
  void SelectWholeTokens();
  void ShowRecording();
  void PaintPanel();

  KXCRecordBtn* record_button_;
  QSyntaxHighlighter* colouring_;
  QString fallback_;
  bool recording_ = false;
};
