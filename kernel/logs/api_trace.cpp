#include "kernel/logs/api_trace.h"

#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "kernel/files/append_file.h"
#include "kernel/files/current_folder.h"
#include "kernel/files/file.h"
#include "kernel/files/path.h"
#include "kernel/ini/ini.h"
#include "kernel/lasting.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"
#include "kernel/thread.h"

namespace {

enum class Trace { kUnknown, kOff, kOn };
std::atomic<Trace> trace_mode = Trace::kUnknown;

// Where the lines go; filled once, before the trace is on.
struct Targets {
  kernel::File file;
  std::mutex file_mutex;
  bool console = false, log = false;
};
Targets& TheTargets() { return kernel::OfProcess<Targets>(); }

bool FindSettings(std::string* full_name) {
  std::vector<std::string> folders = {KXProgramDir(), KXHomeDir()};
  const char* path = getenv("PATH");
  for (std::string_view folder : kernel::Split(kernel::OrEmpty(path), ':')) {
    folders.push_back(kernel::DocumentPath(folder));
  }
  return kernel::FindSettings(folders, "kxapi", full_name);
}

// False when the settings ask for no trace.
bool OpenTargets() {
  std::string full_name;
  KXIni settings;
  if (!FindSettings(&full_name) || KXIniOpen(settings, full_name.c_str()) < 0) return false;

  Targets& targets = TheTargets();
  targets.console = KXIniGetBool(settings, KXDefaultSection(), "ApiConsole", false);
  targets.log = KXIniGetBool(settings, KXDefaultSection(), "ApiLog", false);
  std::string name = kernel::IniValue(settings, KXDefaultSection(), "ApiFile");
  if (!name.empty()) (void)kernel::OpenLineLog(name, &targets.file);
  return targets.file || targets.console || targets.log;
}

// The first call of the process settles it, and other threads wait for that. Only what this thread
// calls while it reads the settings goes untraced.
bool StartTracing() {
  constinit static KXLock lock;
  constinit static bool begun = false;
  std::lock_guard guard(lock);
  if (!std::exchange(begun, true)) trace_mode = OpenTargets() ? Trace::kOn : Trace::kOff;
  return trace_mode == Trace::kOn;
}

// The only cost of a call that is not traced.
bool Tracing() {
  Trace state = trace_mode.load(std::memory_order_acquire);
  return state != Trace::kOff && (state == Trace::kOn || StartTracing());
}

void Write(std::string line) {
  std::replace_if(
      line.begin(), line.end(), [](char c) { return c == '\r' || c == '\n'; }, ' ');
  line += '\n';
  Targets& targets = TheTargets();
  if (targets.file) {
    std::lock_guard guard(targets.file_mutex);
    kernel::WriteAll(targets.file.Get(), line);
  }
  if (targets.console) kernel::WriteAll(STDERR_FILENO, kernel::MessageToUtf8(line));
  if (targets.log && KXStartCount() > 0) KXLogMessage(line.c_str());
}

void WriteNumber(const char* name, const char* arrow, int32_t value) {
  Write(kernel::Format("!     %s %s %d", name, arrow, value));
}

void WriteText(const char* name, const char* arrow, const char* text) {
  Write(kernel::Format("!     %s %s '%.100s'", name, arrow, text));
}

}  // namespace

void KXApiTraceFunction(const char* name) {
  if (Tracing()) Write(kernel::Format("! Function: %s", name));
}

int32_t KXApiArgIntIn(const char* name, int32_t value) {
  if (Tracing()) WriteNumber(name, "->", value);
  return value;
}

void KXApiArgIntOut(const char* name, int32_t* out, int32_t value) {
  if (Tracing()) WriteNumber(name, "<-", value);
  if (out != nullptr) *out = value;
}

void KXApiArgStrIn(const char* name, const char* text, char* buffer, size_t size) {
  if (Tracing()) WriteText(name, "->", kernel::OrEmpty(text));
  KXStrCopy(buffer, text, size);
}

void KXApiArgTextInNull(const char* name, const char* text, char* buffer, size_t size) {
  if (text != nullptr) {
    KXApiArgStrIn(name, text, buffer, size);
    return;
  }
  if (Tracing()) Write(kernel::Format("!     %s -> <NULL>", name));
  KXStrCopy(buffer, "", size);
}

void KXApiArgStrOut(const char* name, char* out, const char* text, int32_t length) {
  if (Tracing()) WriteText(name, "<-", kernel::OrEmpty(text));
  // Callers declare their buffers with 16 bits; what stands above these is not a length.
  if (out != nullptr) KXStrCopy(out, text, static_cast<uint16_t>(length));
}
void KXApiArgTextOutEx(const char* name, char* out, int32_t, const char* text, int32_t length) {
  KXApiArgStrOut(name, out, text, length);
}

int32_t KXApiReturn(int32_t value) {
  if (Tracing()) Write(kernel::Format("!     return %d", value));
  return value;
}
int32_t KXApiReturnLong(int32_t value) { return KXApiReturn(value); }

void KXApiReturnVoid() {
  if (Tracing()) Write("!     return");
}
