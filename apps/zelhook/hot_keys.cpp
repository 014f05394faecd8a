#include "apps/zelhook/hot_keys.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>

#include "apps/zelhook/log.h"

namespace hook {
namespace {

constexpr std::chrono::milliseconds kGrabRetry(1000);

// Of the listening process, for its signal handler.
desktop::Desktop* listening_desktop = nullptr;
volatile std::sig_atomic_t is_over = 0;

// The listener has copies of all files, and would keep the windows of a program that has ended.
void CloseFilesExcept(int kept) {
  constexpr int kFirst = STDERR_FILENO + 1;
  if (kept > kFirst) close_range(kFirst, static_cast<unsigned>(kept - 1), 0);
  close_range(static_cast<unsigned>(kept + 1), ~0U, 0);
}

// Who waits for keys sees nothing else, so the end of the life line comes as a signal.
void EndWith(int life_line) {
  struct sigaction action = {};
  action.sa_handler = [](int) {
    is_over = 1;
    listening_desktop->Wake();
  };
  sigaction(SIGTERM, &action, nullptr);
  sigset_t signals;
  sigemptyset(&signals);
  sigaddset(&signals, SIGTERM);
  sigprocmask(SIG_UNBLOCK, &signals, nullptr);

  fcntl(life_line, F_SETOWN, getpid());
  fcntl(life_line, F_SETSIG, SIGTERM);
  fcntl(life_line, F_SETFL, O_ASYNC);
  pollfd end = {life_line, POLLIN, 0};
  if (poll(&end, 1, 0) != 0) is_over = 1;  // it came before we could be told
}

void Listen(PopupTable& table, desktop::Desktop& desktop, const std::vector<ReplayKeyCode>& keys) {
  while (!is_over) {
    try {
      std::optional<std::chrono::milliseconds> longest;
      for (ReplayKeyCode key : keys) {
        if (!desktop.Grab(key)) longest = kGrabRetry;
      }
      if (const auto press = desktop.WaitForKey(longest)) table.ToggleFor(desktop, *press);
      // The keys of a replay would wait too.
      if (table.IsReplayUnderWay()) desktop.StopKeepingTyping();
    } catch (const std::bad_alloc&) {
      desktop.Pause(kGrabRetry);
    }
  }
}

// The whole life of the listener, a copy of this process in which only the calling thread goes on.
[[noreturn]] void RunListener(PopupTable& table, const std::vector<ReplayKeyCode>& keys,
                              ReplayKeyCode new_key, int life_line) noexcept {
  SetLogCallback(nullptr);  // another thread may have held its locks
  setsid();                 // Ctrl+Z in a terminal stops the program alone
  prctl(PR_SET_NAME, "zelhook");
  CloseFilesExcept(life_line);

  const std::unique_ptr<desktop::Desktop> desktop = desktop::Open();
  listening_desktop = desktop.get();
  EndWith(life_line);
  for (ReplayKeyCode key : keys) desktop->Grab(key);
  const char is_grabbed = desktop->Grab(new_key) ? 1 : 0;
  const bool is_told = write(life_line, &is_grabbed, 1) == 1;
  if (is_told && desktop->HasDisplay()) Listen(table, *desktop, keys);
  desktop->ReleaseGrabs();
  _exit(0);
}

}  // namespace

bool HotKeyListener::Add(ReplayKeyCode key) {
  Stop();
  const std::vector<ReplayKeyCode> keys = table_.OwnHotKeys();
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return false;

  listener_ = fork();
  if (listener_ == 0) {
    close(ends[0]);
    RunListener(table_, keys, key, ends[1]);
  }
  close(ends[1]);
  life_line_ = ends[0];
  char is_grabbed = 0;
  while (read(life_line_, &is_grabbed, 1) < 0 && errno == EINTR) continue;
  return is_grabbed != 0;
}

void HotKeyListener::Stop() {
  if (life_line_ < 0) return;
  shutdown(life_line_, SHUT_RDWR);  // a process that the program has forked may hold it open
  close(life_line_);
  life_line_ = -1;
  while (listener_ > 0 && waitpid(listener_, nullptr, 0) < 0 && errno == EINTR) continue;
}

}  // namespace hook
