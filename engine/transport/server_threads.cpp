#include "engine/transport/server_threads.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "engine/transport/link.h"
#include "engine/transport/served_connection.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/thread.h"

namespace transport {

namespace {

constexpr uint32_t kRecordAndLogErrors = 1 | 4;
constexpr std::chrono::milliseconds kStandBy(1);

thread_local const ServerThreads* this_thread_serves = nullptr;

}  // namespace

ServerThreads::ServerThreads(uint16_t limit, uint32_t log_tag, const char* failure)
    : log_tag_(log_tag), failure_(failure), limit_(std::max<uint16_t>(limit, 1)) {}

KXStatus ServerThreads::Watch(std::shared_ptr<Listener> listener) {
  {
    std::lock_guard guard(lock_);
    listener_ = std::move(listener);
    running_ = 1;
    alive_ = shared_from_this();
  }
  return StartThread();
}

void ServerThreads::Add(std::shared_ptr<ServedConnection> connection) {
  bool start;
  {
    std::lock_guard guard(lock_);
    ServedConnection* last = connection.get();
    (last_ == nullptr ? first_ : last_->next_waiting) = std::move(connection);
    last_ = last;
    ++waiting_;
    start = listener_ == nullptr && running_ < limit_ && busy_ + waiting_ > running_;
    if (start && running_++ == 0) alive_ = shared_from_this();
  }
  if (start) {
    StartThread();
  } else if (listener_ == nullptr) {
    work_.notify_one();
  } else if (this_thread_serves != this) {
    listener_->Wake(1);  // a thread of its own comes to it without a call
  }
}

std::shared_ptr<ServedConnection> ServerThreads::TakeNext() {
  ServedConnection* before = nullptr;
  if (last_sent_ahead_) {
    for (ServedConnection* c = first_.get(); c != nullptr && c->sends_ahead;) {
      before = std::exchange(c, c->next_waiting.get());
    }
    if (before == last_) before = nullptr;  // nobody else waits
  }

  std::shared_ptr<ServedConnection>& link = before == nullptr ? first_ : before->next_waiting;
  std::shared_ptr<ServedConnection> connection = std::move(link);
  link = std::move(connection->next_waiting);
  if (link == nullptr) last_ = before;
  --waiting_;
  last_sent_ahead_ = connection->sends_ahead;
  return connection;
}

KXStatus ServerThreads::StartThread() {
  const KXStatus status = KXThreadStart(Run, this);
  if (status == 0) return 0;
  KXComponentLog(log_tag_, failure_, KXErrorText(status));
  std::unique_lock guard(lock_);
  // Another thread will come to what waits; without any, nobody would.
  if (--running_ > 0) return status;
  const std::shared_ptr<ServerThreads> keep = std::move(alive_);
  while (first_ != nullptr) {
    std::shared_ptr<ServedConnection> connection = TakeNext();
    guard.unlock();
    connection->ServeNext(status);
    connection.reset();
    guard.lock();
  }
  guard.unlock();
  return status;
}

void ServerThreads::Run(void* threads, void*) {
  const auto keep = static_cast<ServerThreads*>(threads)->shared_from_this();
  KXSetThreadErrorFlags(kRecordAndLogErrors);
  keep->Serve();
}

void ServerThreads::Serve() {
  this_thread_serves = this;
  std::unique_lock guard(lock_);
  do {
    if (waiting_ > 0 && busy_ < limit_) {
      ServeFirst(guard);
    } else if (stopping_) {
      break;
    } else {
      WaitForWork(guard);
    }
  } while (running_ <= Most());
  if (--running_ == 0) alive_.reset();
  work_.notify_one();  // one too many for a lowered limit: what it was woken for is still to do
  ended_.notify_all();
}

void ServerThreads::ServeFirst(std::unique_lock<std::mutex>& guard) {
  std::shared_ptr<ServedConnection> connection = TakeNext();
  ++busy_;
  ++begun_;
  const bool more = waiting_ > 0 && busy_ < limit_;
  const bool help = listener_ != nullptr && !watched_ && !stopping_ && (more || !standing_by_);
  const bool start = help && running_ == busy_;
  if (start) ++running_;
  guard.unlock();
  if (start) {
    StartThread();
  } else if (help) {
    work_.notify_one();
  }
  connection->ServeNext();
  connection.reset();
  guard.lock();
  --busy_;
}

void ServerThreads::WaitForWork(std::unique_lock<std::mutex>& guard) {
  if (listener_ == nullptr) {
    work_.wait(guard, [&] { return stopping_ || waiting_ > 0; });
  } else if (!watched_) {
    watched_ = true;
    guard.unlock();
    (void)kernel::AtDoor([&] {
      listener_->Watch();
      return 0;
    });
    guard.lock();
    watched_ = false;
  } else if (standing_by_ || (busy_ == 0 && begun_ == seen_begun_)) {
    work_.wait(guard);
  } else {
    seen_begun_ = begun_;
    standing_by_ = true;
    work_.wait_for(guard, kStandBy);
    standing_by_ = false;
  }
}

uint16_t ServerThreads::Limit() const {
  std::lock_guard guard(lock_);
  return limit_;
}

void ServerThreads::SetLimit(uint16_t limit) {
  std::lock_guard guard(lock_);
  limit_ = std::max<uint16_t>(limit, 1);
  if (listener_ != nullptr && waiting_ > 0) listener_->Wake(1);
}

void ServerThreads::Stop(bool wait) {
  std::unique_lock guard(lock_);
  stopping_ = true;
  work_.notify_all();
  if (listener_ != nullptr) listener_->Wake(static_cast<uint16_t>(running_));
  if (wait) ended_.wait(guard, [&] { return running_ == 0; });
}

}  // namespace transport
