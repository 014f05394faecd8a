// Walks through every window and state of the program.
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
#include "gui/framework/qt/testing/screenshots.h"
#include "gui/framework/windows/message_box.h"
#include "gui/framework/windows/splash.h"

namespace {

class Screenshots : public ScreenshotTest {
 protected:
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

INSTANTIATE_TEST_SUITE_P(In, Screenshots, ScreenshotTest::Looks(), ScreenshotTest::NameOf);

}  // namespace
