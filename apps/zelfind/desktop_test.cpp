// The program among others on a real display, with real key presses.
#include <gmock/gmock.h>
#include <signal.h>

#include <QtCore/qtestsupport_core.h>
#include <QApplication>
#include <QComboBox>
#include <QLabel>
#include <QMessageBox>
#include <filesystem>
#include <fstream>

#include "apps/zelfind/commands.h"
#include "apps/zelfind/testing/operator.h"
#include "apps/zelfind/window/zim_dialog.h"
#include "engine/transport/testing/test_port.h"
#include "gui/framework/base/testing/test_user.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/popup_window.h"
#include "gui/framework/qt/start.h"
#include "gui/framework/qt/testing/scripted_answers.h"
#include "gui/framework/windows/message_box.h"
#include "kernel/patient_clock.h"
#include "platform/desktop/testing/test_display.h"
#include "samples/testing/running_server.h"

namespace {

using testing::HasSubstr;

constexpr char kBakery[] = "Sample Bakery|40 High Street|Anytown|AB1 2CE|0532140";
constexpr char kHighStreet[] = "12 High Street\nAnytown\nAB1 2CD\n";

// Adds settings that hold for every layout.
void PasteWith(const TestInstallation& installation, const std::string& settings) {
  // The new lines go in front of the first HotKey line and so into its section. The line break
  // that was found ends the last of them. A file without such a line makes insert throw.
  std::string all = installation.folder.Read("kxwserve.ini");
  installation.folder.Write("kxwserve.ini", all.insert(all.find("\nHotKey="), "\n" + settings));
}

// The program runs inside the test, which can so wait for what its window shows.
class AtTheDesk : public testing::Test {
 protected:
  // Once in a test: what programs share through zelhook belongs to the first display of a process.
  void Session(TestDisplay::Kind kind, const std::function<void(Operator&)>& work) {
    // Starts the display first, then runs the program on this thread. With a window manager the
    // work begins once the window has been put away; on a bare display it begins at once. Errors
    // reported during the start are taken off the list before the work, so those left at the end
    // come from the session itself.
    display_.emplace(kind);
    auto once_started = [&](Operator& person) {
      answers_.TakeErrors();
      ASSERT_TRUE(kind == TestDisplay::kBare || Operator::Await([&] { return IsPutAway(person); }));
      work(person);
    };
    auto program = [&] { return Operator::Session(installation_, once_started); };
    EXPECT_EQ(gui::RunProgram("zelfind", program), 0);
    EXPECT_THAT(answers_.errors, testing::IsEmpty());
  }

  bool IsPutAway(const Operator& person) const {
    // Asks both sides: the program must hold itself to be down, and the display must show the
    // window minimised or the widget be hidden. A window the display does not know does not count
    // as put away.
    const auto seen = display_->Desktop().Describe(person.window.winId());
    return !person.window.IsUp() && seen && (seen->minimised || !person.window.isVisible());
  }

  // The display knows first which window has the focus, and the program's view of that may be old.
  bool IsReady(const Operator& person) const {
    return display_->Desktop().ActiveWindow() == person.window.winId() && person.IsReadyForTyping();
  }

  // In place of this computer's own data. For what comes before the session.
  void SearchAt(const TestPort& server) const {
    std::string settings = installation_.folder.Read("vurived.ini");
    // Right below the first line, so that the address lands in the section that line opens.
    settings.insert(settings.find('\n') + 1, "ServerAddress=" + server.Address() + "\n");
    installation_.folder.Write("vurived.ini", settings);
  }

  void PopUp(Operator& person) const {
    // Ends only when typing would reach the window, so the keys of a test can follow directly. A
    // failed ASSERT leaves this helper but not the test that called it, and the same holds for
    // Find.
    display_->Press("alt+q");
    ASSERT_TRUE(Operator::Await([&] { return person.window.IsUp() && IsReady(person); }));
    person.AwaitRest();
  }

  // Through the single-line engine.
  void Find(Operator& person, const std::string& text) const {
    // The button shows that the engine has changed; letters typed before that would go to the one
    // in use until then. At the end the address is on show but not accepted, which takes one more
    // Return.
    display_->Press("ctrl+s");
    ASSERT_TRUE(
        Operator::Await([&] { return person.Button() == "Search" && !person.window.IsBusy(); }));
    display_->Type(text);
    display_->Press("Return");
    ASSERT_TRUE(Operator::Await([&] { return !person.Address().empty(); })) << person.Selected();
  }

  // All keys come to the program, which has not yet made way for the form.
  void AcceptAndTypeOn() {
    Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
      const TestForm editor;
      PopUp(person);
      Find(person, "12 high street, anytown");
      // Of the key pad: Num Lock is on for that key alone.
      const char* const keys = "xdotool key Return Return KP_2 type 'See ALL'";
      // One process sends all the keys while the test waits for it, and the program, on the same
      // thread, handles none of them meanwhile. The first Return accepts the address, the second
      // must leave no line break in the form, and the 2 and the words must follow the address in
      // order.
      ASSERT_EQ(TestProcess({"sh", "-c", keys}).Wait(), 0);
      // The result is dropped here and in similar places on purpose: the comparison that follows
      // fails too, and shows the text that was there.
      Operator::Await([&] { return editor.Text().ends_with("See ALL"); });
      EXPECT_EQ(editor.Text(), std::string(kHighStreet) + "2See ALL");
    });
  }

  const TestUser user_;
  const TestInstallation installation_;
  ScriptedAnswers answers_;
  // Empty until Session fills it, so the helpers that press keys or ask the desktop can be used
  // only inside a session.
  std::optional<TestDisplay> display_;
};

TEST_F(AtTheDesk, AHotKeyAndAFewLettersBringAnAddressWithItsAccents) {
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    const TestForm editor;
    PopUp(person);
    // The letters pressed with Ctrl and Shift held choose a data set by its code. The title is
    // awaited because a search begun earlier would still run in the old data.
    display_->Press("ctrl+shift+d+e");
    ASSERT_TRUE(
        Operator::Await([&] { return person.Title().find("Germany") != std::string::npos; }));
    // Typed without its accents, while the address that reaches the form must have them.
    Find(person, "gartnerei grun, musterstadt");
    display_->Press("Return");

    const std::string nursery =
        "Gärtnerei Grün\nBeispielhausen\nDorfstraße 12\n05998 Musterstadt\n";
    Operator::Await([&] { return editor.Text() == nursery && IsPutAway(person); });
    EXPECT_EQ(editor.Text(), nursery);

    PopUp(person);
    EXPECT_EQ(person.Address() + person.SearchText(), "") << "the next search begins afresh";
  });
}

