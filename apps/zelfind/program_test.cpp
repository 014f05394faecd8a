// The whole program on the sample installation, without a screen.
#include <gmock/gmock.h>

#include <QtTest/qtestkeyboard.h>
#include <QtTest/qtestmouse.h>
#include <QClipboard>
#include <QInputMethodEvent>
#include <QLabel>
#include <QListWidget>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QSpinBox>
#include <QThread>
#include <QTimer>
#include <QTreeWidget>

#include "apps/zelfind/commands.h"
#include "apps/zelfind/testing/operator.h"
#include "apps/zelfind/ui_settings.h"
#include "apps/zelfind/window/type_ahead.h"
#include "apps/zelfind/window/wording.h"
#include "apps/zelfind/window/zim_dialog.h"
#include "engine/transport/testing/test_port.h"
#include "gui/framework/base/user_store.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/testing/help_links.h"
#include "gui/framework/qt/testing/scripted_answers.h"
#include "gui/framework/qt/testing/test_application.h"
#include "gui/framework/windows/message_box.h"
#include "samples/testing/running_server.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

// Operator::Address() gives an address as one string with '|' between its lines. The tests compare
// against this form of the default layout.
constexpr char kHighStreet[] = "12 High Street|Anytown|AB1 2CD";

// Finds a widget by its accessible name among all descendants and returns the first that matches.
// The result is dereferenced without a check, so the window must have a widget of that name.
const QWidget* WidgetNamed(const QWidget& window, const std::string& name) {
  const QList<QWidget*> widgets = window.findChildren<QWidget*>();
  return *std::ranges::find(widgets, QString::fromStdString(name), &QWidget::accessibleName);
}

// Fixture for the tests that run the program. The members are built in the order they are
// declared, so the application exists before the scripted answers and outlives them. Both last for
// the whole test, so several sessions in one test share the user's store and the list of questions
// asked.
class Program : public testing::Test {
 protected:
  // Runs the program, which is to end without a complaint.
  void Session(const TestInstallation& installation, const std::function<void(Operator&)>& work,
               const std::vector<std::string>& options = {}) {
    // A status of 0 is demanded here. Tests that expect another status or a complaint at the end
    // call Operator::Session directly.
    EXPECT_EQ(Operator::Session(
                  installation,
                  [&](Operator& person) {
                    // From here on the program's complaints are collected in answers_.errors. A
                    // test that expects one during its work must take it out again, or the check
                    // below fails.
                    answers_.TakeErrors();
                    work(person);
                  },
                  options),
              0);
    // Checked after the session has ended, so that a complaint made while closing counts as well.
    EXPECT_THAT(answers_.errors, IsEmpty());
  }

  // Needs an empty search and the engine that Ctrl+T selects; callers press Ctrl+N or Ctrl+T first
  // where something else may be left. If the selected entry still shows the postcode, Return steps
  // into it. Otherwise "12" can be searched for at once, and the last Return takes the address.
  static void FindHighStreet(Operator& person) {
    person.Search("AB1 2CD");
    if (person.Selected().find("AB1") != std::string::npos) person.Press("Return");
    person.Search("12");
    person.Press("Return");
  }

  TestApplication application_;
  ScriptedAnswers answers_;
};

// Covers the pause after a key, the search itself and the step back in one session.
TEST_F(Program, FindsAnAddressKeyByKeyAndStepsBack) {
  Session(TestInstallation(), [](Operator& person) {
    EXPECT_EQ(person.Title(), "Orvo Zim - United Kingdom - < Default >");
    person.Type("AB1 2CD");
    // Type returns while the pause is still running, whereas Search comes back with the list in
    // place. That makes this moment observable.
    EXPECT_TRUE(person.window.AwaitsPause());
    EXPECT_FALSE(person.window.IsBusy()) << "nothing is searched for before the pause";
    // Drops the text that is still waiting, so that FindHighStreet begins with an empty field.
    person.Press("Ctrl+N");

    FindHighStreet(person);
    EXPECT_EQ(person.Address(), kHighStreet);
    EXPECT_EQ(person.Button(), "&Accept");

    // One step back gives up the address and restores the text that led to it, "12", not the
    // postcode from the step before.
    person.Press("Ctrl+Z");
    EXPECT_EQ(person.Address(), "");
    EXPECT_EQ(person.SearchText(), "12");
    EXPECT_TRUE(person.IsReadyForTyping());
  });
}

// Uses the mouse for both lists: a row of the pick list steps in, a row of the steps taken goes
// back to that step.
TEST_F(Program, ADoubleClickStepsInAndOutAndTabLeadsIntoTheAddress) {
  Session(TestInstallation(), [](Operator& person) {
    const auto double_click = [&](const char* list, int row) {
      const auto& view = dynamic_cast<const QListView&>(*WidgetNamed(person.window, list));
      // visualRect is in the coordinates of the viewport, so the click below has to go to the
      // viewport and not to the list itself.
      const QPoint place = view.visualRect(view.model()->index(row, 0)).center();
      QTest::mouseDClick(view.viewport(), Qt::LeftButton, {}, place);
      // The click does not pass through Operator, so the wait for the engine has to be made here.
      person.AwaitRest();
    };
    person.Search("anyt");
    double_click("Pick list", 0);
    person.Search("high");
    double_click("Pick list", 0);
    EXPECT_THAT(person.Selected(), HasSubstr("1 ... 15"));
    // The first row stands for the first step. Both steps are undone at once, and the text is
    // "anyt" again, not "high".
    double_click("Steps taken", 0);
    EXPECT_EQ(person.SearchText(), "anyt");

    person.Press("Ctrl+N");
    FindHighStreet(person);
    // A found address has the focus in its first line, so one Tab leads to the second.
    person.Press("Tab");
    EXPECT_EQ(person.window.focusWidget()->accessibleName(), "Address line 2");
  });
}

