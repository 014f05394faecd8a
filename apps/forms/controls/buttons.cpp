/*
 * Three kinds of button are each one object that is both a Qt widget and a Control of its form. A
 * mouse click comes in through Qt's clicked signal and ends in Push, while keys come through
 * OnKey, since keyPressEvent is empty. Push then changes the state, where there is one, and sends
 * the program an event. The arrow keys and the radio groups go by the order of form.controls, so
 * the order in which a program adds its buttons decides who is whose neighbour. The adders at the
 * end check the form, build the control and hand it to Adopt.
 */
#include "apps/forms/controls/buttons.h"

#include <QCheckBox>
#include <QPushButton>
#include <QRadioButton>
#include <algorithm>

#include "apps/forms/controls/control.h"
#include "apps/forms/focus.h"
#include "apps/forms/form_window.h"
#include "apps/forms/keys.h"
#include "apps/forms/metrics.h"
#include "apps/forms/run_loop.h"
#include "kernel/text/characters.h"

namespace forms {
namespace {

// Neighbour stops at a control with a higher id than this; 4096 itself can still be reached.
constexpr ControlId kLastNeighbourId = 4096;
constexpr int kButtonPadding = 2, kBoxCells = 4;  // beside the caption, in cells

// What the three kinds share: a caption, being pushed by a key, and the arrow keys.
template <typename Widget>
class Button : public Widget, public Control {
 public:
  // setDown changes just the look and emits no clicked, so showing a button as pushed does not run
  // Push.
  bool ShowPushed(bool pushed) override {
    Widget::setDown(pushed);
    return true;
  }

  // Where nothing can be typed, a letter does without Alt.
  bool OnCharacter(char character) override {
    // Adopt sets kHasTextInput once an edit field, list or combo box joins the form. From then on
    // a plain letter on a button does nothing, but it still counts as taken.
    if (!form.Has(kHasTextInput)) {
      // The cast to uint8_t keeps a letter above 127 from being widened as a negative number,
      // which would set the modifier bits of the key code as well.
      FRMDispatchKey(desktop::kAlt | static_cast<uint8_t>(kernel::ToUpper(character)));
    }
    return true;
  }

 protected:
  Button(const Request& request, Kind its_kind, std::string_view caption)
      : Control(request, its_kind, *this) {
    // Trailing blanks go from check boxes and radio buttons, whose width follows the text. For a
    // caption of nothing but blanks find_last_not_of gives npos, and npos + 1 is 0, so the caption
    // becomes empty.
    if (kind != kButton) caption = caption.substr(0, caption.find_last_not_of(' ') + 1);
    Widget::setText(Caption(caption));
  }

  // Qt would move the focus by its own idea of what lies near.
  void keyPressEvent(QKeyEvent*) override {}

  // Null when the key is no arrow, or there is nobody of this kind that way.
  Control* Neighbour(ReplayKeyCode code) const {
    const bool back = code == key::kLeft || code == key::kUp;
    if (!back && code != key::kRight && code != key::kDown) return nullptr;

    // The search runs through the form's controls in the order they were added, not by where they
    // stand on the screen.
    const int step = back ? -1 : 1;
    for (int at = Index() + step; at >= 0 && at < std::ssize(form.controls); at += step) {
      Control& other = *form.controls[at];
      const bool starts_group = other.Has(kFirstOfGroup);
      // Going forward, a control that starts a group belongs to the next one and ends the search.
      // Going back, it may still be the answer, but nothing before it is looked at. Disabled ones
      // are passed over: with A, B, C and D of one kind and C disabled, Left on D gives B.
      if (other.kind != kind || other.id > kLastNeighbourId || (!back && starts_group)) break;
      if (!other.Has(kDisabled)) return &other;
      if (starts_group) break;
    }
    return nullptr;
  }

