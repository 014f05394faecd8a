#include "kernel/program/start.h"
#include "kernel/program/start_notes.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/ini/ini.h"
#include "kernel/logs/log.h"
#include "kernel/memory.h"
#include "kernel/program/chains.h"
#include "kernel/program/language.h"
#include "kernel/testing/test_kernel.h"

namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

constexpr uint32_t kQuiet = kStartIgnoreEnvironment | kStartIniOptional;

// Counts the stops of the kernel while it lives.
struct StopCounter {
  StopCounter() {
    stops = 0;
    KXHookRegister(KXChainStop(), node, [](int notice) {
      stops += notice;
      return 0;
    });
  }
  ~StopCounter() { KXHookRegister(KXChainStop(), node, nullptr); }
  static inline int stops;
  KXHookNode<KXStopHandler> node;
};

TEST(Start, NestsAndBeginsAnew) {
  StopCounter counter;
  for (int round = 1; round <= 2; ++round) {
    EXPECT_EQ(KXKernelStart("OUTER", "1.0", "", kQuiet, nullptr, nullptr), 0);
    EXPECT_EQ(KXKernelStart("KXINNER", "2.0", "", 0, "absent", "other"), 0);
    EXPECT_EQ(KXKernelStart("KXINNER", "2.0", "", 0, nullptr, nullptr), 0);
    EXPECT_EQ(KXGetProgramInfo().name, "OUTER");
    EXPECT_STREQ(KXRunTimeSection(), "OUTER");
    KXKernelStop(0);
    KXKernelStop(0);
    EXPECT_EQ(KXStartCount(), 1U);
    EXPECT_EQ(counter.stops, round - 1);
    KXKernelStop(0);
    EXPECT_EQ(KXStartCount(), 0U);
    KXKernelStop(0);
    EXPECT_EQ(counter.stops, round);
  }
}

TEST(Start, ReadsTheSettingsOfItsSection) {
  TestFolder folder;
  const std::string file = folder.Write(
      "suite.ini", "[KXDefault]\nLanguage=31\nBuildDate=yyyy\nLogFile=" + folder.Path("common") +
                       "\n[Demo]\nHomeDir=" + folder.Path() +
                       "/\nDataDir=!data\nLogFile=demo\nStressMemAlloc=1\n");
  ASSERT_EQ(KXKernelStart("zelfind", "7.28", ":1", kStartKeepIni | kStartIgnoreEnvironment,
                          file.c_str(), "Demo"),
            0);
  EXPECT_EQ(KXKernelIniFile(), file);
  EXPECT_STREQ(KXKernelSection(), "Demo");
  EXPECT_EQ(KXHomeDir(), folder.Path());
  EXPECT_THAT(KXDataDir(), StartsWith(folder.Path()));
  EXPECT_THAT(KXDataDir(), EndsWith("data"));
  EXPECT_EQ(KXCurrentLanguage(), 31);
  EXPECT_STREQ(KXBuildDatePicture(), "yyyy");
  EXPECT_TRUE(folder.Has("demo.log"));
  EXPECT_EQ(KXKernelIniGetLong("Demo", "StressMemAlloc", 0), 1);  // flag 1 keeps the settings
  KXKernelStop(0);
  EXPECT_EQ(KXKernelIniGetLong("Demo", "StressMemAlloc", 0), 0);

  ASSERT_EQ(KXKernelStart("zelfind", "7.28", ":1", kStartIgnoreEnvironment, file.c_str(), "Other"),
            0);
  EXPECT_STREQ(KXRunTimeSection(), "Other");
  EXPECT_STREQ(KXKernelSection(), "KXDefault");
  EXPECT_EQ(KXKernelIniGetLong("Demo", "StressMemAlloc", 0), 0);
  KXKernelStop(0);
  KXSetLanguage(44);
}

