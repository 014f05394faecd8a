#include "platform/desktop/x11/key_map.h"

#include <xkbcommon/xkbcommon-x11.h>

#include <cstring>

#include "platform/desktop/x11/xkb.h"

namespace desktop::x11 {
namespace {

constexpr unsigned kLastKeycode = 255;
// Caps Lock, and Shift where a layout locks that instead.
constexpr uint8_t kCaseLocks = XCB_MOD_MASK_LOCK | XCB_MOD_MASK_SHIFT;
constexpr std::pair<ReplayKeyCode, uint16_t> kModifierMasks[] = {
    {kAlt, kAltMask}, {kShift, XCB_MOD_MASK_SHIFT}, {kCtrl, XCB_MOD_MASK_CONTROL}};

using XkbState = std::unique_ptr<xkb_state, decltype(&xkb_state_unref)>;

// The extension must be asked for once on every connection; asking again does no harm.
bool UseXkb(Connection& x) {
  const xcb_query_extension_reply_t* extension = xcb_get_extension_data(x.Get(), &xcb_xkb_id);
  if (extension == nullptr || !extension->present) return false;
  const auto reply = x.Ask(xcb_xkb_use_extension, xcb_xkb_use_extension_reply,
                           XKB_X11_MIN_MAJOR_XKB_VERSION, XKB_X11_MIN_MINOR_XKB_VERSION);
  return reply && reply->supported;
}

std::shared_ptr<xkb_keymap> ReadKeymap(Connection& x) {
  if (!UseXkb(x)) return nullptr;
  const std::unique_ptr<xkb_context, decltype(&xkb_context_unref)> context(
      xkb_context_new(XKB_CONTEXT_NO_DEFAULT_INCLUDES), xkb_context_unref);
  const int32_t device = xkb_x11_get_core_keyboard_device_id(x.Get());
  if (!context || device < 0) return nullptr;
  return {
      xkb_x11_keymap_new_from_device(context.get(), x.Get(), device, XKB_KEYMAP_COMPILE_NO_FLAGS),
      xkb_keymap_unref};
}

// The character of a key in this state; 0 for dead keys, control keys and the numeric keypad, which
// depends on Num Lock.
char32_t PrintedBy(xkb_state* state, xcb_keycode_t key) {
  const xkb_keysym_t symbol = xkb_state_key_get_one_sym(state, key);
  const bool is_function_key = symbol >= XKB_KEY_BackSpace && symbol <= XKB_KEY_Delete;
  return is_function_key ? 0 : xkb_keysym_to_utf32(symbol);
}

}  // namespace

uint16_t MaskOf(ReplayKeyCode code) {
  uint16_t mask = 0;
  for (const auto& [bit, x_bit] : kModifierMasks) mask |= (code & bit) != 0 ? x_bit : 0;
  return mask;
}

ReplayKeyCode ModifiersOf(uint16_t mask) {
  ReplayKeyCode code = 0;
  for (const auto& [bit, x_bit] : kModifierMasks) code |= (mask & x_bit) != 0 ? bit : 0;
  return code;
}

KeyboardState ReadKeyboardState(Connection& x) {
  if (!UseXkb(x)) return {};
  const auto state = x.Ask(xcb_xkb_get_state, xcb_xkb_get_state_reply, XCB_XKB_ID_USE_CORE_KBD);
  if (!state) return {};
  return {.held = state->baseMods, .locked = state->lockedMods, .group = state->lockedGroup};
}

void LockKeyboard(Connection& x, uint8_t locks, uint8_t group) {
  xcb_xkb_latch_lock_state(x.Get(), XCB_XKB_ID_USE_CORE_KBD, kCaseLocks, locks & kCaseLocks, true,
                           group, 0, false, 0);
}

void SetNumLock(Connection& x, bool is_on) {
  xcb_xkb_latch_lock_state(x.Get(), XCB_XKB_ID_USE_CORE_KBD, kNumLockMask, is_on ? kNumLockMask : 0,
                           false, 0, 0, false, 0);
}

// The request for one key after the other would be as many changes, so it names all keys from the
// first to the last. Those in between keep what they have, as nobody else may change it meanwhile.
void SetSymbols(Connection& x, const std::map<xcb_keycode_t, Symbols>& symbols) {
  if (symbols.empty() || !UseXkb(x)) return;
  constexpr xcb_xkb_key_sym_map_t kNothing = {};
  constexpr xcb_xkb_key_sym_map_t kWithAndWithoutShift = {
      .kt_index = {1}, .groupInfo = 1, .width = 2, .nSyms = 2};
  const xcb_keycode_t first = symbols.begin()->first;
  const auto count = static_cast<uint8_t>(symbols.rbegin()->first - first + 1);

  xcb_grab_server(x.Get());
  const auto map =
      x.Ask(xcb_xkb_get_map, xcb_xkb_get_map_reply, XCB_XKB_ID_USE_CORE_KBD, 0,
            XCB_XKB_MAP_PART_KEY_SYMS, 0, 0, first, count, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0);
  if (map) {
    std::string keys;
    uint16_t symbol_count = 0;
    const auto* old = static_cast<const char*>(xcb_xkb_get_map_map(map.get()));
    for (unsigned key = first; key < first + unsigned{map->nKeySyms}; ++key) {
      xcb_xkb_key_sym_map_t head;
      std::memcpy(&head, old, sizeof head);
      const char* values = old + sizeof head;
      old = values + head.nSyms * sizeof(xkb_keysym_t);
      if (const auto found = symbols.find(key); found != symbols.end()) {
        head = found->second[0] != XKB_KEY_NoSymbol ? kWithAndWithoutShift : kNothing;
        values = reinterpret_cast<const char*>(found->second.data());
      }
      keys.append(reinterpret_cast<const char*>(&head), sizeof head);
      keys.append(values, head.nSyms * sizeof(xkb_keysym_t));
      symbol_count += head.nSyms;
    }
    xcb_xkb_set_map(x.Get(), XCB_XKB_ID_USE_CORE_KBD, XCB_XKB_MAP_PART_KEY_SYMS, 0, map->minKeyCode,
                    map->maxKeyCode, 0, 0, first, map->nKeySyms, symbol_count, 0, 0, 0, 0, 0, 0, 0,
                    0, 0, 0, 0, 0, 0, 0, 0, 0, keys.data());
  }
  xcb_ungrab_server(x.Get());
  x.Sync();
}

// Of all changes of state only that of the layout is asked for, so typing never wakes anybody.
void WatchKeyMap(Connection& x, bool with_active_layout) {
  if (!UseXkb(x)) return;
  constexpr uint16_t kMapEvents =
      XCB_XKB_EVENT_TYPE_NEW_KEYBOARD_NOTIFY | XCB_XKB_EVENT_TYPE_MAP_NOTIFY;
  xcb_xkb_select_events_details_t details = {};
  if (with_active_layout) {
    details.affectState = details.stateDetails = XCB_XKB_STATE_PART_GROUP_LOCK;
  }
  x.Succeeded(xcb_xkb_select_events_aux_checked(
      x.Get(), XCB_XKB_ID_USE_CORE_KBD, kMapEvents | XCB_XKB_EVENT_TYPE_STATE_NOTIFY, 0, kMapEvents,
      XCB_XKB_MAP_PART_KEY_SYMS, XCB_XKB_MAP_PART_KEY_SYMS, &details));
}

bool IsKeyMapEvent(const Connection& x, const xcb_generic_event_t& event) {
  const xcb_query_extension_reply_t* extension = xcb_get_extension_data(x.Get(), &xcb_xkb_id);
  return extension != nullptr && extension->present && TypeOf(event) == extension->first_event;
}

uint32_t ReadKeyboardLamps(Connection& x) {
  if (!UseXkb(x)) return 0;
  const auto lamps = x.Ask(xcb_xkb_get_indicator_state, xcb_xkb_get_indicator_state_reply,
                           XCB_XKB_ID_USE_CORE_KBD);
  return lamps ? lamps->state : 0;
}

KeyMap::KeyMap(Connection& x) : keymap_(ReadKeymap(x)), active_group_(ReadKeyboardState(x).group) {
  for (uint8_t group : GroupsActiveFirst()) NoteCharacters(group);
}

std::vector<uint8_t> KeyMap::GroupsActiveFirst() const {
  if (!keymap_) return {};
  std::vector<uint8_t> groups = {active_group_};
  for (uint8_t group = 0; group < xkb_keymap_num_layouts(keymap_.get()); ++group) {
    if (group != active_group_) groups.push_back(group);
  }
  return groups;
}

// The first way to a character is kept. Key codes rise from the main block to the rare keys, which
// remote desktops and virtual machines often do not know.
void KeyMap::NoteCharacters(uint8_t group) {
  const XkbState state(xkb_state_new(keymap_.get()), xkb_state_unref);
  if (!state) return;

  xkb_mod_mask_t third_level = 0;
  if (const xcb_keycode_t key = KeycodeOf(XKB_KEY_ISO_Level3_Shift, group)) {
    xkb_state_update_mask(state.get(), 0, 0, 0, 0, 0, group);
    xkb_state_update_key(state.get(), key, XKB_KEY_DOWN);
    third_level = xkb_state_serialize_mods(state.get(), XKB_STATE_MODS_DEPRESSED);
  }

  for (const xkb_mod_mask_t level : {xkb_mod_mask_t{0}, third_level}) {
    for (unsigned key = kFirstKeycode; key <= kLastKeycode; ++key) {
      for (const ReplayKeyCode shift : {ReplayKeyCode{0}, kShift}) {
        const Stroke stroke = {static_cast<xcb_keycode_t>(key), group, shift, level != 0};
        xkb_state_update_mask(state.get(), level | MaskOf(shift), 0, 0, 0, 0, group);
        if (const char32_t character = PrintedBy(state.get(), stroke.key)) {
          characters_.try_emplace(character, stroke);
        }
      }
    }
  }
}

// A key that has no letter, at a place where the table has one, has no virtual key.
ReplayKeyCode KeyMap::VirtualKeyOf(xcb_keycode_t key) const {
  const Key* by_symbol = KeyWithSymbol(SymbolOf(key, active_group_));
  if (by_symbol != nullptr && IsLetterKey(by_symbol->virtual_key)) return by_symbol->virtual_key;
  const Key* by_place = KeyAt(key - kFirstKeycode);
  return by_place != nullptr && !IsLetterKey(by_place->virtual_key) ? by_place->virtual_key : 0;
}

Layout KeyMap::ActiveLayout() const {
  Layout layout;
  for (const auto& [character, stroke] : characters_) {
    if (stroke.group != active_group_ || stroke.third_level) continue;
    if (const ReplayKeyCode key = VirtualKeyOf(stroke.key)) {
      layout.entries.push_back({key | stroke.modifiers, character});
    }
  }
  return layout;
}

std::optional<Stroke> KeyMap::StrokeForKey(ReplayKeyCode code) const {
  const Key* key = KeyWithCode(code);
  if (key == nullptr) return std::nullopt;

  const ReplayKeyCode modifiers = code & kModifierBits;
  // Letters move with the layout, and named keys with options such as Escape on Caps Lock.
  if (IsLetterKey(code) || !key->name.empty()) {
    for (uint8_t group : GroupsActiveFirst()) {
      const xcb_keycode_t found = KeycodeOf(key->symbol, group);
      // A letter that typing has put on a spare key code is on no key that a person could press.
      const bool is_real = found != 0 && (!IsLetterKey(code) || KeyAt(found - kFirstKeycode));
      if (is_real) return Stroke{found, group, modifiers};
    }
  }
  return Stroke{static_cast<xcb_keycode_t>(key->scan_code + kFirstKeycode), active_group_,
                modifiers};
}

std::optional<Stroke> KeyMap::StrokeForCharacter(char32_t character) const {
  const auto found = characters_.find(character);
  return found == characters_.end() ? std::nullopt : std::optional(found->second);
}

xkb_keysym_t KeyMap::SymbolOf(xcb_keycode_t key, uint8_t group) const {
  const xkb_keysym_t* symbols = nullptr;
  const bool has_one =
      keymap_ && xkb_keymap_key_get_syms_by_level(keymap_.get(), key, group, 0, &symbols) == 1;
  return has_one ? symbols[0] : XKB_KEY_NoSymbol;
}

xcb_keycode_t KeyMap::KeycodeOf(xkb_keysym_t symbol, uint8_t group) const {
  for (unsigned key = kFirstKeycode; key <= kLastKeycode; ++key) {
    if (SymbolOf(key, group) == symbol) return key;
  }
  return 0;
}

std::vector<xcb_keycode_t> KeyMap::SpareKeycodes() const {
  std::vector<xcb_keycode_t> spare;
  for (unsigned key = kFirstKeycode + 1; keymap_ && key <= kLastKeycode; ++key) {
    if (xkb_keymap_num_layouts_for_key(keymap_.get(), key) == 0) spare.push_back(key);
  }
  return spare;
}

}  // namespace desktop::x11
