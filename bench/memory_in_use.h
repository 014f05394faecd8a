// How much of the heap a benchmark holds. Mapped data files do not count.
#pragma once

#include <malloc.h>

namespace bench {

inline double MegabytesInUse() {
  const struct mallinfo2 heap = mallinfo2();
  return static_cast<double>(heap.uordblks + heap.hblkhd) / (1 << 20);
}

}  // namespace bench
