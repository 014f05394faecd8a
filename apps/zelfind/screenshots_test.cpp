// Walks through every window and state of the program. With ZEL_SCREENSHOTS=folder it saves a
// picture of each, to be looked at; QT_SCALE_FACTOR=2 gives those of a dense screen.
#include <gtest/gtest.h>

#include <QtTest/qtestkeyboard.h>
#include <QApplication>
#include <QLayout>
#include <QMenuBar>
#include <QPushButton>

#include "apps/zelfind/commands.h"
#include "apps/zelfind/controls/status_bar.h"
#include "apps/zelfind/testing/operator.h"
#include "apps/zelfind/window/zim_dialog.h"
#include "gui/framework/base/exception.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/testing/scripted_answers.h"
#include "gui/framework/qt/testing/test_application.h"
#include "gui/framework/windows/message_box.h"
#include "gui/framework/windows/splash.h"

namespace {

struct Look {
  const char* name;
  bool dark = false;
  int font_points = 0;  // 0: the desktop's
  bool smallest = false;
};

QPalette DarkPalette() {
  QPalette palette(QColor(0x3A, 0x3D, 0x41), QColor(0x2D, 0x2F, 0x33));
  palette.setColor(QPalette::Base, QColor(0x1F, 0x21, 0x24));
  palette.setColor(QPalette::AlternateBase, QColor(0x29, 0x2C, 0x30));
  palette.setColor(QPalette::Highlight, QColor(0x2A, 0x6F, 0xC9));
  return palette;
}

class Screenshots : public testing::TestWithParam<Look> {
 protected:
  Screenshots() {
    if (GetParam().dark) QApplication::setPalette(DarkPalette());
    if (GetParam().font_points != 0)
      QApplication::setFont(QFont(QApplication::font().family(), GetParam().font_points));
  }

  void Take(QWidget& window, const QString& name) const {
    if (GetParam().smallest) window.resize(window.minimumSizeHint());
    QCoreApplication::processEvents();
    EXPECT_EQ(window.size(), window.size().expandedTo(window.minimumSizeHint()))
        << qPrintable(name) << " is squeezed";
    const QString folder = qEnvironmentVariable("ZEL_SCREENSHOTS");
    if (!folder.isEmpty())
      window.grab().save(folder + u'/' + GetParam().name + u'-' + name + ".png");
  }

  void TakeDialog(Operator& person, const QString& name, const std::function<void()>& open,
                  const std::function<void(QDialog&)>& prepare = {}) {
    answers_.dialogs.push_back([&](QDialog& dialog) {
      ASSERT_TRUE(Operator::Await([&] { return QApplication::activeWindow() == &dialog; }));
      if (prepare) prepare(dialog);
      Take(dialog, name);
      dialog.done(QDialog::Accepted);
    });
    open();
    person.window.activateWindow();
    ASSERT_TRUE(Operator::Await([&] { return QApplication::activeWindow() == &person.window; }));
  }

  void TakeSearches(Operator& person) {
    Take(person.window, "fresh");
    person.Search("anyt");
    person.Press("Return");
    person.Search("high");
    person.Press("Return");
    Take(person.window, "list");
    person.Search("xyz");
    Take(person.window, "no-match");

    auto* status_bar = gui::FindControl<KXCStatusBarCtrl>(&person.window, control::kStatusBar);
    status_bar->BeginBusy();
    Take(person.window, "busy");
    status_bar->EndBusy();

    person.Press("Ctrl+N");
    person.Press("Ctrl+S");
    person.Type("high street");
    Take(person.window, "single-line");
    person.Press("Return");
    Take(person.window, "scores");
    person.Press("Ctrl+N");
    person.Type("sample bakery, anytown");
    person.Press("Return");
    Take(person.window, "address");
  }

  void TakeDialogs(Operator& person) {
    TakeDialog(
        person, "layouts", [&] { person.Command("&Select Layout"); },
        [](QDialog& dialog) { QTest::keyClicks(dialog.focusWidget(), "Cu"); });
    Take(person.window, "form");
    person.Press("Ctrl+Tab");
    Take(person.window, "addenza");
    person.Press("Return");
    Take(person.window, "undelivered");
    TakeDialog(person, "raw", [&] { person.Command("&Raw Elements"); });
    TakeDialog(person, "options", [&] { person.Command("&Options"); });
    TakeDialog(person, "about", [&] { person.Command("&About Orvo"); });
    TakeDialog(
        person, "error",
        [] {
          gui::Guarded([] { ThrowIfError(-2458, text::kCannotConnectComms, "KXTCPIP:far:1777"); });
        },
        [this](QDialog& dialog) {
          Take(dialog, "error-folded");
          gui::FindControl<QPushButton>(&dialog, CMessageBox::kDetailsId)->click();
        });
  }

  TestApplication application_;
  ScriptedAnswers answers_;
};

TEST_P(Screenshots, NoWindowIsSmallerThanItsContent) {
  Operator::Session(TestInstallation(), [this](Operator& person) {
    TakeSearches(person);
    TakeDialogs(person);
    for (QAction* title : person.window.menuBar()->actions()) {
      title->menu()->adjustSize();
      Take(*title->menu(), "menu-" + title->text().remove(u'&'));
    }

    CSplashDlg splash;
    Take(splash, "splash");
    CUnivState lost;
    lost.search_flags = KX_STATE_NO_SEARCH;
    lost.status_text = "No server connection currently valid";
    lost.status_flags = kStatusWarning;
    person.window.OnStateChanged(lost);
    Take(person.window, "disconnected");
    person.Press("F1");
    ASSERT_TRUE(Operator::Await([&] { return QApplication::activeWindow() != &person.window; }));
    Take(*QApplication::activeWindow(), "help");
  });
}

INSTANTIATE_TEST_SUITE_P(In, Screenshots,
                         testing::Values(Look{"light"}, Look{"dark", true},
                                         Look{"large", false, 14},
                                         Look{"smallest", false, 0, true}),
                         [](const auto& look) { return std::string(look.param.name); });

}  // namespace
