#include "apps/zelhook/replay.h"

#include "apps/zelhook/log.h"
#include "platform/desktop/code_pages.h"

namespace hook {
namespace {

using std::chrono::milliseconds;

constexpr milliseconds kReplayPoll(20);
constexpr int kPollsForQueue = 100;
// The desktop waits a second for its window manager, which takes longer on a busy machine.
constexpr int kAttemptsToActivate = 5;
// While a program opens or closes a dialog, nobody has the focus for a moment.
constexpr int kPollsForFocus = 15;
// A program needs a moment between getting the focus and having a field that takes keys.
constexpr milliseconds kSettlingTime(50);
// One that still has not come to its last key after so many looks gets no more.
constexpr int kLooksAtBusyProgram = 30;
constexpr milliseconds kLookAtBusyProgram(300);

bool IsCharacter(ReplayKeyCode entry) { return (entry & desktop::kCharacterEntry) != 0; }

// An entry without a key, like the one that follows a wait, only lets the time pass.
bool SendsSomething(ReplayKeyCode entry) {
  return IsCharacter(entry) || (entry & desktop::kVirtualKeyBits) != 0;
}

char32_t CharacterIn(ReplayKeyCode entry) {
  const auto byte = static_cast<uint8_t>(entry);
  return (entry & desktop::kAnsiCharacter) != 0 ? desktop::FromAnsi(byte) : desktop::FromOem(byte);
}

void LogLostFocus() { Log(kHookLogError, "The target has lost the focus - unable to paste"); }

// Runs the function when the scope is left in any way.
template <typename Function>
struct Finally {
  explicit Finally(Function given) : function(given) {}
  ~Finally() { function(); }
  Function function;
};

}  // namespace

bool Replay::TakeQueue() {
  const auto area = memory_.Lock();
  if (area->replay_owner != own_ && area->replay_owner.IsAlive()) return false;
  area->replay_owner = own_;
  area->queue.count = 0;
  return true;
}

bool Replay::Begin(uint16_t key_delay, ReplayKeyCode special_key, uint16_t special_delay) {
  Log(kHookLogProgress, "ReplayBegin");
  for (int polls = 0; !TakeQueue(); ++polls) {
    if (polls == kPollsForQueue) {
      Log(kHookLogError, "Another program is pasting - unable to paste");
      return false;
    }
    desktop_.Pause(kReplayPoll);
  }

  SetTarget(0, false);
  callers_layout_ = desktop_.ActiveLayout();
  {
    const auto area = memory_.Lock();
    area->key_delay = key_delay;
    area->special_key = special_key;
    area->special_delay = special_delay;
  }
  // This entry has no key, so Alt is not tapped: that would put the focus into a menu bar.
  return Queue(desktop::kAlt);
}

bool Replay::Queue(ReplayKeyCode code) {
  Log(kHookLogDetail, "ReplayKey: %u", code);
  const auto area = memory_.Lock();
  return area->replay_owner == own_ && area->queue.Add(code);
}

bool Replay::QueueWait(uint16_t time) {
  Log(kHookLogProgress, "ReplayWait: %u", time);
  return Queue(desktop::kWaitEntry | time) && Queue(0);
}

void Replay::SetTarget(desktop::WindowId target, bool follows_keys) {
  chosen_target_ = target;
  follows_ = follows_keys ? Follows::kItsProgram : Follows::kNothing;
}

Replay::Batch Replay::Queued() {
  const auto area = memory_.Lock();
  if (area->replay_owner != own_) return {};
  const std::span<ReplayKeyCode> queue = area->queue.Used();
  return {area->key_delay, area->special_key, area->special_delay, {queue.begin(), queue.end()}};
}

void Replay::End() {
  Log(kHookLogProgress, "ReplayEnd");
  // At last what was typed meanwhile arrives. A hot key among it must find no replay under way.
  const Finally restore_keyboard([&] { desktop_.EndTyping(); });
  const Finally give_queue_back([&] {
    const auto area = memory_.Lock();
    if (area->replay_owner == own_) area->replay_owner = {};
  });

  const Batch batch = Queued();
  if (batch.entries.empty()) {
    Log(kHookLogProgress, "Empty replay queue.");
  } else if (batch.entries.size() > 1) {  // with only the entry of Begin no window is disturbed
    Deliver(batch);
  }
}

std::optional<desktop::Window> Replay::GetForm() {
  const auto is_chosen = [this](const desktop::Window& window) {
    return window.id == chosen_target_;
  };
  const std::optional<desktop::Window> form =
      chosen_target_ == 0 ? desktop::ChooseTarget(desktop_)
                          : desktop::ChooseTarget(desktop_.Windows(), chosen_target_, is_chosen);
  Log(kHookLogProgress, "%s", form ? form->class_name.c_str() : "Returning NULL from GetForm");
  return form;
}

void Replay::Deliver(const Batch& batch) {
  const bool is_first = follows_ == Follows::kNothing;
  if (is_first) desktop_.HoldTyping();
  // The target is chosen before the wait, in which it may close and bare some other window.
  const std::optional<desktop::Window> target = GetForm();
  Log(kHookLogProgress, "Pasting into: %i", target ? static_cast<int>(target->id) : 0);
  if (!target) {
    Log(kHookLogError, "Window Handle NULL - unable to paste");
    return;
  }

  if (is_first) {
    // The hot key's Alt or the accepting Enter may still be down, and must not reach the target.
    desktop_.WaitForKeysUp();
    bool is_active = false;
    for (int attempt = 0; !is_active && attempt < kAttemptsToActivate; ++attempt) {
      is_active = desktop_.Activate(target->id);
    }
    if (!is_active) {
      Log(kHookLogError, "Set ForegroundWindow Failed: %i", static_cast<int>(target->id));
      return;
    }
  } else {
    // Who has gone to another window since the first keys types there, and is not called back.
    if (AwaitFocus(*target) == 0) return LogLostFocus();
    desktop_.HoldTyping();
  }
  std::u32string text;
  for (const ReplayKeyCode entry : batch.entries) text += CharacterOf(entry);
  if (desktop_.BeginTyping(text)) {
    desktop_.Pause(kSettlingTime);
    ReplayPlayQueue(batch, *target);
  } else {
    Log(kHookLogError, "A key is held down or the display takes no keys - unable to paste");
  }
}

// When the target itself has closed, the program's next window is some other document, or another
// terminal.
bool Replay::MayFollowTo(desktop::WindowId id, const desktop::Window& target) {
  const bool was_there = std::ranges::count(in_view_before_, id) != 0;
  if (follows_ == Follows::kNothing || (follows_ == Follows::kItsNewWindows && was_there))
    return false;
  const std::optional<desktop::Window> window = desktop_.Describe(id);
  if (!window || !desktop::IsSameProgram(*window, target)) return false;
  const std::optional<desktop::Window> target_now = desktop_.Describe(target.id);
  return target_now && target_now->visible && !target_now->minimised;
}

// The window that may get the next key; 0 when another keeps the focus.
desktop::WindowId Replay::AwaitFocus(const desktop::Window& target) {
  for (int polls = 0; polls < kPollsForFocus; ++polls) {
    const desktop::WindowId active = desktop_.ActiveWindow();
    if (active == target.id || MayFollowTo(active, target)) return active;
    desktop_.Pause(kReplayPoll);
  }
  return 0;
}

// Whether the next key will reach the field that has been chosen. Java's windows know that field
// only once they have come to the keys before.
bool Replay::KnowsItsField(const desktop::Window& target) {
  if (!desktop_.IsSlowToMoveFocus(target.id)) return true;
  for (int looks = 0; looks < kLooksAtBusyProgram && !stop_.stop_requested(); ++looks) {
    if (desktop_.CatchesUp(target, kLookAtBusyProgram)) return true;
  }
  return false;
}

void Replay::ReplayPlayQueue(const Batch& batch, const desktop::Window& target) {
  in_view_before_.clear();
  for (const desktop::Window& window : desktop_.Windows()) {
    if (window.visible && !window.minimised) in_view_before_.push_back(window.id);
  }

  uint16_t pending_wait = 0;
  desktop::WindowId receiver = target.id;
  bool knows_field = KnowsItsField(target);
  for (const ReplayKeyCode entry : batch.entries) {
    if ((entry & desktop::kWaitEntry) != 0) {
      pending_wait = static_cast<uint16_t>(pending_wait + entry);
      continue;
    }
    if (pending_wait != 0) desktop_.Pause(milliseconds(pending_wait), stop_);
    pending_wait = 0;
    if (stop_.stop_requested()) return Log(kHookLogError, "Told to end - the rest is not pasted");
    if (!SendsSomething(entry)) continue;
    if (!knows_field) return Log(kHookLogError, "The target is too busy - unable to paste");

    desktop::Sent sent = ReplaySendKey(receiver, entry);
    while (sent == desktop::Sent::kElsewhere) {
      receiver = AwaitFocus(target);
      if (receiver == 0) return LogLostFocus();
      sent = ReplaySendKey(receiver, entry);
    }
    if (sent != desktop::Sent::kYes) continue;
    follows_ = Follows::kItsNewWindows;
    // Only now, since a key that stayed down for that time would repeat.
    const bool is_special = entry == batch.special_key;
    const milliseconds delay(is_special ? batch.special_delay : batch.key_delay);
    if (delay.count() != 0) desktop_.Pause(delay, stop_);
    if (CharacterOf(entry) == 0) knows_field = KnowsItsField(target);
  }
}

// 0 for a key that stands for none.
char32_t Replay::CharacterOf(ReplayKeyCode entry) const {
  return IsCharacter(entry) ? CharacterIn(entry) : callers_layout_.CharacterOf(entry);
}

// A key that stood for a character in the caller's layout is sent as that character, wherever the
// target's layout has it.
desktop::Sent Replay::ReplaySendKey(desktop::WindowId receiver, ReplayKeyCode entry) {
  const desktop::Key* key = IsCharacter(entry) ? nullptr : desktop::KeyWithCode(entry);
  const unsigned scan_code = key != nullptr ? key->scan_code : 0;
  Log(kHookLogDetail, "Keypress: ScanCode: %u VirtKey: %u", scan_code,
      entry & desktop::kVirtualKeyBits);

  const char32_t character = CharacterOf(entry);
  const desktop::Sent sent = character != 0 || IsCharacter(entry)
                                 ? desktop_.SendCharacter(receiver, character)
                                 : desktop_.SendKey(receiver, entry);
  if (sent == desktop::Sent::kNo) Log(kHookLogError, "Unable to send out key!!!!!");
  return sent;
}

}  // namespace hook
