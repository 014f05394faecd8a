// Start and end of the forms library, its settings and its error texts.
#include "apps/forms/library.h"

#include <QApplication>
#include <algorithm>
#include <optional>

#include "apps/forms/dialogs/help.h"
#include "apps/forms/dialogs/log_window.h"
#include "apps/forms/dialogs/message_box.h"
#include "apps/forms/focus.h"
#include "apps/forms/input.h"
#include "apps/forms/metrics.h"
#include "apps/forms/minimising.h"
#include "apps/forms/run_loop.h"
#include "gui/framework/paste/forms_extension.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/start.h"
#include "kernel/error.h"
#include "kernel/ini/ini.h"
#include "kernel/lasting.h"
#include "kernel/logs/log.h"
#include "kernel/memory.h"
#include "kernel/program/chains.h"
#include "kernel/program/language.h"
#include "kernel/program/start.h"
#include "kernel/program/start_notes.h"
#include "kernel/program/system_info.h"
#include "kernel/text/text.h"

namespace forms {
namespace {

constexpr int32_t kShortestHistory = 22;
constexpr Cells kUsualLogForm = {2, 2, 20, 75};

constexpr kernel::MessageText kErrorTexts[] = {
    {kInvalidControl, "Invalid form control"}, {kDisabledControl, "Disabled control"},
    {kUnknownAction, "Unknown action"},        {kEditIsIdle, "Edit is idle"},
    {kInvalidLevel, "Invalid edit level"},     {kCannotDisplayForm, "Cannot display form"}};

struct Screen {
  std::shared_ptr<void> qt;  // none when somebody else has started Qt
  std::unique_ptr<QObject> input_filter;
};

std::string TextSetting(const char* name) {
  char text[256] = {};
  KXKernelIniGetStr(KXKernelSection(), name, "", text, sizeof text);
  return text;
}

bool BoolSetting(const char* name, bool fallback) {
  return KXKernelIniGetBool(KXKernelSection(), name, fallback);
}

// Top row, left column, rows and columns; a missing number is 0.
std::optional<Cells> GeometrySetting(const char* name) {
  const std::string text = TextSetting(name);
  if (text.empty()) return std::nullopt;

  Cells cells;
  const char* rest = text.c_str();
  for (int* number : {&cells.row, &cells.column, &cells.rows, &cells.columns}) {
    *number = static_cast<int16_t>(KXStrToLongSep(rest, &rest));
  }
  return cells;
}

Settings ReadSettings() {
  Settings settings;
  const int32_t history = KXKernelIniGetLong(KXKernelSection(), "OutputHistory",
                                             static_cast<int32_t>(settings.output_history));
  settings.output_history = std::clamp<int32_t>(history, kShortestHistory, UINT16_MAX);
  settings.confirm_create = BoolSetting("ConfirmCreate", true);
  settings.confirm_overwrite = BoolSetting("ConfirmOverwrite", true);
  settings.common_dialogs = BoolSetting("CommonDialogs", true);
  settings.minimise_on_top = BoolSetting("MinimiseOnTop", false);
  settings.input_form = GeometrySetting("InputForm").value_or(settings.input_form);
  settings.default_font = TextSetting("DefaultFont");
  settings.fixed_font = TextSetting("FixedFont");
  settings.picture_folder = TextSetting("BitMapDll");
  return settings;
}

void OpenLogIfWanted() {
  const bool show = BoolSetting("LogShow", (KXStartFlags() & kStartLogShowDefault) != 0) ||
                    (KXStartFlags() & kStartShowLog) != 0;
  const std::optional<Cells> place = GeometrySetting("LogForm");
  if ((!show && !place) || !HasDisplay()) return;

  CreateLogForm(place.value_or(kUsualLogForm));
  if (show) ShowLog();
}

void WithdrawHooks() {
  KXSetFatalExitHook(nullptr);
  KXSetLogCallback(nullptr);
  KXSetInputHook(nullptr);
  KXSetMessageHook(nullptr);
}

void BeforeFatalExit() {
  WithdrawHooks();
  KXFmxUnloadHookLibrary();
  gui::ShowLastWords();
}

KXStatus StartLibrary() {
  // No window mixes languages: a program with texts in another one sets that afterwards.
  const bool is_english = KXCurrentLanguage() == dialling::kUsEnglish;
  if (!is_english) RETURN_IF_ERROR(KXSetLanguage(dialling::kEnglish));

  Library& library = TheLibrary();
  library.settings = ReadSettings();
  RETURN_IF_ERROR(gui::StartFormsExtension());
  library.started_at = std::max(KXStartCount(), 1U);
  library.thread = std::this_thread::get_id();

  KXSetFatalExitHook(BeforeFatalExit);
  KXSetLogCallback(ReceiveLogText);
  KXSetInputHook(PromptForInput);
  KXSetMessageHook(ShowKernelMessage);
  StartResidentIfAsked();
  OpenLogIfWanted();
  return 0;
}

}  // namespace

Library& TheLibrary() { return kernel::OfProcess<Library>(); }

bool HasDisplay() {
  const QByteArray platform = qgetenv("QT_QPA_PLATFORM");
  const bool needs_no_x = platform.isEmpty() ? gui::RunsUnderWayland() : platform != "xcb";
  return qApp != nullptr || needs_no_x || gui::TheDesktop().HasDisplay();
}

void NeedScreen() {
  Screen& screen = kernel::OfProcess<Screen>();
  if (screen.input_filter) return;

  if (qApp == nullptr) screen.qt = gui::StartQt(KXGetProgramInfo().name.c_str());
  QApplication::setQuitOnLastWindowClosed(false);
  screen.input_filter = WatchInput();
  MeasureCells();
}

}  // namespace forms

