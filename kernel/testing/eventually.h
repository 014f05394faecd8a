// For what happens soon and tells nobody. Only tests include this.
#pragma once

#include <functional>
#include <thread>

#include "kernel/patient_clock.h"

// Waits until the condition holds; false when it still does not after a minute, in which a machine
// that stands still counts for little.
inline bool Eventually(const std::function<bool()>& condition) {
  kernel::PatientClock clock;
  const auto give_up = clock.Now() + std::chrono::minutes(1);
  while (!condition()) {
    if (clock.Now() > give_up) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  return true;
}
