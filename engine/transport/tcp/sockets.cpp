#include "engine/transport/tcp/sockets.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <mutex>

#include "engine/transport/tcp/socket_trace.h"
#include "engine/transport/tcp/source_ports.h"
#include "engine/transport/transport_texts.h"
#include "kernel/date.h"
#include "kernel/error.h"
#include "kernel/ini/ini.h"
#include "kernel/lasting.h"
#include "kernel/logs/log.h"
#include "kernel/program/chains.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"
#include "kernel/text/text.h"

namespace transport {

namespace {

const KXModuleTexts kModuleTexts(MessageText);

constexpr struct {
  KXStatus status;
  std::array<int, 12> errors;
} kErrors[] = {
    {kBadSocketCall, {EINVAL, EDESTADDRREQ, EPROTOTYPE, ENOPROTOOPT, EPROTONOSUPPORT}},
    // Where a call that a signal has interrupted is not made again, its caller does that.
    {kWouldBlock, {EAGAIN, EINPROGRESS, EALREADY, EINTR}},
    {kSocketClosed,
     {EPIPE, ENOTSOCK, ENETDOWN, ENETUNREACH, ENETRESET, ECONNABORTED, ECONNRESET, ENOTCONN,
      ESHUTDOWN, ETIMEDOUT, EHOSTDOWN, EHOSTUNREACH}},
    {kTooLargeToSend, {EMSGSIZE}},
    {kPortInUse, {EADDRINUSE}},
    {kAddressNotFound, {EADDRNOTAVAIL}},
    {kConnectRefused, {ECONNREFUSED}},
};

// A call as reports name it, and its code for errors that the map does not know.
struct Call {
  const char* name;
  KXStatus failure;
};
constexpr Call kCreating = {"Creating socket", kCreateSocketFailed};
constexpr Call kBinding = {"Binding socket", kBindFailed};
constexpr Call kListening = {"Setting socket to listen", kListenFailed};
constexpr Call kConnecting = {"Connecting socket", kConnectFailed};
constexpr Call kAccepting = {"Accepting new socket", kAcceptFailed};
constexpr Call kSending = {"Send", kSendFailed};
constexpr Call kSendingTo = {"SendTo", kSendFailed};
constexpr Call kReceiving = {"RecvAvail", kReceiveFailed};
constexpr Call kReceivingFrom = {"RecvFromAvail", kReceiveFailed};
constexpr Call kSettingOption = {"Setting socket option", kSocketOptionFailed};
constexpr Call kSelecting = {"Select", kSelectFailed};
constexpr Call kNamingLocal = {"Retrieving local socket name", kSocketNameFailed};
constexpr Call kNamingRemote = {"Retrieving remote socket name", kSocketNameFailed};

// Maps and reports what the last system call of this thread has left in errno.
KXStatus Failed(const Call& call) {
  const int error = errno;
  KXStatus status = kSocketError;
  for (const auto& known : kErrors) {
    if (std::ranges::count(known.errors, error) > 0) status = known.status;
  }
  if (status == kWouldBlock) return status;
  KXReportError(status, call.name);
  if (status != kSocketError) return status;
  Trace(kComponentTcpSocket, "!%s failed", call.name);
  return KXReportError(call.failure, std::to_string(error).c_str());
}

// System calls that a signal has interrupted are made again.
template <typename SystemCall>
auto Repeat(SystemCall call) {
  auto result = call();
  while (result < 0 && errno == EINTR) result = call();
  return result;
}

struct Layer {
  std::mutex lock;
  uint32_t starts = 0;
  KXCounterNode counter;
  std::atomic<bool> no_delay_set = false;  // by the configuration
  std::atomic<bool> no_delay = false;
};
Layer& TheLayer() { return kernel::OfProcess<Layer>(); }

KXStatus ReadSettings(uint32_t flags) {
  KXIni settings;
  if (KXStatus status = kernel::LogSettings(nullptr, &settings); status < 0) return status;
  const char* section = KXKernelSection();
  const int32_t logging = KXIniGetLong(settings, section, "NetLogging", 0);
  const bool with_bytes = (logging & 7) != 0;
  if (with_bytes || (logging & 16) != 0) {
    KXComponentSetLevel(kComponentTcpSend, with_bytes ? 3 : 2);
    KXComponentSetLevel(kComponentTcpReceive, with_bytes ? 3 : 2);
  }
  if ((logging & 8) != 0) KXComponentSetLevel(kComponentTcpSocket, 2);
  if ((logging & 32) != 0) KXComponentSetLevel(kComponentTcpHostNames, 2);
  SetTraceLimit(static_cast<uint32_t>(KXIniGetLong(settings, section, "NetLogLimit", 0)));

  const std::string no_delay = kernel::IniValue(settings, section, "SocketTcpNoDelay");
  TheLayer().no_delay_set = !no_delay.empty();
  TheLayer().no_delay = no_delay.empty() ? (flags & 1) != 0 : kernel::IsTrue(no_delay);
  SetSourcePorts(kernel::IniValue(settings, section, "KXTCPSourceAddress"));
  return 0;
}

sockaddr_in SystemAddress(const KXTCPAddress& address) {
  sockaddr_in system = {};
  system.sin_family = AF_INET;
  system.sin_addr.s_addr = address.host;
  system.sin_port = htons(address.port);
  return system;
}

KXTCPAddress FromSystem(const sockaddr_in& system) {
  return {system.sin_addr.s_addr, ntohs(system.sin_port)};
}

KXStatus Set(KXTCPHandle socket, int level, int option, bool on) {
  const int value = on ? 1 : 0;
  return setsockopt(socket, level, option, &value, sizeof value) == 0 ? 0 : Failed(kSettingOption);
}

bool NoDelay(uint32_t flags) {
  const bool asked = (flags & (kSocketNoDelay | kSocketDelay)) != 0;
  if (TheLayer().no_delay_set || !asked) return TheLayer().no_delay;
  return (flags & kSocketDelay) == 0;
}

KXStatus SetOptions(KXTCPHandle socket, uint32_t flags) {
  KXStatus status = 0;
  if ((flags & kSocketDatagram) == 0)
    status = Set(socket, IPPROTO_TCP, TCP_NODELAY, NoDelay(flags));
  if (status == 0 && (flags & kSocketBroadcast) != 0) {
    status = Set(socket, SOL_SOCKET, SO_BROADCAST, true);
  }
  // A server that starts again finds its port free, whatever is left of old connections.
  if (status == 0 && (flags & kSocketListen) != 0) {
    status = Set(socket, SOL_SOCKET, SO_REUSEADDR, true);
  }
  return status;
}

int SystemFlags(uint32_t flags) {
  return SOCK_CLOEXEC | ((flags & kSocketNonBlocking) != 0 ? SOCK_NONBLOCK : 0);
}

KXStatus SendSome(KXTCPHandle socket, std::span<const uint8_t> bytes, size_t* sent, int flags,
                  const KXTCPAddress* to) {
  sockaddr_in address = {};
  if (to != nullptr) address = SystemAddress(*to);
  const auto* target = to == nullptr ? nullptr : reinterpret_cast<const sockaddr*>(&address);
  const socklen_t target_size = to == nullptr ? 0 : sizeof address;
  const ssize_t count = Repeat([&] {
    return sendto(socket, bytes.data(), bytes.size(), flags | MSG_NOSIGNAL | MSG_DONTWAIT, target,
                  target_size);
  });
  *sent = count < 0 ? 0 : static_cast<size_t>(count);
  if (count < 0) return Failed(to == nullptr ? kSending : kSendingTo);
  return *sent < bytes.size() ? kWouldBlock : 0;
}

// With `sent` once, else until all is sent.
KXStatus SendAll(KXTCPHandle socket, std::span<const uint8_t> bytes, size_t* sent, int flags,
                 const KXTCPAddress* to) {
  size_t done = 0;
  KXStatus status = SendSome(socket, bytes, &done, flags, to);
  while (status == kWouldBlock && sent == nullptr) {
    status = KXTCPWait(socket, POLLOUT, -1);
    size_t count = 0;
    if (status == 0) status = SendSome(socket, bytes.subspan(done), &count, flags, to);
    done += count;
  }
  if (sent != nullptr) *sent = done;
  Trace(kComponentTcpSend, "!KXTCPSend%s %i (%zu) = (%zu) %i", to == nullptr ? "" : "To", socket,
        bytes.size(), done, status);
  TraceBytes(kComponentTcpSend, bytes.first(done));
  return status;
}

KXStatus ReceiveSome(KXTCPHandle socket, std::span<uint8_t> buffer, size_t* length,
                     KXTCPAddress* from) {
  sockaddr_in address = {};
  socklen_t size = sizeof address;
  // Not made again after a signal, which would make the time of SetReceiveWait begin again.
  const ssize_t count = from == nullptr ? recv(socket, buffer.data(), buffer.size(), 0)
                                        : recvfrom(socket, buffer.data(), buffer.size(), 0,
                                                   reinterpret_cast<sockaddr*>(&address), &size);
  *length = count < 0 ? 0 : static_cast<size_t>(count);
  KXStatus status = 0;
  if (count < 0) {
    status = Failed(from == nullptr ? kReceiving : kReceivingFrom);
  } else if (count == 0 && from == nullptr && !buffer.empty()) {
    status = kSocketClosed;
  }
  if (from != nullptr) *from = FromSystem(address);
  Trace(kComponentTcpReceive, "!KXTCPReceive%sAvail %i (%zu) = %i (%zu)",
        from == nullptr ? "" : "From", socket, buffer.size(), status, *length);
  TraceBytes(kComponentTcpReceive, buffer.first(*length));
  return status;
}

// getsockname or getpeername.
using AddressCall = int (*)(int, sockaddr*, socklen_t*);
KXStatus AddressOf(KXTCPHandle socket, AddressCall ask, const Call& call, KXTCPAddress* address) {
  sockaddr_in system = {};
  socklen_t size = sizeof system;
  if (ask(socket, reinterpret_cast<sockaddr*>(&system), &size) != 0) return Failed(call);
  *address = FromSystem(system);
  return 0;
}

}  // namespace

SocketLayer::SocketLayer() : status(KXTCPStartup(1)) {}
SocketLayer::~SocketLayer() { KXTCPCleanup(); }

void HangUp(KXTCPHandle socket) { shutdown(socket, SHUT_RDWR); }

KXStatus SetReceiveWait(KXTCPHandle socket, int milliseconds) {
  const timeval wait = {milliseconds / 1000, milliseconds % 1000 * 1000};
  int non_blocking = 0;
  const bool set = setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &wait, sizeof wait) == 0 &&
                   ioctl(socket, FIONBIO, &non_blocking) == 0;
  return set ? 0 : Failed(kSettingOption);
}

}  // namespace transport

