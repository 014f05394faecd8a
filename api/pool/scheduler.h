// The library's one background thread, and the tasks that it runs from time to time.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <list>
#include <memory>
#include <mutex>
#include <thread>

#include "kernel/fork.h"
#include "kernel/types.h"

struct CResMgrTask {
  // The numbers appear in the log.
  enum class Kind : uint16_t {
    kRefreshServerData = 1,
    kRefreshAllServerData = 2,
    kGarbageCollect = 3
  };
  static constexpr int32_t kForEver = -1;

  Kind kind;
  // May lower `repeat` to 1 to make this run the last.
  std::function<KXStatus(CResMgrTask& task)> run;
  int32_t repeat = kForEver;
  uint32_t interval = 0;          // milliseconds between runs
  uint32_t countdown = 0;         // milliseconds to the first
  const void* subject = nullptr;  // by which RemoveTask finds it
};

namespace api {

class Scheduler {
 public:
  ~Scheduler() { Stop(); }

  [[nodiscard]] KXStatus Start();
  // Waits for a task that is running, but not for its servers, and drops the others.
  void Stop();
  // Not in a forked child, where callers do the work as without background threads.
  bool IsRunning() const { return running_ && forks_ == kernel::ForkCount(); }

  void ScheduleTask(CResMgrTask task);
  // A task that is running is not found.
  void RemoveTask(const void* subject);

 private:
  using Clock = std::chrono::steady_clock;
  struct Waiting {
    CResMgrTask task;
    uint32_t since;  // the tick from which its countdown runs
  };

  void Work();
  static void RunTask(CResMgrTask& task);

  struct Worker {
    std::thread thread;
    std::condition_variable changed;
  };

  // A forked child does not have the thread, and can only forget it with what it waits for.
  std::unique_ptr<Worker> worker_ = std::make_unique<Worker>();
  const uint32_t forks_ = kernel::ForkCount();
  std::atomic<bool> running_ = false;
  std::mutex lock_;  // guards the tasks and the next look
  std::list<Waiting> tasks_;
  // The thread sleeps until a task is due, so that a program that waits takes no processor time.
  Clock::time_point next_look_;
};

}  // namespace api
