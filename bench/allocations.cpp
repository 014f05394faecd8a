/*
 * Replaces the global operator new and delete with malloc and free, counting each request on the
 * way.
 */
#include "bench/allocations.h"

#include <cstdlib>
#include <new>

int64_t allocations = 0;

[[gnu::noinline]] void* operator new(size_t size) {
  // Counted before malloc, so a request that throws counts too.
  ++allocations;
  if (void* memory = std::malloc(size)) return memory;
  throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept { std::free(memory); }
