// A process that watches while this one types. What a person types meanwhile comes to the typing
// program, so a program that is stopped then would leave the whole desktop without a keyboard, and
// one that is killed would leave Caps Lock or another layout switched.
#pragma once

#include <sys/types.h>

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

 private:
  pid_t process_;
};

}  // namespace desktop::x11
