// Whoever may only read a file can lock it, for as long as he likes. So nothing waits for a lock in
// the system, where there is no end: it is asked for again and again, for some seconds.
#pragma once

#include <chrono>
#include <thread>

namespace kernel {

inline constexpr std::chrono::seconds kPatience(5);

// Whether `attempt` has succeeded at last. Only the pauses between attempts count: on a busy
// machine much time may pass in which nobody gets on, neither this process nor the one that it
// waits for.
template <typename Attempt>
bool TryFor(std::chrono::milliseconds patience, Attempt attempt) {
  std::chrono::milliseconds pause(1);
  while (!attempt()) {
    if (patience.count() <= 0) return false;
    std::this_thread::sleep_for(pause);
    patience -= pause;
    if (pause < std::chrono::milliseconds(32)) pause *= 2;
  }
  return true;
}

template <typename Attempt>
bool TryForSomeSeconds(Attempt attempt) {
  return TryFor(kPatience, attempt);
}

}  // namespace kernel