TEST(Start, RunsOnWithoutTheConfigurationItWasGiven) {
  StopCounter counter;
  EXPECT_EQ(KXKernelStart("TEST", "1", "", kStartIgnoreEnvironment, "zel-absent", nullptr),
            kFileNotFound);
  EXPECT_EQ(KXStartCount(), 1U);
  EXPECT_THAT(KXKernelIniFile(), StartsWith(KXProgramDir()));
  EXPECT_THAT(KXKernelIniFile(), EndsWith("zel-absent.ini"));
  EXPECT_STREQ(KXErrorText(kFileNotFound), "File not found");
  kernel::Block<void> block(KXMemAlloc(0, 10));
  EXPECT_NE(block, nullptr);
  KXKernelStop(0);
  EXPECT_EQ(counter.stops, 1);
  EXPECT_EQ(KXKernelStart("TEST", "1", "", kQuiet, "zel-absent", nullptr), 0);
  KXKernelStop(0);
}

TEST(Start, TakesTheConfigurationFromTheEnvironment) {
  TestFolder folder;
  const std::string file =
      folder.Write("env.ini", "[Env]\nBuildDate=env\n[Given]\nBuildDate=given\n");
  setenv("KXINI", (file + ", Env").c_str(), 1);
  const struct {
    uint32_t flags;
    const char* section;
    const char* picture;
  } kCases[] = {
      {0, "", "env"},
      {0, "Given", "given"},
      {kStartIgnoreEnvironment, "", "dd MMMM yyyy"},
  };
  for (const auto& test : kCases) {
    EXPECT_EQ(KXKernelStart("TEST", "1", "", test.flags, "", test.section), 0);
    EXPECT_STREQ(KXBuildDatePicture(), test.picture);
    KXKernelStop(0);
  }
  unsetenv("KXINI");
}

// The base name counts once in a process, so this test needs one of its own.
TEST(StartDeathTest, FindsTheDefaultConfigurationByItsBaseName) {
  auto start = [] {
    TestFolder folder;
    folder.Write("vurived.ini", "[KXDefault]\nBuildDate=found\n");
    std::filesystem::current_path(folder.Path());
    KXSetIniBaseName("vurived.exe");
    KXSetIniBaseName("other");
    KXKernelReset();  // the home directory is the current one at the start
    KXKernelStart("TEST", "1", "", kStartIgnoreEnvironment, "", "");
    const bool found = std::string_view(KXBuildDatePicture()) == "found";
    std::filesystem::current_path("/");
    std::fprintf(stderr, "%s", found ? "found" : KXKernelIniFile());
    KXKernelStop(0);
  };
  EXPECT_EXIT(
      {
        start();
        std::exit(0);
      },
      testing::ExitedWithCode(0), "^found$");
}

KXStatus StartWith(std::vector<std::string> arguments, uint32_t flags = kQuiet) {
  arguments.insert(arguments.begin(), "program");
  std::vector<char*> argv;
  for (std::string& argument : arguments) argv.push_back(argument.data());
  return KXKernelStartArgs("TEST", "1", "", flags, static_cast<int>(argv.size()), argv.data(),
                           "-FILE:");
}

TEST(Start, ObeysTheCommandLine) {
  TestFolder folder;
  const std::string file = folder.Write(
      "a.ini", "[One]\nLanguage=34\nLogError=No\nLogFile=ignored\nHomeDir=" + folder.Path() + "\n");
  EXPECT_EQ(StartWith({"-INI:" + file, "-SECT:One", "-LANG:033", "-LOG:given", "-FILE:x", "plain",
                       "-BAD", "-ERR", "-DATA:" + folder.Path(), "-HOT:Ctrl+Q"}),
            kUnknownOption);
  EXPECT_STREQ(KXKernelSection(), "One");
  EXPECT_EQ(KXCurrentLanguage(), 33);
  EXPECT_EQ(KXDataDir(), folder.Path());
  EXPECT_EQ(KXGetProgramInfo().hot_key, "Ctrl+Q");
  EXPECT_NE(KXStartFlags() & kStartHotKey, 0U);
  EXPECT_EQ(folder.Read("given.log"), "> Unknown option (-BAD)\n");
  KXKernelStop(0);
  EXPECT_EQ(KXStartCount(), 0U);

  EXPECT_EQ(StartWith({"-HOTKEY:Alt+Q", "-RUN:" + std::string(2000, 'x')}), 0);
  EXPECT_EQ(KXGetProgramInfo().hot_key, "");
  EXPECT_EQ(KXGetProgramInfo().search_text.size(), 1000U);
  EXPECT_EQ(KXStartFlags() & kStartHotKey, 0U);
  KXKernelStop(0);
  EXPECT_EQ(StartWith({"-HOTKEY:Alt+Q", "-RUN:x"}, kQuiet | kStartNoRun), 0);
  EXPECT_EQ(KXGetProgramInfo().hot_key, "Alt+Q");
  EXPECT_EQ(KXGetProgramInfo().search_text, "");
  KXKernelStop(0);
  KXSetLanguage(44);
}

