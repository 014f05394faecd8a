// Lets a caller learn that memory ran out somewhere below it. On its way up that error often
// becomes another one: "cannot open", "transaction abandoned".
#pragma once

#include <cstdint>

namespace kernel {

// How often the calling thread has reported kOutOfMemory, or would have if it were not suppressed.
uint32_t MemoryShortages();

}  // namespace kernel
