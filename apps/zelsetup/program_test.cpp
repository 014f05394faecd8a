// The editor as a whole: its start and end, the tree with its commands, and what reaches the file.
#include <QtTest/qtestkeyboard.h>
#include <QtTest/qtestmouse.h>
#include <signal.h>

#include <QAction>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTimer>
#include <QTreeWidgetItemIterator>
#include <QWhatsThis>

#include "apps/zelsetup/commands.h"
#include "apps/zelsetup/controls/lock_indicators.h"
#include "apps/zelsetup/dialogs/keyword_editor.h"
#include "apps/zelsetup/model/testing/test_editor.h"
#include "apps/zelsetup/pages/address_format.h"
#include "apps/zelsetup/pages/layout_properties.h"
#include "apps/zelsetup/pages/notifications.h"
#include "apps/zelsetup/testing/editor_test.h"
#include "apps/zelsetup/window/cfg_tree.h"
#include "apps/zelsetup/window/help_topics.h"
#include "apps/zelsetup/window/main_frame.h"
#include "gui/framework/paste/forms_extension.h"
#include "gui/framework/qt/start.h"
#include "gui/framework/qt/testing/help_links.h"
#include "platform/desktop/testing/test_display.h"

namespace {

namespace cmd = setup_command;
using gui::Answer;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class SetupProgram : public EditorTest {
 protected:
  // Saved once, so that the default layouts are no news any more.
  void SettleIn() {
    copy_.KeepMappings({"GBR", "DEU"});
    Session([](Administrator& person) { person.Command(cmd::kSave); });
  }

  // Leaves the field for its name open.
  void NewLayout(Administrator& person) {
    WillOperate([](QDialog&) { Administrator::Press("Return"); });
    person.Command(cmd::kNewLayout);
    answers_.asked.clear();
  }

  static void Name(Administrator& person, const std::string& name) {
    ASSERT_NE(qobject_cast<QLineEdit*>(QApplication::focusWidget()), nullptr) << name;
    person.Press("Ctrl+A Backspace");
    person.Type(name.c_str());
    person.Press("Return");
    person.Settle();
  }

  void Close(Administrator& person, Answer answer) {
    answers_.Will(answer);
    person.Command(cmd::kExit);
  }
};

TEST_F(SetupProgram, ALayoutIsMadeArrangedRenamedAndSaved) {
  SettleIn();
  Session([this](Administrator& person) {
    person.Open("United Kingdom");
    NewLayout(person);
    Name(person, "Labels");
    person.Open("United Kingdom/Labels/Address Format");
    EXPECT_EQ(person.Preview(), "12 High Street||||Anytown|AB1 2CD");
    person.Press("F6 Ctrl+End Up Up End Left Del Ctrl+Home Down");
    person.Choose(CFormat::kFixId, "Town");
    EXPECT_EQ(person.Preview(), "12 High Street|Anytown||||AB1 2CD");

    person.Open("United Kingdom/Labels");
    person.Control(CLytProp::kCommentId).setFocus();
    person.Press("Ctrl+A");
    person.Type("For parcels");
    person.Command(cmd::kRenameLayout);
    Name(person, "Tom's labels");
    EXPECT_EQ(person.Control<QLabel>(CLytProp::kNameId).text(), "Tom's labels");
    EXPECT_EQ(person.window.Tree().Shown()->Parent()->child(2), person.window.Tree().Shown());
    person.Press("Ctrl+S");
    for (const char* page : {"User Interface Options", "Dataset Manager", "Notification Options"}) {
      person.Open(page);
    }
    person.Command(cmd::kExit);
    EXPECT_FALSE(person.window.isVisible());
  });

  EXPECT_THAT(answers_.asked, IsEmpty()) << "looking at a page is no edit";
  EXPECT_EQ(copy_.Value("Tom's labels", "GBRComment"), "For parcels");
  EXPECT_THAT(copy_.Text(), testing::Not(testing::ContainsRegex("Labels|New layout|Preview")));
  EXPECT_EQ(copy_.Value("Tom's labels", "GBRAddressLine2"), "W60,L21");
}

TEST_F(SetupProgram, ClosingWithNoLeavesTheFileAsItWas) {
  SettleIn();
  const std::string before = copy_.Text();
  Session([this](Administrator& person) {
    EXPECT_EQ(copy_.Value("KXDefault", "Locked"), "TRUE");
    person.Open("United Kingdom/Orders");
    answers_.Will(Answer::kYes);
    person.Press("Del");
    EXPECT_EQ(person.Selected(), "United Kingdom/< Default >");
    NewLayout(person);
    person.Open("United Kingdom/New layout/Address Format");
    person.Click(CFormat::kInsertId);

    Close(person, Answer::kCancel);
    EXPECT_TRUE(person.window.isVisible());
    Close(person, Answer::kNo);
    EXPECT_FALSE(person.window.isVisible());
  });
  EXPECT_THAT(copy_.ChangesSince(before), IsEmpty());
}

TEST_F(SetupProgram, AFailedSaveKeepsTheWindowAndTheEdits) {
  SettleIn();
  Session([this](Administrator& person) {
    person.Open("United Kingdom/Orders");
    person.Control(CLytProp::kCommentId).setFocus();
    person.Type("Kept");
    const std::string before = copy_.Text();
    {
      const zelsetup::FullDisk full;
      Close(person, Answer::kYes);
    }
    EXPECT_TRUE(person.window.isVisible());
    EXPECT_EQ(copy_.Text(), before);
    EXPECT_THAT(answers_.errors, ElementsAre(HasSubstr("Cannot save settings")));
    answers_.errors.clear();
    Close(person, Answer::kYes);
  });
  EXPECT_EQ(copy_.Value("Orders", "GBRComment"), "Kept");
}

TEST_F(SetupProgram, AfterASaveThePageShowsWhatOthersHaveWritten) {
  SettleIn();
  Session([this](Administrator& person) {
    person.Open("United Kingdom/Orders/Address Format");
    copy_.Set("Orders", "GBRAddressLine1", "W44,O11");
    person.Command(cmd::kSave);
    EXPECT_EQ(person.Selected(), "United Kingdom/Orders/Address Format");
    EXPECT_EQ(person.Configuration().CurrentLayout()->address_lines[0].Value(), "W44,O11");

    person.Open("United Kingdom/Orders");
    person.Control(CLytProp::kCommentId).setFocus();
    person.Type("For");
    copy_.Set("Orders", "GBRAddressLine1", "W45,O11");
    person.Press("Ctrl+S");
    person.Type(" orders");
    EXPECT_EQ(person.Control<QLineEdit>(CLytProp::kCommentId).text(), "For orders");

    person.Open("Layout Manager");
    copy_.Set("Bills", "GBRConfigured", "200");
    copy_.Set("Bills", "GBRAddressLineCount", "1");
    person.Command(cmd::kSave);
    auto& layouts = *person.Page().findChild<QTreeWidget*>();
    EXPECT_EQ(layouts.findItems("Bills", Qt::MatchExactly, 1).size(), 1);
  });
}

TEST_F(SetupProgram, VisitingEverythingChangesNoAddress) {
  const std::string sample = copy_.Text();
  Session([&](Administrator& person) {
    person.Command(cmd::kSave);
    const std::string unvisited = copy_.Text();

    CCfgTree& tree = person.window.Tree();
    int pages = 0;
    for (QTreeWidgetItemIterator item(&tree); *item != nullptr; ++item, ++pages) {
      tree.setCurrentItem(*item);
      QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
      if (!tree.Shown()->IsLayout()) continue;
      answers_.dialogs = {&QDialog::accept, &QDialog::reject};
      person.Control<QPushButton>(CLytProp::kAdvancedId).click();
      person.window.RunCommand(cmd::kKeywordEditor);
    }
    answers_.dialogs = {&QDialog::accept};
    person.Command(cmd::kPopupOptions);
    person.Command(cmd::kSave);

    EXPECT_GT(pages, 200);
    EXPECT_THAT(copy_.ChangesSince(unvisited), IsEmpty());
    const auto addresses = zelsetup::AllAddresses(person.Configuration(), sample);
    EXPECT_GT(addresses.size(), 50u);
    EXPECT_EQ(zelsetup::AllAddresses(person.Configuration(), copy_.Text()), addresses);
  });
}

TEST_F(SetupProgram, NewNamesAreFreeAndTypedOnesAreChecked) {
  copy_.KeepMappings({"GBR"});
  Session([this](Administrator& person) {
    person.Open("United Kingdom/< Default >");
    person.Press("Del F2");
    for (const char* name : {"Copy of Default", "Copy 1 of Default"}) {
      person.Open("United Kingdom/< Default >");
      person.Command(cmd::kCopyLayout);
      EXPECT_EQ(person.Selected(), std::string("United Kingdom/") + name);
    }
    for (const char* name : {"New layout", "New layout 1", "New layout 2"}) {
      NewLayout(person);
      EXPECT_EQ(person.Selected(), std::string("United Kingdom/") + name);
    }

    for (const auto& [name, objection] : {std::pair<std::string, const char*>{"orders", "exists"},
                                          {"Letter", "exists"},
                                          {"a-b", "not valid"},
                                          {"", "not valid"},
                                          {std::string(80, 'x'), "is 79 characters"}}) {
      Name(person, name);
      EXPECT_THAT(std::exchange(answers_.asked, {}), ElementsAre(HasSubstr(objection))) << name;
    }
    // A command waits for the name, and Esc gives the old one back.
    const std::string before = copy_.Text();
    person.Command(cmd::kSave);
    EXPECT_EQ(copy_.Text(), before);
    person.Press("Esc");
    EXPECT_EQ(person.Selected(), "United Kingdom/New layout 2");

    person.Press("F2");
    Name(person, std::string(79, 'x'));
    person.Command(cmd::kCopyLayout);
    person.Command(cmd::kSave);
    EXPECT_EQ(copy_.Value(("Copy of " + std::string(71, 'x')).c_str(), "GBRConfigured"), "200");
  });
}

TEST_F(SetupProgram, TheArrowKeysChooseAFormOfAddress) {
  copy_.KeepMappings({"DEU"});
  Session([this](Administrator& person) {
    person.Open("Germany");
    WillOperate([](QDialog&) { Administrator::Press("Down Return"); });
    person.Command(cmd::kNewLayout);
    ASSERT_EQ(person.Selected(), "Germany/New layout");
    EXPECT_EQ(person.Configuration().CurrentLayout()->variation_index, 1);
  });
}

TEST_F(SetupProgram, CopiesAndRestoredLayoutsHaveNoHotKey) {
  copy_.KeepMappings({"GBR"});
  copy_.Set("Orders", "GBRComment", "Sales");
  Session([](Administrator& person) {
    person.Open("United Kingdom/Orders");
    person.Command(cmd::kCopyLayout);
    person.Open("United Kingdom/Orders");
    person.Command(cmd::kRestoreDefaults);
    person.Command(cmd::kSave);
  });
  EXPECT_EQ(copy_.Value("KXDefault", "HotKey"), "ALT+Q");
  EXPECT_EQ(copy_.Value("Orders", "GBRComment"), "Sales");
  EXPECT_EQ(copy_.Value("Orders", "GBRAddenzaLines"), "0");
  EXPECT_EQ(copy_.Value("Copy of Orders", "GBRComment"), "");
  EXPECT_EQ(copy_.Value("Copy of Orders", "GBRAddressLine3"), "W30,TTown,L21");
}

TEST_F(SetupProgram, KeywordsAreEditedBesideWhatThePageHolds) {
  copy_.KeepMappings({"GBR"});
  Session([this](Administrator& person) {
    person.Open("United Kingdom/Orders");
    person.Control(CLytProp::kCommentId).setFocus();
    person.Type("Typed");
    WillOperate([](QDialog& dialog) {
      auto look_up = [&](const char* keyword) {
        gui::FindControl<QLineEdit>(&dialog, KeyEd::kKeywordId)->setText(keyword);
        return gui::FindControl<QPlainTextEdit>(&dialog, KeyEd::kCurrentValueId)->toPlainText();
      };
      auto set = [&](const char* value) {
        gui::FindControl<QPlainTextEdit>(&dialog, KeyEd::kNewValueId)->setPlainText(value);
        gui::FindControl<QPushButton>(&dialog, KeyEd::kSetId)->click();
      };
      EXPECT_EQ(look_up("a b"), "< invalid keyword >");
      EXPECT_EQ(look_up("Own"), "< not found >");
      set("one\n\nthree");
      EXPECT_EQ(look_up("Comment"), "Typed");
      gui::FindControl<QLineEdit>(&dialog, KeyEd::kKeywordId)->setFocus();
      Administrator::Press("Tab");
      EXPECT_EQ(gui::ControlId(dialog.focusWidget()), KeyEd::kNewValueId);
      set("Set");
      look_up("PasteLine");
      gui::FindControl<QPushButton>(&dialog, KeyEd::kDeleteId)->click();
      Administrator::Press("Esc");
    });
    person.Command(cmd::kKeywordEditor);
    EXPECT_EQ(person.Control<QLineEdit>(CLytProp::kCommentId).text(), "Set");
    person.Command(cmd::kSave);
  });
  EXPECT_EQ(copy_.Value("Orders", "GBROwn"), "one\n\nthree");
  EXPECT_THAT(copy_.Text(), testing::Not(HasSubstr("GBRPasteLine={Tab}")));
}

TEST_F(SetupProgram, IncompleteNotificationsHoldTheirPageWithOneWarning) {
  copy_.KeepMappings({"GBR"});
  copy_.Set("KXDefault", "AutoEmailDiscrepancy", "Yes");
  Session([this](Administrator& person) {
    person.Command(cmd::kNotifications);
    CCfgTree& tree = person.window.Tree();
    QTest::mouseClick(tree.viewport(), Qt::LeftButton, {},
                      tree.visualItemRect(tree.topLevelItem(1)).center());
    person.Settle();
    EXPECT_THAT(answers_.asked, ElementsAre(HasSubstr("all server and email settings")));
    EXPECT_THAT(tree.selectedItems(), ElementsAre(tree.topLevelItem(3)));

    person.Click(CNotifications::kAutoEmail);
    person.Command(cmd::kLayoutManager);
    EXPECT_EQ(gui::ControlId(&person.Page()), page::kLayoutManager);
  });
}

TEST_F(SetupProgram, AFileMayHaveLettersThatTheConfigurationLacks) {
  Session([](Administrator& person) {
    QFileDialog dialog(&person.window);
    dialog.show();
    auto* name = dialog.findChild<QLineEdit*>();
    name->insert("/srv/\u0414\u0430\u043D\u043D\u044B\u0435");
    EXPECT_TRUE(name->text().endsWith(u'\u0435'));
  });
}

TEST_F(SetupProgram, InstalledDataThatCannotBeUsedAreNamedOnce) {
  copy_.Set("KXDefault", "InstalledData", "gbr," ZEL_SAMPLE_DATA "\ndeu,/none");
  Session([this](Administrator& person) {
    EXPECT_THAT(answers_.asked, ElementsAre(HasSubstr("/none/deu: ")));
    EXPECT_EQ(person.Configuration().Reload(), 0);
    EXPECT_EQ(answers_.asked.size(), 1U);
  });
}

TEST_F(SetupProgram, WithoutDataMappingsItOpensOnTheDatasetManager) {
  copy_.SetText("");
  Session([this](Administrator& person) {
    EXPECT_EQ(person.Selected(), "Dataset Manager");
    EXPECT_FALSE(person.window.Action(cmd::kLayoutManager)->isEnabled());
    EXPECT_THAT(answers_.asked, ElementsAre(HasSubstr("Cannot find any configured countries"),
                                            HasSubstr("no data mappings configured")));
  });
}

TEST_F(SetupProgram, AFailedStartSaysWhyAndADeclinedLockSaysNoMore) {
  auto start = [this] { return Administrator::Session(copy_, answers_, [](auto&) { FAIL(); }); };
  copy_.Set("KXDefault", "Locked", "TRUE");
  answers_.Will(Answer::kNo);
  EXPECT_EQ(start(), zelsetup::kGivenUp);
  EXPECT_THAT(answers_.errors, IsEmpty());
  EXPECT_EQ(copy_.Value("KXDefault", "Locked"), "TRUE");

  std::filesystem::remove(copy_.folder.Path("kxwserve.ini"));
  EXPECT_LT(start(), 0);
  EXPECT_THAT(answers_.errors,
              ElementsAre(testing::ContainsRegex("Startup failure.*[Ff]ile.*kxwserve.ini")));
}

TEST_F(SetupProgram, WithServersEachGetsTheNewLayout) {
  zelsetup::ThreeServers servers;
  for (const zelsetup::SampleServer& server : servers) server.copy.KeepMappings({"GBR"});
  Session(SetupInstallation(servers.Start()), [this](Administrator& person) {
    EXPECT_EQ(person.window.Action(cmd::kDatasetManager)->text(), "&Database Information");
    person.Open("United Kingdom");
    NewLayout(person);
    Name(person, "Labels");
    person.Open("United Kingdom/Labels/Address Format");
    person.Choose(CFormat::kFixId, "Town");
    EXPECT_THAT(person.Preview(), testing::StartsWith("Anytown|"));
    Close(person, Answer::kYes);
  });
  for (const zelsetup::SampleServer& server : servers) {
    EXPECT_THAT(server.copy.Value("Labels", "GBRAddressLine1"), HasSubstr(",L21"));
    EXPECT_EQ(server.copy.Value("KXDefault", "Locked"), "FALSE");
  }
}

TEST_F(SetupProgram, ALayoutThatIsJumpedToShowsItsPages) {
  Session([](Administrator& person) {
    person.window.SelectLayout(*person.Configuration().FindDataMap("USN")->GetLayout(0));
    const CCfgTree& tree = person.window.Tree();
    const QRect last_page =
        tree.visualItemRect(tree.Shown()->child(tree.Shown()->childCount() - 1));
    EXPECT_TRUE(tree.viewport()->rect().contains(last_page.center()));
  });
}

TEST_F(SetupProgram, TheStatusBarNamesTheLocksThatAreOn) {
  SettleIn();
  const TestDisplay display(TestDisplay::kBare);
  gui::SetDesktop(desktop::Open());
  Session([&](Administrator& person) {
    const auto* locks = gui::FindControl<QLabel>(&person.window, zelsetup::LockIndicators::kId);
    for (const auto& [key, shown] :
         {std::pair{"Caps_Lock", "CAP"}, {"Num_Lock", "CAP   NUM"}, {"Caps_Lock", "NUM"}}) {
      display.Press(key);
      EXPECT_TRUE(person.Await([&, shown = shown] {
        QTest::keyClick(person.window.windowHandle(), Qt::Key_Shift);
        return locks->text() == shown;
      })) << shown;
    }
  });
  gui::SetDesktop(nullptr);
}

TEST_F(SetupProgram, RemembersItsPlaceAndAdvancedMode) {
  SettleIn();
  const QRect place(20, 30, 740, 520);
  int tree_width = 0;
  Session([&](Administrator& person) {
    person.window.setGeometry(place);
    person.Command(cmd::kAdvancedMode);
    tree_width = person.window.Tree().width();
    person.Command(cmd::kExit);
  });
  Session([&](Administrator& person) {
    EXPECT_EQ(person.window.geometry(), place);
    EXPECT_EQ(person.window.Tree().width(), tree_width);
    EXPECT_TRUE(person.window.AdvancedMode());
  });
  EXPECT_THAT(application_.user.Settings(), testing::Not(HasSubstr("[Settings]")));
}

TEST_F(SetupProgram, WhatsThisOpensTheHelpOfAnyControl) {
  copy_.KeepMappings({"GBR"});
  Session([this](Administrator& person) {
    zelsetup::ContextHelp& help = person.window.Help();
    person.Open("United Kingdom/Orders/Address Format");
    person.Press("F1");
    EXPECT_EQ(help.CurrentPage(), "");
    const std::string preview = person.Preview();
    person.Press("Shift+F1");
    QTest::mouseClick(&person.Control(CFormat::kDeleteId), Qt::LeftButton);
    EXPECT_EQ(help.CurrentPage(), "address_format.md");
    EXPECT_EQ(person.Preview(), preview) << "the click was not for the button";
    EXPECT_FALSE(QWhatsThis::inWhatsThisMode());

    person.Open("United Kingdom/Orders");
    WillOperate([&](QDialog& dialog) {
      Administrator::Press("Shift+F1 Return");
      EXPECT_EQ(help.CurrentPage(), "keyword_editor.md");
      dialog.reject();
    });
    person.Command(cmd::kKeywordEditor);
  });

  EXPECT_THAT(BrokenHelpLinks(":/zelsetup/help", zelsetup::kHelpTopics), IsEmpty());
}

class SetupProcess : public testing::Test {
 protected:
  SetupProcess() {
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    installation_.KeepMappings({"GBR"});
  }
  bool IsLocked() const { return installation_.Value("KXDefault", "Locked") == "TRUE"; }