TEST(Start, RefusesAnArgumentFileThatNamesItself) {
  TestFolder folder;
  const std::string itself = "@" + folder.Path("arguments");
  folder.Write("arguments", itself + " -SECTION:Kept");
  EXPECT_EQ(StartWith({itself, "-LOG:" + folder.Path("start")}), kNotPossible);
  EXPECT_STREQ(KXRunTimeSection(), "Kept");
  EXPECT_EQ(folder.Read("start.log"), "> Operation not possible (" + itself + ")\n");
  KXKernelStop(0);
}

TEST(Start, NamesASectionThatIsMissing) {
  TestFolder folder;
  const std::string file = folder.Write("a.ini", "[One]\n");
  testing::internal::CaptureStderr();
  EXPECT_EQ(StartWith({"-INI:" + file, "-SECTION:Oen"}), 0);
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              testing::StartsWith("! No section [Oen] in " + file));
  EXPECT_EQ(kernel::TakeStartNotes().size(), 1u);
  KXKernelStop(0);
}

TEST(Start, GoesOnWithoutALogThatCannotBeMadeAndSaysSo) {
  TestFolder folder;
  testing::internal::CaptureStderr();
  EXPECT_EQ(StartWith({"-LOG:" + folder.Path("none/start")}), 0);
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "> Directory not found (" + folder.Path("none/start") + ")\n");
  KXKernelStop(0);
}

TEST(Start, ReportsAHeldConfigurationOnceInTheLog) {
  TestFolder folder;
  const std::string file = folder.Write("held.ini", "[KXDefault]\n");
  KXFileHandle holder = -1;
  ASSERT_EQ(KXFileOpen(nullptr, nullptr, file.c_str(), nullptr, kFileUpdate, &holder), 0);
  EXPECT_EQ(StartWith({"-INI:" + file, "-LOG:" + folder.Path("start")}), kFileInUse);
  EXPECT_EQ(folder.Read("start.log"), "> File is in use or access is denied (" + file + ")\n");
  KXKernelStop(0);
  KXFileClose(holder);
}

TEST(Start, ShowsTheStatusOfAFailedProgram) {
  static std::string shown;
  {
    TestKernel kernel;
    KXKernelStart("INNER", "", "", 0, nullptr, nullptr);
    KXSetMessageHook([](const char* text) { shown += text; });
    KXKernelStop(kFileNotFound);
    KXKernelStop(0);
    KXSetMessageHook(nullptr);
    EXPECT_EQ(shown, "kerneltest\nFile not found");
  }
}

TEST(Start, StaysWhileItIsHeld) {
  StopCounter counter;
  kernel::HoldStarted();
  KXKernelStart("TEST", "1", "", kQuiet, nullptr, nullptr);
  kernel::HoldStarted();
  KXKernelStop(0);
  kernel::ReleaseStarted();
  EXPECT_EQ(counter.stops, 0);
  kernel::ReleaseStarted();
  EXPECT_EQ(counter.stops, 1);
  EXPECT_EQ(KXStartCount(), 0U);

  TestKernel of_another;
  kernel::ReleaseStarted();  // one too many
  EXPECT_EQ(KXStartCount(), 1U);
}

