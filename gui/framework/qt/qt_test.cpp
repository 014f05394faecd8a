/*
 * Runs the Qt layer against fixed examples: text conversion, key codes, colours and icons,
 * commands, application-wide key and mouse handling, and window placement. Tests of plain
 * conversions and colours need no application. The others first create a TestApplication, or a
 * TestUser and then StartQt on the offscreen platform, and only then their widgets, so that the
 * widgets are destroyed before the application. Those with StartQt test what the running
 * application adds to ordinary widgets. Input is simulated with QTest or sent as events, and the
 * result is read from the widget or from what a callback recorded.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QtTest/qtest_widgets.h>
#include <QAbstractItemView>
#include <QAction>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMainWindow>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QScreen>
#include <QVBoxLayout>

#include "gui/framework/base/app_common.h"
#include "gui/framework/qt/commands.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/keys.h"
#include "gui/framework/qt/placement.h"
#include "gui/framework/qt/start.h"
#include "gui/framework/qt/storable_text.h"
#include "gui/framework/qt/testing/looks.h"
#include "gui/framework/qt/testing/scripted_answers.h"
#include "gui/framework/qt/testing/test_application.h"
#include "gui/framework/qt/text.h"

namespace gui {
namespace {

TEST(QtText, CrossesOverWithTheEuroSignAndComposedAccents) {
  EXPECT_EQ(ToQt("\x80 Gr\xFCn"), "€ Grün");
  // The u and its combining dots become the single byte FC. Ж has no byte of its own here and
  // comes out as 90.
  EXPECT_EQ(FromQt("€ Gru\u0308n Ж"), "\x80 Gr\xFCn \x90");
  EXPECT_EQ(WithoutMnemonic("&Go " + Literal("A & B")), "Go A & B");
  EXPECT_EQ(BoxText("One\r\nTwo"), "One\nTwo");
  // Of the 60,000 lines the first 100 stay, each with its line break, and the dots follow the last
  // break.
  EXPECT_EQ(BoxText(QString("x\r\n").repeated(60'000)), QString("x\n").repeated(100) + "...");
}

TEST(QtText, ABoxShowsPathsInTheLettersOfTheSystem) {
  for (const char* path : {"No file: /home/Наталья Я/k.ini", "/home/Tāmaki"}) {
    // ToQt has made a letter of each UTF-8 byte, so BoxText must put the bytes together again
    // before the path can be read.
    EXPECT_EQ(BoxText(ToQt(path)), path);
    EXPECT_EQ(BoxText(path), path);
  }
  // Here E9 is followed by a colon, which cannot continue a UTF-8 sequence, so the bytes keep
  // their one-byte reading.
  EXPECT_EQ(BoxText(ToQt("Caf\xE9: /home/M\xFCller/\x80")), "Café: /home/Müller/€");
}

TEST(StorableText, GivesLettersThatHaveOneTheirPlainForm) {
  // Only letters that need it change: in "Łódź" the Ł and the ź lose their marks but the ó stays.
  // Greek has no plain form to take and is left whole.
  for (const auto& [typed, kept] : {std::pair("Łódź 5", "Lódz 5"),
                                    {"Tāmaki", "Tamaki"},
                                    {"Αθήνα", "Αθήνα"},
                                    {"Köln", "Köln"}}) {
    QString text = typed;
    TakePlainLetters(text);
    EXPECT_EQ(text, QString(kept));
  }
}

TEST(StorableText, TakesTheBlanksAndHyphensOfWebPagesAndNoLetterThatWouldChange) {
  for (const char* text :
       {"Flat\u202F2\u20113,\u200B She\uFB03eld", "½ Köln™ €5²", "No \u2116 5"}) {
    EXPECT_TRUE(IsStorable(text)) << text;
  }
  // The text is judged as it stands: Ł is refused although TakePlainLetters has an L for it.
  for (const char* text : {"Łódź", "Αθήνα", "٣", "𠀀", "a → b", "₹5"}) {
    EXPECT_FALSE(IsStorable(text)) << text;
  }
}

TEST(StorableText, WhatAFieldHasNoRoomForIsToldOnce) {
  const TestApplication application;
  ScriptedAnswers person;
  QLineEdit field("12");
  field.setMaxLength(4);
  KeepTextStorable(field);
  // The field holds 2 of its 4 characters, so 3 and 4 fit while 5 and 6 are both refused. Two
  // refusals must still give one message.
  QTest::keyClicks(&field, "3456");
  QApplication::processEvents();
  EXPECT_EQ(field.text(), "1234");
  EXPECT_THAT(person.asked, testing::ElementsAre(testing::HasSubstr("up to 4 characters")));
}

TEST(QtKeys, LettersFollowTheLayoutAndTheRestItsPlace) {
  const TestApplication application;
  const struct {
    const char* what;
    int key;
    Qt::KeyboardModifiers modifiers;
    // The X key code, which names the physical key whatever the layout; 0 when it is unknown. Key
    // 16 with Shift types a slash on a German keyboard and still counts as Shift+7, while key 29
    // counts as Z because a Latin letter goes before the place.
    uint32_t place;
    ReplayKeyCode expected;
  } cases[] = {
      {"German Z", Qt::Key_Z, {}, 29, 'Z'},
      {"German Shift+7", Qt::Key_Slash, Qt::ShiftModifier, 16, '7' | desktop::kShift},
      {"French comma where M would be", Qt::Key_Comma, {}, 58, 0xBC},
      {"Russian letter where Q would be", 0x419, Qt::AltModifier, 24, 'Q' | desktop::kAlt},
      {"no place known", Qt::Key_Exclam, Qt::ShiftModifier, 0, '1' | desktop::kShift},
      {"Shift+Tab", Qt::Key_Backtab, {}, 23, desktop::kTabKey | desktop::kShift},
      {"Home on the keypad", Qt::Key_Home, Qt::KeypadModifier, 79, 0x24},
      {"7 on the keypad", Qt::Key_7, Qt::KeypadModifier, 79, 0x67},
      {"Ctrl alone", Qt::Key_Control, Qt::ControlModifier, 37, 0},
  };
  for (const auto& test : cases) {
    // The place goes in as the native scan code. The native virtual key and modifiers are 0, so
    // the result can rest only on the Qt key, its modifiers and the place.
    const QKeyEvent event(QEvent::KeyPress, test.key, test.modifiers, test.place, 0, 0);
    EXPECT_EQ(KeyCodeOf(event), test.expected) << test.what;
  }
}

TEST(Colours, AreReadableOnEveryGrey) {
  // Steps of 15 reach 255 exactly, so black and white are both among the 18 greys.
  for (int grey = 0; grey <= 255; grey += 15) {
    const QColor background(grey, grey, grey);
    for (Tone tone : {Tone::kSuccess, Tone::kInformation, Tone::kWarning, Tone::kError}) {
      EXPECT_GE(Contrast(ToneColour(tone, background), background), kReadableContrast) << grey;
    }
  }
}

// Only opaque pixels count, as the smoothed edges of a drawing have mixed colours. An icon that
// draws nothing has no pixels to visit and gives false.
bool HasPixel(const QIcon& icon, const std::function<bool(QColor)>& wanted) {
  const QImage image = icon.pixmap(48).toImage();
  for (int at = 0; at < image.width() * image.height(); ++at) {
    // One index runs through the image row by row: at a width of 48, index 50 is column 2 of row
    // 1.
    const QColor colour = image.pixelColor(at % image.width(), at / image.width());
    if (colour.alpha() == 255 && wanted(colour)) return true;
  }
  return false;
}

TEST(Icons, FollowThePaletteAndEveryFlagDraws) {
  const TestApplication application;
  // Made once, before the palette changes, so the same icon has to take up each new ink when it is
  // drawn.
  const QIcon house = Icon("house");
  for (const QColor ink : {Qt::red, Qt::white}) {
    QPalette palette;
    palette.setColor(QPalette::WindowText, ink);
    QApplication::setPalette(palette);
    EXPECT_TRUE(HasPixel(house, [&](QColor colour) { return colour == ink; }));
  }

  for (const char* code :
       {"AUS", "BEL", "CAN", "CHE", "DEU", "DNK", "ESP", "FIN", "FRA", "gbr", "GRC", "IRL",
        "ITA", "LUX", "MEX", "NLD", "NOR", "NZL", "PRT", "SGP", "SWE", "USA", "WLS"}) {
    EXPECT_TRUE(HasPixel(FlagIcon(code), [](QColor colour) { return colour.saturation() > 99; }))
        << code;
  }
}

TEST(Commands, TakeTheirKeysFromALineEdit) {
  const TestApplication application;
  QWidget window;
  QLineEdit edit(&window);
  constexpr Command kTable[] = {{.id = 7, .keys = "Ctrl+N; Ctrl+Z"}};
  std::vector<int> run;
  const Commands commands(&window, kTable, [&](int id) { run.push_back(id); });
  window.show();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&window));

  QTest::keyClicks(&edit, "ab");
  // Ctrl+Z is also the undo key of a line edit. The text must still be "ab" afterwards, which
  // shows that the command ran instead of the undo and not besides it.
  QTest::keyClick(&edit, Qt::Key_Z, Qt::ControlModifier);
  EXPECT_EQ(run, std::vector{7});
  EXPECT_EQ(edit.text(), "ab");
}

TEST(Commands, LeaveTheKeysOfAnOpenListToIt) {
  const TestApplication application;
  QWidget window;
  QComboBox box(&window);
  box.addItems({"one", "two"});
  constexpr Command kTable[] = {{.id = 7, .keys = "Esc"}, {.id = 8, .keys = "Return"}};
  std::vector<int> run;
  const Commands commands(&window, kTable, [&](int id) { run.push_back(id); });
  window.show();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&window));

  box.showPopup();
  QTest::keyClick(box.view(), Qt::Key_Escape);
  // The list takes Escape for itself and closes; the command on the same key must not run as well.
  EXPECT_TRUE(run.empty());
  EXPECT_FALSE(box.view()->isVisible());

  box.showPopup();
  QTest::keyClick(box.view(), Qt::Key_Down);
  QTest::keyClick(box.view(), Qt::Key_Return);
  EXPECT_EQ(box.currentText(), "two");
  EXPECT_FALSE(box.view()->isVisible());
  EXPECT_TRUE(run.empty());
}

TEST(Commands, WhatIsTypedAfterATapOnAltOrAMenuArrives) {
  const TestApplication application;
  QMainWindow window;
  auto* edit = new QLineEdit;
  window.setCentralWidget(edit);
  const Commands commands(&window, {}, [](int) {});
  QMenu* menu = window.menuBar()->addMenu("&View");
  menu->addAction("&Other");
  window.show();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
  edit->setFocus();

  QTest::keyClick(edit, Qt::Key_Alt);
  // Sent to whatever has the focus now, since a tap on Alt can move it to the menu bar. Naming the
  // edit here would hide that.
  QTest::keyClicks(QApplication::focusWidget(), "12 ");
  window.menuBar()->setActiveAction(menu->menuAction());
  ASSERT_EQ(QApplication::activePopupWidget(), menu);
  QTest::keyClick(menu, Qt::Key_Escape);
  // The first letter is the mnemonic of the View menu, so it would open the menu again if the menu
  // bar were still listening for keys.
  QTest::keyClicks(QApplication::focusWidget(), "view");
  EXPECT_EQ(edit->text(), "12 view");
}

TEST(Commands, TheKeysOfAMenuStayOnASmallScreen) {
  const TestApplication application(kSmallScreen);
  QMainWindow window;
  const Commands commands(&window, {}, [](int) {});
  QMenu* menu = window.menuBar()->addMenu("&Data");
  menu->setStyle(window.menuBar()->style());
  const QString keys = "Ctrl+Shift+GBR";
  QString name = "United Kingdom";
  // Reads the name anew at each call, so the loop below sees it grow until name and keys fill 80%
  // of the room.
  const auto width = [&] { return menu->fontMetrics().horizontalAdvance(name + keys); };
  while (width() < RoomOnScreen(menu) * 8 / 10) name += 'm';
  for (int item = 0; item < 2; ++item) menu->addAction(name + u'\t' + keys);
  // Wider than the letters alone, so there is space left between a name and its keys.
  EXPECT_GT(menu->sizeHint().width(), width());
  EXPECT_LE(menu->sizeHint().width(), menu->screen()->availableSize().width());
}

TEST(ContextMenu, OpensByShiftF10Too) {
  const TestUser user;
  // Qt reads the platform when the application is created, so this has to come before StartQt.
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  const std::shared_ptr<void> qt = StartQt("test");
  QWidget window;
  window.setFocusPolicy(Qt::StrongFocus);
  window.setContextMenuPolicy(Qt::CustomContextMenu);
  int opened = 0;
  QObject::connect(&window, &QWidget::customContextMenuRequested, [&] { ++opened; });
  window.show();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
  window.setFocus();
  // Goes to the native window rather than the widget, and so takes the way of a real key through
  // the application.
  QTest::keyClick(window.windowHandle(), Qt::Key_F10, Qt::ShiftModifier);
  EXPECT_EQ(opened, 1);
}

TEST(HeldKeys, ArePressedOnce) {
  const TestUser user;
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  const std::shared_ptr<void> qt = StartQt("test");
  struct Window : QWidget {
    void keyPressEvent(QKeyEvent* key) override { presses += key->isAutoRepeat() ? 'r' : 'p'; }
    std::string presses;
  } window;
  window.show();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
  const auto send = [&](QEvent::Type type, quint64 time) {
    // The event is not marked as a repeat, so an 'r' can only come from the application's own
    // handling of the times.
    QKeyEvent key(type, Qt::Key_Return, {}, 36, 0, 0, "\r");
    key.setTimestamp(time);
    QCoreApplication::sendEvent(window.windowHandle(), &key);
  };
  send(QEvent::KeyPress, 100);
  // A held key arrives as a release and a press with the same time. The release at 640 and the
  // press at 700 lie apart, so that press is a new one.
  for (const quint64 repeated : {600, 630}) {
    send(QEvent::KeyRelease, repeated);
    send(QEvent::KeyPress, repeated);
  }
  send(QEvent::KeyRelease, 640);
  send(QEvent::KeyPress, 700);
  EXPECT_EQ(window.presses, "prrp");
}

TEST(MenuLetters, AreNotWrittenIntoAField) {
  const TestUser user;
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  const std::shared_ptr<void> qt = StartQt("test");
  QLineEdit field;
  QTest::keyClick(&field, Qt::Key_Y, Qt::AltModifier);
  // A letter without Alt still arrives, so the field has not simply gone deaf.
  QTest::keyClick(&field, Qt::Key_Z);
  EXPECT_EQ(field.text(), "z");
}

TEST(TextBox, NothingIsDraggedOutOfIt) {
  const TestUser user;
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  const std::shared_ptr<void> qt = StartQt("test");
  QPlainTextEdit box("12 High Street");
  box.show();
  box.selectAll();
  QTest::mousePress(box.viewport(), Qt::LeftButton, {}, box.cursorRect().center());
  // A press on selected text normally keeps the selection, ready to be dragged. That it is gone
  // shows that the press only set the cursor.
  EXPECT_FALSE(box.textCursor().hasSelection());
}

TEST(Placement, ComesBackUnlessItIsOffTheScreen) {
  const TestApplication application;
  // QRect::right() is the last column inside, so one more is the first column outside.
  const int edge = QApplication::primaryScreen()->availableGeometry().right() + 1;
  QWidget before, after;
  EXPECT_FALSE(RestorePlacement(after));

  // IsWithinReach asks for 100 pixels in each direction. The height of 200 is ample, so the width
  // alone decides: 100 is enough and 99 is not.
  for (const int overlap : {100, 99}) {
    before.setGeometry(edge - overlap, 40, 300, 200);
    ASSERT_TRUE(SavePlacement(before));
    EXPECT_EQ(RestorePlacement(after), overlap == 100);
    // In the second round the restore is refused, and the window must keep the place from the
    // first.
    EXPECT_EQ(after.geometry(), QRect(edge - 100, 40, 300, 200));
  }

  // As after a change to a smaller screen.
  before.setGeometry(100, 40, edge + 300, 200);
  // Saved at its full width and reduced only on restoring: on a screen 800 wide, 1100 becomes 760,
  // which is 95%, and the window is centred.
  ASSERT_TRUE(SavePlacement(before));
  ASSERT_TRUE(RestorePlacement(after));
  EXPECT_TRUE(QApplication::primaryScreen()->availableGeometry().contains(after.geometry()));
}

TEST(Placement, ADialogThatIsTooWideOrTooTallScrollsAndKeepsItsButtons) {
  const TestApplication application;
  const QSize screen = QApplication::primaryScreen()->availableSize();
  // One pixel too many in one direction at a time, so that each direction must be enough by itself
  // to bring in the scrolling.
  for (const QSize size : {QSize(screen.width() + 1, 10), QSize(10, screen.height() + 1)}) {
    QDialog dialog;
    auto* layout = new QVBoxLayout(&dialog);
    auto* content = new QWidget;
    content->setMinimumSize(size);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Help);
    layout->addWidget(content);
    // Added last, because ScrollContent keeps a button box in view only when it is the last item
    // of the layout.
    layout->addWidget(buttons);
    dialog.show();
    FitIntoScreen(dialog);
    const QRect area({}, screen);
    EXPECT_TRUE(area.contains(QRect({}, dialog.size())));
    EXPECT_TRUE(dialog.rect().contains(QRect(buttons->mapTo(&dialog, QPoint()), buttons->size())));
  }
}

}  // namespace
}  // namespace gui
