// What a person types while the keyboard is held for a paste, until it is struck again behind that.
#pragma once

#include <xcb/xcb.h>
#include <xkbcommon/xkbcommon.h>

#include <cstddef>
#include <functional>
#include <limits>
#include <vector>

namespace desktop::x11 {

struct TypedKey {
  xcb_keycode_t key;
  uint16_t state;  // masks of the modifiers that were down
  // A key that stays down comes up and goes down again and again, in no time.
  bool is_repeat = false;
};

class HeldTyping {
 public:
  // Behind an Enter that has accepted an address, another one means the same until the text begins:
  // nobody has seen anything of it yet.
  explicit HeldTyping(bool is_behind_enter = false) : is_behind_enter_(is_behind_enter) {}

  void Take(const xcb_generic_event_t& event);
  // For one that was struck before the keyboard was held. Such keys may be told at any time.
  void TakeEarly(const TypedKey& key) { early_.push_back(key); }
  void BeginText();

  bool IsEmpty() const { return early_.empty() && keys_.empty(); }
  // All in their order, without modifiers, which their keys' states tell, and without what was not
  // meant for the text's window: that second Enter, and the repeats of a key that went down before,
  // such as the accepting Enter or the letter of a hot key.
  std::vector<TypedKey> Release(const std::function<xkb_keysym_t(xcb_keycode_t)>& symbol_of);

 private:
  bool is_behind_enter_;
  size_t count_before_text_ = std::numeric_limits<size_t>::max();  // of keys_
  std::vector<TypedKey> early_, keys_;
  xcb_key_release_event_t last_release_ = {};
};

}  // namespace desktop::x11