TEST_F(AtTheDesk, AHotKeyThatDoesNotWorkIsNamedWithTheReason) {
  std::string settings = installation_.folder.Read("kxwserve.ini");
  // A hundred faulty lines, but one scripted dialog: the program has to name them in a single
  // message. The handler is queued before the session because the message comes during the start.
  for (int i = 0; i < 100; ++i) settings.insert(settings.find("\n+ALT+P "), "\n+CTRL+FOO");
  installation_.folder.Write("kxwserve.ini", settings);
  answers_.dialogs.push_back([](QDialog& dialog) {
    EXPECT_THAT(gui::FindControl<QLabel>(&dialog, CMessageBox::kTextId)->text().toStdString(),
                HasSubstr("'CTRL+FOO': there is no such key"));
    dialog.reject();
  });
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    display_->Press("alt+p");
    EXPECT_TRUE(Operator::Await([&] { return person.window.IsUp(); })) << "the others work";
  });
}

// The program sees nothing before all has been typed.
TEST_F(AtTheDesk, LettersTypedRightAfterTheHotKeyWaitForTheWindow) {
  Session(TestDisplay::kWithWindowManager, [](Operator& person) {
    const TestForm editor;
    // Alt is still down for the a and the n and is let go before the y, as when a person types
    // fast. All four letters have to count as plain text for the search field.
    const char* const keys = "keydown alt key q key a key n keyup alt key y key t";
    ASSERT_EQ(TestProcess({"sh", "-c", std::string("xdotool ") + keys}).Wait(), 0);
    Operator::Await([&] { return person.SearchText() == "anyt"; });
    EXPECT_EQ(person.SearchText(), "anyt");
    EXPECT_EQ(editor.Text(), "");
  });
}

// The window is still in front then, and the address or nothing is on its way.
TEST_F(AtTheDesk, LettersTypedRightAfterTheHotKeyWaitForWhatTheWindowInFrontDoes) {
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    const TestForm editor;
    PopUp(person);
    Find(person, "12 high street, anytown");
    // Return sends the address off, and Alt+Q calls the window for a new search before the paste
    // is through. The letters belong to that search, the address to the editor, and neither may
    // end up in the other's place.
    ASSERT_EQ(TestProcess({"xdotool", "key", "Return", "alt+q", "type", "anyt"}).Wait(), 0);
    Operator::Await([&] { return person.SearchText() == "anyt"; });
    EXPECT_EQ(person.SearchText(), "anyt");
    Operator::Await([&] { return editor.Text() == kHighStreet; });
    EXPECT_EQ(editor.Text(), kHighStreet);

    // Now the window is in front, so the same hot key puts it away, and the letters typed behind
    // it belong to the editor.
    ASSERT_EQ(TestProcess({"xdotool", "key", "alt+q", "type", "end"}).Wait(), 0);
    Operator::Await([&] { return editor.Text().ends_with("end"); });
    EXPECT_EQ(editor.Text(), std::string(kHighStreet) + "end");
  });
}

// Where the window stays in front, nothing else ends that wait for half a minute.
TEST_F(AtTheDesk, LettersTypedRightAfterTheHotKeyOfAnotherLayoutComeSoon) {
  PasteWith(installation_, "HotKey=ALT+Q\n+ALT+R [Letter,GBR]\n+ALT+O [One line,GBR]");
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    PopUp(person);
    // Each key asks for another layout than the one in front, so the window stays and changes its
    // job. The typed text is the key's own name, which tells one lap from the next and shows that
    // the text of the lap before has gone.
    for (const char* const key : {"alt+r", "alt+o", "alt+r", "alt+o"}) {
      ASSERT_EQ(TestProcess({"xdotool", "key", key, "type", key}).Wait(), 0);
      kernel::PatientClock clock;
      // Ten seconds are well below the half minute, so a wait that nothing but its time limit ends
      // fails here.
      const auto soon = clock.Now() + std::chrono::seconds(10);
      Operator::Await([&] { return person.SearchText() == key || clock.Now() > soon; });
      ASSERT_EQ(person.SearchText(), key);
    }
  });
}

// Before the window comes, the program itself types into the form, to have its text copied.
TEST_F(AtTheDesk, LettersTypedRightAfterTheHotKeyStayOutOfAFormThatIsAskedForItsText) {
  Session(TestDisplay::kWithWindowManager, [](Operator& person) {
    // A form of five fields, of which the first is filled. Its text is read with bars between the
    // fields, so four bars at the end mean that the other four are empty and that no letter went
    // astray.
    const TestForm form(5, "anytown");
    ASSERT_EQ(TestProcess({"xdotool", "key", "alt+p", "type", "12 High"}).Wait(), 0);
    Operator::Await([&] { return person.SearchText() == "12 High"; });
    EXPECT_EQ(person.SearchText(), "12 High");
    EXPECT_EQ(form.Text(), "anytown||||");
  });
}

TEST_F(AtTheDesk, WhatWasTypedOutlastsEscapeAndTheHotKey) {
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    const TestForm editor;
    PopUp(person);
    display_->Type("anyt");
    // Waits until the search is over, so that the key that follows meets a window at rest.
    ASSERT_TRUE(Operator::Await(
        [&] { return person.Selected().starts_with("Anytown") && !person.window.IsBusy(); }));

    // Either way of leaving must give the focus back to the editor and keep the text for the next
    // visit.
    for (const char* away : {"Escape", "alt+q"}) {
      display_->Press(away);
      ASSERT_TRUE(Operator::Await([&] { return IsPutAway(person); })) << away;
      EXPECT_TRUE(
          Operator::Await([&] { return display_->Desktop().ActiveWindow() == editor.Window(); }));
      PopUp(person);
      EXPECT_EQ(person.SearchText(), "anyt");
    }
    // The desktop still shows the window when the second key arrives.
    EXPECT_EQ(0, TestProcess({"xdotool", "key", "--delay", "1", "Escape", "alt+q"}).Wait());
    EXPECT_TRUE(Operator::Await([&] { return IsReady(person); }));
    EXPECT_EQ(editor.Text(), "");
  });
}

