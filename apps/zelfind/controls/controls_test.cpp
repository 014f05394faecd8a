// The pick list and the small controls, fed from states that are made by hand.
#include <gmock/gmock.h>

#include <QLineEdit>
#include <QPushButton>
#include <QTest>

#include "apps/zelfind/commands.h"
#include "apps/zelfind/controls/one_line.h"
#include "apps/zelfind/controls/pick_list.h"
#include "apps/zelfind/controls/pick_list_view.h"
#include "apps/zelfind/controls/search_edit.h"
#include "apps/zelfind/controls/shortcut_matcher.h"
#include "apps/zelfind/controls/status_bar.h"
#include "apps/zelfind/controls/tool_bar.h"
#include "gui/framework/qt/testing/test_application.h"

namespace {

using ::testing::ElementsAre;

class PickList : public ::testing::Test {
 protected:
  PickList() {
    state.history = {{.text = "anytown", .is_search_level = true}, {.text = "High Street\tAB1"}};
    for (int i = 0; i < 1000; ++i) {
      const uint32_t flags = i == 1 ? KX_RESULT_CAN_STEP : KX_RESULT_FULL_ADDRESS;
      state.pick_list.push_back({std::to_string(i) + " High Street\tAB1 2CD", i, 0, flags});
    }
    list.on_activate = [this](const CSearchResult& entry) { activated.push_back(entry.index); };
    list.on_step_back = [this](int levels) { stepped_back.push_back(levels); };
    list.resize(400, 300);
    list.show();
  }
  void Show(bool activate_single = false) {
    list.Update(state, activate_single);
    QCoreApplication::processEvents();
  }
  CPickListBase& View(CPickListBase::Kind kind) {
    return *static_cast<CPickListBase*>(list.findChildren<QListView*>().at(kind));
  }
  void ClickBox(CPickListBase::Kind kind, int row) {
    QTest::mouseClick(View(kind).viewport(), Qt::LeftButton, {},
                      View(kind).ExpandBox(row).center());
  }
  void Press(Qt::Key key) {
    QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier);
    list.ForwardKey(&event);
  }

  const TestApplication application;
  CUnivState state;
  CPickList list;
  std::vector<int> activated, stepped_back;
};

TEST_F(PickList, KeysMoveTheSelectionAndARepeatedStateLeavesIt) {
  Show();
  EXPECT_EQ(list.GetSelectedIndex(), 0);
  Press(Qt::Key_End);
  Press(Qt::Key_Up);
  Show();
  EXPECT_EQ(list.GetSelectedIndex(), 998);

  state.selected_index = 500;
  Show();
  EXPECT_EQ(list.GetSelectedIndex(), 500);
  const QListView& results = View(CPickListBase::kResults);
  EXPECT_TRUE(results.viewport()->rect().contains(results.visualRect(results.currentIndex())));
  EXPECT_EQ(results.currentIndex().data(Qt::AccessibleTextRole), "500 High Street  AB1 2CD");
}

TEST_F(PickList, ChevronsStepInAndOutUnlessASearchIsUnderWay) {
  Show();
  ClickBox(CPickListBase::kResults, 2);
  ClickBox(CPickListBase::kResults, 1);
  ClickBox(CPickListBase::kLevels, 1);
  ClickBox(CPickListBase::kLevels, 0);
  EXPECT_EQ(list.GetSelectedIndex(), kCurrentLevel);
  Press(Qt::Key_Down);

  state.search_flags = KX_STATE_SEARCHING;
  Show();
  ClickBox(CPickListBase::kResults, 1);
  EXPECT_EQ(list.GetSelectedIndex(), 0);
  EXPECT_THAT(activated, ElementsAre(1));
  EXPECT_THAT(stepped_back, ElementsAre(1, 2));
}

TEST_F(PickList, ALoneEntryIsActivatedWhenAskedFor) {
  Show(true);
  state.pick_list.resize(1);
  Show(false);
  EXPECT_THAT(activated, ElementsAre());
  Show(true);
  state.status_flags = kStatusFinalAddress;
  Show(true);
  EXPECT_THAT(activated, ElementsAre(0));
}

TEST_F(PickList, ANoteIsNoSelection) {
  state.pick_list = {{"No matches", 0, 0, KX_RESULT_WARNING}};
  Show();
  EXPECT_EQ(list.GetSelectedIndex(), kCurrentLevel);
  state.history.pop_back();
  Show();
  EXPECT_EQ(list.GetSelectedIndex(), kNoSelection);
  state = {};
  Show();
  EXPECT_EQ(list.GetSelectedResult(), nullptr);
  EXPECT_TRUE(View(CPickListBase::kLevels).isHidden());
}

