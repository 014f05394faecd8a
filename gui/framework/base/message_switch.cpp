/*
 * Passes messages between threads through one queue per receiver, all guarded by a single mutex
 * and one condition variable. PostMessage queues and wakes; DispatchNext, in the receiver's
 * thread, takes a message out, opens the lock and lets Dispatch run it. The same message object
 * then goes back through PostMessage as the reply, which DispatchReply handles in the sender's
 * thread. Entries are shared pointers, so one stays valid while the lock is open, but its state
 * may have changed by the time the lock is taken again. A receiver leaves the map only through
 * RemoveReceiver, and Shutdown waits for that.
 */
#include "gui/framework/base/message_switch.h"

#include <sys/resource.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <deque>
#include <optional>

#include "gui/framework/base/error_log.h"
#include "gui/framework/base/exception.h"
#include "kernel/error.h"
#include "kernel/lasting.h"
#include "kernel/thread.h"

namespace {

constexpr uint32_t kRecordErrorsWithHistory = 5;

uint32_t NextSerial() {
  static std::atomic<uint32_t> last = 0;
  const uint32_t serial = ++last;
  // After 0xFFFFFFFF the count wraps to 0, which is skipped: PostMessage returns 0 for a dropped
  // message, and DispatchNext takes it to mean any message.
  return serial != 0 ? serial : ++last;
}

// The code of whatever the work throws, which is then in the error log.
template <typename Work>
KXStatus FailureOf(Work work) {
  try {
    work();
    return 0;
  } catch (const COrvoException& failure) {
    // Callers tell failure by a negative code, so an exception that carries 0 or a positive one is
    // turned into kNotPossible.
    return failure.Code() < 0 ? failure.Code() : kNotPossible;
  } catch (const std::bad_alloc&) {
    return CErrorLog::Instance().Report(kOutOfMemory);
  } catch (const std::exception& failure) {
    return CErrorLog::Instance().Report(kNotPossible, failure.what());
  }
}

template <typename Condition>
bool WaitUntil(std::condition_variable& changed, std::unique_lock<std::mutex>& lock,
               uint32_t timeout, Condition holds) {
  // False means that the time ran out with the condition still unmet. kForever needs its own
  // branch, since as a number of milliseconds it would end after about 49.7 days.
  if (timeout != CThreadMessageSwitch::kForever) {
    return changed.wait_for(lock, std::chrono::milliseconds(timeout), holds);
  }
  changed.wait(lock, holds);
  return true;
}

}  // namespace

// A few steps below the program's other threads. The very lowest level would leave the thread next
// to no time while any other program is at work.
void gui::LowerThreadPriority() {
  constexpr int kSteps = 2;
  const id_t thread = kernel::ThreadId();
  // A higher nice value means a lower priority, so a thread at 0 goes to 2. Linux applies this to
  // the single thread whose id is given.
  setpriority(PRIO_PROCESS, thread, getpriority(PRIO_PROCESS, thread) + kSteps);
}

CThreadMessage::CThreadMessage() : serial_(NextSerial()) {}

std::string CThreadMessage::GetDescription() const { return "Type: " + std::to_string(GetType()); }

// The state of one receiver, read and written under lock_. A release lets its thread finish, while
// a removal makes Find miss the entry at once, even before it has left the map.
struct CThreadMessageSwitch::XTMReceiver {
  explicit XTMReceiver(ITMReceiver& to_serve) : receiver(to_serve) {}

  bool HasWork() const { return holds <= 0 && !queue.empty(); }
  // A removed receiver counts as idle, or a thread in WaitForIdle could wait for it for ever. A
  // held one is still busy while a message runs.
  bool IsIdle() const { return removed || (!HasWork() && !running); }

  ITMReceiver& receiver;
  std::deque<std::unique_ptr<CThreadMessage>> queue;
  std::optional<int> running;  // the type of the message that is being dispatched
  int holds = 0;
  bool released = false;
  int calls = 0;  // of CallUnlocked that have not returned
  bool removed = false;
};

CThreadMessageSwitch& CThreadMessageSwitch::Instance() {
  return kernel::OfProcess<CThreadMessageSwitch>();
}

