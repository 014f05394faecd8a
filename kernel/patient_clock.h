// For limits of time that a busy machine must not use up.
#pragma once

#include <algorithm>
#include <chrono>
#include <utility>

namespace kernel {

// Goes on by a moment at most between two looks at it. Who looks often and finds that much time has
// passed was held up, and so, mostly, was whoever he waits for: neither has had that time.
template <typename Clock = std::chrono::steady_clock>
class PatientClock {
 public:
  using Time = typename Clock::time_point;

  Time Now() {
    constexpr std::chrono::milliseconds kLongestStep(250);
    const Time read = Clock::now();
    now_ +=
        std::min<typename Clock::duration>(read - std::exchange(last_read_, read), kLongestStep);
    return now_;
  }

 private:
  Time last_read_ = Clock::now();
  Time now_ = last_read_;
};

}  // namespace kernel
