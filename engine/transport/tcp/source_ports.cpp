/*
 * Turns a setting of host and ports into one list for the whole process, and opens sockets bound
 * to its entries in turn. SetSourcePorts replaces the list and OpenFromSourcePort walks through
 * it. Both hold the lock of the shared Source, which also remembers the next entry.
 */
#include "engine/transport/tcp/source_ports.h"

#include <mutex>
#include <vector>

#include "kernel/error.h"
#include "kernel/lasting.h"
#include "kernel/text/text.h"

namespace transport {

namespace {

struct Source {
  std::mutex lock;
  KXTCPAddress address;
  std::vector<uint16_t> ports;
  size_t next = 0;
};
Source& TheSource() { return kernel::OfProcess<Source>(); }

}  // namespace

void SetSourcePorts(const std::string& setting) {
  KXTCPAddress address;
  std::vector<uint16_t> ports;
  const size_t colon = setting.find(':');
  if (colon != std::string::npos && KXTCPBuildAddress(setting.substr(0, colon), &address) == 0) {
    const std::string_view ranges = std::string_view(setting).substr(colon + 1);
    for (const std::string_view range : kernel::Split(ranges, ',')) {
      const int32_t first = kernel::ToLong(range);
      const size_t dash = range.find('-');
      const int32_t last =
          dash == std::string_view::npos ? first : kernel::ToLong(range.substr(dash + 1));
      // 5-3 adds nothing, and 65530-70000 stops after 65535.
      for (int32_t port = first; port <= last && port > 0 && port <= 65535; ++port) {
        ports.push_back(static_cast<uint16_t>(port));
      }
    }
  }
  Source& source = TheSource();
  std::lock_guard guard(source.lock);
  // Only the host is compared, since opening a socket overwrites the port in the shared address.
  // An unchanged setting keeps its place in the round.
  if (ports == source.ports && address.host == source.address.host) return;
  source.address = address;
  source.ports.swap(ports);
  source.next = 0;
}

KXStatus OpenFromSourcePort(uint32_t flags, KXTCPHandle* socket) {
  Source& source = TheSource();
  std::lock_guard guard(source.lock);
  for (size_t tries = 0; tries < source.ports.size(); ++tries) {
    source.address.port = source.ports[source.next];
    // Moves on before the attempt, so a port that is taken is not the first choice next time.
    source.next = (source.next + 1) % source.ports.size();
    const KXErrorSuppression quiet;  // the port may be taken
    if (KXTCPOpenSocket(flags | kSocketBind, source.address, socket) == 0) return 0;
  }
  return KXTCPOpenSocket(flags, {}, socket);
}

}  // namespace transport