// The long delay makes sure that each Return arrives before the pause is over. The result must be
// the same as after the pause.
TEST_F(Program, EnterBeforeThePauseDoesWhatItDoesAMomentLater) {
  Session(TestInstallation("TDSearchDelay=1000\nUIDatabase=DEU\n"), [](Operator& person) {
    for (const char* text : {"05999", "haupt", "1"}) {
      person.Type(text);
      person.Press("Return");
    }
    EXPECT_THAT(person.Address(), HasSubstr("Hauptstraße 1|"));

    // All keys of a search may come at once, when the machine was busy. The last Enter accepts.
    const auto type_at_once = [&](const char* text) {
      person.Press("Ctrl+N");
      QTest::keyClicks(person.window.focusWidget(), text);
      // Neither Return waits for an answer, so the second is already queued when the first one's
      // result arrives.
      for (int i = 0; i < 2; ++i) QTest::keyClick(person.window.focusWidget(), Qt::Key_Return);
      person.AwaitRest();
      QCoreApplication::processEvents();
    };
    // This postcode leads to a list, as the three texts above show. The first Return may open it,
    // but the second must not choose from it.
    type_at_once("05999");
    EXPECT_EQ(person.Address(), "") << "chosen from a list that nobody has seen";
    // Here the first Return leads straight to one address, so the second accepts it. There is no
    // program to type into, hence the warning, and the address stays.
    type_at_once("05997");
    EXPECT_THAT(person.Address(), HasSubstr("Hauptstraße 1|"));
    EXPECT_THAT(person.Status(), HasSubstr("no suitable target"));
  });
}

// Coming up by the hot key keeps what the last visit left, but the first letter typed replaces it.
// A key that moves the cursor first keeps it for editing.
TEST_F(Program, TheFirstLetterOfAVisitBeginsANewSearch) {
  Session(TestInstallation(), [](Operator& person) {
    // Three kinds of remains: a found address, a search in progress and a search for "99" ended by
    // Ctrl+Return.
    const std::function<void()> earlier_visits[] = {
        [&] { FindHighStreet(person); },
        [&] { person.Search("anyt"); },
        [&] {
          person.Search("99");
          person.Press("Ctrl+Return");
        },
    };
    for (const auto& earlier_visit : earlier_visits) {
      person.Press("Ctrl+N");
      earlier_visit();
      // The remains may be in the address or in the search field. Joining the two compares both,
      // whichever is filled.
      const std::string left = person.Address() + person.SearchText();
      person.window.Restore(gui::PopupReason::kHotKey);
      person.AwaitRest();
      EXPECT_EQ(person.Address() + person.SearchText(), left);

      // The three letters come without a wait. The first begins the new search, and the other two
      // must land in the same field behind it.
      QTest::keyClicks(person.window.focusWidget(), "AB2");
      EXPECT_TRUE(Operator::Await([&] { return person.SearchText() == "AB2"; })) << left;
      person.AwaitRest();
      // The address is included to show that nothing of the earlier visit is left beside the new
      // text.
      EXPECT_EQ(person.SearchText() + person.Address(), "AB2");
    }

    // Letters may also be pasted, or composed of several keys.
    const std::function<void(QWidget&)> other_ways[] = {
        [](QWidget& focus) {
          // A paste arrives as Ctrl+V, not as a letter, and yet has to begin a new search.
          QGuiApplication::clipboard()->setText("AB2");
          QTest::keyClick(&focus, Qt::Key_V, Qt::ControlModifier);
        },
        [](QWidget& focus) {
          // Composed text arrives as an input method event without a key press, so handling key
          // events alone would miss it. The letters "B2" then follow as ordinary keys.
          QInputMethodEvent composed;
          composed.setCommitString("A");
          QCoreApplication::sendEvent(&focus, &composed);
          QTest::keyClicks(&focus, "B2");
        },
    };
    for (const auto& type : other_ways) {
      person.Press("Ctrl+N");
      FindHighStreet(person);
      person.window.Restore(gui::PopupReason::kHotKey);
      person.AwaitRest();
      type(*person.window.focusWidget());
      EXPECT_TRUE(Operator::Await([&] { return person.SearchText() == "AB2"; }));
      person.AwaitRest();
    }

    // Who moves first goes on with what is there.
    person.window.Restore(gui::PopupReason::kHotKey);
    // The field still holds "AB2" from the last pass. Right gives up the replacing, so " 4JE" is
    // added to it and the text becomes "AB2 4JE".
    person.AwaitRest();
    person.Press("Right");
    person.Search(" 4JE");
    EXPECT_EQ(person.SearchText(), "AB2 4JE");
  });
}

// A text that found nothing is replaced by the next letter instead of being continued to
// "zzzzsample bakery". This holds for both engines tried.
TEST_F(Program, WhatIsTypedBehindASearchWithoutResultIsTheNextSearch) {
  Session(TestInstallation(), [](Operator& person) {
    for (const char* engine : {"Ctrl+T", "Ctrl+S"}) {
      person.Press(engine);
      person.Type("zzzz");
      person.Press("Return");
      person.Type("sample bakery, anytown");
      EXPECT_EQ(person.SearchText(), "sample bakery, anytown") << engine;
    }
    // The last pass left the engine of Ctrl+S active with the whole text in the field, so one
    // Return is enough to search for it.
    person.Press("Return");
    EXPECT_TRUE(Operator::Await([&] { return !person.Address().empty(); }));
    EXPECT_THAT(person.Address(), HasSubstr("Sample Bakery"));
  });
}

