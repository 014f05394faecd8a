/*
 * Tests the switch with two real threads: the test's own thread is the sender and also the error
 * receiver, while a worker thread serves jobs. Jobs carry a function to run, and their replies
 * write to heard when the test calls Wait, so heard is touched by one thread and needs no lock.
 * Semaphores, not sleeps, fix the moment at which a job is running.
 */
#include "gui/framework/base/message_switch.h"

#include <gmock/gmock.h>

#include <atomic>
#include <functional>
#include <semaphore>
#include <stdexcept>
#include <vector>

#include "gui/framework/base/exception.h"
#include "kernel/error.h"
#include "kernel/testing/test_kernel.h"

namespace {

using ::testing::ElementsAre;

CThreadMessageSwitch& Switch() { return CThreadMessageSwitch::Instance(); }

struct Worker : ITMReceiver {
  void ThreadMain() override {
    // Ends when the receiver is released; the switch then removes it. The handle is already set
    // when this starts.
    while (Switch().DispatchNext(handle, CThreadMessageSwitch::kForever)) {
    }
  }
  void OnCancel() override { ++cancels; }

  gui::ReceiverHandle handle = 0;
  std::atomic<int> cancels = 0;
};

struct Sender : ITMReceiver {
  std::vector<std::string> heard;
};

struct Job : CThreadMessage {
  std::string GetDescription() const override { return name; }
  uint32_t GetFlags() const override { return flags; }
  // Any type but 1, which would make an unanswered job be thrown as an error report.
  int GetType() const override { return 10; }
  bool Execute(ITMReceiver&) override {
    if (work) work();
    return true;
  }
  void OnSuccess(ITMReceiver& sender) override {
    static_cast<Sender&>(sender).heard.push_back(name);
  }
  void OnFailure(ITMReceiver& sender) override {
    static_cast<Sender&>(sender).heard.push_back(name + " " + std::to_string(result));
  }

  std::string name;
  uint32_t flags = 0;
  std::function<void()> work;
};

class MessageSwitchThreads : public ::testing::Test {
 protected:
  MessageSwitchThreads() {
    Switch().SetErrorReceiver(own);
    Switch().StartReceiverThread(worker, worker.handle);
  }
  ~MessageSwitchThreads() override {
    Switch().ReleaseReceiver(worker.handle);
    // Must come before Shutdown, which would otherwise wait for ever for a receiver that nobody
    // else removes. Shutdown in turn keeps the members alive until the worker's thread has let go
    // of them.
    Switch().RemoveReceiver(own);
    Switch().Shutdown();
  }

  uint32_t Post(std::string name, uint32_t flags = 0, std::function<void()> work = {},
                bool answered = true) {
    auto job = std::make_unique<Job>();
    job->name = std::move(name);
    job->flags = flags;
    job->work = std::move(work);
    return Switch().PostMessage(worker.handle, std::move(job), answered ? own : 0);
  }
  // The job runs until `may_end` is released.
  void StartLongJob() {
    const auto work = [this] {
      started.release();
      may_end.acquire();
    };
    Post("long", 0, work, false);
    // Returns once the job is really running, so the tests can count on its type being the running
    // one.
    started.acquire();
  }
  bool Wait() { return Switch().WaitForIdle(own, worker.handle); }

  const TestKernel kernel;
  Worker worker;
  Sender sender;
  const gui::ReceiverHandle own = Switch().AddReceiver(sender);
  std::binary_semaphore started{0}, may_end{0};
};

TEST_F(MessageSwitchThreads, AReplacingMessageDropsTheQueuedAndCancelsTheRunning) {
  StartLongJob();
  Post("first");
  Post("second");
  // Dropped because the long job has the same type. The next post removes "first" and "second"
  // from the queue and cancels the long job, hence one cancel.
  EXPECT_EQ(Post("unwelcome", CThreadMessage::kDropIfRunning), 0u);
  EXPECT_NE(Post("last", CThreadMessage::kReplace), 0u);
  EXPECT_EQ(worker.cancels, 1);
  EXPECT_TRUE(Switch().IsBusy(worker.handle));
  // The long job cannot end yet and no reply arrives, so the millisecond runs out.
  EXPECT_FALSE(Switch().WaitForIdle(own, worker.handle, 1));

  may_end.release();
  Wait();
  Post("welcome", CThreadMessage::kDropIfRunning);
  Wait();
  EXPECT_THAT(sender.heard, ElementsAre("last", "welcome"));
}

TEST_F(MessageSwitchThreads, AFailureComesAsAReplyAndThenAsAnException) {
  const std::pair<std::function<void()>, KXStatus> cases[] = {
      {[] { throw COrvoException(kReadFailed, "no"); }, kReadFailed},
      {[] { throw std::bad_alloc(); }, kOutOfMemory},
      {[] { throw std::out_of_range("no"); }, kNotPossible}};
  for (const auto& [work, code] : cases) {
    sender.heard.clear();
    // Fails without a sender, so it brings neither a reply nor a report; only "reading" is heard
    // of.
    Post("unanswered", 0, work, false);
    Post("reading", 0, work);
    try {
      // Serves the failed reply first, which calls OnFailure and queues the report, and then
      // throws that report.
      Wait();
      ADD_FAILURE() << code;
    } catch (const COrvoException& report) {
      EXPECT_EQ(report.Code(), code);
      EXPECT_EQ(report.GetErrorMessage(), "reading");
    }
    // Shows that the exception has not left the sender marked as busy.
    EXPECT_TRUE(Wait());
    EXPECT_THAT(sender.heard, ElementsAre("reading " + std::to_string(code)));
  }
}

TEST_F(MessageSwitchThreads, AHeldReceiverIsIdleAndKeepsItsMessages) {
  // Held before the post, so the worker cannot take the message first.
  Switch().HoldReceiver(worker.handle);
  Post("kept");
  EXPECT_TRUE(Wait());
  EXPECT_THAT(sender.heard, ElementsAre());

  Switch().ResumeReceiver(worker.handle);
  Wait();
  EXPECT_THAT(sender.heard, ElementsAre("kept"));
}

TEST_F(MessageSwitchThreads, AReleasedReceiverEndsAndTakesNoMore) {
  Switch().ReleaseReceiver(worker.handle);
  Switch().WaitForRemoval(worker.handle);
  EXPECT_EQ(Post("late"), 0u);
  EXPECT_FALSE(Switch().FlushMessages(worker.handle));
  // A receiver that is gone counts as idle, so this does not block.
  EXPECT_TRUE(Wait());
}

}  // namespace
