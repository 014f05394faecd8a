// For tests over TCP: the other side of a connection as bare bytes, and a server that echoes.
#pragma once

#include <sys/socket.h>

#include "engine/transport/tcp/sockets.h"
#include "engine/transport/testing/test_frames.h"
#include "engine/transport/testing/transport_fixture.h"
#include "kernel/testing/eventually.h"

namespace transport {

inline constexpr int kTestPatience = 60000;  // milliseconds

inline KXTCPAddress Loopback(const TestPort& port) {
  return {htonl(INADDR_LOOPBACK), port.Number()};
}

class Peer {
 public:
  explicit Peer(KXTCPHandle socket) : socket_(socket) {}
  explicit Peer(const TestPort& server) {
    EXPECT_EQ(KXTCPOpenSocket(kSocketConnect | kSocketNoDelay, Loopback(server), &socket_), 0);
  }
  Peer(Peer&& other) noexcept : socket_(std::exchange(other.socket_, -1)) {}
  ~Peer() { Close(); }

  KXTCPHandle Handle() const { return socket_; }
  void Send(std::string_view bytes) const { EXPECT_EQ(KXTCPSend(socket_, Bytes(bytes)), 0); }
  // Fewer bytes when the other side hangs up.
  std::string Read(size_t count) const {
    std::string bytes(count, 0);
    std::span rest(reinterpret_cast<uint8_t*>(bytes.data()), count);
    for (size_t length = 1; length > 0 && !rest.empty(); rest = rest.subspan(length)) {
      length = 0;
      if (KXTCPWait(socket_, POLLIN, kTestPatience, StopWaiting) == 0) {
        KXTCPReceiveAvail(socket_, rest, &length);
      } else {
        ADD_FAILURE() << "The other side is silent";
      }
    }
    bytes.resize(count - rest.size());
    return bytes;
  }
  void Expect(std::string_view bytes) const { EXPECT_EQ(Read(bytes.size()), bytes); }
  void ExpectHangUp() const { EXPECT_EQ(Read(1), ""); }
  void Close() { KXTCPCloseSocket(&socket_); }
  // Without taking leave, as when a program is killed.
  void Vanish() {
    const linger at_once = {1, 0};
    EXPECT_EQ(setsockopt(socket_, SOL_SOCKET, SO_LINGER, &at_once, sizeof at_once), 0);
    close(std::exchange(socket_, -1));
  }

 private:
  KXTCPHandle socket_ = -1;
};

// Listens, and accepts only when it is asked to.
class ListeningPeer {
 public:
  ListeningPeer() {
    EXPECT_EQ(KXTCPOpenSocket(kSocketBind | kSocketListen, Loopback(port), &socket_), 0);
  }
  ~ListeningPeer() { KXTCPCloseSocket(&socket_); }

  KXTCPHandle Handle() const { return socket_; }
  Peer Accept(KXTCPAddress* from = nullptr) const {
    KXTCPHandle socket = -1;
    EXPECT_EQ(KXTCPAccept(socket_, kSocketNoDelay, &socket, from), 0);
    return Peer(socket);
  }

  const TestPort port;

 private:
  KXTCPHandle socket_ = -1;
};

class TcpServerTest : public TransportTest {
 protected:
  static constexpr uint32_t kEcho = 100;  // is answered with its own bytes under the same code

  TcpServerTest() : TransportTest(TcpAddress()) {}

  void Open(COMOpenEndPoint options) {
    TransportTest::Open(std::move(options));
    Register(kEcho, kEcho, [](COMConnection& client, const COMMessage& request) {
      return COMDispatch(COMReply{&client, kEcho, 0, request.bytes});
    });
  }
  // What comes back, or the error as a number.
  static std::string Echo(const OwnedConnection& client, std::string_view text) {
    std::string answer;
    const auto keep = [&](COMConnection&, const COMMessage& reply) {
      answer += Text(reply);
      return 0;
    };
    const KXStatus status = COMDispatch(COMTransact{client.get(), kEcho, 0, Bytes(text), keep});
    return status == 0 ? answer : std::to_string(status);
  }
  // The server's answer to the first request that it takes on a socket.
  static std::string FirstEcho(uint16_t sequence, std::string_view text) {
    return ReceivedFrame(sequence) + DataFrame(0, kEcho, text) + ResultFrame(1, 0);
  }

  const TestPort& port_ = PortOfThisTest();
};

}  // namespace transport
