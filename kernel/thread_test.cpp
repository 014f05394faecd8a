/*
 * Tests the thread list, events and fork handlers with real threads and a real child process.
 * Events and polling order the steps where they can; sleeps only stretch a span in which something
 * else must happen. The active counts are exact, so a thread left attached by one test would upset
 * another in the same process.
 */
#include "kernel/thread.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <chrono>
#include <stdexcept>
#include <thread>

#include "kernel/error.h"
#include "kernel/fork.h"
#include "kernel/testing/test_kernel.h"

namespace {

TEST(KernelThreads, AreActiveFromTheirStartToTheirEnd) {
  KXEvent finish;
  KXEventCreate(finish);
  EXPECT_EQ(KXThreadStart([](void* event, void*) { KXEventWait(*static_cast<KXEvent*>(event)); },
                          &finish),
            0);
  EXPECT_EQ(KXThreadsActive(), 1U);
  KXThreadAttach();
  KXThreadAttach();
  KXThreadDetach();
  // A fresh thread does not count itself: it sees the started thread and this one, which is still
  // attached once.
  std::thread([] { EXPECT_EQ(KXThreadsActive(), 2U); }).join();
  KXThreadDetach();
  KXThreadDetach();  // one too many
  KXEventSet(finish);
  while (KXThreadsActive() > 0) std::this_thread::yield();
  std::thread([] { EXPECT_EQ(KXThreadsActive(), 0U); }).join();
}

TEST(KernelThreads, ThatEndWithoutDetachingAreForgotten) {
  std::thread([] { KXThreadAttach(); }).join();
  EXPECT_EQ(KXThreadsActive(), 0U);
}

TEST(EventThreads, WaitForAnEventThatStaysSet) {
  KXEvent event;
  KXEventCreate(event);
  EXPECT_FALSE(KXEventTest(event, 0));
  EXPECT_FALSE(KXEventTest(event, 5));
  std::array<std::thread, 4> waiting;
  std::atomic<int> passed = 0;
  for (std::thread& thread : waiting) {
    // Each thread takes its own copy of the slot, so the close below empties only the test's.
    thread = std::thread([&passed, slot = event]() mutable {
      KXEventWait(slot);
      ++passed;
    });
  }
  KXEventSet(event);
  KXEventClose(event);  // while the others return from their wait
  for (std::thread& thread : waiting) thread.join();
  EXPECT_EQ(passed, 4);

  KXEventCreate(event);
  KXEventSet(event);
  EXPECT_TRUE(KXEventTest(event, 0));
}

TEST(Fork, WaitsForBackgroundWork) {
  KXEvent started;
  KXEventCreate(started);
  std::atomic<bool> finished = false;
  std::thread worker([&] {
    const std::lock_guard at_work(kernel::background_work);
    KXEventSet(started);
    // Well within the time that the fork handler waits, so the fork should find the work finished.
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    finished = true;
  });
  KXEventWait(started);
  const pid_t child = fork();
  // The child reports through its exit code: 0 needs both the finished work and a free mutex.
  // _exit keeps it from running the rest of the test program.
  if (child == 0) _exit(finished && kernel::background_work.try_lock() ? 0 : 1);
  worker.join();
  int status = -1;
  EXPECT_EQ(waitpid(child, &status, 0), child);
  EXPECT_EQ(status, 0);
  // The parent must have its mutex back too.
  EXPECT_TRUE(kernel::background_work.try_lock());
  kernel::background_work.unlock();
}

TEST(ThreadDeathTest, MisuseIsFatal) {
  KXEvent empty;
  EXPECT_EXIT(KXEventSet(empty), testing::ExitedWithCode(3), "Failure to set event");
  EXPECT_EXIT(KXEventTest(empty, 0), testing::ExitedWithCode(3), "Failure to test event");
  auto throw_in_thread = [] {
    KXThreadStart([](void*, void*) { throw std::runtime_error("lost connection"); }, nullptr);
    // Keeps the process alive until the thread's exception ends it.
    std::this_thread::sleep_for(std::chrono::seconds(20));
  };
  EXPECT_EXIT(throw_in_thread(), testing::ExitedWithCode(3), "exception: lost connection");
}

}  // namespace
