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

// As ps shows it: R runs or waits for a processor, D waits for a disk, S for an event, and T or t
// is stopped. 0 when the process has gone.
inline char StateOf(uint32_t process) {
  const std::string state = ProcessStatus(process, "State:");
  const size_t letter = state.find_first_not_of(" \t", state.find(':') + 1);
  return letter == std::string::npos ? '\0' : state[letter];
}

}  // namespace desktop
