#include "engine/transport/server_threads.h"

#include <sched.h>

#include <algorithm>
#include <cassert>
#include <chrono>
#include <thread>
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
constexpr int kLongWork = 100;  // milliseconds
// How often is looked who has become long while somebody waits for a turn.
constexpr int kLookForLong = kLongWork / 2;
// Each costs its stack and what its handler holds. Once there are as many, the next ones count as
// workers to their end.
constexpr size_t kMostAtLongWork = 250;
// Likewise. Searches hold less than other handlers may.
constexpr size_t kMostAside = 750;

// Those who wait form a leftist heap: each stands before all that are behind it, and whoever is due
// first before everybody. It is made of links in the connections, so adding one never fails. The
// way along the second ones is always short, and only that is walked.
using Waiting = std::shared_ptr<ServedConnection>;

uint32_t ShortestWay(const Waiting& first) { return first != nullptr ? first->behind.shortest : 0; }

Waiting Joined(Waiting a, Waiting b) {
  if (a == nullptr) return b;
  if (b == nullptr) return a;
  if (b->DueAt() < a->DueAt()) std::swap(a, b);
  ServedConnection::Behind& behind = a->behind;
  behind.second = Joined(std::move(behind.second), std::move(b));
  if (ShortestWay(behind.first) < ShortestWay(behind.second))
    std::swap(behind.first, behind.second);
  behind.shortest = ShortestWay(behind.second) + 1;
  return a;
}

}  // namespace

thread_local ServerThreads* ServerThreads::this_thread_serves_ = nullptr;
thread_local ServerThreads::Self ServerThreads::this_thread_;

size_t Processors() {
  cpu_set_t own;
  const bool is_known = sched_getaffinity(0, sizeof own, &own) == 0;
  return std::max(is_known ? CPU_COUNT(&own) : std::thread::hardware_concurrency(), 1U);
}

size_t TurnsForMuch() {
  static const size_t turns = std::max<size_t>(Processors() / 2, 1);
  return turns;
}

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

void ServerThreads::Lane::Add(std::shared_ptr<ServedConnection> connection) {
  first = Joined(std::move(first), std::move(connection));
}

std::shared_ptr<ServedConnection> ServerThreads::Lane::Take() {
  std::shared_ptr<ServedConnection> connection = std::move(first);
  first = Joined(std::move(connection->behind.first), std::move(connection->behind.second));
  connection->behind.shortest = 1;
  return connection;
}

void ServerThreads::Add(std::shared_ptr<ServedConnection> connection) {
  bool start;
  {
    std::lock_guard guard(lock_);
    little_.Add(std::move(connection));
    ++waiting_;
    start = listener_ == nullptr && Free() < waiting_ && Running() < limit_;
    if (start && Running() == 0) alive_ = shared_from_this();
    if (start) ++starting_;
  }
  if (start) {
    StartThread();
  } else if (listener_ == nullptr) {
    work_.notify_one();
  } else if (this_thread_serves_ != this) {
    listener_->Wake(1);  // a thread of its own comes to it without a call
  }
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
  while (waiting_ > 0) {
    std::shared_ptr<ServedConnection> connection =
        (little_.first != nullptr ? little_ : much_).Take();
    --waiting_;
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
  Role outside;
  const Self self = outside.emplace(outside.end(), outside);
  this_thread_serves_ = this;
  this_thread_ = self;
  std::unique_lock guard(lock_);
  --starting_;
  Become(self, resting_);
  do {
    if (Lane* lane = NextLane()) {
      Work(self, *lane, guard);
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
  // What it was woken for, or has itself received, is still to do. The only free thread may be the
  // watcher, which waits for the network alone.
  work_.notify_one();
  if (listener_ != nullptr && SomebodyWaits()) listener_->Wake(1);
  ended_.notify_all();
}

ServerThreads::Lane* ServerThreads::NextLane() {
  // Who sends many requests at once may only have been found out since he came.
  while (little_.first != nullptr && little_.first->AsksForMuch()) much_.Add(little_.Take());
  if (!SomebodyWaits()) return nullptr;

  const auto has_much_a_turn = [&] { return much_.workers.size() < TurnsForMuch(); };
  if (Workers() >= limit_ || !has_much_a_turn()) LetLongWorkGo();
  while (Workers() < limit_) {
    const bool may_be_much = has_much_a_turn() && (little_.first == nullptr || !much_was_last_);
    if (!may_be_much || (much_.first == nullptr && aside_.empty())) {
      return little_.first != nullptr ? &little_ : nullptr;
    }
    const bool is_lane_first =
        aside_.empty() || (much_.first != nullptr && much_.first->DueAt() < aside_.front().due_at);
    if (is_lane_first) return &much_;
    CallBack();
  }
  return nullptr;
}

void ServerThreads::CallBack() {
  Thread& next = aside_.front();
  next.since = kernel::SteadyMilliseconds();
  next.called_back.notify_one();
  Become(aside_.begin(), much_.workers);
  much_was_last_ = true;
}

// Only when all turns are taken does it matter who has been at work for long.
void ServerThreads::LetLongWorkGo() {
  const int64_t too_early = kernel::SteadyMilliseconds() - kLongWork;
  for (Role* workers : {&little_.workers, &much_.workers}) {
    while (!workers->empty() && workers->front().since < too_early &&
           long_.size() < kMostAtLongWork) {
      Become(workers->begin(), long_);
    }
  }
}

void ServerThreads::Work(Self self, Lane& lane, Guard& guard) {
  std::shared_ptr<ServedConnection> connection = lane.Take();
  --waiting_;
  much_was_last_ = &lane == &much_;
  self->since = kernel::SteadyMilliseconds();
  Become(self, lane.workers);
  has_begun_work_ = true;

  const bool more = NextLane() != nullptr;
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

void ServerThreads::TakeTurns(int64_t due_at) {
  ServerThreads* const threads = this_thread_serves_;
  if (threads != nullptr && threads->listener_ != nullptr) {
    threads->StandAside(this_thread_, due_at);
  }
}

void ServerThreads::StandAside(Self self, int64_t due_at) {
  Guard guard(lock_);
  if (aside_.size() >= kMostAside) return;
  self->due_at = due_at;
  much_was_last_ = true;  // whichever lane it came from
  const auto later = std::ranges::find_if(
      aside_, [due_at](const Thread& thread) { return thread.due_at > due_at; });
  aside_.splice(later, *self->role, self);
  self->role = &aside_;
  (void)NextLane();  // which may call it back at once
  if (self->role == &aside_) listener_->Wake(1);
  while (self->role == &aside_) self->called_back.wait(guard);
}

void ServerThreads::KeepWatch(Self self, Guard& guard) {
  const int longest = SomebodyWaits() ? kLookForLong : -1;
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

// Somebody who waits now has no turn yet, and nobody tells when long work gives one back.
void ServerThreads::Rest(Guard& guard) {
  if (SomebodyWaits()) {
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
  if (listener_ != nullptr && SomebodyWaits()) listener_->Wake(1);
}

void ServerThreads::Stop(bool wait) {
  std::unique_lock guard(lock_);
  stopping_ = true;
  work_.notify_all();
  if (listener_ != nullptr) listener_->Wake(static_cast<uint16_t>(Running()));
  if (wait) ended_.wait(guard, [&] { return Running() == 0; });
}

}  // namespace transport
