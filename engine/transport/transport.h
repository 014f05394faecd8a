// Messages between engine clients and engine servers, in this process ("KXLOCAL:name") or over TCP
// ("KXTCPIP:host:port"), with the same calls and the same results.
//
// A client sends one message and gets any number of replies, until the server's handler returns:
//
//   COMConnect connect{.address = "KXLOCAL:"};
//   RETURN_IF_ERROR(COMDispatch(connect));
//   connection_ = std::move(connect.connection);            // closed when it goes
//   ...
//   return COMDispatch(COMTransact{
//       .connection = connection_.get(), .code = 3003, .parameter = 3, .bytes = request.View(),
//       .reply = [&](COMConnection&, const COMMessage& reply) { return Decode(reply); }});
//
// A server module is a Handler registered for a range of codes:
//
//   KXStatus HKGHandler::HandleMessage(COMConnection& client, const COMMessage& request) {
//     ...
//     return COMDispatch(COMReply{.connection = &client, .code = 3015, .parameter = 3,
//                                 .bytes = answer.View()});
//   }
//
// No lock of the transport is held while a handler, a callback or a destructor runs.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "engine/transport/connection.h"
#include "kernel/types.h"

struct COMApiInfo;
struct COMQuery;
struct COMChange;

struct COMMessage {
  uint32_t code = 0;
  uint32_t parameter = 0;
  std::span<const uint8_t> bytes = {};  // the receiver may read them until it returns
};

// Plain text from a peer that speaks no frames, such as a browser, offered to the handlers that are
// registered from code 2601 on.
struct COMTextOffer {
  enum class Answer { kClaimed = 0, kDeclined = 1, kMore = 3 };

  std::string_view text = {};
  bool first = true;                // of a new request; false for what follows after kMore
  std::shared_ptr<void> data = {};  // the handler's own, kept with the peer
  // Sends to the peer at once.
  std::function<KXStatus(std::string_view text)> send = {};
};

namespace transport {

inline constexpr KXStatus kUnknownTransport = -2451;
inline constexpr KXStatus kNoHandler = -2452;
inline constexpr KXStatus kTransportMissing = -2453;
inline constexpr KXStatus kAlreadyListening = -2454;
inline constexpr KXStatus kNotListening = -2456;
inline constexpr KXStatus kInvalidHandle = -2457;
inline constexpr KXStatus kConnectionLost = -2458;
inline constexpr KXStatus kMalformedMessage = -2460;  // fewer bytes than the message should have
inline constexpr KXStatus kKernelNotStarted = -2461;
inline constexpr KXStatus kNoTransaction = -2462;
inline constexpr KXStatus kCodeMissing = -2463;
inline constexpr KXStatus kClosedInCallback = -2464;
inline constexpr KXStatus kUnknownMessage = -2465;
inline constexpr KXStatus kNoMessage = -2466;
inline constexpr KXStatus kServerOutOfMemory = -2467;
inline constexpr KXStatus kMessageTooLong = -2468;
inline constexpr KXStatus kTooManyConnections = -2470;
inline constexpr KXStatus kOwnConnection = -2471;
inline constexpr KXStatus kTimedOut = -2472;
inline constexpr KXStatus kScanRunning = -2473;
inline constexpr KXStatus kVersionNotSupported = -2474;
inline constexpr KXStatus kEndTransaction = -2479;  // see COMTransact::reply

// Whether the status says that the server cannot be reached, and nothing about the request.
constexpr bool IsConnectionLost(KXStatus status) {
  return status == kConnectionLost || status == kTooManyConnections || status == kTimedOut;
}

// What a server module registers. One message of a connection is handled at a time; messages of
// different connections arrive in different threads at the same time.
class Handler {
 public:
  virtual ~Handler() = default;

  // The status ends the client's transaction and is its result. The request's bytes stay valid
  // until the handler returns. It must not wait for the client it serves.
  [[nodiscard]] virtual KXStatus HandleMessage(COMConnection& client,
                                               const COMMessage& request) = 0;
  // Whether requests of this code change or read what is installed. They wait for disks, for locks
  // and for each other, so the server has a few threads for them alone.
  virtual bool IsUpkeep(uint32_t /*code*/) const { return false; }

  // A claimed text comes to HandleMessage with code 2603; replies of the codes 2601 to 2700 go out
  // as plain text. The offer's `data` is then in the connection's UserData<COMTextOffer>().
  virtual COMTextOffer::Answer OfferText(COMTextOffer& offer);

  // The management interface (management.h). A module takes part by describing itself; only the
  // process that holds the end point can reach these.
  [[nodiscard]] virtual KXStatus DescribeApi(COMApiInfo& info);
  [[nodiscard]] virtual KXStatus Query(COMQuery& query);
  [[nodiscard]] virtual KXStatus Change(COMChange& change);
  // For one connection, while it may be serving a message in another thread: use only what is made
  // for that. Scan says with any status but 0 and -2465 that the connection is to be listed.
  [[nodiscard]] virtual KXStatus Scan(COMConnection& client);
  [[nodiscard]] virtual KXStatus Reset(COMConnection& client);
};

struct Closer {
  void operator()(COMConnection* connection) const;
  void operator()(EndPoint* end_point) const;
};
using OwnedConnection = std::unique_ptr<COMConnection, Closer>;
using OwnedEndPoint = std::unique_ptr<EndPoint, Closer>;

// Lets a caller far above the transport give up on servers that hang, which the time-out of a
// transaction does not notice while they still send probes. As long as it lives, the calling
// thread's transactions over the network ask it at least four times a second; true ends the
// connection with -2472. Of several, each may give up.
class Watch {
 public:
  explicit Watch(std::function<bool()> give_up);
  ~Watch();
  Watch(const Watch&) = delete;
  Watch& operator=(const Watch&) = delete;

