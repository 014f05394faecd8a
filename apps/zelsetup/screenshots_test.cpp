// Walks through the editor's pages and the dialogs of its main window, and checks of each that it
// can be used without a mouse.
#include "gui/framework/qt/testing/screenshots.h"

#include <gmock/gmock.h>

#include <QAbstractButton>
#include <QAccessible>
#include <QLabel>
#include <QMenuBar>
#include <QPushButton>
#include <set>

#include "apps/zelsetup/commands.h"
#include "apps/zelsetup/pages/address_format.h"
#include "apps/zelsetup/testing/administrator.h"
#include "apps/zelsetup/window/main_frame.h"

namespace {

// The first text ends up in the picture's name, so "manager" gives "setup-manager"; the second is
// a path for Administrator::Open. Its labels have to equal the tree's own, or Open throws
// std::out_of_range and ends the walk.
constexpr std::pair<const char*, const char*> kPagesToShow[] = {
    {"manager", "Layout Manager"},
    {"mapping", "Local and national"},
    {"properties", "United Kingdom/Orders"},
    {"format", "United Kingdom/Orders/Address Format"},
    {"options", "United Kingdom/Orders/Address Format/Format Options"},
    {"options-names", "United Kingdom with names/< Default >/Address Format/Format Options"},
    {"options-secondary", "Local and national/< Default >/Address Format/Format Options"},
    {"capitals", "Germany/< Default >/Address Format/Element Capitalisation"},
    {"automatic", "Germany/< Default >/Address Format/Auto Formatting"},
    {"addenza", "United Kingdom/Orders/Addenza"},
    {"pasting", "United Kingdom/Orders/Pasting"},
    {"pasting-options", "United Kingdom/Orders/Pasting/Pasting Options"},
    {"user-interface", "User Interface Options"},
    {"datasets", "Dataset Manager"},
    {"notifications", "Notification Options"}};

// The controls that Tab visits, from the page's first until it leaves the page or comes round.
std::vector<QWidget*> TabStops(CCfgView& shown) {
  std::vector<QWidget*> stops;
  shown.TakeFocus();
  // The focus is read afresh after each Tab. The loop ends when it is outside the page or nowhere,
  // as isAncestorOf is false for null.
  for (QWidget* stop; shown.isAncestorOf(stop = QApplication::focusWidget());
       Administrator::Press("Tab")) {
    // A control met before means that Tab has come round. After A, B, C a return to A ends the
    // list quietly, while a return to B fails the test; the break keeps such a trap from looping
    // forever.
    if (std::ranges::count(stops, stop) != 0) {
      EXPECT_EQ(stop, stops.front()) << "Tab does not get past control " << gui::ControlId(stop);
      break;
    }
    stops.push_back(stop);
  }
  return stops;
}

void ExpectFitForTheKeyboard(CCfgView& shown) {
  const QWidget* before = nullptr;
  for (QWidget* stop : TabStops(shown)) {
    SCOPED_TRACE("control " + std::to_string(gui::ControlId(stop)));
    EXPECT_NE(QAccessible::queryAccessibleInterface(stop)->text(QAccessible::Name), "");
    EXPECT_NE(stop->accessibleDescription(), "") << "it has no help text";
    if (before != nullptr) {
      // Positions are measured in the page, since the controls may have different parents. A step
      // counts as forwards if it goes right or down: (10, 50) to (200, 20) passes as the start of
      // a new column, (10, 50) to (10, 20) fails.
      const QPoint step = stop->mapTo(&shown, QPoint()) - before->mapTo(&shown, QPoint());
      EXPECT_TRUE(step.x() > 0 || step.y() > 0) << "Tab goes backwards";
    }
    before = stop;
  }
}

class SetupScreenshots : public ScreenshotTest {
 protected:
  void TakeDialog(Administrator& person, const QString& name, int command, const char* typed = "") {
    // The handler is queued before the command that opens the dialog. It holds the parameters by
    // reference, so it has to run before this function returns.
    answers_.dialogs.push_back([&](QDialog& dialog) {
      // Type sends its keys to whatever has the focus, so the dialog must be active first.
      ASSERT_TRUE(Administrator::Await([&] { return QApplication::activeWindow() == &dialog; }));
      Administrator::Type(typed);
      Take(dialog, "setup-" + name);
      dialog.reject();
    });
    person.Command(command);
  }

  void TakeMenu(QMenu& menu, const QString& name) {
    // The menu is not popped up here, so it has to be given the size of its entries before the
    // picture.
    menu.adjustSize();
    Take(menu, "setup-menu-" + name);
  }
};

TEST_P(SetupScreenshots, OfEveryPage) {
  const SetupInstallation installation;
  Administrator::Session(installation, answers_, [this](Administrator& person) {
    // The screen of these tests is smaller than any real one.
    person.window.resize(person.window.sizeHint());
    for (const auto& [name, path] : kPagesToShow) {
      SCOPED_TRACE(path);
      person.Open(path);
      Take(person.window, QString("setup-") + name);
      // Only the light look checks the keyboard. The check follows the picture because it moves
      // the focus about the page.
      if (GetParam().name == std::string("light")) ExpectFitForTheKeyboard(person.Page());
    }

    person.Open("Germany/< Default >/Address Format");
    // Open has put the focus in the tree, so F6 starts from there, and each later key goes to the
    // control that has the focus by then.
    person.Press("F6 Ctrl+End Up Right");
    Take(person.window, "setup-format-selected");
    person.Click(CFormat::kEditWidthId);
    Take(person.window, "setup-format-width");
    TakeMenu(*person.Control<QPushButton>(CFormat::kFixId).menu(), "fix");

    person.Open("United Kingdom/Orders");
    for (QAction* title : person.window.menuBar()->actions()) {
      // text() returns a copy, so a title "&File" names the picture "setup-menu-File" and keeps
      // its own mnemonic.
      TakeMenu(*title->menu(), title->text().remove(u'&'));
    }
    TakeDialog(person, "keywords", setup_command::kKeywordEditor, "PasteLine");
    TakeDialog(person, "form", setup_command::kNewLayout);
    TakeDialog(person, "popup", setup_command::kPopupOptions);
    TakeDialog(person, "about", setup_command::kAboutWithDetails);
    person.Press("F2");
    Take(person.window, "setup-rename");
  });
  // Checked after the session, so that errors reported while the editor closes count too.
  EXPECT_THAT(answers_.errors, testing::IsEmpty());
}

INSTANTIATE_TEST_SUITE_P(In, SetupScreenshots, ScreenshotTest::Looks(), ScreenshotTest::NameOf);

}  // namespace
