/*
 * Opens an instance's connection and keeps the servers of this process running for as long as they
 * have users. One LocalServers object per process holds the end point and the user count, both
 * guarded by its lock. Open counts itself, starts the servers if need be and then connects; the
 * destructor goes the opposite way.
 */
#include "engine/framework/local_servers.h"

#include <mutex>

#include "engine/framework/base/catalogue.h"
#include "kernel/lasting.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

constexpr uint16_t kLocalWorkers = 50;
constexpr uint16_t kLocalConnections = 30000;

// The lock is held while the servers start and stop, so whoever comes meanwhile waits.
struct LocalServers {
  std::mutex lock;
  transport::OwnedEndPoint end_point;
  size_t users = 0;
};

KXStatus UFStartLocalServer(const UFCatalogue& catalogue, const std::string& address,
                            LocalServers& servers) {
  COMOpenEndPoint open{.address = address,
                       .worker_threads = kLocalWorkers,
                       .connections = kLocalConnections,
                       .connections_limit = kLocalConnections,
                       .in_callers_thread = true};
  RETURN_IF_ERROR(COMDispatch(open));
  // If this fails, the end point goes with `open` and servers.end_point stays null, so the next
  // Open tries again.
  RETURN_IF_ERROR(UFRegisterServers(catalogue, *open.end_point));
  servers.end_point = std::move(open.end_point);
  return 0;
}

}  // namespace

KXStatus Connection::Open(const UFCatalogue& catalogue, std::string_view address,
                          uint32_t connection_timeout, uint32_t transaction_timeout) {
  COMConnect connect{.address = kernel::Upper(address),
                     .transaction_timeout = transaction_timeout,
                     .connect_timeout = connection_timeout};
  {
    LocalServers& servers = kernel::OfProcess<LocalServers>();
    const std::lock_guard guard(servers.lock);
    ++servers.users;
    // Set before anything can fail, so that the destructor gives the count back even after an
    // unsuccessful Open.
    counted_ = true;
    const bool is_local = connect.address.find("KXLOCAL") != std::string::npos;
    if (is_local && servers.end_point == nullptr) {
      RETURN_IF_ERROR(UFStartLocalServer(catalogue, connect.address, servers));
    }
  }
  RETURN_IF_ERROR(COMDispatch(connect));
  connection_ = std::move(connect.connection);
  return 0;
}

Connection::~Connection() {
  // The connection must go first, as the end point may be destroyed below.
  connection_.reset();
  if (!counted_) return;
  LocalServers& servers = kernel::OfProcess<LocalServers>();
  const std::lock_guard guard(servers.lock);
  if (--servers.users == 0) servers.end_point.reset();
}

}  // namespace framework
