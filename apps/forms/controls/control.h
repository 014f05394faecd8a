// What all controls have in common. Each kind derives from this and from its Qt widget; the rest of
// the library reaches it only through here.
#pragma once

#include <QRect>
#include <optional>

#include "apps/forms/form.h"
#include "apps/forms/grid.h"

class QColor;
class QPalette;
class QString;
class QWidget;

namespace forms {

// What an adder was told.
struct Request {
  FormHandle form;
  ControlId id;
  uint32_t style;
  Cells cells;
};

class Control {
 public:
  // The kinds before kText take input.
  enum Kind { kCheckBox, kRadio, kButton, kEdit, kList, kCombo, kText, kGroup, kPicture };

  virtual ~Control() = default;

  bool Has(uint32_t any_of) const { return (bits & any_of) != 0; }
  bool IsInput() const { return kind < kText; }
  bool FillsForm() const { return (kind == kList || kind == kPicture) && Has(kFillsForm); }
  int Index() const;  // among the form's controls

  virtual QRect Place(const Grid& grid) const = 0;
  // With what belongs to it and stands outside.
  virtual QRect Extent(const Grid& grid) const { return Place(grid); }
  // The pixels that its fixed text must have; 0 when there is none, or it may be shortened.
  virtual int NeededWidth() const { return 0; }
  virtual void MoveTo(const QRect& place);
  virtual QRect HoverArea() const;

  // True when the control has taken the key. Otherwise the form's keys come next, and then the
  // widget.
  virtual bool OnKey(ReplayKeyCode) { return false; }
  virtual bool OnCharacter(char) { return false; }
  // The library, and not the mouse, has given it the focus.
  virtual void OnEntered() {}
  // False for a kind that a key does not push.
  virtual bool ShowPushed(bool) { return false; }
  virtual void Push() {}
  // The form is gone, and the program's data must be read no more.
  virtual void LetGo() {}

  // A kind has one of the two values.
  virtual std::optional<std::string> Text() const { return std::nullopt; }
  virtual void SetText(std::string_view) {}
  virtual std::optional<int32_t> Number() const { return std::nullopt; }
  virtual void SetNumber(int32_t) {}

  Form& form;
  QWidget& widget;
  const Kind kind;
  const ControlId id;
  uint32_t bits;  // its style
  Cells cells;
  // Its width is that of its text, for which it may take what is free to its right.
  bool takes_free_room = false;

 protected:
  Control(const Request& request, Kind its_kind, QWidget& its_widget);

  void Tell(Event event);
  // For a widget: a caption with "&" as the style wants it.
  QString Caption(std::string_view text) const;
};

// Takes a new control into its form. With a caption it also gets that caption's key.
void Adopt(std::unique_ptr<Control> control, std::string_view caption = {});
[[nodiscard]] KXStatus FindControl(FormHandle form, ControlId id, Control** control);
// A control of another kind counts as none.
template <typename Wanted>
[[nodiscard]] KXStatus FindControl(FormHandle form, ControlId id, Wanted** wanted);
KXStatus ReportWrongKind();

// Text and background of a scheme where the palette's base is the usual background.
std::pair<QColor, QColor> ColoursOf(Scheme scheme, const QPalette& palette);

template <typename Wanted>
KXStatus FindControl(FormHandle form, ControlId id, Wanted** wanted) {
  Control* control = nullptr;
  RETURN_IF_ERROR(FindControl(form, id, &control));
  *wanted = dynamic_cast<Wanted*>(control);
  return *wanted != nullptr ? 0 : ReportWrongKind();
}

}  // namespace forms
