// What remains of a program that died: its name and version, the signal and the call stack, in a
// small file in the home directory. Everything that a dying process must not do, such as putting
// texts together, is done when the record is installed.
#include <execinfo.h>
#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <string>
#include <string_view>

#include "kernel/files/file.h"
#include "kernel/files/path.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace {

constexpr struct {
  int number;
  const char* name;
} kSignals[] = {
    {SIGSEGV, "SIGSEGV"}, {SIGBUS, "SIGBUS"},   {SIGFPE, "SIGFPE"},
    {SIGILL, "SIGILL"},   {SIGABRT, "SIGABRT"},
};

char record_path[4096];
char record_head[512];
char exception_text[512];  // of an exception that nobody caught
alignas(16) char signal_stack[64 * 1024];
std::atomic<pid_t> dying_thread = 0;
static_assert(std::atomic<pid_t>::is_always_lock_free);

void Put(int file, const char* text) {
  [[maybe_unused]] ssize_t written = write(file, text, strlen(text));
}

void WriteRecord(int number) {
  // With O_NONBLOCK a pipe of that name keeps no program from ending.
  constexpr int kFlags = O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW | O_CLOEXEC | O_NONBLOCK;
  int file = open(record_path, kFlags, 0600);
  if (file == -1) return;
  Put(file, record_head);
  for (const auto& known : kSignals) {
    if (known.number == number) Put(file, known.name);
  }
  Put(file, "\n");
  Put(file, exception_text);
  void* calls[64];
  backtrace_symbols_fd(calls, backtrace(calls, 64), file);
  close(file);
}

// Only calls that are safe in a signal handler.
void OnSignal(int number) {
  pid_t nobody = 0;
  if (dying_thread.compare_exchange_strong(nobody, gettid())) {
    WriteRecord(number);
  } else if (nobody != gettid()) {
    sleep(5);  // the thread that died first is writing, and takes this one along
  }
  signal(number, SIG_DFL);
  raise(number);
}

[[noreturn]] void OnTerminate() {
  try {
    if (std::current_exception()) throw;
  } catch (const std::exception& error) {
    KXStrCopy(exception_text, "Uncaught exception: ", sizeof exception_text);
    KXStrCat(exception_text, error.what(), sizeof exception_text - 1);
    strcat(exception_text, "\n");
  } catch (...) {
    KXStrCopy(exception_text, "Uncaught exception\n", sizeof exception_text);
  }
  std::abort();
}

}  // namespace

void KXInstallCrashRecord() {
  KXProgramInfo program = KXGetProgramInfo();
  std::string name, host_path;
  std::string record =
      kernel::Format("%s-%ld.dmp", program.name.c_str(), static_cast<long>(getpid()));
  if (KXFileMakeName(&name, "!", record.c_str(), nullptr) < 0) return;
  if (KXHostPath(name.c_str(), &host_path) < 0 || host_path.size() >= sizeof record_path) return;
  KXStrCopy(record_path, host_path.c_str(), sizeof record_path);
  KXStrCopy(record_head,
            kernel::Format("%s %s%s\n", program.name.c_str(), program.version.c_str(),
                           program.revision.c_str())
                .c_str(),
            sizeof record_head);

  void* first_call[1];
  backtrace(first_call, 1);  // its first use loads a library, which a signal handler must not do
  std::set_terminate(OnTerminate);
  stack_t stack = {};
  stack.ss_sp = signal_stack;
  stack.ss_size = sizeof signal_stack;
  sigaltstack(&stack, nullptr);
  struct sigaction action = {};
  action.sa_handler = OnSignal;
  action.sa_flags = SA_ONSTACK;
  for (const auto& known : kSignals) sigaction(known.number, &action, nullptr);
}
