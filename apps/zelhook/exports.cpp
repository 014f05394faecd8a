// The exported functions and the state of one process behind them. No exception leaves them.
#include <atomic>
#include <cstring>
#include <mutex>

#include "apps/zelhook/hot_keys.h"
#include "apps/zelhook/log.h"
#include "apps/zelhook/replay.h"

namespace {

constexpr char kVersion[] = "3.02";
constexpr char kRevision[] = ":21 :1.82";

// Arguments of ScanPopupKeys.
constexpr int kOnlyLookedAt = 3;
constexpr int kFlagsScanCodeShift = 16;
constexpr uint32_t kFlagAltHeld = 1u << 29;
constexpr uint32_t kFlagReleased = 1u << 31;

// The two halves have a lock and a connection each, so that a long replay holds up no pop-up.
struct Library {
  hook::SharedMemory memory{hook::SharedAreaName()};

  std::mutex popup_lock;
  hook::PopupTable table{memory};
  std::unique_ptr<desktop::Desktop> popup_desktop;
  std::optional<hook::HotKeyListener> listener;

  std::stop_source end_of_replays;  // needs no lock
  std::mutex replay_lock;
  std::unique_ptr<desktop::Desktop> replay_desktop;
  std::optional<hook::Replay> replay;
};

std::atomic<Library*> used_library = nullptr;

// It is never destroyed, since a host may call from its own exit handlers.
Library& TheLibrary() {
  static Library& library = *(used_library = std::make_unique<Library>().release());
  return library;
}

// Ends the listening thread and takes our bindings off the keyboard.
[[gnu::destructor]] void Unload() {
  Library* library = used_library;
  if (library == nullptr) return;
  if (const std::unique_lock lock(library->popup_lock, std::try_to_lock); lock) {
    library->listener.reset();
  }
  if (const std::unique_lock lock(library->replay_lock, std::try_to_lock); lock) {
    library->replay.reset();
    library->replay_desktop.reset();
  }
}

// Gives 0 when the work fails with an exception.
template <typename Work>
auto WithLibrary(std::mutex Library::*lock, Work work) {
  try {
    Library& library = TheLibrary();
    const std::lock_guard held(library.*lock);
    return work(library);
  } catch (const std::exception& failure) {
    hook::Log(kHookLogError, "%s", failure.what());
    return std::invoke_result_t<Work, Library&>();
  }
}

template <typename Work>
auto WithPopups(Work work) {
  return WithLibrary(&Library::popup_lock, work);
}

// A display that was not there yet, or has been started anew, is found by the next call.
desktop::Desktop& Reachable(std::unique_ptr<desktop::Desktop>& held) {
  if (!held || !held->HasDisplay()) held = desktop::Open();
  return *held;
}

desktop::Desktop& DesktopForReplays(Library& library) {
  library.replay.reset();  // it may have used one that is gone
  return Reachable(library.replay_desktop);
}

hook::Replay& NewReplay(Library& library) {
  return library.replay.emplace(library.memory, DesktopForReplays(library),
                                library.end_of_replays.get_token());
}

template <typename Work>
auto WithReplay(Work work) {
  return WithLibrary(&Library::replay_lock, [&](Library& library) {
    return work(library.replay ? *library.replay : NewReplay(library));
  });
}

void CopyRequest(int log_level, const char* label, std::string (hook::PopupTable::*read)(),
                 char* buffer, uint16_t size) {
  if (buffer == nullptr) return;
  const std::string text = WithPopups([&](Library& library) { return (library.table.*read)(); });
  if (size != 0) buffer[text.copy(buffer, size - 1)] = '\0';
  hook::Log(log_level, "%s: %s", label, size != 0 ? buffer : "");
}

}  // namespace

void KXExtensionsVersion(char* version, char* revision) {
  if (version != nullptr) std::memcpy(version, kVersion, sizeof kVersion);
  if (revision != nullptr) std::memcpy(revision, kRevision, sizeof kRevision);
}

void KXConfigureLogging(KXHookLogCallback callback) {
  hook::SetLogCallback(callback);
  hook::Log(kHookLogError, "Logging configured");
}

