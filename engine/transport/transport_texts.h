// The texts of the codes of transport and sockets.
#pragma once

#include "kernel/types.h"

namespace transport {

// Null for a code of another module.
const char* MessageText(KXStatus code, uint16_t language);

}  // namespace transport
