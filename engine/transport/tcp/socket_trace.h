// What the socket layer writes to the component log. Nothing is formatted while the level of the
// component does not ask for it.
#pragma once

#include <span>

#include "kernel/logs/log.h"

namespace transport {

// One line, at level 2.
[[gnu::format(printf, 2, 3)]] void Trace(uint32_t component, const char* format, ...);
// Whether the beginning of calls that wait is told too.
inline bool TraceWaits() { return KXComponentLogLevel(kComponentTcpSocket, 3); }
// Bytes and characters, 16 a line, at level 3.
void TraceBytes(uint32_t component, std::span<const uint8_t> bytes);
// From this many bytes on only their number is written; 0: always.
void SetTraceLimit(size_t bytes);

}  // namespace transport
