// The client's half of the connections over TCP. It has no thread: the socket is read by the one
// whose transaction runs. A transaction that has lost a reply fails, with -2478 for a damaged one
// and -2468 for an oversized one, and the connection stays.
#pragma once

#include "engine/transport/link.h"

namespace transport {

// The address is "host:port". Every failure but a lack of memory is -2458, because a server that
// cannot be reached is as good as gone; the reason is in the thread's error history.
[[nodiscard]] KXStatus ConnectTcp(ClientConnection& client, const std::string& address,
                                  uint32_t timeout_milliseconds, std::unique_ptr<ClientLink>* link);

}  // namespace transport
