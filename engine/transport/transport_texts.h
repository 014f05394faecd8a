// The texts of the transport's codes.
#pragma once

#include "kernel/types.h"

namespace transport {

// None for codes of others. English serves every language until somebody translates it.
const char* MessageText(KXStatus code, uint16_t language);

}  // namespace transport