TEST(ShortcutMatcher, NeedsAsManyLettersAsTellTheCodesApart) {
  const TestApplication application;
  CShortcutMatcher matcher;
  matcher.SetCandidates({"GBR,Kingdom,GBR", "GBN,Names,GBR", "DEU,Germany,DEU"});
  const auto feed = [&](int key, QEvent::Type type = QEvent::KeyPress) {
    return matcher.Feed(QKeyEvent(type, key, Qt::ControlModifier | Qt::ShiftModifier));
  };
  EXPECT_EQ(feed('G'), CShortcutMatcher::kAmbiguous);
  EXPECT_EQ(feed('G', QEvent::KeyRelease), "");
  EXPECT_EQ(feed('B'), CShortcutMatcher::kAmbiguous);
  EXPECT_EQ(feed('N'), "GBN");
  EXPECT_EQ(feed(Qt::Key_Left), "");
  EXPECT_EQ(feed('D'), "");
  feed(Qt::Key_Shift, QEvent::KeyRelease);
  EXPECT_EQ(feed('D'), "DEU");
  EXPECT_EQ(matcher.Feed(QKeyEvent(QEvent::KeyPress, 'D', Qt::ControlModifier)), "");
}

TEST(SearchEdit, ReportsEveryKeyOfTypingAndShowsItsMark) {
  const TestApplication application;
  CSearchEdit edit;
  int reports = 0;
  QObject::connect(&edit, &QLineEdit::textEdited, [&] { ++reports; });
  for (const Qt::Key key : {Qt::Key_A, Qt::Key_Delete, Qt::Key_Down, Qt::Key_Left}) {
    QTest::keyClick(&edit, key);
  }
  EXPECT_EQ(reports, 2);

  const QColor usual = edit.palette().color(QPalette::Text);
  edit.SetMark();
  EXPECT_NE(edit.palette().color(QPalette::Text), usual);
  edit.ClearMark();
  EXPECT_EQ(edit.palette().color(QPalette::Text), usual);
}

TEST(StatusBar, HasAStopButtonOnlyWhileBusyAndKeepsItsHeight) {
  const TestApplication application;
  KXCStatusBarCtrl bar;
  bool stopped = false;
  bar.on_stop = [&] { stopped = true; };
  EXPECT_EQ(bar.StopButton(), nullptr);
  const int height = bar.sizeHint().height();

  bar.BeginBusy();
  EXPECT_EQ(bar.sizeHint().height(), height);
  static_cast<QPushButton*>(bar.StopButton())->click();
  EXPECT_TRUE(stopped);
  bar.EndBusy();
  EXPECT_EQ(bar.StopButton(), nullptr);
}

TEST(ToolBar, FollowsTheStateAndReportsOnlyTheOperatorsChoice) {
  const TestApplication application;
  constexpr gui::Command kTable[] = {{command::kNewSearch},   {command::kBack},
                                     {command::kTypedown},    {command::kSingleLine},
                                     {command::kKeySearch},   {command::kVerification},
                                     {command::kSelectLayout}};
  QWidget window;
  const gui::Commands commands(&window, kTable, [](int) {});
  KXCToolBar bar(commands, true, false);
  std::vector<std::string> chosen;
  bar.on_data_set = [&](const std::string& code) { chosen.push_back(code); };

  CUnivState state;
  state.data_sets = {"DEU,Germany,DEU", "GBR,United Kingdom,GBR"};
  state.active_country = "gbr";
  bar.UpdateFromState(state);
  auto* box = bar.findChild<QComboBox*>();
  EXPECT_EQ(box->currentText(), "United Kingdom");
  EXPECT_FALSE(bar.actions().contains(commands.Action(command::kTypedown)));
  EXPECT_FALSE(bar.actions().contains(commands.Action(command::kSelectLayout)));

  state.engines = {{"Typedown", KX_ENGINE_TYPEDOWN}};
  bar.UpdateFromState(state);
  EXPECT_TRUE(bar.actions().contains(commands.Action(command::kTypedown)));
  QTest::keyClick(box, Qt::Key_Up);
  EXPECT_THAT(chosen, ElementsAre("DEU"));
}

TEST(OneLine, CopiedLinesAndCellsStandBesideEachOtherWithCommas) {
  const TestApplication application;
  const std::pair<const char*, const char*> cases[] = {
      {"12 High Street\r\nAnytown,\r\n\r\nAB1 2CD\r\n", "12 High Street, Anytown, AB1 2CD| end"},
      {"12 High Street\tAnytown\n", "12 High Street, Anytown| end"},
      {"Rose House\n", "Rose House| end"},
      {" 12", " 12| end"}};
  for (const auto& [copied, expected] : cases) {
    QLineEdit field(" end");
    const zelfind::OneLine one_line{};
    field.setValidator(&one_line);
    field.setCursorPosition(0);
    field.insert(copied);
    EXPECT_EQ(field.text().insert(field.cursorPosition(), u'|').toStdString(), expected);
  }
}

}  // namespace
