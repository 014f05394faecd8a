// Threads that serve waiting connections in the order in which they came. A thread is started when
// none is free and stays until the end point closes.
#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>

#include "kernel/types.h"

namespace transport {

class ServedConnection;

class ServerThreads : public std::enable_shared_from_this<ServerThreads> {
 public:
  // What the log says when no thread can be started, and the tag of that line.
  ServerThreads(uint16_t limit, uint32_t log_tag, const char* failure);

  void Add(std::shared_ptr<ServedConnection> connection);
  uint16_t Limit() const;
  void SetLimit(uint16_t limit);  // at least 1
  // The threads end; with `wait`, before it returns.
  void Stop(bool wait);

 private:
  static void Run(void* threads, void*);
  void Serve();
  void StartThread();
  std::shared_ptr<ServedConnection> TakeFirst();

  const uint32_t log_tag_;
  const char* const failure_;

  mutable std::mutex lock_;
  std::condition_variable work_;
  std::condition_variable ended_;
  // Connections are chained through next_waiting, so that adding one never fails.
  std::shared_ptr<ServedConnection> first_;
  ServedConnection* last_ = nullptr;
  size_t waiting_ = 0;
  uint16_t limit_;
  uint16_t running_ = 0;
  uint16_t busy_ = 0;
  bool stopping_ = false;
  std::shared_ptr<ServerThreads> alive_;  // itself, while threads run
};

}  // namespace transport
