// The server half of extra data: answers the messages of addenza_wire.h. Each client has handles of
// its own; a handle stands for a data map, with the sets that the client has opened there, and
// keeps the data environment in which it was made.
#pragma once

#include "engine/transport/transport.h"

// Has the end point answer the codes 1601 to 1700.
[[nodiscard]] KXStatus DS2RegisterServer(transport::EndPoint& end_point);
