#include "platform/desktop/x11/held_typing.h"

#include <algorithm>
#include <utility>

namespace desktop::x11 {
namespace {

// Num Lock has done its work by the time of the text; Caps Lock is struck again, because the typing
// switches it off.
bool IsModifier(xkb_keysym_t symbol) {
  const bool is_lock = symbol == XKB_KEY_Caps_Lock || symbol == XKB_KEY_Shift_Lock;
  const bool is_usual = symbol >= XKB_KEY_Shift_L && symbol <= XKB_KEY_Hyper_R && !is_lock;
  return is_usual || symbol == XKB_KEY_ISO_Level3_Shift || symbol == XKB_KEY_Num_Lock;
}

bool IsEnter(xkb_keysym_t symbol) { return symbol == XKB_KEY_Return || symbol == XKB_KEY_KP_Enter; }

}  // namespace

void HeldTyping::Take(const xcb_generic_event_t& event) {
  const auto& key = reinterpret_cast<const xcb_key_press_event_t&>(event);
  if (event.response_type == XCB_KEY_RELEASE) last_release_ = key;
  if (event.response_type != XCB_KEY_PRESS) return;
  const bool is_repeat = key.detail == last_release_.detail && key.time == last_release_.time;
  keys_.push_back({key.detail, key.state, is_repeat});
}

void HeldTyping::BeginText() { count_before_text_ = std::min(count_before_text_, keys_.size()); }

std::vector<TypedKey> HeldTyping::Release(
    const std::function<xkb_keysym_t(xcb_keycode_t)>& symbol_of) {
  const size_t count_unseen =
      is_behind_enter_ ? early_.size() + std::min(count_before_text_, keys_.size()) : 0;
  std::vector<TypedKey> typed = std::exchange(early_, {});
  typed.insert(typed.end(), keys_.begin(), keys_.end());
  keys_.clear();

  std::vector<TypedKey> meant;
  for (size_t i = 0; i < typed.size(); ++i) {
    const TypedKey& key = typed[i];
    const xkb_keysym_t symbol = symbol_of(key.key);
    const bool is_second_enter = meant.empty() && i < count_unseen && IsEnter(symbol);
    // Who types fast enough strikes a letter twice in no time, too.
    const bool is_as_before =
        !meant.empty() && meant.back().key == key.key && meant.back().state == key.state;
    const bool stays_down = key.is_repeat && !is_as_before;
    if (!IsModifier(symbol) && !is_second_enter && !stays_down) meant.push_back(key);
  }
  is_behind_enter_ &= meant.empty();
  return meant;
}

}  // namespace desktop::x11
