// Types through the XTest extension, so that programs cannot tell the keys from a person's. What
// counts is the text that arrives, whatever layout and locks are on.
#pragma once

#include <deque>
#include <functional>

#include "kernel/patient_clock.h"
#include "platform/desktop/x11/held_typing.h"
#include "platform/desktop/x11/key_map.h"
#include "platform/desktop/x11/keyboard_guard.h"

namespace desktop::x11 {

bool CanSendKeys(const Connection& x);
// Those that are down.
std::vector<xcb_keycode_t> HeldKeys(const Connection& x);
// The modifiers come first. None when the keyboard lacks one of them.
std::vector<xcb_keycode_t> KeysOf(const KeyMap& map, const Stroke& stroke);
void PressAndRelease(const Connection& x, const std::vector<xcb_keycode_t>& keys);

class Keyboard {
 public:
  explicit Keyboard(Connection& x) : x_(x) {}
  ~Keyboard();
  Keyboard(const Keyboard&) = delete;
  Keyboard& operator=(const Keyboard&) = delete;

  void WaitForKeysUp();
  void HoldTyping();
  void HoldTypingBehindEnter(xcb_window_t window);
  void AddEarlyKey(const TypedKey& key) { typing_.TakeEarly(key); }
  void PassOnTyping();
  bool BeginTyping(std::u32string_view text);
  void EndTyping();
  // To be called again and again while the keyboard is held, with the time of a pause before it.
  bool ShowLife(std::chrono::milliseconds pause = {});
  Sent SendKey(WindowId window, ReplayKeyCode code);
  Sent SendCharacter(WindowId window, char32_t character);

 private:
  using Clock = kernel::PatientClock<>;

  // Characters that no layout has, put on a key code that no key uses.
  struct Binding {
    xcb_keycode_t key;
    Symbols symbols;
  };

  void ReleaseHeldKeys();
  xcb_window_t FocusedWindow();
  bool IsTakenByHotKey(xcb_window_t focus);
  void BeginGuard();
  void HoldTypingAt(xcb_window_t front);
  void ReleaseTyping();
  void CollectTyping();
  std::unique_ptr<ServerGrab> GrabServerBetweenKeys();
  std::vector<TypedKey> TakeTyping();
  void GiveTypingBack();
  void AwaitReceiver();
  bool GiveKeysBack(const std::optional<Window>& receiver, std::vector<TypedKey>& keys);
  void StrikeAgain(const std::vector<TypedKey>& typed, xcb_window_t focus_to_watch);
  // None while somebody presses keys, or when the map is old.
  std::optional<Sent> TryStrike(WindowId window, uint8_t group,
                                const std::vector<xcb_keycode_t>& keys, bool may_wait);
  // The stroke is sought anew whenever somebody has set another layout.
  Sent Strike(WindowId window, const std::function<std::optional<Stroke>()>& find);
  std::optional<Stroke> FindKey(ReplayKeyCode code);
  std::optional<Stroke> FindOrBind(char32_t character);
  std::vector<xkb_keysym_t> SymbolsMissingFor(std::u32string_view text) const;
  void Bind(const std::vector<xkb_keysym_t>& missing);
  bool AreKeysLookedUp();
  void ReadMap();

  Connection& x_;
  std::optional<KeyMap> map_;  // only while typing
  bool is_map_old_ = false;    // somebody has set another layout since it was read
  KeyboardState before_;
  bool are_keys_stuck_ = false;  // after the last wait for them
  Clock clock_;
  std::optional<Clock::Time> taken_since_;  // by clock_; see IsTakenByHotKey
  // While a person's keys wait. They are meant for the receiver.
  std::optional<KeyboardGuard> guard_;
  xcb_window_t held_at_ = XCB_NONE, receiver_ = XCB_NONE;
  HeldTyping typing_;
  uint16_t num_lock_ = 0;               // its mask while it is on, as the person has left it
  bool is_serving_enter_ = false;       // from HoldTypingBehindEnter to PassOnTyping
  xcb_window_t typed_into_ = XCB_NONE;  // last
  // The least recently used comes first. Bindings outlast the typing: a busy program looks a key up
  // long after it was sent, and would find nothing.
  std::deque<Binding> bindings_;
};

}  // namespace desktop::x11
