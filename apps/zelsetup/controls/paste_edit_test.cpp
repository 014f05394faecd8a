#include "apps/zelsetup/controls/paste_edit.h"

#include <gmock/gmock.h>

#include <QtTest/qtestkeyboard.h>
#include <QtTest/qtestmouse.h>
#include <QClipboard>
#include <QToolButton>

#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/testing/scripted_answers.h"
#include "gui/framework/qt/testing/test_application.h"

namespace {

class PasteEdit : public testing::Test {
 protected:
  // Keys as Qt names them, between blanks; a single character is typed.
  void Press(const QString& keys) {
    for (const QString& name : keys.split(u' ')) {
      if (name.size() == 1) {
        QTest::keyClicks(&edit_, name);
      } else {
        const QKeyCombination key = QKeySequence(name)[0];
        QTest::keyClick(&edit_, key.key(), key.keyboardModifiers());
      }
    }
  }

  TestApplication application_;
  KXCPasteEdit edit_;
};

TEST_F(PasteEdit, ATokenIsOnePiece) {
  const struct {
    const char *before, *keys, *after;
  } cases[] = {
      {"Dear{Enter}{Tab}", "Backspace", "Dear{Enter}"},
      {"{Enter}{Tab}", "Left x Left Left y", "y{Enter}x{Tab}"},
      {"{Enter}{Tab}", "Home Del", "{Tab}"},
      {"a{Enter}{Tab}", "Shift+Left Shift+Left Shift+Right x", "a{Enter}x"},
      {"a{Enter}{Tab}", "Shift+Left Shift+Left Left x", "ax{Enter}{Tab}"},
      {"a{b", "Backspace Backspace", "a"},
      {"{x}{y", "Backspace Backspace", "{x}"},
      {"a{b{c}", "Backspace", "a"},
      {"{Tab}", "{ x } Backspace", "{Tab}{x"},
      {"a", "Return Home Backspace End Del", "a"},
      {"a{Tab}", "Backspace Ctrl+Z Backspace", "a"},
  };
  for (const auto& [before, keys, after] : cases) {
    edit_.SetText(before);
    Press(keys);
    EXPECT_EQ(edit_.Text(), after) << before << ", " << keys;
  }
}

TEST_F(PasteEdit, ACopiedSequenceKeepsItsTokens) {
  edit_.SetText("a{Tab}b{Enter}c");
  Press("Ctrl+A Ctrl+C End Ctrl+V Backspace Backspace");
  EXPECT_EQ(edit_.Text(), "a{Tab}b{Enter}ca{Tab}b");
  Press("Ctrl+Z Ctrl+Z Ctrl+Z");
  EXPECT_EQ(edit_.Text(), "a{Tab}b{Enter}c");

  const std::string nearly_full(94, '-');
  ScriptedAnswers answers;
  edit_.SetText(nearly_full);
  Press("Ctrl+V");
  EXPECT_EQ(edit_.Text(), nearly_full + "a") << "no half token";
}

TEST_F(PasteEdit, AClickSelectsTheTokenUnderIt) {
  edit_.SetText("ab{Enter}{Tab}");
  edit_.show();
  QTextCursor inside = edit_.textCursor();
  inside.setPosition(5);
  QTest::mouseClick(edit_.viewport(), Qt::LeftButton, {}, edit_.cursorRect(inside).center());
  EXPECT_EQ(edit_.textCursor().selectedText(), "{Enter}");
}

TEST_F(PasteEdit, RecordsNamedKeysAndCombinationsAndTypesTheRest) {
  gui::FindControl<QToolButton>(&edit_, KXCPasteEdit::kRecordButtonId)->click();
  Press("F2 Ctrl+C A Alt+F Tab Shift+Backtab Backspace , Return Esc Ctrl+Space Backspace");
  EXPECT_EQ(edit_.Text(), "{F2}{Ctrl-C}A{Alt-F}{Tab}{Shift-Tab}{BkSp},{Enter}");
  EXPECT_FALSE(edit_.IsRecording());
}

TEST_F(PasteEdit, TakesNinetyNineCharactersAndTellsOfMore) {
  ScriptedAnswers answers;
  const std::string nearly_full(96, '-');
  edit_.SetText(nearly_full);
  Press("Pause Tab Pause x");
  QApplication::clipboard()->setText("€\nyz");
  Press("Ctrl+V");
  QApplication::processEvents();
  const auto of_the_limit = testing::HasSubstr("99 characters");
  EXPECT_THAT(answers.asked, testing::ElementsAre(of_the_limit, of_the_limit));
  Press("q");
  EXPECT_EQ(edit_.Text(), nearly_full + "x\x80y");

  const std::string from_the_file(600, '\xA0');
  edit_.SetText(from_the_file);
  EXPECT_EQ(edit_.Text(), from_the_file);
}

TEST_F(PasteEdit, TellsOfKeysThatAreNoneAndOfLettersThatTheConfigurationCannotHold) {
  ScriptedAnswers answers;
  const auto told = [&](const QString& pasted, const QString& typed) {
    QApplication::clipboard()->setText(pasted);
    Press("Ctrl+V");
    QTest::keyClicks(&edit_, typed);
    QApplication::processEvents();
    return std::exchange(answers.asked, {});
  };
  EXPECT_THAT(told("{Shift-Tab}{wait 9}", "{<9 Tab 2}{FormFeed}"), testing::IsEmpty());
  edit_.SetText("");
  EXPECT_THAT(told("", "{Tabb}"), testing::ElementsAre(testing::HasSubstr("'{Tabb}'")));
  EXPECT_EQ(edit_.Text(), "{Tabb}") << "it can be corrected";
  EXPECT_THAT(told("Αθήνα", "x"), testing::ElementsAre(testing::HasSubstr("'Αθήνα'")));
  EXPECT_EQ(edit_.Text(), "{Tabb}x");
}

}  // namespace