int KXPopupDefine(const char* name, uint32_t hot_key, const char* layout) {
  return WithPopups([&](Library& library) {
    if (!library.table.Define(name, hot_key, layout)) return false;
    if (hot_key == 0) return true;
    if (!library.listener) library.listener.emplace(library.table);
    // The holder of another entry with this key serves ours too.
    return library.listener->Add(hot_key) || library.table.EntriesWithKey(hot_key) > 1;
  });
}

void KXPopupRemove() {
  WithPopups([](Library& library) {
    library.listener.reset();
    library.table.RemoveOwn();
  });
}

void KXPopupWindow(uintptr_t window) {
  WithPopups([&](Library& library) { library.table.SetOwnWindow(window); });
}

void KXPopupSection(char* buffer, uint16_t size) {
  CopyRequest(kHookLogProgress, "PopupLayout", &hook::PopupTable::RequestedLayout, buffer, size);
}

void KXPopupSubSection(char* buffer, uint16_t size) {
  CopyRequest(kHookLogProgress, "PopupCountry", &hook::PopupTable::RequestedCountry, buffer, size);
}

void KXPopupQuery(char* buffer, uint16_t size) {
  CopyRequest(kHookLogDetail, "PopupSearch", &hook::PopupTable::RequestedSearch, buffer, size);
}

void KXPopupReset() {
  WithPopups([](Library& library) { library.table.ResetRequest(); });
}

uintptr_t KXPopupActivateExt(const char* name, uint16_t mode, const char* layout,
                             const char* search) {
  return WithPopups([&](Library& library) {
    return library.table.Activate(Reachable(library.popup_desktop), name, mode, layout, search);
  });
}

uintptr_t KXPopupActivate(const char* name, uint16_t mode) {
  return KXPopupActivateExt(name, mode, nullptr, nullptr);
}

intptr_t ScanPopupKeys(int code, uintptr_t virtual_key, intptr_t flags) {
  if (code < 0 || code == kOnlyLookedAt || (flags & kFlagReleased) != 0) return 0;
  return WithPopups([&](Library& library) {
    desktop::Desktop& desktop = Reachable(library.popup_desktop);
    const ReplayKeyCode key = (virtual_key & desktop::kVirtualKeyBits) |
                              ((flags & kFlagAltHeld) != 0 ? desktop::kAlt : 0) |
                              (desktop.HeldModifiers() & ~desktop::kAlt);
    const auto scan_code = static_cast<uint8_t>(flags >> kFlagsScanCodeShift);
    return library.table.ToggleFor(desktop, {key, scan_code, 0});
  });
}

int KXReplayBegin(uint16_t delay, uint32_t special_key, uint16_t special_delay) {
  return WithLibrary(&Library::replay_lock, [&](Library& library) {
    return NewReplay(library).Begin(delay, special_key, special_delay);
  });
}

int KXReplayKey(uint32_t key) {
  return WithReplay([&](hook::Replay& replay) { return replay.Queue(key); });
}

int KXReplayWait(uint16_t time) {
  return WithReplay([&](hook::Replay& replay) { return replay.QueueWait(time); });
}

int KXReplayAltNumPad(uint16_t character) {
  hook::Log(kHookLogDetail, "ReplayAltNumPad: %u", character);
  return KXReplayKey(desktop::kCharacterEntry | character);
}

void KXReplayTarget(uintptr_t window, int follows_keys) {
  WithReplay([&](hook::Replay& replay) { replay.SetTarget(window, follows_keys != 0); });
}

void KXReplayEnd() {
  WithReplay([](hook::Replay& replay) { replay.End(); });
}

void KXReplayHoldTyping(uintptr_t window) {
  WithLibrary(&Library::replay_lock,
              [&](Library& library) { DesktopForReplays(library).HoldTypingBehindEnter(window); });
}

void KXReplayAddEarlyKey(uint32_t key_code, uint32_t state, int is_repeat) {
  WithLibrary(&Library::replay_lock, [&](Library& library) {
    DesktopForReplays(library).AddEarlyKey(key_code, state, is_repeat != 0);
  });
}

void KXReplayPassOnTyping() {
  WithLibrary(&Library::replay_lock,
              [](Library& library) { DesktopForReplays(library).PassOnTyping(); });
}

void KXReplayStop() {
  if (Library* library = used_library) library->end_of_replays.request_stop();
}
