// A program of forms on a real display, with real key presses.
#include <gtest/gtest.h>

#include "gui/framework/base/testing/test_user.h"
#include "platform/desktop/testing/test_display.h"

namespace {

// Every member but user_ is empty or unset until Start runs, so each test calls that first.
// Members are destroyed in reverse order: the program goes before the display it is shown on, and
// both before the user's folder it writes to.
class OnADisplay : public testing::Test {
 protected:
  void Start(TestDisplay::Kind kind, const std::vector<std::string>& options = {}) {
    display_.emplace(kind);
    std::vector<std::string> arguments = {TEST_PROGRAM};
    arguments.insert(arguments.end(), options.begin(), options.end());
    program_.emplace(arguments, user_.folder.Path() + "/said");
    ASSERT_TRUE(Says("started\n"));
  }

  testing::AssertionResult Says(const std::string& lines) {
    // The expected text grows with each call and is compared with the whole file, so an extra or
    // misplaced line fails too. After "started\n", a call with "more Town\n" needs the file to
    // hold both lines and nothing else.
    said_ += lines;
    if (Eventually([&] { return user_.folder.Read("said") == said_; }))
      return testing::AssertionSuccess();
    return testing::AssertionFailure() << "It said: " << user_.folder.Read("said");
  }

  bool IsActive(const std::string& title) const {
    return Eventually([&] {
      const auto window = display_->Desktop().Describe(display_->Desktop().ActiveWindow());
      return window && window->title == title;
    });
  }

  void UseTheDialog() {
    // Keys go to whichever window is active, so each group of key presses first waits for the
    // right one.
    ASSERT_TRUE(IsActive("Main"));
    display_->Press("alt+m");
    ASSERT_TRUE(IsActive("More"));
    display_->Type("Town");
    display_->Press("Return");
    ASSERT_TRUE(Says("more Town\n"));

    ASSERT_TRUE(IsActive("Main"));
    display_->Press("shift+Tab");
    display_->Type("back");
    display_->Press("Return");
    EXPECT_TRUE(Says("result back\n"));
    EXPECT_EQ(0, program_->Wait());
  }

  const TestUser user_;
  std::optional<TestDisplay> display_;
  std::optional<TestProcess> program_;
  std::string said_;
};

TEST_F(OnADisplay, TheKeyboardGoesToADialogAndBack) {
  Start(TestDisplay::kWithWindowManager);
  UseTheDialog();
}

TEST_F(OnADisplay, ThatNeedsNoWindowManager) {
  Start(TestDisplay::kBare);
  UseTheDialog();
}

TEST_F(OnADisplay, WhatIsTypedWhileADialogClosesGoesToNoOtherProgram) {
  Start(TestDisplay::kWithWindowManager);
  ASSERT_TRUE(IsActive("Main"));
  display_->Press("alt+m");
  ASSERT_TRUE(IsActive("More"));
  const desktop::WindowId dialog = display_->Desktop().ActiveWindow();
  const TestForm editor;
  ASSERT_TRUE(Eventually([&] { return display_->Desktop().Activate(dialog); }));
  ASSERT_TRUE(IsActive("More"));

  // There is no wait between these two lines, so the letters arrive while the dialog is still
  // closing.
  display_->Press("Return");
  display_->Type("typed");
  ASSERT_TRUE(Says("more \n"));
  EXPECT_TRUE(IsActive("Main"));
  EXPECT_EQ("", editor.Text());
}

TEST_F(OnADisplay, AResidentProgramWaitsForItsHotKeyAfterEachResult) {
  Start(TestDisplay::kWithWindowManager, {"-HOTKEY:Alt+K"});
  const TestForm editor;

  display_->Press("alt+k");
  ASSERT_TRUE(Says("restored\n"));
  ASSERT_TRUE(IsActive("Main"));
  display_->Type("one");
  display_->Press("Return");
  ASSERT_TRUE(Says("minimised\nresult one\n"));
  ASSERT_TRUE(IsActive("Test form"));

  for (const char* key : {"Escape", "alt+x"}) {
    display_->Press("alt+k");
    ASSERT_TRUE(Says("restored\n"));
    ASSERT_TRUE(IsActive("Main"));
    display_->Press(key);
    // Only Escape minimises. For alt+x the empty text adds nothing, so the file must still end
    // with "restored\n". It comes last because the program ends on it.
    ASSERT_TRUE(Says(key[0] == 'E' ? "minimised\n" : ""));
    ASSERT_TRUE(IsActive("Test form"));
  }
  EXPECT_EQ(0, program_->Wait());
  EXPECT_EQ("", editor.Text());
}

}  // namespace
