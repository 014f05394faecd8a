// Lets long work call the progress callback when its time has come, at the cost of a counter.
#pragma once

#include <functional>

#include "engine/indexes/dictionary/dictionary.h"

namespace dictionary {

class Pace {
 public:
  Pace() = default;
  // Both must outlive this.
  Pace(const Clock::time_point* deadline, const std::function<KXStatus()>& progress)
      : deadline_(progress ? deadline : nullptr), progress_(&progress) {}

  // Anything but 0 is to end the work.
  [[nodiscard]] KXStatus Step() {
    if (++steps_ < kStepsBetweenLooks) return 0;
    steps_ = 0;
    return deadline_ != nullptr && Clock::now() >= *deadline_ ? (*progress_)() : 0;
  }

 private:
  static constexpr unsigned kStepsBetweenLooks = 50;

  const Clock::time_point* deadline_ = nullptr;
  const std::function<KXStatus()>* progress_ = nullptr;
  unsigned steps_ = 0;
};

}  // namespace dictionary
