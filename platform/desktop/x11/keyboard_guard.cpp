#include "platform/desktop/x11/keyboard_guard.h"

#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <thread>

#include "platform/desktop/helper_process.h"
#include "platform/desktop/process_status.h"

namespace desktop::x11 {
namespace {

constexpr std::chrono::milliseconds kGuardPoll(200);

bool IsStopped(pid_t process) { return StateOf(static_cast<uint32_t>(process)) == 'T'; }

// The whole life of the guard, unless it is ended because all went well.
[[noreturn]] void WatchOver(pid_t typist, int connection, const KeyboardState& before) noexcept {
  LeaveProgram(connection);
  // At the end of a session all are told to end, and the program first puts the keyboard in order.
  for (const int number : {SIGTERM, SIGINT, SIGHUP}) std::signal(number, SIG_IGN);

  while (getppid() == typist && !IsStopped(typist)) std::this_thread::sleep_for(kGuardPoll);
  shutdown(connection, SHUT_RDWR);

  EndUnlessStarted();
  Connection x;
  ReadKeyboardState(x);  // which opens the extension
  LockKeyboard(x, before.locked, before.group);
  x.Sync();
  _exit(0);
}

}  // namespace

KeyboardGuard::KeyboardGuard(const Connection& typing, const KeyboardState& before) {
  const pid_t typist = getpid();
  process_ = fork();
  if (process_ == 0) WatchOver(typist, xcb_get_file_descriptor(typing.Get()), before);
}

KeyboardGuard::~KeyboardGuard() {
  if (process_ < 0) return;
  kill(process_, SIGKILL);
  while (waitpid(process_, nullptr, 0) < 0 && errno == EINTR) continue;
}

}  // namespace desktop::x11
