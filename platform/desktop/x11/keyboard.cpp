#include "platform/desktop/x11/keyboard.h"

#include <xcb/xtest.h>

#include <algorithm>
#include <thread>
#include <utility>

#include "platform/desktop/x11/windows.h"

namespace desktop::x11 {
namespace {

constexpr std::chrono::seconds kLongestWaitForKeys(2);
constexpr std::chrono::milliseconds kHeldKeysPoll(5);
// Whatever a program waits for while it holds the keyboard, it shows life several times a second.
constexpr std::chrono::seconds kLongestSilence(3);
// Programs order their events by milliseconds: a key that comes again in the same one stays down
// for them, and a letter in that of the Tab before it still belongs to the field before.
constexpr std::chrono::milliseconds kBetweenStrokes(2);
// A hot key gives the keyboard back sooner than that once all keys are up, on a busy machine too.
constexpr std::chrono::milliseconds kLongestHotKey(1000);
// Programs get this long to learn of a new binding.
constexpr std::chrono::milliseconds kBindingPause(20);
constexpr std::chrono::seconds kLongestLookUp(2);
constexpr int kAttemptsToGoThere = 2;  // of a second each

constexpr std::pair<ReplayKeyCode, xkb_keysym_t> kModifierSymbols[] = {
    {kCtrl, XKB_KEY_Control_L}, {kAlt, XKB_KEY_Alt_L}, {kShift, XKB_KEY_Shift_L}};
// The modifiers that a person may hold, and a key for each.
constexpr std::pair<uint16_t, xkb_keysym_t> kHeldSymbols[] = {
    {XCB_MOD_MASK_5, XKB_KEY_ISO_Level3_Shift},
    {XCB_MOD_MASK_CONTROL, XKB_KEY_Control_L},
    {kAltMask, XKB_KEY_Alt_L},
    {XCB_MOD_MASK_SHIFT, XKB_KEY_Shift_L},
    {XCB_MOD_MASK_4, XKB_KEY_Super_L}};

bool HasCommandModifier(const TypedKey& key) {
  return (key.state & (XCB_MOD_MASK_CONTROL | kAltMask | XCB_MOD_MASK_4)) != 0;
}

// No hot key is one of these.
bool IsText(const TypedKey& key, xkb_keysym_t symbol) {
  constexpr char32_t kDelete = 0x7F;
  const char32_t character = xkb_keysym_to_utf32(symbol);
  return character >= ' ' && character != kDelete && !HasCommandModifier(key);
}

void Fake(const Connection& x, uint8_t type, xcb_keycode_t key) {
  xcb_test_fake_input(x.Get(), type, key, XCB_CURRENT_TIME, XCB_NONE, 0, 0, 0);
}

// The keyboard of XTest may have a map of its own, which counts from its first event on. The
// release of a key that does not exist is such an event, and reaches no window.
void UseOwnMap(const Connection& x) { Fake(x, XCB_KEY_RELEASE, kFirstKeycode); }

}  // namespace

bool CanSendKeys(const Connection& x) {
  const xcb_query_extension_reply_t* extension = xcb_get_extension_data(x.Get(), &xcb_test_id);
  return extension != nullptr && extension->present;
}

std::vector<xcb_keycode_t> HeldKeys(const Connection& x) {
  std::vector<xcb_keycode_t> held;
  const auto reply = x.Ask(xcb_query_keymap, xcb_query_keymap_reply);
  for (unsigned key = 0; reply && key < 8 * sizeof reply->keys; ++key) {
    if ((reply->keys[key / 8] >> (key % 8) & 1) != 0) held.push_back(key);
  }
  return held;
}

std::vector<xcb_keycode_t> KeysOf(const KeyMap& map, const Stroke& stroke) {
  std::vector<xcb_keycode_t> keys;
  for (const auto& [bit, symbol] : kModifierSymbols) {
    if ((stroke.modifiers & bit) != 0) keys.push_back(map.KeycodeOf(symbol, stroke.group));
  }
  if (stroke.third_level) {
    keys.insert(keys.begin(), map.KeycodeOf(XKB_KEY_ISO_Level3_Shift, stroke.group));
  }
  keys.push_back(stroke.key);
  if (std::ranges::count(keys, 0) != 0) keys.clear();
  return keys;
}

void PressAndRelease(const Connection& x, const std::vector<xcb_keycode_t>& keys) {
  for (xcb_keycode_t key : keys) Fake(x, XCB_KEY_PRESS, key);
  for (auto key = keys.rbegin(); key != keys.rend(); ++key) Fake(x, XCB_KEY_RELEASE, *key);
}

Keyboard::~Keyboard() {
  if (bindings_.empty() || !AreKeysLookedUp()) return;
  ReadMap();
  std::map<xcb_keycode_t, Symbols> symbols;
  for (const Binding& binding : bindings_) symbols[binding.key] = {};
  SetSymbols(x_, symbols);
}

void Keyboard::WaitForKeysUp() {
  Clock clock;
  const Clock::Time give_up = clock.Now() + kLongestWaitForKeys;
  while ((are_keys_stuck_ = !HeldKeys(x_).empty()) && clock.Now() < give_up) {
    ShowLife();
    std::this_thread::sleep_for(kHeldKeysPoll);
  }
}

void Keyboard::ReleaseHeldKeys() {
  for (xcb_keycode_t key : HeldKeys(x_)) Fake(x_, XCB_KEY_RELEASE, key);
}

// A binding is gone when somebody has set another layout since.
void Keyboard::ReadMap() {
  CollectTyping();
  is_map_old_ = false;
  map_.emplace(x_);
  std::erase_if(bindings_, [&](const Binding& binding) {
    return map_->SymbolOf(binding.key, 0) != binding.symbols[0];
  });
}

bool Keyboard::BeginTyping(std::u32string_view text) {
  if (!CanSendKeys(x_)) return false;
  BeginGuard();

  WatchKeyMap(x_, false);
  UseOwnMap(x_);
  // Only a key that stays down is let go. A hot key that is just being pressed would lose its Alt,
  // and its letter be typed.
  if (!are_keys_stuck_) WaitForKeysUp();
  if (are_keys_stuck_) ReleaseHeldKeys();
  if (are_keys_stuck_ && ReadKeyboardState(x_).held != 0) return false;

  LockKeyboard(x_, 0, before_.group);
  ReadMap();
  CollectTyping();
  typing_.BeginText();
  Bind(SymbolsMissingFor(text));
  HoldTypingAt(ActiveWindow(x_));
  xcb_ungrab_keyboard(x_.Get(), XCB_CURRENT_TIME);
  x_.Sync();
  return true;
}

void Keyboard::EndTyping() {
  ShowLife();
  if (is_serving_enter_) return;
  if (guard_) {
    LockKeyboard(x_, before_.locked, before_.group);
    GiveTypingBack();
  }
  receiver_ = XCB_NONE;
  typing_ = HeldTyping();
  map_.reset();
  x_.Sync();
  // Nobody else reads this connection's events, among them one for each change of the map.
  while (x_.NextEvent()) continue;
  guard_.reset();
}

void Keyboard::BeginGuard() {
  if (guard_ || !CanSendKeys(x_)) return;
  before_ = ReadKeyboardState(x_);
  guard_.emplace(x_, before_);
}

// A program that hangs must not keep the keyboard. False when nobody would take it back.
bool Keyboard::ShowLife(std::chrono::milliseconds pause) {
  return guard_ && guard_->CutAfter(kLongestSilence + pause);
}

// What a person types during a paste is meant to follow the pasted text, or for the window of a hot
// key. So those keys come to us first, and are struck again at the end.
void Keyboard::HoldTyping() {
  const bool is_first = !guard_;
  BeginGuard();
  if (!ShowLife()) return;
  const ServerGrab grab(x_);
  x_.Ask(xcb_grab_keyboard, xcb_grab_keyboard_reply, false, x_.Root(), XCB_CURRENT_TIME,
         XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC);
  // Caps Lock may have been struck while the guard began, and comes to us only from now on.
  if (is_first) before_ = ReadKeyboardState(x_);
}

void Keyboard::HoldTypingBehindEnter(xcb_window_t window) {
  is_serving_enter_ = true;
  typing_ = HeldTyping(true);
  receiver_ = window;
  HoldTyping();
}

void Keyboard::PassOnTyping() {
  is_serving_enter_ = false;
  EndTyping();
}

// This grab only takes hold with a key, and so leaves the keyboard to the menus that our own keys
// open. It counts wherever in the program's window the focus lies: some move it on when they have
// come to the front.
void Keyboard::HoldTypingAt(xcb_window_t front) {
  if (held_at_ != XCB_NONE && held_at_ != front) {
    xcb_ungrab_key(x_.Get(), XCB_GRAB_ANY, std::exchange(held_at_, XCB_NONE), XCB_MOD_MASK_ANY);
  }
  if (front == XCB_NONE) return;
  receiver_ = front;
  if (!ShowLife()) return;
  held_at_ = front;
  xcb_grab_key(x_.Get(), false, held_at_, XCB_MOD_MASK_ANY, XCB_GRAB_ANY, XCB_GRAB_MODE_ASYNC,
               XCB_GRAB_MODE_ASYNC);
}

void Keyboard::ReleaseTyping() {
  if (held_at_ != XCB_NONE) {
    xcb_ungrab_key(x_.Get(), XCB_GRAB_ANY, std::exchange(held_at_, XCB_NONE), XCB_MOD_MASK_ANY);
  }
  xcb_ungrab_keyboard(x_.Get(), XCB_CURRENT_TIME);
}

void Keyboard::CollectTyping() {
  x_.Sync();
  while (const auto event = x_.NextEvent()) {
    typing_.Take(*event);
    is_map_old_ |= IsKeyMapEvent(x_, *event);
  }
}

// A Shift that goes down at the last moment is for the person's next key, not for these.
std::unique_ptr<ServerGrab> Keyboard::GrabServerBetweenKeys() {
  auto grab = std::make_unique<ServerGrab>(x_);
  CollectTyping();
  are_keys_stuck_ = false;
  while (!typing_.IsEmpty() && !HeldKeys(x_).empty() && !are_keys_stuck_) {
    grab.reset();
    WaitForKeysUp();
    grab = std::make_unique<ServerGrab>(x_);
    CollectTyping();
  }
  return grab;
}

std::vector<TypedKey> Keyboard::TakeTyping() {
  CollectTyping();
  return typing_.Release([this](xcb_keycode_t key) { return map_->SymbolOf(key, before_.group); });
}

void Keyboard::GiveTypingBack() {
  if (!map_) {
    // Nothing has been typed, and nobody has waited for the accepting Enter, which would now repeat
    // itself in the other window.
    ReadMap();
    WaitForKeysUp();
    AwaitReceiver();
  }
  const std::optional<Window> receiver = Describe(x_, receiver_);
  std::vector<TypedKey> keys;
  while (GiveKeysBack(receiver, keys)) continue;
}

// This program has made way for the other one, but a busy window manager may not have come to that.
// Whoever has gone to a third window meanwhile stays there.
void Keyboard::AwaitReceiver() {
  for (int attempt = 0; attempt < kAttemptsToGoThere; ++attempt) {
    const std::optional<Window> active = Describe(x_, ActiveWindow(x_));
    if (active && !IsOwnWindow(*active)) return;
    ShowLife();
    Activate(x_, receiver_, XCB_CURRENT_TIME);
  }
}

// Gives the first of the keys back and those that have come since, until there are none. Where
// another program has taken the focus, nobody can say for whom they were, and they are dropped.
bool Keyboard::GiveKeysBack(const std::optional<Window>& receiver, std::vector<TypedKey>& keys) {
  std::unique_ptr<ServerGrab> grab = GrabServerBetweenKeys();
  num_lock_ = ReadKeyboardState(x_).locked & kNumLockMask;
  std::ranges::copy(TakeTyping(), std::back_inserter(keys));
  const std::optional<Window> active = Describe(x_, ActiveWindow(x_));
  const bool is_in_front = receiver && active && IsSameProgram(*receiver, *active);
  if (keys.empty() || !is_in_front) {
    ReleaseTyping();
    // What has come to us just before that.
    keys = TakeTyping();
    if (is_in_front) StrikeAgain(keys, XCB_NONE);
    return false;
  }

  // Java's windows choose their field themselves, and get no key for the next one before they have.
  const bool is_slow = HasFocusProxy(x_, active->id);
  auto end = keys.end();
  if (is_slow) {
    const auto leaves_field = [this](const TypedKey& key) {
      return !IsText(key, map_->SymbolOf(key.key, before_.group)) && !HasCommandModifier(key);
    };
    end = std::ranges::find_if(keys, leaves_field);
    if (end != keys.end()) ++end;
  }
  const xcb_window_t focus = FocusedWindow();
  // While the whole keyboard is ours, no menu has it.
  const bool is_menu_open = held_at_ != XCB_NONE && IsTakenByHotKey(focus);
  ReleaseHeldKeys();
  // Nothing is asked from here to the first stroke: what a person strikes now would overtake it.
  ReleaseTyping();
  StrikeAgain({keys.begin(), end}, is_menu_open ? XCB_NONE : focus);
  HoldTypingAt(active->id);
  keys.erase(keys.begin(), end);

  grab.reset();
  ShowLife(kLongestLookUp);
  if (is_slow) CatchesUp(*active, kLongestLookUp);
  return true;
}

void Keyboard::StrikeAgain(const std::vector<TypedKey>& typed, xcb_window_t focus_to_watch) {
  std::vector<xcb_keycode_t> hot_key;
  uint16_t num_lock = num_lock_;
  xcb_keycode_t last = 0;
  bool was_text = true;
  for (const TypedKey& key : typed) {
    std::vector<xcb_keycode_t> keys;
    for (const auto& [mask, symbol] : kHeldSymbols) {
      if ((key.state & mask) != 0) keys.push_back(map_->KeycodeOf(symbol, before_.group));
    }
    keys.push_back(key.key);
    if (std::ranges::count(keys, 0) != 0) continue;
    // Whoever strikes a hot key again before its window can come means the same by it.
    if (keys == hot_key) continue;

    if (!was_text || key.key == last) {
      x_.Sync();
      std::this_thread::sleep_for(kBetweenStrokes);
    }
    const uint16_t own_num_lock = key.state & kNumLockMask;
    if (std::exchange(num_lock, own_num_lock) != own_num_lock) SetNumLock(x_, num_lock != 0);
    PressAndRelease(x_, keys);
    last = key.key;
    was_text = IsText(key, map_->SymbolOf(key.key, before_.group));
    // Between letters nothing is asked, or what a person goes on to type would come in there.
    const bool may_be_hot_key = !was_text && hot_key.empty() && focus_to_watch != XCB_NONE;
    if (may_be_hot_key && IsTakenByHotKey(focus_to_watch)) hot_key = keys;
  }
  if (num_lock != num_lock_) SetNumLock(x_, num_lock_ != 0);
  x_.Sync();
}

// None when no window has the focus.
xcb_window_t Keyboard::FocusedWindow() {
  const auto focus = x_.Ask(xcb_get_input_focus, xcb_get_input_focus_reply);
  return focus && focus->focus > XCB_INPUT_FOCUS_POINTER_ROOT ? focus->focus : XCB_NONE;
}

// While a hot key is pressed, all keys go to the program that waits for it, and ours would be lost
// there. The server tells this only to somebody who asks for the keyboard. When that is for the
// window which has the focus anyway, no program notices.
bool Keyboard::IsTakenByHotKey(xcb_window_t focus) {
  const auto answer = x_.Ask(xcb_grab_keyboard, xcb_grab_keyboard_reply, true,
                             focus != XCB_NONE ? focus : x_.Root(), XCB_CURRENT_TIME,
                             XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC);
  if (!answer || answer->status == XCB_GRAB_STATUS_SUCCESS) {
    xcb_ungrab_keyboard(x_.Get(), XCB_CURRENT_TIME);
    taken_since_.reset();
    return false;
  }
  // An open menu takes the keyboard too, and is to get the keys.
  const Clock::Time now = clock_.Now();
  if (!taken_since_ || !HeldKeys(x_).empty()) taken_since_ = now;
  return now - *taken_since_ < kLongestHotKey;
}

// A letter that is sent while somebody holds Alt, perhaps for a hot key, would be lost or a
// command.
std::optional<Sent> Keyboard::TryStrike(WindowId window, uint8_t group,
                                        const std::vector<xcb_keycode_t>& keys, bool may_wait) {
  const ServerGrab grab(x_);
  CollectTyping();
  if (is_map_old_) return std::nullopt;
  const xcb_window_t front = ActiveWindow(x_);
  if (window != kAnyWindow && front != window) return Sent::kElsewhere;
  // A key that is still down, such as the letter of a hot key, can't be pressed again.
  const std::vector<xcb_keycode_t> held = HeldKeys(x_);
  const bool is_in_the_way =
      ReadKeyboardState(x_).held != 0 || std::ranges::find_first_of(held, keys) != held.end();
  const xcb_window_t focus = FocusedWindow();
  if (may_wait && (is_in_the_way || IsTakenByHotKey(focus))) return std::nullopt;
  if (is_in_the_way) ReleaseHeldKeys();

  // The layout is set for every key, because Alt with Shift switches it on many desktops.
  LockKeyboard(x_, 0, group);
  // Nothing is asked in between: what a person strikes in that time would land amid our text.
  ReleaseTyping();
  PressAndRelease(x_, keys);
  HoldTypingAt(front);
  typed_into_ = front;
  x_.Sync();
  return x_.IsOpen() ? Sent::kYes : Sent::kNo;
}

Sent Keyboard::Strike(WindowId window, const std::function<std::optional<Stroke>()>& find) {
  if (!map_) return Sent::kNo;
  Clock clock;
  const Clock::Time give_up = clock.Now() + kLongestWaitForKeys;
  while (true) {
    ShowLife();
    if (is_map_old_) {
      UseOwnMap(x_);
      ReadMap();
    }
    const std::optional<Stroke> stroke = find();
    const std::vector<xcb_keycode_t> keys =
        stroke ? KeysOf(*map_, *stroke) : std::vector<xcb_keycode_t>();
    if (keys.empty()) return Sent::kNo;
    const auto sent = TryStrike(window, stroke->group, keys, clock.Now() < give_up);
    if (sent) return *sent;
    std::this_thread::sleep_for(kHeldKeysPoll);
  }
}

Sent Keyboard::SendKey(WindowId window, ReplayKeyCode code) {
  const Sent sent = Strike(window, [&] { return FindKey(code); });
  std::this_thread::sleep_for(kBetweenStrokes);
  return sent;
}

Sent Keyboard::SendCharacter(WindowId window, char32_t character) {
  return Strike(window, [&] { return FindOrBind(character); });
}

std::optional<Stroke> Keyboard::FindKey(ReplayKeyCode code) {
  std::optional<Stroke> stroke = map_->StrokeForKey(code);
  if (!stroke || !IsLetterKey(code)) return stroke;

  // Programs know Ctrl+C by its letter, which a keyboard without a Latin layout lacks.
  const xkb_keysym_t symbol = KeyWithCode(code)->symbol;
  if (map_->SymbolOf(stroke->key, stroke->group) != symbol) {
    if (map_->KeycodeOf(symbol, stroke->group) == 0) Bind({symbol});
    stroke->key = map_->KeycodeOf(symbol, stroke->group);
  }
  return stroke;
}

std::optional<Stroke> Keyboard::FindOrBind(char32_t character) {
  Bind(SymbolsMissingFor({&character, 1}));
  const std::optional<Stroke> stroke = map_->StrokeForCharacter(character);
  if (!stroke) return std::nullopt;

  const auto used = std::ranges::find(bindings_, stroke->key, &Binding::key);
  if (used != bindings_.end()) std::rotate(used, used + 1, bindings_.end());
  return stroke;
}

std::vector<xkb_keysym_t> Keyboard::SymbolsMissingFor(std::u32string_view text) const {
  std::vector<xkb_keysym_t> missing;
  for (const char32_t character : text) {
    if (character == 0 || map_->StrokeForCharacter(character)) continue;
    const xkb_keysym_t symbol = xkb_utf32_to_keysym(character);
    if (symbol != XKB_KEY_NoSymbol && !std::ranges::count(missing, symbol))
      missing.push_back(symbol);
  }
  return missing;
}

// One alone gets a key that gives it without Shift. When there is no room for all, the rest is
// left.
void Keyboard::Bind(const std::vector<xkb_keysym_t>& missing) {
  if (missing.empty()) return;

  std::vector<xcb_keycode_t> keys = map_->SpareKeycodes();
  if (keys.empty()) {
    if (bindings_.empty() || !AreKeysLookedUp()) return;
    keys.push_back(bindings_.front().key);
    bindings_.pop_front();
  }
  std::map<xcb_keycode_t, Symbols> symbols;
  for (size_t i = 0; i < missing.size() && !keys.empty(); i += 2) {
    const Symbols pair = {missing[i], i + 1 < missing.size() ? missing[i + 1] : XKB_KEY_NoSymbol};
    symbols[keys.back()] = pair;
    bindings_.push_back({keys.back(), pair});
    keys.pop_back();
  }
  SetSymbols(x_, symbols);
  LockKeyboard(x_, 0, before_.group);
  ReadMap();
  std::this_thread::sleep_for(kBindingPause);
}

// A program looks up what a key gives long after it was sent, if it is busy. With another binding
// it would find a wrong letter.
bool Keyboard::AreKeysLookedUp() {
  ShowLife(kLongestLookUp);
  const std::optional<Window> window = Describe(x_, typed_into_);
  return !window || CatchesUp(*window, kLongestLookUp);
}

}  // namespace desktop::x11
