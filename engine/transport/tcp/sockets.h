// The sockets of this system behind one map of errors and one trace; IPv4 only. Nothing here knows
// what the bytes mean. Every call gives 0 or one of the codes below, reported with the name of the
// call; kWouldBlock is no error and is not reported.
//
// Settings, read at the first start-up:
//   NetLogging        what is traced: 1, 2 or 4 data with their bytes, 16 data, 8 calls, 32 names
//   NetLogLimit       from this many bytes on data are traced without their bytes; 0: always with
//   SocketTcpNoDelay  whether small packets leave at once, whatever the callers want
#pragma once

#include <poll.h>

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "kernel/types.h"

// An open socket; -1 is none.
using KXTCPHandle = int;

struct KXTCPAddress {
  uint32_t host = 0;  // in network order
  uint16_t port = 0;

  friend bool operator==(const KXTCPAddress&, const KXTCPAddress&) = default;
};

namespace transport {

inline constexpr KXStatus kAcceptFailed = -3602;
inline constexpr KXStatus kBindFailed = -3603;
inline constexpr KXStatus kListenFailed = -3604;
inline constexpr KXStatus kCreateSocketFailed = -3606;
inline constexpr KXStatus kConnectFailed = -3607;
inline constexpr KXStatus kAddressNotFound = -3608;
inline constexpr KXStatus kSendFailed = -3609;
inline constexpr KXStatus kReceiveFailed = -3610;
inline constexpr KXStatus kSelectFailed = -3611;
inline constexpr KXStatus kTooLargeToSend = -3612;
inline constexpr KXStatus kPortInUse = -3613;
inline constexpr KXStatus kConnectRefused = -3614;
inline constexpr KXStatus kSocketClosed = -3615;  // by the other side, or the way there is lost
inline constexpr KXStatus kSocketOptionFailed = -3616;
inline constexpr KXStatus kWaitTimedOut = -3617;
inline constexpr KXStatus kHostNotFound = -3618;
inline constexpr KXStatus kSocketNameFailed = -3619;
inline constexpr KXStatus kWouldBlock = -3622;
inline constexpr KXStatus kSocketError = -3623;
inline constexpr KXStatus kBadSocketCall = -3625;

// What a socket is opened or accepted with.
inline constexpr uint32_t kSocketBroadcast = 0x4;
inline constexpr uint32_t kSocketNonBlocking = 0x10;
inline constexpr uint32_t kSocketConnect = 0x40;
inline constexpr uint32_t kSocketBind = 0x80;
inline constexpr uint32_t kSocketListen = 0x100;
inline constexpr uint32_t kSocketDatagram = 0x200;
inline constexpr uint32_t kSocketNoDelay = 0x1000;
inline constexpr uint32_t kSocketDelay = 0x2000;

// For KXTCPWait: the first time is the last.
[[nodiscard]] inline KXStatus StopWaiting() { return kWaitTimedOut; }

// Keeps the layer started for its owner.
class SocketLayer {
 public:
  SocketLayer();
  ~SocketLayer();
  SocketLayer(const SocketLayer&) = delete;
  SocketLayer& operator=(const SocketLayer&) = delete;

  const KXStatus status;
};

// Ends the connection in both directions once everything is sent. The socket itself stays, because
// other threads may be using it.
void HangUp(KXTCPHandle socket);
// From now on a receive waits so long for bytes before it gives kWouldBlock, which saves asking
// first whether there are any.
[[nodiscard]] KXStatus SetReceiveWait(KXTCPHandle socket, int milliseconds);

}  // namespace transport

// Counted, also when it fails. Bit 0 of the first call's flags lets small packets leave at once
// where neither the setting nor the socket's own flags decide.
[[nodiscard]] KXStatus KXTCPStartup(uint32_t flags);
void KXTCPCleanup();

// After a failure there is no socket; kWouldBlock is a connection still on its way.
[[nodiscard]] KXStatus KXTCPOpenSocket(uint32_t flags, const KXTCPAddress& address,
                                       KXTCPHandle* socket);
void KXTCPCloseSocket(KXTCPHandle* socket);
[[nodiscard]] KXStatus KXTCPBind(KXTCPHandle socket, const KXTCPAddress& address);
[[nodiscard]] KXStatus KXTCPListen(KXTCPHandle socket);
[[nodiscard]] KXStatus KXTCPConnect(KXTCPHandle socket, const KXTCPAddress& address);
[[nodiscard]] KXStatus KXTCPAccept(KXTCPHandle listening, uint32_t flags, KXTCPHandle* socket,
                                   KXTCPAddress* peer = nullptr);

// Waits until everything is sent. With `sent` it never waits: kWouldBlock when only a part was
// taken. With `more` to come at once, a small packet waits for that.
[[nodiscard]] KXStatus KXTCPSend(KXTCPHandle socket, std::span<const uint8_t> bytes,
                                 size_t* sent = nullptr, bool more = false);
[[nodiscard]] KXStatus KXTCPSendTo(KXTCPHandle socket, std::span<const uint8_t> bytes, size_t* sent,
                                   const KXTCPAddress& address);
// Receives once what is there. kSocketClosed without a report when the other side has ended; a
// signal ends the wait of a blocking socket with kWouldBlock.
[[nodiscard]] KXStatus KXTCPReceiveAvail(KXTCPHandle socket, std::span<uint8_t> buffer,
                                         size_t* length);
[[nodiscard]] KXStatus KXTCPReceiveFromAvail(KXTCPHandle socket, std::span<uint8_t> buffer,
                                             size_t* length, KXTCPAddress* from);
// Fills the buffer, however long it takes.
[[nodiscard]] KXStatus KXTCPReceive(KXTCPHandle socket, std::span<uint8_t> buffer);

// Waits until one of the sockets is as its `events` ask; -1 milliseconds: for ever. `ready` may be
// 0.
[[nodiscard]] KXStatus KXTCPSelect(std::span<pollfd> sockets, int milliseconds, size_t* ready);
// Waits until one socket is as `events` ask. Each time the time has passed it asks `expired`, and
// any answer but 0 ends the wait; without it the wait goes on.
[[nodiscard]] KXStatus KXTCPWait(KXTCPHandle socket, short events, int milliseconds,
                                 const std::function<KXStatus()>& expired = {});

namespace transport {

// The port in "host:port" or "host port", 0 for a host alone. Nothing for "80x" or "99999".
std::optional<uint16_t> PortIn(std::string_view address);

}  // namespace transport

// Reads "host", "host:port" or "host port"; the host is "*" for any address, "localhost", four
// numbers or a name, which is looked up. `name` receives the host's official name, `dotted` the
// four numbers. An address that is not found has all bits set.
[[nodiscard]] KXStatus KXTCPBuildAddress(const std::string& text, KXTCPAddress* address,
                                         std::string* name = nullptr,
                                         std::string* dotted = nullptr);
// The four numbers, and the name by a look-up that may take seconds; empty when there is none. One
// string for both receives "name:numbers".
void KXTCPGetAddress(const KXTCPAddress& address, std::string* dotted, std::string* name = nullptr);
[[nodiscard]] KXStatus KXTCPGetLocalAddress(KXTCPHandle socket, KXTCPAddress* address);
[[nodiscard]] KXStatus KXTCPGetRemoteAddress(KXTCPHandle socket, KXTCPAddress* address);
