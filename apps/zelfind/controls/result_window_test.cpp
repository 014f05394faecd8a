/*
 * Drives a result window with synthetic keys and clicks, and checks what it asks of its owner and
 * which line texts it reports. The fixture fills a state with four address lines, hooks the
 * window's callbacks to one list of strings and shows the window before each test body. The tests
 * then type, click or change the state and call Update again. The last test needs no window: it
 * checks how an addenza line is split into items, grouped by meter and joined again.
 */
#include "apps/zelfind/controls/result_window.h"

#include <gmock/gmock.h>

#include <QAbstractButton>
#include <QLabel>
#include <QLineEdit>
#include <QTabBar>
#include <QTest>
#include <QTreeWidget>

#include "apps/zelfind/controls/addenza_lines.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/testing/scripted_answers.h"
#include "gui/framework/qt/testing/test_application.h"

namespace {

using ::testing::ElementsAre;
using ::testing::StartsWith;

class ResultWindow : public ::testing::Test {
 protected:
  ResultWindow() {
    state.status_flags = kStatusFinalAddress;
    state.layout.allows_editing = true;
    state.layout.lines = {{.caption = "", .width = 20},
                          {.caption = "Meters",
                           .options = "group=GBRGAS,GBRELC;",
                           .width = 30,
                           .kind = XLineInfo::kAddenza},
                          {.caption = "Town", .width = 20},
                          {.caption = "Code", .width = 8, .read_only = true}};
    state.final_address = {{"High Street"}, {"111|222|333, 44|55"}, {"Anytown"}, {"AB1 2CD"}};
    // The literal is broken behind \x12 because a hex escape takes in every hex digit that
    // follows, so 44 would become part of it.
    state.addenza_lines = {
        {"111|222| 333\x12"
         "44|55",
         1}};
    window.on_line_change = [this](int line, const std::string& text) {
      requests.push_back(std::to_string(line) + "=" + text);
    };
    // Only a forced split succeeds. An unforced one is recorded and turned down, which makes the
    // window ask its question.
    window.on_split = [this](int line, int position, bool forced) {
      requests.push_back("split " + std::to_string(line) + " at " + std::to_string(position));
      return forced;
    };
    // The position handed back is where the caret goes after the join; the splits that are later
    // recorded "at 2" start from it.
    window.on_join = [this](int line, int& position, bool) {
      requests.push_back("join " + std::to_string(line));
      position = 2;
      return true;
    };
    window.show();
    window.Update(state);
  }
  QLineEdit* Row(int row) { return gui::FindControl<QLineEdit>(&window, 20 + row); }
  void Click(int id) { gui::FindControl<QAbstractButton>(&window, id)->click(); }

