/*
 * Runs the configuration editor from the start of the kernel to its stop. Run sets the profile and
 * texts, StartEditor brings up the kernel and opens the configuration, RunWindow keeps the main
 * frame while the caller's work goes on, and CloseConfiguration takes down what was reached. A
 * step that throws COrvoException ends up as Run's status and, except for kGivenUp, in an error
 * dialog. The app object owns the configuration; a plain pointer at file level lends it to the
 * kernel's system information while it is open.
 */
#include "apps/zelsetup/split_app.h"

#include <QCoreApplication>

#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/main_frame.h"
#include "gui/framework/base/app_common.h"
#include "gui/framework/base/error_log.h"
#include "gui/framework/base/exception.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/start.h"
#include "gui/framework/qt/text.h"
#include "kernel/error.h"
#include "kernel/program/build_mark.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"

namespace {

constexpr uint32_t kEditorStartFlags = 0x10 | kStartIniOptional;
constexpr char kEditorProfile[] = "KXCFG";

// The modules that the editor is made of, as tools find them in its file.
void CfgFillBuildMarkTable(const char** table) {
  static constexpr const char* kMarks[] = {ZEL_MARK("ZELSETUP", "7.28", "1.130.1.30"),
                                           ZEL_MARK("KXKRNLF", "2.30", "1.363-"),
                                           ZEL_MARK("KXLL2LD", "2.40", "1.254-"),
                                           ZEL_MARK("KXDDFLD", "5.40", "1.85-"),
                                           ZEL_MARK("KXCOMLD", "1.01", "1.271-"),
                                           ZEL_MARK("KXTCPLF", "1.01", "1.120-"),
                                           ZEL_MARK("KXACGLD", "5.40", "1.73-"),
                                           ZEL_MARK("KXHKCLD", "1.00", "1.155-"),
                                           ZEL_MARK("KXHKGLD", "1.00", "1.183-"),
                                           ZEL_MARK("KXFMTLD", "1.00", "1.97.1.3-"),
                                           ZEL_MARK("KXDC2LD", "2.40", "1.131-"),
                                           ZEL_MARK("KXDS2LD", "2.00", "1.95-"),
                                           ZEL_MARK("KXXMLLD", "1.00", "1.111-"),
                                           ZEL_MARK("KXMFCXD", "4.10", "1.211"),
                                           ZEL_MARK("KXFMXLB", "2.12", "1.227"),
                                           ZEL_LAST_MARK,
                                           nullptr};
  // The caller's table needs room for 17 pointers: 15 modules, the last mark and the closing null.
  // Only pointers are copied, so the marks are static to outlive the call.
  std::ranges::copy(kMarks, table);
}

// The kernel's system information asks through a plain function.
const CCfgConfiguration* described_configuration = nullptr;
KXCounterNode data_information;

// The boxes have no parent because the model can already ask while StartEditor opens it, before
// RunWindow makes a window. Any answer but kYes reaches the model as false.
zelsetup::Hooks QuestionsOfTheModel() {
  return {.confirm =
              [](const std::string& question) {
                return gui::Ask(nullptr, {.text = gui::ToQt(question),
                                          .answers = {gui::Answer::kYes, gui::Answer::kNo},
                                          .preferred = 1}) == gui::Answer::kYes;
              },
          .warn = [](const std::string& message) { gui::Tell(nullptr, gui::ToQt(message)); }};
}

}  // namespace

const gui::Product CSplitApp::kProduct = {.name = "ZELSETUP",
                                          .version = "7.28",
                                          .revision = ":90 :1.130.1.30",
                                          .configuration_file = "vurived.ini",
                                          .start_flags = kEditorStartFlags};

// Both are defined here because the header only declares CCfgConfiguration, and unique_ptr needs
// the whole type to delete it.
CSplitApp::CSplitApp() = default;
CSplitApp::~CSplitApp() = default;

std::string CSplitApp::GetErrorText(KXStatus code) const {
  return code == zelsetup::kGivenUp ? gui::Text(text::kFatalError) : std::string();
}

