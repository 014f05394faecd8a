// Adding a control, and the operations that serve every kind.
#include "apps/forms/controls/control.h"

#include <QApplication>
#include <QLabel>
#include <algorithm>

#include "apps/forms/focus.h"
#include "apps/forms/form_window.h"
#include "apps/forms/metrics.h"
#include "apps/forms/run_loop.h"
#include "gui/framework/qt/colours.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace forms {
namespace {

// A label or group in front of a field or list is its name, for those who have it read aloud.
void NameAfterLabel(Control& control) {
  const auto& controls = control.form.controls;
  // Leaves edit fields, lists and combo boxes. Buttons and options carry a caption of their own.
  if (control.kind < Control::kEdit || !control.IsInput() || controls.empty()) return;

  // Adopt calls this before it adds the new control, so the last one in the form is the one in
  // front of it.
  const Control& before = *controls.back();
  if (before.kind == Control::kGroup || (before.kind == Control::kText && before.Has(kLabel))) {
    control.widget.setAccessibleName(gui::WithoutMnemonic(gui::ToQt(*before.Text())));
  }
}

}  // namespace

// The widget is the derived object itself and is used in this body. A kind must therefore name its
// Qt class before Control among its bases, so that the widget is already built.
Control::Control(const Request& request, Kind its_kind, QWidget& its_widget)
    : form(*request.form),
      widget(its_widget),
      kind(its_kind),
      id(request.id),
      bits(request.style),
      cells(request.cells) {
  // Texts, groups and pictures count as disabled, so code that looks just at the style passes them
  // over as well.
  if (!IsInput()) bits |= kDisabled;
  // Keeps the control within the form: at column 70 of 80, a width of 20 becomes 10. At or beyond
  // the right edge it becomes 0, as does a negative width.
  cells.columns = std::clamp(cells.columns, 0, std::max(form.cells.columns - cells.column, 0));

  widget.setParent(form.window->canvas);
  gui::SetControlId(&widget, id);
  if (Has(kFixedFont)) widget.setFont(TheMetrics().fixed_font);
}

int Control::Index() const {
  // A linear search. For a control that has not been adopted yet the result is the number of
  // controls.
  const auto place = std::ranges::find(form.controls, this, &std::unique_ptr<Control>::get);
  return static_cast<int>(place - form.controls.begin());
}

void Control::MoveTo(const QRect& place) { widget.setGeometry(place); }

// Groups and pictures get an empty area here, unless their kind overrides this.
QRect Control::HoverArea() const { return kind <= kText ? widget.geometry() : QRect(); }

void Control::Tell(Event event) { Send(form, id, event); }

QString Control::Caption(std::string_view text) const {
  return Has(kLiteralCaption) ? gui::Literal(gui::ToQt(text)) : gui::ToQt(text);
}

void Adopt(std::unique_ptr<Control> control, std::string_view caption) {
  // Both references are taken now because the pointer is empty once it has been moved into the
  // form.
  Form& form = control->form;
  QWidget& widget = control->widget;
  if (control->IsInput()) {
    // Leaves Qt's own Tab order out of it: by itself, Qt gives the focus to these widgets just for
    // a click.
    widget.setFocusPolicy(Qt::ClickFocus);
    widget.setEnabled(!control->Has(kDisabled));
    // Buttons look at this bit to decide whether a letter without Alt may act as a shortcut.
    if (control->kind >= Control::kEdit) form.style |= kHasTextInput;
  }
  if (!control->Has(kLiteralCaption)) FRMBindCaptionKey(&form, control->id, caption);
  NameAfterLabel(*control);

  form.controls.push_back(std::move(control));
  // The control must be in the list before the form is arranged, or it would get no place. A
  // widget added to a window that is already visible stays hidden until show is called.
  form.window->Rearrange();
  widget.show();
}

KXStatus FindControl(FormHandle form, ControlId id, Control** control) {
  RETURN_IF_ERROR(CheckForm(form));
  *control = form->Find(id);
  if (*control != nullptr) return 0;
  // An id that is not found in a form without controls is reported as kOutOfMemory, otherwise as
  // kInvalidControl.
  return KXReportError(form->controls.empty() ? kOutOfMemory : kInvalidControl);
}

KXStatus ReportWrongKind() { return KXReportError(kInvalidControl); }

std::pair<QColor, QColor> ColoursOf(Scheme scheme, const QPalette& palette) {
  // The Active group is named outright, so the colours do not change when the window loses the
  // focus.
  const QColor base = palette.color(QPalette::Active, QPalette::Base);
  switch (scheme) {
    case Scheme::kRed:
      return {gui::ToneColour(gui::Tone::kError, base), base};
    case Scheme::kGreen:
      return {gui::ToneColour(gui::Tone::kSuccess, base), base};
    case Scheme::kAlarm:
      // Alarm is red turned round: the base colour is the text and the error tone the background.
      return {base, gui::ToneColour(gui::Tone::kError, base)};
    default:
      return {palette.color(QPalette::Active, QPalette::HighlightedText),
              palette.color(QPalette::Active, QPalette::Highlight)};
  }
}

