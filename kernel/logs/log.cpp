// The kernel log: one stream of text into a file, a window or the console. It takes pieces as they
// come and looks only for line starts, to put tick, time and thread before them. Everything else
// logs, so it must not report errors, need memory on its way to the file, or wait for whoever reads
// it.
#include "kernel/logs/log.h"

#include <syslog.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <mutex>
#include <thread>
#include <utility>

#include "kernel/date.h"
#include "kernel/error.h"
#include "kernel/files/append_file.h"
#include "kernel/files/file.h"
#include "kernel/lasting.h"
#include "kernel/logs/only_news.h"
#include "kernel/program/start.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"
#include "kernel/thread.h"

namespace {

class Log {
 public:
  void Open(const KXLogSettings& settings, kernel::File file);
  void Close();
  void SetCallback(KXLogCallback callback);
  void Write(std::string_view text, uint32_t routes, bool end_line, bool with_thread = false);

  std::atomic<bool> errors = false, trace = false;
  std::atomic<uint32_t> starting_thread = 0;
  std::atomic<bool> dying = false;

 private:
  using Lock = std::unique_lock<std::mutex>;
  Lock Enter();
  void Add(std::string_view text, uint32_t routes);
  void AddPrefix(uint32_t routes, bool with_thread);
  void Flush(uint32_t routes);
  void Deliver(Lock& lock);

  std::mutex mutex_;
  kernel::File file_;
  bool console_ = false, tick_ = false, time_ = false, thread_ = false;
  bool line_open_ = false;
  // Joins the parts of a text, so that a line is one write: other programs write the file too.
  char buffer_[4096];
  size_t used_ = 0;

  KXLogCallback callback_ = nullptr;
  std::string undelivered_;
  bool clear_ = false;  // the callback has yet to be told so
  bool delivering_ = false;
};

Log& TheLog() { return kernel::OfProcess<Log>(); }

constinit thread_local kernel::LogOnlyNews* only_news = nullptr;

Log::Lock Log::Enter() {
  if (!dying) return Lock(mutex_);
  // A dying process goes on without the lock when nobody gives it back.
  Lock lock(mutex_, std::try_to_lock);
  for (int attempts = 0; !lock && attempts < 200; ++attempts) {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    lock.try_lock();
  }
  return lock;
}

void Log::Open(const KXLogSettings& settings, kernel::File file) {
  Lock lock = Enter();
  file_ = std::move(file);
  console_ = settings.console;
  tick_ = settings.tick;
  time_ = settings.time;
  thread_ = settings.thread;
  line_open_ = false;
  errors = settings.errors;
  trace = settings.trace;
  starting_thread = kernel::ThreadId();
  if (!settings.file.starts_with('+')) {
    clear_ = true;
    undelivered_.clear();
  }
  Deliver(lock);
}

void Log::Close() {
  Lock lock = Enter();
  file_ = {};
  console_ = tick_ = time_ = thread_ = false;
  errors = trace = false;
}

void Log::SetCallback(KXLogCallback callback) {
  Lock lock = Enter();
  callback_ = callback;
  undelivered_.clear();
  clear_ = false;
}

void Log::Write(std::string_view text, uint32_t routes, bool end_line, bool with_thread) {
  Lock lock = Enter();
  bool elsewhere = false;  // lines that pass the log by leave its open line alone
  bool& line_open = (routes & kernel::kToLog) != 0 ? line_open_ : elsewhere;
  if (line_open && (text.starts_with("> ") || text.starts_with("< "))) {
    Add("\n", routes);
    line_open = false;
  }
  end_line = end_line && !text.ends_with('\n');
  while (!text.empty()) {
    if (!line_open) AddPrefix(routes, with_thread);
    size_t length = std::min(text.find('\n'), text.size() - 1) + 1;
    line_open = text[length - 1] != '\n';
    Add(text.substr(0, length), routes);
    text.remove_prefix(length);
  }
  if (end_line) {
    Add("\n", routes);
    line_open = false;
  }
  Flush(routes);
  Deliver(lock);
}

void Log::AddPrefix(uint32_t routes, bool with_thread) {
  char part[64];
  if (tick_) {
    snprintf(part, sizeof part, "%lu ", static_cast<unsigned long>(KXTickCount()));
    Add(part, routes);
  }
  if (time_) {
    KXTimeStampText(part);
    Add(part, routes);
    Add(" ", routes);
  }
  if (thread_ || with_thread) {
    snprintf(part, sizeof part, "#%lu ", static_cast<unsigned long>(kernel::ThreadId()));
    Add(part, routes);
  }
}

void Log::Add(std::string_view text, uint32_t routes) {
  while (!text.empty()) {
    size_t length = text.copy(buffer_ + used_, sizeof buffer_ - used_);
    used_ += length;
    text.remove_prefix(length);
    if (used_ == sizeof buffer_) Flush(routes);
  }
}

void Log::Flush(uint32_t routes) {
  std::string_view text(buffer_, std::exchange(used_, 0));
  bool log = (routes & kernel::kToLog) != 0;
  bool callback = callback_ != nullptr && (log || (routes & kernel::kToCallback) != 0);
  bool console = (routes & kernel::kToConsole) != 0 || (log && console_ && !file_ && !callback);
  if (log && file_) kernel::WriteAll(file_.Get(), text);
  try {
    if (console) kernel::WriteAll(STDERR_FILENO, kernel::MessageToUtf8(text));
    if (callback) undelivered_ += text;
  } catch (const std::bad_alloc&) {
    // The file has the text.
  }
}

// One thread at a time hands over what has gathered, without the lock: the callback may log, and
// others need not wait for it.
void Log::Deliver(Lock& lock) {
  if (delivering_ || dying) return;
  delivering_ = true;
  while (callback_ != nullptr && (clear_ || !undelivered_.empty())) {
    KXLogCallback callback = callback_;
    bool clear = std::exchange(clear_, false);
    std::string text = std::exchange(undelivered_, {});
    lock.unlock();
    if (clear) callback(nullptr);
    if (!text.empty()) callback(text.c_str());
    lock.lock();
  }
  delivering_ = false;
}

}  // namespace