TEST_F(AtTheDesk, TheHotKeyBringsAWindowForwardThatIsOpenBehindAnother) {
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    PopUp(person);
    // Opened after the window came up, so it covers it. The hot key then has to bring the window
    // forward instead of putting it away, and the address goes to this form, which was in front at
    // that second press.
    const TestForm editor;
    display_->Press("alt+q");
    EXPECT_TRUE(Operator::Await([&] { return IsReady(person); }));
    Find(person, "12 high street, anytown");
    display_->Press("Return");
    EXPECT_TRUE(Operator::Await([&] { return editor.Text() == kHighStreet; })) << editor.Text();
  });
}

TEST_F(AtTheDesk, TheHotKeyPutsTheWindowAwayWithItsDropDownOpen) {
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    PopUp(person);
    const auto* tool_bar = gui::FindControl(&person.window, control::kToolBar);
    tool_bar->findChild<QComboBox*>()->showPopup();
    ASSERT_TRUE(Operator::Await([] { return QApplication::activePopupWidget() != nullptr; }));
    // The hot key is sent in two parts. Alt alone must close the list, which holds the keyboard
    // while it is open; only after that can the display deliver the Q as part of a hot key.
    const TestProcess alt({"xdotool", "keydown", "alt"});
    EXPECT_TRUE(Operator::Await([] { return QApplication::activePopupWidget() == nullptr; }));
    QGuiApplication::sync();  // the list has had all keys, and lets go of them only now
    const TestProcess letter({"xdotool", "key", "q", "keyup", "alt"});
    EXPECT_TRUE(Operator::Await([&] { return IsPutAway(person); }));
  });
}

TEST_F(AtTheDesk, TheHotKeyBringsAQuestionForwardThatIsOpenBehindAnother) {
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    PopUp(person);
    QMessageBox message(&person.window);
    message.open();
    const TestForm editor;
    // The first press brings the question forward, not the window it blocks. The second leaves the
    // question behind and has the window ready for typing.
    display_->Press("alt+q");
    EXPECT_TRUE(Operator::Await([&] { return message.isActiveWindow(); }));
    display_->Press("alt+q");
    EXPECT_TRUE(Operator::Await([&] { return IsReady(person); })) << "it has been read";
  });
}

TEST_F(AtTheDesk, AClickBehindAQuestionLeavesItTheKeyboard) {
  // Openbox loses its way when a click comes right after a new window.
  constexpr int kPauseOfAPerson = 300;
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    PopUp(person);
    QMessageBox message(&person.window);
    message.open();
    ASSERT_TRUE(Operator::Await([&] { return message.isActiveWindow(); }));
    QTest::qWait(kPauseOfAPerson);
    const std::string window = std::to_string(person.window.winId());
    // The click lands near the corner of the program's own window, which the question blocks. The
    // keyboard must stay with the question, so that the Return below answers it.
    TestProcess({"xdotool", "mousemove", "--window", window, "9", "9", "click", "1"}).Wait();
    QTest::qWait(kPauseOfAPerson);
    // Where openbox is slow, it has only now seen the click.
    EXPECT_TRUE(Operator::Await([&] {
      if (message.isVisible()) display_->Press("Return");
      return !message.isVisible() && IsReady(person);
    }));
  });
}

TEST_F(AtTheDesk, TheAddressWaitsForATargetThatHasGone) {
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    std::optional<TestForm> editor(std::in_place);
    PopUp(person);
    Find(person, "12 high street, anytown");
    const desktop::WindowId gone = editor->Window();
    editor.reset();
    // Waits until the display itself has forgotten the window. Until then a paste could still find
    // it, and the test would not meet the case it is for.
    ASSERT_TRUE(Operator::Await([&] { return !display_->Desktop().Describe(gone); }));

    display_->Press("Return");
    ASSERT_TRUE(Operator::Await([&] { return person.Status().starts_with("Unable to paste"); }));

    editor.emplace();
    // Brings the window up again from the command line, now with the new editor as its target. The
    // address is still on show after the failed paste, so one Return is enough.
    ASSERT_EQ(TestProcess({ZEL_BIN "/zelshow", "-Q", "1", "zelfind"}).Wait(), 0);
    ASSERT_TRUE(Operator::Await(
        [&] { return display_->Desktop().ActiveWindow() == person.window.winId(); }));
    display_->Press("Return");
    EXPECT_TRUE(Operator::Await(
        [&] { return editor->Text().starts_with("12 High Street\nAnytown\nAB1 2CD\n"); }));
  });
}

TEST_F(AtTheDesk, TheWindowBehindAClosedTargetGetsTheAddressOnlyAfterAWarning) {
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    // Opened first, so it lies behind the editor and comes to the front when the editor closes.
    const TestForm stranger;
    std::optional<TestForm> editor(std::in_place);
    PopUp(person);
    Find(person, "12 high street, anytown");
    const desktop::WindowId gone = editor->Window();
    editor.reset();
    ASSERT_TRUE(Operator::Await([&] { return !display_->Desktop().Describe(gone); }));

    display_->Press("Return");
    // Either outcome ends the wait, so a paste into the stranger fails at the next line and not
    // after a time-out.
    ASSERT_TRUE(Operator::Await(
        [&] { return person.Status().starts_with("Unable to paste") || IsPutAway(person); }));
    ASSERT_TRUE(person.window.IsUp());
    EXPECT_EQ(stranger.Text(), "");

    // The warning has been shown by now, so a second Return counts as consent to the window that
    // is there.
    display_->Press("Return");
    EXPECT_TRUE(Operator::Await([&] { return stranger.Text() == kHighStreet; }));
  });
}

