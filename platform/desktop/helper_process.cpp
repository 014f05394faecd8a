#include "platform/desktop/helper_process.h"

#include <sys/prctl.h>
#include <unistd.h>

#include <csignal>

namespace desktop {
namespace {

// On a machine that is held up, as while it starts, even a few requests take seconds.
constexpr unsigned kLongestStart = 30;  // seconds

}  // namespace

void LeaveProgram(int kept_file) {
  constexpr int kFirst = STDERR_FILENO + 1;
  setsid();
  prctl(PR_SET_NAME, "zelhook");
  if (kept_file > kFirst) close_range(kFirst, static_cast<unsigned>(kept_file - 1), 0);
  close_range(static_cast<unsigned>(kept_file + 1), ~0U, 0);
}

void EndUnlessStarted() {
  std::signal(SIGALRM, SIG_DFL);
  sigset_t signals;
  sigemptyset(&signals);
  sigaddset(&signals, SIGALRM);
  sigprocmask(SIG_UNBLOCK, &signals, nullptr);
  alarm(kLongestStart);
}

void HasStarted() { alarm(0); }

}  // namespace desktop
