/*
 * Keeps the log form and runs the system information dialog, both made of a single list box that
 * fills the form. Log text may come from any thread: ReceiveLogText only gathers it in a locked
 * inbox and queues EmptyInbox on the thread of the log form's window, which splits the text into
 * lines there. CreateLogForm has to come first, since text that arrives while there is no log form
 * is dropped.
 */
#include "apps/forms/dialogs/log_window.h"

#include <QScopedValueRollback>
#include <algorithm>
#include <mutex>

#include "apps/forms/form_window.h"
#include "apps/forms/library.h"
#include "apps/forms/metrics.h"
#include "kernel/lasting.h"
#include "kernel/list.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"

namespace forms {
namespace {

constexpr ControlId kOnlyList = 1;
constexpr size_t kLongestLogLine = 255;

bool system_information_is_open = false;

// Texts wait here for the thread of the forms, which may itself log in the middle of painting.
struct LogInbox {
  std::mutex lock;
  Form* form = nullptr;
  std::string text;
  bool clears_first = false;
};
LogInbox& TheInbox() { return kernel::OfProcess<LogInbox>(); }

// The form owns the list, which is its user value.
FormHandle CreateListForm(uint32_t style, const Cells& place, std::string_view title,
                          KXList* lines) {
  // Owns the list before anything can fail. The callback holds a second reference, so the list
  // lives as long as the form's callback does.
  const std::shared_ptr<KXList> owned(lines, KXListDestroy);
  FormHandle form = FRMCreateForm(style | kMargins | kNoRowGaps, place.row, place.column,
                                  place.rows, place.columns, title,
                                  [owned](FormHandle, ControlId, Event, intptr_t) { return 0; });
  if (form == nullptr) return nullptr;

  FRMSetUserData(form, lines);
  constexpr uint32_t kStyle = kFillsForm | kScrollsSideways | kHidesSelection;
  if (lines != nullptr && FRMAddListBox(form, kOnlyList, kStyle, 0, 0, 0, 0, lines) == 0)
    return form;
  FRMDestroyForm(form);
  return nullptr;
}

// The last line is always open: a text without a line end goes on in the next call.
KXStatus AppendToLog(KXList* lines, std::string_view text) {
  if (KXListCount(lines) == 0) RETURN_IF_ERROR(KXListAdd(lines, ""));
  while (!text.empty()) {
    const size_t end = std::min(text.find_first_of("\r\n"), text.size());
    const uint32_t last = KXListCount(lines) - 1;
    char open[kLongestLogLine + 1];
    RETURN_IF_ERROR(KXListGetItem(lines, last, open, sizeof open));
    // What goes beyond 255 characters is dropped, not carried into the next line.
    const std::string line =
        std::string(open).append(text.substr(0, end)).substr(0, kLongestLogLine);
    RETURN_IF_ERROR(KXListSetItem(lines, last, line.c_str()));

    // Only "\n" opens a line. In "line\r\n" the "\r" ends a first piece, then the "\n" adds
    // nothing to that piece and opens the next line.
    if (end < text.size() && text[end] == '\n') RETURN_IF_ERROR(KXListAdd(lines, ""));
    // The open line comes on top of the history: an output_history of 22 leaves 23 lines. A round
    // adds one line at most, so one deletion is enough.
    if (KXListCount(lines) > TheLibrary().settings.output_history + 1)
      RETURN_IF_ERROR(KXListDelete(lines, 0));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return 0;
}

void EmptyInbox() {
  LogInbox& inbox = TheInbox();
  std::unique_lock guard(inbox.lock);
  // Both values are taken under the lock, which is released before the list is touched: a text
  // logged from there would otherwise wait for a lock that its own thread holds. The emptied inbox
  // also makes the next text queue a new call.
  const std::string text = std::exchange(inbox.text, {});
  const bool clears_first = std::exchange(inbox.clears_first, false);
  guard.unlock();

  Form* form = LogForm();
  if (form == nullptr) return;
  auto* lines = static_cast<KXList*>(FRMGetUserData(form));
  if (clears_first) KXListClear(lines);
  // For want of memory a line is missing, which is no matter for the log.
  if (!text.empty()) (void)AppendToLog(lines, text);
  FRMSetList(form, kOnlyList, lines, static_cast<int32_t>(KXListCount(lines)) - 1);
}

void SetLogForm(Form* form) {
  // The form changes and the waiting texts go under one lock, so that no text for the old form
  // turns up in the new one.
  const std::lock_guard guard(TheInbox().lock);
  TheInbox().form = form;
  TheInbox().text.clear();
  TheInbox().clears_first = false;
}

// The names are right-aligned in a column that holds the widest of them.
Column NameColumn(KXList* lines) {
  // Twelve cells at least; a longer name takes its width and one cell more. Lines without a tab
  // have no name and do not count.
  int cells = 12;
  for (const std::string& line : kernel::ListTexts(lines)) {
    const size_t tab = line.find('\t');
    if (tab != std::string::npos) cells = std::max(cells, FRMTextWidth(line.substr(0, tab)) + 1);
  }
  return {static_cast<uint16_t>(cells), kColumnAlignsRight};
}

}  // namespace

void CreateLogForm(const Cells& place) {
  const Metrics& metrics = TheMetrics();
  const Cells fitted = {place.row, place.column, std::min(place.rows, metrics.MostRows()),
                        std::min(place.columns, metrics.MostColumns())};
  SetLogForm(CreateListForm(kSideForm | kIndependent, fitted, "Log", kernel::NewTextList()));
}

void ForgetLogForm() { SetLogForm(nullptr); }

Form* LogForm() { return TheInbox().form; }

bool IsLogAlwaysShown() { return (KXStartFlags() & kStartShowLog) != 0; }

void ShowLog() { FRMShowForm(LogForm()); }

void HideLog() {
  if (!IsLogAlwaysShown()) FRMHideForm(LogForm());
}

void ReceiveLogText(const char* text) {
  LogInbox& inbox = TheInbox();
  const std::lock_guard guard(inbox.lock);
  if (inbox.form == nullptr) return;

  // Asked before the inbox changes: if something is waiting already, a call is queued that will
  // take this text along. A clearing counts as waiting too, and text that follows it is added
  // after the list has been cleared.
  const bool is_first = inbox.text.empty() && !inbox.clears_first;
  if (text != nullptr) {
    inbox.text += text;
  } else {
    inbox.text.clear();
    inbox.clears_first = true;
  }
  if (is_first)
    QMetaObject::invokeMethod(inbox.form->window.get(), EmptyInbox, Qt::QueuedConnection);
}

void ShowSystemInformation() {
  if (system_information_is_open) return;
  const QScopedValueRollback open(system_information_is_open, true);
  const Level level;
  KXList* lines = KXSystemInfoList();
  FormHandle form =
      CreateListForm(kDialog | kRelative, {4, 11, 22, 64}, "SYSTEM INFORMATION", lines);
  if (form == nullptr) return;

  const Column columns[] = {NameColumn(lines), {0}};
  FRMSetListColumns(form, kOnlyList, columns);
  // It can only be closed.
  (void)FRMRunForm(form);
}

bool IsSystemInformationOpen() { return system_information_is_open; }

}  // namespace forms
