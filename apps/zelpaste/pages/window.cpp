#include "apps/zelpaste/pages/window.h"

#include <algorithm>
#include <span>
#include <utility>

#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace zelpaste {
namespace {

constexpr int kDroppedRows = 10;

// The lines 0, 1 above, 1 below, 2, 3 above... stand equally far apart.
Row NextLine(Row line) {
  if (line.shift == forms::kHalfUp) return Below(line.number);
  return line.shift == forms::kHalfDown ? Row(line.number + 1) : Above(line.number + 1);
}

// A half step moves only one edge of a box, where it moves the whole of a text.
uint32_t BothEdges(Row row) {
  if (row.shift == forms::kHalfUp) return forms::kTopUp | forms::kBottomUp;
  return row.shift == forms::kHalfDown ? forms::kTopDown | forms::kBottomDown : 0;
}

std::string Legible(std::string text) {
  std::ranges::replace(text, kernel::kUnknownLetter, '?');
  return text;
}

}  // namespace

Rows::Rows(std::function<size_t()> count, std::function<std::string(size_t)> text)
    : count_(std::move(count)), text_(std::move(text)), list_(kernel::NewTextList()) {
  if (!list_) throw std::bad_alloc();
  KXListSetCallback(list_.get(), Serve, this);
}

int32_t Rows::Serve(KXList*, KXListAction action, uint32_t row, void** item, void* rows) {
  Rows& self = *static_cast<Rows*>(rows);
  if (action == KXListAction::kCount) return static_cast<int32_t>(self.count_());
  if (action == KXListAction::kFetch) {
    self.fetched_ = Legible(self.text_(row));
    *item = self.fetched_.data();
  }
  return 0;
}

KXStatus Window::Create() {
  const auto answer = [this](FormHandle, ControlId control, forms::Event event,
                             intptr_t parameter) {
    return kernel::AtDoor([&] { return OnEvent(control, event, parameter); });
  };
  form_ = FRMCreateForm(frame_.style, frame_.top_row, frame_.left_column, frame_.rows,
                        frame_.columns, frame_.title, answer);
  if (form_ == nullptr) {
    return KXReportError(kNotPossible, std::string("Cannot create window ") + frame_.name);
  }
  first_failure_ = 0;
  next_id_ = kFirstUnnamedId;
  AddControls();
  // A shared letter goes to the control that has no other key: to "&Compare...", since Esc reaches
  // "&Cancel", and to the "&Country:" above a list in which Enter does what "&Configure..." does.
  std::ranges::reverse(captions_);
  for (const auto& [id, caption] : std::exchange(captions_, {}))
    FRMBindCaptionKey(form_, id, caption);
  return first_failure_;
}

int32_t Window::Run() {
  const forms::Level level;
  RETURN_IF_ERROR(Create());
  return FRMRunForm(form_, frame_.focus);
}

int32_t Window::OnEvent(ControlId control, forms::Event event, intptr_t) {
  switch (event) {
    case forms::kRunStarted:
      return OnShown();
    case forms::kPressed:
      return OnPressed(control);
    case forms::kChanged:
      return OnChanged(control);
    case forms::kItemActivated:
      return PressIfEnabled(list_buttons_.activate);
    case forms::kInsertInList:
      return PressIfEnabled(list_buttons_.insert);
    case forms::kDeleteInList:
      return PressIfEnabled(list_buttons_.remove);
    case forms::kHelpKey:
      OnHelp();
      return 0;
    case forms::kFormDestroyed:
      form_ = nullptr;
      return 0;
    default:
      return 0;
  }
}

int32_t Window::PressIfEnabled(ControlId button) {
  return button != forms::kNoControl && IsEnabled(button) ? OnPressed(button) : 0;
}

void Window::Keep(KXStatus status) {
  if (first_failure_ == 0) first_failure_ = status;
}

void Window::Paragraph(Row first, int column, int width, std::initializer_list<const char*> lines,
                       uint32_t style) {
  Row row = first;
  for (const char* line : lines) {
    Keep(FRMAddText(form_, next_id_++, style | row.shift, row.number, column, width, line));
    row = NextLine(row);
  }
}

