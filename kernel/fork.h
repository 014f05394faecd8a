// Tells a process from the children that are forked from it. Defined in thread.cpp.
#pragma once

#include <cstdint>

namespace kernel {

// How often the process was forked since it loaded this code. What was made under another number
// belongs to a parent: its threads do not run here, and its connections are in use there.
uint32_t ForkCount();

}  // namespace kernel
