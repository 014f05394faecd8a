// A port of the loopback address that no other program is given while this lives, for a server to
// listen on, also again and again. Only tests and benchmarks include this.
#pragma once

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <string>

class TestPort {
 public:
  // A socket that allows it, and never listens itself, shares its port with one that does.
  TestPort() : holder_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
    const int yes = 1;
    sockaddr_in address = {};
    socklen_t size = sizeof address;
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    if (bind(holder_, reinterpret_cast<sockaddr*>(&address), size) != 0 ||
        setsockopt(holder_, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes) != 0 ||
        getsockname(holder_, reinterpret_cast<sockaddr*>(&address), &size) != 0) {
      std::abort();
    }
    number_ = ntohs(address.sin_port);
  }
  ~TestPort() { close(holder_); }
  TestPort(const TestPort&) = delete;
  TestPort& operator=(const TestPort&) = delete;

  uint16_t Number() const { return number_; }
  std::string Place() const { return "127.0.0.1:" + std::to_string(number_); }
  std::string Address() const { return "KXTCPIP:" + Place(); }

 private:
  const int holder_;
  uint16_t number_ = 0;
};
