// Lets long work call the progress callback when its time has come, and ends it when the search has
// done all that it may, at the cost of a counter.
#pragma once

#include <functional>
#include <utility>

#include "engine/indexes/dictionary/dictionary.h"

namespace dictionary {

class Pace {
 public:
  Pace() = default;
  // All must outlive this.
  Pace(const Clock::time_point* deadline, const std::function<KXStatus()>& progress,
       indexes::SearchWork* work)
      : deadline_(progress ? deadline : nullptr), progress_(&progress), work_(work) {}

  // Anything but 0 is to end the work.
  [[nodiscard]] KXStatus Step(size_t steps = 1) {
    steps_ += steps;
    return steps_ - steps_at_look_ < kStepsBetweenLooks ? 0 : Look();
  }
  size_t Steps() const { return steps_; }
  // Of the work that this is a part of; 0: none.
  uint64_t WorkNumber() const { return work_ != nullptr ? work_->Number() : 0; }
  bool CouldStep(size_t steps) const { return work_ == nullptr || work_->CouldDo(steps); }

 private:
  static constexpr size_t kStepsBetweenLooks = 50;

  KXStatus Look() {
    const size_t done = steps_ - std::exchange(steps_at_look_, steps_);
    if (work_ != nullptr && !work_->Do(done)) return kTooManyMatches;
    return deadline_ != nullptr && Clock::now() >= *deadline_ ? (*progress_)() : 0;
  }

  const Clock::time_point* deadline_ = nullptr;
  const std::function<KXStatus()>* progress_ = nullptr;
  indexes::SearchWork* work_ = nullptr;
  size_t steps_ = 0, steps_at_look_ = 0;
};

}  // namespace dictionary
