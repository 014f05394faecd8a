/*
 * Hands out blocks from the C library's heap and makes chosen requests fail on purpose, following
 * a seeded sequence of numbers. KXMemAlloc asks KXStressFailure before it goes to the heap; the
 * answer depends on the record's chance, the shared seed and gwStressLevel. KXStressBegin sets the
 * seed and the chances before it lowers the level to 0, and KXStressEnd raises it again.
 */
#include "kernel/memory.h"

#include <malloc.h>

#include <algorithm>
#include <cstdlib>

#include "kernel/date.h"
#include "kernel/ini/ini.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace {

std::atomic<uint64_t> allocations = 0;

}  // namespace

void* KXMemAlloc(uint32_t flags, size_t size) {
  if (KXStressFailure(gtStressMemAlloc)) return nullptr;
  size = std::max<size_t>(size, 1);  // an empty block has an address of its own too
  void* block = (flags & kZeroFill) != 0 ? std::calloc(1, size) : std::malloc(size);
  // Counts successful requests only; KXMemFree takes nothing off.
  if (block != nullptr) allocations.fetch_add(1, std::memory_order_relaxed);
  return block;
}

void KXMemFree(void* block) { std::free(block); }

KXMemoryStats KXMemStats() {
  // uordblks leaves out the blocks that malloc mapped one by one, so hblkhd is added.
  const struct mallinfo2 heap = mallinfo2();
  return {.allocations = allocations.load(std::memory_order_relaxed),
          .in_use = heap.uordblks + heap.hblkhd,
          .free = heap.fordblks};
}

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
  // The exchange gives each question a step of its own even when threads ask together. From seed 1
  // the next number is 31415822: a chance of 2 divides it and fails the request, a chance of 3
  // leaves 2 and lets it pass.
  do {
    next = seed * 31415821 + 1;
  } while (!gdwStressSeed.compare_exchange_weak(seed, next));
  if (next % chance != 0) return false;
  // Raises the level while the line is logged, so that a question asked on the way is answered no
  // instead of leading back here.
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

// What was done is remembered, because the chances may change before the destructor has to undo
// it.
NoStress::NoStress() : raised_(AnyStress()) {
  if (raised_) ++gwStressLevel;
}

NoStress::~NoStress() {
  if (raised_) --gwStressLevel;
}

}  // namespace kernel
