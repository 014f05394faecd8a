// Threads that serve waiting connections in the order in which they came; but clients that send
// many requests at once get only every other turn, all of them together, while another client
// waits. A thread is started when none is free and stays until the end point closes.
//
// Where a listener needs watching, the threads without work do it, so that a request is usually
// handled by the thread that received it. Another one stands by and takes over the watch when that
// has lasted a millisecond, which saves waking it for every short request. There may then be one
// thread more than the limit: while all serve, it watches.
#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>

#include "kernel/types.h"

namespace transport {

class Listener;
class ServedConnection;

class ServerThreads : public std::enable_shared_from_this<ServerThreads> {
 public:
  // What the log says when no thread can be started, and the tag of that line.
  ServerThreads(uint16_t limit, uint32_t log_tag, const char* failure);

  // Before the first connection.
  [[nodiscard]] KXStatus Watch(std::shared_ptr<Listener> listener);
  void Add(std::shared_ptr<ServedConnection> connection);
  uint16_t Limit() const;
  void SetLimit(uint16_t limit);  // at least 1
  // The threads end; with `wait`, before it returns.
  void Stop(bool wait);

 private:
  static void Run(void* threads, void*);
  void Serve();
  void ServeFirst(std::unique_lock<std::mutex>& guard);
  void WaitForWork(std::unique_lock<std::mutex>& guard);
  // The new thread has been counted already.
  KXStatus StartThread();
  std::shared_ptr<ServedConnection> TakeNext();
  int Most() const { return limit_ + (listener_ != nullptr ? 1 : 0); }

  const uint32_t log_tag_;
  const char* const failure_;

  mutable std::mutex lock_;
  std::condition_variable work_;
  std::condition_variable ended_;
  // Connections are chained through next_waiting, so that adding one never fails.
  std::shared_ptr<ServedConnection> first_;
  ServedConnection* last_ = nullptr;
  int waiting_ = 0;
  bool last_sent_ahead_ = false;  // of the connection that was taken last
  uint16_t limit_;
  int running_ = 0;
  int busy_ = 0;
  bool watched_ = false;
  bool standing_by_ = false;
  uint32_t begun_ = 0;
  uint32_t seen_begun_ = 0;
  std::shared_ptr<Listener> listener_;  // none that needs watching
  bool stopping_ = false;
  std::shared_ptr<ServerThreads> alive_;  // itself, while threads run
};

}  // namespace transport
