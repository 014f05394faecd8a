/*
 * Runs a program and a test's script on two threads, of which the one with the turn works. Poll,
 * driven by timers on the program's thread, gives the script the turn when the program waits, and
 * runs the job that HandOver brings back. After a look the script goes on at once, after an action
 * only at a later poll or the program's end.
 */
#include "apps/forms/testing/turns.h"

#include <gtest/gtest.h>

#include <QTimer>
#include <thread>
#include <utility>

namespace {

// Qt takes a few passes of its loop to show, activate and paint a window.
constexpr int kPassesToSettle = 3;
constexpr int kMostCancellations = 50;

struct ScriptStopped {};

}  // namespace

Turns::Turns(std::function<bool()> is_waiting, Job cancel)
    : is_waiting_(std::move(is_waiting)), cancel_(std::move(cancel)) {}

int32_t Turns::Run(const std::function<int32_t()>& program, const Job& script) {
  std::jthread scripts_thread([&] { RunScript(script); });
  PollLater(0);
  const int32_t result = program();
  has_ended_ = true;
  // Wakes a script that is still in HandOver, or one that never had a turn; the jthread then joins
  // it on return.
  GiveTurn(true);
  return result;
}

void Turns::RunScript(const Job& script) {
  AwaitTurn(true);
  try {
    script();
  } catch (const ScriptStopped&) {
    // The failure has been recorded.
  }
  script_is_over_ = true;
  if (!has_ended_) GiveTurn(false);
}

void Turns::HandOver(Job job, bool only_looks) {
  if (has_ended_) {
    problem_ = "The program has ended";
  } else {
    job_ = std::move(job);
    job_only_looks_ = only_looks;
    GiveTurn(false);
    AwaitTurn(true);
  }
  if (problem_.empty()) return;
  ADD_FAILURE() << problem_;
  throw ScriptStopped();
}

void Turns::PollLater(int quiet_passes) {
  QTimer::singleShot(0, &context_, [this, quiet_passes] { Poll(quiet_passes); });
}

void Turns::Poll(int quiet_passes) {
  if (!is_waiting_()) return PollLater(0);
  // Passes 0, 1 and 2 are put off, so the program must be found waiting four times in a row.
  if (quiet_passes < kPassesToSettle) return PollLater(quiet_passes + 1);

  while (!script_is_over_) {
    GiveTurn(true);
    AwaitTurn(false);
    if (script_is_over_) break;

    const Job job = std::exchange(job_, nullptr);
    const bool acts = !job_only_looks_;
    // The action may not return before the script has answered a box.
    if (acts) PollLater(0);
    try {
      job();
    } catch (const Problem& problem) {
      problem_ = problem.text;
    }
    if (acts) return;
  }

  if (cancellations_++ == 0 && !testing::Test::HasFailure()) {
    ADD_FAILURE() << "The program still waits at the end of the script";
  }
  // Fifty steps are allowed, and the 51st aborts.
  if (cancellations_ > kMostCancellations) std::abort();
  // Scheduled first, as cancel_ may enter a nested loop that needs polling.
  PollLater(0);
  cancel_();
}

void Turns::GiveTurn(bool to_script) {
  const std::lock_guard guard(lock_);
  is_scripts_turn_ = to_script;
  turned_.notify_all();
}

void Turns::AwaitTurn(bool as_script) {
  std::unique_lock guard(lock_);
  turned_.wait(guard, [&] { return is_scripts_turn_ == as_script; });
}
