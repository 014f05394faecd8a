// Finds the host names of clients, so that lists of connections show "pc7.office:4012" in place of
// numbers. Look-ups may take seconds; they have a thread of their own, for which nobody waits.
#pragma once

#include <memory>

#include "engine/transport/connection.h"
#include "engine/transport/tcp/sockets.h"

namespace transport {

class ClientNames {
 public:
  ClientNames();
  ~ClientNames() { Stop(); }
  ClientNames(const ClientNames&) = delete;
  ClientNames& operator=(const ClientNames&) = delete;

  // Replaces the connection's address by its host's name and port, if there is a name.
  void Add(std::weak_ptr<COMConnection> connection, const KXTCPAddress& address);
  // The thread ends, so that the kernel can stop while a closed end point is still there.
  void Stop();

 private:
  struct Queue;
  const std::shared_ptr<Queue> queue_;  // shared with the thread
};

}  // namespace transport
