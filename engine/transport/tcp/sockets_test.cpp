#include "engine/transport/tcp/sockets.h"

#include <gmock/gmock.h>
#include <netinet/tcp.h>

#include <algorithm>

#include "engine/transport/tcp/source_ports.h"
#include "engine/transport/testing/tcp_fixture.h"
#include "kernel/error.h"

namespace transport {
namespace {

using testing::HasSubstr;
using testing::Not;

TEST(Sockets, AddressesAreReadFromTexts) {
  const struct {
    const char* text;
    KXStatus status;
    const char* dotted;
    uint16_t port;
    const char* name = "";
  } cases[] = {
      {"LocalHost:2000", 0, "127.0.0.1", 2000, "localhost"},
      {"  LOCALHOST 2000", 0, "127.0.0.1", 2000, "localhost"},
      {"*:2000", 0, "0.0.0.0", 2000},
      {"10.1.2.3:65535", 0, "10.1.2.3", 65535},
      {"10.1.2.3", 0, "10.1.2.3", 0},
      // No name at all, so that no name server is asked.
      {"no..host:7", kHostNotFound, "255.255.255.255", 7},
  };
  for (const auto& expected : cases) {
    SCOPED_TRACE(expected.text);
    KXTCPAddress address;
    std::string name, dotted, again;
    EXPECT_EQ(KXTCPBuildAddress(expected.text, &address, &name, &dotted), expected.status);
    KXTCPGetAddress(address, &again);
    EXPECT_EQ(dotted, expected.dotted);
    EXPECT_EQ(again, expected.dotted);
    EXPECT_EQ(address.port, expected.port);
    EXPECT_EQ(name, expected.name);
  }
  KXTCPAddress address;
  for (const char* text : {"localhost:67536", "localhost:80x", "localhost:", "localhost:-1"}) {
    EXPECT_EQ(KXTCPBuildAddress(text, &address), kAddressNotFound) << text;
  }
}

TEST(Sockets, FailuresHaveTheirCodesAndLeaveNoSocket) {
  const TestKernel kernel;
  const SocketLayer layer;
  const ListeningPeer taken;
  const TestPort silent;
  const struct {
    uint32_t flags;
    KXTCPAddress address;
    KXStatus status;
  } cases[] = {
      {kSocketBind | kSocketListen, Loopback(taken.port), kPortInUse},
      {kSocketConnect, Loopback(silent), kConnectRefused},
      {kSocketDatagram | kSocketListen, {}, -3604},  // an error that has no code of its own
  };
  for (const auto& [flags, address, status] : cases) {
    KXTCPHandle socket = 0;
    EXPECT_EQ(KXTCPOpenSocket(flags, address, &socket), status);
    EXPECT_EQ(socket, -1);
  }
  EXPECT_THAT(kernel.Log(), HasSubstr("Binding socket"));
  EXPECT_THAT(kernel.Log(), HasSubstr("Connection not accepted at host"));
}

TEST(SocketsThreads, AStreamTakesWhatItCanAndTellsOfItsEnd) {
  const ListeningPeer server;
  Peer sender(server.port);
  KXTCPHandle receiver = -1;
  KXTCPAddress from, local, remote;
  ASSERT_EQ(KXTCPAccept(server.Handle(), kSocketNonBlocking, &receiver, &from), 0);
  EXPECT_EQ(KXTCPGetLocalAddress(sender.Handle(), &local), 0);
  EXPECT_EQ(KXTCPGetRemoteAddress(sender.Handle(), &remote), 0);
  EXPECT_EQ(local, from);
  EXPECT_EQ(remote, Loopback(server.port));

  const std::string text = Pattern(2 << 20);
  std::vector<uint8_t> received(text.size());
  size_t length = 1;
  int times = 0;
  EXPECT_EQ(KXTCPReceiveAvail(receiver, received, &length), kWouldBlock);
  EXPECT_EQ(KXTCPWait(receiver, POLLIN, 1, [&] { return ++times < 3 ? 0 : -7; }), -7);

  const int small = 65536;
  ASSERT_EQ(setsockopt(sender.Handle(), SOL_SOCKET, SO_SNDBUF, &small, sizeof small), 0);
  size_t sent = 0;
  EXPECT_EQ(KXTCPSend(sender.Handle(), Bytes(text), &sent), kWouldBlock);
  EXPECT_GT(sent, 0U);
  std::thread rest([&] {
    sender.Send(std::string_view(text).substr(sent));
    sender.Close();
  });
  EXPECT_EQ(KXTCPReceive(receiver, received), 0);
  rest.join();
  EXPECT_TRUE(std::ranges::equal(received, Bytes(text)));
  EXPECT_EQ(KXTCPReceive(receiver, received), kSocketClosed);
  // No signal ends the program for this.
  EXPECT_EQ(KXTCPSend(receiver, Bytes(text + text + text + text)), kSocketClosed);
  EXPECT_EQ(KXTCPSend(receiver, Bytes("more")), kSocketClosed);
  KXTCPCloseSocket(&receiver);
}

TEST(Sockets, DatagramsComeWithTheirSender) {
  KXTCPHandle socket = -1;
  KXTCPAddress address = {htonl(INADDR_LOOPBACK), 0}, from;
  ASSERT_EQ(KXTCPOpenSocket(kSocketDatagram | kSocketBind, address, &socket), 0);
  ASSERT_EQ(KXTCPGetLocalAddress(socket, &address), 0);
  EXPECT_EQ(KXTCPSendTo(socket, Bytes(Pattern(70000)), nullptr, address), -3612);
  ASSERT_EQ(KXTCPSendTo(socket, Bytes("hello"), nullptr, address), 0);
  uint8_t buffer[16];
  size_t length = 0;
  EXPECT_EQ(KXTCPReceiveFromAvail(socket, buffer, &length, &from), 0);
  EXPECT_EQ(Text({.bytes = {buffer, length}}), "hello");
  EXPECT_EQ(from, address);
  KXTCPCloseSocket(&socket);
}

TEST(Sockets, TheSettingDecidesOnDelayBeforeTheSocketAndTheStartUp) {
  const struct {
    const char* setting;
    uint32_t start_flags;
    uint32_t socket_flags;
    bool no_delay;
  } cases[] = {
      {"", 0, 0, false},
      {"", 1, 0, true},
      {"", 0, kSocketNoDelay, true},
      {"", 1, kSocketDelay, false},
      {"SocketTcpNoDelay=No\n", 1, kSocketNoDelay, false},
      {"SocketTcpNoDelay=On\n", 0, kSocketDelay, true},
  };
  for (const auto& [setting, start_flags, socket_flags, no_delay] : cases) {
    const TestKernel kernel(setting);
    ASSERT_EQ(KXTCPStartup(start_flags), 0);
    // A further user changes nothing, neither by coming nor by going.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(SocketLayer().status, 0);
    KXTCPHandle socket = -1;
    ASSERT_EQ(KXTCPOpenSocket(socket_flags, {}, &socket), 0);
    int value = 0;
    socklen_t size = sizeof value;
    ASSERT_EQ(getsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &value, &size), 0);
    EXPECT_EQ(value != 0, no_delay) << setting << start_flags << " " << socket_flags;
    KXTCPCloseSocket(&socket);
    KXTCPCleanup();
  }
}

TEST(Sockets, TheTraceShowsDataBelowItsLimit) {
  const TestKernel kernel("NetLogging=9\nNetLogLimit=100\n");
  const SocketLayer layer;
  const ListeningPeer server;
  const Peer peer(server.port);
  peer.Send("0123456789abcdef\r\n%s");
  peer.Send(std::string(100, 'x'));
  const std::string socket = std::to_string(peer.Handle());
  for (const std::string& line : std::vector<std::string>{
           "!KXTCPConnect " + socket + " = 0\n", "!KXTCPSend " + socket + " (20) = (20) 0\n",
           "!KXTCP Binary Data (20) :\n",
           "  - 30 31 32 33 34 35 36 37 38 39 61 62 63 64 65 66   |0123456789abcdef|\n",
           "  - 0d 0a 25 73                                       |..%s            |\n",
           "!KXTCP Binary Data (100) :\n"}) {
    EXPECT_THAT(kernel.Log(), HasSubstr(line));
  }
  EXPECT_THAT(kernel.Log(), Not(HasSubstr("78 78")));
}

TEST(Sockets, ClientsTakeTheirPortsInTurnFromTheSetting) {
  // Held at 127.0.0.1, so that they are free at another address of the loopback.
  const TestPort a, b, c;
  const auto range = [](const TestPort& port) {
    return std::to_string(port.Number()) + "-" + std::to_string(port.Number());
  };
  const TestKernel kernel("KXTCPSourceAddress=127.0.0.2:" + std::to_string(a.Number()) + "," +
                          range(b) + "," + range(c) + "\n");
  const SocketLayer layer;
  std::vector<Peer> sockets;
  const auto open = [&] {
    KXTCPHandle socket = -1;
    KXTCPAddress address;
    EXPECT_EQ(OpenFromSourcePort(0, &socket), 0);
    EXPECT_EQ(KXTCPGetLocalAddress(socket, &address), 0);
    sockets.emplace_back(socket);
    return address.port;
  };
  EXPECT_EQ(open(), a.Number());
  sockets.clear();
  EXPECT_EQ(open(), b.Number());
  EXPECT_EQ(open(), c.Number());
  sockets[1].Close();
  EXPECT_EQ(open(), a.Number());
  EXPECT_EQ(open(), c.Number()) << "b is taken";
  EXPECT_EQ(open(), 0) << "all are taken: the system will choose";
}

}  // namespace
}  // namespace transport
