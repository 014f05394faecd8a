// One end of a TCP connection that speaks frames. Links of clients and servers stand on it. Any
// thread may send; one at a time receives. What the socket does not take at once waits in memory
// until somebody calls Continue.
#pragma once

#include <condition_variable>
#include <mutex>

#include "engine/transport/frames.h"
#include "engine/transport/sockets.h"

namespace transport {

class FrameSocket {
 public:
  explicit FrameSocket(KXTCPHandle socket) : socket_(socket) {}  // takes it over
  ~FrameSocket() { KXTCPCloseSocket(&socket_); }
  FrameSocket(const FrameSocket&) = delete;
  FrameSocket& operator=(const FrameSocket&) = delete;

  KXTCPHandle Handle() const { return socket_; }

  // Sends what `put` adds to the queue. An error means that the connection is lost.
  template <typename Put>
  KXStatus Send(Put put, bool more = false) {
    std::lock_guard guard(lock_);
    put(queue_);
    return SendQueue(more);
  }
  KXStatus Continue();
  // What was sent with `more` to come leaves now.
  void Push();
  // Whether the socket has refused output that now waits for Continue.
  bool Blocked() const;
  // Waits while the other side is so slow that much output is in memory.
  void WaitForRoom();

  // Receives once. `drained`: there is nothing more at the moment.
  KXStatus Receive(bool* drained);
  // The next frame for the owner. That a message has arrived is told together with what is sent
  // next; when nothing is about to be, call Continue.
  Frame Next();
  std::span<const uint8_t> TakeText() { return reader_.TakeText(); }
  void Rest() { reader_.Rest(); }

  // Ends the connection for both sides and for whoever waits here.
  void Close();

 private:
  KXStatus SendQueue(bool more);

  KXTCPHandle socket_;
  FrameReader reader_;

  mutable std::mutex lock_;  // guards all below
  std::condition_variable room_;
  FrameQueue queue_;
  bool held_back_ = false;
  bool blocked_ = false;
  bool closed_ = false;
  size_t unacknowledged_ = 0;  // bytes that the other side may be keeping
};

}  // namespace transport