// No answer of the engine comes between these keys, as when its server is far away.
TEST_F(Program, KeysThatOutrunTheEngineAreNotLost) {
  // The long delay keeps the pause from starting a search; the Return keys have to do it.
  Session(TestInstallation("TDSearchDelay=1000\n"), [](Operator& person) {
    // Sends three texts, each with its Return, straight to the focused widget without waiting in
    // between. "too much" comes after the last Return and belongs to no list, so it must not end
    // up in the address.
    const auto find = [&](const char* number) {
      for (const char* text : {"anytown", "high street", number}) {
        QTest::keyClicks(person.window.focusWidget(), text);
        QTest::keyClick(person.window.focusWidget(), Qt::Key_Return);
      }
      QTest::keyClicks(person.window.focusWidget(), "too much");
      // The result of the wait is not checked here, because the comparison after each call reports
      // a wrong address with its text.
      Operator::Await([&] { return person.Address().starts_with(number + std::string(" High")); });
      person.AwaitRest();
    };
    find("12");
    EXPECT_EQ(person.Address(), kHighStreet);

    // The address that was given up is still on show: it is neither accepted nor typed into.
    QTest::keyClick(person.window.focusWidget(), Qt::Key_N, Qt::ControlModifier);
    // Accepting the old address would fail for lack of a target and leave "Unable to paste" in the
    // status. Its absence shows that this Return did not accept it.
    QTest::keyClick(person.window.focusWidget(), Qt::Key_Return);
    EXPECT_THAT(person.Status(), testing::Not(HasSubstr("Unable to paste")));
    find("14");
    EXPECT_EQ(person.Address(), "14 High Street|Anytown|AB1 2CD");

    // The first list was waited for, the step into it is not.
    person.Press("Ctrl+N");
    person.Search("anytown");
    // The empty text sends a Return alone, which steps into the list that Search has already
    // waited for. The other two texts follow without a wait.
    for (const char* text : {"", "high street", "12"}) {
      QTest::keyClicks(person.window.focusWidget(), text);
      QTest::keyClick(person.window.focusWidget(), Qt::Key_Return);
    }
    Operator::Await([&] { return !person.Address().empty(); });
    EXPECT_EQ(person.Address(), kHighStreet) << person.SearchText();
  });
}

// Letters typed right after the change to another engine belong to that engine. They must not
// start the pause of the engine before it.
TEST_F(Program, ALineThatIsBegunBeforeItsEngineIsThereWaitsForEnter) {
  Session(TestInstallation(), [](Operator& person) {
    QTest::keyClick(person.window.focusWidget(), Qt::Key_F, Qt::ControlModifier);
    QTest::keyClicks(person.window.focusWidget(), "7 Station");
    person.AwaitRest();
    // No pause is running although letters were typed: this engine searches on Enter, as the
    // button says.
    EXPECT_FALSE(person.window.AwaitsPause());
    EXPECT_EQ(person.SearchText(), "7 Station");
    EXPECT_EQ(person.Button(), "Search");

    person.Press("Ctrl+T");
    QTest::keyClick(person.window.focusWidget(), Qt::Key_F, Qt::ControlModifier);
    // "7 Station" has not been searched for yet, so it is continued and not replaced. Together the
    // parts make "7 Station Rd, Anytown, AB1 3EF"; the address with its number 7 proves that both
    // arrived.
    QTest::keyClicks(person.window.focusWidget(), " Rd, Anytown, AB1 3EF");
    QTest::keyClick(person.window.focusWidget(), Qt::Key_Return);
    Operator::Await([&] { return !person.Address().empty(); });
    EXPECT_EQ(person.Address(), "7 Station Road|Anytown|AB1 3EF") << person.SearchText();
  });
}

// The text returns so that another engine can try it unchanged. As it has been searched for once,
// the next letter replaces it.
TEST_F(Program, AnotherEngineBringsBackTheTextOfTheLastSearchUntilTheNextLetter) {
  Session(TestInstallation(), [](Operator& person) {
    person.Press("Ctrl+S");
    person.Type("zzzz");
    person.Press("Return");
    person.Press("Ctrl+F");
    EXPECT_EQ(person.SearchText(), "zzzz");
    person.Type("7 station road, anytown");
    EXPECT_EQ(person.SearchText(), "7 station road, anytown");
  });
}

// Changing the engine or the data would drop the operator's edits, so the program asks first. No
// leaves everything as it was, Yes gives the address up.
TEST_F(Program, AnAddressThatWasChangedIsNotLeftUnasked) {
  Session(TestInstallation(), [this](Operator& person) {
    const std::vector<const char*> other_engine = {"Ctrl+S"},
                                   other_data = {"Ctrl+Shift+F", "Ctrl+Shift+R"};
    for (const auto& way : {other_engine, other_data}) {
      // The first pass ends with the engine of Ctrl+S, but FindHighStreet needs the one of Ctrl+T.
      person.Press("Ctrl+T");
      person.Press("Ctrl+N");
      FindHighStreet(person);
      // Selects the first line to its end, so that the typing replaces that line and leaves the
      // other two.
      person.Press("Shift+End");
      person.Type("Rose Cottage");
      const std::string changed = person.Address(), title = person.Title();
      EXPECT_EQ(changed, "Rose Cottage|Anytown|AB1 2CD");

      answers_.Will(gui::Answer::kNo);
      for (const char* key : way) person.Press(key);
      EXPECT_EQ(person.Address(), changed);
      // The title names the data, so this shows that No has kept the data as well.
      EXPECT_EQ(person.Title(), title);
      answers_.Will(gui::Answer::kYes);
      for (const char* key : way) person.Press(key);
      EXPECT_EQ(person.Address(), "");
      // After Yes the search begins again with its first text, the postcode, and not with the "12"
      // that was typed last.
      EXPECT_EQ(person.SearchText(), "AB1 2CD");
    }
    // Two ways with one No and one Yes each make four questions. The second key of the data's way
    // must not ask again.
    EXPECT_EQ(answers_.asked.size(), 4);
  });
}

