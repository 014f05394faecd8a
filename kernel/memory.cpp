#include "kernel/memory.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <cstring>

#include "kernel/date.h"
#include "kernel/ini/ini.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace {

// Stands in front of every block: the size asked for, so that a block that grows can be zeroed from
// there.
struct alignas(std::max_align_t) Header {
  size_t size;
};

Header* HeaderOf(void* block) { return static_cast<Header*>(block) - 1; }

// The statistics. Each thread counts on a cache line of its own, so that no allocation waits for
// another thread; only the sum over all lines means something, since a block may be freed by
// another thread than its maker. A line goes to another thread when its own ends. The first line
// serves threads for which none is left and those that are ending.
struct alignas(64) Counters {
  std::atomic<uint64_t> allocations = 0;
  std::atomic<uint64_t> in_use = 0;
  std::atomic<bool> taken = false;
};
constinit std::array<Counters, 256> all_counters;
constinit Counters& shared_counters = all_counters[0];
constinit thread_local Counters* own_counters = nullptr;

struct OwnCounters {
  OwnCounters() {
    auto free_one = std::find_if(all_counters.begin() + 1, all_counters.end(),
                                 [](Counters& counters) { return !counters.taken.exchange(true); });
    own_counters = free_one != all_counters.end() ? &*free_one : &shared_counters;
  }
  ~OwnCounters() {
    own_counters->taken = false;
    own_counters = &shared_counters;
  }
};

[[gnu::noinline]] void TakeCounters() { static thread_local OwnCounters until_the_thread_ends; }

// Nobody else writes to a thread's own counters, which spares the cost of an atomic sum.
void Count(uint64_t allocations, uint64_t bytes) {
  if (own_counters == nullptr) TakeCounters();
  Counters& counters = *own_counters;
  constexpr auto kRelaxed = std::memory_order_relaxed;
  if (&counters == &shared_counters) {
    counters.allocations.fetch_add(allocations, kRelaxed);
    counters.in_use.fetch_add(bytes, kRelaxed);
  } else {
    counters.allocations.store(counters.allocations.load(kRelaxed) + allocations, kRelaxed);
    counters.in_use.store(counters.in_use.load(kRelaxed) + bytes, kRelaxed);
  }
}

}  // namespace

void* KXMemAlloc(uint32_t flags, size_t size) {
  if (KXStressFailure(gtStressMemAlloc) || size > SIZE_MAX - sizeof(Header)) return nullptr;
  size_t whole = sizeof(Header) + size;
  auto* header =
      static_cast<Header*>((flags & kZeroFill) != 0 ? std::calloc(1, whole) : std::malloc(whole));
  if (header == nullptr) return nullptr;
  header->size = size;
  Count(1, size);
  return header + 1;
}

void* KXMemRealloc(void* block, uint32_t flags, size_t size) {
  if (block == nullptr) return KXMemAlloc(flags, size);
  if (KXStressFailure(gtStressMemAlloc) || size > SIZE_MAX - sizeof(Header)) return nullptr;
  size_t old_size = HeaderOf(block)->size;
  auto* header = static_cast<Header*>(std::realloc(HeaderOf(block), sizeof(Header) + size));
  if (header == nullptr) return nullptr;
  header->size = size;
  block = header + 1;
  if ((flags & kZeroFill) != 0 && size > old_size) {
    std::memset(static_cast<char*>(block) + old_size, 0, size - old_size);
  }
  Count(0, size - old_size);
  return block;
}

void KXMemFree(void* block) {
  if (block == nullptr) return;
  Header* header = HeaderOf(block);
  Count(0, 0 - uint64_t{header->size});
  std::free(header);
}

void* KXPlainAlloc(uint32_t flags, size_t size) { return KXMemAlloc(flags, size); }
void KXPlainFree(void* block) { KXMemFree(block); }

// The system's allocator keeps size classes for each thread, so a pool is no more than its size.
struct KXPool {
  size_t block_size;
};