  // An arrow with nowhere to go is left to the form, which may have bound it.
  bool PushOrMove(ReplayKeyCode code) {
    if (code == key::kSpace) {
      HoldByKey(*this);
      return true;
    }
    const Control* neighbour = Neighbour(code);
    // The key counts as taken as soon as there is a neighbour, whatever FRMSetFocus returns.
    if (neighbour != nullptr) FRMSetFocus(&form, neighbour->id);
    return neighbour != nullptr;
  }
};

class PushButton : public Button<QPushButton> {
 public:
  PushButton(const Request& request, std::string_view caption) : Button(request, kButton, caption) {
    // In a dialog, Qt lets an auto-default button become the default when it gets the focus. Here
    // ShowDefaultButton sets that mark, and the two would disagree.
    setAutoDefault(false);
    connect(this, &QPushButton::clicked, [this] { Push(); });
  }

  // Buttons keep the height of the style, so that those of the whole suite look alike.
  QRect Place(const Grid& grid) const override {
    // The whole mask must be set, whereas Has would be content with any one bit of it. The mask is
    // then removed before Strip sees the style.
    const bool is_tall = (bits & kTallButton) == kTallButton;
    return grid.Strip(cells, is_tall ? bits & ~kTallButton : bits, TheMetrics().control_height);
  }
  int NeededWidth() const override {
    // With TextShowMnemonic the "&" of a shortcut takes no width. One line height of the font is
    // added for the room beside the text.
    return fontMetrics().size(Qt::TextShowMnemonic, text()).width() + fontMetrics().height();
  }

  bool OnKey(ReplayKeyCode code) override {
    // OnKey comes before the form's own keys, so Enter pushes the button that has the focus and
    // not the one that Enter is bound to.
    return PushOrMove(code == key::kEnter ? key::kSpace : code);
  }
  void Push() override { Post(form, id, kPressed); }
};

template <typename Widget>
class Option : public Button<Widget> {
 public:
  QRect Place(const Grid& grid) const override {
    const QSize wanted = Widget::sizeHint();
    // The cells give just the top left corner. The size is the widget's own, so a caption that is
    // wider than its cells is not cut.
    return {grid.Line(this->cells, this->bits, wanted.height()).topLeft(), wanted};
  }
  int NeededWidth() const override { return Widget::sizeHint().width(); }
  std::optional<int32_t> Number() const override { return Widget::isChecked() ? 1 : 0; }

 protected:
  Option(const Request& request, Control::Kind its_kind, std::string_view caption)
      : Button<Widget>(request, its_kind, caption) {
    this->takes_free_room = true;
    // Qt makes radio buttons with the same parent exclude each other, and all controls of a form
    // have the canvas as parent. Left on, this would join every group of the form into one;
    // RadioButton::SetNumber keeps the groups apart instead.
    Widget::setAutoExclusive(false);
    Widget::setChecked(this->Has(kChecked));
    // Qt calls nextCheckState before it emits clicked. As that is empty, Push finds the old state;
    // otherwise a click would toggle a check box twice.
    QObject::connect(this, &Widget::clicked, [this] { this->Push(); });
  }

  // A click changes the state in Push, as a key does.
  void nextCheckState() override {}
};

class CheckBox : public Option<QCheckBox> {
 public:
  CheckBox(const Request& request, std::string_view caption)
      : Option(request, kCheckBox, caption) {}

  bool OnKey(ReplayKeyCode code) override {
    // Without kSendsStepKeys these keys go on to PushOrMove, where an arrow moves the focus.
    if (!IsStepKey(code) || !Has(kSendsStepKeys)) return PushOrMove(code);
    SendWith(form, id, kStepKey, code);
    return true;
  }
  void Push() override {
    // The state changes before the event goes out, so a handler that reads the value gets the new
    // one.
    setChecked(!isChecked());
    Tell(kChanged);
  }
  // setChecked does not emit clicked, so a value set by the program causes no kChanged.
  void SetNumber(int32_t number) override { setChecked(number != 0); }
};

class RadioButton : public Option<QRadioButton> {
 public:
  RadioButton(const Request& request, std::string_view caption) : Option(request, kRadio, caption) {
    // Until SetNumber runs for a group, its tab stop is whichever member was added with kChecked.
    if (!isChecked()) bits |= kNoTabStop;
  }

  bool OnKey(ReplayKeyCode code) override {
    Control* neighbour = Neighbour(code);
    const bool is_taken = PushOrMove(code);
    // An arrow moves the focus and then checks the radio button it has reached, so kChanged
    // carries the neighbour's id. Space has no neighbour and is left to PushOrMove.
    if (neighbour != nullptr) neighbour->Push();
    return is_taken;
  }
  void Push() override {
    SetNumber(1);
    Tell(kChanged);
  }

