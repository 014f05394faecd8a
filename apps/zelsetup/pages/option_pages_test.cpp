// The pages and dialogs for pasting, pop-up, user interface, Addenza lines and notifications.
#include <QtTest/qtestmouse.h>
#include <gmock/gmock.h>

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QWheelEvent>

#include "apps/zelsetup/commands.h"
#include "apps/zelsetup/controls/hot_key.h"
#include "apps/zelsetup/controls/line_box.h"
#include "apps/zelsetup/controls/paste_edit.h"
#include "apps/zelsetup/dialogs/popup_options.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/model/element_catalogue.h"
#include "apps/zelsetup/model/testing/test_editor.h"
#include "apps/zelsetup/pages/addenza.h"
#include "apps/zelsetup/pages/dataset_properties.h"
#include "apps/zelsetup/pages/notifications.h"
#include "apps/zelsetup/pages/pasting.h"
#include "apps/zelsetup/pages/pasting_options.h"
#include "apps/zelsetup/pages/user_interface.h"
#include "apps/zelsetup/testing/editor_test.h"
#include "engine/transport/testing/transport_fixture.h"
#include "engine/transport/typed_value.h"
#include "gui/framework/paste/hook_library.h"
#include "gui/framework/paste/paste.h"
#include "kernel/program/start.h"
#include "platform/desktop/testing/fake_desktop.h"

namespace {

using gui::Answer;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

int FocusedControl() { return gui::ControlId(QApplication::focusWidget()); }

class OptionPages : public EditorTest {
 protected:
  OptionPages() { copy_.KeepMappings({"GBR"}); }

