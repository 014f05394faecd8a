// Hot keys as grabs on the root window: the server hands us just these keys and keeps them from
// every window, so no other typing is ever seen.
#pragma once

#include "platform/desktop/x11/key_map.h"

namespace desktop::x11 {

class HotKeys {
 public:
  explicit HotKeys(Connection& x);
  ~HotKeys();
  HotKeys(const HotKeys&) = delete;
  HotKeys& operator=(const HotKeys&) = delete;

  bool Grab(ReplayKeyCode code);
  void ReleaseGrabs();
  std::optional<KeyPress> WaitForKey(std::optional<std::chrono::milliseconds> longest);
  void Wake();

 private:
  struct Grabbed {
    ReplayKeyCode code;
    xcb_keycode_t key;
  };

  bool GrabInAllLockStates(const Grabbed& grab);
  void Ungrab(const Grabbed& grab);
  void WatchKeyMap();
  void FollowKeyMap();
  std::optional<KeyPress> TakePress();

  Connection& x_;
  const int wake_;  // an eventfd
  std::vector<Grabbed> grabs_;
};

}  // namespace desktop::x11
