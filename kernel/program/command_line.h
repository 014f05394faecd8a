// Options begin with "-" or "/" and may be abbreviated; "@file" stands for the arguments in that
// file. The kernel takes the options that every program has and leaves the rest to the program.
#pragma once

#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/types.h"

enum KXArgument : KXStatus {
  kArgumentEnd = 0,
  kArgumentOwn = 1,  // one of the program's own options
  kArgumentPlain = 2,
  kArgumentKernel = 3,
  kArgumentHelp = 4,
};
// A further pass over the arguments, the calling thread's own. Own options: names run together,
// each with its "-" and, when it takes a value, its ":"; for example "-FILE:-Q".
void KXCmdLineBegin(int argc, const char* const* argv, const char* own_options);
// One of KXArgument, or -1030 for an option in no list. The name comes whole, without "-" and ":".
[[nodiscard]] KXStatus KXCmdLineNextArg(std::string* option, std::string* value);
void KXCmdLineEnd();

namespace kernel {

std::vector<std::string> SplitArguments(std::string_view text);

// The pass itself, which reports nothing. The program's name, argv[0], is passed over.
class ArgumentReader {
 public:
  ArgumentReader(int argc, const char* const* argv, const char* own_options);
  // As KXCmdLineNextArg. After an error the value is the argument that is to blame; the next call
  // goes on behind it.
  [[nodiscard]] KXStatus Next(std::string* option, std::string* value);

 private:
  [[nodiscard]] KXStatus Insert(const std::string& file);

  std::string own_options_;
  std::deque<std::string> arguments_;
  size_t from_file_ = 0;  // how many of them, at the front, come from an argument file
};

}  // namespace kernel
