#include "apps/zelhook/popup.h"

#include "apps/zelhook/log.h"
#include "platform/desktop/code_pages.h"

ReplayKeyCode PopupAltKeyCode(ReplayKeyCode code, uint8_t scan_code) {
  constexpr int kScanCodeShift = 16;
  if (!desktop::IsOemKey(code)) return 0;
  const desktop::Key* key = desktop::KeyWithCode(code);
  if (scan_code == 0 && key != nullptr) scan_code = key->scan_code;
  return (code & desktop::kModifierBits) | ReplayKeyCode{scan_code} << kScanCodeShift;
}

namespace hook {
namespace {

bool IsAbsent(const char* text) { return text == nullptr || *text == '\0'; }

}  // namespace

std::vector<PopupEntry> PopupTable::LivingEntries() {
  const auto area = memory_.Lock();
  area->entries.RemoveIf([](const PopupEntry& entry) { return !entry.process.IsAlive(); });
  return {area->entries.Used().begin(), area->entries.Used().end()};
}

bool PopupTable::Define(const char* name, ReplayKeyCode hot_key, const char* layout) {
  PopupEntry entry = {};
  entry.process = Process::Own();
  entry.name.Set(name);
  entry.hot_key = hot_key;
  entry.alternative_code = PopupAltKeyCode(hot_key);
  entry.default_layout.Set(layout);

  LivingEntries();  // makes room
  if (!memory_.Lock()->entries.Add(entry)) return false;
  Log(kHookLogProgress, "New Hotkey: %u Layout: %s", hot_key, Shown(layout));
  return true;
}

void PopupTable::RemoveOwn() {
  const Process own = Process::Own();
  memory_.Lock()->entries.RemoveIf([&](const PopupEntry& entry) { return entry.process == own; });
}

void PopupTable::SetOwnWindow(desktop::WindowId window) {
  const Process own = Process::Own();
  const auto area = memory_.Lock();
  for (PopupEntry& entry : area->entries.Used()) {
    if (entry.process == own) entry.window = window;
  }
}

std::vector<ReplayKeyCode> PopupTable::OwnHotKeys() {
  const Process own = Process::Own();
  std::vector<ReplayKeyCode> keys;
  for (const PopupEntry& entry : LivingEntries()) {
    if (entry.process == own && entry.hot_key != 0) keys.push_back(entry.hot_key);
  }
  return keys;
}

size_t PopupTable::EntriesWithKey(ReplayKeyCode hot_key) {
  return std::ranges::count(LivingEntries(), hot_key, &PopupEntry::hot_key);
}

std::string PopupTable::RequestedLayout() {
  const std::string request = memory_.Lock()->request.Get();
  return request.substr(0, request.find(','));
}

std::string PopupTable::RequestedCountry() {
  const std::string request = memory_.Lock()->request.Get();
  const size_t comma = request.find(',');
  return comma == std::string::npos ? std::string() : request.substr(comma + 1);
}

std::string PopupTable::RequestedSearch() { return memory_.Lock()->search.Get(); }

void PopupTable::ResetRequest() { Store({nullptr, nullptr}); }

void PopupTable::Store(const Request& request) {
  const auto area = memory_.Lock();
  area->request.Set(request.layout);
  area->search.Set(request.search);
}

bool PopupTable::PopupActivateWindow(desktop::Desktop& desktop, desktop::WindowId id, uint16_t mode,
                                     const Request& request) {
  using desktop::PopupCommand;
  using desktop::PopupReason;
  const std::optional<desktop::Window> window = id != 0 ? desktop.Describe(id) : std::nullopt;
  if (!window) return false;

  const auto post = [&](PopupCommand command, PopupReason reason = PopupReason::kNone) {
    return desktop.Post(id, {command, reason, request.time});
  };
  const bool is_up = window->visible && !window->minimised;
  const bool is_toggle = mode == kPopupToggle;
  if (!window->enabled && !is_toggle) {
    // The program has a question, perhaps behind other windows. It comes forward to be answered.
    if (mode == kPopupShow) post(PopupCommand::kRestore, PopupReason::kActivateOnly);
    return false;
  }
  // A window behind another program is wanted, not in the way.
  const bool has_keyboard = is_up && desktop.ActiveWindow() == id;
  if (is_toggle) mode = has_keyboard ? kPopupMinimise : kPopupShow;

  switch (mode) {
    case kPopupMinimise:
      // A program may follow the key of another layout instead, or just be pasting and come back.
      if (is_toggle) {
        Store(request);
        desktop.KeepTypingFor(id);
      }
      return window->minimised ||
             post(PopupCommand::kMinimise, is_toggle ? PopupReason::kHotKey : PopupReason::kNone);
    case kPopupShow:
      if (is_up && !is_toggle) return post(PopupCommand::kRestore, PopupReason::kActivateOnly);
      Store(request);
      Log(kHookLogDetail, "Initial layout: %s Initial Search: %s", Shown(request.layout),
          Shown(request.search));
      if (is_toggle) desktop.KeepTypingFor(id);
      return post(PopupCommand::kRestore,
                  is_toggle ? PopupReason::kHotKey : PopupReason::kRequest) &&
             window->enabled;
    case kPopupClose:
      return post(PopupCommand::kClose);
    default:
      return true;
  }
}

desktop::WindowId PopupTable::Activate(desktop::Desktop& desktop, const char* name, uint16_t mode,
                                       const char* layout, const char* search) {
  const std::vector<PopupEntry> entries = LivingEntries();
  const auto entry = std::ranges::find_if(entries, [&](const PopupEntry& candidate) {
    return IsAbsent(name) || desktop::EqualNoCase(candidate.name.Get(), name);
  });
  if (entry == entries.end()) {
    Log(kHookLogError, "Unable to find app to pop-up: App: %s Mode: %u Layout: %s", Shown(name),
        mode, Shown(layout));
    return 0;
  }

  const std::string wanted_layout = IsAbsent(layout) ? entry->default_layout.Get() : layout;
  Log(kHookLogProgress, "About to pop-up. Mode: %u Layout: %s", mode, wanted_layout.c_str());
  const bool is_done =
      PopupActivateWindow(desktop, entry->window, mode, {wanted_layout.c_str(), search});
  return is_done ? entry->window : 0;
}

bool PopupTable::ToggleFor(desktop::Desktop& desktop, const desktop::KeyPress& press) {
  const ReplayKeyCode by_place = PopupAltKeyCode(press.code, press.scan_code);
  const std::vector<PopupEntry> entries = LivingEntries();
  const auto newest = std::find_if(entries.rbegin(), entries.rend(), [&](const PopupEntry& entry) {
    if (by_place != 0) return entry.alternative_code == by_place;
    return entry.hot_key != 0 && entry.hot_key == press.code;
  });
  if (newest == entries.rend()) return false;

  const std::string layout = newest->default_layout.Get();
  PopupActivateWindow(desktop, newest->window, kPopupToggle, {layout.c_str(), nullptr, press.time});
  return true;
}

bool PopupTable::IsReplayUnderWay() {
  const Process owner = memory_.Lock()->replay_owner;
  return owner.id != 0 && owner.IsAlive();
}

}  // namespace hook