CThreadMessageSwitch::Entry CThreadMessageSwitch::Find(XTMHandle handle) const {
  const auto found = receivers_.find(handle);
  return found != receivers_.end() && !found->second->removed ? found->second : nullptr;
}

// Calls a receiver with the lock open, so that the callback may use the switch itself. The count
// in calls makes RemoveReceiver wait until the callback is over; a callback must therefore not
// remove its own receiver, as it would wait for itself. What it throws goes no further, and the
// lock is held again on return.
void CThreadMessageSwitch::CallUnlocked(Lock& lock, XTMReceiver& entry,
                                        void (ITMReceiver::*call)()) {
  if (entry.removed) return;
  ++entry.calls;
  lock.unlock();
  FailureOf([&] { (entry.receiver.*call)(); });
  lock.lock();
  --entry.calls;
  changed_.notify_all();
}

CThreadMessageSwitch::XTMHandle CThreadMessageSwitch::AddReceiver(ITMReceiver& receiver) {
  const Lock lock(lock_);
  receivers_[++last_handle_] = std::make_shared<XTMReceiver>(receiver);
  return last_handle_;
}

void CThreadMessageSwitch::StartReceiverThread(ITMReceiver& receiver, XTMHandle& handle) {
  const auto run = [](void* to_serve, void* number) {
    KXSetThreadErrorFlags(kRecordErrorsWithHistory);
    FailureOf([&] { static_cast<ITMReceiver*>(to_serve)->ThreadMain(); });
    // Reached whether ThreadMain returns or fails with a standard exception. The handle travels by
    // value, so this needs nothing from the receiver.
    Instance().RemoveReceiver(static_cast<XTMHandle>(reinterpret_cast<uintptr_t>(number)));
  };
  handle = AddReceiver(receiver);
  const KXStatus status = KXThreadStart(run, &receiver, reinterpret_cast<void*>(uintptr_t{handle}));
  if (status == 0) return;
  // No thread will remove the receiver now, so it is done here, and the caller's handle goes back
  // to 0.
  RemoveReceiver(std::exchange(handle, 0));
  throw COrvoException(status, KXErrorText(status));
}

void CThreadMessageSwitch::RemoveReceiver(XTMHandle handle) {
  Lock lock(lock_);
  const Entry entry = Find(handle);
  if (entry == nullptr) return;
  if (error_receiver_ == handle) error_receiver_ = 0;
  // Marking comes first: from here on no new callback starts and no message is accepted. Then the
  // callbacks under way are waited for, and only the erasing satisfies WaitForRemoval and
  // Shutdown. A second call meanwhile returns at once without waiting.
  entry->removed = true;
  entry->queue.clear();
  changed_.wait(lock, [&] { return entry->calls == 0; });
  receivers_.erase(handle);
  changed_.notify_all();
}

void CThreadMessageSwitch::WaitForRemoval(XTMHandle handle) {
  Lock lock(lock_);
  // Asks the map and not Find, which already misses an entry whose callbacks are still running.
  changed_.wait(lock, [&] { return !receivers_.contains(handle); });
}

void CThreadMessageSwitch::SetErrorReceiver(XTMHandle handle) {
  const Lock lock(lock_);
  error_receiver_ = handle;
}

bool CThreadMessageSwitch::ReleaseReceiver(XTMHandle handle) {
  Lock lock(lock_);
  const Entry entry = Find(handle);
  // Releasing 0 succeeds, which suits a handle whose thread did not start.
  if (entry == nullptr) return handle == 0;
  entry->released = true;
  // The notification at the end of this call wakes a DispatchNext that is waiting.
  CallUnlocked(lock, *entry, &ITMReceiver::OnReleased);
  return true;
}

void CThreadMessageSwitch::Cancel(Lock& lock, XTMReceiver& entry, int type) {
  std::erase_if(entry.queue, [&](const auto& message) { return message->GetType() == type; });
  changed_.notify_all();
  // This only asks: the running message goes on until the receiver heeds it. The lock opens
  // meanwhile, so callers must check the entry again.
  if (entry.running == type) CallUnlocked(lock, entry, &ITMReceiver::OnCancel);
}

