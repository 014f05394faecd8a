// Hot keys as grabs on the root window: the server hands us just these keys and keeps them from
// every window, so no other typing is ever seen. Whoever grabs a key must keep waiting for it: from
// its press until then, all other keys wait too.
#pragma once

#include "kernel/patient_clock.h"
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
  void KeepTypingFor(xcb_window_t window);
  void LendKeyboard();

 private:
  using Clock = kernel::PatientClock<>;

  struct Grabbed {
    ReplayKeyCode code;
    xcb_keycode_t key;
  };

  bool GrabInAllLockStates(const Grabbed& grab);
  void Ungrab(const Grabbed& grab);
  void FollowKeyMap();
  void Watch(xcb_window_t window, bool is_wanted);
  xcb_window_t StopExpecting();
  void HoldKeyboard(const xcb_key_press_event_t& press);
  void GoOnAfterKey();
  void WaitForLife();
  void ReadAnswer();
  bool HasExpectedProgramCome();
  bool IsHoldOver();
  void LetKeyboardGo();
  void PassOn(const std::vector<xcb_key_press_event_t>& early_keys);
  std::optional<KeyPress> PressIn(const xcb_generic_event_t& event) const;
  void Note(const xcb_generic_event_t& event);
  std::optional<KeyPress> TakePress();

  Connection& x_;
  const int wake_;             // an eventfd
  std::optional<KeyMap> map_;  // from the first grab on; reading it takes longer than a grab
  std::vector<Grabbed> grabs_;
  bool map_changed_ = false;
  bool is_frozen_ = false;  // the server waits for our word on the last key
  xcb_key_release_event_t last_release_ = {};

  // From the press of a hot key until the window that it pops up can take what is typed.
  std::optional<Clock::Time> holding_until_;
  Clock clock_;                // read at every look while the keyboard is held
  ReplayKeyCode hot_key_ = 0;  // that was pressed last
  Time hot_key_time_ = 0;
  uint16_t held_with_hot_key_ = 0;  // the mask of its modifiers
  xcb_window_t expected_ = XCB_NONE;
  // What that window does. One that was in front has to say so.
  enum class Course { kUnknown, kComes, kGoes } course_ = Course::kComes;
  bool has_gone_ = false;  // it has come, and does not have the focus any more
  // A busy machine may take long to bring that window up, but then its process does something.
  uint32_t expected_process_ = 0;
  std::string sleeps_before_;
  Clock::Time alive_by_;
  // Struck while the modifiers were still down, or before a replay had the keyboard.
  std::vector<xcb_key_press_event_t> early_keys_;
  bool is_lent_ = false;  // to a replay
};

}  // namespace desktop::x11
