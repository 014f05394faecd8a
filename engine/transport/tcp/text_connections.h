// Clients that speak plain text instead of frames, such as a browser. What one sends is offered to
// the handlers registered from code 2601 on, again with each piece that follows, until one of them
// claims it. The text then becomes a connection of its own that lives for this one request; only
// when it has been answered does the client get to say more.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/transport/transport.h"

namespace transport {

class AcceptedSocket;

class TextSource {
 public:
  explicit TextSource(AcceptedSocket& socket);
  // What the client has sent. A request begins with a letter or a digit.
  void Add(std::span<const uint8_t> bytes);

 private:
  struct Listener {
    std::shared_ptr<Handler> handler;
    std::shared_ptr<void> data;
    bool wants_more = false;
  };
  bool Offer(Listener& listener);  // whether it claims the text
  void Serve(const Listener& claimant);

  AcceptedSocket& socket_;
  std::vector<Listener> listeners_;
  std::string text_;   // of the request, as far as it has come
  bool first_ = true;  // nobody has seen any of it
};

}  // namespace transport