// The program is held up for as long as the test does not run its events.
TEST_F(AtTheDesk, AnAddressThatIsPastedLateReachesNoFormThatWasOpenedSince) {
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    const TestForm editor;
    PopUp(person);
    Find(person, "12 high street, anytown");
    display_->Press("Return");
    // Opened after the Return was sent but before the program could handle it, so this form is
    // already there when the paste begins. The address must still go to the form that was in use
    // when the key was pressed.
    const TestForm next;

    ASSERT_TRUE(Operator::Await([&] { return IsPutAway(person) && person.Address().empty(); }));
    EXPECT_EQ(editor.TextOnceItIs(kHighStreet), kHighStreet);
    EXPECT_EQ(next.Text(), "");
  });
}

TEST_F(AtTheDesk, AnAddressThatIsFoundLateReachesNoFormThatWasOpenedSince) {
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    const TestForm form(5, "sample bakery, anytown");
    // This key does everything in one go: it takes the text of the form, searches with it and
    // pastes what it finds over it.
    display_->Press("alt+p");
    ASSERT_TRUE(Operator::Await([&] { return person.window.IsUp(); }));
    // Comes while the search for the first form is under way. The result belongs to the form the
    // text was taken from, and this one must stay empty.
    const TestForm next(5);

    ASSERT_TRUE(Operator::Await([&] { return IsPutAway(person) && person.Address().empty(); }));
    EXPECT_EQ(form.TextOnceItIs(kBakery), kBakery);
    EXPECT_EQ(next.Text(), "||||");
  });
}

TEST_F(AtTheDesk, ASecondEnterDoesNotPasteAgain) {
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    const TestForm editor;
    PopUp(person);
    Find(person, "12 high street, anytown");
    // Both keys are on their way before the program sees the first.
    display_->Press("Return");
    display_->Press("Return");
    ASSERT_TRUE(Operator::Await([&] { return IsPutAway(person) && person.Address().empty(); }));

    // Typed once the window has gone. A second copy of the address, or a line break from the
    // second Return, would stand in front of these letters and fail the comparison.
    display_->Type("end");
    Operator::Await([&] { return editor.Text().ends_with("end"); });
    EXPECT_EQ(editor.Text(), std::string(kHighStreet) + "end");
  });
}

TEST_F(AtTheDesk, WhatIsTypedRightBehindTheEnterFollowsTheAddress) { AcceptAndTypeOn(); }

TEST_F(AtTheDesk, WhatIsTypedRightBehindTheEnterFollowsAnAddressFromTheClipboard) {
  PasteWith(installation_, "PasteMode=Clipboard\nPasteKeyEnd={Ctrl+V}");
  AcceptAndTypeOn();
}

// As the editor shows it.
TEST_F(AtTheDesk, AMisspeltPasteModeMeansTyping) {
  PasteWith(installation_, "PasteMode=Typing");
  AcceptAndTypeOn();
}

// There no paste waits until the form has the focus.
TEST_F(AtTheDesk, WhatIsTypedRightBehindTheEnterWaitsForTheFormAlsoWhereNothingIsTypedForIt) {
  PasteWith(installation_, "PasteMode=Clipboard");
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    const TestForm editor;
    PopUp(person);
    Find(person, "12 high street, anytown");
    // The program itself waits for a second.
    display_->WindowManager().Signal(SIGSTOP);
    QTimer::singleShot(std::chrono::milliseconds(1500),
                       [this] { display_->WindowManager().Signal(SIGCONT); });
    ASSERT_EQ(TestProcess({"xdotool", "key", "Return", "type", "copy"}).Wait(), 0);
    Operator::Await([&] { return editor.Text() == "copy"; });
    // The address is not typed in this mode, so the letters are all that the form receives.
    EXPECT_EQ(editor.Text(), "copy");
  });
}

TEST_F(AtTheDesk, AHotKeyThatIsPressedDuringAPasteWaitsUntilTheAddressIsThere) {
  PasteWith(installation_, "PasteSpeed=20");
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    const TestForm editor;
    PopUp(person);
    Find(person, "12 high street, anytown");

    // Timers go on while the program types.
    QTimer impatience;
    QObject::connect(&impatience, &QTimer::timeout, [&] {
      // The first letter in the form shows that the paste has begun, so the hot key falls in the
      // middle of it. The timer is stopped before the key is pressed, so that there is just one
      // press.
      if (editor.Text().empty()) return;
      impatience.stop();
      display_->Press("alt+q");
    });
    impatience.start(1);
    display_->Press("Return");
    // The address must be complete before the window comes back, and the window then comes without
    // it, ready for the next search.
    ASSERT_TRUE(Operator::Await([&] { return editor.Text() == kHighStreet; })) << editor.Text();
    EXPECT_TRUE(Operator::Await([&] { return IsReady(person); }));
    EXPECT_EQ(person.Address(), "");
  });
}

TEST_F(AtTheDesk, AnAddressThatWasLeftIsNotPastedUnseenByTheNextPopUp) {
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    const TestForm form(5);
    PopUp(person);
    Find(person, "12 high street, anytown");
    display_->Press("Escape");
    ASSERT_TRUE(Operator::Await([&] { return IsPutAway(person); }));

    // This key's layout accepts directly, and the form holds nothing to search for.
    display_->Press("alt+p");
    ASSERT_TRUE(Operator::Await(
        [&] { return person.Title().ends_with("Orders") && person.window.isActiveWindow(); }));
    person.AwaitRest();
    // Gives a paste that should not happen the chance to show itself before the form is checked.
    QCoreApplication::processEvents();
    EXPECT_TRUE(person.window.IsUp());
    // The address from the visit before is still there, now under the layout of the key, and waits
    // for a person to accept it.
    EXPECT_THAT(person.Address(), HasSubstr("12 High Street"));
    EXPECT_EQ(form.Text(), "||||");

    // What the key brought was for that visit only.
    display_->Press("Escape");
    ASSERT_TRUE(Operator::Await([&] { return IsPutAway(person); }));
    display_->Press("alt+q");
    EXPECT_TRUE(Operator::Await(
        [&] { return person.Title().ends_with("< Default >") && person.window.isActiveWindow(); }));

    // Nor is one that is found by a text that was left.
    display_->Press("ctrl+n");
    display_->Type("sample bakery, anytown");
    ASSERT_TRUE(Operator::Await([&] { return person.SearchText() == "sample bakery, anytown"; }));
    display_->Press("Escape");
    ASSERT_TRUE(Operator::Await([&] { return IsPutAway(person); }));
    // The form is still empty, so the key has no text of its own to search with. The search left
    // by Escape runs instead and finds an address, which is shown but not pasted.
    display_->Press("alt+p");
    EXPECT_TRUE(Operator::Await([&] { return person.Address() == kBakery; }));
    person.AwaitRest();
    QCoreApplication::processEvents();
    EXPECT_EQ(form.Text(), "||||");
  });
}