using namespace transport;

KXStatus KXTCPStartup(uint32_t flags) {
  Layer& layer = TheLayer();
  std::lock_guard guard(layer.lock);
  layer.counter.value = ++layer.starts;
  if (layer.starts > 1) return 0;
  KXRegisterLibrary("KXTCPLF", "1.01", "1.120-");
  KXCounterRegister(layer.counter, "KXTCP library instances");
  const KXStatus status = kernel::AtDoor([&] { return ReadSettings(flags); });
  return status != 0 ? status : KXAuditLogStart(nullptr);
}

void KXTCPCleanup() {
  Layer& layer = TheLayer();
  std::lock_guard guard(layer.lock);
  if (layer.starts > 0) layer.counter.value = --layer.starts;
}

KXStatus KXTCPOpenSocket(uint32_t flags, const KXTCPAddress& address, KXTCPHandle* socket) {
  const int type = (flags & kSocketDatagram) != 0 ? SOCK_DGRAM : SOCK_STREAM;
  *socket = ::socket(AF_INET, type | SystemFlags(flags), 0);
  KXStatus status = *socket < 0 ? Failed(kCreating) : 0;
  if (status == 0) status = SetOptions(*socket, flags);
  if (status == 0 && (flags & kSocketBind) != 0) status = KXTCPBind(*socket, address);
  if (status == 0 && (flags & kSocketListen) != 0) status = KXTCPListen(*socket);
  if (status == 0 && (flags & kSocketConnect) != 0) status = KXTCPConnect(*socket, address);
  Trace(kComponentTcpSocket, "!KXTCPOpenSocket (%x) = %i : %i", flags, status, *socket);
  if (status != 0 && (flags & kSocketListen) != 0) {
    KXEventLogReport(kernel::Format("Unable to bind to Port %d (%s). Is Zim Web already running?\n",
                                    address.port, KXErrorText(status))
                         .c_str(),
                     true);
  }
  if (status != 0 && status != kWouldBlock) KXTCPCloseSocket(socket);
  return status;
}

