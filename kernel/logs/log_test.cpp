/*
 * Exercises the kernel log, the component log, the audit log and the crash record through their
 * public functions and checks mainly the files they leave. The kernel log is one object for the
 * whole process, so an open file or a callback lasts until it is taken back: LogTest does that in
 * its destructor, other tests by hand or through a TestKernel, which runs a kernel in a folder of
 * its own. Crashes happen in child processes, whose record the parent then reads.
 */
#include "kernel/logs/log.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <filesystem>
#include <string>
#include <thread>
#include <vector>

#include "kernel/files/append_file.h"
#include "kernel/ini/ini.h"
#include "kernel/program/start.h"
#include "kernel/testing/test_folder.h"
#include "kernel/testing/test_kernel.h"
#include "kernel/text/text.h"
#include "kernel/thread.h"

namespace {

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::MatchesRegex;

class LogTest : public testing::Test {
 protected:
  void Open(KXLogSettings settings = {}) {
    // Content reads test.log, as the log adds the ending. The name has no leading "+", so a second
    // call in a test starts with an empty file.
    settings.file = folder_.Path("test");
    ASSERT_EQ(0, KXLogOpen(settings));
  }
  std::string Content() const { return folder_.Read("test.log"); }
  // This body runs before folder_ is destroyed, so the log lets go of its file while the folder
  // still exists.
  ~LogTest() override {
    KXSetLogCallback(nullptr);
    KXLogClose();
  }

  TestFolder folder_;
};

TEST_F(LogTest, JoinsPiecesAndStartsErrorLinesAnew) {
  Open();
  KXLogWrite("Loading");
  KXLogWrite(" data\nopen");
  // "open" has no line end yet; a text that begins with "> " makes the log end that line first.
  KXLogMessage("> Out of memory");
  KXLogMessage("");
  KXLogMessage("whole\n");
  EXPECT_EQ(Content(), "Loading data\nopen\n> Out of memory\n\nwhole\n");
}

TEST_F(LogTest, PutsThePrefixBeforeEachLineOnce) {
  Open({.tick = true, .time = true, .thread = true});
  KXLogWrite("one");
  // Continues the open line, so only "next" gets another prefix.
  KXLogWrite(" more\nnext\n");
  std::string prefix = "[0-9]+ [ 0-9:/]+ #[0-9]+ ";
  EXPECT_THAT(Content(), MatchesRegex(prefix + "one more\n" + prefix + "next\n"));
}

TEST_F(LogTest, TracesOnlyWhenAskedAndNamesOtherThreads) {
  Open({.trace = false});
  KXLogTrace("dropped");
  Open();
  KXLogTrace("here");
  // The number appears although the setting for threads is off, because another thread opened the
  // log.
  std::thread([] { KXLogTrace("there"); }).join();
  EXPECT_THAT(Content(), MatchesRegex("here\n#[0-9]+ there\n"));
}

TEST_F(LogTest, ReplacesOrAppends) {
  folder_.Write("test.log", "old\n");
  KXLogOpen({.file = "+" + folder_.Path("test")});
  KXLogMessage("new");
  EXPECT_EQ(Content(), "old\nnew\n");
  Open();
  EXPECT_EQ(Content(), "");
}

TEST_F(LogTest, IsMadeForItsOwnerAlone) {
  const std::string name = folder_.Path("private.log");
  for (const std::string& given : {name, "+" + name}) {
    EXPECT_EQ(KXLogOpen({.file = given}), 0);
    EXPECT_EQ(std::filesystem::status(name).permissions(), std::filesystem::perms(0600));
    // Otherwise the second round would find the file there and not show with which mode it is
    // made.
    std::filesystem::remove(name);
  }
}

// Each worker of a service is a program with the same settings.
TEST_F(LogTest, SharesItsFileWithOtherPrograms) {
  folder_.Write("test.log", "of the last run\n");
  std::vector<kernel::File> others(100);
  for (kernel::File& other : others) {
    ASSERT_EQ(0, kernel::OpenLineLog(folder_.Path("test"), &other));
  }
  // The old line is gone by now, but this one must survive the next Open: a file that other
  // programs hold open is not emptied again.
  kernel::WriteAll(others.front().Get(), "first\n");
  Open();
  KXLogMessage("second");
  kernel::WriteAll(others.back().Get(), "third\n");
  EXPECT_EQ(Content(), "first\nsecond\nthird\n");
}

TEST_F(LogTest, UsesTheConsoleOnlyWithoutFileAndCallback) {
  testing::internal::CaptureStderr();
  KXLogMessage("before the start");
  KXLogOpen({});
  // The only one of the four messages for the console: a log is open, with neither file nor
  // callback. Its single byte E9 comes out as UTF-8.
  KXLogMessage("caf\xE9");
  KXSetLogCallback([](const char*) {});
  KXLogMessage("to the window");
  KXSetLogCallback(nullptr);
  KXLogOpen({.console = false});
  KXLogMessage("windowed program");
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "caf\u00E9\n");
}

