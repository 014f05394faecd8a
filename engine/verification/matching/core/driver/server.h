// The server half of the matching engine. It keeps one instance for each connection, which the
// client creates with its settings and then searches with; engine/verification/client/protocol
// describes the messages.
#pragma once

#include "engine/transport/transport.h"

[[nodiscard]] KXStatus SLGRegisterModule(transport::EndPoint& end_point);
