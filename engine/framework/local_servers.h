// An instance's connection, and the servers in this process that it may need. They start with the
// first connection to "KXLOCAL" and run until the last connection, to any server, is closed.
#pragma once

#include <string_view>

#include "engine/transport/transport.h"

struct UFCatalogue;

namespace framework {

class Connection {
 public:
  Connection() = default;
  ~Connection();
  Connection(const Connection&) = delete;
  Connection& operator=(const Connection&) = delete;

  // Once. Time-outs are in milliseconds; 0 leaves the transport's own.
  [[nodiscard]] KXStatus Open(const UFCatalogue& catalogue, std::string_view address,
                              uint32_t connection_timeout, uint32_t transaction_timeout);
  COMConnection* get() const { return connection_.get(); }

 private:
  bool counted_ = false;
  transport::OwnedConnection connection_;
};

}  // namespace framework
