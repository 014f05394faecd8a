// What the engine sends to its client during and after a search.
#pragma once

#include <span>
#include <string_view>

#include "kernel/types.h"

class COMConnection;
struct SLGInstance;

namespace matching {

// Sends a text, unless the search has stopped. Whatever the client has sent meanwhile stops the
// search, and so does a client that has gone.
void SendStatus(SLGInstance& instance, uint32_t code, std::string_view text);

}  // namespace matching

// In as many parts as the connection needs.
[[nodiscard]] KXStatus SLGSendResults(COMConnection& client, std::span<const uint8_t> block);
