// For what happens soon and tells nobody. Only tests include this.
#pragma once

#include <chrono>
#include <functional>
#include <thread>

// Waits until the condition holds; false when it still does not after a minute. Only the pauses
// count, so a machine on which everything takes ten times as long has ten minutes.
inline bool Eventually(const std::function<bool()>& condition) {
  constexpr std::chrono::milliseconds kPause(2);
  std::chrono::milliseconds patience = std::chrono::minutes(1);
  while (!condition()) {
    if ((patience -= kPause).count() < 0) return false;
    std::this_thread::sleep_for(kPause);
  }
  return true;
}