  static bool GivesUp();

 private:
  const std::function<bool()> give_up_;
  const Watch* const outer_;
};

}  // namespace transport

// Opens the place where servers are reached.
struct COMOpenEndPoint {
  std::string address = {};
  uint16_t worker_threads = 1;
  uint16_t connections = 65535;        // accepted at the same time
  uint16_t connections_limit = 65535;  // to which the management interface may raise it
  // In process only: handlers run in the client's thread, and every reply reaches the client's
  // callback before the handler goes on.
  bool in_callers_thread = false;
  uint32_t keep_alive = 0;  // milliseconds; 0: no probes and no idle limit
  uint32_t idle_limit = 0;  // milliseconds

  transport::OwnedEndPoint end_point = {};
};
[[nodiscard]] KXStatus COMDispatch(COMOpenEndPoint& request);

// A module registered later answers the codes that it shares with earlier ones. Messages of the
// codes 1 to 4, 98 and 99, which stand for the management calls, reach no module: -2465.
struct COMRegister {
  transport::EndPoint* end_point = nullptr;
  uint32_t first_code = 0;
  uint32_t last_code = 0;
  std::shared_ptr<transport::Handler> handler = {};  // let go when the end point closes
};
[[nodiscard]] KXStatus COMDispatch(const COMRegister& request);

struct COMConnect {
  std::string address = {};
  uint32_t transaction_timeout = 0;  // milliseconds without a sign of the server; 0: 120000
  uint32_t connect_timeout = 0;      // milliseconds; 0: 10000

  transport::OwnedConnection connection = {};
};
[[nodiscard]] KXStatus COMDispatch(COMConnect& request);

// Ends the connection; its owner still frees it. -2464 from inside its own transaction, which then
// ends with the same status.
struct COMClose {
  COMConnection* connection = nullptr;
};
[[nodiscard]] KXStatus COMDispatch(const COMClose& request);

// Looks, without waiting, whether the server of an idle connection is still there; Connected() only
// knows what the last transaction found. -2458, unreported, when it has hung up.
struct COMCheckIdle {
  COMConnection* connection = nullptr;
};
[[nodiscard]] KXStatus COMDispatch(const COMCheckIdle& request);

// Ends all connections and waits until no handler runs; -2464 without waiting when called from one
// of its own handlers.
struct COMCloseEndPoint {
  transport::EndPoint* end_point = nullptr;
};
[[nodiscard]] KXStatus COMDispatch(const COMCloseEndPoint& request);

// A lambda that captures at most two references, or one given by std::ref, needs no memory.
using COMReplyCallback =
    std::function<KXStatus(COMConnection& connection, const COMMessage& reply)>;

// One call of a client. The result is the status of the server's handler or of a lost connection.
// From inside the connection's own transaction it is refused, but with code 0 sends a continuation
// like COMContinue; other threads wait for their turn.
struct COMTransact {
  COMConnection* connection = nullptr;
  uint32_t code = 0;
  uint32_t parameter = 0;
  std::span<const uint8_t> bytes = {};  // unchanged until the call returns
  // Called in the caller's thread for every reply. -2479 ends the transaction at once with 0; other
  // results are ignored.
  COMReplyCallback reply = {};
  // Called before each wait for a server elsewhere; -2479 ends the transaction.
  std::function<KXStatus()> waiting = {};
  // The server answers with plain bytes; they come as replies of code 0 until it hangs up.
  bool raw_replies = false;
  // A handler gives 0 or an error. One that gives a number instead is known to: its callers say
  // where that goes. For all others a result above 0 is no success without a reply, but -2460.
  int32_t* number = nullptr;
};
[[nodiscard]] KXStatus COMDispatch(const COMTransact& request);

// Sends more to the server whose answer is still coming, usually from the reply callback: this is
// how a search is cancelled. -2462 when no transaction runs.
struct COMContinue {
  COMConnection* connection = nullptr;
  std::span<const uint8_t> bytes = {};
  uint32_t parameter = 0;
};
[[nodiscard]] KXStatus COMDispatch(const COMContinue& request);

// Sends one reply from a handler to its client. An error is a reason to stop working for it.
struct COMReply {
  COMConnection* connection = nullptr;
  uint32_t code = 0;
  uint32_t parameter = 0;
  std::span<const uint8_t> bytes = {};
};
[[nodiscard]] KXStatus COMDispatch(const COMReply& request);

// Whether the client has sent something since the handler was called: 0 when it has, -2466 when
// not, another error when it has gone. Never waits for the client, but others get their turn here
// when the handler has worked for a while. So long work calls it some hundred times a second, and
// never with a lock held.
struct COMPoll {
  COMConnection* connection = nullptr;
};
[[nodiscard]] KXStatus COMDispatch(const COMPoll& request);

// Takes the client's next continuation; -2466 when there is none. The bytes stay valid until the
// next call and at most until the handler returns.
struct COMReceive {
  COMConnection* connection = nullptr;

  COMMessage message = {};
};
[[nodiscard]] KXStatus COMDispatch(COMReceive& request);
