#include "platform/desktop/x11/hot_keys.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <utility>

#include "platform/desktop/process_status.h"
#include "platform/desktop/rest.h"
#include "platform/desktop/x11/keyboard.h"
#include "platform/desktop/x11/windows.h"

namespace desktop::x11 {
namespace {

constexpr uint16_t kLockStates[] = {0, XCB_MOD_MASK_LOCK, kNumLockMask,
                                    XCB_MOD_MASK_LOCK | kNumLockMask};

constexpr std::chrono::seconds kLongestHold(3);
// Only a program that goes on working gets so long. One that has nothing left to do brings no
// window.
constexpr std::chrono::seconds kLongestWaitForWindow(30);
constexpr std::chrono::milliseconds kLongestWaitForLife(900);
constexpr std::chrono::seconds kLongestRest(3);  // of a program that has shown life
constexpr std::chrono::milliseconds kHoldPoll(10);
// Nobody strikes a key twice within so many milliseconds.
constexpr Time kQuickestHand = 10;

// Tells how often the main thread of a process has gone to sleep. While that hangs or is stopped,
// the answer stays the same.
std::string SleepsOf(uint32_t process) { return ProcessStatus(process, "voluntary_ctxt_switches"); }

// Also while a busy machine has no time for it.
bool IsAtWork(Connection& x, uint32_t process) {
  const bool is_stopped = std::string_view("TtZ").find(StateOf(process)) != std::string_view::npos;
  // The server takes turns, so after two it has come to all that the program asked of it.
  const auto sync = [&] {
    for (int turn = 0; turn < 2; ++turn) x.Sync();
  };
  return !is_stopped && !HasDone(Work::kAll, process, sync);
}

// A grab of the keyboard sends such events too, also to the window under the pointer.
bool TakesFocus(const xcb_generic_event_t& event) {
  const auto& focus = reinterpret_cast<const xcb_focus_out_event_t&>(event);
  const bool is_real =
      focus.mode == XCB_NOTIFY_MODE_NORMAL || focus.mode == XCB_NOTIFY_MODE_WHILE_GRABBED;
  return TypeOf(event) == XCB_FOCUS_OUT && is_real && focus.detail != XCB_NOTIFY_DETAIL_POINTER;
}

}  // namespace

HotKeys::HotKeys(Connection& x) : x_(x), wake_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {}

HotKeys::~HotKeys() { close(wake_); }

bool HotKeys::Grab(ReplayKeyCode code) {
  if (std::ranges::count(grabs_, code, &Grabbed::code) != 0) return true;
  if (!map_) {
    map_.emplace(x_);
    WatchKeyMap(x_, true);
  }
  const std::optional<Stroke> stroke = map_->StrokeForKey(code);
  if (!stroke || !GrabInAllLockStates({code, stroke->key})) return false;
  grabs_.push_back({code, stroke->key});
  return true;
}

// A press freezes the keyboard until TakePress has dealt with it. Otherwise a macro key, which lets
// go within a millisecond, would be over before HoldKeyboard.
bool HotKeys::GrabInAllLockStates(const Grabbed& grab) {
  const bool is_ours = std::ranges::all_of(kLockStates, [&](uint16_t locks) {
    return x_.Succeeded(xcb_grab_key_checked(x_.Get(), false, x_.Root(), MaskOf(grab.code) | locks,
                                             grab.key, XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_SYNC));
  });
  if (!is_ours) Ungrab(grab);
  return is_ours;
}

void HotKeys::Ungrab(const Grabbed& grab) {
  for (uint16_t locks : kLockStates) {
    xcb_ungrab_key(x_.Get(), grab.key, x_.Root(), MaskOf(grab.code) | locks);
  }
  x_.Sync();
}

void HotKeys::ReleaseGrabs() {
  for (const Grabbed& grab : grabs_) Ungrab(grab);
  grabs_.clear();
  LetKeyboardGo();
}

// All keys that moved are let go before any is grabbed, since two may have changed places. One
// whose new place is taken is no longer ours.
void HotKeys::FollowKeyMap() {
  map_.emplace(x_);
  std::vector<Grabbed> moved;
  std::erase_if(grabs_, [&](const Grabbed& grab) {
    const xcb_keycode_t key = map_->StrokeForKey(grab.code)->key;
    if (key == grab.key) return false;
    Ungrab(grab);
    moved.push_back({grab.code, key});
    return true;
  });
  for (const Grabbed& grab : moved) {
    if (GrabInAllLockStates(grab)) grabs_.push_back(grab);
  }
}

// The program in front has seen Alt go down, but not the key. If it saw Alt come up it would take
// that for a tap and move its focus into its menu bar, where the address would then be typed. So
// the keyboard stays ours until the modifiers are up.
void HotKeys::HoldKeyboard(const xcb_key_press_event_t& press) {
  x_.Ask(xcb_grab_keyboard, xcb_grab_keyboard_reply, false, x_.Root(), XCB_CURRENT_TIME,
         XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_SYNC);
  holding_until_ = clock_.Now() + kLongestHold;
  held_with_hot_key_ = MaskOf(ModifiersOf(press.state));
  is_lent_ = false;
}

// The server hands us one key at a time until all are up: who waits for that, as before a paste,
// must not wait for a release that it stores. From then on it stores the keys, and so has them in
// their order for the window that gets them.
void HotKeys::GoOnAfterKey() {
  const bool are_modifiers_up = ReadKeyboardState(x_).held == 0;
  const bool is_expecting = holding_until_ && expected_ != XCB_NONE;
  if (is_expecting && are_modifiers_up) holding_until_ = clock_.Now() + kLongestWaitForWindow;
  if (holding_until_ && !is_expecting && are_modifiers_up) {
    LetKeyboardGo();
  } else if (!is_expecting || !HeldKeys(x_).empty()) {
    xcb_allow_events(x_.Get(), holding_until_ ? XCB_ALLOW_SYNC_KEYBOARD : XCB_ALLOW_ASYNC_KEYBOARD,
                     XCB_CURRENT_TIME);
    x_.Sync();
  }
}

// Its focus and its answer.
void HotKeys::Watch(xcb_window_t window, bool is_wanted) {
  const uint32_t events = is_wanted ? XCB_EVENT_MASK_FOCUS_CHANGE | XCB_EVENT_MASK_PROPERTY_CHANGE
                                    : XCB_EVENT_MASK_NO_EVENT;
  x_.Succeeded(xcb_change_window_attributes_checked(x_.Get(), window, XCB_CW_EVENT_MASK, &events));
}

// Says which window was expected, if any.
xcb_window_t HotKeys::StopExpecting() {
  const xcb_window_t window = std::exchange(expected_, XCB_NONE);
  if (window != XCB_NONE) Watch(window, false);
  return window;
}

void HotKeys::KeepTypingFor(xcb_window_t window) {
  if (!holding_until_) return;  // the press came to somebody else
  const std::optional<Window> expected = Describe(x_, window);
  const bool is_in_front = ActiveWindow(x_) == window;
  if (is_in_front && x_.Numbers(window, kAnswerProperty).empty()) return;  // it never answers
  expected_ = window;
  course_ = is_in_front ? Course::kUnknown : Course::kComes;
  has_gone_ = false;
  Watch(window, true);
  expected_process_ = expected ? expected->process : 0;
  WaitForLife();
}

void HotKeys::WaitForLife() {
  sleeps_before_ = SleepsOf(expected_process_);
  alive_by_ = clock_.Now() + kLongestWaitForLife;
}

// No program can type while we hold the keyboard, but what was struck is for the window that is yet
// to come. It stays with us, and the hot key is struck again: the replay keeps that back with all
// that follows, and strikes it once more at its end. Until it does so, the key comes straight back.
void HotKeys::LendKeyboard() {
  const bool has_come = course_ == Course::kComes && has_gone_;
  if (expected_ == XCB_NONE || has_come || !CanSendKeys(x_)) return;
  holding_until_ = clock_.Now() + kLongestWaitForWindow;
  WaitForLife();
  if (is_lent_ || ReadKeyboardState(x_).held != 0) return;

  xcb_allow_events(x_.Get(), XCB_ALLOW_ASYNC_KEYBOARD, XCB_CURRENT_TIME);
  if (!HeldKeys(x_).empty()) return;
  const ServerGrab grab(x_);
  x_.Sync();
  while (const auto event = x_.NextEvent()) Note(*event);
  xcb_ungrab_keyboard(x_.Get(), XCB_CURRENT_TIME);
  PressAndRelease(x_, KeysOf(*map_, *map_->StrokeForKey(hot_key_)));
  is_frozen_ = false;
  is_lent_ = true;
}

// From the answer on the window's focus counts.
void HotKeys::ReadAnswer() {
  const std::vector<uint32_t> answer = x_.Numbers(expected_, kAnswerProperty);
  if (course_ != Course::kUnknown || answer.size() != 2 || answer[0] != hot_key_time_) return;
  course_ = answer[1] != 0 ? Course::kComes : Course::kGoes;
  has_gone_ = false;
}

// The program may have a question to ask first. One that pastes its address unseen has gone again
// before we look.
bool HotKeys::HasExpectedProgramCome() {
  if (course_ == Course::kUnknown) return !Describe(x_, expected_);
  if (course_ == Course::kGoes) return ActiveWindow(x_) != expected_;
  if (has_gone_) return true;
  const std::optional<Window> active = Describe(x_, ActiveWindow(x_));
  const std::optional<Window> expected = Describe(x_, expected_);
  return !expected || (active && IsSameProgram(*active, *expected));
}

bool HotKeys::IsHoldOver() {
  if (!holding_until_) return false;
  const auto now = clock_.Now();
  if (now > *holding_until_) return true;
  if (expected_ != XCB_NONE && now > alive_by_) {
    const std::string sleeps = SleepsOf(expected_process_);
    const bool has_slept = std::exchange(sleeps_before_, sleeps) != sleeps;
    if (!has_slept && !IsAtWork(x_, expected_process_)) return true;
    alive_by_ = now + kLongestRest;
  }
  // The hot key that a replay has kept back would count as a new one.
  if (is_lent_) return false;
  return ReadKeyboardState(x_).held == 0 && (expected_ == XCB_NONE || HasExpectedProgramCome());
}

void HotKeys::LetKeyboardGo() {
  const std::vector<xcb_key_press_event_t> early_keys = std::exchange(early_keys_, {});
  const xcb_window_t expected = StopExpecting();
  const bool is_in_front = ActiveWindow(x_) == expected;
  if (!early_keys.empty() && is_in_front != (course_ == Course::kGoes)) PassOn(early_keys);
  holding_until_.reset();
  is_frozen_ = false;
  xcb_ungrab_keyboard(x_.Get(), XCB_CURRENT_TIME);
  x_.Sync();
}

// Who types fast strikes the first letter before Alt is up, and means the letter. Other keys mean
// something else with Alt.
void HotKeys::PassOn(const std::vector<xcb_key_press_event_t>& early_keys) {
  constexpr int kGroupShift = 13;
  constexpr char32_t kDelete = 0x7F;
  const auto focus = x_.Ask(xcb_get_input_focus, xcb_get_input_focus_reply);
  const KeyMap map(x_);
  for (xcb_key_press_event_t key : early_keys) {
    const auto group = static_cast<uint8_t>(key.state >> kGroupShift & 3);
    const char32_t character = xkb_keysym_to_utf32(map.SymbolOf(key.detail, group));
    const bool is_letter = character > ' ' && character != kDelete;
    if (!focus || (!is_letter && (key.state & held_with_hot_key_) != 0)) continue;

    key.state &= ~held_with_hot_key_;
    key.event = focus->focus;
    for (const uint8_t type : {XCB_KEY_PRESS, XCB_KEY_RELEASE}) {
      key.response_type = type;
      xcb_send_event(x_.Get(), false, focus->focus, XCB_EVENT_MASK_NO_EVENT,
                     reinterpret_cast<const char*>(&key));
    }
  }
}

std::optional<KeyPress> HotKeys::PressIn(const xcb_generic_event_t& event) const {
  if (event.response_type != XCB_KEY_PRESS) return std::nullopt;
  const auto& key = reinterpret_cast<const xcb_key_press_event_t&>(event);
  const auto grab = std::ranges::find_if(grabs_, [&](const Grabbed& candidate) {
    return candidate.key == key.detail &&
           (candidate.code & kModifierBits) == ModifiersOf(key.state);
  });
  if (grab == grabs_.end()) return std::nullopt;
  return KeyPress{grab->code, static_cast<uint8_t>(key.detail - kFirstKeycode), key.time};
}

void HotKeys::Note(const xcb_generic_event_t& event) {
  if (event.response_type == XCB_KEY_PRESS) {
    if (expected_ != XCB_NONE) {
      early_keys_.push_back(reinterpret_cast<const xcb_key_press_event_t&>(event));
    }
  } else if (event.response_type == XCB_KEY_RELEASE) {
    const auto& key = reinterpret_cast<const xcb_key_release_event_t&>(event);
    if (std::ranges::count(grabs_, key.detail, &Grabbed::key) != 0) last_release_ = key;
    is_frozen_ |= holding_until_.has_value();
  } else if (TypeOf(event) == XCB_FOCUS_IN || TypeOf(event) == XCB_FOCUS_OUT) {
    has_gone_ |= TakesFocus(event);
  } else if (TypeOf(event) == XCB_PROPERTY_NOTIFY) {
    const auto& change = reinterpret_cast<const xcb_property_notify_event_t&>(event);
    if (change.window == expected_ && change.atom == x_.Atom(kAnswerProperty)) ReadAnswer();
  } else {
    map_changed_ = true;  // we asked for no other events
  }
}

// Leaves no event in xcb's queue unless it gives a press: polling would not notice those. After a
// press the keyboard stands still until the next call, by when the caller knows what it is for.
std::optional<KeyPress> HotKeys::TakePress() {
  while (true) {
    const auto event = x_.NextEvent();
    const std::optional<KeyPress> press = event ? PressIn(*event) : std::nullopt;
    if (press) {
      const auto& key = reinterpret_cast<const xcb_key_press_event_t&>(*event);
      is_frozen_ = true;
      // By the replay, or by a person who means the same.
      const bool is_struck_again = is_lent_ && expected_ != XCB_NONE && press->code == hot_key_;
      // A key that stays down comes up and goes down again and again, in no time.
      const bool is_repeat =
          key.detail == last_release_.detail && key.time - last_release_.time < kQuickestHand;
      if (is_struck_again || !is_repeat) HoldKeyboard(key);
      if (is_struck_again || is_repeat) continue;
      hot_key_ = press->code;
      hot_key_time_ = press->time;
      StopExpecting();
      early_keys_.clear();
      return press;
    }
    if (event) {
      is_frozen_ |= event->response_type == XCB_KEY_PRESS;
      Note(*event);
    } else if (std::exchange(is_frozen_, false)) {
      GoOnAfterKey();
    } else if (std::exchange(map_changed_, false)) {
      FollowKeyMap();
    } else if (IsHoldOver()) {
      LetKeyboardGo();
    } else {
      return std::nullopt;
    }
  }
}

std::optional<KeyPress> HotKeys::WaitForKey(std::optional<std::chrono::milliseconds> longest) {
  const size_t grabs_before = grabs_.size();
  const std::optional<KeyPress> press = TakePress();
  if (press || grabs_.size() != grabs_before) return press;

  if (holding_until_) longest = std::min(longest.value_or(kHoldPoll), kHoldPoll);
  pollfd sources[] = {{x_.IsOpen() ? xcb_get_file_descriptor(x_.Get()) : -1, POLLIN, 0},
                      {wake_, POLLIN, 0}};
  poll(sources, std::size(sources), longest ? static_cast<int>(longest->count()) : -1);
  eventfd_t wakes = 0;
  eventfd_read(wake_, &wakes);
  return TakePress();
}

void HotKeys::Wake() { eventfd_write(wake_, 1); }

}  // namespace desktop::x11
