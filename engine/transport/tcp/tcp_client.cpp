/*
 * Connects to a server over TCP and runs a client's transactions on that socket. ConnectTcp lets
 * Reach open and connect it, then hands it to a TcpClientLink. There the calling thread does the
 * work: Send writes a message, Wait sends what was left over, reads what has come and gives
 * replies and the result to the ClientConnection. Sending and receiving set a new deadline, and a
 * failure closes the connection through Ended.
 */
#include "engine/transport/tcp/tcp_client.h"

#include <atomic>

#include "engine/transport/client_connection.h"
#include "engine/transport/tcp/frame_socket.h"
#include "engine/transport/tcp/source_ports.h"
#include "kernel/date.h"
#include "kernel/error.h"
#include "kernel/fork.h"

namespace transport {

namespace {

// Bounds a single wait for the network, so that the deadline and the caller get their turn in
// between.
constexpr int kLongestWait = 250;                // milliseconds
constexpr uint32_t kFirstInternalCode = 100000;  // of messages that are not for clients
constexpr KXStatus kReplyDamaged = -2478;

class TcpClientLink final : public ClientLink {
 public:
  TcpClientLink(ClientConnection& client, KXTCPHandle socket) : client_(client), socket_(socket) {}

  uint32_t MaxPayload() const override { return kLongestPayload; }

  KXStatus Send(const COMMessage& message) override {
    if (IsParents()) return Ended(kConnectionLost);
    Heard();
    return socket_.SendMessage(message) == 0 ? 0 : Ended(kConnectionLost);
  }

  // A return of 0 does not mean that something has come: while the deadline has not passed,
  // silence gives 0 too, and the caller has to wait again.
  KXStatus Wait() override {
    if (socket_.Blocked()) {
      // Input is watched along with output, because a server that is stuck on its own output may
      // take nothing more until this side reads.
      pollfd watched = {socket_.Handle(), POLLIN | POLLOUT, 0};
      size_t ready = 0;
      KXStatus status = KXTCPSelect({&watched, 1}, kLongestWait, &ready);
      if (status == 0) status = socket_.Continue();
      if (status != 0) return Ended(kConnectionLost);
      // Room for output alone is no reason to go on to Receive, which could hold up the rest of
      // the output.
      if ((watched.revents & POLLIN) == 0) return Silent();
    }
    bool drained = false;
    const KXStatus status = socket_.Receive(&drained);
    if (status == kWouldBlock) return Silent();
    if (status != 0) return Ended(kConnectionLost);
    Heard();
    if (!client_.RawReplies()) return TakeFrames();
    client_.Deliver({0, 0, socket_.TakeText()});
    return 0;
  }

  // Looks without waiting. Data that has not been read yet does not count, only a hang-up or an
  // error does.
  bool ServerHungUp() override {
    if (IsParents()) return true;
    pollfd watched = {socket_.Handle(), POLLRDHUP, 0};
    return poll(&watched, 1, 0) > 0;
  }

  void Close() override { IsParents() ? socket_.Abandon() : socket_.Close(); }

 private:
  // A forked child inherits the socket. Both would read from it, and get each other's answers.
  bool IsParents() const { return forks_ != kernel::ForkCount(); }

  void Heard() { deadline_ = kernel::SteadyMilliseconds() + client_.TransactionTimeout(); }

  KXStatus Ended(KXStatus reason) {
    client_.Close(reason);
    return reason;
  }
  KXStatus Silent() { return kernel::SteadyMilliseconds() < deadline_ ? 0 : Ended(kTimedOut); }

  KXStatus TakeFrames() {
    for (;;) {
      const Frame frame = socket_.Next();
      switch (frame.kind) {
        case Frame::Kind::kIncomplete:
          return 0;
        case Frame::Kind::kMessage:
          // 99999 still reaches the client, 100000 does not.
          if (frame.message.code < kFirstInternalCode) client_.Deliver(frame.message);
          break;
        case Frame::Kind::kTooLong:
          lost_reply_ = kMessageTooLong;
          break;
        case Frame::Kind::kDamaged:
          lost_reply_ = kReplyDamaged;
          break;
        case Frame::Kind::kResult:
          // A result of 0 after a damaged reply becomes -2478 here. Resetting the reason
          // afterwards lets the next transaction succeed.
          client_.Finish(lost_reply_ != 0 ? KXReportError(lost_reply_) : frame.status);
          lost_reply_ = 0;
          socket_.Rest();
          break;
        case Frame::Kind::kRefused:
          return Ended(kTooManyConnections);
        default:
          return Ended(kConnectionLost);
      }
    }
  }

  ClientConnection& client_;
  const uint32_t forks_ = kernel::ForkCount();
  // Stands before socket_ and so is destroyed after it.
  const SocketLayer layer_;
  FrameSocket socket_;
  std::atomic<int64_t> deadline_ = 0;  // for the server's next sign
  // Why a reply did not reach the callback. Its transaction must not succeed without it.
  KXStatus lost_reply_ = 0;
};

// The socket stays with the caller, also after a failure.
KXStatus Reach(const std::string& address, int timeout_milliseconds, KXTCPHandle* socket) {
  KXTCPAddress server;
  KXStatus status = KXTCPBuildAddress(address, &server);
  if (status == 0) status = OpenFromSourcePort(kSocketNonBlocking | kSocketNoDelay, socket);
  if (status == 0) status = KXTCPConnect(*socket, server);
  // The socket does not block, so a connect that is under way answers kWouldBlock; anything else
  // is final.
  if (status != kWouldBlock) return status;
  status = KXTCPWait(*socket, POLLOUT, timeout_milliseconds, StopWaiting);
  if (status == kWaitTimedOut) return KXReportError(kConnectFailed, address.c_str());
  // Connecting again tells how the first attempt ended.
  return status == 0 ? KXTCPConnect(*socket, server) : status;
}

}  // namespace

KXStatus ConnectTcp(ClientConnection& client, const std::string& address,
                    uint32_t timeout_milliseconds, std::unique_ptr<ClientLink>* link) {
  const SocketLayer layer;
  if (layer.status != 0) return layer.status;
  KXTCPHandle socket = -1;
  const KXStatus status = kernel::AtDoor([&] {
    KXStatus reached = Reach(address, static_cast<int>(timeout_milliseconds), &socket);
    if (reached == 0) reached = SetReceiveWait(socket, kLongestWait);
    if (reached == 0) *link = std::make_unique<TcpClientLink>(client, socket);
    return reached;
  });
  // From here on the link owns the socket; after a failure it is closed below.
  if (status == 0) return 0;
  KXTCPCloseSocket(&socket);
  KXReportError(status, "In TCPIPTalk");
  return status == kOutOfMemory ? status : KXReportError(kConnectionLost, address.c_str());
}

}  // namespace transport
