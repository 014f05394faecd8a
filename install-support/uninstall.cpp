// The two entry points of an uninstaller, through which the installed program removes what it has
// registered. An uninstaller often runs with an administrator's rights, so a program is started
// only by its absolute path, and never looked for anywhere.
#include <chrono>
#include <fstream>
#include <thread>

#include "install-support/frame.h"
#include "kernel/files/directory.h"
#include "kernel/files/path.h"
#include "kernel/program/process.h"

using namespace install_support;

namespace {

constexpr std::string_view kFileOption = "-f";
constexpr std::string_view kProgramExtension = "exe";
constexpr size_t kLongestUninstallPath = 254;
constexpr std::chrono::milliseconds kPollPause(50);

// The first absolute path that stands behind a "-f" of the process, in the same argument or the
// next. Other options begin with the same letter.
std::string UninstallFile() {
  std::ifstream command_line("/proc/self/cmdline");
  std::string argument;
  std::getline(command_line, argument, '\0');  // the program itself
  while (std::getline(command_line, argument, '\0')) {
    if (!argument.starts_with(kFileOption)) continue;
    if (argument == kFileOption)
      std::getline(command_line, argument, '\0');
    else
      argument.erase(0, kFileOption.size());
    std::string_view path = argument;
    if (path.starts_with('"')) path = path.substr(1, path.find('"', 1) - 1);
    std::string file = kernel::DocumentPath(path);
    if (kernel::IsAbsolutePath(file)) return file;
  }
  return {};
}

KXStatus RunAndWait(const std::string& program, const char* arguments) {
  tagTASKINFO task;
  RETURN_IF_ERROR(KXTaskCreate(program.c_str(), arguments, &task));
  while (KXTaskActive(&task) != 0) std::this_thread::sleep_for(kPollPause);
  return 0;
}

KXStatus RunRemoval() {
  std::string program = UninstallFile();
  if (program.size() < kProgramExtension.size() || program.size() > kLongestUninstallPath) {
    return KXISI_ERR_BAD_LINE;
  }
  program.replace(program.size() - kProgramExtension.size(), program.npos, kProgramExtension);
  if (!kernel::IsAbsolutePath(program)) return KXISI_ERR_BAD_LINE;
  if (RunAndWait(program, "-quiet -remove") == 0) return 0;

  std::string folder, name;
  RETURN_IF_ERROR(KXPathSplit(program.c_str(), &folder, &name, nullptr));
  return RunAndWait(folder + "/kwmisin.exe", "-errmsg:a");
}

}  // namespace

int32_t UninstInitialize(intptr_t, intptr_t, intptr_t) {
  KXIsi_Startup();  // without its settings there is only no log
  const KXStatus status = kernel::AtDoor([] {
    KXApiTraceFunction("UninstInitialize");
    Log("> UninstInitialize");
    return RunRemoval();
  });
  KXIsi_Shutdown();
  Log("< UninstInitialize = %d", status);
  return status;
}

int32_t UninstUnInitialize(intptr_t, intptr_t, intptr_t) {
  (void)kernel::AtDoor([] {
    KXApiTraceFunction("UninstUnInitialize");
    return 0;
  });
  Log("> UninstUnInitialize\n< UninstUnInitialize\n");
  return 0;
}
