#include "engine/transport/tcp/text_connections.h"

#include <algorithm>
#include <atomic>
#include <utility>

#include "engine/transport/served_connection.h"
#include "engine/transport/tcp/accepted_socket.h"
#include "kernel/text/characters.h"

namespace transport {

namespace {

constexpr uint32_t kClaimedText = 2603;

std::span<const uint8_t> Bytes(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// The connection ends with its request; the socket stays for the next one, unless the handler has
// failed or hung up, which a text cannot tell otherwise.
class TextLink final : public ServerLink {
 public:
  explicit TextLink(std::shared_ptr<AcceptedSocket> socket) : socket_(std::move(socket)) {}
  uint32_t MaxPayload() const override { return kLongestPayload; }
  KXStatus Send(const COMMessage& reply) override { return socket_->Reply(reply); }
  KXStatus Finish(KXStatus status) override {
    answered_ = status >= 0;
    return 0;
  }
  void Close() override { answered_ ? socket_->Resume() : socket_->Leave(); }

 private:
  const std::shared_ptr<AcceptedSocket> socket_;
  std::atomic<bool> answered_ = false;
};

}  // namespace

TextSource::TextSource(AcceptedSocket& socket) : socket_(socket) {
  for (std::shared_ptr<Handler>& handler : socket.TextHandlers()) {
    listeners_.push_back({.handler = std::move(handler), .data = {}});
  }
}

void TextSource::Add(std::span<const uint8_t> bytes) {
  if (text_.empty()) {
    const auto begins = [](uint8_t byte) {
      return kernel::IsLetter(static_cast<char>(byte)) || kernel::IsDigit(static_cast<char>(byte));
    };
    bytes = {std::ranges::find_if(bytes, begins), bytes.end()};
  }
  text_.append(bytes.begin(), bytes.end());
  if (text_.size() > kLongestPayload) return socket_.End(kMessageTooLong);
  if (text_.empty() || listeners_.empty()) return text_.clear();

  // Those that wait for more come first.
  std::vector<Listener*> order;
  for (Listener& listener : listeners_) order.push_back(&listener);
  std::stable_partition(order.begin(), order.end(),
                        [](const Listener* listener) { return listener->wants_more; });
  const auto claimed =
      std::ranges::find_if(order, [&](Listener* listener) { return Offer(*listener); });
  first_ = claimed != order.end();
  if (first_) Serve(**claimed);
}

bool TextSource::Offer(Listener& listener) {
  COMTextOffer offer{.text = text_, .first = first_, .data = listener.data};
  offer.send = [socket = socket_.weak_from_this()](std::string_view text) {
    const auto alive = socket.lock();
    return alive == nullptr ? kConnectionLost : alive->SendText(Bytes(text));
  };
  const COMTextOffer::Answer answer = listener.handler->OfferText(offer);
  listener.data = std::move(offer.data);
  listener.wants_more = answer == COMTextOffer::Answer::kMore;
  return answer == COMTextOffer::Answer::kClaimed;
}

void TextSource::Serve(const Listener& claimant) {
  for (Listener& listener : listeners_) listener.wants_more = false;
  const std::string text = std::exchange(text_, {});
  socket_.Pause();
  std::shared_ptr<ServedConnection> connection;
  const KXStatus status = socket_.Connect(std::make_unique<TextLink>(socket_.shared_from_this()),
                                          claimant.handler, &connection);
  if (status != 0) return socket_.End(status);
  connection->SetUserData(std::make_shared<COMTextOffer>(COMTextOffer{.data = claimant.data}));
  if (connection->Arrived({kClaimedText, 0, Bytes(text)}) != 0) socket_.End(kConnectionLost);
}

}  // namespace transport