// Outside the tests, because a callback is a plain function pointer and cannot capture.
std::string shown;

// Each line is shown with a line of the window's own, which must neither block nor come first.
void ShowWithEcho(const char* text) {
  shown += text == nullptr ? "(clear)" : text;
  if (text != nullptr && std::string_view(text) == "first\n") KXLogMessage("echo");
}

TEST_F(LogTest, CallbackMayLogAndIsToldOfANewLog) {
  shown.clear();
  // Has to come before Open, since setting a callback cancels a clear that is still to be told.
  KXSetLogCallback(ShowWithEcho);
  Open();
  KXLogMessage("first");
  KXLogMessage("second");
  // While the callback shows "first", its echo is merely gathered; the outer call hands it over
  // once the callback returns, ahead of "second".
  EXPECT_EQ(shown, "(clear)first\necho\nsecond\n");
}

TEST(LogThreads, EveryLineArrivesWholeAndOnce) {
  TestFolder folder;
  KXLogOpen({.file = folder.Path("test")});
  shown.clear();
  // Needs no lock of its own, as the log lets one thread at a time deliver.
  KXSetLogCallback([](const char* text) { shown += text == nullptr ? "" : text; });
  std::vector<std::thread> threads;
  for (char name : {'a', 'b', 'c', 'd'}) {
    threads.emplace_back([name] {
      for (int i = 0; i < 500; ++i) KXLogMessage(std::string(60, name).c_str());
    });
  }
  for (std::thread& thread : threads) thread.join();
  // Drops no text: the threads have ended, and whichever was delivering went on until nothing was
  // left.
  KXSetLogCallback(nullptr);
  KXLogClose();

  std::string content = folder.Read("test.log");
  EXPECT_EQ(content, shown);
  // 4 threads with 500 lines of 60 letters and a line end make 122000 bytes.
  EXPECT_EQ(content.size(), 4 * 500 * 61U);
  for (std::string_view line : kernel::Split(content, '\n')) {
    // Equal letters throughout show that no two lines were mixed. An empty piece has no first
    // letter to compare with.
    ASSERT_EQ(line, std::string(line.size(), line.empty() ? ' ' : line[0]));
  }
}

TEST(ComponentLog, TakesLevelsFromSettingsButKeepsThoseOfTheProgram) {
  auto levels = [] {
    std::string found;
    for (uint32_t component : {KXUPIDATA, kComponentTcp, kComponentKeyFinder, kComponentAddenza}) {
      // Asks for one level more until the answer is no, so each component adds its level as a
      // digit.
      uint32_t level = 0;
      while (KXComponentLogLevel(component, level + 1)) ++level;
      found += std::to_string(level);
    }
    return found;
  };
  auto configure = [](const char* lines) {
    KXIni ini = kernel::IniFromText("[KXDefault]\n" + std::string(lines));
    ASSERT_EQ(0, KXComponentLogConfig(&ini));
  };
  EXPECT_EQ(levels(), "0000");
  // Small letters serve for a name, a number for the component (58 is the key finder), and an
  // unknown name is passed over without an error.
  configure("ComponentLog=kxupidata, 2\n+58,1\n+nothing,9\n");
  EXPECT_EQ(levels(), "2010");
  KXComponentSetLevel(kComponentTcp, 3);
  configure("Other=1\n");
  EXPECT_EQ(levels(), "2310");
  // The star gives 1 to the first and third component and 3800 gets its 4, but the 3 that the
  // program set for TCP stays.
  configure("ComponentLog=*,1\n+KXTCP,1\n+3800,4\n");
  EXPECT_EQ(levels(), "1314");
  { const TestKernel kernel; }
  // Stopping a kernel drops the levels set by the program along with the configured ones.
  EXPECT_EQ(levels(), "0000") << "the next run begins afresh";
}

