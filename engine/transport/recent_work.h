// How much work somebody has lately been for the server: one connection, or all of one address. By
// it those who wait are put in order (ServerThreads), so that many small requests count as much as
// a few large ones.
#pragma once

#include <atomic>
#include <cmath>
#include <cstdint>

#include "kernel/date.h"

namespace transport {

// Threads may use one object at the same time. An addition that is lost now and then does no harm.
class RecentWork {
 public:
  // In milliseconds of processor time, of which half is forgotten every second.
  double Now() const {
    const double work = work_.load(std::memory_order_relaxed);
    if (work == 0) return 0;
    const int64_t age = kernel::SteadyMilliseconds() - counted_at_.load(std::memory_order_relaxed);
    return age > 0 ? work * std::exp2(-static_cast<double>(age) / 1000) : work;
  }
  void Add(double work) {
    work_.store(Now() + work, std::memory_order_relaxed);
    counted_at_.store(kernel::SteadyMilliseconds(), std::memory_order_relaxed);
  }

 private:
  std::atomic<double> work_ = 0;
  std::atomic<int64_t> counted_at_ = 0;
};

}  // namespace transport
