// One end of a TCP connection that speaks frames. Links of clients and servers stand on it. Any
// thread may send; one at a time receives. What the socket does not take at once waits in memory
// until somebody calls Continue. An error in sending ends the connection, since half a frame may
// have left.
#pragma once

#include <mutex>

#include "engine/transport/tcp/frames.h"
#include "engine/transport/tcp/sockets.h"

namespace transport {

class FrameSocket {
 public:
  // Output for a slow reader: most results fit, so that their handler is done. Each of many readers
  // may let so much wait. From those who do not wait for room so much more is taken until the other
  // side counts as lost.
  static constexpr size_t kAmpleOutput = 2 << 20;
  static constexpr size_t kMostOutput = 32 << 20;

  explicit FrameSocket(KXTCPHandle socket) : socket_(socket) {}  // takes it over
  ~FrameSocket() { KXTCPCloseSocket(&socket_); }
  FrameSocket(const FrameSocket&) = delete;
  FrameSocket& operator=(const FrameSocket&) = delete;

  KXTCPHandle Handle() const { return socket_; }

  // A small message that `may_wait` stays in memory until more is sent or Continue is called.
  [[nodiscard]] KXStatus SendMessage(const COMMessage& message, bool may_wait = false);
  [[nodiscard]] KXStatus SendResult(KXStatus result);
  [[nodiscard]] KXStatus SendRefusal();
  [[nodiscard]] KXStatus SendProbe();
  [[nodiscard]] KXStatus Continue();
  // Whether the socket has refused output that now waits for Continue.
  bool Blocked() const;
  // Waits while ample output is in memory. The connection ends when the other side takes nothing
  // for `patience` milliseconds.
  [[nodiscard]] KXStatus WaitForRoom(int patience);

  // Receives once. `drained`: there is nothing more at the moment.
  [[nodiscard]] KXStatus Receive(bool* drained);
  // The next frame; repeated ones are passed over. The other side is told what has arrived together
  // with what is sent next; when nothing is about to be, call Continue.
  Frame Next();
  std::span<const uint8_t> TakeText() { return reader_.TakeText(); }
  void Rest() { reader_.Rest(); }
  void ForgetInput() { reader_ = {}; }
  // Bytes in memory. Of answers a quarter: honest people may read slowly too.
  size_t Held() const;

  // Ends the connection for both sides and for whoever waits here.
  void Close();
  // Lets go of a connection that another process goes on using. Nothing may be sent afterwards.
  void Abandon();

 private:
  // Sends what `put`, which runs under the lock, adds to the queue.
  template <typename Put>
  [[nodiscard]] KXStatus Send(Put put, bool may_wait = false);
  [[nodiscard]] KXStatus SendQueue(bool more = false);
  [[nodiscard]] KXStatus SendSome(std::span<const uint8_t> bytes, bool more, size_t* sent);
  void WaitAndContinue(std::unique_lock<std::mutex>& guard, int milliseconds);
  [[nodiscard]] KXStatus GiveUp();
  void Acknowledge(const Frame& frame);
  void HangUp();

  KXTCPHandle socket_;
  FrameReader reader_;

  mutable std::mutex lock_;  // guards all below
  FrameQueue queue_;
  uint64_t bytes_sent_ = 0;
  bool blocked_ = false;
  bool newly_blocked_ = false;  // and not yet waited for
  bool closed_ = false;
  size_t unacknowledged_ = 0;  // bytes that the other side may be keeping
};

}  // namespace transport
