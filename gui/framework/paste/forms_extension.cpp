#include "gui/framework/paste/forms_extension.h"

#include <csignal>

#include "gui/framework/paste/hook_library.h"
#include "gui/framework/paste/key_parser.h"
#include "gui/framework/paste/paste.h"
#include "gui/framework/paste/paste_section.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/program/process.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

using gui::TheDesktop;
using gui::TheHook;

namespace {

constexpr size_t kLongestHotKeyName = 20;

std::unique_ptr<desktop::Desktop>& DesktopInUse() {
  static std::unique_ptr<desktop::Desktop> desktop;
  return desktop;
}

bool DefineEntry(ReplayKeyCode key, const char* section) {
  // A press of its hot key would keep the whole keyboard waiting for a program that Ctrl+Z stopped.
  if (key != 0) std::signal(SIGTSTP, SIG_IGN);
  const bool is_defined = TheHook().define(KXGetProgramInfo().name.c_str(), key, section) != 0;
  KXFmxSetPopupWindow(TheHook().popup_window);
  return is_defined;
}

std::string_view WithoutBrackets(std::string_view section) {
  if (!section.starts_with('[')) return section;
  return section.substr(1, section.rfind(']') - 1);
}

std::string ReadFromRequest(void (*read)(char*, uint16_t)) {
  constexpr uint16_t kRoomForRequest = 1024;
  char text[kRoomForRequest] = {};
  if (read != nullptr) read(text, kRoomForRequest);
  return text;
}

}  // namespace

desktop::Desktop& gui::TheDesktop() {
  if (!DesktopInUse()) DesktopInUse() = desktop::Open();
  return *DesktopInUse();
}

void gui::SetDesktop(std::unique_ptr<desktop::Desktop> desktop) {
  DesktopInUse() = std::move(desktop);
}

KXStatus gui::StartFormsExtension() {
  KXRegisterLibrary("KXFMXLB", "2.12", ":185 :1.227");
  if ((KXStartFlags() & kStartHotKey) == 0) return 0;

  if (!gui::LoadHookLibrary()) {
    KXSetHotKey("");
    return 0;
  }
  // A log that cannot be set up has been reported, and is no reason not to start.
  (void)KXAuditLogStart(nullptr);
  (void)KXComponentLogConfig(nullptr);
  if (TheHook().configure_logging != nullptr) TheHook().configure_logging(gui::OnHookLog);
  return 0;
}

KXStatus KXFmxStartApp(const char* name, const char* version, const char* revision, uint32_t flags,
                       int argc, char** argv, const char* section) {
  KXStatus status = KXKernelStartArgs(name, version, revision, flags | kStartKeepIni, argc, argv,
                                      nullptr, section);
  if (status == 0) status = gui::StartFormsExtension();
  if ((flags & kStartKeepIni) == 0) KXKernelIniClose();
  return status;
}

void KXFmxStopApp(KXStatus status) {
  KXFmxUnloadHookLibrary();
  gui::SetDesktop(nullptr);  // a program that starts again may have another display
  if (KXStartCount() != 0) KXKernelAbort(status);
}

bool KXFmxHasHookLibrary() { return TheHook().define != nullptr; }

void KXFmxUnloadHookLibrary() {
  gui::HookLibrary& hook = TheHook();
  if (hook.remove != nullptr) hook.remove();
  if (hook.configure_logging != nullptr) hook.configure_logging(nullptr);
  if (hook.handle != nullptr) KXLibraryFree(hook.handle);
  hook = {};
}

void KXFmxDefineProgram() {
  if (KXFmxHasHookLibrary()) DefineEntry(0, nullptr);
}

KXStatus KXFmxDefineHotKey(const char* line) {
  const std::string_view text = kernel::Trim(kernel::OrEmpty(line));
  if (text.empty() || !KXFmxHasHookLibrary()) return 0;

  const size_t name_end = kernel::WordEnd(text, 0);
  const std::string name(text.substr(0, std::min(name_end, kLongestHotKeyName)));
  const std::string section(WithoutBrackets(kernel::Trim(text.substr(name_end))));
  if (KXGetProgramInfo().hot_key.empty()) KXSetHotKey(name.c_str());

  const ReplayKeyCode key = KXFmxParseKey(name.c_str());
  if (key != 0 && DefineEntry(key, section.empty() ? nullptr : section.c_str())) return 0;
  return KXReportError(kUnknownHotKey, name, kShowToUser);
}

KXStatus KXFmxDefineHotKeys() {
  if (const std::string remembered = KXGetProgramInfo().hot_key; !remembered.empty()) {
    return KXFmxDefineHotKey(remembered.c_str());
  }
  KXIni settings = gui::KernelSettings();
  std::vector<std::string> lines = kernel::IniLines(settings, KXKernelSection(), "HotKey");
  if (lines.empty()) lines = {"Alt+Q"};
  for (const std::string& line : lines) RETURN_IF_ERROR(KXFmxDefineHotKey(line.c_str()));
  return 0;
}

void KXFmxRemoveHotKeys() {
  if (TheHook().remove != nullptr) TheHook().remove();
  KXSetHotKey("");
}

void KXFmxSetPopupWindow(KXWindow window) {
  TheHook().popup_window = window;
  if (TheHook().window != nullptr) TheHook().window(window);
}

KXWindow KXFmxFindTargetWindow(bool own_thread, KXWindow excluded) {
  const std::optional<desktop::Window> target = desktop::ChooseTarget(
      TheDesktop().Windows(), TheDesktop().ActiveWindow(), [&](const desktop::Window& window) {
        const bool is_own = desktop::IsOwnWindow(window);
        return own_thread ? is_own && window.id != excluded : !is_own;
      });
  return target ? target->id : 0;
}

bool KXFmxActivateWindow(KXWindow window) {
  const std::optional<desktop::Window> found = TheDesktop().Describe(window);
  if (!found || !found->enabled || !found->visible) return false;
  if (TheDesktop().ActiveWindow() == window) return true;

  // A key that is still down would repeat in the other program.
  if (!desktop::IsOwnWindow(*found)) TheDesktop().WaitForKeysUp();
  return TheDesktop().Activate(window);
}

std::string KXFmxWindowTitle(KXWindow window) {
  const std::optional<desktop::Window> found = TheDesktop().Describe(window);
  return found ? kernel::FromUtf8(found->title) : std::string();
}

gui::PopupRequest gui::WaitingPopupRequest() {
  return {ReadFromRequest(TheHook().section), ReadFromRequest(TheHook().sub_section)};
}

KXStatus KXFmxGetPopupRequestEx(std::string& section, std::string& sub_section, bool fetch,
                                KXWindow target) {
  const gui::PopupRequest request = gui::WaitingPopupRequest();
  if (section.empty()) section = request.layout;
  if (section.empty()) section = KXFmxWindowTitle(target);
  if (sub_section.empty()) sub_section = request.data_set;
  if (!fetch || !KXGetProgramInfo().search_text.empty()) return 0;

  if (const std::string search = ReadFromRequest(TheHook().query); !search.empty()) {
    KXSetSearchText(search.c_str());
    return 0;
  }
  KXIni settings = gui::KernelSettings();
  if (!sub_section.empty()) KXIniSetKeyPrefix(settings, sub_section.c_str());
  gui::QueryFromApplication(target, settings, section.c_str());
  return 0;
}

void KXFmxResetPopupRequest() {
  if (TheHook().reset != nullptr) TheHook().reset();
}
