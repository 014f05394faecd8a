/*
 * Runs delayed and repeated tasks one at a time on a single background thread. Work picks the task
 * with the least time left, sleeps until it is due, runs it outside the lock and puts it back
 * while repeats remain. A failing task is repeated like any other, since its result only reaches
 * the log.
 */
#include "api/pool/scheduler.h"

#include <algorithm>
#include <utility>

#include "api/pool/ticks.h"
#include "engine/transport/transport.h"
#include "kernel/date.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"
#include "kernel/thread.h"

namespace api {

KXStatus Scheduler::Start() {
  // Set before the thread exists, because Work returns as soon as it reads false.
  running_ = true;
  try {
    worker_->thread = std::thread(&Scheduler::Work, this);
  } catch (const std::system_error&) {
    running_ = false;
    return KXReportError(kThreadNotStarted, "Unable to initiate background threads");
  }
  return 0;
}

void Scheduler::Stop() {
  // A forked child has no such thread to join, and destroying a std::thread that is still joinable
  // ends the program, so the old Worker is leaked.
  if (forks_ != kernel::ForkCount()) {
    (void)std::exchange(worker_, std::make_unique<Worker>()).release();
    return;
  }
  {
    std::lock_guard guard(lock_);
    running_ = false;
  }
  worker_->changed.notify_all();
  if (worker_->thread.joinable()) worker_->thread.join();
  tasks_.clear();
}

void Scheduler::ScheduleTask(CResMgrTask task) {
  KXAllocating what("Unable to create backgroud task");
  std::lock_guard guard(lock_);
  const bool is_first = Clock::now() + std::chrono::milliseconds(task.countdown) < next_look_;
  tasks_.push_back({std::move(task), Now()});
  // Otherwise the thread sees the task at its next look, which spares a search the waking.
  if (is_first) worker_->changed.notify_all();
}

void Scheduler::RemoveTask(const void* subject) {
  std::lock_guard guard(lock_);
  tasks_.remove_if([&](const Waiting& waiting) { return waiting.task.subject == subject; });
}

void Scheduler::Work() {
  const KXThreadAttachment attachment;
  const transport::Watch until_stopped([this] { return !running_; });

  std::unique_lock at_work(kernel::background_work);
  std::unique_lock guard(lock_);
  while (running_) {
    const uint32_t now = Now();
    const auto time_left = [&](const Waiting& waiting) {
      // Capping the elapsed time keeps an overdue task at 0 instead of wrapping: with a countdown
      // of 500 and 700 ticks gone, 500 - 500 is left.
      return waiting.task.countdown - std::min(waiting.task.countdown, now - waiting.since);
    };
    const auto next = std::ranges::min_element(tasks_, {}, time_left);
    const uint32_t wait = next == tasks_.end() ? UINT32_MAX : time_left(*next);
    if (wait > 0) {
      next_look_ = Clock::now() + std::chrono::milliseconds(wait);
      at_work.unlock();
      worker_->changed.wait_until(guard, next_look_);
      // background_work is taken before lock_, so lock_ is let go first. The tasks may change
      // meanwhile, hence the new search.
      guard.unlock();
      at_work.lock();
      guard.lock();
      continue;
    }

    // Splicing needs no memory, so a task is never lost for want of it.
    std::list<Waiting> taken;
    taken.splice(taken.end(), tasks_, next);
    guard.unlock();
    RunTask(next->task);
    guard.lock();
    // A repeat of 3 gives three runs; at 0 the task stays in `taken` and is destroyed with it.
    if (next->task.repeat != CResMgrTask::kForEver && --next->task.repeat == 0) continue;
    next->task.countdown = next->task.interval;
    next->since = Now();
    tasks_.splice(tasks_.end(), taken);
  }
}

void Scheduler::RunTask(CResMgrTask& task) {
  (void)kernel::AtDoor([&] {
    const KXStatus result = task.run(task);
    if (AppTraceLevel() > 1) {
      char time[32];
      KXTimeStampText(time);
      KXLogWrite(kernel::Format("BG Task ID:%d RETNCODE:%6d TIME:%s\n", static_cast<int>(task.kind),
                                result, time)
                     .c_str());
    }
    return result;
  });
}

}  // namespace api