uint32_t CThreadMessageSwitch::PostMessage(XTMHandle target,
                                           std::unique_ptr<CThreadMessage> message,
                                           XTMHandle reply_to) {
  if (message == nullptr) return 0;
  message->SetReplyTo(reply_to);
  // Read now because the message is moved into the queue and may be served and destroyed before
  // this function returns.
  const uint32_t flags = message->GetFlags(), serial = message->serial_;
  const int type = message->GetType();

  Lock lock(lock_);
  const Entry entry = Find(target);
  if (entry == nullptr) return 0;
  // The cancelling comes before the queueing, or it could hit the new message.
  if ((flags & CThreadMessage::kReplace) != 0) Cancel(lock, *entry, type);
  // A reply has done its work, and its sender waits to hear of it.
  const bool is_one_too_many = (flags & CThreadMessage::kDropIfRunning) != 0 &&
                               entry->running == type && !message->is_reply_;
  // Cancel may have opened the lock, and the receiver may have been removed in that time.
  if (is_one_too_many || entry->removed) return 0;

  entry->queue.push_back(std::move(message));
  changed_.notify_all();
  CallUnlocked(lock, *entry, &ITMReceiver::OnMessagePosted);
  return serial;
}

bool CThreadMessageSwitch::FlushMessages(XTMHandle handle) {
  Lock lock(lock_);
  const Entry entry = Find(handle);
  if (entry == nullptr) return false;
  entry->queue.clear();
  CallUnlocked(lock, *entry, &ITMReceiver::OnCancel);
  return true;
}

bool CThreadMessageSwitch::CancelMessages(XTMHandle handle, int type) {
  Lock lock(lock_);
  const Entry entry = Find(handle);
  if (entry != nullptr) Cancel(lock, *entry, type);
  return entry != nullptr;
}

bool CThreadMessageSwitch::ChangeHolds(XTMHandle handle, int change) {
  const Lock lock(lock_);
  const Entry entry = Find(handle);
  if (entry == nullptr) return false;
  entry->holds += change;
  // Either direction can end a wait: a hold makes a receiver idle, and a resume makes its queued
  // messages available.
  changed_.notify_all();
  return true;
}

bool CThreadMessageSwitch::HoldReceiver(XTMHandle handle) { return ChangeHolds(handle, 1); }

bool CThreadMessageSwitch::ResumeReceiver(XTMHandle handle) { return ChangeHolds(handle, -1); }

bool CThreadMessageSwitch::IsBusy(XTMHandle handle) {
  const Lock lock(lock_);
  const Entry entry = Find(handle);
  return entry != nullptr && !entry->IsIdle();
}

bool CThreadMessageSwitch::DispatchNext(XTMHandle handle, uint32_t timeout, uint32_t serial) {
  Lock lock(lock_);
  const Entry entry = Find(handle);
  if (entry == nullptr) return false;
  const auto next = [&] {
    return std::ranges::find_if(entry->queue, [&](const auto& message) {
      return entry->holds <= 0 && (serial == 0 || message->serial_ == serial);
    });
  };
  const auto is_wanted = [&] { return !entry->released && !entry->removed; };
  WaitUntil(changed_, lock, timeout, [&] { return next() != entry->queue.end() || !is_wanted(); });

  // Taken before the message runs, so a release during it shows at the next call. A receiver
  // already released still serves a message that is waiting, and then gets false. A timeout
  // without a message gives true.
  const bool keep_serving = is_wanted();
  const auto found = next();
  if (found == entry->queue.end()) return keep_serving;
  std::unique_ptr<CThreadMessage> message = std::move(*found);
  entry->queue.erase(found);

  // A handler that waits for another thread dispatches further messages within this one.
  const std::optional<int> outer = std::exchange(entry->running, message->GetType());
  // Must also run when Dispatch throws an error report, or the receiver would stay busy. If type
  // 10 runs and its handler dispatches type 1, running goes from 10 to 1, back to 10, and is then
  // empty.
  const auto finish = [&] {
    lock.lock();
    entry->running = outer;
    changed_.notify_all();
  };
  lock.unlock();
  try {
    Dispatch(std::move(message), entry->receiver);
  } catch (...) {
    finish();
    throw;
  }
  finish();
  return keep_serving;
}

