// Options begin with "-" or "/" and may be abbreviated; "@file" stands for the arguments in that
// file. The kernel takes the options that every program has and leaves the rest to the program.
#pragma once

#include <string>
#include <vector>

#include "kernel/types.h"

// Blanks separate, double quotes group; at most 63 arguments.
void KXCmdLineSplit(const char* text);
const std::vector<std::string>& KXCmdLineArgs();

enum KXArgument : KXStatus {
  kArgumentEnd = 0,
  kArgumentOwn = 1,  // one of the program's own options
  kArgumentPlain = 2,
  kArgumentKernel = 3,
  kArgumentHelp = 4,
};
void KXCmdLineBegin(int argc, const char* const* argv, const char* own_options);
// One of KXArgument, or -1030 for an option in no list. The name comes whole, without "-" and ":".
KXStatus KXCmdLineNextArg(std::string* option, std::string* value);
void KXCmdLineEnd();

namespace kernel {

std::vector<std::string> SplitArguments(std::string_view text);

}  // namespace kernel
