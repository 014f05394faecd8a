#include "engine/transport/server_threads.h"

#include <algorithm>
#include <utility>

#include "engine/transport/served_connection.h"
#include "kernel/error.h"
#include "kernel/log.h"
#include "kernel/thread.h"

namespace transport {

namespace {

constexpr uint32_t kRecordAndLogErrors = 1 | 4;

}  // namespace

ServerThreads::ServerThreads(uint16_t limit, uint32_t log_tag, const char* failure)
    : log_tag_(log_tag), failure_(failure), limit_(std::max<uint16_t>(limit, 1)) {}

void ServerThreads::Add(std::shared_ptr<ServedConnection> connection) {
  bool start;
  {
    std::lock_guard guard(lock_);
    ServedConnection* last = connection.get();
    (last_ == nullptr ? first_ : last_->next_waiting) = std::move(connection);
    last_ = last;
    ++waiting_;
    start = running_ < limit_ && busy_ + waiting_ > running_;
    if (start && running_++ == 0) alive_ = shared_from_this();
  }
  if (start) {
    StartThread();
  } else {
    work_.notify_one();
  }
}

std::shared_ptr<ServedConnection> ServerThreads::TakeFirst() {
  std::shared_ptr<ServedConnection> connection = std::move(first_);
  first_ = std::move(connection->next_waiting);
  if (first_ == nullptr) last_ = nullptr;
  --waiting_;
  return connection;
}

void ServerThreads::StartThread() {
  const KXStatus status = KXThreadStart(Run, this);
  if (status == 0) return;
  KXComponentLog(log_tag_, failure_, KXErrorText(status));
  std::unique_lock guard(lock_);
  // Another thread will come to what waits; without any, nobody would.
  if (--running_ > 0) return;
  const std::shared_ptr<ServerThreads> keep = std::move(alive_);
  while (first_ != nullptr) {
    std::shared_ptr<ServedConnection> connection = TakeFirst();
    guard.unlock();
    connection->ServeNext(status);
    connection.reset();
    guard.lock();
  }
  guard.unlock();
}

void ServerThreads::Run(void* threads, void*) {
  const auto keep = static_cast<ServerThreads*>(threads)->shared_from_this();
  KXSetThreadErrorFlags(kRecordAndLogErrors);
  keep->Serve();
}

void ServerThreads::Serve() {
  std::unique_lock guard(lock_);
  do {
    work_.wait(guard, [&] { return stopping_ || waiting_ > 0; });
    if (waiting_ == 0) break;
    std::shared_ptr<ServedConnection> connection = TakeFirst();
    ++busy_;
    guard.unlock();
    connection->ServeNext();
    connection.reset();
    guard.lock();
    --busy_;
  } while (running_ <= limit_);
  if (--running_ == 0) alive_.reset();
  ended_.notify_all();
}

uint16_t ServerThreads::Limit() const {
  std::lock_guard guard(lock_);
  return limit_;
}

void ServerThreads::SetLimit(uint16_t limit) {
  std::lock_guard guard(lock_);
  limit_ = std::max<uint16_t>(limit, 1);
}

void ServerThreads::Stop(bool wait) {
  std::unique_lock guard(lock_);
  stopping_ = true;
  work_.notify_all();
  if (wait) ended_.wait(guard, [&] { return running_ == 0; });
}

}  // namespace transport