TEST(ComponentLog, SendsLinesAlongTheRoutesOfTheirComponent) {
  TestKernel kernel(
      "LogFile=test\nAuditLog=audit\nComponentLog=KXUPIDATA,1,A\n+KXUPISERVER,1,la\n");
  ASSERT_EQ(0, KXAuditLogStart(nullptr));
  ASSERT_EQ(0, KXComponentLogConfig(nullptr));
  // Tabs separate the fields of an audit line, so the tab and the line end in the detail become
  // blanks there. With route A alone the line stays out of the log.
  KXComponentLog(9502, "data", "set\tone\nopen");
  KXComponentLog(9505, "server");
  // No route is configured for this tag or the next, so both lines go to the log alone.
  KXComponentLog(0, "refused");
  KXComponentLog(4301, "object");
  EXPECT_EQ(kernel.folder.Read("test.log"), "server\nrefused\nobject\n");
  std::string line = "[0-9/]{10} [0-9:]{8}\t[^\t]+\tkerneltest\t[0-9]+\t";
  EXPECT_THAT(kernel.folder.Read("audit.log"),
              MatchesRegex(line + "data set one open\n" + line + "server\n"));
}

TEST(AuditLog, CanBeMovedAwayWhileItIsKeptClosed) {
  TestKernel kernel("AuditLog=audit\nAuditMode=KeepFileClosed\nComponentLog=*,1,A\n");
  KXComponentLogConfig(nullptr);
  KXComponentLog(9502, "not started");
  ASSERT_EQ(0, KXAuditLogStart(nullptr));
  KXComponentLog(9502, "first");
  // The next line opens the file by name and so makes a new one; a file kept open would go on
  // growing under the name "moved".
  std::filesystem::rename(kernel.folder.Path("audit.log"), kernel.folder.Path("moved"));
  KXComponentLog(9502, "second");
  // The pattern allows a single line, so "not started" must not be here.
  EXPECT_THAT(kernel.folder.Read("moved"), MatchesRegex("[^\n]*\tfirst\n"));
  EXPECT_THAT(kernel.folder.Read("audit.log"), MatchesRegex("[^\n]*\tsecond\n"));
  auto mode = std::filesystem::status(kernel.folder.Path("audit.log")).permissions();
  EXPECT_EQ(static_cast<int>(mode), 0600);
}

TEST(AuditLog, GoesOnWhileAReaderKeepsItLocked) {
  TestKernel kernel("AuditLog=audit\nComponentLog=*,1,A\n");
  KXComponentLogConfig(nullptr);
  ASSERT_EQ(0, KXAuditLogStart(nullptr));
  // A flock lock belongs to the opening, not to the process, so this one stands for a reader in
  // another program.
  const int reader = open(kernel.folder.Path("audit.log").c_str(), O_RDONLY);
  ASSERT_EQ(flock(reader, LOCK_SH), 0);
  const auto start = std::chrono::steady_clock::now();
  // It would take a minute if each of them waited for the reader.
  for (int line = 0; line < 300; ++line) KXComponentLog(9502, "a line");
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(30));
  const std::string written = kernel.folder.Read("audit.log");
  // Counted while the lock is still held: none of the lines may be dropped or put off.
  EXPECT_EQ(std::count(written.begin(), written.end(), '\n'), 300);
  close(reader);
}

TEST(AuditLog, ReportsAFileThatCannotBeMade) {
  TestKernel kernel("AuditLog=missing/audit\n");
  EXPECT_LT(KXAuditLogStart(nullptr), 0);
}

class CrashRecordTest : public testing::Test {
 protected:
  // Runs in the process that dies; its record lies where this one can read it.
  template <typename Death>
  void Die(Death death) noexcept {
    KXInstallCrashRecord();
    // An exception cannot leave a noexcept function: std::terminate ends the child before the test
    // library could catch it.
    death();
  }
  std::string Record() const {
    for (const auto& entry : std::filesystem::directory_iterator(kernel_.folder.Path())) {
      // Each test has a fresh folder and one death, so the first record found is the right one.
      if (entry.path().extension() == ".dmp") {
        return kernel_.folder.Read(entry.path().filename().string());
      }
    }
    return "none";
  }

  TestKernel kernel_;
};

TEST_F(CrashRecordTest, NamesProgramSignalAndCalls) {
  // Writing the record must not swallow the signal: the child still has to die of it.
  EXPECT_EXIT(Die([] { raise(SIGSEGV); }), testing::KilledBySignal(SIGSEGV), "");
  EXPECT_THAT(Record(), MatchesRegex("kerneltest 1.00\\(1\\)\nSIGSEGV\n(.*\n){3,}"));
}

TEST_F(CrashRecordTest, QuotesAnExceptionThatNobodyCaught) {
  EXPECT_EXIT(Die([] { throw std::runtime_error("lost address"); }),
              testing::KilledBySignal(SIGABRT), "");
  EXPECT_THAT(Record(), HasSubstr("SIGABRT\nUncaught exception: lost address\n"));
}

}  // namespace
