#include "api/pool/ticks.h"

#include <atomic>
#include <mutex>

#include "kernel/date.h"
#include "kernel/lasting.h"

namespace api {
namespace {

constexpr int kRandomBits = 24;
constexpr int32_t kRandomRange = 1 << kRandomBits;

std::atomic<uint32_t> clock_advance = 0;

RandomGenerator SeededByTheTime() {
  KXTime time;
  KXTimeNow(&time);
  const uint32_t of_day = (time.hours + 1u) * (time.minutes + 1u) * time.seconds;
  const uint32_t seed = (KXTickCount() + of_day) * 31415821u + 1;
  return {(seed & 0xFFFF) % 31329, ((seed * 24077 + 1) & 0xFFFF) % 30082};
}

struct SharedGenerator {
  std::mutex lock;
  RandomGenerator generator = SeededByTheTime();
};

}  // namespace

uint32_t Now() { return KXTickCount() + clock_advance.load(std::memory_order_relaxed); }

void AdvanceClock(uint32_t milliseconds) { clock_advance += milliseconds; }

// The constants are those of the published algorithm.
RandomGenerator::RandomGenerator(uint32_t first_seed, uint32_t second_seed) {
  uint32_t i = first_seed / 177 % 177 + 2, j = first_seed % 177 + 2;
  uint32_t k = second_seed / 169 % 178 + 1, l = second_seed % 169;
  for (int32_t& value : lagged_) {
    value = 0;
    for (int bit = 0; bit < kRandomBits; ++bit) {
      const uint32_t m = i * j % 179 * k % 179;
      i = j;
      j = k;
      k = m;
      l = (53 * l + 1) % 169;
      value = value * 2 + (l * m % 64 >= 32 ? 1 : 0);
    }
  }
}

uint32_t RandomGenerator::Next() {
  constexpr int32_t kStep = 7654321, kModulus = 16777213;
  int32_t& value = lagged_[long_place_];
  value = (value - lagged_[short_place_] + kRandomRange) % kRandomRange;
  long_place_ = (long_place_ + kLongLag - 1) % kLongLag;
  short_place_ = (short_place_ + kLongLag - 1) % kLongLag;
  sequence_ = (sequence_ - kStep + kModulus) % kModulus;
  return static_cast<uint32_t>((value - sequence_ + kRandomRange) % kRandomRange);
}

uint32_t RandomNumber() {
  auto& shared = kernel::OfProcess<SharedGenerator>();
  std::lock_guard guard(shared.lock);
  return static_cast<uint32_t>(uint64_t{shared.generator.Next()} * UINT32_MAX >> kRandomBits);
}

}  // namespace api