// Returns 0 after a session without failure, otherwise the failure's code. `work` is not called if
// StartEditor throws.
KXStatus CSplitApp::Run(int argc, char** argv, const std::function<void(CMainFrame&)>& work) {
  CAppCommon& common = CAppCommon::Instance();
  common.profile_name = kEditorProfile;
  common.product_texts.title = text::kEditorTitle;
  common.CreateLanguageManager(kEditorProfile, argc, argv);

  CErrorLog& log = CErrorLog::Instance();
  KXStatus status = 0;
  try {
    StartEditor(argc, argv);
    RunWindow(work);
  } catch (const COrvoException& error) {
    status = error.Code();
  } catch (const std::bad_alloc&) {
    status = log.Report(kOutOfMemory);
  }

  if (status == zelsetup::kGivenUp) log.Clear();  // the person knows why
  // kGivenUp brings up no dialog but is still returned to the caller.
  if (status != 0 && status != zelsetup::kGivenUp) {
    const std::string detail = log.GetLastErrorText(), first = log.GetFirstError();
    // The first error is added only if it does not contain the last one's text: "Disk full" after
    // "No index" shows both, two equal texts show once. An empty last text is found in any string,
    // so the first is then left out.
    log.ShowErrorDialogWithHistory(gui::Text(text::kEditorStartupFailure) + "\r\n" + detail + ": " +
                                   KXErrorText(status) +
                                   (first.find(detail) == first.npos ? "\r\n" + first : ""));
  }
  // This comes after the dialog because it clears the log that the dialog reads.
  CloseConfiguration();
  return status;
}

void CSplitApp::StartEditor(int argc, char** argv) {
  const gui::WaitCursor wait;
  KXSetBuildMarkFiller(CfgFillBuildMarkTable);
  // Only negative codes throw; a positive one lets the start go on.
  ThrowIfNegative(StartAsApp(kProduct, argc, argv), text::kCannotInitialiseKernel);

  configuration_ = std::make_unique<CCfgConfiguration>(QuestionsOfTheModel());
  ThrowIfNegative(configuration_->Open(KXKernelIniFile()), text::kCannotInitialiseProgram);

  // Set before the registration, as the callback uses it unchecked, and after Open, so that a
  // failed Open leaves it null for CloseConfiguration.
  described_configuration = configuration_.get();
  KXCounterRegister(data_information, kProduct.name,
                    [](KXList* lines) { described_configuration->AddSystemInfo(lines); });
  // Entries left by a start that succeeded would otherwise turn up as the first error in Run's
  // dialog.
  CErrorLog::Instance().Clear();
}

void CSplitApp::RunWindow(const std::function<void(CMainFrame&)>& work) {
  CMainFrame window(*configuration_);
  // Whoever ends the program from outside may not wait long enough for an answer, or for the end.
  auto may_end = [&] {
    configuration_->ReleaseLock();
    // A hidden window ends without a question. If the person refuses, the lock is taken again
    // below and editing goes on.
    if (!window.isVisible() || window.MayClose()) return true;
    configuration_->TakeLockAgain();
    return false;
  };
  gui::SetLogOutQuestion(may_end);
  gui::SetExitCommand([&] {
    const bool ends = may_end();
    // This only ends the event loop; `work` can then return and Run closes everything in its usual
    // order.
    if (ends) QCoreApplication::exit();
    return ends;
  });
  window.Start();
  work(window);
  // Both functions refer to locals of this method, so they are removed before the window goes.
  gui::SetLogOutQuestion({});
  gui::SetExitCommand({});
}

void CSplitApp::CloseConfiguration() {
  // The pointer is null if the start failed before the registration, and then there is nothing to
  // withdraw. Otherwise the registration has to go before the configuration that its callback
  // reads.
  if (std::exchange(described_configuration, nullptr) != nullptr) {
    KXCounterRegister(data_information, nullptr);
  }
  configuration_.reset();
  CErrorLog::Instance().Clear();
  // The kernel stops last, so that the configuration is destroyed while it still runs.
  StopKernel();
}
