// Tells what happens on many sockets, each change once. A silent socket costs nothing.
#pragma once

#include "engine/transport/tcp/sockets.h"

namespace transport {

class SocketWatch {
 public:
  SocketWatch() = default;
  ~SocketWatch();
  SocketWatch(const SocketWatch&) = delete;
  SocketWatch& operator=(const SocketWatch&) = delete;

  [[nodiscard]] KXStatus Open();
  // Until the socket is closed. The owner chooses the number, from 1 on.
  [[nodiscard]] KXStatus Add(KXTCPHandle socket, uint64_t number);
  // What the socket has to tell is told once more, after what others have.
  [[nodiscard]] KXStatus Again(KXTCPHandle socket, uint64_t number);

  struct Change {
    uint64_t number = 0;  // 0: none
    bool ended = false;   // the other side will send nothing more
  };
  // -1 milliseconds: for ever.
  Change Wait(int milliseconds);
  // As many threads return from Wait without a change, now or when they come next.
  void Wake(uint16_t threads);

 private:
  int watch_ = -1;
  int wake_ = -1;
};

}  // namespace transport
