// The client's half of the connections over TCP.
#pragma once

#include "engine/transport/link.h"

namespace transport {

// The address is "host:port". Every failure but a lack of memory is -2458, because a server that
// cannot be reached is as good as gone; the reason is in the thread's error history.
KXStatus ConnectTcp(ClientConnection& client, const std::string& address,
                    uint32_t timeout_milliseconds, std::unique_ptr<ClientLink>* link);

}  // namespace transport
