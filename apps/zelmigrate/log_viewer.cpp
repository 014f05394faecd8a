#include "apps/zelmigrate/log_viewer.h"

#include <vector>

#include "apps/forms/forms.h"
#include "kernel/error.h"
#include "kernel/list.h"

namespace migration {

namespace {

constexpr int kViewerRows = 21, kViewerColumns = 105;
constexpr size_t kLongestShownLine = 511;
constexpr int32_t kMostLinesOfEntry = 5;

enum ViewerControl : forms::ControlId {
  kLogName = 1,
  kErrorCount,
  kWarningCount,
  kLogLines,
  kDone,
  kPreviousEntry,
  kNextEntry,
};

struct Direction {
  int32_t step;
  const char* question;  // when the search has reached the log's end
  const char* title;
};
constexpr Direction kForward = {1, "Reached end of file. Start from top?", "End of file"};
constexpr Direction kBackward = {-1, "Reached beginning of file. Start from bottom?",
                                 "Beginning of file"};

std::vector<std::string> ShownLines(std::string_view text) {
  std::vector<std::string> lines;
  while (!text.empty()) {
    const size_t end = std::min(text.find('\n'), text.size() - 1);
    const std::string_view line = text.substr(0, end + 1);
    lines.emplace_back(line.substr(0, std::min(line.find_first_of("\r\n"), kLongestShownLine)));
    text.remove_prefix(end + 1);
  }
  return lines;
}

class MIGLogViewer {
 public:
  MIGLogViewer(const Log& log, std::string_view text)
      : log_(log), lines_(ShownLines(text)), list_(kernel::NewTextList(lines_)) {}

  KXStatus Show() {
    if (!list_) return kOutOfMemory;
    const forms::Level level;
    form_ = FRMCreateForm(
        forms::kDialog | forms::kCentred, 1, 1, kViewerRows, kViewerColumns, "Logfile",
        [this](FormHandle, forms::ControlId control, forms::Event event, intptr_t) {
          return event == forms::kPressed ? OnPressed(control) : 0;
        });
    if (form_ == nullptr) return forms::kCannotDisplayForm;
    RETURN_IF_ERROR(AddControls());
    return std::min(FRMRunForm(form_, kLogLines), 0);
  }

 private:
  KXStatus AddControls() {
    using namespace forms;
    auto add_fact = [&](ControlId id, uint32_t style, int row, const std::string& text) {
      return FRMAddText(form_, id, style | kFixedFont | kEllipsis | kLiteralCaption, row, 3,
                        kViewerColumns - 4, text);
    };
    RETURN_IF_ERROR(add_fact(kLogName, kTopDown, 0, "Logfile:  " + log_.FileName()));
    RETURN_IF_ERROR(add_fact(kErrorCount, 0, 1, "Errors:   " + std::to_string(log_.Errors())));
    RETURN_IF_ERROR(
        add_fact(kWarningCount, kTopUp, 2, "Warnings: " + std::to_string(log_.Warnings())));
    RETURN_IF_ERROR(FRMAddListBox(form_, kLogLines, kFixedFont | kScrollsSideways | kBottomUp, 3, 1,
                                  kViewerRows - 4, kViewerColumns - 2, list_.get()));

    constexpr int kRow = kViewerRows - 1, kWidth = 12;
    const uint32_t stepping = log_.Errors() + log_.Warnings() > 0 ? 0 : kDisabled;
    RETURN_IF_ERROR(FRMAddButton(form_, kDone, kEnterButton, kRow, 1, kWidth, "&Done"));
    RETURN_IF_ERROR(FRMAddButton(form_, kPreviousEntry, stepping, kRow, 79, kWidth, "&Previous"));
    return FRMAddButton(form_, kNextEntry, stepping, kRow, 92, kWidth, "&Next");
  }

  int32_t OnPressed(forms::ControlId control) {
    if (control == kNextEntry) GoToEntry(kForward);
    if (control == kPreviousEntry) GoToEntry(kBackward);
    return control == kDone ? kDone : 0;
  }

  // The first error or warning from that line on, or kNoItem.
  int32_t FindEntry(int32_t line, const Direction& direction) const {
    for (; line >= 0 && static_cast<size_t>(line) < lines_.size(); line += direction.step) {
      if (lines_[static_cast<size_t>(line)].starts_with('*')) return line;
    }
    return forms::kNoItem;
  }

  void GoToEntry(const Direction& direction) {
    const int32_t outermost = direction.step > 0 ? 0 : static_cast<int32_t>(lines_.size()) - 1;
    const int32_t selected = FRMGetSelection(form_, kLogLines);
    int32_t entry =
        FindEntry(selected == forms::kNoItem ? outermost : selected + direction.step, direction);
    const bool starts_again = entry == forms::kNoItem &&
                              FRMMessageBox(direction.question, direction.title,
                                            forms::kYesNoBox | forms::kQuestionIcon) == forms::kYes;
    if (starts_again) entry = FindEntry(outermost, direction);

    if (entry != forms::kNoItem) {
      // A list scrolls no further than it must, which would leave the rest of the entry out of
      // view.
      FRMSetList(form_, kLogLines, list_.get(), entry + kMostLinesOfEntry);
      FRMSetSelection(form_, kLogLines, entry);
    }
    FRMSetFocus(form_, kLogLines);
  }

  const Log& log_;
  const std::vector<std::string> lines_;
  const kernel::List list_;
  FormHandle form_ = nullptr;
};

}  // namespace

void MIGShowLog(const Log& log) {
  std::string text;
  KXStatus status = log.ReadBack(&text);
  if (status == 0) status = MIGLogViewer(log, text).Show();
  if (status == 0) return;
  FRMMessageBox("Unable to reset log file for viewing:\n\n  " + log.FileName() + "\n  " +
                    KXErrorText(status) + "\n",
                "View logfile", forms::kOkBox | forms::kStopIcon);
}

}  // namespace migration
