#include "apps/zelpaste/program.h"

#include <algorithm>

#include "apps/zelpaste/logic/line_settings.h"
#include "apps/zelpaste/pages/session.h"
#include "kernel/error.h"
#include "kernel/files/current_folder.h"
#include "kernel/ini/server_keys.h"
#include "kernel/logs/log.h"
#include "kernel/program/build_mark.h"
#include "kernel/program/command_line.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"

namespace zelpaste {
namespace {

constexpr char kProgramName[] = "zelpaste";
constexpr char kOwnOptions[] = "-FILE:";

void LSTFillBuildMarkTable(const char** table) {
  static constexpr const char* kMarks[] = {
      ZEL_MARK("KXALSLD", "2.10", "1.124-"),
      ZEL_MARK("KXCOMLD", "1.01", "1.271-"),
      ZEL_MARK("KXFRMLA", "2.12", "1.227-"),
      ZEL_MARK("KXKRNLF", "2.30", "1.363-"),
      ZEL_MARK("KXLL2LD", "2.40", "1.254-"),
      ZEL_MARK("KXSHULD", "0.02", "1.68-"),
      ZEL_MARK("KXTCPLF", "1.01", "1.120-"),
      ZEL_MARK("KXWD2LD", "2.40", "1.118-"),
      ZEL_MARK("zelpaste", "1.00", "1.72"),
      ZEL_LAST_MARK,
      nullptr,
  };
  std::ranges::copy(kMarks, table);
}

void ShowUsage() {
  Inform(
      "Valid command-line options are:\n\n"
      "-FILE:<INI file name>\tconfigures specified INI file\n"
      "-HELP\t\t\tDisplays this help dialog",
      "Valid command-line options");
}

struct CommandLine {
  std::string server_file;
  bool wants_usage = false;
  bool wants_version = false;  // which the kernel's start has shown
};

KXStatus ReadCommandLine(int argc, char** argv, CommandLine& line) {
  // The current folder's, or else the one that the other programs use.
  const std::string places[] = {"", KXProgramDir()};
  (void)kernel::FindSettings(places, kernel::kServerConfigurationFile, &line.server_file);
  kernel::ArgumentReader reader(argc, argv, kOwnOptions);
  std::string option, value;
  while (const KXStatus argument = reader.Next(&option, &value)) {
    if (argument < 0) return KXReportError(argument, value);
    if (argument == kArgumentOwn) line.server_file = value;
    if (argument == kArgumentKernel && option == "VERSION") line.wants_version = true;
    if (argument == kArgumentPlain || argument == kArgumentHelp) line.wants_usage = true;
  }
  return 0;
}

KXStatus OpenServerFile(LSTState& state, std::string name) {
  if (name.empty() || KXIniOpen(state.server, name.c_str()) != 0) {
    KXLogWrite(("INI file not found: " + name + "\n\n").c_str());
    if (FRMFileDialog("Select INI file", "ini", "Initialisation files (*.ini)", forms::kMustExist,
                      name, &name) != forms::kOk) {
      return KXReportError(kConfigurationUnreadable, "INI file selection cancelled");
    }
    RETURN_IF_ERROR(KXIniOpen(state.server, name.c_str()));
  }
  state.serverAsRead = kernel::IniCopy(state.server);
  state.serverPath = kernel::IniFileName(name.c_str());
  return 0;
}

KXStatus RunSession(int argc, char** argv) {
  CommandLine line;
  RETURN_IF_ERROR(ReadCommandLine(argc, argv, line));
  if (line.wants_version) return 0;
  if (line.wants_usage) {
    ShowUsage();
    return 0;
  }

  Session session;
  // Where there is no file, the kernel has named the place for one.
  session.state.ownPath = KXKernelIniFile();
  RETURN_IF_ERROR(ReadOwnFile(session.state));
  RETURN_IF_ERROR(OpenServerFile(session.state, line.server_file));
  forms::DefinePicture("wizard", "magic");
  forms::DefinePicture("wizard2", "list-ul");
  FRMShowWaitCursor();
  return LSTRunMainForm(session);
}

}  // namespace
}  // namespace zelpaste

KXStatus LSTMain(int argc, char** argv) {
  using namespace zelpaste;
  KXSetWindowedProgram();
  KXSetIniBaseName(kProgramName);
  KXSetBuildMarkFiller(LSTFillBuildMarkTable);

  KXStatus status =
      FRMStartApp(kProgramName, "1.00", ":21 :1.72", kStartIgnoreEnvironment | kStartIniOptional,
                  argc, argv, kOwnOptions);
  if (status == kUnknownOption) ShowUsage();
  if (status == 0) status = kernel::AtDoor([&] { return RunSession(argc, argv); });
  FRMStopApp(status);
  return status;
}