  const TestUser user_;
  const SetupInstallation installation_;
};

TEST_F(SetupProcess, ASignalTakesItsLockAndEndsIt) {
  TestProcess editor(installation_.Command());
  ASSERT_TRUE(Eventually([this] { return IsLocked(); }));
  editor.Signal(SIGTERM);
  EXPECT_EQ(editor.Wait(), 0);
  EXPECT_FALSE(IsLocked());
}

// Here the program runs inside the test, which can so make an edit.
TEST_F(SetupProcess, ASignalTakesItsLockButDropsNoEditsUnasked) {
  ScriptedAnswers answers;
  answers.answers.push_back([this] {
    EXPECT_FALSE(IsLocked());
    return Answer::kCancel;
  });
  answers.Will(Answer::kNo);
  const auto work = [&](Administrator& person) {
    bool& shows_menu = person.Configuration().options.show_menu;
    shows_menu = !shows_menu;
    QTimer::singleShot(0, &person.window, [&] {
      raise(SIGTERM);
      EXPECT_TRUE(Administrator::Await([&] { return answers.answers.size() == 1 && IsLocked(); }));
      raise(SIGTERM);
    });
    gui::RunEventLoop();
  };
  const auto program = [&] { return Administrator::Session(installation_, answers, work); };
  EXPECT_EQ(gui::RunProgram("zelsetup", program), 0);
  EXPECT_THAT(answers.asked, testing::Each(HasSubstr("save changes before exiting")));
  EXPECT_FALSE(IsLocked());
}

}  // namespace
