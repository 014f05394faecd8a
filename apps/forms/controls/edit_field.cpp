// Edit fields: one line of text, with events for the keys that mean something at its ends, and
// perhaps a pair of spin arrows.
#include <QDropEvent>
#include <QInputMethodEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QToolButton>
#include <algorithm>

#include "apps/forms/controls/control.h"
#include "apps/forms/dialogs/message_box.h"
#include "apps/forms/focus.h"
#include "apps/forms/form_window.h"
#include "apps/forms/keys.h"
#include "apps/forms/metrics.h"
#include "apps/forms/run_loop.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/storable_text.h"
#include "gui/framework/qt/text.h"
#include "kernel/text/characters.h"

namespace forms {
namespace {

constexpr int kLongestField = 4095;

void TellPerson(const QString& message) {
  // Lives until the message has been closed, as it supplies the parent window.
  const SystemDialog dialog;
  gui::Tell(dialog.Parent(), message);
}

// Lets a field show just what the program will get: Windows-1252, in the case that it asked for.
class FieldRules : public gui::StorableText {
 public:
  FieldRules(QLineEdit& field, uint32_t style) : StorableText(field, TellPerson), style_(style) {}

  // Changes the input in place and answers Acceptable or Invalid, so a keystroke is either shown
  // in its final form or refused.
  State validate(QString& input, int& caret) const override {
    gui::TakePlainLetters(input);
    if (StorableText::validate(input, caret) == Invalid) return Invalid;
    std::string text = gui::FromQt(input);
    if ((style_ & (kUpperCase | kLowerCase)) != 0) {
      // Upper case wins when both bits are set.
      std::ranges::transform(text, text.begin(),
                             (style_ & kUpperCase) != 0 ? kernel::ToUpper : kernel::ToLower);
    }
    // Going to the program's characters and back shows the person what Text will return. The caret
    // is then kept within the result, should that be shorter.
    input = gui::ToQt(text);
    caret = std::min(caret, static_cast<int>(input.size()));
    return Acceptable;
  }

 private:
  const uint32_t style_;
};

class EditField : public QLineEdit, public Control {
 public:
  EditField(const Request& request, int maximum_length) : Control(request, kEdit, *this) {
    // Zero or a negative length means the longest field, and a greater one is cut to 4095.
    setMaxLength(maximum_length > 0 ? std::min(maximum_length, kLongestField) : kLongestField);
    // File names go in and out through conversions of their own, so the rules for ordinary text
    // are not put on them.
    if (!Has(kFileName)) setValidator(new FieldRules(*this, bits));
    setReadOnly(Has(kReadOnly));
    setDragEnabled(true);
    if (Has(kSpinBar)) {
      up_ = NewSpinArrow(Qt::UpArrow, key::kUp);
      down_ = NewSpinArrow(Qt::DownArrow, key::kDown);
    }
    if (Has(kReadOnly)) LookReadOnly();
    // textEdited follows editing by the person and not setText, so FRMSetValue sends no kChanged.
    connect(this, &QLineEdit::textEdited, [this] { Tell(kChanged); });
  }

  QRect Place(const Grid& grid) const override {
    return grid.Strip(cells, bits, TheMetrics().control_height);
  }

  bool OnKey(ReplayKeyCode code) override {
    // Step keys are taken whatever the program does with them, and so reach neither the form's
    // keys nor QLineEdit.
    if (IsStepKey(code)) {
      SendWith(form, id, kStepKey, code);
      return true;
    }
    const std::optional<Event> event = EventAtCaret(code);
    int32_t caret = Selection().first;
    if (event) SendWith(form, id, *event, caret);
    return event.has_value();
  }
  bool OnCharacter(char character) override {
    // An answer other than zero means that the program has used the character, which then does not
    // enter the field.
    return SendWith(form, id, kCharacterTyped, character) != 0;
  }
  void OnEntered() override { Has(kCaretAtStart) ? setCursorPosition(0) : selectAll(); }

  std::optional<std::string> Text() const override {
    return Has(kFileName) ? gui::FileNameFromQt(text()) : gui::FromQt(text());
  }
  // The limit is for typing: a longer text of the program's would otherwise come back cut.
  void SetText(std::string_view value) override {
    // The limit grows and does not go back: a field for 10 that is given 14 characters accepts 14
    // from then on.
    setMaxLength(std::max(maxLength(), static_cast<int>(value.size())));
    setText(Has(kFileName) ? gui::FileNameToQt(value) : gui::ToQt(value));
    setCursorPosition(0);
  }

  std::pair<int, int> Selection() const {
    // Without a selection both ends are the caret.
    return hasSelectedText() ? std::pair(selectionStart(), selectionEnd())
                             : std::pair(cursorPosition(), cursorPosition());
  }

