#include "engine/transport/tcp/socket_trace.h"

#include <algorithm>
#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <string>

#include "kernel/text/text.h"

namespace transport {

namespace {

constexpr size_t kBytesALine = 16;

std::atomic<size_t> limit = 0;

}  // namespace

void SetTraceLimit(size_t bytes) { limit = bytes; }

void Trace(uint32_t component, const char* format, ...) {
  if (!KXComponentLogLevel(component, 2)) return;
  char line[512];
  va_list values;
  va_start(values, format);
  vsnprintf(line, sizeof line, format, values);
  va_end(values);
  KXComponentLog(component, line);
}

void TraceBytes(uint32_t component, std::span<const uint8_t> bytes) {
  if (bytes.empty() || !KXComponentLogLevel(component, 3)) return;
  Trace(component, "!KXTCP Binary Data (%zu) :", bytes.size());
  if (limit != 0 && bytes.size() >= limit) return;
  while (!bytes.empty()) {
    const auto part = bytes.first(std::min(bytes.size(), kBytesALine));
    bytes = bytes.subspan(part.size());
    std::string numbers;
    std::string characters;
    for (const uint8_t byte : part) {
      numbers += kernel::Format("%02x ", byte);
      characters += byte >= ' ' && byte <= '~' ? static_cast<char>(byte) : '.';
    }
    Trace(component, "  - %-48s  |%-16s|", numbers.c_str(), characters.c_str());
  }
}

}  // namespace transport
