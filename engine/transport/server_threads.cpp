#include "engine/transport/server_threads.h"

#include <algorithm>
#include <cassert>
#include <chrono>
#include <utility>

#include "engine/transport/link.h"
#include "engine/transport/served_connection.h"
#include "kernel/date.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/thread.h"

namespace transport {

namespace {

constexpr uint32_t kRecordAndLogErrors = 1 | 4;
constexpr std::chrono::milliseconds kStandBy(1);
// How often is looked who has become long while somebody waits for a turn.
constexpr int kLookForLong = kLongWork / 2;
// Each costs its stack and what its handler holds. Once there are as many, the next ones count as
// workers to their end.
constexpr size_t kMostAtLongWork = 250;

thread_local const ServerThreads* this_thread_serves = nullptr;

}  // namespace

ServerThreads::ServerThreads(uint16_t limit, uint32_t log_tag, const char* failure)
    : log_tag_(log_tag), failure_(failure), limit_(std::max<uint16_t>(limit, 1)) {}

KXStatus ServerThreads::Watch(std::shared_ptr<Listener> listener) {
  {
    std::lock_guard guard(lock_);
    listener_ = std::move(listener);
    starting_ = 1;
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
    start = listener_ == nullptr && Running()<limit_&& static_cast<size_t>(waiting_)> Free();
    if (start && Running() == 0) alive_ = shared_from_this();
    if (start) ++starting_;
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
  if (last_took_much_) {
    for (ServedConnection* c = first_.get(); c != nullptr && c->TakesMuch();) {
      before = std::exchange(c, c->next_waiting.get());
    }
    if (before == last_) before = nullptr;  // nobody else waits
  }

  std::shared_ptr<ServedConnection>& link = before == nullptr ? first_ : before->next_waiting;
  std::shared_ptr<ServedConnection> connection = std::move(link);
  link = std::move(connection->next_waiting);
  if (link == nullptr) last_ = before;
  --waiting_;
  last_took_much_ = connection->TakesMuch();
  return connection;
}

KXStatus ServerThreads::StartThread() {
  const KXStatus status = KXThreadStart(Run, this);
  if (status == 0) return 0;
  KXComponentLog(log_tag_, failure_, KXErrorText(status));
  std::unique_lock guard(lock_);
  --starting_;
  // Another thread will come to what waits; without any, nobody would.
  if (Running() > 0) return status;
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

void ServerThreads::Become(Self self, Role& role) {
  role.splice(role.end(), *self->role, self);
  self->role = &role;
}

void ServerThreads::Serve() {
  this_thread_serves = this;
  Role outside;
  const Self self = outside.insert(outside.end(), Thread{&outside});
  std::unique_lock guard(lock_);
  --starting_;
  Become(self, resting_);
  do {
    if (waiting_ > 0 && HasFreeTurn()) {
      Work(self, guard);
    } else if (stopping_) {
      break;
    } else if (listener_ != nullptr && watcher_.empty()) {
      KeepWatch(self, guard);
    } else if (listener_ != nullptr && stand_by_.empty() && has_begun_work_) {
      StandBy(self, guard);
    } else {
      Rest(guard);
    }
    assert(watcher_.size() <= 1 && stand_by_.size() <= 1);
  } while (Running() <= Most());
  Become(self, outside);
  if (Running() == 0) alive_.reset();
  work_.notify_one();  // one too many for a lowered limit: what it was woken for is still to do
  ended_.notify_all();
}

// Only when all turns are taken does it matter who has been at work for long.
bool ServerThreads::HasFreeTurn() {
  if (workers_.size() < limit_) return true;
  const int64_t too_early = kernel::SteadyMilliseconds() - kLongWork;
  while (!workers_.empty() && workers_.front().since < too_early &&
         long_.size() < kMostAtLongWork) {
    Become(workers_.begin(), long_);
  }
  return workers_.size() < limit_;
}

void ServerThreads::Work(Self self, Guard& guard) {
  std::shared_ptr<ServedConnection> connection = TakeNext();
  self->since = kernel::SteadyMilliseconds();
  Become(self, workers_);
  has_begun_work_ = true;

  const bool more = waiting_ > 0 && workers_.size() < limit_;
  const bool help =
      listener_ != nullptr && watcher_.empty() && !stopping_ && (more || stand_by_.empty());
  const bool start = help && Free() == 0;
  if (start) ++starting_;
  guard.unlock();
  if (start) {
    StartThread();
  } else if (help) {
    work_.notify_one();
  }
  connection->ServeNext();
  connection.reset();
  guard.lock();
  Become(self, resting_);
}

void ServerThreads::KeepWatch(Self self, Guard& guard) {
  const int longest = waiting_ > 0 ? kLookForLong : -1;
  Become(self, watcher_);
  guard.unlock();
  (void)kernel::AtDoor([&] {
    listener_->Watch(longest);
    return 0;
  });
  guard.lock();
  Become(self, resting_);
}

void ServerThreads::StandBy(Self self, Guard& guard) {
  has_begun_work_ = false;
  Become(self, stand_by_);
  work_.wait_for(guard, kStandBy);
  Become(self, resting_);
}

void ServerThreads::Rest(Guard& guard) {
  if (listener_ == nullptr) {
    work_.wait(guard, [&] { return stopping_ || waiting_ > 0; });
  } else if (waiting_ > 0) {
    work_.wait_for(guard, std::chrono::milliseconds(kLookForLong));
  } else {
    work_.wait(guard);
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
  if (listener_ != nullptr) listener_->Wake(static_cast<uint16_t>(Running()));
  if (wait) ended_.wait(guard, [&] { return Running() == 0; });
}

}  // namespace transport