void Window::Label(Row row, int column, const char* text) {
  NoteKey(next_id_, text);
  Paragraph(row, column, forms::kAutoWidth, {text}, forms::kLabel);
}

void Window::Text(ControlId id, Row row, int column, int width, uint32_t style) {
  Keep(FRMAddText(form_, id, style | row.shift, row.number, column, width, ""));
}

void Window::Picture(const char* name, int rows, int columns) {
  Keep(FRMAddBitmap(form_, next_id_++, 0, 0, 0, rows, columns, name));
}

void Window::Group(int row, int column, int rows, int columns, const char* caption,
                   uint32_t style) {
  Keep(FRMAddGroup(form_, next_id_++, style, row, column, rows, columns, caption));
}

void Window::Button(ControlId id, Row row, int column, int width, const char* caption,
                    uint32_t style) {
  Keep(FRMAddButton(form_, id, style | BothEdges(row), row.number, column, width, caption));
  const bool has_other_key = (style & (forms::kEnterButton | forms::kEscapeButton)) != 0;
  if (!has_other_key) NoteKey(id, caption);
}

void Window::Radio(ControlId id, Row row, int column, const char* caption) {
  Keep(FRMAddRadio(form_, id, row.shift, row.number, column, caption));
  NoteKey(id, caption);
}

void Window::CheckBox(ControlId id, Row row, int column, const char* caption) {
  Keep(FRMAddCheckBox(form_, id, row.shift, row.number, column, caption));
}

void Window::Edit(ControlId id, Row row, int column, int width, int longest, uint32_t style) {
  Keep(FRMAddEdit(form_, id, style | row.shift, row.number, column, width, longest));
}

void Window::ListBox(ControlId id, int row, int column, int rows, int width, const Rows& items,
                     uint32_t style) {
  const bool activates = list_buttons_.activate != forms::kNoControl;
  style |= forms::kAlwaysSelected | (activates ? forms::kActivates : 0);
  Keep(FRMAddListBox(form_, id, style, row, column, rows, width, items.List()));
}

void Window::ComboBox(ControlId id, Row row, int column, int width, const Rows& items) {
  Keep(FRMAddComboBox(form_, id, BothEdges(row), row.number, column, kDroppedRows, width,
                      items.List()));
}

std::string Window::TrimmedText(ControlId id) const {
  return std::string(kernel::Trim(forms::TextOf(form_, id)));
}

void Window::Show(ControlId list, const Rows& items, size_t selected) const {
  FRMSetList(form_, list, items.List(), static_cast<int32_t>(selected));
}

size_t Window::Selected(ControlId list) const { return std::max(FRMGetSelection(form_, list), 0); }

void Window::FocusInsteadOf(ControlId disabled, ControlId other) const {
  if (!IsEnabled(disabled) && IsEnabled(other)) FRMSetFocus(form_, other);
}

void Inform(std::string_view text, std::string_view title) {
  FRMMessageBox(text, title, forms::kOkBox | forms::kInformationIcon);
}

void Warn(std::string_view text, std::string_view title) {
  FRMMessageBox(text, title, forms::kOkBox | forms::kWarningIcon);
}

bool IsSure(std::string_view text, std::string_view title) {
  return Agrees(text, title, forms::kQuestionIcon | forms::kSecondIsDefault);
}

bool Agrees(std::string_view text, std::string_view title, uint32_t icon) {
  return FRMMessageBox(text, title, forms::kYesNoBox | icon) == forms::kYes;
}

std::string FirstOf(const std::vector<std::string>& texts) {
  constexpr size_t kMostNamed = 5;
  std::string lines;
  for (const std::string& text : std::span(texts).first(std::min(texts.size(), kMostNamed))) {
    lines += kernel::Format("%.60s\n", Legible(text).c_str());
  }
  if (texts.size() > kMostNamed) {
    lines += kernel::Format("and %zu more\n", texts.size() - kMostNamed);
  }
  return lines;
}

std::string LogFailure(const char* heading, KXStatus status) {
  const std::string text = KXErrorText(status);
  KXLogWrite((heading + ("\n" + text) + "\n\n").c_str());
  return text;
}

}  // namespace zelpaste