void KXLogWrite(const char* text) { TheLog().Write(kernel::OrEmpty(text), kernel::kToLog, false); }

void KXLogMessage(const char* text) {
  const std::string_view message = kernel::OrEmpty(text);
  if (only_news != nullptr && !only_news->IsNews(message)) return;
  TheLog().Write(message, kernel::kToLog, true);
}

void KXLogTrace(const char* text) {
  Log& log = TheLog();
  if (!log.trace) return;
  log.Write(kernel::OrEmpty(text), kernel::kToLog, true, kernel::ThreadId() != log.starting_thread);
}

void KXSetLogCallback(KXLogCallback callback) { TheLog().SetCallback(callback); }

KXStatus KXLogOpen(const KXLogSettings& settings) {
  KXLogClose();
  kernel::File file;
  const KXStatus status = settings.file.empty() ? 0 : kernel::OpenLineLog(settings.file, &file);
  TheLog().Open(settings, std::move(file));
  return status == 0 ? 0 : KXReportError(status, settings.file.c_str());
}

void KXLogClose() { TheLog().Close(); }

bool KXLogErrors() { return TheLog().errors; }

void KXLogFlushForExit() { TheLog().dying = true; }

void KXEventLogReport(const char* text, bool error) {
  // The host program may have opened the event log under its own name, which stays.
  const std::string line = KXGetProgramInfo().name + ": " + kernel::OrEmpty(text);
  syslog((error ? LOG_ERR : LOG_INFO) | LOG_USER, "%s", kernel::MessageToUtf8(line).c_str());
}

namespace kernel {

void LogLine(std::string_view line, uint32_t routes) { TheLog().Write(line, routes, true); }

// Behind a line end the text could forge a line of the log, so that becomes a blank.
std::string Printable(std::string_view text) {
  std::string printable(text);
  for (char& c : printable) {
    if ((CharClass(c) & kCharControl) == 0 || c == '\t') continue;
    c = c == '\r' || c == '\n' ? ' ' : '.';
  }
  return printable;
}

LogOnlyNews::LogOnlyNews(Messages& known) : known_(known) { only_news = this; }

LogOnlyNews::~LogOnlyNews() {
  only_news = nullptr;
  known_.swap(now_);
}

bool LogOnlyNews::IsNews(std::string_view message) {
  try {
    return !known_.contains(*now_.emplace(message).first);
  } catch (const std::bad_alloc&) {
    return true;
  }
}

}  // namespace kernel
