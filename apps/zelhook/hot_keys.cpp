#include "apps/zelhook/hot_keys.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <optional>

#include "apps/zelhook/log.h"
#include "platform/desktop/helper_process.h"

namespace hook {
namespace {

constexpr std::chrono::milliseconds kGrabRetry(1000);
constexpr std::chrono::milliseconds kLongestEnd(1000);
constexpr std::chrono::milliseconds kPauseBeforeSuccessor(100);

// What the listener tells through its life line: first whether the new key is its own, and at last
// that it ends of its own accord. One that is killed says nothing.
enum class Word : char { kNotGrabbed, kGrabbed, kLeaves };

bool Say(int life_line, Word word) {
  return send(life_line, &word, sizeof word, MSG_NOSIGNAL) == sizeof word;
}

// None when the line has ended.
std::optional<Word> Hear(int life_line) {
  Word word = {};
  ssize_t size = 0;
  while ((size = read(life_line, &word, sizeof word)) < 0 && errno == EINTR) continue;
  return size == sizeof word ? std::optional(word) : std::nullopt;
}

// Of the listening process, for its signal handler.
desktop::Desktop* listening_desktop = nullptr;
volatile std::sig_atomic_t is_over = 0;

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
      if (table.IsReplayUnderWay()) desktop.LendKeyboard();
    } catch (const std::bad_alloc&) {
      desktop.Pause(kGrabRetry);
    }
  }
}

// The whole life of the listener, a copy of this process in which only the calling thread goes on.
[[noreturn]] void RunListener(PopupTable& table, const std::vector<ReplayKeyCode>& keys,
                              ReplayKeyCode new_key, int life_line) noexcept {
  SetLogCallback(nullptr);  // another thread may have held its locks
  desktop::LeaveProgram(life_line);
  desktop::EndUnlessStarted();  // a listener that hangs gets a successor

  const std::unique_ptr<desktop::Desktop> desktop = desktop::Open();
  listening_desktop = desktop.get();
  EndWith(life_line);
  for (ReplayKeyCode key : keys) desktop->Grab(key);
  const bool is_grabbed = desktop->Grab(new_key);
  desktop::HasStarted();
  const bool is_told = Say(life_line, is_grabbed ? Word::kGrabbed : Word::kNotGrabbed);
  if (is_told && desktop->HasDisplay()) Listen(table, *desktop, keys);
  desktop->ReleaseGrabs();
  Say(life_line, Word::kLeaves);
  _exit(0);
}

}  // namespace

bool HotKeyListener::Add(ReplayKeyCode key) {
  Stop();
  if (!Start(key)) return false;
  const bool is_grabbed = Hear(life_line_) == Word::kGrabbed;  // one that hangs is ended

  owner_ = getpid();
  watcher_ = std::thread([this] { ReplaceWhenKilled(); });
  return is_grabbed;
}

bool HotKeyListener::Start(ReplayKeyCode new_key) {
  const std::vector<ReplayKeyCode> keys = table_.OwnHotKeys();
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return false;

  listener_ = fork();
  if (listener_ == 0) {
    close(ends[0]);
    RunListener(table_, keys, new_key, ends[1]);
  }
  close(ends[1]);
  life_line_ = ends[0];
  return true;
}

// The whole life of the thread.
void HotKeyListener::ReplaceWhenKilled() {
  sigset_t signals;
  sigfillset(&signals);  // they are for the program's own threads
  pthread_sigmask(SIG_SETMASK, &signals, nullptr);

  std::unique_lock lock(lock_);
  while (!is_stopping_) {
    const int life_line = life_line_;
    lock.unlock();
    std::optional<Word> word;
    while ((word = Hear(life_line)) && word != Word::kLeaves) continue;
    lock.lock();
    if (word || stops_.wait_for(lock, kPauseBeforeSuccessor, [this] { return is_stopping_; }))
      break;
    Collect();
    if (!Start(0)) break;
  }
}

void HotKeyListener::Stop() {
  if (!watcher_.joinable()) return;
  if (getpid() != owner_) {
    // A copy that the program has forked has no such thread, and leaves the listener alone.
    watcher_.detach();
    return;
  }
  {
    const std::lock_guard lock(lock_);
    is_stopping_ = true;
    shutdown(life_line_, SHUT_RDWR);  // a process that the program has forked may hold it open
  }
  stops_.notify_all();
  watcher_.join();
  Collect();
  is_stopping_ = false;
}

// Waits for the end of a listener whose life line is cut.
void HotKeyListener::Collect() {
  constexpr std::chrono::milliseconds kPoll(1);
  close(life_line_);
  life_line_ = -1;
  for (auto waited = kPoll; listener_ > 0 && waitpid(listener_, nullptr, WNOHANG) == 0;
       waited += kPoll) {
    if (waited == kLongestEnd) kill(listener_, SIGKILL);
    std::this_thread::sleep_for(kPoll);
  }
}

}  // namespace hook
