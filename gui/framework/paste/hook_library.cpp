#include "gui/framework/paste/hook_library.h"

#include <atomic>

#include "kernel/logs/log.h"
#include "kernel/program/process.h"
#include "kernel/program/system_info.h"

namespace gui {
namespace {

std::atomic<bool> hook_has_failed = false;

template <typename Function>
void BindExport(Function& function, const char* name) {
  function = reinterpret_cast<Function>(KXLibraryBind(TheHook().handle, name));
}

void LogTagged(const char* tag, int level, const char* text) {
  if (KXComponentLogLevel(kComponentPasting, level)) KXComponentLog(kComponentPasting, tag, text);
}

void RegisterHookVersion() {
  constexpr size_t kRoomForMark = 80;
  char version[kRoomForMark] = {}, revision[kRoomForMark] = {};
  TheHook().version(version, revision);
  KXRegisterLibrary("ZELHOOK", version, revision);
}

}  // namespace

HookLibrary& TheHook() {
  static HookLibrary hook;
  return hook;
}

bool LoadHookLibrary() {
  HookLibrary& hook = TheHook();
  if (hook.handle != nullptr) return true;
  if (!KXLoadLibrary("ZELHOOK.DLL", &hook.handle)) return false;

  BindExport(hook.configure_logging, "KXConfigureLogging");
  BindExport(hook.version, "KXExtensionsVersion");
  BindExport(hook.define, "KXPopupDefine");
  BindExport(hook.remove, "KXPopupRemove");
  BindExport(hook.window, "KXPopupWindow");
  BindExport(hook.section, "KXPopupSection");
  BindExport(hook.sub_section, "KXPopupSubSection");
  BindExport(hook.query, "KXPopupQuery");
  BindExport(hook.reset, "KXPopupReset");
  BindExport(hook.replay_begin, "KXReplayBegin");
  BindExport(hook.replay_key, "KXReplayKey");
  BindExport(hook.replay_wait, "KXReplayWait");
  BindExport(hook.replay_character, "KXReplayAltNumPad");
  BindExport(hook.replay_target, "KXReplayTarget");
  BindExport(hook.replay_end, "KXReplayEnd");
  BindExport(hook.replay_hold_typing, "KXReplayHoldTyping");
  BindExport(hook.replay_add_early_key, "KXReplayAddEarlyKey");
  BindExport(hook.replay_pass_on_typing, "KXReplayPassOnTyping");
  BindExport(hook.replay_stop, "KXReplayStop");
  if (hook.version != nullptr) RegisterHookVersion();
  return true;
}

void OnHookLog(const char* text, int level) {
  if (level == kHookLogError) hook_has_failed = true;
  LogTagged("PastingDll::", level, text);
}

bool TakeHookError() { return hook_has_failed.exchange(false); }

void LogPasting(int level, const std::string& text) {
  LogTagged("fmxpaste::", level, text.c_str());
}

}  // namespace gui
