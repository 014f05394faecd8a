#include "apps/zelfind/application.h"

#include <malloc.h>

#include <QApplication>
#include <optional>

#include "apps/zelfind/single_instance.h"
#include "apps/zelfind/status_manager.h"
#include "apps/zelfind/texts.h"
#include "apps/zelfind/window/zim_dialog.h"
#include "gui/framework/base/app_common.h"
#include "gui/framework/base/error_log.h"
#include "gui/framework/base/exception.h"
#include "kernel/error.h"
#include "kernel/files/path.h"
#include "kernel/program/process.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"

namespace {

constexpr KXStatus kAlreadyRunning = -4220;

// A long list takes some megabytes, which the next key frees again. Giving them back to the system
// each time and fetching them anew page by page would cost a fifth of that key's time.
void KeepMemoryBetweenKeys() {
  constexpr int kSpareBytes = 8 << 20;
  mallopt(M_TOP_PAD, kSpareBytes);
}

bool WantsSingleInstance() {
  const KXErrorSuppression may_be_missing;
  KXIni settings;
  return KXIniOpen(settings, KXKernelIniFile()) != 0 ||
         KXIniGetBool(settings, KXKernelSection(), "SingleInstance", true);
}

KXStatus HandOverToRunningCopy() {
  std::string arguments = "-Q zelfind";
  std::string search_text = KXGetProgramInfo().search_text;
  std::erase(search_text, '"');
  if (!search_text.empty()) arguments += " 1 \"\" \"" + search_text + '"';

  tagTASKINFO task = {};
  // Should this fail, the running copy is still there for its hot key.
  (void)KXTaskCreate(kernel::JoinPath(KXProgramDir(), "zelshow.EXE").c_str(), arguments.c_str(),
                     &task);
  return KXReportError(kAlreadyRunning, "Zim Instance already running");
}

void ShowFailedStart(KXStatus status) {
  CErrorLog& log = CErrorLog::Instance();
  std::string message = CAppCommon::Instance().Branded(gui::Text(text::kUnableToInitialise)) +
                        "\r\n" + KXErrorText(status);
  // The kernel's text of a code seldom says which file or setting is to blame.
  const std::string detail = log.GetLastErrorText();
  if (!detail.empty()) message += "\r\n" + detail;
  const std::string first = log.GetFirstError();
  if (first.find(detail) == first.npos) message += "\r\n" + first;
  log.Report(status);
  log.ShowErrorDialog(message);
}

}  // namespace

const gui::Product CZimV4App::kProduct = {.name = "zelfind",
                                          .version = "7.28",
                                          .revision = ":131 :1.160.1.22",
                                          .configuration_file = "vurived.ini",
                                          .start_flags = kStartHotKey};

CZimCore::CZimCore() = default;
CZimCore::~CZimCore() = default;

KXStatus CZimCore::Start(std::function<void(const std::string& what)> show_wait) {
  KXRegisterLibrary("KXZIMLD", "7.28", ":169 :1.201.1.19");
  manager_ = std::make_unique<CStatusManager>();
  return manager_->Initialise({.show_wait = std::move(show_wait)});
}

void CZimCore::Stop() { manager_.reset(); }

uint16_t CZimV4App::IsWarningCode(KXStatus code) const {
  return code == kBadConfigurationFlags ? 1 : 0;
}

std::string CZimV4App::GetErrorText(KXStatus code) const {
  return CStatusManager::GetErrorText(code);
}

KXStatus CZimV4App::Run(int argc, char** argv, const std::function<void(CZimDlg&)>& work) {
  KeepMemoryBetweenKeys();
  QApplication::setQuitOnLastWindowClosed(false);
  CAppCommon& common = CAppCommon::Instance();
  common.product_texts.title = text::kProgramTitle;
  common.product_texts.short_name = text::kShortProgramTitle;
  common.CreateLanguageManager("KXZIM", argc, argv);
  KXStatus status = StartAsApp(kProduct, argc, argv);

  std::optional<zelfind::SingleInstance> instance;
  if (WantsSingleInstance()) instance.emplace("SingleZimInstanceMutex" + common.version);
  if (instance && instance->AnotherRuns()) status = HandOverToRunningCopy();

  if (status == 0) status = RunWindow(work);
  if (status != 0 && status != kAlreadyRunning) ShowFailedStart(status);
  CErrorLog::Instance().Clear();
  StopKernel();
  return status == kAlreadyRunning ? 0 : status;
}

KXStatus CZimV4App::RunWindow(const std::function<void(CZimDlg&)>& work) {
  KXStatus status = 0;
  try {
    ShowSplash();
    status = core_.Start([this](const std::string& what) { SetSplashStatus(what); });
    CloseSplash();
    if (!gui::IsError(status)) {
      CZimDlg window(core_.Manager());
      window.Start();
      work(window);
    }
  } catch (const COrvoException& error) {
    status = error.Code();
  } catch (const std::bad_alloc&) {
    status = CErrorLog::Instance().Report(kOutOfMemory, gui::Text(text::kCannotCreateMainWindow));
  }
  core_.Stop();
  return status;
}
