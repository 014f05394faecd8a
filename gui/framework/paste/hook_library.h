// The functions of zelhook as this program has bound them, and the log of pasting.
#pragma once

#include <string>

#include "kernel/types.h"
#include "platform/desktop/hook_exports.h"

namespace gui {

// Each is null while the library is not loaded, and when the library lacks it.
struct HookLibrary {
  decltype(&KXConfigureLogging) configure_logging = nullptr;
  decltype(&KXExtensionsVersion) version = nullptr;
  decltype(&KXPopupDefine) define = nullptr;
  decltype(&KXPopupRemove) remove = nullptr;
  decltype(&KXPopupWindow) window = nullptr;
  decltype(&KXPopupSection) section = nullptr;
  decltype(&KXPopupSubSection) sub_section = nullptr;
  decltype(&KXPopupQuery) query = nullptr;
  decltype(&KXPopupReset) reset = nullptr;
  decltype(&KXReplayBegin) replay_begin = nullptr;
  decltype(&KXReplayKey) replay_key = nullptr;
  decltype(&KXReplayWait) replay_wait = nullptr;
  decltype(&KXReplayAltNumPad) replay_character = nullptr;
  decltype(&KXReplayTarget) replay_target = nullptr;
  decltype(&KXReplayEnd) replay_end = nullptr;
  decltype(&KXReplayHoldTyping) replay_hold_typing = nullptr;
  decltype(&KXReplayAddEarlyKey) replay_add_early_key = nullptr;
  decltype(&KXReplayPassOnTyping) replay_pass_on_typing = nullptr;
  decltype(&KXReplayStop) replay_stop = nullptr;

  void* handle = nullptr;
  // The window of this program's entries, which those defined later get too.
  uintptr_t popup_window = 0;
};
HookLibrary& TheHook();

// Fills TheHook; false, reported and shown, when there is no library.
bool LoadHookLibrary();

// The callback that the library is given. A replay has no result, so its errors are noted here.
void OnHookLog(const char* text, int level);
// Whether the library has logged an error since the last call.
bool TakeHookError();

void LogPasting(int level, const std::string& text);

}  // namespace gui
