#include "gui/framework/paste/key_output.h"

#include <algorithm>
#include <sstream>

#include "gui/framework/paste/hook_library.h"
#include "gui/framework/paste/paste.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace gui {
TypingSettings TypingSettings::Read(PasteSection& section) {
  TypingSettings settings = {.inverts_case = section.IsOn("PasteInvertCase"),
                             .is_ansi = section.IsOn("PasteAnsi", true)};
  const std::string speed = section.Value("PasteSpeed");
  LogPasting(kHookLogProgress,
             kernel::Format("Section: %s, PasteInvertCase: %u, PasteSpeed: %s",
                            section.name.c_str(), settings.inverts_case ? 1u : 0u, speed.c_str()));

  const auto delay_in = [](const std::string& word) {
    return static_cast<uint16_t>(std::clamp(kernel::ToLong(word), 0, UINT16_MAX));
  };
  std::string delay, key, key_delay;
  std::istringstream(speed) >> delay >> key >> key_delay;
  settings.key_delay = delay_in(delay);
  if (kernel::IsDigit(key_delay[0])) {
    settings.special_key = key;
    settings.special_delay = delay_in(key_delay);
  }
  return settings;
}

bool CanTypeKeys() {
  const HookLibrary& hook = TheHook();
  return hook.replay_begin != nullptr && hook.replay_target != nullptr &&
         hook.replay_end != nullptr;
}

TypingHold::TypingHold(KXWindow window) {
  if (TheHook().replay_hold_typing != nullptr) TheHook().replay_hold_typing(window);
}

TypingHold::~TypingHold() {
  const HookLibrary& hook = TheHook();
  if (hook.replay_add_early_key == nullptr || hook.replay_pass_on_typing == nullptr) return;
  try {
    RunWithServices([&] {
      for (const Key& key : early_keys_) {
        hook.replay_add_early_key(key.code, key.state, key.is_repeat);
      }
      hook.replay_pass_on_typing();
    });
  } catch (const std::exception& failure) {
    LogPasting(kHookLogError, failure.what());  // the wait ends by itself
  }
}

void StopTyping() {
  if (TheHook().replay_stop != nullptr) TheHook().replay_stop();
}

KeyOutput::KeyOutput(const TypingSettings& settings, std::optional<desktop::Window> target,
                     bool follows_keys)
    : settings_(settings),
      target_(std::move(target)),
      follows_keys_(follows_keys),
      has_failed_(!target_ || !CanTypeKeys()) {
  if (has_failed_) return;
  keys_.inverts_case = settings.inverts_case;
  BeginBatch();
}

// The library takes the keys of a batch for those of the layout that it finds now. Some desktops
// set another one for each window, at just this moment.
void KeyOutput::BeginBatch() {
  do {
    keys_.layout = TheDesktop().ActiveLayout();
    is_batch_open_ = TheHook().replay_begin(settings_.key_delay, keys_.Parse(settings_.special_key),
                                            settings_.special_delay) != 0;
  } while (is_batch_open_ && keys_.layout != TheDesktop().ActiveLayout());
  has_failed_ = !is_batch_open_;
}

// The target, or the window that earlier keys have opened in its place.
desktop::WindowId KeyOutput::Receiver() const {
  const std::optional<desktop::Window> front =
      follows_keys_ ? desktop::ChooseTarget(TheDesktop()) : std::nullopt;
  return front && desktop::IsSameProgram(*front, *target_) ? front->id : target_->id;
}

void KeyOutput::PlayBatch() {
  is_batch_open_ = false;
  TakeHookError();
  TheHook().replay_target(Receiver(), follows_keys_);
  RunWithServices(TheHook().replay_end);
  has_failed_ = TakeHookError();
  follows_keys_ = true;
}

// A full queue is played, and the value begins the next batch.
template <typename Function, typename Value>
void KeyOutput::Queue(Function function, Value value) {
  if (has_failed_ || function == nullptr || function(value) != 0) return;
  PlayBatch();
  if (!has_failed_) BeginBatch();
  if (!has_failed_) has_failed_ = function(value) == 0;
}

void KeyOutput::Text(std::string_view text) {
  for (const char character : text) {
    const auto byte = static_cast<uint8_t>(character);
    const bool is_ascii = byte <= INT8_MAX;
    if (const ReplayKeyCode key = is_ascii ? keys_.KeyFor(character) : 0) {
      Queue(TheHook().replay_key, key);
    } else if (is_ascii || settings_.is_ansi) {
      const uint8_t typed = is_ascii ? keys_.InTypedCase(character) : character;
      Queue(TheHook().replay_character, desktop::kAnsiCharacter | typed);
    } else {
      Queue(TheHook().replay_character, KXAnsiToOemTable[byte]);
    }
  }
}

void KeyOutput::NewLine() { Queue(TheHook().replay_key, desktop::kEnterKey); }

void KeyOutput::Key(std::string_view name, uint16_t count) {
  if (kernel::EqualNoCase(name, "wait")) return Queue(TheHook().replay_wait, count);

  const ReplayKeyCode key = keys_.Parse(name);
  for (uint16_t i = 0; i < count; ++i) {
    if (key != 0) {
      Queue(TheHook().replay_key, key);
    } else if (name.size() == 1) {
      Text(name);
    }
  }
}

KXStatus KeyOutput::Finish() {
  if (is_batch_open_) PlayBatch();
  return has_failed_ ? kPasteTargetLost : 0;
}

}  // namespace gui
