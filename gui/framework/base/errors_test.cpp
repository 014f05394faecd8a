/*
 * Checks texts, exceptions, the error log and the program's details against a real log and, where
 * a test needs it, a test kernel. The fixture replaces the CAppCommon object and clears the log
 * before each test, and notes how long the history already is. History() then cuts that older part
 * off, so that a test sees just its own reports. Tests create TestKernel themselves, because one
 * of them reports before the kernel is started.
 */
#include <gmock/gmock.h>

#include <cerrno>

#include "gui/framework/base/app_common.h"
#include "gui/framework/base/error_log.h"
#include "gui/framework/base/exception.h"
#include "kernel/error.h"
#include "kernel/program/chains.h"
#include "kernel/testing/test_kernel.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The program's texts, its error log and the thread's history outlast a test.
class Program : public testing::Test {
 protected:
  Program() {
    CAppCommon::DeleteInstance();
    CErrorLog::Instance().Clear();
  }
  // An installed presenter may refer to the test's local variables, so it must not outlive the
  // test.
  ~Program() override { gui::SetErrorPresenter({}); }

  // What the test has reported.
  std::vector<std::string> History() const {
    std::vector<std::string> lines = WholeHistory();
    // The newest lines come first, so shortening the list drops the older ones at its end.
    lines.resize(lines.size() - earlier_);
    return lines;
  }

 private:
  static std::vector<std::string> WholeHistory() {
    std::vector<std::string> lines;
    CErrorLog::Instance().GetErrorHistory(false, lines);
    return lines;
  }
  // Initialised before the constructor's body runs. The line that Clear then adds does not upset
  // the count, because the history leaves it out.
  const size_t earlier_ = WholeHistory().size();
};
using Exception = Program;
using ErrorLog = Program;
using AppCommon = Program;

// Places without a value stay as they are: in "%3 %s%s%s %n" the first two %s take "a" and 7,
// while %3, the third %s and %n remain.
TEST(Texts, FillTheirPlacesAndSurviveWrongOnes) {
  const std::pair<const char*, const char*> cases[] = {{"%2 then %1%0 never", "7 then a"},
                                                       {"%s has %d", "a has 7"},
                                                       {"%2!u! of %1!", "7 of a!"},
                                                       {"%1! Go! ", "a! Go! "},
                                                       {"100%% %", "100% %"},
                                                       {"%3 %s%s%s %n", "%3 a7%s %n"}};
  for (const auto& [pattern, filled] : cases) EXPECT_EQ(gui::FillIn(pattern, {"a", 7}), filled);
}

TEST_F(Exception, ReportsItselfOnceAndPassesOverWarnings) {
  const TestKernel kernel;
  static KXHookNode<KXLevelHandler> node;
  // The handler answers 1 for -77, which lets ThrowIfError pass over the code; ThrowIfNegative
  // throws for it all the same.
  KXHookRegister(KXChainLevel(), node, [](KXStatus code) -> uint16_t { return code == -77; });
  ThrowIfError(-77, "a warning");
  errno = 0;
  EXPECT_EQ(ThrowLastError(-1000, text::kOk), 0);

  try {
    ThrowIfNegative(-77, text::kCannotOpenConfiguration, "a.ini");
    FAIL();
  } catch (const COrvoException& error) {
    // Copied before the history is read, so that a copy which reported again would show up as a
    // second line.
    COrvoException copy = error;
    EXPECT_THAT(History(), ElementsAre(HasSubstr("Cannot open configuration file 'a.ini'")));
    copy.Reformat(0, text::kClose);
    EXPECT_EQ(copy.Code(), -77);
    EXPECT_EQ(CErrorLog::Instance().GetLastErrorText(), "Close");
  }
}

TEST_F(ErrorLog, CutsLongTextsWithoutLosingAny) {
  const std::string words = [] {
    std::string text;
    while (text.size() < 600) text += "word ";
    return text + "end";
  }();
  // Three cases: blanks to cut at, no blank at all, and one blank too near the start to be used.
  for (const std::string& text : {words, std::string(600, 'x'), "a " + std::string(600, 'x')}) {
    for (const size_t limit : {0, 200}) {
      std::string joined;
      for (const std::string& piece : gui::CutIntoPieces(text, limit)) {
        EXPECT_LE(piece.size(), std::max<size_t>(limit, 32));
        EXPECT_EQ(piece.starts_with("..."), !joined.empty());
        joined += piece;
      }
      auto letters = [](std::string all) {
        // Cutting adds dots and drops the blank it cuts at, so both are left out of the
        // comparison.
        std::erase_if(all, [](char c) { return c == '.' || c == ' '; });
        return all;
      };
      EXPECT_EQ(letters(joined), letters(text));
    }
  }
}

TEST_F(ErrorLog, ShowsTheLastErrorThatWasNotSuppressed) {
  CErrorLog& log = CErrorLog::Instance();
  std::vector<gui::ErrorReport> shown;
  gui::SetErrorPresenter(
      [&](const gui::ErrorReport& report) { return shown.push_back(report), 1; });
  log.Report(kReadFailed, "before the kernel");
  const TestKernel kernel;
  // The report above came before the kernel was started and was not kept, so even a given text
  // shows no dialog.
  EXPECT_EQ(log.ShowErrorDialog("nothing"), gui::kDialogCancelled);

  CAppCommon::Instance().customer_id = "A&B \xFC";
  log.Report(kWriteFailed, "kept");
  log.SetSuppressed(false);
  log.Report(kReadFailed, "not kept");
  log.SetSuppressed(true);
  log.ShowErrorDialog();
  ASSERT_EQ(shown.size(), 1u);
  EXPECT_EQ(shown[0].text, KXErrorText(kWriteFailed) + std::string(" (kept)"));
  EXPECT_THAT(shown[0].link, testing::EndsWith("&custid=A%26B%20%C3%BC&ecode=-1013"));
  // ShowErrorDialog has cleared the log by now, but the kernel's lines can still be listed; only
  // GetFirstError stops at the clearing.
  EXPECT_THAT(History(), ElementsAre(HasSubstr("kept")));
}

TEST_F(AppCommon, BrandsTextsAndKeepsDetailsInTheirSections) {
  CAppCommon& common = CAppCommon::Instance();
  EXPECT_EQ(common.Branded("Orvo Zim Help"), "Orvo Zim Help");
  common.brand_name = "Orvo Finder";
  EXPECT_EQ(common.Branded("Orvo Zim Help, by Orvo"), "Orvo Finder Help, by Orvo Finder");

  const TestKernel kernel;
  // The system's lines come before the details, so their number tells where the details begin.
  const size_t system_lines = common.GetApplicationDetails().size();
  common.SetDetail("Data", "Set", "GBR");
  common.SetDetail("Server", "Set", "far");
  common.SetDetail("Data", "Age", "3");
  common.SetDetail("Data", "Set", "DEU");
  // Removes the only entry of the section; its heading stays, as the expected lines show.
  common.SetDetail("Server", "Set", nullptr);
  const std::vector<std::string> lines = common.GetApplicationDetails();
  EXPECT_THAT(std::vector(lines.begin() + static_cast<int>(system_lines), lines.end()),
              ElementsAre("", "Data:\t ", "Set:\tDEU", "Age:\t3", "", "Server:\t "));
}

}  // namespace