TEST_F(AtTheDesk, AnAddressThatItsLayoutCutsIsNotPastedUnseen) {
  std::string settings = installation_.folder.Read("kxwserve.ini");
  const std::string street = "GBRAddressLine2=W60";
  ASSERT_NE(settings.find(street), settings.npos);
  installation_.folder.Write(
      "kxwserve.ini", settings.replace(settings.find(street), street.size(), "GBRAddressLine2=W9"));
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    const TestForm form(5, "12 high street, anytown");
    display_->Press("alt+p");
    EXPECT_TRUE(Operator::Await([&] { return !person.Address().empty(); }));
    person.AwaitRest();
    QCoreApplication::processEvents();
    // The form keeps its own text, and the window stays with the cut address and a status that
    // says why.
    EXPECT_THAT(form.Text(), HasSubstr("12 high street, anytown"));
    EXPECT_EQ(person.Status(), "Element(s) truncated");
  });
}

TEST_F(AtTheDesk, AnAddressInGreekLettersFindsNothingAtHome) {
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    for (const std::string address : {"Τ.Θ. 12, Αθήνα", "Ερμού 12, 105 63 Αθήνα"}) {
      const TestForm form(5, address);
      display_->Press("alt+p");
      EXPECT_TRUE(Operator::Await([&] { return person.window.IsUp() && IsReady(person); }));
      person.AwaitRest();
      QCoreApplication::processEvents();
      // Joined so that one comparison checks both: there is no address, and the selected entry is
      // the one saying that nothing matches.
      EXPECT_EQ(person.Address() + person.Selected(), "No matches");
      EXPECT_EQ(form.Text(), address + "||||");
      display_->Press("Escape");
      ASSERT_TRUE(Operator::Await([&] { return IsPutAway(person); }));
    }
  });
}

TEST_F(AtTheDesk, ALayoutThatCannotBeUsedIsNamedWithTheReasonAndNothingIsPasted) {
  const TestFolder& folder = installation_.folder;
  std::filesystem::copy(ZEL_SAMPLE_DATA "/LUX.tpx", folder.Path());
  std::filesystem::copy(ZEL_SAMPLE_DATA "/LUX.dts", folder.Path());
  // Opened for reading and writing, the file is not emptied: only the first four bytes change and
  // the rest stays. It is a copy in the test's own folder, and the configuration below is pointed
  // at it, so the sample data remain as they are.
  std::fstream(folder.Path("LUX.dts"), std::ios::binary | std::ios::in | std::ios::out) << "none";
  std::string configuration = folder.Read("kxwserve.ini");
  const std::string installed = "+lux," ZEL_SAMPLE_DATA;
  configuration.replace(configuration.find(installed), installed.size(), "+lux," + folder.Path());
  folder.Write("kxwserve.ini",
               configuration +
                   "\n[Parcels]\nGBRAddressLineCount=2\nGBRAddressLine1=W60,S11\n"
                   "GBRAddressLine2=W60, L21\n[Test f*]\nGBRAddressLineCount=501\n");
  // Each case pairs the layout and data set asked for with the beginning of the complaint. The
  // last asks for nothing, so the layout goes by the title of the form, which fits the pattern
  // [Test f*] with its 501 lines.
  const std::pair<const char*, const char*> cases[] = {
      {"Parcels,GBR", "'Parcels' cannot be used:\nIncorrect formatting syntax ( L21: take out"},
      {"Letter,FRX", "'Letter' cannot be used:\nThere is no such layout for France"},
      {"Orders,XYZ", "'Orders' cannot be used:\nThere are no data 'XYZ'"},
      {"One line,LUX", "'One line' cannot be used:\nLUX: Data file has another format"},
      {"", "'Test form' cannot be used:\nToo many address lines requested"},
  };
  Session(TestDisplay::kWithWindowManager, [&](Operator& person) {
    const TestForm form(5, "sample bakery, anytown");
    for (const auto& [wanted, told] : cases) {
      // Emptied for each case, so that ElementsAre demands exactly one message per request.
      answers_.asked.clear();
      EXPECT_EQ(TestProcess({ZEL_BIN "/zelshow", "-Q", "1", "", wanted}).Wait(), 0);
      EXPECT_TRUE(Operator::Await([&] { return !answers_.asked.empty() && IsPutAway(person); }));
      EXPECT_THAT(answers_.asked, testing::ElementsAre(HasSubstr(told)));
    }
    EXPECT_EQ(form.Text(), "sample bakery, anytown||||");
  });
  EXPECT_THAT(user_.Settings(), HasSubstr("UIDatabase=GBR")) << "France was only asked for";
}

TEST_F(AtTheDesk, TheStandardLayoutNeverStandsInForAFaultyOneOfTheInstallation) {
  // The lines go in beside HotKey and so change the default layout itself. The fault has to be
  // told under that layout's name, and nothing may be pasted by other rules.
  PasteWith(installation_, "GBRAddressLineCount=1\nGBRAddressLine1=W60, S11");
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    const TestForm form(5, "sample bakery, anytown");
    EXPECT_EQ(TestProcess({ZEL_BIN "/zelshow", "-Q", "1"}).Wait(), 0);
    EXPECT_TRUE(Operator::Await([&] { return !answers_.asked.empty() && IsPutAway(person); }));
    EXPECT_THAT(answers_.asked, testing::ElementsAre(HasSubstr(
                                    "'< Default >' cannot be used:\nIncorrect formatting syntax")));
    EXPECT_EQ(form.Text(), "sample bakery, anytown||||");
  });
}

