// A bound on what one search may do. It counts steps and not time, so that a text brings the same
// answer on a busy machine as on an idle one.
#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>

namespace indexes {

class SearchWork {
 public:
  // A step is a node or an entry of an index, and takes 10 to 30 ns. Among thirty million addresses
  // "s*, anytown" needs two million steps, and a whole address, however mistyped, less than one.
  static constexpr uint64_t kMostSteps = 2'500'000;
  // Of reading an address and comparing it with the text.
  static constexpr uint64_t kStepsOfAddress = 200;
  // Between two calls of a scan's progress callback.
  static constexpr uint64_t kStepsOfScan = 1000;

  SearchWork() = default;
  explicit SearchWork(uint64_t most_steps) : left_(most_steps) {}

  // For work that the search can do without. What it does is not done by the search.
  SearchWork Aside(uint64_t most_steps) const {
    SearchWork aside = *this;
    aside.left_ = std::min(left_, most_steps);
    return aside;
  }

  // No other one in the process has it, but for what is done aside.
  uint64_t Number() const { return number_; }

  // Returns whether the search may go on.
  bool Do(uint64_t steps) {
    left_ -= std::min(left_, steps);
    return left_ > 0;
  }
  // Whether it could go on after these, which are not done yet.
  bool CouldDo(uint64_t steps) const { return steps < left_; }

 private:
  static inline std::atomic<uint64_t> last_number_ = 0;

  uint64_t number_ = ++last_number_;
  uint64_t left_ = kMostSteps;
};

}  // namespace indexes
