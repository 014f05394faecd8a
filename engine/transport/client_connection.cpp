/*
 * Carries a client's transactions over a link and lets threads take turns with it. Transact claims
 * the connection through caller_, and Run sends the request and waits until the server finishes, a
 * callback ends it or the connection closes. Meanwhile the link hands in replies through Deliver
 * and the end through Finish. lock_ guards whose turn it is and the closing, but is not held while
 * the link or a callback runs, as these may call back in.
 */
#include "engine/transport/client_connection.h"

#include <algorithm>
#include <utility>

#include "kernel/error.h"

namespace transport {

namespace {

constexpr uint32_t kTransactionTimeout = 120000;
constexpr uint32_t kConnectTimeout = 10000;

uint32_t OrStandard(uint32_t value, uint32_t standard) { return value == 0 ? standard : value; }

constinit thread_local const Watch* innermost_watch = nullptr;

}  // namespace

// Watches form a chain for each thread. The destructor puts the outer one back, so they must end
// in reverse order, in the thread that made them.
Watch::Watch(std::function<bool()> give_up)
    : give_up_(std::move(give_up)), outer_(std::exchange(innermost_watch, this)) {}

Watch::~Watch() { innermost_watch = outer_; }

// Asks from the innermost watch outwards, and one yes is enough. Without a watch the answer is no.
bool Watch::GivesUp() {
  const Watch* watch = innermost_watch;
  while (watch != nullptr && !watch->give_up_()) watch = watch->outer_;
  return watch != nullptr;
}

ClientConnection::ClientConnection(std::string_view prefix, std::string address,
                                   uint32_t transaction_timeout)
    : COMConnection(prefix, std::move(address), 0), transaction_timeout_(transaction_timeout) {}

KXStatus ClientConnection::Open(COMConnect& request) {
  const COMTransport* row = nullptr;
  std::string name;
  RETURN_IF_ERROR(FindTransport(request.address, &row, &name));
  KXAllocating what("Failed to allocate connection");
  auto client = std::make_shared<ClientConnection>(
      row->prefix, name, OrStandard(request.transaction_timeout, kTransactionTimeout));
  std::unique_ptr<ClientLink> link;
  RETURN_IF_ERROR(row->transport().Connect(
      *client, name, OrStandard(request.connect_timeout, kConnectTimeout), &link));
  RETURN_IF_ERROR(client->Attach(std::move(link)));
  // From here the connection owns itself, since the request is given only the bare pointer. Up to
  // here an error frees it together with the local pointer.
  client->owned_ = client;
  request.connection.reset(client.get());
  return 0;
}

// The server may have closed the connection before the client had its link.
KXStatus ClientConnection::Attach(std::unique_ptr<ClientLink> link) {
  std::unique_lock guard(lock_);
  link_ = std::move(link);
  // A Close that came first found no link to close, so that is made up for here. The lock goes
  // first, because a link that calls back into Close would need it again.
  if (!closed_) return 0;
  guard.unlock();
  link_->Close();
  return KXReportError(last_error_);
}

KXStatus ClientConnection::Transact(const COMTransact& request) {
  if (request.bytes.size() > maxPayload()) return KXReportError(kMessageTooLong);
  const std::thread::id caller = std::this_thread::get_id();
  // The callback may let go of the connection.
  const std::shared_ptr<ClientConnection> keep = shared_from_this();
  {
    std::unique_lock guard(lock_);
    if (caller_ == caller) {
      guard.unlock();
      // Code 0 continues the running transaction. A new one would wait below for its own thread to
      // finish, and so forever.
      if (request.code != 0)
        return KXReportError(kNotPossible, "A transaction inside a transaction");
      return Continue({0, request.parameter, request.bytes});
    }
    if (request.code == 0) return KXReportError(kCodeMissing);
    turn_.wait(guard, [&] { return caller_ == std::thread::id(); });
    if (closed_) return KXReportError(last_error_);
    caller_ = caller;
  }
  KXStatus status = kernel::AtDoor([&] { return Run(request); });
  {
    std::lock_guard guard(lock_);
    request_ = nullptr;
    caller_ = {};
    if (!closed_) last_error_ = status;
  }
  turn_.notify_all();  // when the connection has ended, all of them return
  return status;
}

KXStatus ClientConnection::Run(const COMTransact& request) {
  request_ = &request;
  over_ = false;
  result_ = 0;
  // Counted before sending, because the link may call Deliver and Finish from within Send.
  ++unfinished_;
  sent_ += request.bytes.size();
  KXStatus status = kernel::AtDoor([&] {
    return link_->Send({request.code, request.parameter, request.bytes});
  });
  if (status != 0) --unfinished_;
  while (status == 0 && !over_ && Connected()) {
    if (request.waiting && request.waiting() == kEndTransaction) over_ = true;
    if (!over_) status = link_->Wait();
    // Close makes Connected() false, which ends the loop, and the caller gets the reason from
    // LastError.
    if (status == 0 && !over_ && !InProcess() && Watch::GivesUp()) Close(kTimedOut);
  }
  // Plain bytes have no end of their own.
  if (request.raw_replies) unfinished_ = 0;
  if (over_) return result_;
  return KXReportError(Connected() ? status : LastError());
}

KXStatus ClientConnection::Continue(const COMMessage& message) {
  if (message.bytes.size() > maxPayload()) return KXReportError(kMessageTooLong);
  {
    std::lock_guard guard(lock_);
    if (closed_) return last_error_;
    if (caller_ == std::thread::id()) return KXReportError(kNoTransaction);
  }
  sent_ += message.bytes.size();
  return link_->Send(message);
}

KXStatus ClientConnection::CheckIdle() {
  if (Connected() && link_->ServerHungUp()) Close(kConnectionLost);
  return Connected() ? 0 : kConnectionLost;
}

KXStatus ClientConnection::Deliver(const COMMessage& reply) {
  received_ += reply.bytes.size();
  // If a callback ended transaction A early, unfinished_ is still 1 and B makes it 2. A's late
  // replies are dropped here, A's Finish brings it down to 1, and from then on replies reach B's
  // callback.
  if (unfinished_ > 1) return 0;
  if (over_ || !Connected()) return kConnectionLost;
  if (!request_->reply) return 0;
  try {
    if (request_->reply(*this, reply) == kEndTransaction) over_ = true;
  } catch (const std::bad_alloc&) {
    over_ = true;
    result_ = kernel::ReportOutOfMemory();
  }
  return 0;
}

void ClientConnection::Finish(KXStatus status) {
  if (unfinished_ == 0 || --unfinished_ > 0 || over_ || !Connected()) return;
  over_ = true;
  // A status above 0 is a number, not an error: 7 gives result 0 and number 7, while -3 gives
  // result -3 and number 0.
  result_ = std::min(status, 0);
  if (request_->number != nullptr) {
    *request_->number = std::max(status, 0);
  } else if (status > 0) {
    result_ = KXReportError(kMalformedMessage, "A result above 0");
  }
}

void ClientConnection::Close(KXStatus reason) {
  ClientLink* link;
  {
    std::lock_guard guard(lock_);
    if (closed_) return;
    // Stored before closed_, so that a thread which finds Connected() false also reads the reason.
    // The first reason stays, as later calls return above.
    last_error_ = reason;
    closed_ = true;
    link = link_.get();
  }
  if (link != nullptr) link->Close();
}

KXStatus ClientConnection::CloseByOwner() {
  bool in_transaction;
  {
    std::lock_guard guard(lock_);
    in_transaction = caller_ == std::this_thread::get_id();
  }
  Close(in_transaction ? kClosedInCallback : kConnectionLost);
  return in_transaction ? KXReportError(kClosedInCallback) : 0;
}

void ClientConnection::Release() {
  // Ends the self-ownership but keeps the object alive until CloseByOwner has returned. A running
  // Transact holds a pointer of its own.
  const std::shared_ptr<ClientConnection> keep = std::move(owned_);
  (void)CloseByOwner();
}

}  // namespace transport
