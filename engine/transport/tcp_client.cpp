/*
 * Connects to a server over TCP within a time limit, then carries one client's messages and the
 * server's answers across the socket. ConnectTcp has Reach make the connection and hands the
 * socket to a TcpClientLink. Send starts the clock of the transaction; Wait sends on what was
 * blocked, reads what has come and passes it to the ClientConnection as replies or as the final
 * result. An expired clock, a failed receive or a refusal closes the client with the reason.
 */
#include "engine/transport/tcp_client.h"

#include <algorithm>
#include <atomic>
#include <utility>

#include "engine/transport/client_connection.h"
#include "engine/transport/frame_socket.h"
#include "engine/transport/source_ports.h"
#include "kernel/date.h"
#include "kernel/error.h"

namespace transport {

namespace {

constexpr int64_t kLongestWait = 250;            // milliseconds
constexpr uint32_t kFirstInternalCode = 100000;  // of messages that are not for clients

class TcpClientLink final : public ClientLink {
 public:
  TcpClientLink(ClientConnection& client, KXTCPHandle socket) : client_(client), socket_(socket) {}

  uint32_t MaxPayload() const override { return kLongestPayload; }

  KXStatus Send(const COMMessage& message) override {
    Heard();
    return Checked(socket_.Send([&](FrameQueue& queue) { queue.Message(message); }));
  }

  KXStatus Wait() override {
    // Measured before the wait: with 90 left, an empty wait of 90 still returns normally. The next
    // call finds nothing left, looks once more without waiting and only then times out.
    const int64_t left = deadline_ - kernel::SteadyMilliseconds();
    pollfd watched = {socket_.Handle(), POLLIN, 0};
    if (socket_.Blocked()) watched.events |= POLLOUT;
    size_t ready = 0;
    KXStatus status = KXTCPSelect(
        {&watched, 1}, static_cast<int>(std::clamp<int64_t>(left, 0, kLongestWait)), &ready);
    if (ready == 0 && left <= 0) return Ended(kTimedOut);
    if (status == 0 && (watched.revents & POLLOUT) != 0) status = socket_.Continue();
    // Poll reports a hang-up or an error unasked, so whatever is not POLLOUT goes to Receive,
    // which finds out what happened.
    if (status == 0 && (watched.revents & ~POLLOUT) != 0) status = Receive();
    return status;
  }

  void Close() override { socket_.Close(); }

 private:
  void Heard() { deadline_ = kernel::SteadyMilliseconds() + client_.TransactionTimeout(); }

  KXStatus Ended(KXStatus reason) {
    client_.Close(reason);
    return reason;
  }
  KXStatus Checked(KXStatus status) { return status == 0 ? 0 : Ended(kConnectionLost); }

  KXStatus Receive() {
    // Renewed before the bytes are looked at, so a part of a frame is a sign of the server too.
    Heard();
    bool drained = false;
    const KXStatus status = socket_.Receive(&drained);
    if (status == kWouldBlock) return 0;
    if (status != 0) return Ended(kConnectionLost);
    if (client_.RawReplies()) {
      client_.Deliver({0, 0, socket_.TakeText()});
      return 0;
    }
    return TakeFrames();
  }

  KXStatus TakeFrames() {
    // Stays set while later frames are handled, so a result of 0 behind a message that was too
    // long cannot hide it from the caller of Wait.
    KXStatus status = 0;
    for (;;) {
      const Frame frame = socket_.Next();
      switch (frame.kind) {
        case Frame::Kind::kIncomplete:
          socket_.Rest();
          return status;
        case Frame::Kind::kMessage:
          if (frame.message.code < kFirstInternalCode) client_.Deliver(frame.message);
          break;
        case Frame::Kind::kTooLong:
          // The transaction must not succeed without it.
          status = kMessageTooLong;
          break;
        case Frame::Kind::kResult:
          client_.Finish(frame.status);
          break;
        case Frame::Kind::kRefused:
          return Ended(kTooManyConnections);
        default:
          return Ended(kConnectionLost);
      }
    }
  }

  ClientConnection& client_;
  // Declared before socket_, so that it is made first and destroyed last.
  const SocketLayer layer_;
  FrameSocket socket_;
  std::atomic<int64_t> deadline_ = 0;  // for the server's next sign
};

// The socket stays with the caller, also after a failure.
KXStatus Reach(const std::string& address, int timeout_milliseconds, KXTCPHandle* socket) {
  KXTCPAddress server;
  KXStatus status = KXTCPBuildAddress(address, &server);
  if (status == 0) status = OpenFromSourcePort(kSocketNonBlocking | kSocketNoDelay, socket);
  if (status == 0) status = KXTCPConnect(*socket, server);
  // A connection made at once gives 0 and an immediate error goes back as it is; only kWouldBlock
  // means that the attempt still runs.
  if (status != kWouldBlock) return status;
  status = KXTCPWait(*socket, POLLOUT, timeout_milliseconds, StopWaiting);
  if (status == kWaitTimedOut) return KXReportError(kConnectFailed, address.c_str());
  // Connecting again tells how the first attempt ended.
  return status == 0 ? KXTCPConnect(*socket, server) : status;
}

}  // namespace

KXStatus ConnectTcp(ClientConnection& client, const std::string& address,
                    uint32_t timeout_milliseconds, std::unique_ptr<ClientLink>* link) {
  // Lives until the link has its own layer_, so the layer is held without a gap.
  const SocketLayer layer;
  KXTCPHandle socket = -1;
  const KXStatus status = Reach(address, static_cast<int>(timeout_milliseconds), &socket);
  if (status != 0) {
    KXTCPCloseSocket(&socket);
    KXReportError(status, "In TCPIPTalk");
    return KXReportError(kConnectionLost, address.c_str());
  }
  *link = std::make_unique<TcpClientLink>(client, socket);
  return 0;
}

}  // namespace transport
