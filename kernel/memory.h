// Memory that crosses a module's boundary, its statistics, and the failures that tests inject.
// Inside a module use standard containers. The allocator reports nothing: callers name what they
// could not get.
#pragma once

#include <atomic>
#include <memory>
#include <new>

#include "kernel/types.h"

inline constexpr uint32_t kZeroFill = 1;

void* KXMemAlloc(uint32_t flags, size_t size);
void KXMemFree(void* block);

struct KXMemoryStats {
  uint64_t allocations;  // through KXMemAlloc
  uint64_t in_use;  // bytes, however they were allocated; without the data files, which are mapped
  uint64_t free;    // bytes that the process keeps for its next allocations
};
KXMemoryStats KXMemStats();

// One kind of failure that can be injected: one question in `dwChance` answers "fail", none while
// it is 0. What asks: memory.cpp and file.cpp.
struct tagSTRESSINFO {
  const char* psName;
  std::atomic<uint32_t> dwChance = 0;
};
extern tagSTRESSINFO gtStressMemAlloc, gtStressMemLock, gtStressFileOpen, gtStressFileRead,
    gtStressFileWrite;
extern std::atomic<uint32_t> gdwStressSeed;
extern std::atomic<uint16_t> gwStressLevel;  // 0 while failures are injected
bool KXStressFailure(tagSTRESSINFO& record);
// Called by the kernel's start and last stop; reads the Stress settings of the kernel's
// configuration, which count only with kStartStress.
void KXStressBegin();
void KXStressEnd();

namespace kernel {

struct MemFree {
  void operator()(void* block) const { KXMemFree(block); }
};
// A block of kernel memory with an owner.
template <typename T>
using Block = std::unique_ptr<T, MemFree>;

// Lets a standard container take kernel memory: it then counts in the statistics and meets injected
// failures, as std::bad_alloc.
template <typename T>
struct Allocator {
  using value_type = T;
  Allocator() = default;
  template <typename U>
  Allocator(const Allocator<U>&) {}
  T* allocate(size_t count) {
    void* block = count <= SIZE_MAX / sizeof(T) ? KXMemAlloc(0, count * sizeof(T)) : nullptr;
    if (block == nullptr) throw std::bad_alloc();
    return static_cast<T*>(block);
  }
  void deallocate(T* block, size_t) { KXMemFree(block); }
  friend bool operator==(const Allocator&, const Allocator&) { return true; }
};

// Keeps failures from being injected in a scope that must not fail.
class NoStress {
 public:
  NoStress();
  ~NoStress();
  NoStress(const NoStress&) = delete;
  NoStress& operator=(const NoStress&) = delete;

 private:
  bool raised_;
};

}  // namespace kernel