bool IsEnabled(FormHandle form, ControlId id) {
  uint32_t style = 0;
  // A control that cannot be found counts as disabled, and so do texts, groups and pictures
  // through the bit from the constructor.
  return FRMGetControlStyle(form, id, &style) == 0 && (style & kDisabled) == 0;
}

std::string TextOf(FormHandle form, ControlId id) {
  std::string text;
  // The status can be dropped because FRMGetValue clears the text first, so a failure gives an
  // empty string.
  FRMGetValue(form, id, &text);
  return text;
}

}  // namespace forms

using forms::Control;
using forms::ControlId;
using forms::ReportWrongKind;

KXStatus FRMSetValue(FormHandle form, ControlId id, std::string_view text) {
  Control* control = nullptr;
  RETURN_IF_ERROR(FindControl(form, id, &control));
  // A kind without text returns nullopt, which is how the two overloads tell text controls from
  // number controls.
  if (!control->Text()) return ReportWrongKind();
  control->SetText(text);
  // SetText may have moved the caret, so a field in use gets the caret or selection it would have
  // on being entered.
  if (control == forms::FocusedControl()) control->OnEntered();
  return 0;
}

KXStatus FRMSetValue(FormHandle form, ControlId id, int32_t number) {
  Control* control = nullptr;
  RETURN_IF_ERROR(FindControl(form, id, &control));
  if (!control->Number()) return ReportWrongKind();
  control->SetNumber(number);
  return 0;
}

KXStatus FRMGetValue(FormHandle form, ControlId id, std::string* text) {
  text->clear();
  Control* control = nullptr;
  RETURN_IF_ERROR(FindControl(form, id, &control));
  std::optional<std::string> value = control->Text();
  if (!value) return ReportWrongKind();
  *text = std::move(*value);
  return 0;
}

KXStatus FRMGetValue(FormHandle form, ControlId id, int32_t* number) {
  *number = 0;
  Control* control = nullptr;
  RETURN_IF_ERROR(FindControl(form, id, &control));
  const std::optional<int32_t> value = control->Number();
  if (!value) return ReportWrongKind();
  *number = *value;
  return 0;
}

KXStatus FRMSetNumber(FormHandle form, ControlId id, int32_t number) {
  return FRMSetValue(form, id, number);
}

int32_t FRMGetNumber(FormHandle form, ControlId id) {
  int32_t number = 0;
  // A failure gives 0, which a caller cannot tell from a real 0.
  FRMGetValue(form, id, &number);
  return number;
}

KXStatus FRMSetSelection(FormHandle form, ControlId id, int32_t index) {
  return FRMSetNumber(form, id, index);
}

int32_t FRMGetSelection(FormHandle form, ControlId id) { return FRMGetNumber(form, id); }

KXStatus FRMSetLong(FormHandle form, ControlId id, int32_t number) {
  // Writes the number as text, so this is for controls that hold text; FRMSetNumber is for those
  // that hold a number.
  return FRMSetValue(form, id, std::to_string(number));
}

int32_t FRMGetLong(FormHandle form, ControlId id) {
  return KXStrToLong(forms::TextOf(form, id).c_str());
}

int32_t FRMStepLong(FormHandle form, ControlId id, int32_t minimum, int32_t maximum,
                    ReplayKeyCode key) {
  constexpr std::pair<ReplayKeyCode, int> kSteps[] = {{forms::key::kPageUp, 10},
                                                      {forms::key::kPageDown, -10},
                                                      {forms::key::kUp, 1},
                                                      {forms::key::kDown, -1}};
  // In 64 bits, a step from the largest int32_t cannot overflow before the limits are applied.
  int64_t number = FRMGetLong(form, id);
  for (const auto& [step_key, step] : kSteps) {
    if (step_key == key) number += step;
  }
  // From 95, PageUp gives 105, and a maximum of 100 makes it 100. Should minimum exceed maximum,
  // the result is maximum, a case that std::clamp leaves undefined. Another key adds nothing, but
  // the value is still limited and written back.
  const auto stepped =
      static_cast<int32_t>(std::min<int64_t>(std::max<int64_t>(number, minimum), maximum));
  FRMSetLong(form, id, stepped);
  return stepped;
}

KXStatus FRMGetControlStyle(FormHandle form, ControlId id, uint32_t* style) {
  *style = 0;
  Control* control = nullptr;
  RETURN_IF_ERROR(FindControl(form, id, &control));
  *style = control->bits;
  return 0;
}

void FRMEnableRange(FormHandle form, ControlId first, ControlId last, bool enabled) {
  if (!IsAlive(form)) return;
  for (const auto& control : form->controls) {
    // Both ends of the range are included. Controls that take no input are skipped, so they keep
    // the disabled bit they were built with.
    if (control->id < first || control->id > last || !control->IsInput()) continue;
    // The style bit and the widget must change together: the arrow keys go by the bit, Qt by the
    // widget.
    control->bits = enabled ? control->bits & ~forms::kDisabled : control->bits | forms::kDisabled;
    control->widget.setEnabled(enabled);

    // Qt takes the focus from a widget that is disabled, be it only for a moment.
    if (enabled && control.get() == forms::FocusedControl()) control->widget.setFocus();
  }
}
