/*
 * Calls the exported functions as an outside program might: from another thread, without a usable
 * buffer, after the kernel's stop and from an exit handler. A TestKernel runs the kernel for its
 * scope, and what is expected after that scope shows what outlasts the stop. The last test ends
 * its process, so it runs in a child.
 */
#include "kernel/program/exports.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <thread>

#include "kernel/error.h"
#include "kernel/testing/test_kernel.h"

namespace {

TEST(ExportThreads, ReadTheirHistoryLineByLine) {
  TestKernel kernel;
  std::thread([] {
    {
      KXThreadAttachment call;
      KXReportError(kFileNotFound, "gbr.dts");
      KXReportError(kReadFailed);
    }
    char line[64];
    // The attachment is over by now; the history must still hold its errors.
    EXPECT_EQ(KXErrorHistory(0, 0, line, sizeof(line)), 0);
    EXPECT_STREQ(line, "> File not found (gbr.dts)");
    KXReportError(kWriteFailed);  // comes too late for this reading
    // Seven bytes hold the six characters of "> File" and the terminator.
    EXPECT_EQ(KXErrorHistory(0, 1, line, 7), 0);
    EXPECT_STREQ(line, "> File");
    EXPECT_EQ(KXErrorHistory(0, 2, line, sizeof(line)), kNoSuchItem);
    EXPECT_EQ(KXErrorHistory(0, -1, line, sizeof(line)), kNoSuchItem);
    EXPECT_EQ(KXErrorHistory(0, 0, line, 65535), kBufferTooLarge);
  }).join();
}

TEST(Exports, WriteNothingWithoutABuffer) {
  TestKernel kernel;
  char text[64] = "untouched";
  EXPECT_EQ(KXVersionInfo(text, 0), 0);
  EXPECT_EQ(KXVersionInfo(text, -1), 0);
  EXPECT_EQ(KXVersionInfo(nullptr, 64), 0);
  EXPECT_STREQ(text, "untouched");
  EXPECT_EQ(KXVersionInfo(text, sizeof(text)), 0);
  EXPECT_STREQ(text, "kerneltest 1.00(1), KXKRNLF 2.30(1.363-)");
  EXPECT_EQ(KXErrorMessage(kFileNotFound, text, sizeof(text)), 0);
  EXPECT_STREQ(text, "File not found");
}

TEST(Exports, GiveTheSystemInformationWhileTheKernelRuns) {
  char line[256];
  {
    TestKernel kernel;
    EXPECT_EQ(KXSystemInfo(0, line, sizeof(line)), 0);
    EXPECT_STREQ(line, "Program:\tkerneltest");
    EXPECT_EQ(KXSystemInfo(1000, line, sizeof(line)), kNoSuchItem);
    EXPECT_EQ(KXSystemInfo(-1, nullptr, 0), 0);
  }
  EXPECT_EQ(KXSystemInfo(0, line, sizeof(line)), kNotPossible);
}

TEST(Exports, KeepTheKernelOpenForAnOutsideProgram) {
  {
    TestKernel kernel;
    KXInitialise(1);
  }
  // The hold is the only start left, since the TestKernel's own has ended.
  EXPECT_EQ(KXStartCount(), 1U);
  KXInitialise(0);
  EXPECT_EQ(KXStartCount(), 0U);
}

// When these run, the thread's own objects and the younger static ones are gone.
TEST(ExportsDeathTest, ServeTheExitHandlersOfTheirCaller) {
  auto end_of_a_program = [] {
    static char line[64];
    // Registered before the kernel is used, because exit handlers run in reverse order: this one
    // comes after those registered later.
    std::atexit([] {
      const bool served = KXSystemInfo(1, line, sizeof line) == 0 && line[0] == 'R' &&
                          KXSystemInfo(-1, nullptr, 0) == 0 && KXDataInfo(line, sizeof line) == 0;
      KXKernelStop(0);
      // _exit carries the verdict out, as exit may not be called again from a handler.
      _exit(served ? 0 : 1);
    });
    KXKernelStart("TEST", "1", "", kStartIgnoreEnvironment, nullptr, nullptr);
    KXSystemInfo(0, line, sizeof line);
    std::exit(2);
  };
  EXPECT_EXIT(end_of_a_program(), testing::ExitedWithCode(0), "");
}

}  // namespace
