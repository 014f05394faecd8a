// Threads that serve waiting connections in the order in which they came. A connection that takes
// more than others gets only every other turn while another client waits, together with all of its
// kind: one whose client sends many requests at once, or whose last request took long.
//
// Each thread has one role at a time:
//
//   watcher     waits for the network, where a listener needs that, and hands over what arrives
//   stand-by    takes over the watch should the watcher be at work for more than a millisecond
//   worker      runs a handler
//   long        still runs a handler after a tenth of a second
//   resting     waits to be woken
//
// The watcher itself serves the request that it has received. Most are done within that
// millisecond, so no other thread has to be woken for them. Then it watches again, or finds that
// the stand-by does, and stands by in its turn.
//
// `limit` is the number of workers. Threads at long work do not count: when all turns are taken,
// the watcher looks who has been at it for too long, and serves the next client beside him. So
// somebody's dear searches cannot keep others from their short ones. A thread is started when none
// is free, and ends when it finds itself one too many.
#pragma once

#include <condition_variable>
#include <list>
#include <memory>
#include <mutex>

#include "kernel/types.h"

namespace transport {

class Listener;
class ServedConnection;

inline constexpr int kLongWork = 100;  // milliseconds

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
  struct Thread;
  using Role = std::list<Thread>;  // the threads that have it
  using Self = Role::iterator;
  struct Thread {
    Role* role;
    int64_t since = 0;  // of a worker: when it began, in milliseconds
  };

  static void Run(void* threads, void*);
  void Serve();
  // These are called with the lock held, and let it go while the thread is about its business.
  using Guard = std::unique_lock<std::mutex>;
  void Work(Self self, Guard& guard);
  void KeepWatch(Self self, Guard& guard);
  void StandBy(Self self, Guard& guard);
  void Rest(Guard& guard);

  static void Become(Self self, Role& role);
  // Whether one more worker may be.
  bool HasFreeTurn();
  size_t Free() const { return starting_ + watcher_.size() + stand_by_.size() + resting_.size(); }
  size_t Running() const { return Free() + workers_.size() + long_.size(); }
  size_t Most() const { return limit_ + long_.size() + (listener_ != nullptr ? 1 : 0); }
  // The new thread has been counted among those that start.
  KXStatus StartThread();
  std::shared_ptr<ServedConnection> TakeNext();

  const uint32_t log_tag_;
  const char* const failure_;

  mutable std::mutex lock_;  // guards all below
  std::condition_variable work_;
  std::condition_variable ended_;
  // Connections are chained through next_waiting, so that adding one never fails.
  std::shared_ptr<ServedConnection> first_;
  ServedConnection* last_ = nullptr;
  int waiting_ = 0;
  bool last_took_much_ = false;  // of the connection that was taken last

  uint16_t limit_;
  size_t starting_ = 0;                                 // threads that have no role yet
  Role watcher_, stand_by_, workers_, long_, resting_;  // at most one watcher and one stand-by
  bool has_begun_work_ = false;                         // since the stand-by last looked
  std::shared_ptr<Listener> listener_;                  // none that needs watching
  bool stopping_ = false;
  std::shared_ptr<ServerThreads> alive_;  // itself, while threads run
};

}  // namespace transport