// The question must not be answered by someone who is still typing. It takes the real message box
// to show this, as scripted answers would bypass its keys.
TEST_F(Program, ALetterThatIsTypedOnDoesNotGiveUpAChangedAddress) {
  Session(TestInstallation(), [](Operator& person) {
    FindHighStreet(person);
    person.Type("Flat 3, ");
    const std::string changed = person.Address();
    // Without a respondent the question comes up as a real window.
    gui::SetRespondent(nullptr);
    // Set up before the key is pressed, because Ctrl+S does not return while the question is open.
    // The timer fires inside the event loop of that window.
    QTimer::singleShot(0, &person.window, [] {
      ASSERT_TRUE(Operator::Await([] { return QApplication::activeModalWidget() != nullptr; }));
      QTest::keyClicks(QApplication::activeModalWidget()->focusWidget(), "york");
      // "york" begins with the letter of Yes. Waiting twice the time to look shows that the box
      // does not act on it later either.
      QTest::qWait(2 * zelfind::kTimeToLook);
      ASSERT_NE(QApplication::activeModalWidget(), nullptr) << "the letters have answered";
      // After that time Return counts as an answer. It takes the default, which keeps the changed
      // address.
      QTest::keyClick(QApplication::activeModalWidget()->focusWidget(), Qt::Key_Return);
    });
    person.Press("Ctrl+S");
    EXPECT_EQ(person.Address(), changed);
  });
}

// A paste with letters outside the supported ones leaves the field empty, and the message names
// the text. The message may come after the key has been handled, so it is waited for.
TEST_F(Program, LettersThatNoAddressHasAreNotSearchedFor) {
  Session(TestInstallation(), [this](Operator& person) {
    QApplication::clipboard()->setText("Αθήνα");
    person.Press("Ctrl+V");
    EXPECT_EQ(person.SearchText(), "");
    EXPECT_TRUE(Operator::Await([this] { return !answers_.asked.empty(); }));
    EXPECT_THAT(answers_.asked, ElementsAre(HasSubstr("'Αθήνα' has letters")));
  });
}

// Keys typed behind Enter are kept for the list that the search brings up. If the search finds
// nothing, they are dropped.
TEST_F(Program, WhatIsTypedBehindALineIsForItsList) {
  Session(TestInstallation(), [](Operator& person) {
    // Type and Operator's other calls would hide the overlap, so Return and "12" go directly to
    // the widget, with no wait between them.
    auto type_ahead = [&](const char* line) {
      person.Type(line);
      QTest::keyClick(person.window.focusWidget(), Qt::Key_Return);
      QTest::keyClicks(person.window.focusWidget(), "12");
    };
    person.Press("Ctrl+S");
    type_ahead("high street, anytown");
    // The list has come and the kept "12" has become its search text.
    EXPECT_TRUE(Operator::Await([&] { return person.SearchText() == "12"; }));
    person.AwaitRest();
    person.Press("Ctrl+N");

    // Where there is no list it is for nothing.
    type_ahead("zzzz");
    person.AwaitRest();
    person.AwaitRest();
    EXPECT_EQ(person.SearchText(), "");
  });
}

// An engine that answers between two keys shows the address when its operator still types for a
// list.
TEST_F(Program, KeysForAListThatNeverCameDoNotChangeTheAddress) {
  Session(TestInstallation(), [](Operator& person) {
    // Measures the time since the last Return. Within kTimeToLook the program takes keys as typed
    // before the operator saw the address.
    QElapsedTimer since_enter;
    for (const char* text : {"anytown", "high street", "12"}) {
      person.Search(text);
      // Started before the key is sent, so it never shows less time than has passed since the
      // program handled the Return. A value below the limit proves that the keys came early
      // enough.
      since_enter.start();
      person.Press("Return");
    }
    ASSERT_EQ(person.Address(), kHighStreet);
    // Neither the letters may change the address nor may Return try to accept it, which would put
    // a warning in the status.
    QTest::keyClicks(person.window.focusWidget(), "12");
    QTest::keyClick(person.window.focusWidget(), Qt::Key_Return);
    if (since_enter.elapsed() >= zelfind::kTimeToLook) GTEST_SKIP() << "the machine is too busy";
    person.AwaitRest();
    EXPECT_EQ(person.Address(), kHighStreet);
    EXPECT_THAT(person.Status(), testing::Not(HasSubstr("Unable to paste")));

    // Once the time to look is over, typing is meant for the address again and goes in at its
    // start.
    person.Type("Flat 1, ");
    EXPECT_EQ(person.Address(), "Flat 1, " + std::string(kHighStreet));
  });
}

