// What the keys of the keyboard give, as read at one moment. X calls each of the installed layouts
// a group; one of them is active.
#pragma once

#include <xkbcommon/xkbcommon.h>

#include <array>
#include <map>
#include <unordered_map>

#include "platform/desktop/desktop.h"
#include "platform/desktop/x11/connection.h"

namespace desktop::x11 {

inline constexpr xcb_keycode_t kFirstKeycode = 8;  // the place 0, where no keyboard has a key
inline constexpr uint16_t kAltMask = XCB_MOD_MASK_1;
inline constexpr uint16_t kNumLockMask = XCB_MOD_MASK_2;

// The modifier mask of X for the modifier bits of a key code, and back.
uint16_t MaskOf(ReplayKeyCode code);
ReplayKeyCode ModifiersOf(uint16_t mask);

struct KeyboardState {
  uint8_t held = 0;  // masks of modifiers
  uint8_t locked = 0;
  uint8_t group = 0;
};
KeyboardState ReadKeyboardState(Connection& x);
// Sets the layout and those locks that change letters. The state of this connection's keyboard must
// have been read before.
void LockKeyboard(Connection& x, uint8_t locks, uint8_t group);
void SetNumLock(Connection& x, bool is_on);
// What keys without any are to give by themselves and with Shift.
using Symbols = std::array<xkb_keysym_t, 2>;
// Sets them for keys that give nothing, or takes them from keys that have them so. All programs
// read the keyboard anew for every change, so there is one for all keys.
void SetSymbols(Connection& x, const std::map<xcb_keycode_t, Symbols>& symbols);
// From now on the connection gets an event for each change of what the keys give, and if wanted for
// each change of the active layout.
void WatchKeyMap(Connection& x, bool with_active_layout);
bool IsKeyMapEvent(const Connection& x, const xcb_generic_event_t& event);
// A bit for each that is lit.
uint32_t ReadKeyboardLamps(Connection& x);

// How one key is struck.
struct Stroke {
  xcb_keycode_t key;
  uint8_t group;
  ReplayKeyCode modifiers = 0;
  bool third_level = false;  // with AltGr
};

class KeyMap {
 public:
  explicit KeyMap(Connection& x);

  Layout ActiveLayout() const;

  // Both prefer the active layout to the other installed ones.
  std::optional<Stroke> StrokeForKey(ReplayKeyCode code) const;
  std::optional<Stroke> StrokeForCharacter(char32_t character) const;

  // The first key that gives this symbol by itself; 0 when there is none.
  xcb_keycode_t KeycodeOf(xkb_keysym_t symbol, uint8_t group) const;
  xkb_keysym_t SymbolOf(xcb_keycode_t key, uint8_t group) const;
  // The key codes that give nothing at all.
  std::vector<xcb_keycode_t> SpareKeycodes() const;

 private:
  std::vector<uint8_t> GroupsActiveFirst() const;
  void NoteCharacters(uint8_t group);
  ReplayKeyCode VirtualKeyOf(xcb_keycode_t key) const;

  std::shared_ptr<xkb_keymap> keymap_;  // null when the server has none to give
  uint8_t active_group_ = 0;
  std::unordered_map<char32_t, Stroke> characters_;
};

}  // namespace desktop::x11
