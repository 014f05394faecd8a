// The server's end of a connection: what the client has sent waits here until a handler runs for
// it, one message at a time.
#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "engine/transport/link.h"
#include "engine/transport/message_store.h"
#include "engine/transport/recent_work.h"
#include "kernel/error_notes.h"
#include "kernel/files/mapped_file.h"

namespace transport {

class ServedConnection final : public COMConnection,
                               public std::enable_shared_from_this<ServedConnection> {
 public:
  // With `text_handler` the connection serves one plain text, which only this handler answers.
  // All connections from one host share the work of that host.
  ServedConnection(std::shared_ptr<EndPoint> end_point, std::unique_ptr<ServerLink> link,
                   std::string_view prefix, std::string address, uint32_t number,
                   std::shared_ptr<RecentWork> work_of_host, std::shared_ptr<Handler> text_handler);
  ~ServedConnection() override;

  uint32_t maxPayload() const override { return link_->MaxPayload(); }
  EndPoint* AcceptedBy() const override { return end_point_.get(); }
  int64_t AskedAt() const override;
  Handler* TextHandler() const { return text_handler_.get(); }

  // For links. A message is stored, and a server thread called for it unless the client's last one
  // is still in work; -2468 when too much waits already.
  [[nodiscard]] KXStatus Arrived(const COMMessage& message);
  // Requests of a client that does not read its answers are held back until this is called, so
  // that it costs neither a server thread nor ever more memory.
  void OutputLeft();
  // Has the message handled before it returns.
  [[nodiscard]] KXStatus Serve(const COMMessage& message);
  // The client has gone or is sent away. A running handler learns it from its next reply.
  void Close(KXStatus reason = kConnectionLost);

  // For server threads: has the next request handled, or answers it with the error given.
  void ServeNext(KXStatus refusal = 0);
  // Among those who wait whoever is due first has the next turn. That is when he asked, but later
  // by what he and his host have been for the server lately.
  int64_t DueAt() const { return due_at_; }
  // Used by ServerThreads: those who wait behind this one.
  struct Behind {
    std::shared_ptr<ServedConnection> first, second;
    uint32_t shortest = 1;  // way to one without a second
  } behind;
  // Whether its client sends requests without waiting for their answers, which ours never do, or
  // has lately sent a dear one, or his host keeps the server from others. Those then have turns
  // that it cannot take.
  bool AsksForMuch() const;

  size_t Held() const;  // bytes of requests that wait

  // For the handler.
  [[nodiscard]] KXStatus Reply(const COMMessage& reply);
  [[nodiscard]] KXStatus Poll();
  [[nodiscard]] KXStatus Receive(COMMessage* message);

 private:
  enum class State { kIdle, kQueued, kBusy };

  [[nodiscard]] KXStatus Handle(const COMMessage& request);
  void Note(KXStatus failure, std::vector<kernel::ReportedError> errors);
  void Answer(KXStatus status);
  void LetOthersGoFirst();  // when the handler has had its turn
  // Counts what the thread has worked since it last counted.
  void CountWork(int64_t longest);
  int64_t Delay() const;
  // With the lock held: the code of the request that the caller must now have queued; 0 for none.
  uint32_t QueueNext();
  void EndWork();
  void Leave();

  const std::shared_ptr<EndPoint> end_point_;
  const std::unique_ptr<ServerLink> link_;
  const std::shared_ptr<Handler> text_handler_;

  State state_ = State::kIdle;
  std::atomic<bool> sends_ahead_ = false;
  std::atomic<int64_t> was_dear_until_ = 0;
  // By the processor time of the handler's thread; 0 before it first looks for its client.
  std::atomic<int64_t> turn_ends_ = 0;
  std::atomic<int64_t> turn_may_end_ = 0;  // by the clock: not sooner
  std::atomic<uint32_t> replies_ = 0;      // to the request that is being handled
  std::atomic<int64_t> asked_at_ = 0;      // stays 0 where nothing waits, in the caller's thread
  std::atomic<int64_t> due_at_ = 0;
  RecentWork work_;
  const std::shared_ptr<RecentWork> work_of_host_;
  MessageStore store_;
  StoredMessage request_;       // read by the handler
  StoredMessage continuation_;  // likewise
  kernel::FilesInUse files_;    // likewise, and its servers
};

}  // namespace transport