// An early Enter may choose an entry only if its name settles the choice. The test hands the
// window a state of its own making, so that both lists differ in nothing but the second entry.
TEST_F(Program, EnterBeforeThePauseChoosesNoneOfTwoEntriesWithOneName) {
  Session(TestInstallation("TDSearchDelay=1000\n"), [](Operator& person) {
    // The part before the tab is the entry's name. The first pass has "12 High Street" twice with
    // different postcodes, the second has "12 High Street West", which is another name.
    for (const char* second : {"12 High Street\tAB9 9ZZ", "12 High Street West\tAB9 9ZZ"}) {
      CUnivState state;
      state.prompts = {{"Enter street"}};
      state.search_flags = KX_STATE_REFINING;
      // Agrees with the text typed below except for nothing, so the window takes this state as the
      // answer to its own search.
      state.search_text = "12 high street";
      state.pick_list = {{"12 High Street\tAB1 2CD", 0, 0, KX_RESULT_FULL_ADDRESS},
                         {second, 1, 0, KX_RESULT_FULL_ADDRESS}};
      state.selected_index = 0;
      person.Type("12 high street");
      QTest::keyClick(person.window.focusWidget(), Qt::Key_Return);
      person.window.OnStateChanged(state);
      // Read at once: if the waiting Enter has chosen the entry, the window is already busy with
      // the step.
      const bool has_chosen = person.window.IsBusy();
      // First pass: both names are equal, so nothing is chosen. Second pass: the names differ, so
      // the first entry is chosen.
      EXPECT_EQ(has_chosen, state.pick_list[1].MainText() != "12 High Street") << second;
      // What follows was meant for the next list.
      QTest::keyClicks(person.window.focusWidget(), "flat 2");
      // After a choice the field is empty and "flat 2" waits for the next list. Without a choice
      // the typed search stays, and "flat 2" must not be added to it.
      EXPECT_EQ(person.SearchText(), has_chosen ? "" : "12 high street");
      person.Press("Ctrl+N");
    }
  });
}

// The text is typed before the engine is changed, so each pass also shows that the change keeps
// it. Three different kinds of text lead to the same address.
TEST_F(Program, EveryEngineFindsItsAddressAndKeepsTheText) {
  Session(TestInstallation(), [](Operator& person) {
    const std::pair<const char*, const char*> searches[] = {
        {"Ctrl+S", "7 station road, anytown"},
        {"Ctrl+F", "7 Staton Rd, Anytown, AB1 3EF"},
        {"Ctrl+K", "01632 960107"}};
    for (const auto& [engine, text] : searches) {
      person.Press("Ctrl+N");
      person.Type(text);
      person.Press(engine);
      EXPECT_EQ(person.SearchText(), text);
      EXPECT_EQ(person.Button(), "Search");
      person.Press("Return");
      // Some searches give the address directly, others a list first. In that case a second Return
      // takes the selected entry.
      if (person.Address().empty()) person.Press("Return");
      EXPECT_EQ(person.Address(), "7 Station Road|Anytown|AB1 3EF")
          << engine << ": " << person.Status();
    }
  });
}

// Moving through the list of layouts changes the example at once; only the way the dialog is
// closed decides about the address.
TEST_F(Program, TheLayoutDialogPreviewsAndCancelBringsTheLayoutBack) {
  Session(TestInstallation(), [this](Operator& person) {
    FindHighStreet(person);
    // Escape has to come first. The second pass then finds "< Default >" selected again, which
    // shows that the preview was undone.
    for (const Qt::Key end : {Qt::Key_Escape, Qt::Key_Return}) {
      // The handler is queued before the key, because the dialog runs it when it opens.
      answers_.dialogs.push_back([end](QDialog& dialog) {
        auto* list = gui::FindControl<QListWidget>(&dialog, control::kLayoutList);
        auto* preview = gui::FindControl<QPlainTextEdit>(&dialog, control::kExampleAddress);
        EXPECT_EQ(list->currentItem()->text(), "< Default >");
        EXPECT_TRUE(preview->toPlainText().contains(u'\n'));

        list->setCurrentItem(list->findItems("One line", Qt::MatchExactly).at(0));
        const QString first = preview->toPlainText();
        EXPECT_TRUE(first.contains(", ") && !first.contains(u'\n'));
        // Right moves on to another example in the same layout.
        QTest::keyClick(list, Qt::Key_Right);
        EXPECT_NE(preview->toPlainText(), first);
        QTest::keyClick(list, end);
      });
      // An Enter may follow at once, so nothing is waited for.
      QTest::keyClick(person.window.focusWidget(), Qt::Key_L, Qt::ControlModifier);
      EXPECT_EQ(person.Address(),
                end == Qt::Key_Escape ? kHighStreet : "12 High Street, Anytown, AB1 2CD");
    }

    answers_.dialogs.push_back([](QDialog& dialog) {
      const auto* list = gui::FindControl<QTreeWidget>(&dialog, control::kRawElementList);
      // The second column holds the values, and the postcode must be there exactly once.
      EXPECT_EQ(list->findItems("AB1 2CD", Qt::MatchExactly, 1).size(), 1);
      dialog.accept();
    });
    person.Command("&Raw Elements");
  });
}