  // Tab stops only at the checked one of a group.
  void SetNumber(int32_t number) override {
    // Zero clears this button alone. The others and the tab stops stay as they are, so a group can
    // be without a checked member.
    if (number == 0) return setChecked(false);
    int first = Index();
    while (!RadioAt(first)->Has(kFirstOfGroup) && RadioAt(first - 1) != nullptr) --first;

    // With radio buttons at 3, 4 and 5, and groups starting at 3 and 5, a call on 4 goes back to
    // 3, sets 3 and 4, and stops at 5. The first is exempt from the test because it usually
    // carries the mark itself.
    for (int at = first; RadioButton* radio = RadioAt(at); ++at) {
      if (at != first && radio->Has(kFirstOfGroup)) break;
      radio->setChecked(radio == this);
      radio->bits = radio == this ? radio->bits & ~kNoTabStop : radio->bits | kNoTabStop;
    }
  }

 private:
  // Null beyond either end and for a control of another kind, which is what ends both walks in
  // SetNumber. The members of a group must therefore be added one directly after the other.
  RadioButton* RadioAt(int at) const {
    const bool exists = at >= 0 && at < std::ssize(form.controls);
    return exists ? dynamic_cast<RadioButton*>(form.controls[at].get()) : nullptr;
  }
};

Cells OptionCells(int row, int column, std::string_view caption) {
  // "&Yes" has four characters less one "&", so with the box it asks for 3 + 4 = 7 cells.
  const auto letters = std::ssize(caption) - std::ranges::count(caption, '&');
  return {row, column, 1, static_cast<int>(letters) + kBoxCells};
}

}  // namespace

void ShowDefaultButton(const Form& form) {
  const Control* chosen = form.Find(form.last_focused);
  if (chosen == nullptr || chosen->kind != Control::kButton) {
    // Enter may be bound to an id that has no push button; then no button is marked.
    const auto enter = form.keys.find(key::kEnter);
    chosen = enter != form.keys.end() ? form.Find(enter->second) : nullptr;
  }
  for (const auto& control : form.controls) {
    // Every push button is set, not just the chosen one, so that the former default loses its
    // mark.
    if (auto* button = dynamic_cast<PushButton*>(control.get()))
      button->setDefault(button == chosen);
  }
}

}  // namespace forms

KXStatus FRMAddButton(FormHandle form, forms::ControlId id, uint32_t style, int row, int column,
                      int width, std::string_view caption) {
  using namespace forms;
  // This must come first, as the Control constructor already reads from the form.
  RETURN_IF_ERROR(CheckForm(form));
  if (width == kAutoWidth) {
    // The length counts an "&" too: "&OK" gets 3 + 2 = 5 cells, or 3 with kNoPadding.
    width = static_cast<int>(caption.size()) + ((style & kNoPadding) != 0 ? 0 : kButtonPadding);
  }
  Adopt(std::make_unique<PushButton>(Request{form, id, style, {row, column, 1, width}}, caption),
        caption);

  if ((style & kEnterButton) != 0) FRMFormBindKey(form, key::kEnter, id);
  if ((style & kEscapeButton) != 0) FRMFormBindKey(form, key::kEscape, id);
  return 0;
}

KXStatus FRMAddCheckBox(FormHandle form, forms::ControlId id, uint32_t style, int row, int column,
                        std::string_view caption) {
  RETURN_IF_ERROR(CheckForm(form));
  const forms::Request request{form, id, style, forms::OptionCells(row, column, caption)};
  Adopt(std::make_unique<forms::CheckBox>(request, caption), caption);
  return 0;
}

KXStatus FRMAddRadio(FormHandle form, forms::ControlId id, uint32_t style, int row, int column,
                     std::string_view caption) {
  RETURN_IF_ERROR(CheckForm(form));
  const forms::Request request{form, id, style, forms::OptionCells(row, column, caption)};
  Adopt(std::make_unique<forms::RadioButton>(request, caption), caption);
  return 0;
}
