// Tells a process from the children that are forked from it. Defined in thread.cpp.
#pragma once

#include <cstdint>
#include <mutex>

namespace kernel {

// How often the process was forked since it loaded this code. What was made under another number
// belongs to a parent: its threads do not run here, and its connections are in use there.
uint32_t ForkCount();

// A background thread, which callers know nothing of, holds this except while it waits for work. A
// fork waits for it, but no longer than a second: the child would inherit locks and half-made
// changes of a thread that it does not have.
extern std::mutex background_work;

}  // namespace kernel
