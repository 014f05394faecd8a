// A form of this program as an object: it adds its controls, and answers what happens to them.
#pragma once

#include <functional>
#include <initializer_list>
#include <string>
#include <vector>

#include "apps/forms/forms.h"
#include "kernel/list.h"

namespace zelpaste {

using forms::ControlId;

// A row of the form, or the line of text half a row above or below it.
struct Row {
  constexpr Row(int whole, uint32_t half = 0) : number(whole), shift(half) {}
  int number;
  uint32_t shift;
};
constexpr Row Above(int row) { return {row, forms::kHalfUp}; }
constexpr Row Below(int row) { return {row, forms::kHalfDown}; }

// Shows the items of a vector in a list box or combo box, without a copy. The vector outlives it.
class Rows {
 public:
  template <typename Item, typename Text = std::identity>
  explicit Rows(const std::vector<Item>& items, Text text = {})
      : Rows([&items] { return items.size(); },
             [&items, text](size_t row) { return std::string(std::invoke(text, items[row])); }) {}
  Rows(const Rows&) = delete;
  Rows& operator=(const Rows&) = delete;

  KXList* List() const { return list_.get(); }

 private:
  Rows(std::function<size_t()> count, std::function<std::string(size_t)> text);
  static int32_t Serve(KXList*, KXListAction action, uint32_t row, void** item, void* rows);

  std::function<size_t()> count_;
  std::function<std::string(size_t)> text_;
  std::string fetched_;
  kernel::List list_;
};

class Window {
 public:
  // What a run gives when it was ended by a button that has nothing else to say.
  static constexpr int32_t kAccepted = 2, kCancelled = 32;

  Window(const Window&) = delete;
  Window& operator=(const Window&) = delete;
  virtual ~Window() = default;

  const char* Name() const { return frame_.name; }
  // Shows the form alone until an event is answered with something other than 0.
  [[nodiscard]] int32_t Run();

 protected:
  struct Frame {
    const char* name;  // for the texts of errors
    std::string title;
    int rows, columns;
    ControlId focus = forms::kFirstControl;
    uint32_t style = forms::kDialog | forms::kCentred;
    int top_row = 0, left_column = 0;
  };
  explicit Window(Frame frame) : frame_(std::move(frame)) {}

  [[nodiscard]] KXStatus Create();

  virtual void AddControls() = 0;
  virtual int32_t OnShown() { return 0; }
  virtual int32_t OnPressed(ControlId) = 0;
  virtual int32_t OnChanged(ControlId) { return 0; }
  virtual void OnHelp() {}
  virtual int32_t OnEvent(ControlId control, forms::Event event, intptr_t parameter);

  // The first failure among these becomes that of Create. Three lines of a paragraph take two rows.
  void Paragraph(Row first, int column, int width, std::initializer_list<const char*> lines,
                 uint32_t style = forms::kAlignLeft);
  void Label(Row row, int column, const char* text);  // for the control that is added next
  void Text(ControlId id, Row row, int column, int width, uint32_t style);
  void Picture(const char* name, int rows, int columns);
  void Group(int row, int column, int rows, int columns, const char* caption, uint32_t style = 0);
  void Button(ControlId id, Row row, int column, int width, const char* caption,
              uint32_t style = 0);
  void Radio(ControlId id, Row row, int column, const char* caption);
  void CheckBox(ControlId id, Row row, int column, const char* caption);
  void Edit(ControlId id, Row row, int column, int width, int longest, uint32_t style = 0);
  void ListBox(ControlId id, int row, int column, int rows, int width, const Rows& items,
               uint32_t style = 0);
  void SayWhenEmpty(ControlId list, const char* text) {
    Keep(forms::SetEmptyText(form_, list, text));
  }
  void ComboBox(ControlId id, Row row, int column, int width, const Rows& items);

  // Enter or a double click in a list, Insert and Delete then press these buttons.
  struct ListButtons {
    ControlId activate = forms::kNoControl, insert = forms::kNoControl, remove = forms::kNoControl;
  };
  void SetListButtons(ListButtons buttons) { list_buttons_ = buttons; }

  void Enable(ControlId id, bool enabled) const { forms::Enable(form_, id, enabled); }
  bool IsEnabled(ControlId id) const { return forms::IsEnabled(form_, id); }
  void Check(ControlId id, bool checked = true) const { FRMSetNumber(form_, id, checked); }
  bool IsChecked(ControlId id) const { return FRMGetNumber(form_, id) != 0; }
  void SetText(ControlId id, std::string_view text) const { FRMSetValue(form_, id, text); }
  std::string TrimmedText(ControlId id) const;
  void Show(ControlId list, const Rows& items, size_t selected = 0) const;
  // The first row when none is selected.
  size_t Selected(ControlId list) const;
  // A control that is disabled while it has the focus would leave the keyboard without a place.
  void FocusInsteadOf(ControlId disabled, ControlId other) const;

  FormHandle form_ = nullptr;

 private:
  int32_t PressIfEnabled(ControlId button);
  void Keep(KXStatus status);
  void NoteKey(ControlId id, const char* caption) { captions_.emplace_back(id, caption); }

  static constexpr ControlId kFirstUnnamedId = 100;

  const Frame frame_;
  KXStatus first_failure_ = 0;
  ControlId next_id_ = kFirstUnnamedId;
  std::vector<std::pair<ControlId, const char*>> captions_;
  ListButtons list_buttons_;
};

void Inform(std::string_view text, std::string_view title);
void Warn(std::string_view text, std::string_view title);
// Whether the answer is Yes. The first kind of question prefers No.
bool IsSure(std::string_view text, std::string_view title = "Are you sure?");
bool Agrees(std::string_view text, std::string_view title, uint32_t icon = forms::kQuestionIcon);

// The first few, each on a line, and how many there are more.
std::string FirstOf(const std::vector<std::string>& texts);

// Writes the heading and the status's text to the log, and gives that text.
std::string LogFailure(const char* heading, KXStatus status);

}  // namespace zelpaste