// Typing into another program needs a target, while a layout that delivers to the clipboard does
// not. The same Return fails in the first case and succeeds in the second.
TEST_F(Program, WithoutATargetOnlyKeysFailAndTheAddressStays) {
  Session(TestInstallation(), [this](Operator& person) {
    FindHighStreet(person);
    person.Press("Return");
    EXPECT_EQ(person.Address(), kHighStreet);
    EXPECT_THAT(person.Status(), HasSubstr("no suitable target"));
    EXPECT_TRUE(person.window.IsUp());
    // Lets the window lay itself out, so that the banner's width is the final one.
    QCoreApplication::processEvents();
    // The banner carries its text as its accessible name, so the status finds it.
    const QWidget* banner = WidgetNamed(person.window, person.Status());
    // The width must hold the whole text, plus nine tenths of a line and three characters for what
    // stands beside it.
    EXPECT_GE(banner->width(), banner->fontMetrics().horizontalAdvance(banner->accessibleName()) +
                                   gui::Lines(banner, 0.9) + gui::Characters(banner, 3))
        << "the warning is cut";

    answers_.dialogs.push_back([](QDialog& dialog) {
      // Typing in the list selects the entry that begins with these letters, "One line".
      QTest::keyClicks(dialog.focusWidget(), "One");
      dialog.accept();
    });
    person.Command("&Select Layout");
    person.Press("End");
    person.Type(" UK");
    person.Press("Return");
    // The edited text is delivered, not the one the engine formatted, and it ends with a line
    // break. The window then closes.
    EXPECT_EQ(QApplication::clipboard()->text().toStdString(),
              "12 High Street, Anytown, AB1 2CD UK\n");
    EXPECT_FALSE(person.window.IsUp());
  });
}

TEST_F(Program, AnAddressThatCannotBeWrittenStaysAndTheMessageNamesItsFile) {
  const TestInstallation installation;
  std::string settings = installation.folder.Read("kxwserve.ini");
  // Inserted in front of the line break before HotKey, so the new setting gets a line of its own.
  // The folder in the path does not exist, so writing must fail.
  settings.insert(settings.find("\nHotKey="), "\nPasteMode=File /nowhere/orders.txt");
  installation.folder.Write("kxwserve.ini", settings);
  Session(installation, [this](Operator& person) {
    FindHighStreet(person);
    person.Press("Return");
    // Takes the expected complaint out of the list, because Session demands an empty one at the
    // end.
    EXPECT_THAT(std::exchange(answers_.errors, {}), ElementsAre(HasSubstr("/nowhere/orders.txt")));
    EXPECT_EQ(person.Address(), kHighStreet);
  });
}

// Four sessions on one installation: the first makes the choices, the second checks them, the
// third runs without the chosen data, and the last shows that nothing was forgotten.
TEST_F(Program, RemembersTheUsersChoices) {
  const TestInstallation installation;
  auto threshold = [](QDialog& dialog) {
    return gui::FindControl<QSpinBox>(&dialog, control::kThreshold);
  };
  Session(installation, [&](Operator& person) {
    answers_.dialogs.push_back([&](QDialog& dialog) {
      // One above the limit of 750. The first accept() is refused with the message and the dialog
      // stays open, so the second value can still be entered.
      threshold(dialog)->setValue(751);
      dialog.accept();
      EXPECT_EQ(answers_.asked.back(), "Please enter an integer between 5 and 750.");
      threshold(dialog)->setValue(60);
      dialog.accept();
    });
    person.Press("Ctrl+S");
    person.Command("&Menu");
    person.Press("Ctrl+Shift+F");
    person.Command("&Options");
  });

  // Each choice has its sign here: France in the title, "Search" on the button for the engine, no
  // menu bar, and the threshold of 60.
  Session(installation, [&](Operator& person) {
    EXPECT_THAT(person.Title(), HasSubstr("France"));
    EXPECT_EQ(person.Button(), "Search");
    EXPECT_FALSE(person.window.menuBar()->isVisible());
    answers_.dialogs.push_back([&](QDialog& dialog) {
      EXPECT_EQ(threshold(dialog)->value(), 60);
      dialog.reject();
    });
    person.Command("&Options");

    // Another copy ends meanwhile, and this one has not touched the menu.
    const auto show_menu = [](KXIni& store) {
      return KXIniSetStr(store, "zelfind\\UserIni\\KXDefault", "UIShowMenu", "Yes");
    };
    // Written to the store while this session runs with the menu hidden. At its end the session
    // must save no more than its own changes, or it would overwrite this Yes; the last session
    // checks that.
    EXPECT_EQ(gui::ChangeUserStore(show_menu), 0);
  });
  // The data may be away for a day.
  const std::string all = installation.folder.Read("kxwserve.ini");
  std::string without_france = all;
  // "+frx," has five characters, so "/nowhere" goes in front of the path of the French data and
  // makes it point to nothing.
  without_france.replace(all.find("+frx,") + 5, 0, "/nowhere");
  installation.folder.Write("kxwserve.ini", without_france);
  Session(installation,
          [](Operator& person) { EXPECT_THAT(person.Title(), Not(HasSubstr("France"))); });
  EXPECT_THAT(answers_.asked.back(), HasSubstr("The data 'FRX'"));
  // With the data back, France is active again: the other data used meanwhile was not saved as the
  // user's choice.
  installation.folder.Write("kxwserve.ini", all);
  Session(installation, [](Operator& person) {
    EXPECT_THAT(person.Title(), HasSubstr("France"));
    EXPECT_TRUE(person.window.menuBar()->isVisible());
  });
}

TEST_F(Program, WorksWhenItCannotSaveAndSaysSoAtTheEnd) {
  // A file with the name of the folder keeps the program from creating its store there.
  application_.user.folder.Write("Orvo Systems", "a file in the place of the folder");
  const KXStatus status = Operator::Session(TestInstallation(), [this](Operator& person) {
    answers_.TakeErrors();
    FindHighStreet(person);
    EXPECT_EQ(person.Address(), kHighStreet);
  });
  // Failing to save does not count as a failure of the program. There is one complaint, and the
  // status is still 0.
  EXPECT_EQ(status, 0);
  EXPECT_THAT(answers_.errors, ElementsAre("Cannot update configuration file"));
}