 protected:
  void resizeEvent(QResizeEvent*) override {
    // Without kSpinBar there are no arrows, and the text keeps the full width.
    if (up_ == nullptr) return;
    // At a height of 25 the arrows are 18 wide, the upper one 12 high and the lower one 13, so no
    // row of pixels is lost to rounding. The margin keeps the text from running under them.
    const int side = height() * 3 / 4, half = height() / 2;
    setTextMargins(0, 0, side, 0);
    up_->setGeometry(width() - side, 0, side, half);
    down_->setGeometry(width() - side, half, side, height() - half);
  }

  // Characters that are composed of several keys come this way.
  void inputMethodEvent(QInputMethodEvent* event) override {
    std::string typed = gui::FromQt(event->commitString());
    // Each composed character is offered to the program as a typed one would be, and those it
    // takes are removed. If it takes none, the event goes on unchanged.
    if (std::erase_if(typed, [this](char c) { return OnCharacter(c); }) != 0) {
      event->setCommitString(gui::ToQt(typed), event->replacementStart(),
                             event->replacementLength());
    }
    QLineEdit::inputMethodEvent(event);
  }

  // Dropped text replaces the whole value, and stays where it came from.
  void dropEvent(QDropEvent* event) override {
    if (isReadOnly() || event->source() == this || !event->mimeData()->hasText()) {
      return event->ignore();
    }
    event->setDropAction(Qt::CopyAction);
    event->accept();
    selectAll();
    // insert replaces the selection and validates the result, so dropped text obeys the same rules
    // as typed text.
    insert(event->mimeData()->text());
  }

 private:
  std::optional<Event> EventAtCaret(ReplayKeyCode code) const {
    const auto [from, to] = Selection();
    if (code == (desktop::kCtrl | key::kEnter)) return kCtrlEnter;
    // With a selection, its start lies before the end of the text, so this holds just for a bare
    // caret at the end. In the same way an end of 0 below means a bare caret at the start.
    // Otherwise the key is left to the form and then to QLineEdit.
    if (code == key::kDelete && from == text().size()) return kDeleteAtEnd;
    if (code == key::kBackspace && to == 0) return kBackspaceAtStart;
    return std::nullopt;
  }

  void LookReadOnly() {
    QPalette colours;
    colours.setColor(QPalette::Base, Qt::transparent);
    setPalette(colours);
  }

  QToolButton* NewSpinArrow(Qt::ArrowType arrow, ReplayKeyCode step) {
    auto* button = new QToolButton(this);
    button->setArrowType(arrow);
    button->setAutoRepeat(true);
    // A click on an arrow must not take the focus away from the field.
    button->setFocusPolicy(Qt::NoFocus);
    button->setCursor(Qt::ArrowCursor);
    button->setAccessibleName(arrow == Qt::UpArrow ? "Up" : "Down");
    connect(button, &QToolButton::clicked, [this, step] {
      // The step goes out as if the key had been pressed, but not when the field cannot get the
      // focus.
      if (FRMSetFocus(&form, id) == 0) OnKey(step);
    });
    return button;
  }

  QToolButton *up_ = nullptr, *down_ = nullptr;
};

KXStatus FindFocusedField(FormHandle form, ControlId id, EditField** field) {
  RETURN_IF_ERROR(FindControl(form, id, field));
  // A field without the focus is reported like a control of the wrong kind.
  return *field == FocusedControl() ? 0 : ReportWrongKind();
}

}  // namespace
}  // namespace forms

KXStatus FRMAddEdit(FormHandle form, forms::ControlId id, uint32_t style, int row, int column,
                    int width, int maximum_length) {
  RETURN_IF_ERROR(CheckForm(form));
  const forms::Request request{form, id, style, {row, column, 1, width}};
  Adopt(std::make_unique<forms::EditField>(request, maximum_length));
  return 0;
}

KXStatus FRMGetEditSelection(FormHandle form, forms::ControlId id, uint16_t* start, uint16_t* end) {
  *start = *end = 0;
  forms::EditField* field = nullptr;
  RETURN_IF_ERROR(FindFocusedField(form, id, &field));
  *start = static_cast<uint16_t>(field->Selection().first);
  *end = static_cast<uint16_t>(field->Selection().second);
  return 0;
}

KXStatus FRMSetEditSelection(FormHandle form, forms::ControlId id, uint16_t start, uint16_t end) {
  forms::EditField* field = nullptr;
  RETURN_IF_ERROR(FindFocusedField(form, id, &field));
  const int length = static_cast<int>(field->text().size());
  // Both ends are kept within the text: in a text of 5, from 3 to 9 selects 2 characters starting
  // at 3.
  const int from = std::min<int>(start, length);
  field->setSelection(from, std::min<int>(end, length) - from);
  return 0;
}
