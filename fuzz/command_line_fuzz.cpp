// Command lines as text, with the program's own options in the first line.
#include <algorithm>
#include <string>
#include <vector>

#include "kernel/program/command_line.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string text(reinterpret_cast<const char*>(data), size);
  const size_t line = std::min(text.find('\n'), size);
  std::vector<std::string> arguments = kernel::SplitArguments(text.substr(line));
  std::vector<const char*> argv = {"program"};
  for (const std::string& argument : arguments) {
    // Argument files would read whatever this machine holds under the name.
    if (!argument.starts_with('@')) argv.push_back(argument.c_str());
  }
  kernel::ArgumentReader reader(static_cast<int>(argv.size()), argv.data(),
                                text.substr(0, line).c_str());
  std::string option, value;
  while (reader.Next(&option, &value) != kArgumentEnd) {
  }
  return 0;
}