TEST_F(Program, SaysWhyItCannotStart) {
  // With all four engines forbidden there is nothing to start with.
  const TestInstallation installation(
      "UIAllowTypedown=No\nUIAllowSingleLine=No\nUIAllowKeyfinder=No\nUIAllowVerification=No\n");
  answers_.dialogs.push_back([](QDialog& dialog) {
    EXPECT_THAT(gui::FindControl<QLabel>(&dialog, CMessageBox::kTextId)->text().toStdString(),
                testing::ContainsRegex(
                    "^Orvo Zim was unable to initialise.\n.*\nAll search modes disabled$"));
    dialog.reject();
  });
  // The start fails with a negative status, and the work is never called.
  EXPECT_LT(Operator::Session(installation, [](Operator&) { ADD_FAILURE(); }), 0);
}

// The two keys are written in different case and still count as the same. The program reports this
// as one error, naming both entries, and then runs on to a normal end.
TEST_F(Program, TellsThatTwoLayoutsHaveOneHotKey) {
  answers_.dialogs.push_back([](QDialog& dialog) {
    EXPECT_THAT(gui::FindControl<QLabel>(&dialog, CMessageBox::kTextId)->text().toStdString(),
                AllOf(HasSubstr(" 1 errors"),
                      HasSubstr("'ALT+P [Letter,GBR]': 'Alt+p [One line,GBR]' has the same key")));
    dialog.reject();
  });
  // A line that begins with "+" continues the value above it, so these are three entries of one
  // setting.
  Session(TestInstallation("HotKey=ALT+Q\n+ALT+P [Letter,GBR]\n+Alt+p [One line,GBR]\n"),
          [](Operator&) {});
}

// A misspelt section is reported once with its name, and the session still ends with status 0.
TEST_F(Program, TellsInAWindowThatItsSectionIsMissing) {
  Session(TestInstallation(), [](Operator&) {}, {"-SECTION:Oen"});
  EXPECT_THAT(answers_.asked, ElementsAre(HasSubstr("No section [Oen]")));
}

TEST_F(Program, TakesItsListOfServersAndItsBrandFromTheSettings) {
  const TestInstallation installation(
      "Sync_ServerList=KXLOCAL:\n+KXTCPIP:far:1777\nBrandName=Acme\n");
  Session(installation,
          [](Operator& person) { EXPECT_THAT(person.Title(), testing::StartsWith("Acme - ")); });
  EXPECT_THAT(installation.folder.Read("vurived.ini"),
              HasSubstr("ServerAddress=KXLOCAL:\r\n+KXTCPIP:far:1777"));
}

// With typedown forbidden the text goes to an engine that takes a whole line. No key is pressed,
// so the address has to be waited for.
TEST_F(Program, SearchesForTheTextOfItsCommandLine) {
  Session(TestInstallation("UIAllowTypedown=No\n"),
          [](Operator& person) {
            EXPECT_TRUE(Operator::Await([&] { return person.Address() == kHighStreet; }))
                << person.Selected();
          },
          {"-RUN:12 high street, anytown"});
}

TEST_F(Program, OffersToReconnectAndGoesOnOnceTheServerIsBack) {
  const TestPort port;
  const TestInstallation installation("ServerAddress=" + port.Address() + "\n");
  // Held in an optional, so that a test can stop the server with reset() and start it again at the
  // same place with emplace().
  std::optional<RunningServer> server(port.Place());
  Session(installation, [&](Operator& person) {
    server.reset();
    // The first Yes is given while the server is still away, so the program has to ask again. The
    // second answer starts the server before it says Yes.
    answers_.Will(gui::Answer::kYes);
    answers_.answers.push_back([&] {
      server.emplace(port.Place());
      return gui::Answer::kYes;
    });
    person.Search("AB1");
    EXPECT_THAT(answers_.asked, testing::Each(HasSubstr("Would you like to try again?")));

    person.Press("Ctrl+N");
    FindHighStreet(person);
    EXPECT_EQ(person.Address(), kHighStreet);
  });
}

// When a search on Enter is lost with its server, the text remains and the status gives the
// reason. One more Return is then enough to repeat the search.
TEST_F(Program, ATextWhoseSearchWasLostStaysAndTheStatusSaysWhy) {
  const TestPort port;
  const TestInstallation installation("ServerAddress=" + port.Address() + "\n");
  std::optional<RunningServer> server(port.Place());
  Session(installation, [&](Operator& person) {
    person.Press("Ctrl+S");
    person.Type("12 high street, anytown");
    server.reset();
    answers_.answers.push_back([&] {
      server.emplace(port.Place());
      return gui::Answer::kYes;
    });
    person.Press("Return");
    EXPECT_EQ(person.SearchText(), "12 high street, anytown");
    EXPECT_THAT(person.Status(), HasSubstr("server"));
    // A new visit starts with a fresh status, but the text is kept for the Return below.
    person.window.Restore(gui::PopupReason::kHotKey);
    person.AwaitRest();
    EXPECT_EQ(person.Status(), "Enter search") << "that was read by the visit before";

    person.Press("Return");
    EXPECT_EQ(person.Address(), kHighStreet);
  });
}

