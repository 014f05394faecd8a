// Threads that serve waiting connections. These wait in two lanes: one for clients that ask for
// little, one for those that ask for much. A client asks for much while it sends many requests at
// once, for a second after a dear one, and while its host keeps others waiting. All of these get
// every other turn, and at most half as many turns at once as there are processors. So the other
// half is free for people who type, however many dear searches there are.
//
// In each lane they are served in the order in which they came, but for whom the server has worked
// much lately comes behind those who came some time after him (ServedConnection::DueAt). So nobody
// gets more by asking more often, or over many connections.
//
// A new client's first request may be a dear one, and nobody knows beforehand. So a handler that
// has worked for a while gives its turn back when it looks for its client, and waits in the middle
// of its work for the next one, which it gets as if it waited in the lane for those who ask for
// much.
//
// Each thread has one role at a time:
//
//   watcher     waits for the network, where a listener needs that, and hands over what arrives
//   stand-by    takes over the watch should the watcher be at work for more than a millisecond
//   worker      runs a handler
//   aside       waits for its next turn in the middle of a handler
//   long        still runs a handler that has not given its turn back for a tenth of a second
//   resting     waits to be woken
//
// The watcher itself serves the request that it has received. Most are done within that
// millisecond, so no other thread has to be woken for them. Then it watches again, or finds that
// the stand-by does, and stands by in its turn.
//
// `limit` is the number of workers. Threads aside and at long work do not count: when all turns are
// taken, the watcher looks who has been at it for too long, and serves the next client beside him.
// So a handler that waits for something keeps nobody else waiting. A thread is started when none is
// free, and ends when it finds itself one too many.
#pragma once

#include <condition_variable>
#include <list>
#include <memory>
#include <mutex>

#include "kernel/types.h"

namespace transport {

class Listener;
class ServedConnection;

// Those that this program may use, which can be fewer than the machine has.
size_t Processors();
// How many of those who ask for much are served at once.
size_t TurnsForMuch();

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
  // For a handler that has worked for a while: returns when it may go on. Only where a network is
  // watched do others get its turn meanwhile; elsewhere it returns at once. `due_at` is as that of
  // a connection.
  static void TakeTurns(int64_t due_at);

 private:
  struct Thread;
  using Role = std::list<Thread>;  // the threads that have it
  using Self = Role::iterator;
  struct Thread {
    explicit Thread(Role& first_role) : role(&first_role) {}

    Role* role;
    int64_t since = 0;   // when a worker's turn began, in milliseconds
    int64_t due_at = 0;  // of its client, while it is aside
    std::condition_variable called_back;
  };
  // Connections that wait, and the workers who serve such ones, who began first in front.
  struct Lane {
    std::shared_ptr<ServedConnection> first;  // and behind it the others
    Role workers;

    void Add(std::shared_ptr<ServedConnection> connection);
    std::shared_ptr<ServedConnection> Take();
  };

  static void Run(void* threads, void*);
  void Serve();
  // These are called with the lock held, and let it go while the thread is about its business.
  using Guard = std::unique_lock<std::mutex>;
  void Work(Self self, Lane& lane, Guard& guard);
  void KeepWatch(Self self, Guard& guard);
  void StandBy(Self self, Guard& guard);
  void Rest(Guard& guard);

  void StandAside(Self self, int64_t due_at);
  static void Become(Self self, Role& role);
  // Whose turn it is; none while all turns are taken, or nobody waits. Threads aside are called
  // back when it is theirs.
  Lane* NextLane();
  void CallBack();  // who is due first of those aside
  void LetLongWorkGo();
  size_t Free() const { return starting_ + watcher_.size() + stand_by_.size() + resting_.size(); }
  size_t Workers() const { return little_.workers.size() + much_.workers.size(); }
  size_t WithoutTurn() const { return aside_.size() + long_.size(); }
  size_t Running() const { return Free() + Workers() + WithoutTurn(); }
  size_t Most() const { return limit_ + WithoutTurn() + (listener_ != nullptr ? 1 : 0); }
  bool SomebodyWaits() const { return waiting_ > 0 || !aside_.empty(); }
  // The new thread has been counted among those that start.
  KXStatus StartThread();

  // What the calling thread is, when it serves anybody.
  static thread_local ServerThreads* this_thread_serves_;
  static thread_local Self this_thread_;

  const uint32_t log_tag_;
  const char* const failure_;

  mutable std::mutex lock_;  // guards all below
  std::condition_variable work_;
  std::condition_variable ended_;
  Lane little_, much_;  // who asks for little, and who for much
  size_t waiting_ = 0;
  bool much_was_last_ = false;  // the turn before went to somebody who asks for much

  uint16_t limit_;
  size_t starting_ = 0;                 // threads that have no role yet
  Role watcher_, stand_by_, resting_;   // at most one watcher and one stand-by
  Role aside_, long_;                   // who is due first, or works for longest, in front
  bool has_begun_work_ = false;         // since the stand-by last looked
  std::shared_ptr<Listener> listener_;  // none that needs watching
  bool stopping_ = false;
  std::shared_ptr<ServerThreads> alive_;  // itself, while threads run
};

}  // namespace transport
