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

// Whether it runs, or would if it had a processor or its memory were not on a disk. One that waits
// for something else, is stopped or has gone is not at work.
inline bool IsAtWork(uint32_t process) {
  const std::string state = ProcessStatus(process, "State:");
  return state.find("R (") != std::string::npos || state.find("D (") != std::string::npos;
}

}  // namespace desktop