void KXTCPCloseSocket(KXTCPHandle* socket) {
  if (*socket < 0) return;
  Trace(kComponentTcpSocket, "!KXTCPCloseSocket %i", *socket);
  shutdown(*socket, SHUT_RDWR);
  close(*socket);
  *socket = -1;
}

KXStatus KXTCPBind(KXTCPHandle socket, const KXTCPAddress& address) {
  const sockaddr_in system = SystemAddress(address);
  const int result = bind(socket, reinterpret_cast<const sockaddr*>(&system), sizeof system);
  const KXStatus status = result == 0 ? 0 : Failed(kBinding);
  Trace(kComponentTcpSocket, "!KXTCPBind %i = %i", socket, status);
  return status;
}

KXStatus KXTCPListen(KXTCPHandle socket) {
  const KXStatus status = listen(socket, SOMAXCONN) == 0 ? 0 : Failed(kListening);
  Trace(kComponentTcpSocket, "!KXTCPListen %i = %i", socket, status);
  return status;
}

KXStatus KXTCPConnect(KXTCPHandle socket, const KXTCPAddress& address) {
  const sockaddr_in system = SystemAddress(address);
  const int result = connect(socket, reinterpret_cast<const sockaddr*>(&system), sizeof system);
  const KXStatus status = result == 0 ? 0 : Failed(kConnecting);
  Trace(kComponentTcpSocket, "!KXTCPConnect %i = %i", socket, status);
  return status;
}

