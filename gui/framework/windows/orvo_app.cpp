#include "gui/framework/windows/orvo_app.h"

#include <QApplication>
#include <QThread>
#include <QTimer>
#include <atomic>
#include <cstdio>

#include "gui/framework/base/app_common.h"
#include "gui/framework/base/ini_env.h"
#include "gui/framework/base/language.h"
#include "gui/framework/paste/forms_extension.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/clipboard.h"
#include "gui/framework/qt/start.h"
#include "gui/framework/qt/text.h"
#include "gui/framework/windows/about.h"
#include "gui/framework/windows/hyperlink.h"
#include "gui/framework/windows/message_box.h"
#include "gui/framework/windows/splash.h"
#include "kernel/error.h"
#include "kernel/lasting.h"
#include "kernel/logs/log.h"
#include "kernel/program/chains.h"
#include "kernel/program/command_line.h"
#include "kernel/program/start.h"
#include "kernel/program/start_notes.h"
#include "kernel/program/version_line.h"
#include "kernel/text/text.h"

namespace {

// Start flags that every program with windows gives the kernel.
constexpr uint32_t kWindowedStartFlags = 0x800 | 0x4000;

std::atomic<const COrvoApp*> running_app = nullptr;

struct LastCodeText {
  std::string text;
};

const char* KernelErrorText(KXStatus code, uint16_t /*language*/) {
  std::string found = CIniEnv::GetErrorText(code);
  if (code == kNoLocalisedResources) found = gui::Text(text::kNoLocalisedResources);
  if (const COrvoApp* app = running_app; app != nullptr && found.empty()) {
    found = app->GetErrorText(code);
  }
  if (found.empty()) return nullptr;
  return (kernel::OfThread<LastCodeText>().text = std::move(found)).c_str();
}

uint16_t KernelIsWarning(KXStatus code) {
  const COrvoApp* app = running_app;
  return app != nullptr ? app->IsWarningCode(code) : 0;
}

}  // namespace

bool gui::AnswersOnConsole(const Product& product, int argc, char** argv) {
  const std::string name = kernel::Lower(product.name);
  kernel::ArgumentReader reader(argc, argv, nullptr);
  std::string option, value;
  while (const KXStatus argument = reader.Next(&option, &value)) {
    if (argument == kArgumentHelp) {
      const bool pops_up = (product.start_flags & kStartHotKey) != 0;
      std::printf(
          "%s [OPTION...]\n"
          "  -INI:FILE        settings, in place of those of %s\n"
          "  -SECTION:NAME    their section\n"
          "%s"
          "  -LANGUAGE:49     by dialling code\n"
          "  -LOG:FILE        writes a log\n"
          "  -VERSION         prints the version\n",
          name.c_str(), product.configuration_file,
          pops_up ? "  -HOTKEY:ALT+Q    one more key that brings the program up\n"
                    "  -RUN:TEXT        searches for the text at once\n"
                  : "");
      return true;
    }
    if (argument == kArgumentKernel && option == "VERSION") {
      KXProgramInfo program;
      program.name = name;
      program.version = product.version;
      program.revision = "(" + std::string(product.revision) + ")";
      std::printf("%s\n", kernel::VersionLineOf(program).c_str());
      return true;
    }
  }
  return false;
}

void gui::ShowAboutBox(QWidget* parent, bool with_details) {
  CAboutDlg about(with_details, parent);
  RunModal(about);
}

void gui::OpenWebsite(QWidget* parent) {
  CHyperlink::Open(parent, CAppCommon::Instance().web_link);
}

void gui::OpenSupportSite(QWidget* parent, bool with_customer) {
  const CAppCommon& common = CAppCommon::Instance();
  const std::string& link = common.GetSupportLink();
  CHyperlink::Open(parent, with_customer ? common.WithCustomer(link) : common.WithProgram(link));
}

COrvoApp::COrvoApp() {
  running_app = this;
  gui::SetErrorPresenter(CMessageBox::Present);
  gui::InstallPasteServices();
  // All other errors are shown by the error log, so the kernel may show its own only when it gives
  // up.
  KXSetFatalExitHook(gui::ShowLastWords);
}

COrvoApp::~COrvoApp() {
  running_app = nullptr;
  gui::SetErrorPresenter({});
  CAppCommon::DeleteInstance();
}

void COrvoApp::SetProductInfo(const gui::Product& product) {
  CAppCommon& common = CAppCommon::Instance();
  common.program_name = product.name;
  common.version = product.version;
  common.revision = product.revision;
  common.configuration_file = product.configuration_file;
  if (common.product_name.empty()) common.product_name = product.name;
  if (common.short_product_name.empty()) common.short_product_name = product.name;
  common.LoadProductStrings();

  KXSetIniBaseName(product.configuration_file);
  start_flags_ = product.start_flags | kWindowedStartFlags;
}

KXStatus COrvoApp::StartAsApp(const gui::Product& product, int argc, char** argv,
                              const char* section) {
  KXSetWindowedProgram();
  SetProductInfo(product);
  const KXStatus status = KXFmxStartApp(product.name, product.version, product.revision,
                                        start_flags_, argc, argv, section);
  CAppCommon::Instance().SetKernelStarted(true);
  if (status != 0) return CErrorLog::Instance().Report(status, gui::Text(text::kCannotStartApp));
  for (const std::string& note : kernel::TakeStartNotes()) gui::Tell(nullptr, gui::ToQt(note));
  return StartLibraries();
}

KXStatus COrvoApp::StartLibraries() {
  static KXHookNode<KXTextHandler> text_node;
  static KXHookNode<KXLevelHandler> level_node;
  KXHookRegister(KXChainText(), text_node, KernelErrorText);
  KXHookRegister(KXChainLevel(), level_node, KernelIsWarning);

  // The hook library works on X windows, and could not pop up any other.
  if (!gui::RunsOnX()) KXFmxUnloadHookLibrary();

  KXStatus status = KXAuditLogStart(nullptr);
  if (status == 0) status = KXGenRegister();
  if (CBabelFish* languages = CAppCommon::Instance().LanguageManager()) languages->SyncLanguage();
  return status;
}

void COrvoApp::StopKernel() {
  if (!CAppCommon::Instance().KernelStarted()) return;
  const KXStatus last = CErrorLog::Instance().GetLastErrorCode();
  KXFmxStopApp(last);
}

void COrvoApp::ShowSplash() {
  splash_ = std::make_unique<CSplashDlg>();
  splash_->Show();

  // The splash turns the events itself while it paints; only a loop, a dialog's too, ends it.
  auto* watch = new QTimer(splash_.get());
  connect(watch, &QTimer::timeout, this, [this] {
    if (QThread::currentThread()->loopLevel() > 0) CloseSplash();
  });
  watch->start(std::chrono::milliseconds(10));
}

void COrvoApp::SetSplashStatus(const std::string& text) {
  if (splash_) splash_->SetStatus(gui::ToQt(text));
}

void COrvoApp::CloseSplash() {
  if (!splash_) return;
  splash_->hide();
  for (QTimer* watch : splash_->findChildren<QTimer*>()) watch->stop();
}
