// The error log of a desktop program: it passes reports on to the kernel, remembers the last one
// and puts it before the person at the screen. Any thread may report; the dialogs belong to the
// thread of the windows.
#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "kernel/types.h"

// The style of the error dialog: one button, one icon and any of the last two.
inline constexpr uint32_t kBoxButtonMask = 0x0F, kBoxOk = 1, kBoxExit = 2, kBoxClose = 4;
inline constexpr uint32_t kBoxIconMask = 0xF0, kBoxError = 0x10, kBoxQuestion = 0x20,
                          kBoxInformation = 0x40;
inline constexpr uint32_t kBoxPlainTitle = 0x100, kBoxNoLink = 0x200;

namespace gui {

inline constexpr int kDialogCancelled = 2;

// All that the error dialog shows.
struct ErrorReport {
  std::string text;
  uint32_t style = 0;
  std::string link, link_label;
  std::optional<std::vector<std::string>> history;  // none: the dialog asks the log when needed
};

// Shows a report and gives the dialog's result. The windows install one; without it reports go to
// standard error. Returns the one before.
using ErrorPresenter = std::function<int(const ErrorReport&)>;
ErrorPresenter SetErrorPresenter(ErrorPresenter presenter);

// The text in pieces of at most `limit` characters, cut at blanks and joined by "...".
std::vector<std::string> CutIntoPieces(std::string text, size_t limit);

}  // namespace gui

class CErrorLog {
 public:
  static CErrorLog& Instance();

  // Returns the code. Before the kernel is started nothing is kept.
  KXStatus Report(KXStatus code, const std::string& text = {}, bool show = false);
  // False begins a stretch in which reports do not replace the last error; true ends it.
  void SetSuppressed(bool restore);
  void Clear();
  void Reset();

  KXStatus GetLastErrorCode() const;
  std::string GetLastErrorText() const;
  // Puts what was collected in front of the list and the kernel's history, newest first, in front
  // of that.
  void GetErrorHistory(bool all_threads, std::vector<std::string>& list);
  // Where the trouble began, such as a file that is not there. Empty when nothing was reported.
  std::string GetFirstError() const;
  void CollectHistory(bool all_threads);

  // Shows nothing when there is no error. An empty text stands for that of the last error.
  int ShowErrorDialog(const std::string& text = {}, bool clear = true, uint32_t style = 0,
                      const std::vector<std::string>* history = nullptr);
  int ShowErrorDialogWithHistory(const std::string& text);

 private:
  mutable std::recursive_mutex lock_;
  KXStatus last_code_ = 0;
  std::string last_text_;
  int suppressions_ = 0;
  std::vector<std::string> history_;
};
