// What the system tells about the main thread of another process.
#pragma once

#include <cstdint>
#include <fstream>
#include <string>
#include <string_view>

namespace desktop {

// The line "State:" or another one; empty when the process has gone.
inline std::string ProcessStatus(uint32_t process, std::string_view entry) {
  std::ifstream status("/proc/" + std::to_string(process) + "/status");
  std::string line;
  while (std::getline(status, line) && !line.starts_with(entry)) continue;
  return line;
}

}  // namespace desktop
