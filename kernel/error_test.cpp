/*
 * Reports codes and compares the lines they leave in the history and in the log of a TestKernel,
 * and checks the texts and levels of codes. Flags, last code and history belong to a thread, so
 * the tests that compare a whole history run their body through OnNewThread and read it with
 * History there. The tests of text handlers and of the message hook work on the main thread and
 * take these out again before they end; the level handler stays, but gives a level to -9999 alone.
 */
#include "kernel/error.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <stdexcept>
#include <thread>

#include "kernel/list.h"
#include "kernel/program/chains.h"
#include "kernel/program/language.h"
#include "kernel/testing/test_kernel.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::IsEmpty;
using testing::Not;

// A history is a thread's own, so each test has a new one.
template <typename Body>
void OnNewThread(Body body) {
  std::thread(body).join();
}

std::vector<std::string> History(bool of_all = false) {
  KXList* list = nullptr;
  EXPECT_EQ(KXErrorHistoryList(of_all ? 1 : 0, &list), 0);
  std::vector<std::string> lines = kernel::ListTexts(list);
  KXListDestroy(list);
  return lines;
}

TEST(ErrorThreads, AreRecordedOnceUnlessTheySayMore) {
  OnNewThread([] {
    // Must leave no last code behind: if it did, the plain report of the same code below would
    // count as a repeat and the first history line would be missing.
    KXReportError(kFileNotFound, "before the start");
    TestKernel kernel;
    EXPECT_EQ(KXReportError(kFileNotFound), kFileNotFound);
    EXPECT_EQ(KXReportError(kFileNotFound), kFileNotFound);
    KXReportError(kFileNotFound, "gbr.dts");
    {
      KXErrorSuppression suppression;
      EXPECT_EQ(KXReportError(kWriteFailed, "unseen"), kWriteFailed);
    }
    KXReportError(0, "-- Cancelling errors --");
    EXPECT_THAT(History(), ElementsAre("> File not found", "> File not found (gbr.dts)",
                                       "> No error (-- Cancelling errors --)"));
    EXPECT_THAT(kernel.Log(), EndsWith("> File not found\n> File not found (gbr.dts)\n"
                                       "> No error (-- Cancelling errors --)\n"));
  });
}

TEST(ErrorThreads, TakeOneLineOfTheLogWhateverTheirDetailHolds) {
  OnNewThread([] {
    TestKernel kernel;
    // Carriage return, line feed and escape each turn into one space, so a detail cannot begin a
    // log line of its own.
    KXReportError(kFileNotFound, "x\r\n> Forged\x1B[A");
    EXPECT_THAT(kernel.Log(), EndsWith("> File not found (x  > Forged [A)\n"));
  });
}

TEST(ErrorThreads, FollowTheFlagsOfTheThread) {
  OnNewThread([] {
    TestKernel kernel;
    // 9 writes to the log without the history, 3 below does the reverse, and 6 lacks the 1 that
    // records, so its report goes nowhere.
    KXSetThreadErrorFlags(1 | 8);
    KXReportError(kFileNotFound, "only logged");
    KXSetThreadErrorFlags(1 | 2);
    KXReportError(kFileNotFound, "only kept");
    KXSetThreadErrorFlags(2 | 4);
    KXReportError(kFileNotFound, "neither");
    EXPECT_THAT(History(), ElementsAre("> File not found (only kept)"));
    EXPECT_THAT(kernel.Log(), EndsWith("> File not found (only logged)\n"));
  });
}

TEST(ErrorThreads, CutTheDetailOfALongLine) {
  OnNewThread([] {
    TestKernel kernel;
    // "File not found" has 14 characters, which makes 233 here and a line of 252 with the marks
    // around it, kept whole. The 300 below would make 319; the cut to 255 shortens the detail and
    // keeps the closing parenthesis.
    const std::string fits(247 - std::string_view("File not found").size(), 'x');
    KXReportError(kFileNotFound, fits.c_str());
    KXReportError(kFileNotFound, std::string(300, 'y').c_str());
    const std::vector<std::string> lines = History();
    ASSERT_EQ(lines.size(), 2U);
    EXPECT_EQ(lines[0], "> File not found (" + fits + ")");
    EXPECT_EQ(lines[1].size(), 255U);
    EXPECT_THAT(lines[1], EndsWith("y)"));
  });
}

TEST(ErrorThreads, KeepTheLast200OfAThreadPastItsDetach) {
  OnNewThread([] {
    TestKernel kernel;
    KXThreadAttach();
    KXReportError(kOutOfMemory, "first");
    KXReportError(kOutOfMemory, "second");
    // With the two before, 201 reports for 200 places: "first" drops out and "second" becomes the
    // oldest.
    for (int i = 0; i < 199; ++i) KXReportError(kFileNotFound, std::to_string(i).c_str());
    KXThreadDetach();
    EXPECT_EQ(KXLastError(), 0);
    const std::vector<std::string> lines = History();
    ASSERT_EQ(lines.size(), 200U);
    EXPECT_EQ(lines.front(), "> Out of memory (second)");
    EXPECT_EQ(lines.back(), "> File not found (198)");
  });
}

