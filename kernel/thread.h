// Threads known to the kernel, events and re-entrant locks. A thread that uses kernel services
// attaches first; the kernel's last stop waits for attached threads.
#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "kernel/types.h"

[[nodiscard]] KXStatus KXThreadAttach();
void KXThreadDetach();
uint32_t KXThreadsActive();  // attached threads other than the caller

class KXThreadAttachment {
 public:
  KXThreadAttachment() : status(KXThreadAttach()) {}
  ~KXThreadAttachment() {
    if (status == 0) KXThreadDetach();
  }
  KXThreadAttachment(const KXThreadAttachment&) = delete;
  KXThreadAttachment& operator=(const KXThreadAttachment&) = delete;
  const KXStatus status;
};

using KXThreadFunction = void (*)(void* first, void* second);
// Starts a thread that is attached while the function runs; returns once it has attached.
[[nodiscard]] KXStatus KXThreadStart(KXThreadFunction function, void* first,
                                     void* second = nullptr);

// A slot for a manual-reset event. Closing is safe while another thread still returns from its
// wait.
struct KXEvent {
  struct State;
  std::shared_ptr<State> state;
};
void KXEventCreate(KXEvent& event);
void KXEventClose(KXEvent& event);
void KXEventSet(KXEvent& event);
void KXEventWait(KXEvent& event);
// True when set within the time; 0 only looks.
bool KXEventTest(KXEvent& event, uint32_t milliseconds);

// Re-entrant for its thread; works with std::lock_guard.
//
// Order, outermost first: registry slots, start-up lock, handler chains, ini texts,
// component log, log. No callback of another module is called with one of the last four held.
class KXLock {
 public:
  void lock() { mutex_.lock(); }
  void unlock() { mutex_.unlock(); }
  bool try_lock() { return mutex_.try_lock(); }

 private:
  std::recursive_mutex mutex_;
};

namespace kernel {

// The number by which logs, the system and debuggers know a thread.
uint32_t ThreadId();
// The attached threads other than the caller.
std::vector<uint32_t> ThreadsActive();

// While it lives, the kernel's last stop does not wait for the calling thread, attached or not: the
// thread itself waits for the end of that stop.
class ThreadSteppedAside {
 public:
  ThreadSteppedAside();
  ~ThreadSteppedAside();
  ThreadSteppedAside(const ThreadSteppedAside&) = delete;
  ThreadSteppedAside& operator=(const ThreadSteppedAside&) = delete;

 private:
  bool was_active_;
};

}  // namespace kernel
