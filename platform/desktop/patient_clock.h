// For deadlines by which another program must have done something.
#pragma once

#include <algorithm>
#include <chrono>
#include <utility>

namespace desktop {

// Stands still while nobody reads it, except for a moment. A machine that has held up this process
// has mostly held up the other one too, which then gets its time after all.
class PatientClock {
 public:
  using Time = std::chrono::steady_clock::time_point;

  Time Now() {
    constexpr std::chrono::milliseconds kLongestStep(100);
    const Time read = std::chrono::steady_clock::now();
    now_ += std::min<Time::duration>(read - std::exchange(last_read_, read), kLongestStep);
    return now_;
  }

 private:
  Time last_read_ = std::chrono::steady_clock::now();
  Time now_ = last_read_;
};

}  // namespace desktop