TEST(ErrorThreads, ShowTheirOwnHistoryFirst) {
  TestKernel kernel;
  KXReportError(kFileNotFound, "main");
  OnNewThread([] {
    KXReportError(kFileNotFound, "other");
    EXPECT_THAT(History(), ElementsAre("> File not found (other)"));
    const std::vector<std::string> all = History(true);
    EXPECT_EQ(all.front(), "> File not found (other)");
    EXPECT_THAT(all, Contains("> File not found (main)"));
  });
  EXPECT_THAT(History(true), Not(Contains("> File not found (other)")));
}

TEST(Errors, TakeTextsAndLevelsFromTheNewestModule) {
  // Static, because the chains link the nodes themselves and the level node is still linked when
  // the test returns.
  static KXHookNode<KXTextHandler> older, newer;
  static KXHookNode<KXLevelHandler> level;
  KXHookRegister(KXChainText(), older, [](KXStatus code, uint16_t) -> const char* {
    return code == -9999 ? "older" : code == -9998 ? "only older" : nullptr;
  });
  KXHookRegister(KXChainText(), newer, [](KXStatus code, uint16_t language) -> const char* {
    return code != -9999 ? nullptr : language == 33 ? "nouveau" : "newer";
  });
  // A second registration must neither link the node twice nor move it.
  KXHookRegister(KXChainText(), older, older.handler);
  KXHookRegister(KXChainLevel(), level,
                 [](KXStatus code) -> uint16_t { return code == -9999 ? 2 : 0; });
  EXPECT_STREQ(KXErrorText(-9999), "newer");
  EXPECT_STREQ(KXErrorTextLang(-9999, 33), "nouveau");
  EXPECT_STREQ(KXErrorText(-9998), "only older");
  EXPECT_STREQ(KXErrorTextLang(-9997, 39), "Error -9997");
  EXPECT_STREQ(KXErrorTextLang(kFileNotFound, 39), "File not found");
  EXPECT_EQ(KXStatusLevel(-9999), 2);
  EXPECT_EQ(KXStatusLevel(-9998), 0);
  EXPECT_EQ(KXStatusLevel(0), 1);

  KXHookRegister(KXChainText(), newer, nullptr);
  EXPECT_STREQ(KXErrorText(-9999), "older");
  KXHookRegister(KXChainText(), older, nullptr);
  EXPECT_STREQ(KXErrorText(-9999), "Error -9999");

  KXGenRegister();
  EXPECT_STREQ(KXErrorText(-2905), "Bad client addenza handle specified");
}

TEST(ErrorThreads, NameWhatCouldNotBeAllocated) {
  OnNewThread([] {
    TestKernel kernel;
    auto fail = [] {
      KXAllocating outer("outer");
      { KXAllocating done("done"); }
      KXAllocating inner("inner");
      // Unwinding passes inner before outer, and the first text passed stays. The done scope ended
      // before the throw, so it has no say.
      throw std::bad_alloc();
      // Gives the lambda its return type: without it, AtDoor would get void where it needs a
      // status.
      return 0;
    };
    EXPECT_EQ(kernel::AtDoor(fail), kOutOfMemory);
    // No text is in scope here. The code repeats the last one without a detail, so the history
    // gets no line; a leftover "inner" would show up as one.
    EXPECT_EQ(kernel::AtDoor([]() -> KXStatus { throw std::bad_alloc(); }), kOutOfMemory);
    KXReportError(kFileNotFound);
    EXPECT_THAT(History(), ElementsAre("> Out of memory (inner)", "> File not found"));
  });
}

std::string shown;

TEST(Errors, ReachTheUserThroughTheHookOnly) {
  TestKernel kernel;
  KXReportError(kFileNotFound, "no hook", kShowToUser);
  KXSetMessageHook([](const char* text) { shown += text; });
  KXReportError(kFileNotFound, "unflagged");
  EXPECT_THAT(shown, IsEmpty());
  KXReportError(0, "-- Cancelling errors --", kShowToUser);
  KXReportError(kFileNotFound, "flagged", kShowToUser);
  EXPECT_EQ(shown, "> File not found (flagged)");
  KXSetMessageHook(nullptr);
}

TEST(ErrorDeathTest, FatalErrorsAreLoggedAndEndTheProcess) {
  TestKernel kernel;
  auto die = [] {
    // Runs in the child process of the death test. The hook's own fatal error must end the process
    // without printing its text or calling the hook again, which the anchored pattern checks.
    KXSetFatalExitHook([] {
      std::fputs("hook", stderr);
      KXFatalError("a second one ends at once");
    });
    KXFatalError("Failure to set event");
  };
  EXPECT_EXIT(die(), testing::ExitedWithCode(3), "^Failure to set event\nhook$");
  EXPECT_THAT(kernel.Log(), EndsWith("Failure to set event\n"));
}

}  // namespace
