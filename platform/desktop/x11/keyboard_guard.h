// A process that watches while this one types. What a person types meanwhile comes to the typing
// program, so a program that is stopped or hangs then would leave the whole desktop without a
// keyboard, and one that is killed would leave Caps Lock or another layout switched.
#pragma once

#include <sys/types.h>

#include <atomic>
#include <chrono>

#include "platform/desktop/x11/key_map.h"

namespace desktop::x11 {

class KeyboardGuard {
 public:
  // When the program is stopped or has gone, the connection is cut, by which the server takes back
  // all that it held, and locks and layout are set as given. A program that goes on later finds its
  // display gone.
  KeyboardGuard(const Connection& typing, const KeyboardState& before);
  ~KeyboardGuard();
  KeyboardGuard(const KeyboardGuard&) = delete;
  KeyboardGuard& operator=(const KeyboardGuard&) = delete;

  // The same happens when this time is over, whatever the program does. At first there is no such
  // end. False when nobody watches.
  bool CutAfter(std::chrono::milliseconds longest);

 private:
  using Clock = std::chrono::steady_clock;  // all processes read the same time from it
  using Deadline = std::atomic<Clock::rep>;

  [[noreturn]] void WatchOver(pid_t typist, int connection, const KeyboardState& before) noexcept;

  Deadline* const deadline_;  // in memory that both processes share
  pid_t process_;
};

}  // namespace desktop::x11