TEST_F(AtTheDesk, AnEngineThatIsChosenStaysAlsoWhereAHotKeyBringsTheLayout) {
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    // The first lap chooses the engine, and Home in the second chooses nothing. So the Search
    // button in the second lap shows that the choice has outlasted both the put-away window and
    // the request for the layout.
    for (const char* key : {"ctrl+s", "Home"}) {
      EXPECT_EQ(TestProcess({ZEL_BIN "/zelshow", "-Q", "1", "", "Letter,GBR"}).Wait(), 0);
      ASSERT_TRUE(
          Operator::Await([&] { return person.Title().ends_with("Letter") && IsReady(person); }));
      display_->Press(key);
      EXPECT_TRUE(Operator::Await([&] { return person.Button() == "Search"; })) << key;
      display_->Press("Escape");
      ASSERT_TRUE(Operator::Await([&] { return IsPutAway(person); }));
    }
  });
  EXPECT_THAT(user_.Settings(), HasSubstr("UIEngine=1"));
}

TEST_F(AtTheDesk, TheHotKeyOfAnotherLayoutTakesTheWindowForItsJob) {
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    {
      // The hot key of another layout does not put the window away, as its own would; it changes
      // the layout. The form is closed at the end of the block, so that it is not the target of
      // what follows.
      const TestForm form(5);
      PopUp(person);
      display_->Press("alt+p");
      EXPECT_TRUE(Operator::Await([&] { return person.Title().ends_with("Orders"); }));
      EXPECT_TRUE(Operator::Await([&] { return IsReady(person); }));
      display_->Press("alt+q");
      EXPECT_TRUE(Operator::Await([&] { return IsPutAway(person); }));

      PopUp(person);
      // Queued before Ctrl+L opens the dialog. The hot key arrives while the dialog is open and
      // has to close it and still bring its layout; the handler returns only when the dialog has
      // gone.
      answers_.dialogs.push_back([&](QDialog& dialog) {
        display_->Press("alt+p");
        Operator::Await([&] { return !dialog.isVisible(); });
      });
      display_->Press("ctrl+l");
      EXPECT_TRUE(
          Operator::Await([&] { return person.Title().ends_with("Orders") && IsReady(person); }));
      display_->Press("alt+q");
      EXPECT_TRUE(Operator::Await([&] { return IsPutAway(person); }));
    }
    const TestForm form(5, "sample bakery, anytown");
    PopUp(person);
    // Half a search of a person's own, which the key must replace with the text of the form.
    display_->Type("12 hi");
    ASSERT_TRUE(Operator::Await([&] { return person.SearchText() == "12 hi"; }));
    display_->Press("alt+p");
    EXPECT_TRUE(Operator::Await([&] { return form.Text() == kBakery; })) << form.Text();
  });
}

TEST_F(AtTheDesk, AWindowThatHasComeBehindThisOneGetsNeitherKeysNorAnAddress) {
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    const TestForm stranger(5, "12 high street, anytown");
    const TestForm form(5, "sample bakery, anytown");
    // Window managers put a window that opens by itself right behind the one in use.
    const auto pop_up_before_stranger = [&] {
      PopUp(person);
      const std::string window = std::to_string(person.window.winId());
      TestProcess(
          {"xdotool", "windowraise", std::to_string(stranger.Window()), "windowraise", window})
          .Wait();
      ASSERT_TRUE(Operator::Await([&] { return KXFmxFindTargetWindow() == stranger.Window(); }));
    };
    pop_up_before_stranger();
    display_->Press("Escape");
    ASSERT_TRUE(Operator::Await([&] { return IsPutAway(person); }));
    EXPECT_TRUE(
        Operator::Await([&] { return display_->Desktop().ActiveWindow() == form.Window(); }));

    pop_up_before_stranger();
    display_->Press("alt+p");
    EXPECT_TRUE(Operator::Await([&] { return IsPutAway(person); }));
    // The key has to take its text from the form that was in use and paste there, although the
    // stranger is nearer.
    EXPECT_EQ(form.TextOnceItIs(kBakery), kBakery);
    EXPECT_EQ(stranger.Text(), "12 high street, anytown||||");
  });
}

TEST_F(AtTheDesk, EscPutsTheWindowAwayAlsoWhileTheServerHangs) {
  const TestPort port;
  const RunningServer server(port.Place());
  SearchAt(port);
  Session(TestDisplay::kWithWindowManager, [&](Operator& person) {
    PopUp(person);
    // The server accepts no more work but stays connected to its port, so the search that typing
    // starts remains busy.
    server.Freeze();
    display_->Type("any");
    ASSERT_TRUE(Operator::Await([&] { return person.window.IsBusy(); }));
    // Pressed twice during the search. The window has to go without waiting for an answer, and the
    // server is thawed only after that.
    display_->Press("Escape");
    display_->Press("Escape");
    EXPECT_TRUE(Operator::Await([&] { return IsPutAway(person); }));
    server.Thaw();
  });
}

TEST_F(AtTheDesk, WhatAHotKeyBringsEndsWithItsVisitAlsoWhereTheServerIsSlow) {
  const TestPort port;
  const RunningServer server(port.Place());
  SearchAt(port);
  Session(TestDisplay::kWithWindowManager, [&](Operator& person) {
    const TestForm form(5, "sample bakery, anytown");
    const auto is_up = [&] { return person.window.IsUp() && person.window.isActiveWindow(); };
    server.Freeze();
    display_->Press("alt+p");
    ASSERT_TRUE(Operator::Await(is_up));
    // The same key again puts the window away while its search still hangs. Its answer arrives
    // during the next visit, after the thaw, and may bring neither its layout nor its text nor a
    // paste.
    display_->Press("alt+p");
    ASSERT_TRUE(Operator::Await([&] { return IsPutAway(person); }));
    display_->Press("alt+q");
    ASSERT_TRUE(Operator::Await(is_up));
    display_->Type("anyt");
    server.Thaw();

    EXPECT_TRUE(Operator::Await([&] { return person.Selected() == "Anytown"; }));
    EXPECT_EQ(person.SearchText(), "anyt");
    EXPECT_THAT(person.Title(), testing::EndsWith("< Default >"));
    EXPECT_EQ(form.Text(), "sample bakery, anytown||||");
  });
}

