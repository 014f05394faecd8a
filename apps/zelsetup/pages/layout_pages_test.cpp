// The pages of a layout's format, worked with keys and mouse.
#include <QtTest/qtestmouse.h>

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QMenu>
#include <QMenuBar>
#include <QTimer>

#include "apps/zelsetup/commands.h"
#include "apps/zelsetup/controls/hot_key.h"
#include "apps/zelsetup/controls/line_box.h"
#include "apps/zelsetup/controls/preview.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/pages/address_format.h"
#include "apps/zelsetup/pages/element_pages.h"
#include "apps/zelsetup/pages/fix_menu.h"
#include "apps/zelsetup/pages/format_options.h"
#include "apps/zelsetup/pages/layout_manager.h"
#include "apps/zelsetup/pages/layout_properties.h"
#include "apps/zelsetup/pages/layout_summary.h"
#include "apps/zelsetup/testing/editor_test.h"
#include "apps/zelsetup/window/cfg_tree.h"
#include "apps/zelsetup/window/main_frame.h"

namespace {

using gui::Answer;
using testing::ElementsAre;
using testing::HasSubstr;
using zelsetup::Place;

// Each test works on a copy of the configuration through an Administrator, who opens pages and
// presses keys. The effects are checked on the screen, in the preview and in the saved file.
class LayoutPages : public EditorTest {
 protected:
  // GBR has the layout Orders that most tests use. GBN offers separators and conditional formats,
  // LPN has a secondary set, and DEU takes the new hot key.
  LayoutPages() { copy_.KeepMappings({"GBR", "GBN", "DEU", "LPN"}); }

  // The page is a path that starts with a slash and is added to that of the layout.
  void OnOrders(const std::string& page, const Work& work) {
    Session([&](Administrator& person) {
      person.Open("United Kingdom/Orders" + page);
      work(person);
    });
  }

  // Each call saves first, so it also writes all that was changed before. The key is given without
  // its prefix: "AddressLine1" reads "GBRAddressLine1".
  std::string Saved(Administrator& person, const std::string& key) {
    person.Command(setup_command::kSave);
    return copy_.Value("Orders", ("GBR" + key).c_str());
  }

  static void Drag(Administrator& person, Place from, std::optional<Place> to) {
    auto& box = person.Control<KXCAddrLineBox>(CFormat::kLinesId);
    // Without a target the drag ends to the left of the box, at x = -20, which asks for the
    // element to be unfixed.
    const QPoint end = to ? box.EntryRect(*to).center() : QPoint(-20, 20);
    QTest::mousePress(box.viewport(), Qt::LeftButton, {}, box.EntryRect(from).center());
    QTest::mouseMove(box.viewport(), end);
    QTest::mouseRelease(box.viewport(), Qt::LeftButton, {}, end);
  }