// The question comes up in the middle of a word. Its first "n" must not be taken for No.
TEST_F(Program, WhatIsTypedIntoTheQuestionOfALostServerJoinsTheTextBeforeIt) {
  const TestPort port;
  const TestInstallation installation("ServerAddress=" + port.Address() + "\n");
  std::optional<RunningServer> server(port.Place());
  Session(installation, [&](Operator& person) {
    server.reset();
    // The real message box is needed, as the letters have to reach its keys.
    gui::SetRespondent(nullptr);
    QTimer answering;
    // The question comes up at a moment the test cannot know, so a timer looks for it every 10 ms
    // and runs inside its event loop.
    QObject::connect(&answering, &QTimer::timeout, [&] {
      QWidget* question = QApplication::activeModalWidget();
      if (question == nullptr) return;
      // True when the question is first seen. The letters are typed once; if the question comes
      // again, it just gets its Return.
      if (!server) {
        QTest::keyClicks(question->focusWidget(), "nytown");
        server.emplace(port.Place());
      }
      // Return counts as an answer only after the time to look; sooner it would be taken as typed
      // on.
      QThread::msleep(zelfind::kTimeToLook);
      QTest::keyClick(question->focusWidget(), Qt::Key_Return);
    });
    answering.start(10);
    person.Search("a");
    // "a" from the field and "nytown" from the question make "anytown", which is also what the
    // list was searched for.
    EXPECT_TRUE(Operator::Await([&] { return person.Selected() == "Anytown"; }));
    EXPECT_EQ(person.SearchText(), "anytown");
  });
}

TEST_F(Program, AWindowThatComesUpAgainWhileItReconnectsKeepsWhatIsTyped) {
  const TestPort port;
  const TestInstallation installation("ServerAddress=" + port.Address() + "\n");
  std::optional<RunningServer> server(port.Place());
  Session(installation, [&](Operator& person) {
    server.reset();
    answers_.answers.push_back([&] {
      server.emplace(port.Place());
      // Keeps the reconnecting unfinished while the window is closed, brought up again and typed
      // into.
      server->Freeze();
      // Runs after the answer below has been returned, when the program is back in its event loop.
      QTimer::singleShot(0, &person.window, [&] {
        person.window.Close();
        person.window.Restore(gui::PopupReason::kHotKey);
        QTest::keyClicks(&person.window, "anytown");
        server->Thaw();
      });
      return gui::Answer::kYes;
    });
    person.Search("b");
    EXPECT_TRUE(Operator::Await([&] { return person.Selected() == "Anytown"; }));
    // The "b" belonged to the visit before, so the first letter of the new one has replaced it.
    EXPECT_EQ(person.SearchText(), "anytown");
  });
}

// The new connection does not know the step into Anytown. The program therefore starts over with
// the text of the first step and drops "xq", which was meant for the lost list.
TEST_F(Program, AListThatIsLostWithItsServerBeginsAgainWithItsFirstText) {
  const TestPort port;
  const TestInstallation installation("ServerAddress=" + port.Address() + "\n");
  std::optional<RunningServer> server(port.Place());
  Session(installation, [&](Operator& person) {
    person.Search("anytown");
    person.Press("Return");
    server.reset();
    answers_.answers.push_back([&] {
      server.emplace(port.Place());
      return gui::Answer::kYes;
    });
    person.Search("xq");
    EXPECT_TRUE(Operator::Await([&] { return person.Selected() == "Anytown"; }));
    EXPECT_EQ(person.SearchText(), "anytown");
    EXPECT_THAT(person.Status(), HasSubstr("server"));
    // The restored text has been searched for already, so the next letters replace it instead of
    // making "anytownsamples".
    person.Search("samples");
    EXPECT_EQ(person.SearchText(), "samples") << "what follows is not mixed with it";
  });
}

// Checks the links of all topics first, then that F1 opens the page for the part that has the
// focus, here the lines of the address.
TEST_F(Program, EveryPageOfHelpIsThereAndFollowsTheFocus) {
  EXPECT_THAT(BrokenHelpLinks(":/zelfind/help", CZimDlg::HelpTopics()), testing::IsEmpty());

  Session(TestInstallation(), [](Operator& person) {
    FindHighStreet(person);
    person.Press("F1");
    EXPECT_EQ(person.window.Help().CurrentPage(), "editing.md");
  });
}

// A key is the shortest beginning of the code that no other data set shares. F is enough for FRX,
// DEU and DNK need two letters because both begin with D, and GBR and GBN need all three.
TEST(Wording, TellsDataSetsApartByAsFewLettersAsItCan) {
  EXPECT_THAT(zelfind::DataSetKeys({"GBR,UK,GBR", "GBN,UK names,GBR", "DEU,Germany,DEU",
                                    "DNK,Denmark,DNK", "FRX,France,FRX"}),
              ElementsAre("GBR", "GBN", "DE", "DN", "F"));
}

// Each engine that is forbidden passes the choice on to the next: typedown, single line, key
// finder, verification. The last check asks for the key finder itself and gets the one behind it.
TEST(UiSettings, StartWithAnEngineThatIsAllowed) {
  zelfind::UiSettings settings;
  EXPECT_EQ(settings.InitialEngineFor(KX_ENGINE_TYPEDOWN), 0);
  settings.allow_typedown = false;
  EXPECT_EQ(settings.InitialEngineFor(KX_ENGINE_TYPEDOWN), KX_ENGINE_SINGLE_LINE);
  settings.allow_single_line = false;
  EXPECT_EQ(settings.InitialEngineFor(KX_ENGINE_TYPEDOWN), KX_ENGINE_KEY_FINDER);
  settings.allow_key_finder = false;
  EXPECT_EQ(settings.InitialEngineFor(KX_ENGINE_KEY_FINDER), KX_ENGINE_VERIFICATION);
}

}  // namespace
