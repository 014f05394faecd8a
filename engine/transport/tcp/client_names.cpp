/*
 * Looks up the host names of clients in one background thread and puts them in place of the
 * numeric addresses. Add queues a connection and starts the thread when none runs; the thread then
 * takes entries in order until Stop. Connections are held weakly, so a waiting lookup keeps none
 * alive.
 */
#include "engine/transport/tcp/client_names.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <string>
#include <utility>

#include "kernel/error.h"
#include "kernel/thread.h"

namespace transport {

struct ClientNames::Queue {
  struct Entry {
    std::weak_ptr<COMConnection> connection;
    KXTCPAddress address;
  };
  static void Run(void* queue, void*);
  void LookUp(const Entry& entry);

  std::mutex lock;
  std::condition_variable changed;
  std::deque<Entry> entries;
  bool stopping = false;
  // This circle keeps the queue alive for the thread even when its ClientNames is gone, because
  // Stop does not wait for the thread.
  std::shared_ptr<Queue> running;  // itself, while its thread runs
};

ClientNames::ClientNames() : queue_(std::make_shared<Queue>()) {}

void ClientNames::Stop() {
  std::lock_guard guard(queue_->lock);
  queue_->stopping = true;
  queue_->changed.notify_one();
}

void ClientNames::Add(std::weak_ptr<COMConnection> connection, const KXTCPAddress& address) {
  bool start;
  {
    std::lock_guard guard(queue_->lock);
    if (queue_->stopping) return;
    queue_->entries.push_back({std::move(connection), address});
    start = queue_->running == nullptr;
    if (start) queue_->running = queue_;
    queue_->changed.notify_one();
  }
  // Without a thread the numbers stay.
  if (start && KXThreadStart(Queue::Run, queue_.get()) != 0) {
    // Giving up the reference also lets the next Add try to start a thread again.
    std::lock_guard guard(queue_->lock);
    queue_->entries.clear();
    queue_->running.reset();
  }
}

void ClientNames::Queue::Run(void* queue, void*) {
  // Add has set the reference before starting the thread.
  const std::shared_ptr<Queue> self = static_cast<Queue*>(queue)->running;
  std::unique_lock guard(self->lock);
  for (;;) {
    self->changed.wait(guard, [&] { return self->stopping || !self->entries.empty(); });
    if (self->stopping) break;
    const Entry entry = std::move(self->entries.front());
    self->entries.pop_front();
    // With a slow name server and many short visits the queue would otherwise grow without end.
    if (entry.connection.expired()) continue;
    // The lookup runs without the lock, so that Add and Stop need not wait for a name server.
    guard.unlock();
    (void)kernel::AtDoor([&] {
      self->LookUp(entry);
      return 0;
    });
    guard.lock();
  }
  // Breaks the circle. The local reference outlasts the guard, so the mutex is unlocked before the
  // queue can go.
  self->running.reset();
}

void ClientNames::Queue::LookUp(const Entry& entry) {
  std::string name;
  {
    const kernel::ThreadSteppedAside may_take_long;
    KXTCPGetAddress(entry.address, nullptr, &name);
  }
  // The client may have left during the lookup.
  const std::shared_ptr<COMConnection> connection = entry.connection.lock();
  if (connection == nullptr || name.empty()) return;
  connection->SetAddress(name + ":" + std::to_string(entry.address.port));
}

}  // namespace transport