KXPool* KXPoolForSize(size_t size) {
  static constinit std::array<KXPool, 48> pools = [] {
    std::array<KXPool, 48> made{};
    for (size_t i = 0; i < made.size(); ++i) made[i].block_size = size_t{1} << i;
    return made;
  }();
  size_t place = size > 1 ? static_cast<size_t>(std::bit_width(size - 1)) : 0;
  return place < pools.size() ? &pools[place] : nullptr;
}

void* KXPoolAlloc(KXPool* pool, uint32_t flags) {
  return pool != nullptr ? KXMemAlloc(flags, pool->block_size) : nullptr;
}

void KXPoolFree(KXPool*, void* block) { KXMemFree(block); }

void KXMemStats(KXMemoryStats* stats) {
  *stats = {};
  stats->limit = -1;
  for (const Counters& counters : all_counters) {
    stats->allocations += counters.allocations.load(std::memory_order_relaxed);
    stats->in_use += counters.in_use.load(std::memory_order_relaxed);
  }
}

// Memory is not divided into configured blocks.
uint64_t KXMemBlockCount() { return 0; }

constinit tagSTRESSINFO gtStressMemAlloc{"Memory allocation"};
constinit tagSTRESSINFO gtStressMemLock{"Memory lock"};
constinit tagSTRESSINFO gtStressFileOpen{"File open"};
constinit tagSTRESSINFO gtStressFileRead{"File read"};
constinit tagSTRESSINFO gtStressFileWrite{"File write"};
constinit std::atomic<uint32_t> gdwStressSeed = 0;
constinit std::atomic<uint16_t> gwStressLevel = 1;

namespace {

struct StressSetting {
  const char* key;
  tagSTRESSINFO& record;
};
constexpr StressSetting kStressSettings[] = {{"StressMemAlloc", gtStressMemAlloc},
                                             {"StressMemLock", gtStressMemLock},
                                             {"StressFileOpen", gtStressFileOpen},
                                             {"StressFileRead", gtStressFileRead},
                                             {"StressFileWrite", gtStressFileWrite}};

bool AnyStress() {
  return std::ranges::any_of(kStressSettings, [](const StressSetting& setting) {
    return setting.record.dwChance.load(std::memory_order_relaxed) != 0;
  });
}

}  // namespace

bool KXStressFailure(tagSTRESSINFO& record) {
  uint32_t chance = record.dwChance.load(std::memory_order_relaxed);
  if (chance == 0 || gwStressLevel != 0) return false;
  uint32_t seed = gdwStressSeed, next;
  do {
    next = seed * 31415821 + 1;
  } while (!gdwStressSeed.compare_exchange_weak(seed, next));
  if (next % chance != 0) return false;
  kernel::NoStress while_logging;
  KXLogTrace(kernel::Format("%% Stress failure -- %s\n", record.psName).c_str());
  return true;
}

void KXStressBegin() {
  const bool wanted = (KXStartFlags() & kStartStress) != 0;
  auto setting = [&](const char* key) {
    return wanted ? static_cast<uint32_t>(KXKernelIniGetLong(KXKernelSection(), key, 0)) : 0;
  };
  const uint32_t seed = setting("StressSeed");
  gdwStressSeed = seed != 0 ? seed : KXTickCount();
  for (const StressSetting& stress : kStressSettings) stress.record.dwChance = setting(stress.key);
  if (AnyStress()) {
    KXLogWrite(kernel::Format("%% Stress seed = %u\n", gdwStressSeed.load()).c_str());
  }
  gwStressLevel = 0;
}

void KXStressEnd() { gwStressLevel = 1; }

namespace kernel {

NoStress::NoStress() : raised_(AnyStress()) {
  if (raised_) ++gwStressLevel;
}

NoStress::~NoStress() {
  if (raised_) --gwStressLevel;
}

}  // namespace kernel
