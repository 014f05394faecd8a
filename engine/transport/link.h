// What a way of carrying messages must provide, and how it hands over what arrives. The transport
// above it knows transactions, handlers and threads; a Transport only moves messages and notices
// when the other side has gone.
//
// What a link receives:                      it calls
//   client: a reply                          ClientConnection::Deliver
//   client: the handler's result             ClientConnection::Finish
//   client: the server has gone              ClientConnection::Close
//   server: a first message                  EndPoint::Accept, then as any message
//   server: a message                        ServedConnection::Arrived
//   server: the client has gone              ServedConnection::Close
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/transport/transport.h"

namespace transport {

class ClientConnection;

class Link {
 public:
  virtual ~Link() = default;

  // Longest message, in bytes.
  virtual uint32_t MaxPayload() const = 0;
  // Returns when the message's bytes are no longer needed. Waits while the other side is slow, but
  // ends soon with an error after Close. An error means that the message was not sent. A client's
  // continuation (code 0) may come from another thread than the one in Wait.
  [[nodiscard]] virtual KXStatus Send(const COMMessage& message) = 0;
  // Called once, from any thread: also while others are in Send or Wait, and from inside these when
  // the link itself says that its connection has ended. Tells the other side.
  virtual void Close() = 0;
};

class ClientLink : public Link {
 public:
  // Waits for the server, at most a quarter of a second where the thread itself watches the
  // network, and hands over what came in the calling thread. An error ends the transaction.
  [[nodiscard]] virtual KXStatus Wait() = 0;
  // For links that only learn of the server's end by looking. Never waits.
  virtual bool ServerHungUp() { return false; }
};

class ServerLink : public Link {
 public:
  // The handler has returned; the status goes to the client.
  [[nodiscard]] virtual KXStatus Finish(KXStatus status) = 0;
  // Whether output waits for the client to read. Such a link calls ServedConnection::OutputLeft
  // when that is over.
  virtual bool Backlogged() const { return false; }
};

// Accepts clients for an end point.
class Listener {
 public:
  virtual ~Listener() = default;
  // Accepts no more and closes what it accepted. Called once.
  virtual void Stop() = 0;

  // Whether somebody has to watch for what arrives. Server threads without work do, one at a time:
  // it waits in Watch for one arrival and hands it over, also after Stop. It waits no longer than
  // so many milliseconds; -1: as long as it likes.
  virtual bool NeedsWatching() const { return false; }
  virtual void Watch(int /*longest*/) {}
  // As many threads return from Watch, or do not wait when they come next.
  virtual void Wake(uint16_t) {}
};

class Transport {
 public:
  virtual ~Transport() = default;
  // The address comes without the prefix.
  [[nodiscard]] virtual KXStatus Listen(EndPoint& end_point, const std::string& address,
                                        std::shared_ptr<Listener>* listener) = 0;
  [[nodiscard]] virtual KXStatus Connect(ClientConnection& client, const std::string& address,
                                         uint32_t timeout_milliseconds,
                                         std::unique_ptr<ClientLink>* link) = 0;
};

Transport& LocalTransport();
Transport& TcpTransport();

}  // namespace transport

// One way of carrying messages and the beginning of its addresses, compared without case.
struct COMTransport {
  std::string_view prefix;
  transport::Transport& (*transport)();  // none: known by name only
};

namespace transport {

// Finds the row of an address and what follows its prefix. -2451 for an unknown prefix, -2453 for
// one without a transport.
[[nodiscard]] KXStatus FindTransport(const std::string& address, const COMTransport** row,
                                     std::string* rest);

}  // namespace transport