  static void PickRow(Administrator& person, int list_id, const char* name) {
    auto& list = person.Control<QTreeWidget>(list_id);
    list.setFocus();
    // With no match value(0) gives a null pointer, which the check below reports by name.
    list.setCurrentItem(list.findItems(name, Qt::MatchFixedString).value(0));
    ASSERT_NE(list.currentItem(), nullptr) << name;
  }
};

TEST_F(LayoutPages, ElementsAreDraggedAndThePreviewFollows) {
  copy_.Set("Orders", "GBRAddressLine4", "W30,TPostcode,\"UK \",C11");
  OnOrders("/Address Format", [this](Administrator& person) {
    EXPECT_EQ(person.Preview(), "|12 High Street|Anytown|UK AB1 2CD");
    // Lines count from 0 and a line's elements from 1. So {2, 1} is the town in the third line,
    // and entry 0 of the fourth puts it before the elements there.
    Drag(person, {2, 1}, Place{3, 0});
    EXPECT_THAT(person.Preview(), testing::ContainsRegex("Street\\|\\|.*Anytown.*AB1 2CD$"));
    // The postcode is now third in its line, after the town and the fixed text, and moves to the
    // fifth line.
    Drag(person, {3, 3}, Place{4, 0});
    const std::string moved = person.Preview();
    EXPECT_THAT(moved, testing::EndsWith("|AB1 2CD"));

    // A drop on an element asks whether to replace it, and a drop outside asks whether to unfix.
    // After two refusals the preview must be as it was.
    answers_.Will(Answer::kNo);
    Drag(person, {4, 1}, Place{0, 1});
    answers_.Will(Answer::kNo);
    Drag(person, {4, 1}, std::nullopt);
    EXPECT_EQ(person.Preview(), moved);
    EXPECT_THAT(answers_.asked, ElementsAre(HasSubstr("replace the Organisation element"),
                                            HasSubstr("want to unfix")));

    answers_.Will(Answer::kYes);
    // The postcode replaces the town, which had come to stand first in the fourth line. That is
    // why C11 is saved before the text "UK ".
    Drag(person, {4, 1}, Place{3, 1});
    answers_.Will(Answer::kYes);
    Drag(person, {0, 1}, std::nullopt);
    // With its only element unfixed, the line keeps its width and its title.
    EXPECT_EQ(Saved(person, "AddressLine1"), "W40,TCompany");
    EXPECT_EQ(Saved(person, "AddressLine4"), "W30,TPostcode,C11,\"UK \"");
    EXPECT_EQ(Saved(person, "AddressLine6"), "W10,TEasting,GBRGRD.EASTING");
  });
}

TEST_F(LayoutPages, LinesAreArrangedWithoutAMouse) {
  OnOrders("/Address Format", [this](Administrator& person) {
    person.Press("Ctrl+Tab Down Down Right Del Ctrl+End");
    EXPECT_FALSE(person.Control(CFormat::kDeleteId).isEnabled());
    person.Choose(CFormat::kFixId, "Town");
    person.Choose(CFormat::kFixId, "Street/Whole Street");
    // Left goes back to the street just fixed, so the next choice replaces it. Only the town and
    // the flow element are left in the line.
    person.Press("Left");
    person.Choose(CFormat::kFixId, "[...]");
    EXPECT_EQ(Saved(person, "AddressLine5"), "W60,L21,...");

    // Each row starts from the width that the one before has left. 0 is raised to 1 and 9999 is
    // cut to 120. Escape and an empty field keep the old width, while saving takes over what has
    // been typed.
    for (const auto& [keys, width] : {std::pair{"0 Return", "W1,"},
                                      {"9 9 9 9 Tab", "W120,"},
                                      {"7 Esc", "W120,"},
                                      {"Backspace Return", "W120,"},
                                      {"4 5 Ctrl+S", "W45,"}}) {
      person.Click(CFormat::kEditWidthId);
      person.Press(keys);
      EXPECT_THAT(Saved(person, "AddressLine5"), testing::StartsWith(width)) << keys;
      EXPECT_TRUE(person.Control(CFormat::kLinesId).hasFocus()) << keys;
    }

    person.Press("Ctrl+Home");
    // The layout has five address lines. Four are deleted, and the fifth attempt brings the first
    // message.
    for (int i = 0; i < 5; ++i) person.Click(CFormat::kDeleteId);
    // From one line, 49 insertions reach the limit of 50, and the last click brings the second
    // message. The saved count is 51 because it includes the Addenza line.
    for (int i = 0; i < 50; ++i) person.Click(CFormat::kInsertId);
    EXPECT_EQ(Saved(person, "AddressLineCount"), "51");
    EXPECT_THAT(answers_.asked,
                ElementsAre("A layout must contain at least one address line",
                            "The maximum number of address lines in a layout is 50."));
  });
}

// Writes a menu as one line of text, so that a test can compare it whole. A separator becomes a
// dash, and the items of a submenu follow its title in brackets.
std::string Outline(const QMenu& menu) {
  std::string outline;
  for (const QAction* item : menu.actions()) {
    outline += item->isSeparator() ? "-" : item->text().toStdString();
    outline += item->menu() != nullptr ? "(" + Outline(*item->menu()) + ") " : " ";
  }
  // Each item adds a blank after itself, and the last one is cut off.
  return outline.substr(0, outline.size() - 1);
}

TEST_F(LayoutPages, TheFixMenuGroupsPartsRepeatsAndSubmittedForms) {
  using E = KXAddrElem;
  // The order matters, as the builder takes a submitted form and the parts from behind their
  // element. "Typed" is marked as having parts too, yet must stay a plain item, and "Hidden" must
  // not appear at all.
  KXAddrElemPList catalogue;
  for (const auto& [name, kind] :
       {std::pair{"Street", E::kStandard | E::kHasSubItems | E::kHasSubmitted},
        {"Typed", E::kSubmitted | E::kHasSubItems},
        {"Name", E::kStandard | E::kSubItem},
        {"Lines", E::kStandard | E::kAllRepeats | E::kRepeated},
        {"Line1", E::kStandard | E::kRepeated | E::kAdvanced},
        {"Hidden", E::kStandard | E::kNotOffered},
        {"A&B", 0},
        {"County", 0}}) {
    catalogue.emplace_back(name, 0, 0).kind = kind;
  }

  QMenu menu;
  const std::string street = "Street(Whole Street(Whole Street Typed) - Name) ";
  const std::string rest = " Additional Elements(A&&B County) - [...]";
  // Nothing is chosen from the menu, so an empty function will do.
  zelsetup::BuildFixMenu(menu, catalogue, false, {});
  // Without the advanced mode "Line1" is filtered out and "Lines" is a plain item.
  EXPECT_EQ(Outline(menu), street + "Lines" + rest);
  // The same menu is filled again, which also shows that the old items are gone.
  zelsetup::BuildFixMenu(menu, catalogue, true, {});
  EXPECT_EQ(Outline(menu), street + "Lines(Lines - Line1)" + rest);
}

TEST_F(LayoutPages, FormatOptionsShowInThePreviewAndAreSaved) {
  OnOrders("/Address Format/Format Options", [this](Administrator& person) {
    person.Click(CFormatOptions::kPunctuateId);
    EXPECT_EQ(person.Preview(), "|12 High Street,|Anytown|AB1 2CD");
    // The second click takes the comma away again, so that the next preview shows only
    // abbreviation and padding.
    person.Click(CFormatOptions::kPunctuateId);
    PickRow(person, CFormatOptions::kAbbreviateId, "Street");
    person.Press("Space");
    person.Click(CFormatOptions::kPadId);
    // The preview shows padding as dots, but the file gets the blank, 0x20.
    EXPECT_THAT(person.Preview(),
                testing::AllOf(HasSubstr("|12 High St··"), testing::EndsWith("|AB1 2CD···")));
    person.Click(CFormatOptions::kAllowEditingId);
    EXPECT_EQ(Saved(person, "AbbreviateItem"), "S11");
    EXPECT_EQ(Saved(person, "PaddingCharacter"), "0x20");
    // The file holds the opposite of the box: editing is no longer allowed, so the address is
    // read-only.
    EXPECT_EQ(Saved(person, "ReadOnlyAddress"), "Yes");

    auto& delimiter = person.Control<QLineEdit>(CFormatOptions::kDelimiterId);
    delimiter.setFocus(Qt::TabFocusReason);
    person.Type("a");
    EXPECT_THAT(answers_.asked, ElementsAre("Separator character must be non alpha numeric"));
    // The blank is trimmed away, the semicolon is taken, and the x is dropped as a second
    // character.
    person.Type(" ;x");
    EXPECT_EQ(Saved(person, "MultiValueDPSeparator"), ";");
    person.Click(CFormatOptions::kUseDelimiterId);
    // The layout now holds an empty separator, for which the file is expected to show "|".
    EXPECT_EQ(Saved(person, "MultiValueDPSeparator"), "|");
  });
}

TEST_F(LayoutPages, TheDataOfferTheirOwnChoices) {
  Session([this](Administrator& person) {
    person.Open("United Kingdom with names/< Default >/Address Format/Format Options");
    // These data have no secondary set, so the page has no chooser for its postcode.
    EXPECT_EQ(gui::FindControl(&person.Page(), CFormatOptions::kSecondaryPostcodeId), nullptr);
    person.Control(CFormatOptions::kSeparatorId).setFocus();
    // Typing in a closed chooser picks the entry whose name begins with these letters.
    person.Type("Bl");
    person.Control(CFormatOptions::kConditionalFormatId).setFocus();
    person.Press("End");
    person.Open("Local and national/< Default >/Address Format/Format Options");
    person.Control(CFormatOptions::kSecondaryPostcodeId).setFocus();
    // The chooser stands on "Never", the last of its three entries, so Up leads to "IfBlank".
    person.Press("Up Ctrl+S");

    EXPECT_EQ(copy_.Value("KXDefault", "GBNElementSeparator"), "{ }");
    EXPECT_EQ(copy_.Value("KXDefault", "GBNConditionalFormat"), "OTHERLOCALITY");
    EXPECT_EQ(copy_.Value("KXDefault", "LPNUseSecondaryPostcode"), "IfBlank");
  });
}

TEST_F(LayoutPages, CapitalsAndExclusionsReachPreviewSummaryAndFile) {
  OnOrders("/Address Format/Element Capitalisation", [this](Administrator& person) {
    PickRow(person, CCapitalise::kListId, "Town");
    person.Press("Return");
    EXPECT_EQ(person.Preview(), "|12 High Street|ANYTOWN|AB1 2CD");
    person.Click(CCapitalise::kChangeAllId);
    // The button reverses each element and does not set them all alike: the street goes into
    // capitals while the town, already in capitals, goes back.
    EXPECT_EQ(person.Preview(), "|12 HIGH STREET|Anytown|AB1 2CD");
    // A second click restores the state in which only the town is in capitals, which is what the
    // summary and the file must show.
    person.Click(CCapitalise::kChangeAllId);
    person.Click(CFmtPrevw::kNextId);
    // At the last example the Next button can do no more, and the focus passes to Previous.
    EXPECT_TRUE(person.Control(CFmtPrevw::kPreviousId).hasFocus()) << "the last example is on show";

    person.Open("United Kingdom/Orders/Address Format/Auto Formatting");
    // The example chosen on one page is still on show on the next.
    EXPECT_EQ(person.Control<QLabel>(CFmtPrevw::kCaptionId).text(), "Example 2\nFlat above a shop");
    person.Click(CRunningOrderDlg::kNoneId);
    // With no element left to automatic formatting, the preview still begins with the
    // organisation, which is fixed to the first line.
    EXPECT_THAT(person.Preview(), testing::StartsWith("Sample Bakery||"));
    person.Click(CRunningOrderDlg::kAllId);
    auto& list = person.Control<QTreeWidget>(CRunningOrderDlg::kListId);
    list.findItems("Street", Qt::MatchFixedString).at(0)->setCheckState(0, Qt::Unchecked);
    EXPECT_THAT(person.Preview(), testing::Not(HasSubstr("Station")));

    // The summary is built from the layout in memory, before anything is saved.
    EXPECT_THAT(zelsetup::BuildSummary(*person.Configuration().CurrentLayout()),
                testing::IsSupersetOf({"Address line 3:\t(30) TOWN",
                                       "Addenza line 1:\t(10) Easting", "Abbreviate items:\tNone",
                                       "Capitalise:\tTown", "Auto Formatting:\tExclude Street",
                                       "Paste default:\t<none> (line) {Tab}",
                                       "Addenza paste line 1:\t<default> (line 1) <default>"}));
    EXPECT_EQ(Saved(person, "CapitaliseItem"), "L21");
    EXPECT_EQ(Saved(person, "ExcludeItem"), "S11");
  });
}

TEST_F(LayoutPages, AHotKeyIsPressedAndMustBeFree) {
  Session([this](Administrator& person) {
    person.Open("Germany/< Default >");
    auto& field = person.Control<KXCHotKey>(CLytProp::kHotKeyId);
    field.setFocus();
    // A letter alone or with Shift is taken with Ctrl, so K gives CTRL+K. Ctrl+S in the first row
    // is the Save command; it is the bare S in the second that is refused as CTRL+S. A refused key
    // leaves on show what was there before.
    for (const auto& [keys, shown] : {std::pair{"Ctrl+S", ""},
                                      {"S Ctrl+C Alt+F4", ""},
                                      {"K", "CTRL+K"},
                                      {"Backspace", ""},
                                      {"Shift+K Left", "CTRL+K"},
                                      {"Alt+F", "ALT+F"},
                                      {"Alt+.", "ALT+F"},
                                      {"Ctrl+Alt+F5 Alt+P Alt+Q", "ALT+CTRL+F5"}}) {
      person.Press(keys);
      EXPECT_EQ(field.text().toStdString(), shown) << keys;
    }
    EXPECT_THAT(answers_.asked,
                ElementsAre(HasSubstr("'CTRL+S' is needed in many programs"),
                            HasSubstr("'CTRL+C' is needed"), HasSubstr("'ALT+F4' is needed"),
                            HasSubstr("cannot be part of a hotkey"),
                            HasSubstr("'ALT+P' already used by GBR/Orders"),
                            HasSubstr("as main application popup")));

    person.Press("Ctrl+S");
    EXPECT_THAT(copy_.Value("KXDefault", "HotKey"), HasSubstr("ALT+CTRL+F5 [KXDefault,DEU]"));
    person.Open("Layout Manager");
    auto& list = person.Control<QTreeWidget>(CLayoutSumView::kListId);
    list.setFocus();
    // Column 2 holds the hot keys, so the row is found by the key just saved.
    list.setCurrentItem(list.findItems("ALT+CTRL+F5", Qt::MatchExactly, 2).at(0));
    person.Press("Return");
    EXPECT_EQ(person.Selected(), "Germany/< Default >");
  });
}

TEST_F(LayoutPages, TheInformationAreaFollowsTheMouseAndElseTheFocus) {
  OnOrders("/Address Format/Format Options", [](Administrator& person) {
    // The events are sent straight to the box, so the result does not depend on where the mouse
    // pointer really is.
    auto hover = [&](QEvent::Type type) {
      QEvent event(type);
      QCoreApplication::sendEvent(&person.Control(CFormatOptions::kFlattenId), &event);
      return person.InfoText();
    };
    // With neither mouse nor focus on a control, the text of the page itself is shown.
    EXPECT_THAT(hover(QEvent::Leave), HasSubstr("Use the settings on this form"));
    person.Control(CFormatOptions::kPadId).setFocus();
    EXPECT_THAT(person.InfoText(), HasSubstr("Pad address lines"));
    // The control under the mouse comes before the one with the focus, whose text returns when the
    // mouse leaves.
    EXPECT_THAT(hover(QEvent::Enter), HasSubstr("Replace all diacritic"));
    EXPECT_THAT(hover(QEvent::Leave), HasSubstr("Pad address lines"));

    // The File menu has this letter too.
    person.Press("Alt+F");
    // While the focus is on the page, the letter goes to the box and not to the menu.
    EXPECT_TRUE(Administrator::Await(
        [&] { return person.Control<QCheckBox>(CFormatOptions::kFlattenId).isChecked(); }));
    // F6 takes the focus off the page, and the same keys now open the menu.
    person.Press("F6 Alt+F");
    EXPECT_NE(QApplication::activePopupWidget(), nullptr);
  });
}

TEST_F(LayoutPages, LinesKeepTheKeyboardWhileAMenuIsOpenAndEnterPressesTheButtonWithTheFocus) {
  OnOrders("/Address Format", [](Administrator& person) {
    auto& lines = person.Control<KXCAddrLineBox>(CFormat::kLinesId);
    lines.setFocus();
    // The menu turns the events itself until it is closed.
    bool was_open = false;
    QTimer closer;
    closer.callOnTimeout([&was_open] {
      QWidget* menu = QApplication::activePopupWidget();
      // Once set, this stays true, although later ticks of the timer find no menu.
      was_open |= menu != nullptr && menu->close();
    });
    // The timer must run before the keys are pressed, because Press may not return until the menu
    // is closed.
    closer.start(10);
    person.Press("Alt+F");
    ASSERT_TRUE(Administrator::Await([&was_open] { return was_open; }));
    // Events still waiting are handled first, so that the focus is checked in its final place.
    person.Settle();
    EXPECT_TRUE(lines.hasFocus());

    const int before = lines.LineCount();
    person.Control(CFormat::kInsertId).setFocus();
    // Return must press the button that has the focus, so exactly one line is added.
    person.Press("Return");
    EXPECT_EQ(lines.LineCount(), before + 1);
  });
}

}  // namespace