void CThreadMessageSwitch::Dispatch(std::unique_ptr<CThreadMessage> message,
                                    ITMReceiver& receiver) {
  if (message->is_reply_) return DispatchReply(*message, receiver);

  const XTMHandle sender = message->GetReplyTo();
  // Stays true when the work throws, so that the sender hears of the failure. A refused request
  // makes it false.
  bool reply = true;
  const KXStatus failure =
      FailureOf([&] { reply = receiver.AcceptRequest(*message) && message->Execute(receiver); });
  if (failure < 0 && sender != 0) {
    CErrorLog::Instance().CollectHistory(false);
    message->result = failure;
  } else if (failure < 0) {
    CErrorLog::Instance().Clear();
  }

  if (reply && sender != 0) {
    message->is_reply_ = true;
    // Queued before DispatchNext clears running, so WaitForIdle cannot find the receiver idle
    // while its reply is still on the way.
    PostMessage(sender, std::move(message));
  } else if (message->GetType() == CThreadMessageErrorReport::kType) {
    // Outside FailureOf, so it leaves through DispatchNext to whoever serves the error receiver.
    throw COrvoException(message->result, message->GetDescription(), true);
  }
}

void CThreadMessageSwitch::DispatchReply(CThreadMessage& reply, ITMReceiver& receiver) {
  KXStatus to_report = 0;
  const KXStatus failure = FailureOf([&] {
    if (!receiver.AcceptReply(reply)) return;
    reply.result < 0 ? reply.OnFailure(receiver) : reply.OnSuccess(receiver);
    reply.OnComplete(receiver);
    // Read last, so OnComplete can clear the result as well as OnFailure. A refused reply leaves 0
    // and is not reported.
    to_report = reply.result;
  });
  if (failure < 0) {
    CErrorLog::Instance().CollectHistory(false);
    to_report = failure;
  }
  if (to_report >= 0) return;

  Lock lock(lock_);
  const XTMHandle error_receiver = error_receiver_;
  // PostMessage takes the same lock, which is not recursive. Without an error receiver the handle
  // is 0 and the report is dropped.
  lock.unlock();
  PostMessage(error_receiver,
              std::make_unique<CThreadMessageErrorReport>(to_report, reply.GetDescription()));
}

// Target 0 is nobody and counts as idle, so this serves what is queued and returns without
// waiting.
void CThreadMessageSwitch::DispatchPending(XTMHandle handle) { WaitForIdle(handle, 0); }

// Serving its own queue while it waits keeps two threads that need each other's answers from
// blocking. Both entries are looked up anew in each round, because a message may have removed one,
// and the timeout starts again as well.
bool CThreadMessageSwitch::WaitForIdle(XTMHandle own, XTMHandle target, uint32_t timeout) {
  for (;;) {
    Lock lock(lock_);
    const Entry mine = Find(own), other = Find(target);
    const auto has_work = [&] { return mine != nullptr && mine->HasWork(); };
    const auto is_time = [&] { return has_work() || other == nullptr || other->IsIdle(); };
    if (!WaitUntil(changed_, lock, timeout, is_time)) return false;
    if (!has_work()) return true;
    lock.unlock();
    DispatchNext(own, 0);
  }
}

void CThreadMessageSwitch::Shutdown() {
  constexpr uint32_t kBetweenFlushes = 200;
  Lock lock(lock_);
  while (!receivers_.empty()) {
    // Goes through a copy, since the lock opens during OnCancel and receivers may leave the map.
    // The round repeats every 200 ms to catch work posted since; it ends only when each receiver
    // has been removed.
    for (const auto& [handle, entry] : std::map(receivers_)) {
      entry->queue.clear();
      CallUnlocked(lock, *entry, &ITMReceiver::OnCancel);
    }
    WaitUntil(changed_, lock, kBetweenFlushes, [&] { return receivers_.empty(); });
  }
}
