// The server half of housekeeping: answers what housekeeping clients ask (messages.h) and
// offers the management of data releases as API 1, "Housekeeping API". Each connection keeps the
// data environment that it was first served from until its client asks for a newer one.
#pragma once

#include <memory>

#include "engine/transport/housekeeping/environment.h"
#include "engine/transport/transport.h"

// Starts housekeeping at an end point. A configuration that is missing is no failure: a refresh
// finds it once it is there.
[[nodiscard]] KXStatus HKGInit(transport::EndPoint& end_point);

// The data environment that a client is served from, for the modules that search its data; null
// while there is no configuration. Only for handlers, while they serve this client.
std::shared_ptr<const HKSDataEnvironment> HKGConnectionEnvironment(COMConnection& client);
