// The door of the transport: every request is checked here for what all have in common and handed
// to the connection or end point that it names.
#include "engine/transport/transport.h"

#include <mutex>
#include <type_traits>

#include "engine/transport/client_connection.h"
#include "engine/transport/end_point.h"
#include "engine/transport/served_connection.h"
#include "kernel/error.h"
#include "kernel/logs/engine_log.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"
#include "kernel/text/text.h"

namespace transport {

namespace {

// Searched from the top. A null transport marks a prefix that is known but cannot be used:
// "KXMQ:test" gives -2453, while "nonsense" matches no row and gives -2451.
constexpr COMTransport kTransports[] = {
    {kLocalPrefix, LocalTransport},
    {"KXTCPIP:", TcpTransport},
    {"KXAPPC:", nullptr},
    {"KXMQ:", nullptr},
    {"KXSPX:", nullptr},
};

// The trace travels as a normal reply under the given code, with parameter 0. So the pointer has
// to be the server's end of a connection; On turns a client's end away with -2457.
KXStatus SendTrace(void* connection, uint32_t code, uint32_t, const void* data, uint32_t length) {
  return COMDispatch(COMReply{.connection = static_cast<COMConnection*>(connection),
                              .code = code,
                              .bytes = {static_cast<const uint8_t*>(data), length}});
}

// Makes the module known to the kernel at its first use.
KXStatus Begin() {
  static std::once_flag once;
  // Threads that come here together wait until the first has finished, so none goes on before
  // SendTrace is in place.
  std::call_once(once, [] {
    KXRegisterLibrary("KXCOMLD", "1.01", "1.271-");
    KXRegisterLibrary("KXACCLD", "2.40", "1.75-");
    KXELG_SetSender(SendTrace);
  });
  // Runs at each opening and connecting, not just the first; an error here ends the request before
  // an end point or a connection is made.
  return KXAuditLogStart(nullptr);
}

// Runs a request on the client's or the server's end of a connection, whichever it needs.
template <typename End, typename Body>
KXStatus On(COMConnection* connection, Body&& body) {
  constexpr bool kServed = std::is_same_v<End, ServedConnection>;
  // Asked first, so without a started kernel even a null connection gives -2461.
  if (KXStartCount() == 0) return KXReportError(kKernelNotStarted);
  // AcceptedBy is null on the client's end, and this comparison is what makes the cast below
  // valid. A COMReply on a client's end compares false with true and gets -2457, as a null pointer
  // does.
  if (connection == nullptr || (connection->AcceptedBy() != nullptr) != kServed) {
    return KXReportError(kInvalidHandle);
  }
  return kernel::AtDoor([&] { return body(static_cast<End&>(*connection)); });
}

}  // namespace

// Case does not matter in the prefix, and the rest is passed on as written: "kxtcpip:host:5000"
// gives the row of TCP and "host:5000". After a failure row and rest are unchanged.
KXStatus FindTransport(const std::string& address, const COMTransport** row, std::string* rest) {
  for (const COMTransport& candidate : kTransports) {
    if (!kernel::StartsWithNoCase(address, candidate.prefix)) continue;
    if (candidate.transport == nullptr) return KXReportError(kTransportMissing, address.c_str());
    *row = &candidate;
    *rest = address.substr(candidate.prefix.size());
    return 0;
  }
  return KXReportError(kUnknownTransport, address.c_str());
}

// What a module gets that overrides none of these: plain text is declined, and the management
// calls end with -2465, which for Scan means that the connection is not listed.
COMTextOffer::Answer Handler::OfferText(COMTextOffer&) { return COMTextOffer::Answer::kDeclined; }
KXStatus Handler::DescribeApi(COMApiInfo&) { return kUnknownMessage; }
KXStatus Handler::Query(COMQuery&) { return kUnknownMessage; }
KXStatus Handler::Change(COMChange&) { return kUnknownMessage; }
KXStatus Handler::Scan(COMConnection&) { return kUnknownMessage; }
KXStatus Handler::Reset(COMConnection&) { return kUnknownMessage; }

// Owners may close after the kernel has stopped.
void Closer::operator()(COMConnection* connection) const {
  // The cast is not checked, so an OwnedConnection may hold nothing but a client's end, as
  // COMConnect gives it.
  static_cast<ClientConnection*>(connection)->Release();
}
void Closer::operator()(EndPoint* end_point) const { end_point->Release(); }

}  // namespace transport

using transport::ClientConnection;
using transport::EndPoint;
using transport::ServedConnection;

// There is no handle yet that On could check, so the kernel's start is checked here. The request
// is not const because it carries the new end point back.
KXStatus COMDispatch(COMOpenEndPoint& request) {
  if (KXStartCount() == 0) return KXReportError(transport::kKernelNotStarted);
  return kernel::AtDoor([&] {
    KXStatus status = transport::Begin();
    return status != 0 ? status : EndPoint::Open(request);
  });
}

KXStatus COMDispatch(COMConnect& request) {
  if (KXStartCount() == 0) return KXReportError(transport::kKernelNotStarted);
  return kernel::AtDoor([&] {
    KXStatus status = transport::Begin();
    return status != 0 ? status : ClientConnection::Open(request);
  });
}

KXStatus COMDispatch(const COMRegister& request) {
  return transport::AtEndPoint(request.end_point,
                               [&](EndPoint& end_point) { return end_point.Register(request); });
}

KXStatus COMDispatch(const COMCloseEndPoint& request) {
  return transport::AtEndPoint(request.end_point,
                               [](EndPoint& end_point) { return end_point.Close(); });
}

KXStatus COMDispatch(const COMClose& request) {
  // Both ends can be closed with this request. The server's end is closed directly; a client's end
  // and null go through On, which answers null with -2457 while the kernel runs.
  if (request.connection != nullptr && request.connection->AcceptedBy() != nullptr) {
    static_cast<ServedConnection*>(request.connection)->Close();
    return 0;
  }
  return transport::On<ClientConnection>(
      request.connection, [](ClientConnection& client) { return client.CloseByOwner(); });
}

KXStatus COMDispatch(const COMCheckIdle& request) {
  return transport::On<ClientConnection>(
      request.connection, [](ClientConnection& client) { return client.CheckIdle(); });
}

KXStatus COMDispatch(const COMTransact& request) {
  return transport::On<ClientConnection>(
      request.connection, [&](ClientConnection& client) { return client.Transact(request); });
}

KXStatus COMDispatch(const COMContinue& request) {
  return transport::On<ClientConnection>(request.connection, [&](ClientConnection& client) {
    // Code 0 marks a continuation; COMContinue has no code of its own to give.
    return client.Continue({0, request.parameter, request.bytes});
  });
}

KXStatus COMDispatch(const COMReply& request) {
  return transport::On<ServedConnection>(request.connection, [&](ServedConnection& served) {
    return served.Reply({request.code, request.parameter, request.bytes});
  });
}

KXStatus COMDispatch(const COMPoll& request) {
  return transport::On<ServedConnection>(request.connection,
                                         [](ServedConnection& served) { return served.Poll(); });
}

KXStatus COMDispatch(COMReceive& request) {
  return transport::On<ServedConnection>(request.connection, [&](ServedConnection& served) {
    return served.Receive(&request.message);
  });
}
