// Messages over TCP: "KXTCPIP:host:port".
#include "engine/transport/tcp/tcp_client.h"
#include "engine/transport/tcp/tcp_server.h"
#include "kernel/lasting.h"

namespace transport {

namespace {

class OverTcp final : public Transport {
 public:
  KXStatus Listen(EndPoint& end_point, const std::string& address,
                  std::shared_ptr<Listener>* listener) override {
    auto server = std::make_shared<TcpServer>(end_point);
    const KXStatus status = server->Open(address);
    if (status == 0) *listener = std::move(server);
    return status;
  }

  KXStatus Connect(ClientConnection& client, const std::string& address, uint32_t timeout,
                   std::unique_ptr<ClientLink>* link) override {
    return ConnectTcp(client, address, timeout, link);
  }
};

}  // namespace

Transport& TcpTransport() { return kernel::OfProcess<OverTcp>(); }

}  // namespace transport