TEST_F(AtTheDesk, ATargetThatClosesInTheMiddleLeavesTheRestUntypedAndTheAddressOnShow) {
  PasteWith(installation_, "PasteWarning=Yes\nPasteSpeed=1000");
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    // Opened first, so it comes to the front when the editor closes and would receive whatever
    // went on being typed.
    const TestForm bystander;
    std::optional<TestForm> editor(std::in_place);
    PopUp(person);
    Find(person, "12 high street, anytown");

    // Timers go on while the program types.
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, [&] {
      // The test for the editor comes first because the timer goes on ticking after the editor has
      // gone.
      if (editor && !editor->Text().empty()) editor.reset();
    });
    watch.start(1);
    answers_.Will(gui::Answer::kYes);
    display_->Press("Return");

    ASSERT_TRUE(Operator::Await([&] { return person.Status().starts_with("Unable to paste"); }));
    EXPECT_THAT(answers_.asked, testing::ElementsAre(HasSubstr("'Test form'")));
    EXPECT_TRUE(person.window.IsUp());
    EXPECT_EQ(person.Address(), "12 High Street|Anytown|AB1 2CD");
    EXPECT_EQ(bystander.Text(), "");
  });
}

TEST_F(AtTheDesk, AnAddressThatWasNotToBePastedThereIsKeptForTheNextPopUp) {
  PasteWith(installation_, "PasteWarning=Yes");
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    const TestForm form;
    PopUp(person);
    Find(person, "12 high street, anytown");
    // No is an answer about this target and not about the address: the window goes away, but the
    // next hot key shows the address again. After a finished paste it would be empty.
    answers_.Will(gui::Answer::kNo);
    display_->Press("Return");
    ASSERT_TRUE(Operator::Await([&] { return IsPutAway(person); }));

    display_->Press("alt+q");
    ASSERT_TRUE(Operator::Await([&] { return person.window.isActiveWindow(); }));
    person.AwaitRest();
    EXPECT_EQ(person.Address(), "12 High Street|Anytown|AB1 2CD");
    EXPECT_EQ(form.Text(), "");
  });
}

TEST_F(AtTheDesk, WhoLeavesInTheMiddleOfAPasteIsNotCalledBackButFindsTheAddressOnShow) {
  PasteWith(installation_, "PasteSpeed=1000");
  Session(TestDisplay::kWithWindowManager, [this](Operator& person) {
    const TestForm other;
    const TestForm editor;
    PopUp(person);
    Find(person, "12 high street, anytown");

    QTimer watch;  // goes on while the program types
    QObject::connect(&watch, &QTimer::timeout, [&] {
      // Repeated on each tick until the timer is stopped, as long as the form holds some text.
      if (!editor.Text().empty()) display_->Desktop().Activate(other.Window());
    });
    watch.start(1);
    display_->Press("Return");
    ASSERT_TRUE(Operator::Await([&] { return person.Status().starts_with("Unable to paste"); }));
    watch.stop();
    EXPECT_TRUE(Operator::Await(
        [&] { return display_->Desktop().Describe(person.window.winId())->visible; }));
    // The window has come back into view with its warning, but these letters must go where the
    // person went. The comparison of lengths then shows that the paste was broken off.
    display_->Type("typed there");
    EXPECT_EQ(other.TextOnceItIs("typed there"), "typed there");
    EXPECT_LT(editor.Text().size(), std::string(kHighStreet).size());

    display_->Press("alt+q");
    EXPECT_TRUE(Operator::Await([&] { return person.window.isActiveWindow(); }));
    person.AwaitRest();
    EXPECT_EQ(person.Address(), "12 High Street|Anytown|AB1 2CD");
    EXPECT_EQ(person.Status(), "") << "the warning has been read";
  });
}

// As for a hot key that was pressed in another window during a paste.
TEST_F(AtTheDesk, AWindowThatWaitsWithoutTheFocusTakesItAtOnceWhenItIsCalled) {
  Session(TestDisplay::kWithWindowManager, [](Operator&) {
    const TestForm left;
    const TestForm other;
    QWidget window;
    gui::PopupWindow popup(window);
    popup.BringUp();
    popup.Minimise();
    ASSERT_TRUE(Operator::Await([&] { return !window.isActiveWindow(); }));
    // The window comes back while the other form is in use, so it appears without the focus. The
    // next call has to take the focus although the window is already up.
    popup.BringBackFrom(left.Window());
    popup.BringUp();
    EXPECT_TRUE(Operator::Await([&] { return window.isActiveWindow(); }));
  });
}

TEST_F(AtTheDesk, WithoutAWindowManagerItStartsShownAndHides) {
  Session(TestDisplay::kBare, [this](Operator& person) {
    // There is no window manager here to minimise the window or bring it back, so it starts
    // visible, Escape hides it and the hot key shows it again.
    EXPECT_TRUE(person.IsReadyForTyping());
    display_->Press("Escape");
    ASSERT_TRUE(Operator::Await([&] { return !person.window.isVisible(); }));
    PopUp(person);
  });
}

// The program itself, as a process of its own.
class OnTheDesktop : public testing::Test {
 protected:
  void Start() {
    program_.emplace(installation_.Command());
    // The hot keys are pressed only after the window has been put away, which marks the end of the
    // start.
    ASSERT_TRUE(display_.PutsWindowAway(program_->Id()));
  }

  bool HasFocus() const {
    // The process number alone would also fit a message box of the program; the dash in the title
    // tells the main window apart.
    const auto active = display_.Desktop().Describe(display_.Desktop().ActiveWindow());
    return active && static_cast<pid_t>(active->process) == program_->Id() &&
           active->title.find(" - ") != std::string::npos;
  }

  const TestUser user_;
  const TestInstallation installation_;
  TestDisplay display_;
  std::optional<TestProcess> program_;
};

TEST_F(OnTheDesktop, OneKeyFillsInAFormAlsoAfterTheProgramWasKilled) {
  // The kill comes first, so the second lap starts after a program that could not tidy up. A
  // killed process gives -1, an orderly end 0.
  for (const int end : {SIGKILL, SIGTERM}) {
    Start();
    const TestForm form(5, "sample bakery, anytown");
    display_.Press("alt+p");
    EXPECT_EQ(form.TextOnceItIs(kBakery), kBakery);
    // What was chosen is kept as soon as the window has been put away, which is behind the paste.
    EXPECT_TRUE(
        Eventually([&] { return user_.Settings().find("UIDatabase=GBR") != std::string::npos; }));

    program_->Signal(end);
    EXPECT_EQ(program_->Wait(), end == SIGKILL ? -1 : 0);
  }
}

