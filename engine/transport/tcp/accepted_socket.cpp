#include "engine/transport/tcp/accepted_socket.h"

#include <algorithm>
#include <utility>

#include "engine/transport/end_point.h"
#include "engine/transport/served_connection.h"
#include "engine/transport/tcp/tcp_server.h"
#include "kernel/date.h"
#include "kernel/error.h"

namespace transport {

namespace {

constexpr int kReceivesInARow = 16;  // then it is the turn of others
// For so long a client that reads nothing can keep a handler from others: as long as clients
// usually bear with a silent server.
constexpr int kLongestStall = 120000;  // milliseconds

class FramedLink final : public ServerLink {
 public:
  explicit FramedLink(std::shared_ptr<AcceptedSocket> socket) : socket_(std::move(socket)) {}
  uint32_t MaxPayload() const override { return kLongestPayload; }
  KXStatus Send(const COMMessage& reply) override { return socket_->Reply(reply); }
  KXStatus Finish(KXStatus status) override { return socket_->Finish(status); }
  bool Backlogged() const override { return socket_->Backlogged(); }
  void Close() override { socket_->Leave(); }

 private:
  const std::shared_ptr<AcceptedSocket> socket_;
};

}  // namespace

AcceptedSocket::AcceptedSocket(std::shared_ptr<TcpServer> server, uint64_t number,
                               KXTCPHandle socket, const KXTCPAddress& address)
    : server_(std::move(server)),
      number_(number),
      address_(address),
      socket_(socket),
      accepted_at_(kernel::SteadyMilliseconds()),
      last_traffic_(accepted_at_) {}

void AcceptedSocket::Changed(bool ended) {
  const KXStatus status = kernel::AtDoor([&] {
    if (socket_.Blocked()) {
      Heard();
      if (socket_.Continue() != 0) return kConnectionLost;
    }
    if (unanswered_ > 0) ReleaseHeldRequests();
    return leaving_ && !socket_.Blocked() ? kConnectionLost : Receive(ended);
  });
  if (status != 0) End(status);
}

KXStatus AcceptedSocket::Receive(bool ended) {
  for (int i = 0; i < kReceivesInARow; ++i) {
    // What is left unread makes the system reset the connection, so a sender learns of the end at
    // once. Were it read after hanging up, the sender would wait minutes for room.
    if (ended_) return 0;
    // The event that tells of room for the output leads here again.
    if (paused_ || (unanswered_ > 1 && Backlogged())) return 0;
    bool drained = false;
    const KXStatus status = socket_.Receive(&drained);
    if (status == kWouldBlock) return 0;
    if (status != 0) {
      // Whoever has sent a text may still read the answer.
      if (text_ == nullptr) return kConnectionLost;
      Leave();
      return 0;
    }
    Heard();
    Take();
    if (drained && !ended) return 0;
  }
  return server_->WatchAgain(*this);
}

void AcceptedSocket::ReleaseHeldRequests() {
  std::unique_lock guard(lock_);
  const std::shared_ptr<ServedConnection> connection = connection_;
  guard.unlock();
  if (connection != nullptr) connection->OutputLeft();
}

void AcceptedSocket::Take() {
  if (text_ != nullptr) return text_->Add(socket_.TakeText());
  for (;;) {
    const Frame frame = socket_.Next();
    switch (frame.kind) {
      case Frame::Kind::kIncomplete:
        socket_.Rest();
        if (unanswered_ == 0) SendHeldBack();
        return;
      case Frame::Kind::kMessage:
        Arrived(frame.message);
        break;
      case Frame::Kind::kTooLong:
        // While a handler is at work, a result would be taken for its own.
        if (frame.message.code != 0 && unanswered_ == 0) {
          Checked(socket_.SendResult(kMessageTooLong));
        }
        break;
      case Frame::Kind::kText:
        text_ = std::make_unique<TextSource>(*this);
        return text_->Add(socket_.TakeText());
      case Frame::Kind::kInvalid:
        return End(kConnectionLost);
      default:
        break;
    }
  }
}

void AcceptedSocket::Arrived(const COMMessage& message) {
  std::shared_ptr<ServedConnection> connection;
  {
    std::lock_guard guard(lock_);
    if (ended_ || leaving_) return;
    connection = connection_;
  }
  if (connection == nullptr) {
    const KXStatus status =
        Connect(std::make_unique<FramedLink>(shared_from_this()), nullptr, &connection);
    if (status == kNotListening) return End(kConnectionLost);
    if (status != 0) {
      // The other side may try again.
      Checked(socket_.SendRefusal());
      return;
    }
    framed_ = true;
    server_->Names().Add(connection, address_);
  }
  if (message.code != 0) ++unanswered_;
  const KXStatus status = connection->Arrived(message);
  if (status != 0) End(status);
}

KXStatus AcceptedSocket::Connect(std::unique_ptr<ServerLink> link,
                                 std::shared_ptr<Handler> text_handler,
                                 std::shared_ptr<ServedConnection>* connection) {
  const std::shared_ptr<EndPoint> end_point = server_->ServedEndPoint();
  if (end_point == nullptr) return kNotListening;
  std::string address;
  KXTCPGetAddress(address_, &address);
  const KXStatus status = kernel::AtDoor([&] {
    return end_point->Accept(std::move(link), address + ":" + std::to_string(address_.port),
                             connection, std::move(text_handler));
  });
  if (status != 0) return status;
  std::unique_lock guard(lock_);
  if (!ended_) {
    connection_ = *connection;
    return 0;
  }
  guard.unlock();
  (*connection)->Close();
  return kNotListening;
}

std::vector<std::shared_ptr<Handler>> AcceptedSocket::TextHandlers() const {
  const std::shared_ptr<EndPoint> end_point = server_->ServedEndPoint();
  return end_point == nullptr ? std::vector<std::shared_ptr<Handler>>() : end_point->TextHandlers();
}

KXStatus AcceptedSocket::Reply(const COMMessage& reply) {
  // The handler's result usually follows at once, and then leaves together with the reply.
  KXStatus status = socket_.SendMessage(reply, /*may_wait=*/true);
  if (status == 0 && !server_->SendLater(*this)) status = socket_.Continue();
  return Checked(status != 0 ? status : socket_.WaitForRoom(kLongestStall));
}

KXStatus AcceptedSocket::Finish(KXStatus status) {
  Heard();
  --unanswered_;
  return Checked(socket_.SendResult(status));
}

KXStatus AcceptedSocket::SendText(std::span<const uint8_t> text) {
  return Checked(socket_.SendMessage({kFirstTextCode, 0, text}));
}

void AcceptedSocket::Heard() { last_traffic_ = kernel::SteadyMilliseconds(); }

KXStatus AcceptedSocket::Checked(KXStatus status) {
  if (status == 0) return 0;
  End(kConnectionLost);
  return kConnectionLost;
}

void AcceptedSocket::ForgetConnection() {
  std::shared_ptr<ServedConnection> connection;  // goes after the lock
  std::lock_guard guard(lock_);
  connection.swap(connection_);
}

void AcceptedSocket::Resume() {
  ForgetConnection();
  paused_ = false;
  Checked(server_->WatchAgain(*this));
}

void AcceptedSocket::Leave() {
  leaving_ = true;
  ForgetConnection();
  if (socket_.Continue() != 0 || !socket_.Blocked()) End(kConnectionLost);
}

void AcceptedSocket::End(KXStatus reason) {
  std::shared_ptr<ServedConnection> connection;
  {
    std::lock_guard guard(lock_);
    if (ended_.exchange(true)) return;
    connection.swap(connection_);
  }
  socket_.Close();
  server_->Forget(*this);
  if (connection != nullptr) connection->Close(reason);
}

// Whoever has not sent a whole message since the beginning counts as silent for ten times as long,
// even if he sends a byte now and then. So many who only connect soon take the places of each
// other, and not those of people who read their lists.
int64_t AcceptedSocket::RankOfSilence(int64_t now) {
  constexpr int64_t kNothingSaid = 10;
  // An answer that nobody reads keeps no place.
  const bool is_at_work = (unanswered_ > 0 || paused_) && !socket_.Blocked();
  if (is_at_work) {
    std::lock_guard guard(lock_);
    return connection_ != nullptr && connection_->AsksForMuch() ? 1 : 0;
  }
  const bool has_spoken = framed_ || text_ != nullptr;
  return has_spoken ? now - last_traffic_ : (now - accepted_at_) * kNothingSaid;
}

size_t AcceptedSocket::Held() {
  std::lock_guard guard(lock_);
  return socket_.Held() + (connection_ != nullptr ? connection_->Held() : 0);
}

void AcceptedSocket::CheckSilence(int64_t now, int64_t keep_alive, int64_t idle_limit) {
  if (!framed_) return;
  const int64_t silent = now - last_traffic_;
  const bool idle = unanswered_ == 0 && !socket_.Blocked();
  if (idle && idle_limit != 0 && silent > idle_limit) {
    End(kConnectionLost);
  } else if (std::min(silent, now - last_probe_) > keep_alive) {
    last_probe_ = now;
    Checked(socket_.SendProbe());
  }
}

}  // namespace transport
