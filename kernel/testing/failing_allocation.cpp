#include "kernel/testing/failing_allocation.h"

#include <cstdlib>
#include <new>

namespace {

// Counts down to the allocation that fails, which is number 1; 0 when none is to.
thread_local size_t until_failure = 0;

void* AllocateOrNull(size_t size) {
  const bool fails = until_failure != 0 && --until_failure == 0;
  return fails ? nullptr : std::malloc(size != 0 ? size : 1);
}

void* AllocateOrThrow(size_t size) {
  void* block = AllocateOrNull(size);
  if (block == nullptr) throw std::bad_alloc();
  return block;
}

}  // namespace

FailingAllocation::FailingAllocation(size_t successes) { until_failure = successes + 1; }
FailingAllocation::~FailingAllocation() { until_failure = 0; }
bool FailingAllocation::HasFailed() const { return until_failure == 0; }

// Every form is replaced, since a sanitizer brings its own and would find them mixed.
void* operator new(size_t size) { return AllocateOrThrow(size); }
void* operator new[](size_t size) { return AllocateOrThrow(size); }
void* operator new(size_t size, const std::nothrow_t&) noexcept { return AllocateOrNull(size); }
void* operator new[](size_t size, const std::nothrow_t&) noexcept { return AllocateOrNull(size); }
void operator delete(void* block) noexcept { std::free(block); }
void operator delete[](void* block) noexcept { std::free(block); }
void operator delete(void* block, size_t) noexcept { std::free(block); }
void operator delete[](void* block, size_t) noexcept { std::free(block); }
void operator delete(void* block, const std::nothrow_t&) noexcept { std::free(block); }
void operator delete[](void* block, const std::nothrow_t&) noexcept { std::free(block); }
