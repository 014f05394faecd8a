// The client's end of a connection: one transaction at a time, whose replies reach the caller's
// callback in the caller's thread.
#pragma once

#include <condition_variable>
#include <memory>
#include <string>
#include <thread>

#include "engine/transport/link.h"

namespace transport {

class ClientConnection final : public COMConnection,
                               public std::enable_shared_from_this<ClientConnection> {
 public:
  [[nodiscard]] static KXStatus Open(COMConnect& request);

  ClientConnection(std::string_view prefix, std::string address, uint32_t transaction_timeout);

  uint32_t maxPayload() const override { return link_->MaxPayload(); }
  [[nodiscard]] KXStatus Transact(const COMTransact& request);
  [[nodiscard]] KXStatus Continue(const COMMessage& message);
  [[nodiscard]] KXStatus CheckIdle();
  // The owner's wish. A running transaction keeps the memory to its end.
  [[nodiscard]] KXStatus CloseByOwner();
  void Release();

  // Called by the link, in the thread that is in its Send or Wait. An error means that nobody waits
  // for further replies.
  KXStatus Deliver(const COMMessage& reply);
  void Finish(KXStatus status);
  // Called by anybody: the connection has ended, for this reason.
  void Close(KXStatus reason);

  uint32_t TransactionTimeout() const { return transaction_timeout_; }  // milliseconds
  bool RawReplies() const { return request_ != nullptr && request_->raw_replies; }

 private:
  [[nodiscard]] KXStatus Attach(std::unique_ptr<ClientLink> link);
  [[nodiscard]] KXStatus Run(const COMTransact& request);

  std::unique_ptr<ClientLink> link_;
  std::shared_ptr<ClientConnection> owned_;  // itself, until released
  const uint32_t transaction_timeout_;

  std::condition_variable turn_;
  std::thread::id caller_;  // whose transaction runs

  // Touched only by the thread whose transaction runs.
  const COMTransact* request_ = nullptr;
  bool over_ = false;
  KXStatus result_ = 0;
  // Transactions that the callback ended before their server had: what still comes of them is not
  // for the next one.
  uint32_t unfinished_ = 0;
};

}  // namespace transport
