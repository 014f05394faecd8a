#include "platform/desktop/x11/keyboard_guard.h"

#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <new>
#include <thread>

#include "kernel/patient_clock.h"
#include "platform/desktop/helper_process.h"
#include "platform/desktop/process_status.h"

namespace desktop::x11 {
namespace {

constexpr std::chrono::milliseconds kGuardPoll(200);

bool IsStopped(pid_t process) { return StateOf(static_cast<uint32_t>(process)) == 'T'; }

void* SharedWithCopies(size_t size) {
  void* const memory =
      mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (memory == MAP_FAILED) throw std::bad_alloc();
  return memory;
}

}  // namespace

// The whole life of the guard, unless it is ended because all went well.
void KeyboardGuard::WatchOver(pid_t typist, int connection, const KeyboardState& before) noexcept {
  LeaveProgram(connection);
  // At the end of a session all are told to end, and the program first puts the keyboard in order.
  for (const int number : {SIGTERM, SIGINT, SIGHUP}) std::signal(number, SIG_IGN);

  kernel::PatientClock<Clock> clock;
  const auto is_over = [&] { return clock.Now().time_since_epoch().count() > *deadline_; };
  while (getppid() == typist && !IsStopped(typist) && !is_over()) {
    std::this_thread::sleep_for(kGuardPoll);
  }
  shutdown(connection, SHUT_RDWR);

  EndUnlessStarted();
  Connection x;
  ReadKeyboardState(x);  // which opens the extension
  LockKeyboard(x, before.locked, before.group);
  x.Sync();
  _exit(0);
}

KeyboardGuard::KeyboardGuard(const Connection& typing, const KeyboardState& before)
    : deadline_(new (SharedWithCopies(sizeof(Deadline))) Deadline) {
  const pid_t typist = getpid();
  *deadline_ = Clock::time_point::max().time_since_epoch().count();
  process_ = fork();
  if (process_ == 0) WatchOver(typist, xcb_get_file_descriptor(typing.Get()), before);
}

KeyboardGuard::~KeyboardGuard() {
  munmap(deadline_, sizeof *deadline_);
  if (process_ < 0) return;
  kill(process_, SIGKILL);
  while (waitpid(process_, nullptr, 0) < 0 && errno == EINTR) continue;
}

bool KeyboardGuard::CutAfter(std::chrono::milliseconds longest) {
  *deadline_ = (Clock::now() + longest).time_since_epoch().count();
  return process_ > 0;
}

}  // namespace desktop::x11
