/*
 * Sends reports to the kernel in pieces that fit its lines, and keeps the last code and text for
 * the dialog. The history is read back from the kernel and can be collected in history_, which is
 * then handed out before it is cleared. ShowErrorDialog builds its report under the lock and gives
 * it to the installed presenter, or to standard error. The lock is recursive because methods that
 * hold it call others that take it, as Clear does with Reset.
 */
#include "gui/framework/base/error_log.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <utility>

#include "gui/framework/base/app_common.h"
#include "gui/framework/base/texts.h"
#include "kernel/error.h"
#include "kernel/lasting.h"
#include "kernel/list.h"
#include "kernel/program/start.h"
#include "kernel/text/characters.h"

namespace gui {
namespace {

// What a line of the kernel's history holds of a code's text and its detail together.
constexpr size_t kErrorLineLength = 247;
constexpr size_t kShortestPiece = 32;
constexpr std::string_view kContinued = "...";

struct InstalledPresenter {
  ErrorPresenter present;
};

// The newest comes first. `since_cleared` leaves out what came before the last Clear.
std::vector<std::string> KernelHistory(bool all_threads, bool since_cleared = false) {
  KXList* lines = nullptr;
  if (KXErrorHistoryList(all_threads ? 1 : 0, &lines) != 0) return {};
  const kernel::List owner(lines);
  const std::string cancelling = Text(text::kCancellingErrors);
  std::vector<std::string> history;
  for (std::string& line : kernel::ListTexts(lines)) {
    line.erase(0, line.find_first_not_of("> "));
    // Reset leaves a line with this text in the kernel's history. It is left out of the result,
    // and with since_cleared it also drops all lines gathered before it, so both places must use
    // the same text.
    if (line.find(cancelling) == line.npos) {
      history.push_back(std::move(line));
    } else if (since_cleared) {
      history.clear();
    }
  }
  std::ranges::reverse(history);
  return history;
}

int Present(const ErrorReport& report) {
  // Works on a copy, so that a presenter may install another while it runs without destroying
  // itself.
  if (const ErrorPresenter present = kernel::OfProcess<InstalledPresenter>().present) {
    return present(report);
  }
  std::fprintf(stderr, "%s\n", kernel::MessageToUtf8(report.text).c_str());
  return kDialogCancelled;
}

}  // namespace

ErrorPresenter SetErrorPresenter(ErrorPresenter presenter) {
  return std::exchange(kernel::OfProcess<InstalledPresenter>().present, std::move(presenter));
}

std::vector<std::string> CutIntoPieces(std::string text, size_t limit) {
  limit = std::max(limit, kShortestPiece);
  // Leaves space for the dots. A limit of 0 becomes 32 and room 29, so 600 characters without a
  // blank give a piece of 29 and dots, and the rest is 571 characters behind new dots, 574 in all.
  const size_t room = limit - kContinued.size();
  std::vector<std::string> pieces;
  while (text.size() > limit) {
    // A blank within the leading dots would leave the rest as long as it was.
    const size_t blank = text.rfind(' ', room - 1);
    const bool at_blank = blank != text.npos && blank > kContinued.size();
    pieces.push_back(text.substr(0, at_blank ? blank : room).append(kContinued));
    text.replace(0, at_blank ? blank + 1 : room, kContinued);
  }
  pieces.push_back(std::move(text));
  return pieces;
}

}  // namespace gui

CErrorLog& CErrorLog::Instance() { return kernel::OfProcess<CErrorLog>(); }

KXStatus CErrorLog::Report(KXStatus code, const std::string& text, bool show) {
  std::lock_guard guard(lock_);
  if (KXStartCount() == 0) return code;
  // Suppressed reports leave the last error as it is but are still passed to the kernel below.
  if (suppressions_ <= 0) {
    last_code_ = code;
    last_text_ = text;
  }

  // Capped so that the subtraction below cannot wrap: a code's text of 300 characters gives 0,
  // which CutIntoPieces raises to its minimum.
  const size_t taken = std::min(std::strlen(KXErrorText(code)), gui::kErrorLineLength);
  std::vector<std::string> pieces = gui::CutIntoPieces(text, gui::kErrorLineLength - taken);
  KXReportError(code, pieces.back(), show ? kShowToUser : 0);
  pieces.pop_back();
  for (const std::string& piece : pieces) KXReportError(code, piece);
  return code;
}

void CErrorLog::SetSuppressed(bool restore) {
  std::lock_guard guard(lock_);
  restore ? KXErrorRestore() : KXErrorSuppress();
  // A count, so that stretches can nest: after two calls with false it takes two with true before
  // reports replace the last error again.
  suppressions_ += restore ? -1 : 1;
}

void CErrorLog::Clear() {
  std::lock_guard guard(lock_);
  history_.clear();
  Reset();
}

// Unlike Clear, this keeps what was collected in history_.
void CErrorLog::Reset() {
  std::lock_guard guard(lock_);
  last_code_ = 0;
  last_text_.clear();
  KXReportError(0, gui::Text(text::kCancellingErrors), kShowToUser);
}

KXStatus CErrorLog::GetLastErrorCode() const {
  std::lock_guard guard(lock_);
  return last_code_;
}

std::string CErrorLog::GetLastErrorText() const {
  std::lock_guard guard(lock_);
  return last_text_;
}

void CErrorLog::GetErrorHistory(bool all_threads, std::vector<std::string>& list) {
  std::lock_guard guard(lock_);
  // CollectHistory passes history_ itself, which must not be inserted into itself and then
  // cleared. With another list the collected lines move out and are given only once.
  if (&list != &history_) {
    list.insert(list.begin(), history_.begin(), history_.end());
    history_.clear();
  }

  const std::vector<std::string> reported = gui::KernelHistory(all_threads);
  list.insert(list.begin(), reported.begin(), reported.end());
}

std::string CErrorLog::GetFirstError() const {
  std::lock_guard guard(lock_);
  // Both lists run from newest to oldest, so the first error is at the back.
  if (!history_.empty()) return history_.back();
  const std::vector<std::string> reported = gui::KernelHistory(false, /*since_cleared=*/true);
  return reported.empty() ? std::string() : reported.back();
}

void CErrorLog::CollectHistory(bool all_threads) { GetErrorHistory(all_threads, history_); }

int CErrorLog::ShowErrorDialog(const std::string& text, bool clear, uint32_t style,
                               const std::vector<std::string>* history) {
  gui::ErrorReport report;
  {
    // The lock is not held while the dialog is up: other threads go on reporting.
    std::lock_guard guard(lock_);
    if (history_.empty() && last_code_ == 0) return gui::kDialogCancelled;

    report.text = text;
    if (text.empty()) {
      report.text = KXErrorText(last_code_);
      if (!last_text_.empty()) report.text += " (" + last_text_ + ")";
    }
    const CAppCommon& common = CAppCommon::Instance();
    report.style = style;
    report.link =
        common.WithCustomer(common.GetSupportLink()) + "&ecode=" + std::to_string(last_code_);
    report.link_label = common.GetSupportLinkLabel();
    // Copied under the lock, since the pointer may be to history_, which other threads can change
    // once the lock is released.
    if (history != nullptr) report.history = *history;
  }

  const int result = gui::Present(report);
  if (clear) Clear();
  return result;
}

int CErrorLog::ShowErrorDialogWithHistory(const std::string& text) {
  return ShowErrorDialog(text, true, 0, &history_);
}