KXStatus FRMInitialise() {
  if (forms::TheLibrary().started_at != 0) return 0;

  KXRegisterLibrary("KXFRMLA", "2.12", ":185 :1.227");
  static KXHookNode<KXTextHandler> texts;
  KXHookRegister(KXChainText(), texts, [](KXStatus code, uint16_t) {
    return kernel::FindMessage(forms::kErrorTexts, code);
  });

  // Without a configuration file every setting has its default.
  const bool has_settings = [] {
    const KXErrorSuppression quiet;
    return KXKernelIniOpen(KXKernelIniFile()) == 0;
  }();
  const KXStatus status = kernel::AtDoor(forms::StartLibrary);
  if (has_settings) KXKernelIniClose();
  return status;
}

void FRMTerminate() {
  using namespace forms;
  Library& library = TheLibrary();
  if (library.started_at == 0 || library.started_at < KXStartCount()) return;

  WithdrawHooks();
  ForgetLogForm();
  while (!library.forms.empty()) Destroy(*library.forms.front());
  DestroyHelp();
  ResetRuns();
  ResetMinimising();
  DropInput();
  TheFocus() = {};
  library = {};
  KXFmxUnloadHookLibrary();

  Screen& screen = kernel::OfProcess<Screen>();
  screen.input_filter.reset();
  screen.qt.reset();
}

KXStatus FRMStartApp(const char* name, const char* version, const char* revision, uint32_t flags,
                     int argc, char** argv, const char* own_options) {
  const KXStatus kernel_status =
      KXKernelStartArgs(name, version, revision, flags | kStartKeepIni, argc, argv, own_options);
  const KXStatus forms_status = KXKernelMemoryReady() ? FRMInitialise() : 0;
  if ((flags & kStartKeepIni) == 0) KXKernelIniClose();
  for (const std::string& note : kernel::TakeStartNotes()) {
    if (forms::HasDisplay()) forms::ShowKernelMessage(note.c_str());
  }
  return kernel_status != 0 ? kernel_status : forms_status;
}

void FRMStopApp(KXStatus status) {
  FRMTerminate();
  KXKernelStop(status);
}
