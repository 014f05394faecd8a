/*
 * Keeps a linked list of per-thread entries, so that the kernel can tell which other threads are
 * attached, and offers events and a way to start threads. Attaching and detaching change only the
 * calling thread's own entry; threads_lock guards the links and is taken to walk them. Around a
 * fork, three handlers hold background_work and then the list, and mend both in the child.
 * KXThreadStart uses an event to hold its caller until the new thread has attached.
 */
#include "kernel/thread.h"

#include <pthread.h>
#include <unistd.h>

#include <chrono>
#include <condition_variable>
#include <exception>
#include <thread>

#include "kernel/error.h"
#include "kernel/fork.h"
#include "kernel/lasting.h"
#include "kernel/text/text.h"

namespace {

class Thread;
// Every thread that ever attached, until it ends. Plain globals: threads still come here while the
// process ends.
constinit std::mutex threads_lock;
constinit Thread* threads = nullptr;
constinit std::atomic<uint32_t> forks = 0;

class Thread {
 public:
  Thread() : id(kernel::ThreadId()) {
    std::lock_guard guard(threads_lock);
    next = threads;
    threads = this;
  }
  // Also runs for a thread that ended without detaching, which removes it from the count. The walk
  // has no test for the end of the list, so the entry must still be linked.
  ~Thread() {
    std::lock_guard guard(threads_lock);
    Thread** place = &threads;
    while (*place != this) place = &(*place)->next;
    *place = next;
  }
  Thread(const Thread&) = delete;
  Thread& operator=(const Thread&) = delete;

  uint32_t id;
  uint32_t attached = 0;
  // Atomic because the owner changes it without threads_lock while other threads read it.
  std::atomic<bool> active = false;
  Thread* next;
};

Thread& ThisThread() { return kernel::OfThread<Thread>(); }

// A forked child has only the thread that forked; its last stop would wait for the others.
constinit uint32_t forking_thread = 0;  // guarded as the list is
constinit bool holds_work = false;      // likewise
// Tries for background_work about a thousand times, a millisecond apart, then lets the fork go
// ahead without it. The list is locked only after that, so threads can still come and go during
// the wait.
void BeforeFork() {
  bool work_rests = kernel::background_work.try_lock();
  for (int waited = 0; !work_rests && waited < 1000; ++waited) {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    work_rests = kernel::background_work.try_lock();
  }
  threads_lock.lock();
  forking_thread = kernel::ThreadId();
  holds_work = work_rests;
}
void InParent() {
  const bool held_work = holds_work;
  threads_lock.unlock();
  if (held_work) kernel::background_work.unlock();
}
// Only the forking thread lives on here, under a new system id. Its entry is found by the old id;
// the others are marked inactive, since their threads can no longer detach.
void InChild() {
  ++forks;
  for (Thread* thread = threads; thread != nullptr; thread = thread->next) {
    if (thread->id == forking_thread) {
      thread->id = kernel::ThreadId();
    } else {
      thread->active = false;
    }
  }
  threads_lock.unlock();
  // After a wait given up, the mutex may be held by a thread the child lacks or be free by now;
  // trying makes it locked in both cases before the unlock.
  if (!holds_work) (void)kernel::background_work.try_lock();
  kernel::background_work.unlock();  // whoever held it
}
[[maybe_unused]] const int forks_are_noticed = pthread_atfork(BeforeFork, InParent, InChild);

void RunThread(KXEvent started, KXThreadFunction function, void* first, void* second) {
  KXThreadAttachment attachment;
  KXEventSet(started);
  KXEventClose(started);
  try {
    function(first, second);
  } catch (const std::exception& error) {
    KXFatalError(kernel::Format("Thread ended by an exception: %s", error.what()).c_str());
  } catch (...) {
    KXFatalError("Thread ended by an exception");
  }
}

}  // namespace

KXStatus KXThreadAttach() {
  try {
    Thread& thread = ThisThread();
    if (thread.attached++ == 0) thread.active = true;
    return 0;
  } catch (const std::bad_alloc&) {
    return KXReportError(kThreadStateFailed);
  }
}

void KXThreadDetach() {
  Thread& thread = ThisThread();
  // Two attaches need two detaches: 2 to 1 returns here, 1 to 0 goes on. At 0 nothing is
  // subtracted, so the unsigned count cannot wrap.
  if (thread.attached == 0 || --thread.attached > 0) return;
  kernel::ResetThreadErrors();
  thread.active = false;
}

uint32_t KXThreadsActive() { return static_cast<uint32_t>(kernel::ThreadsActive().size()); }

KXStatus KXThreadStart(KXThreadFunction function, void* first, void* second) {
  KXEvent started;
  KXEventCreate(started);
  try {
    // The thread gets its own copy of the slot, which shares the state, so closing that copy
    // leaves this one usable.
    std::thread(RunThread, started, function, first, second).detach();
  } catch (const std::exception& error) {
    return KXReportError(kThreadNotStarted, error.what());
  }
  KXEventWait(started);
  return 0;
}

struct KXEvent::State {
  std::mutex lock;
  std::condition_variable changed;
  bool set = false;
};

void KXEventCreate(KXEvent& event) {
  try {
    event.state = std::make_shared<KXEvent::State>();
  } catch (const std::bad_alloc&) {
    KXFatalError("Failure to create event");
  }
}

void KXEventClose(KXEvent& event) { event.state.reset(); }

void KXEventSet(KXEvent& event) {
  auto state = event.state;
  if (state == nullptr) KXFatalError("Failure to set event");
  std::lock_guard guard(state->lock);
  state->set = true;
  state->changed.notify_all();
}

void KXEventWait(KXEvent& event) {
  // The copy keeps the state alive if the slot is closed meanwhile. Being declared before the
  // guard, it outlives the unlocking.
  auto state = event.state;
  if (state == nullptr) KXFatalError("Failure to wait for event");
  std::unique_lock guard(state->lock);
  state->changed.wait(guard, [&] { return state->set; });
}

bool KXEventTest(KXEvent& event, uint32_t milliseconds) {
  auto state = event.state;
  if (state == nullptr) KXFatalError("Failure to test event");
  std::unique_lock guard(state->lock);
  // Yields the flag as it is at the end, so an event set just at the time limit still counts.
  return state->changed.wait_for(guard, std::chrono::milliseconds(milliseconds),
                                 [&] { return state->set; });
}

namespace kernel {

uint32_t ThreadId() { return static_cast<uint32_t>(::gettid()); }

// Rises only in the child, so a value that differs from a remembered one tells of a fork in
// between.
uint32_t ForkCount() { return forks; }

constinit std::mutex background_work;

std::vector<uint32_t> ThreadsActive() {
  // Comes before the lock: a first use creates the entry, and its constructor takes the same lock.
  const Thread* self = &ThisThread();
  std::lock_guard guard(threads_lock);
  std::vector<uint32_t> active;
  for (const Thread* thread = threads; thread != nullptr; thread = thread->next) {
    if (thread != self && thread->active) active.push_back(thread->id);
  }
  return active;
}

// Remembers the old flag, so nested objects work: the inner one finds false and restores false.
ThreadSteppedAside::ThreadSteppedAside() : was_active_(ThisThread().active.exchange(false)) {}

ThreadSteppedAside::~ThreadSteppedAside() { ThisThread().active = was_active_; }

}  // namespace kernel