  // Must come before the window: members are built in this order and destroyed in reverse, and a
  // widget needs a living application.
  const TestApplication application;
  ScriptedAnswers script;
  CUnivState state;
  CResultWnd window;
  std::vector<std::string> requests;
};

TEST_F(ResultWindow, EditsGoByTheLayoutsNumbersAndANewHouseNumberGetsABlank) {
  EXPECT_EQ(window.focusWidget(), Row(0));
  QTest::keyClicks(Row(0), "12");
  Row(1)->insert("3\n");
  QTest::keyClicks(Row(2), "4");
  // The blank comes with the first digit and not again with the second. The line break is dropped,
  // and the 4 changes nothing because its line is read-only.
  EXPECT_THAT(requests, ElementsAre("0=1 High Street", "0=12 High Street", "2=3Anytown"));
  EXPECT_THAT(window.GetLineTexts(),
              ElementsAre("12 High Street", "111|222|333 44|55", "3Anytown", "AB1 2CD"));
}

TEST_F(ResultWindow, LettersThatCannotBePastedAreRefusedWithAWord) {
  Row(0)->insert("Αθήνα ");
  QApplication::processEvents();
  Row(0)->insert("Köln ");
  EXPECT_THAT(script.asked, ElementsAre(StartsWith("'Αθήνα High Street' has letters")));
  // The o with its dots is one byte here, F6, so it can be passed on. No Greek letter is left in
  // the field from the first try.
  EXPECT_THAT(requests, ElementsAre("0=K\xF6ln High Street"));
}

TEST_F(ResultWindow, SaysWhenALineHasNoRoomForAllThatIsTyped) {
  std::vector<std::pair<int, bool>> warnings;
  window.on_line_full = [&](int longest, bool is_changed) {
    warnings.emplace_back(longest, is_changed);
  };
  Row(0)->insert("The Old Maltings, ");
  // "High Street" takes 11 of the 20 places, so 9 of the 18 typed characters get in. The later key
  // finds no room at all, hence the false in the second warning.
  EXPECT_EQ(Row(0)->text(), "The Old MHigh Street");
  state.final_address[0].text = "The Old MHigh Street";
  window.Update(state);
  QTest::keyClicks(Row(0), "1");
  EXPECT_THAT(warnings, ElementsAre(std::pair(20, true), std::pair(20, false)));
  EXPECT_THAT(requests, ElementsAre("0=The Old MHigh Street"));
}

TEST_F(ResultWindow, CaretAndSelectionSurviveAnUpdateAndNoTextIsChanged) {
  // A negative length selects backwards from 4 to 1 and leaves the caret at 1, so the update has
  // to keep the direction too.
  Row(0)->setSelection(4, -3);
  state.final_address[0].text = "A line far\tbeyond twenty characters";
  window.Update(state);
  EXPECT_EQ(Row(0)->selectedText(), " li");
  EXPECT_EQ(Row(0)->cursorPosition(), 1);
  EXPECT_EQ(window.GetLineTexts()[0], state.final_address[0].text);
  EXPECT_THAT(requests, ElementsAre());
}

TEST_F(ResultWindow, KeysAtTheEndsJoinAndATruncatingSplitAsksFirst) {
  QTest::keyClick(Row(0), Qt::Key_Backspace);
  QTest::keyClick(Row(2), Qt::Key_Backspace);
  QTest::keyClick(Row(1), Qt::Key_End);
  // This is the key that joins: End had put the caret at 7, and the splits below still start at 2.
  // Backspace in the first row has nothing to join with.
  QTest::keyClick(Row(1), Qt::Key_Delete);
  EXPECT_EQ(window.focusWidget(), Row(1));

  // After No there is one unforced try; after Yes an unforced and a forced one. That makes the
  // three splits expected below.
  script.Will(gui::Answer::kNo);
  script.Will(gui::Answer::kYes);
  window.SplitLine(Row(1));
  window.SplitLine(Row(1));
  EXPECT_THAT(requests, ElementsAre("join 2", "split 2 at 2", "split 2 at 2", "split 2 at 2"));
  EXPECT_THAT(script.asked.at(0), StartsWith("Address elements will be truncated to make room"));
  EXPECT_EQ(window.focusWidget(), Row(2));
}

TEST_F(ResultWindow, AnUntickedMeterIsNotReturned) {
  constexpr int kNext = 3551, kTick = 3651, kCounter = 3701;
  window.ToggleAddenzaView();
  auto* list = window.findChild<QTreeWidget*>();
  EXPECT_EQ(window.GetNextControl(nullptr, 1), list);
  Click(kNext);
  Click(kTick);
  Click(kNext);
  // A Next too many: from the first entry the three lead to 2, 3 and again 3. The tick was taken
  // from the second, so 222 is missing below, also after an Update.
  Click(kNext);
  window.Update(state);
  EXPECT_EQ(gui::FindControl<QLabel>(&window, kCounter)->text(), " 3/3 ");
  EXPECT_EQ(list->topLevelItem(0)->text(1), "333 44");
  EXPECT_EQ(window.GetLineTexts()[1], "111|333 44|55");
}

TEST_F(ResultWindow, ALayoutWithoutExtraDataHasNoTabs) {
  EXPECT_EQ(window.GetNextControl(nullptr, -1), window.findChild<QTabBar*>());
  window.ToggleAddenzaView();
  // The layout shrinks while the addenza view is in front, so the window has to return to its rows
  // by itself.
  state.layout.lines.resize(1);
  window.Update(state);
  window.ToggleAddenzaView();
  EXPECT_EQ(window.GetNextControl(nullptr, -1), Row(0));
  EXPECT_EQ(window.GetNextControl(Row(0), 1), nullptr);
  EXPECT_THAT(window.GetLineTexts(), ElementsAre("High Street"));
}

TEST(AddenzaLine, JoinsItsItemsAndEndsLikeALineOfTheLayout) {
  XLayoutInfo layout;
  layout.element_separator = ',';
  layout.line_terminator = ';';
  const std::string formatted = "Gas, 1|2, x|y";
  const std::string items =
      "Gas\x12"
      "1|2\x12"
      "x|y";
  std::vector<CAddenzaGroup> groups;

  const CAddenzaLine plain(formatted, items, {.caption = "", .width = 10}, layout);
  EXPECT_EQ(plain.DisplayText(groups, false), "Gas, 1|2, ");

  // The empty name before GBRGAS leaves the first item without a group. The second shows one meter
  // at a time, and the third has no group and stays whole. The face behind the empty option is not
  // taken.
  const CAddenzaLine grouped(formatted, items, {"", "F=One;g=,GBRGAS;f=Two;b;;f=Never", 40},
                             layout);
  grouped.AddGroups(groups);
  EXPECT_THAT(grouped.faces, ElementsAre("Two", "One"));
  EXPECT_EQ(groups.at(0).Caption(), "Gas Meter Addenza");
  EXPECT_EQ(grouped.DisplayText(groups, false), "Gas, 1, x|y;");
  groups[0].returned = {false, false};
  // An item whose meters are all unticked becomes empty but keeps its separator, and the text to
  // return has no line terminator.
  EXPECT_EQ(grouped.ReturnText(groups, true), "Gas, , x|y");

  // A house without gas: its electricity meters are not taken for gas meters, and each is there.
  const CAddenzaLine electricity("4|5|6",
                                 "\x12"
                                 "4|5|6",
                                 {"", "g=GBRGAS,GBRELC", 40}, layout);
  const CAddenzaLine fewer("4|5", "4|5", {"", "g=GBRELC", 40}, layout);
  groups.clear();
  // The line with two meters comes first, so the group has to grow to three when the other line
  // joins it.
  fewer.AddGroups(groups);
  electricity.AddGroups(groups);
  EXPECT_EQ(groups.size(), 1U);
  EXPECT_EQ(electricity.ReturnText(groups, true), "4|5|6");
}

}  // namespace
