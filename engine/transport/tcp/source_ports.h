// Where the sockets of clients begin, for networks whose fire walls let only certain ports out. The
// setting KXTCPSourceAddress is a host, a colon and ports, e.g. "10.0.0.7:4000-4099,5000"; every
// socket takes the next port that is free, and any port of the system when none is.
#pragma once

#include <string>

#include "engine/transport/tcp/sockets.h"

namespace transport {

void SetSourcePorts(const std::string& setting);
// Like KXTCPOpenSocket.
[[nodiscard]] KXStatus OpenFromSourcePort(uint32_t flags, KXTCPHandle* socket);

}  // namespace transport