// What a person types during a paste waits in the program.
TEST_F(OnTheDesktop, TheKeyboardIsFreeAgainWhenTheProgramIsEndedOrStoppedInTheMiddleOfAPaste) {
  PasteWith(installation_, "PasteSpeed=300");
  // Switched on beforehand, so that the test can see whether the lock is back after the paste was
  // cut off. The x typed below must then arrive as a capital.
  display_.Press("Caps_Lock");
  // Only the first of these lets the program do anything about it. After the other two the
  // keyboard has to come free without its help.
  for (const int signal : {SIGTERM, SIGKILL, SIGSTOP}) {
    SCOPED_TRACE(signal);
    Start();
    const TestForm form(5, "sample bakery, anytown");
    display_.Press("alt+p");
    ASSERT_TRUE(Eventually([&] { return form.Text().starts_with("Sam"); }));
    program_->Signal(signal);
    if (signal == SIGTERM) {
      EXPECT_EQ(program_->Wait(), 0);
    }
    EXPECT_TRUE(Eventually([&] { return display_.Desktop().KeyLocks().caps; }));
    display_.Press("x");
    EXPECT_TRUE(Eventually([&] { return form.Text().find('X') != std::string::npos; }));
    // The paste had just reached the first field, so four empty fields behind it show that nothing
    // more was typed.
    EXPECT_TRUE(form.Text().ends_with("||||")) << "the rest was typed: " << form.Text();
    program_.reset();
  }
}

TEST_F(OnTheDesktop, WhatIsTypedForALayoutThatIsRefusedGoesNowhere) {
  std::string settings = installation_.folder.Read("kxwserve.ini");
  const std::string hot_key = "\nHotKey=ALT+Q\n";
  settings.insert(settings.find(hot_key) + hot_key.size(), "+ALT+K [Parcels,GBR]\n");
  installation_.folder.Write("kxwserve.ini",
                             settings + "\n[Parcels]\nAddressLineCount=1\nAddressLine1=W60, S11\n");
  Start();
  const TestForm form(5);
  display_.Press("alt+k");
  display_.Type("12 high street, anytown\n\n");
  // Return is pressed on each try to answer the message about the layout, until the form is in
  // front again. What was typed behind the hot key must not turn up in the form after that either.
  EXPECT_TRUE(Eventually([&] {
    display_.Press("Return");
    return display_.Desktop().ActiveWindow() == form.Window();
  }));
  EXPECT_EQ(form.Text(), "||||");
}

TEST_F(OnTheDesktop, EndsWhenToldToAlsoIfItCannotSave) {
  // With a file of that name in the way, the folder for the settings cannot be made. The end must
  // be orderly all the same, with 0.
  user_.folder.Write("Orvo Systems", "a file in the place of the folder");
  Start();
  program_->Signal(SIGTERM);
  EXPECT_EQ(program_->Wait(), 0);
}

TEST_F(OnTheDesktop, EndsWhenToldToDuringItsStart) {
  std::vector<std::string> command = installation_.Command();
  // Not a key, so the program stops at a message during its start. The signal has to end it from
  // there, with nobody to answer the message.
  command.push_back("-HOTKEY:none");
  program_.emplace(command);
  ASSERT_TRUE(Eventually([this] {
    const auto complaint = display_.Desktop().Describe(display_.Desktop().ActiveWindow());
    return complaint && complaint->title.ends_with("Application error");
  }));
  program_->Signal(SIGTERM);
  EXPECT_EQ(program_->Wait(), 0);
}

// It doesn't wait until the connection is given up.
TEST_F(OnTheDesktop, EndsWhenToldToWhileItsServerHangs) {
  const TestPort port;
  const RunningServer server(port.Place());
  const TestInstallation client("ServerAddress=" + port.Address() + "\n");
  program_.emplace(client.Command());
  ASSERT_TRUE(display_.PutsWindowAway(program_->Id()));
  const TestForm other;  // by then the program has done with its start, and waits for keys only
  server.Freeze();
  // With the server frozen the window still has to come up, and the signal then has to end the
  // program although no answer arrives.
  display_.Press("alt+q");
  ASSERT_TRUE(Eventually([this] { return HasFocus(); }));
  program_->Signal(SIGTERM);
  EXPECT_EQ(program_->Wait(), 0);
}

TEST_F(OnTheDesktop, ASecondStartBringsTheFirstForward) {
  Start();
  // In the first lap the window is still put away from the start. In the second it is up, and the
  // new form covers it. Each time the second process must end with 0 by itself.
  for (const char* was : {"minimised", "covered"}) {
    const TestForm other;
    EXPECT_EQ(TestProcess(installation_.Command()).Wait(), 0);
    EXPECT_TRUE(Eventually([this] { return HasFocus(); })) << was;
  }
}

TEST_F(OnTheDesktop, ASecondStartHandsItsSearchToTheFirst) {
  installation_.folder.Write("vurived.ini",
                             installation_.folder.Read("vurived.ini") + "UIAllowTypedown=No\n");
  Start();
  const TestForm form(5);
  std::vector<std::string> command = installation_.Command();
  command.push_back("-RUN:12 high street, anytown");
  EXPECT_EQ(TestProcess(command).Wait(), 0);
  EXPECT_TRUE(Eventually([&] {
    // Pressed on each try until the address is in the form, but only while the program has the
    // focus, so that no Return goes to the form.
    if (HasFocus()) display_.Press("Return");
    return form.Text().find("12 High Street") != std::string::npos;
  }));
}

TEST(WithoutADisplay, TheProgramSaysSoInOneLine) {
  // Removed from the test's own environment, because execl hands that on to the program.
  // EXPECT_EXIT runs the call in a child process, and the pattern allows one line on the error
  // output and nothing behind it.
  for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"}) unsetenv(name);
  EXPECT_EXIT(execl(ZEL_BIN "/zelfind", "zelfind", nullptr), testing::ExitedWithCode(1),
              "^zelfind: cannot open a display[^\n]*\n$");
}

}  // namespace
