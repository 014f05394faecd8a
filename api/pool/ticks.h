// Time and chance as the pools see them. Ticks are milliseconds that wrap at 32 bits.
#pragma once

#include <cstdint>

namespace api {

uint32_t Now();
// Lets tests pass the pools' minutes and hours at once. Threads that already wait do not notice.
void AdvanceClock(uint32_t milliseconds);

// Whether more than the interval has passed since the start.
constexpr bool Elapsed(uint32_t start, uint32_t now, uint32_t interval) {
  return now - start > interval;
}

// The universal generator of Marsaglia and Zaman (RANMAR): 24 bits from a lagged subtraction, mixed
// with an arithmetic sequence.
class RandomGenerator {
 public:
  RandomGenerator(uint32_t first_seed, uint32_t second_seed);  // at most 31328 and 30081
  uint32_t Next();                                             // below 2 to the 24

 private:
  static constexpr int kLongLag = 97, kShortLag = 33;
  int32_t lagged_[kLongLag];
  int32_t sequence_ = 362436;
  int long_place_ = kLongLag - 1, short_place_ = kShortLag - 1;
};

// Uniform over 32 bits, from one generator for all threads.
uint32_t RandomNumber();

}  // namespace api