KXStatus KXTCPAccept(KXTCPHandle listening, uint32_t flags, KXTCPHandle* socket,
                     KXTCPAddress* peer) {
  sockaddr_in address = {};
  socklen_t size = sizeof address;
  Trace(kComponentTcpSocket, "!KXTCPAccept %i (start)", listening);
  *socket = Repeat([&] {
    return accept4(listening, reinterpret_cast<sockaddr*>(&address), &size, SystemFlags(flags));
  });
  const KXStatus status = *socket < 0 ? Failed(kAccepting) : SetOptions(*socket, flags);
  if (status != 0) KXTCPCloseSocket(socket);
  if (peer != nullptr) *peer = FromSystem(address);
  Trace(kComponentTcpSocket, "!KXTCPAccept %i = %i : %i", listening, status, *socket);
  return status;
}

KXStatus KXTCPSend(KXTCPHandle socket, std::span<const uint8_t> bytes, size_t* sent, bool more) {
  return SendAll(socket, bytes, sent, more ? MSG_MORE : 0, nullptr);
}

KXStatus KXTCPSendTo(KXTCPHandle socket, std::span<const uint8_t> bytes, size_t* sent,
                     const KXTCPAddress& address) {
  return SendAll(socket, bytes, sent, 0, &address);
}

KXStatus KXTCPReceiveAvail(KXTCPHandle socket, std::span<uint8_t> buffer, size_t* length) {
  return ReceiveSome(socket, buffer, length, nullptr);
}

KXStatus KXTCPReceiveFromAvail(KXTCPHandle socket, std::span<uint8_t> buffer, size_t* length,
                               KXTCPAddress* from) {
  return ReceiveSome(socket, buffer, length, from);
}

KXStatus KXTCPReceive(KXTCPHandle socket, std::span<uint8_t> buffer) {
  KXStatus status = 0;
  size_t done = 0;
  while (status == 0 && done < buffer.size()) {
    size_t length = 0;
    status = KXTCPReceiveAvail(socket, buffer.subspan(done), &length);
    done += length;
    if (status == kWouldBlock) status = KXTCPWait(socket, POLLIN, -1);
  }
  Trace(kComponentTcpReceive, "!KXTCPReceive %i (%zu) = %i (%zu)", socket, buffer.size(), status,
        done);
  return status;
}

KXStatus KXTCPSelect(std::span<pollfd> sockets, int milliseconds, size_t* ready) {
  if (TraceWaits()) Trace(kComponentTcpSocket, "!KXTCPSelect (start)");
  // Signals must not make the time begin again.
  const int64_t end = kernel::SteadyMilliseconds() + milliseconds;
  int count = poll(sockets.data(), sockets.size(), milliseconds);
  while (count < 0 && errno == EINTR) {
    const int64_t left = std::max<int64_t>(end - kernel::SteadyMilliseconds(), 0);
    count = poll(sockets.data(), sockets.size(), milliseconds < 0 ? -1 : static_cast<int>(left));
  }
  *ready = count < 0 ? 0 : static_cast<size_t>(count);
  const KXStatus status = count < 0 ? Failed(kSelecting) : 0;
  if (TraceWaits()) Trace(kComponentTcpSocket, "!KXTCPSelect = %i", status);
  return status;
}

KXStatus KXTCPWait(KXTCPHandle socket, short events, int milliseconds,
                   const std::function<KXStatus()>& expired) {
  if (TraceWaits()) Trace(kComponentTcpSocket, "!KXTCPWait %i (start)", socket);
  pollfd watched = {socket, events, 0};
  size_t ready = 0;
  KXStatus status = 0;
  while (status == 0 && ready == 0) {
    status = KXTCPSelect({&watched, 1}, milliseconds, &ready);
    if (status == 0 && ready == 0 && expired) status = expired();
  }
  Trace(kComponentTcpSocket, "!KXTCPWait %i = %i", socket, status);
  return status;
}

KXStatus KXTCPGetLocalAddress(KXTCPHandle socket, KXTCPAddress* address) {
  return AddressOf(socket, getsockname, kNamingLocal, address);
}

KXStatus KXTCPGetRemoteAddress(KXTCPHandle socket, KXTCPAddress* address) {
  return AddressOf(socket, getpeername, kNamingRemote, address);
}