  // What a save changes in the file beyond the date, once an untouched save has been made.
  std::vector<std::string> ChangesBy(Administrator& person, const std::function<void()>& edits) {
    person.Command(setup_command::kSave);
    const std::string before = copy_.Text();
    edits();
    person.Command(setup_command::kSave);
    std::vector<std::string> changes = copy_.ChangesSince(before);
    std::erase_if(changes,
                  [](const std::string& line) { return line.find("LastEdited") != line.npos; });
    return changes;
  }
};

// The keys that the paste engine queues for an address without lines.
std::vector<ReplayKeyCode> KeysQueuedFor(const std::string& configuration, const char* layout) {
  constexpr KXWindow kTarget = 5;
  static std::vector<ReplayKeyCode> queued;
  auto fake = std::make_unique<FakeDesktop>();
  fake->windows = {{.id = kTarget}};
  fake->active = kTarget;
  gui::SetDesktop(std::move(fake));
  gui::HookLibrary& hook = gui::TheHook();
  hook.replay_begin = [](uint16_t, uint32_t, uint16_t) { return 1; };
  hook.replay_key = [](uint32_t key) { return queued.push_back(key), 1; };
  hook.replay_wait = hook.replay_character = [](uint16_t) { return 1; };
  hook.replay_target = [](uintptr_t, int) {};
  hook.replay_end = [] {};

  kernel::KernelIniPush(kernel::IniFromText(configuration), kernel::IniFileName(KXKernelIniFile()));
  KXFmxPasteBegin(layout, "GBR", kTarget);
  EXPECT_EQ(KXFmxPasteEnd(), 0);
  KXKernelIniClose();
  return std::exchange(queued, {});
}

TEST_F(OptionPages, RecordedKeysBeatTheMenusAndReachThePasteEngine) {
  copy_.Set("Orders", "GBRPasteMode", "Keypress");
  Session([this](Administrator& person) {
    person.Open("United Kingdom/Orders/Pasting");
    person.Control(CPasting::kHeader).setFocus();
    const std::string before = copy_.Text();
    Administrator::Press("Ctrl+Space F2 Ctrl+C Ctrl+S Alt+F Ctrl+Tab F1");
    EXPECT_EQ(copy_.Text(), before);

    // Leaving the box ends the recording, and gives the commands back.
    person.Control(CPasting::kFooter).setFocus();
    person.Press("Ctrl+S");
    using desktop::kCtrl;
    EXPECT_THAT(KeysQueuedFor(copy_.Text(), "Orders"),
                ElementsAre(desktop::KeyNamed("F2")->virtual_key, kCtrl | 'C', kCtrl | 'S',
                            desktop::kAlt | 'F', kCtrl | desktop::kTabKey,
                            desktop::KeyNamed("F1")->virtual_key));
  });
}

TEST_F(OptionPages, TabGoesRoundThePasteBoxesAndEachHasItsOwnKey) {
  Session([this](Administrator& person) {
    const auto changes = ChangesBy(person, [&] {
      person.Open("United Kingdom/Orders/Pasting");
      person.Control(CPasting::kHeader).setFocus();
      person.Press("Tab");
      for (int row = 0; row <= 5; ++row) {
        EXPECT_EQ(FocusedControl(), CPasting::BeforeLine(row));
        if (row == 2) person.Type("c/o ");
        person.Press("Tab");
        if (row == 5) person.Type("{Enter}");
        person.Press("Tab");
      }
      EXPECT_EQ(FocusedControl(), CPasting::kFooter);
      person.Press("Tab");
      EXPECT_EQ(FocusedControl(), CPasting::kHeader);
      person.Press("Shift+Backtab");
      EXPECT_EQ(FocusedControl(), CPasting::kFooter);
      person.Press("Alt+E");
      EXPECT_EQ(FocusedControl(), CPasting::AfterLine(0));
    });
    EXPECT_THAT(changes, testing::UnorderedElementsAre("+[Orders]GBRPasteSelect2=c/o{Space}",
                                                       "+[Orders]GBRPasteLine5={Enter}"));
  });
}

TEST_F(OptionPages, AVisitChangesNothingThatThePagesCannotShow) {
  copy_.Set("Orders", "GBRPasteSpeed", "2000 Tab 300");
  copy_.Set("Orders", "GBRAddressLine5", "W10,TEasting,GBRXYZ.UNKNOWN");
  copy_.Set("Orders", "GBRAddressLineCount", "6");
  copy_.Set("Orders", "GBRAddenzaLines", "2");
  copy_.Set("Orders", "GBRPasteHeader", (std::string(600, 'x') + "\n{Tab}").c_str());
  copy_.Set("KXDefault", "Language", "33");
  copy_.Set("KXDefault", "GBRSecondaryResultDisplay", "Off");
  Session([this](Administrator& person) {
    const auto changes = ChangesBy(person, [&] {
      for (const char* page :
           {"United Kingdom", "United Kingdom/Orders/Pasting", "United Kingdom/Orders/Addenza",
            "User Interface Options", "United Kingdom/Orders/Pasting/Pasting Options"}) {
        person.Open(page);
      }
      EXPECT_FALSE(person.Configuration().IsModified());
    });
    EXPECT_THAT(changes, IsEmpty());

    // The wheel on its way down the page.
    QWheelEvent turn({}, {}, {}, {0, -120}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
    QApplication::sendEvent(&person.Control(CAdvPasting::kDelay), &turn);
    EXPECT_EQ(person.Control<QGroupBox>(CAdvPasting::kDelayGroup).title(),
              "Keypress &delay (2000 ms)");

    person.Control(CAdvPasting::kDelay).setFocus();
    Administrator::Press("PgDown Ctrl+S");
    EXPECT_EQ(copy_.Value("Orders", "GBRPasteSpeed"), "475");
  });
}

TEST_F(OptionPages, TheFileControlsWaitForTheFileMode) {
  copy_.Set("Orders", "GBRPasteMode", "Clipboard");
  Session([this](Administrator& person) {
    person.Open("United Kingdom/Orders/Pasting/Pasting Options");
    EXPECT_TRUE(person.Control<QAbstractButton>(CAdvPasting::kClipboard).isChecked());
    EXPECT_FALSE(person.Control(CAdvPasting::kBrowse).isEnabled());

    person.Click(CAdvPasting::kFile);
    answers_.files = {"/orders/Grün.txt"};
    person.Click(CAdvPasting::kBrowse);
    person.Command(setup_command::kSave);
    EXPECT_EQ(copy_.Value("Orders", "GBRPasteMode"), "File +/orders/Gr\xFCn.txt");
    person.Click(CAdvPasting::kOverwrite);
    person.Command(setup_command::kSave);
    EXPECT_EQ(copy_.Value("Orders", "GBRPasteMode"), "File /orders/Gr\xFCn.txt");

    auto& name = person.Control<QLineEdit>(CAdvPasting::kFileName);
    name.selectAll();
    name.insert("/заказы/Яна.txt");
    person.Command(setup_command::kSave);
    EXPECT_EQ(copy_.Value("Orders", "GBRPasteMode"), "File /заказы/Яна.txt");
  });
}

TEST_F(OptionPages, PopUpOptionsCloseUpTheirLinesAndKeepThoseBeyondTheSixth) {
  Session([this](Administrator& person) {
    person.Command(setup_command::kSave);
    zelsetup::PopupOptions& stored = person.Configuration().options.popup;
    WillOperate([](QDialog& dialog) {
      EXPECT_FALSE(gui::FindControl(&dialog, CAdvPopup::kLines[0])->isEnabled());
      Administrator::Press("Return");
    });
    person.Command(setup_command::kPopupOptions);
    EXPECT_FALSE(person.Configuration().IsModified());

    stored = {true, true, true, zelsetup::Engine::kNone, {"1", "2", "3", "4", "5", "6", "7"}};
    WillOperate([this](QDialog& dialog) {
      Administrator::Press("Alt+2 Backspace Alt+3");
      Administrator::Type("!");
      gui::FindControl(&dialog, CAdvPopup::kCopy)->setFocus();
      Administrator::Press("Space");
      gui::FindControl<QComboBox>(&dialog, CAdvPopup::kEngine)->setCurrentText("Keyfinder");
      answers_.Will(Answer::kNo);
      Administrator::Press("Esc Return");
    });
    person.Command(setup_command::kPopupOptions);
    EXPECT_EQ(
        stored,
        (zelsetup::PopupOptions{
            false, false, false, zelsetup::Engine::kKeyFinder, {"1", "3!", "4", "5", "6", "7"}}));
  });
}

TEST_F(OptionPages, TheProgramsHotKeyIsNoLayoutsAndOneSearchStaysAllowed) {
  Session([this](Administrator& person) {
    person.Open("User Interface Options");
    person.Control(CSysOpts::kLanguage).setFocus();
    person.Press("Alt+H");
    ASSERT_EQ(FocusedControl(), CSysOpts::kHotKey);
    Administrator::Press("Shift+K Alt+P Ctrl+Tab");
    EXPECT_FALSE(person.Page().isAncestorOf(QApplication::focusWidget()));
    EXPECT_THAT(answers_.asked, ElementsAre(HasSubstr("'ALT+P' already used by GBR/Orders")));

    for (const int box :
         {CSysOpts::kAllowSingleLine, CSysOpts::kAllowKeyfinder, CSysOpts::kAllowTypedown}) {
      person.Click(box);
    }
    person.Command(setup_command::kSave);
    const zelsetup::GeneralOptions saved = zelsetup::ReadOptions(kernel::IniFromText(copy_.Text()));
    EXPECT_TRUE(saved.allow_single_line && saved.allow_verification);
    EXPECT_FALSE(saved.allow_typedown || saved.allow_key_finder);
    EXPECT_EQ(copy_.Value("KXDefault", "HotKey"), "CTRL+K\nALT+P [Orders,GBR]");

    person.Click(CSysOpts::kAllowSingleLine);
    EXPECT_TRUE(person.Control<QCheckBox>(CSysOpts::kAllowTypedown).isChecked());
  });
}

TEST_F(OptionPages, OnlyAMappingWithASecondarySetSaysHowItsResultsShow) {
  copy_.Set("KXDefault", "DataMappings", "GBR,United Kingdom,GBR\nLPN,Both,LPG+GBR");
  Session([this](Administrator& person) {
    person.Open("United Kingdom");
    EXPECT_EQ(person.Control<QLabel>(CDataMap::kBaseFacts.release).text(), "15/03/2026");
    EXPECT_EQ(gui::FindControl(&person.Page(), CDataMap::kDisplayGroup), nullptr);

    person.Open("Both");
    EXPECT_EQ(person.Control<QLabel>(CDataMap::kSecondaryFacts.identifier).text(), "GBR");
    person.Click(CDataMap::kOn);
    EXPECT_FALSE(person.Control(CDataMap::kAllPrompt).isEnabled());
    person.Control<QLineEdit>(CDataMap::kSecondaryPrompt).setText("Look further");
    person.Command(setup_command::kSave);
    EXPECT_EQ(copy_.Value("KXDefault", "LPNSecondaryResultDisplay"), "On");
    EXPECT_EQ(copy_.Value("KXDefault", "LPNExpandSecondaryDataSetPrompt"), "Look further");
  });
}

// Both are counted from 0.
void AddItem(Administrator& person, int set, int item) {
  person.Control<QPushButton>(CAddenza::kAddItem)
      .menu()
      ->actions()
      .at(set)
      ->menu()
      ->actions()
      .at(item)
      ->trigger();
}

TEST_F(OptionPages, AddenzaItemsAreAddedAndBlankLinesDroppedWithOneWarning) {
  Session([this](Administrator& person) {
    person.Open("United Kingdom/Orders/Addenza");
    auto& box = person.Control<KXCAddrLineBox>(CAddenza::kLines);
    box.Select({.row = 1});
    EXPECT_FALSE(person.Control(CAddenza::kDeleteLine).isEnabled());
    AddItem(person, 0, 1);
    for (int time = 0; time < 2; ++time) {
      person.Click(CAddenza::kInsertLine);
      person.Command(setup_command::kSave);
    }
    EXPECT_THAT(answers_.asked, ElementsAre("Removing 1 blank Addenza line(s) as unnecessary."));
    EXPECT_EQ(copy_.Value("Orders", "GBRAddenzaLines"), "2");
    EXPECT_EQ(copy_.Value("Orders", "GBRAddressLine6"), "W60,GBRGRD.NORTHING");

    while (box.LineCount() < KXLayout::kMostLines) person.Click(CAddenza::kInsertLine);
    box.Select({.row = KXLayout::kMostLines});
    AddItem(person, 0, 0);
    EXPECT_EQ(answers_.asked.back(), "The maximum number of addenza lines in a layout is 50.");
  });
}

TEST_F(OptionPages, AnImputedItemHasAMenuOfItsFormsInAdvancedMode) {
  Session([](Administrator& person) {
    const AddenzaSetDef sets[] = {
        {.code = "GBRDEM",
         .description = "People",
         .fields = {{.name = "Age", .flags = KXAddrElem::kImputable}, {.name = "Pets"}}}};
    KXLayout& layout = *person.Configuration().FindDataMap("GBR")->GetLayout(0);
    layout.addenza_elements = zelsetup::AddenzaCatalogue(sets, {});
    person.Open("United Kingdom/< Default >/Addenza");
    person.Choose(CAddenza::kAddItem, "People/Age");
    person.Command(setup_command::kAdvancedMode);
    person.Choose(CAddenza::kAddItem, "People/Age/Age (Is imputed?)");
    person.Choose(CAddenza::kAddItem, "People/Pets");
    EXPECT_EQ(person.Control<KXCAddrLineBox>(CAddenza::kLines).Lines().front().Value(),
              "W60,GBRDEM.Age,GBRDEM.Age.IsImputed,GBRDEM.Pets");
  });
}

TEST_F(OptionPages, TheLastDpvItemGoesOnlyAfterAWarning) {
  copy_.Set("KXDefault", "DataMappings", "USA,United States,USA+USANAM\nWLS,Wales,WLS");
  Session([this](Administrator& person) {
    person.Open("United States/< Default >/Addenza");
    auto& box = person.Control<KXCAddrLineBox>(CAddenza::kLines);
    for (int item = 0; item < 2; ++item) AddItem(person, 0, item);
    box.Select({.entry = 1});
    AddItem(person, 0, 2);
    box.Select({.entry = 1});
    person.Click(CAddenza::kRemoveItem);
    EXPECT_THAT(answers_.asked, IsEmpty());

    box.Select({.entry = 1});
    box.setFocus();
    answers_.Will(Answer::kNo);
    person.Press("Del");
    EXPECT_NE(box.CurrentElement(), nullptr);

    // Nor does another item take its place unasked, from the menu or by dragging.
    answers_.Will(Answer::kNo);
    AddItem(person, 1, 0);
    box.Select({.entry = 2});
    AddItem(person, 1, 0);
    answers_.Will(Answer::kYes);
    answers_.Will(Answer::kNo);
    const QPoint dpv_item = box.EntryRect({.entry = 1}).center();
    QTest::mousePress(box.viewport(), Qt::LeftButton, {}, box.EntryRect({.entry = 3}).center());
    QTest::mouseMove(box.viewport(), dpv_item);
    QTest::mouseRelease(box.viewport(), Qt::LeftButton, {}, dpv_item);
    const auto warning = HasSubstr("disable DPV");
    EXPECT_THAT(answers_.asked, ElementsAre(warning, warning, HasSubstr("replace"), warning));
    EXPECT_THAT(box.Lines().front().Value(), testing::MatchesRegex("W60,USADPV[^,]*,[^,]*"));

    answers_.Will(Answer::kYes);
    person.Click(CAddenza::kDeleteLine);
    EXPECT_EQ(box.LineCount(), 0);

    person.Open("Wales/< Default >/Addenza");
    EXPECT_FALSE(person.Control(CAddenza::kInsertLine).isEnabled());
    EXPECT_FALSE(person.Control(CAddenza::kAddItem).isEnabled());
  });
}

TEST_F(OptionPages, TheTestEmailIsSavedForAndHandedToTheServer) {
  Session([this](Administrator& person) {
    person.Open("Notification Options");
    for (const auto& [id, value] : {std::pair{CNotifications::kMailServer, "mail1"},
                                    {CNotifications::kSender, "admin"},
                                    {CNotifications::kRecipient, "boss"}}) {
      person.Control(id).setFocus();
      person.Type(value);
    }
    EXPECT_FALSE(person.Control(CNotifications::kSendTest).isEnabled());
    person.Click(CNotifications::kAutoEmail);
    person.Click(CNotifications::kSendTest);
    EXPECT_EQ(answers_.asked.back(), "Error: Server failed to send test email!");
    EXPECT_EQ(copy_.Value("KXDefault", "DiscrepancyEmail"), "boss");
    {
      const zelsetup::FullDisk full;
      person.Click(CNotifications::kSendTest);
    }
    EXPECT_THAT(std::exchange(answers_.errors, {}),
                testing::ElementsAre(HasSubstr("Cannot save settings")));

    std::string request;
    auto note = [&request](COMConnection&, const COMMessage& message) {
      request.assign(message.bytes.begin(), message.bytes.end());
      return 0;
    };
    ASSERT_EQ(COMDispatch(COMRegister{.end_point = person.Configuration().LocalServers(),
                                      .first_code = 1701,
                                      .last_code = 1800,
                                      .handler = std::make_shared<transport::TestHandler>(note)}),
              0);
    person.Click(CNotifications::kSendTest);
    EXPECT_THAT(answers_.asked.back(), HasSubstr("Test address discrepancy email sent"));

    ByteReader in(request.data(), request.size());
    EXPECT_THAT((std::array{in.U32(), in.U32(), in.U32(), in.U32()}), ElementsAre(1, 23, 0, 0));
    EXPECT_THAT(
        ACCValue::Read(in, ACCValue::Form::kCompact).text,
        testing::MatchesRegex(
            "XMC:Address Discrepancy Test\t<.xml.*<Test><Message>Test data discrepancy email"
            "</Message><From>admin</From><Using>mail1</Using>"
            "<On>../../..</On><At>[0-9]+:..:..</At></Test>\n"));
  });
}

}  // namespace
