// One socket that a server has accepted. Its first message makes it a connection of the end point;
// plain text makes it a source of texts for good (text_connections.h). Its handler replies in one
// thread while the server watches it in another, which must never wait for the other side.
#pragma once

#include <atomic>
#include <memory>
#include <mutex>

#include "engine/transport/link.h"
#include "engine/transport/tcp/frame_socket.h"
#include "engine/transport/tcp/text_connections.h"

namespace transport {

class ServedConnection;
class TcpServer;

class AcceptedSocket final : public std::enable_shared_from_this<AcceptedSocket> {
 public:
  AcceptedSocket(std::shared_ptr<TcpServer> server, uint64_t number, KXTCPHandle socket,
                 const KXTCPAddress& address);

  uint64_t Number() const { return number_; }
  KXTCPHandle Handle() const { return socket_.Handle(); }

  // For the server. Something has arrived or there is room for output; `ended`: nothing will follow
  // what has arrived.
  void Changed(bool ended);
  // For a socket that has become a connection: closes it when there was no traffic for `idle_limit`
  // milliseconds and no handler is at work for it; otherwise probes it after `keep_alive`
  // milliseconds of silence.
  void CheckSilence(int64_t now, int64_t keep_alive, int64_t idle_limit);
  // Whose descriptor others may have first, when there are few left: the highest number above 0.
  // Of those who wait for an answer, only whoever asks for much may lose his.
  int64_t RankOfSilence(int64_t now);
  // Bytes in memory of messages that are not complete, wait for their turn or are not read.
  size_t Held();
  void SendHeldBack() { Checked(socket_.Continue()); }
  // At once, whatever waits to be sent.
  void End(KXStatus reason);
  // A connection that has ended may still wait for its turn.
  void ForgetInput() { socket_.ForgetInput(); }

  // For links.
  // Waits while the other side is far behind.
  [[nodiscard]] KXStatus Reply(const COMMessage& reply);
  [[nodiscard]] KXStatus Finish(KXStatus status);
  bool Backlogged() const { return socket_.Blocked(); }
  void Leave();  // ends when all is sent

  // For texts.
  [[nodiscard]] KXStatus SendText(std::span<const uint8_t> text);  // never waits
  // Makes the socket a connection of the end point.
  [[nodiscard]] KXStatus Connect(std::unique_ptr<ServerLink> link,
                                 std::shared_ptr<Handler> text_handler,
                                 std::shared_ptr<ServedConnection>* connection);
  std::vector<std::shared_ptr<Handler>> TextHandlers() const;
  // Nothing is received until Resume, which also forgets the connection.
  void Pause() { paused_ = true; }
  void Resume();

 private:
  [[nodiscard]] KXStatus Receive(bool ended);
  void ReleaseHeldRequests();
  void Take();
  void Arrived(const COMMessage& message);
  void ForgetConnection();
  void Heard();
  KXStatus Checked(KXStatus status);

  const std::shared_ptr<TcpServer> server_;  // let go with the socket, which the server forgets
  const uint64_t number_;
  const KXTCPAddress address_;
  FrameSocket socket_;

  // Only for the thread that watches.
  bool framed_ = false;  // its messages have made it a connection
  const int64_t accepted_at_;
  int64_t last_probe_ = 0;
  std::unique_ptr<TextSource> text_;

  std::atomic<bool> paused_ = false;
  std::atomic<bool> leaving_ = false;
  std::atomic<int> unanswered_ = 0;  // requests
  std::atomic<int64_t> last_traffic_;

  std::mutex lock_;                  // guards all below
  std::atomic<bool> ended_ = false;  // may be read without it
  std::shared_ptr<ServedConnection> connection_;
};

}  // namespace transport
