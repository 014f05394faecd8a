// How a program answers -VERSION: itself, its revision and the kernel that it stands on.
#pragma once

#include <string>

struct KXProgramInfo;

namespace kernel {

std::string VersionLineOf(const KXProgramInfo& program);

}  // namespace kernel
