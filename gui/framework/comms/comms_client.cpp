#include "gui/framework/comms/comms_client.h"

#include <atomic>

#include "gui/framework/base/exception.h"

namespace {

constexpr uint16_t kServerThreads = 10;

std::atomic<uint32_t> connect_timeout = 0, transaction_timeout = 0;

const char* OrLocal(const char* address) { return address != nullptr ? address : "KXLOCAL:"; }

}  // namespace

void CCommsClient::Connect(const char* address) {
  if (connection_ != nullptr) return;
  owned_ = CommsConnect(address);
  connection_ = owned_.get();
}

void CCommsClient::Disconnect() {
  connection_ = nullptr;
  CommsClose(owned_);
}

transport::OwnedConnection CommsConnect(const char* address) {
  COMConnect request{.address = OrLocal(address),
                     .transaction_timeout = transaction_timeout,
                     .connect_timeout = connect_timeout};
  ThrowIfError(COMDispatch(request), text::kCannotConnectComms, request.address);
  return std::move(request.connection);
}

transport::OwnedEndPoint CommsCreateServer(const char* address, uint16_t connections) {
  COMOpenEndPoint request{.address = OrLocal(address),
                          .worker_threads = kServerThreads,
                          .connections = connections,
                          .connections_limit = connections,
                          .in_callers_thread = true};
  ThrowIfError(COMDispatch(request), text::kCannotConnectComms, request.address);
  return std::move(request.end_point);
}

void SetCommsTimeouts(uint32_t connect, uint32_t transaction) {
  connect_timeout = connect;
  transaction_timeout = transaction;
}