// Calls from outside ask for directories before their own start, while others start and stop.
TEST(StartThreads, DirectoriesCanBeReadWhileAnotherThreadStarts) {
  const std::string program_dir = KXProgramDir();
  const char* const kept = KXProgramDir();
  std::thread starter([] {
    for (int i = 0; i < 20; ++i) TestKernel kernel;
  });
  for (int i = 0; i < 2000; ++i) EXPECT_EQ(KXHomeDir()[0], '/');
  starter.join();
  EXPECT_EQ(kept, program_dir);
}

void RunUntilSet(void* event, void*) { KXEventWait(*static_cast<KXEvent*>(event)); }

TEST(StartThreadsDeathTest, TheLastStopIsFatalWithAnotherThreadAttached) {
  auto stop = [] {
    TestKernel kernel;
    KXEvent never;
    KXEventCreate(never);
    KXThreadStart(RunUntilSet, &never);
    KXKernelStop(0);
  };
  EXPECT_EXIT(stop(), testing::ExitedWithCode(3), "SHUTDOWN WHILST THREADS ACTIVE");
}

TEST(StartThreads, TheLastStopWaitsForThreadsThatAreEnding) {
  StopCounter counter;
  TestKernel kernel;
  KXThreadStart([](void*, void*) { std::this_thread::sleep_for(std::chrono::milliseconds(30)); },
                nullptr);
  KXKernelStop(0);
  EXPECT_EQ(KXThreadsActive(), 0U);
  EXPECT_EQ(counter.stops, 1);
}

TEST(StartThreads, AThreadThatSteppedAsideMayComeBackDuringTheLastStop) {
  std::atomic<bool> done = false;
  std::thread other([&] {
    KXThreadAttachment attachment;
    while (!done) {
      std::this_thread::yield();
      const kernel::ThreadSteppedAside aside;
      std::this_thread::yield();
    }
  });
  for (int i = 0; i < 500; ++i) TestKernel kernel;
  done = true;
  other.join();
}

TEST(StartThreads, AServerThreadCanForceTheStop) {
  StopCounter counter;
  TestKernel kernel;
  KXKernelStart("KXINNER", "", "", 0, nullptr, nullptr);
  KXEvent finish;
  KXEventCreate(finish);
  KXThreadStart(RunUntilSet, &finish);
  std::thread([] {
    KXThreadAttachment server;
    KXKernelAbort(0);
  }).join();
  EXPECT_EQ(KXStartCount(), 0U);
  EXPECT_EQ(counter.stops, 1);
  EXPECT_THAT(kernel.Log(), HasSubstr("Stopped with threads active: #"));
  KXLogMessage("last words");
  EXPECT_THAT(kernel.Log(), EndsWith("last words\n"));
  KXEventSet(finish);
  while (KXThreadsActive() > 0) std::this_thread::yield();
}

// A stop takes a while here; starts by a handler and by another thread come in between.
TEST(StartThreads, AStartDuringTheStopWaitsForItsEnd) {
  static KXHookNode<KXStopHandler> node;
  static KXEvent stopping;
  KXEventCreate(stopping);
  KXKernelStart("FIRST", "1", "", kQuiet, nullptr, nullptr);
  KXHookRegister(KXChainStop(), node, [](int) -> KXStatus {
    KXHookRegister(KXChainStop(), node, nullptr);
    EXPECT_EQ(KXKernelStart("NESTED", "1", "", kQuiet, nullptr, nullptr), 0);
    KXKernelStop(0);
    KXEventSet(stopping);
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
    return 0;
  });
  std::thread other([] {
    KXThreadAttachment attachment;
    KXEventWait(stopping);
    EXPECT_EQ(KXKernelStart("SECOND", "1", "", kQuiet, nullptr, nullptr), 0);
    EXPECT_EQ(KXThreadsActive(), 0U);
  });
  KXKernelStop(0);
  other.join();
  EXPECT_EQ(KXGetProgramInfo().name, "SECOND");
  EXPECT_EQ(KXStartCount(), 1U);
  KXKernelStop(0);
}

}  // namespace
