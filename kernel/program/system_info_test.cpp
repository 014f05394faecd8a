/*
 * Builds one full list of system information and compares it line by line, in order. Build marks
 * go in before the start, while libraries, a chain handler and a counter are added to the running
 * kernel, which is then stopped and started again to show that they outlast it. What the test
 * hooked in by reference is unhooked at the end.
 */
#include "kernel/program/system_info.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kernel/list.h"
#include "kernel/testing/test_kernel.h"

namespace {

using testing::ElementsAre;
using testing::StartsWith;

TEST(SystemInfo, TellsProgramLibrariesAndDirectories) {
  // Set ahead of TestKernel, whose constructor starts the kernel: marks must be given before the
  // start.
  KXSetBuildMarkFiller([](const char** table) {
    table[0] = "\r\n:RESDEFMARK:KXTCPLF 1.01(1.9-):gcc\r\n";
    table[1] = "\r\n:RESDEFMARK:KERNELTEST 1.00(1):gcc\r\n";
  });
  TestKernel kernel("", kStartKeepIni);
  KXRegisterLibrary("kxmylib", "2.00", ":25 :1.95-");
  // Differs from the line before in case alone, so the first entry stays: KXMYLIB 2.00 is
  // expected, not 9.99.
  KXRegisterLibrary("KXMYLIB", "9.99", "");
  // Already known from the second build mark, so no further line is expected.
  KXRegisterLibrary("kerneltest", "1.00", "");
  static KXHookNode<KXSystemInfoHandler> node;
  KXHookRegister(KXChainSystemInfo(), node,
                 [](KXList* lines) { KXListAdd(lines, "Installed:\tGBR"); });
  static KXCounterNode searches;
  KXCounterRegister(searches, "Searches");
  searches.value = 7;
  // Modules register once a process: all this is still there after a new start.
  KXKernelStop(0);
  // Reads the ini file that TestKernel wrote. The destructor of TestKernel stops this second
  // kernel.
  KXKernelStart("kerneltest", "1.00", "(1)", 0, kernel.folder.Path("kerneltest").c_str(), "");
  KXSetHotKey("Alt+Q");

  KXList* list = KXSystemInfoList();
  std::vector<std::string> lines = kernel::ListTexts(list);
  KXListDestroy(list);
  // Other tests of the same process may have registered libraries.
  std::erase_if(lines, [](const std::string& line) {
    // Registered libraries cannot be taken back, so foreign KX lines are dropped before the exact
    // comparison.
    return line.starts_with("\tKX") && !line.starts_with("\tKXKRNLF") &&
           !line.starts_with("\tKXCPPLF") && !line.starts_with("\tKXMYLIB");
  });
  const std::string folder = kernel.folder.Path();
  EXPECT_THAT(
      lines,
      ElementsAre("Program:\tkerneltest", "Release:\t1.00(1)", StartsWith("Platform:\tLinux "),
                  "Libraries:\tKXTCPLF 1.01(1.9-):gcc", "\tKERNELTEST 1.00(1):gcc",
                  "\tKXKRNLF 2.30(1.363-)", "\tKXCPPLF 1.00(1.85-)", "\tKXMYLIB 2.00(:25 :1.95-)",
                  "Data:\t", "Configuration:\t" + folder + "/kerneltest.ini [KXDefault]",
                  StartsWith("Program directory:\t/"), "Home directory:\t" + folder,
                  "Data directory:\t" + folder, StartsWith("Memory:\t"), "Hot key:\tAlt+Q",
                  "Installed:\tGBR", "Searches:\t7"));

  KXHookRegister(KXChainSystemInfo(), node, nullptr);
  KXCounterRegister(searches, nullptr);
  KXSetBuildMarkFiller(nullptr);
}

}  // namespace
