// Connects clients and end points of the same process by name. For an end point that serves in its
// callers' threads a request is a call of the handler and a reply a call of the client's callback:
// nothing is copied and no thread waits for another. Otherwise replies wait in the client's mailbox
// until its thread fetches them.
//
// Neither side keeps the other alive: a client may go while its handler runs, an end point while
// its clients stay.
#include <condition_variable>
#include <map>
#include <mutex>
#include <utility>

#include "engine/transport/client_connection.h"
#include "engine/transport/end_point.h"
#include "engine/transport/served_connection.h"
#include "kernel/error.h"
#include "kernel/lasting.h"
#include "kernel/text/text.h"

namespace transport {

namespace {

constexpr uint32_t kLongestMessage = 0xFFFFF;
constexpr size_t kLongestName = 19;

class Names {
 public:
  KXStatus Add(const std::string& name, EndPoint& end_point) {
    std::lock_guard guard(lock_);
    const bool added = end_points_.emplace(Key(name), &end_point).second;
    return added ? 0 : KXReportError(kAlreadyListening, name.c_str());
  }
  void Remove(const EndPoint& end_point) {
    std::lock_guard guard(lock_);
    std::erase_if(end_points_, [&](const auto& entry) { return entry.second == &end_point; });
  }
  std::shared_ptr<EndPoint> Find(const std::string& name) {
    std::lock_guard guard(lock_);
    auto place = end_points_.find(kernel::Upper(name));
    return place == end_points_.end() ? nullptr : place->second->shared_from_this();
  }

 private:
  static std::string Key(const std::string& name) {
    return kernel::Upper(name).substr(0, kLongestName);
  }

  std::mutex lock_;
  std::map<std::string, EndPoint*> end_points_;
};

Names& TheNames() { return kernel::OfProcess<Names>(); }

class LocalListener final : public Listener {
 public:
  explicit LocalListener(const EndPoint& end_point) : end_point_(end_point) {}
  void Stop() override { TheNames().Remove(end_point_); }

 private:
  const EndPoint& end_point_;
};

// What a server thread has for a client that fetches it in its own thread.
class Mailbox {
 public:
  void Put(const COMMessage& message) {
    std::lock_guard guard(lock_);
    messages_.Append(message);
    arrived_.notify_one();
  }
  void Close() {
    std::lock_guard guard(lock_);
    closed_ = true;
    arrived_.notify_one();
  }
  // False when nothing more will come.
  bool Wait(StoredMessage& message) {
    std::unique_lock guard(lock_);
    arrived_.wait(guard, [&] { return closed_ || messages_.Next() != nullptr; });
    if (messages_.Next() == nullptr) return false;
    messages_.Take(message);
    return true;
  }

  // Code of the entry that ends a transaction; its parameter is the status.
  static constexpr uint32_t kResult = 0xFFFFFFFF;

 private:
  std::mutex lock_;
  std::condition_variable arrived_;
  MessageStore messages_;
  bool closed_ = false;
};

class LocalServerLink final : public ServerLink {
 public:
  // Without a mailbox, replies go straight to the client.
  LocalServerLink(std::weak_ptr<ClientConnection> client, std::shared_ptr<Mailbox> mailbox)
      : client_(std::move(client)), mailbox_(std::move(mailbox)) {}

  uint32_t MaxPayload() const override { return kLongestMessage; }

  KXStatus Send(const COMMessage& reply) override {
    if (mailbox_ != nullptr) {
      mailbox_->Put(reply);
      return 0;
    }
    const auto client = client_.lock();
    return client == nullptr ? kConnectionLost : client->Deliver(reply);
  }

  KXStatus Finish(KXStatus status) override {
    if (mailbox_ != nullptr) {
      mailbox_->Put({Mailbox::kResult, static_cast<uint32_t>(status), {}});
    } else if (const auto client = client_.lock(); client != nullptr) {
      client->Finish(status);
    }
    return 0;
  }

  void Close() override {
    if (const auto client = client_.lock(); client != nullptr) client->Close(kConnectionLost);
  }

 private:
  const std::weak_ptr<ClientConnection> client_;
  const std::shared_ptr<Mailbox> mailbox_;
};

class LocalClientLink final : public ClientLink {
 public:
  LocalClientLink(ClientConnection& client, std::weak_ptr<ServedConnection> server,
                  std::shared_ptr<Mailbox> mailbox)
      : client_(client), server_(std::move(server)), mailbox_(std::move(mailbox)) {}

  uint32_t MaxPayload() const override { return kLongestMessage; }

  KXStatus Send(const COMMessage& message) override {
    const auto server = server_.lock();
    if (server == nullptr) return kConnectionLost;
    if (mailbox_ != nullptr || message.code == 0) return server->Arrived(message);
    return server->Serve(message);
  }

  KXStatus Wait() override {
    if (mailbox_ == nullptr || !mailbox_->Wait(fetched_)) return kConnectionLost;
    if (fetched_.code == Mailbox::kResult) {
      client_.Finish(static_cast<KXStatus>(fetched_.parameter));
    } else {
      client_.Deliver(fetched_.View());
    }
    return 0;
  }

  void Close() override {
    if (mailbox_ != nullptr) mailbox_->Close();
    if (const auto server = server_.lock(); server != nullptr) server->Close();
  }

 private:
  ClientConnection& client_;
  const std::weak_ptr<ServedConnection> server_;
  const std::shared_ptr<Mailbox> mailbox_;
  StoredMessage fetched_;
};

class InProcess final : public Transport {
 public:
  KXStatus Listen(EndPoint& end_point, const std::string& name,
                  std::shared_ptr<Listener>* listener) override {
    *listener = std::make_shared<LocalListener>(end_point);
    return TheNames().Add(name, end_point);
  }

  KXStatus Connect(ClientConnection& client, const std::string& name, uint32_t,
                   std::unique_ptr<ClientLink>* link) override {
    const auto end_point = TheNames().Find(name);
    if (end_point == nullptr) return KXReportError(kNotListening, name.c_str());
    const auto mailbox = end_point->InCallersThread() ? nullptr : std::make_shared<Mailbox>();
    std::shared_ptr<ServedConnection> server;
    KXStatus status = end_point->Accept(
        std::make_unique<LocalServerLink>(client.weak_from_this(), mailbox), name, &server);
    if (status == 0) *link = std::make_unique<LocalClientLink>(client, server, mailbox);
    return status;
  }
};

}  // namespace

Transport& LocalTransport() { return kernel::OfProcess<InProcess>(); }

}  // namespace transport
