#include <gmock/gmock.h>

#include <QtTest/qtest_widgets.h>
#include <QAction>
#include <QClipboard>
#include <QMenu>
#include <QPushButton>
#include <QTreeWidget>

#include "gui/framework/base/app_common.h"
#include "gui/framework/base/exception.h"
#include "gui/framework/base/language.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/testing/looks.h"
#include "gui/framework/qt/testing/scripted_answers.h"
#include "gui/framework/qt/testing/test_application.h"
#include "gui/framework/windows/hyperlink.h"
#include "gui/framework/windows/language_menu.h"
#include "gui/framework/windows/message_box.h"
#include "kernel/program/language.h"
#include "kernel/testing/test_kernel.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

TEST(ErrorDialog, ShowsTheHistoryOnRequestAndCopiesIt) {
  const TestApplication application;
  const TestKernel kernel;
  ScriptedAnswers person;
  gui::SetErrorPresenter(CMessageBox::Present);
  CAppCommon::Instance().product_name = "Finder";

  person.dialogs.push_back([](QDialog& dialog) {
    EXPECT_FALSE(gui::FindControl(&dialog, CMessageBox::kTreeId)->isVisible());
    const QWidget* sentence = gui::FindControl(&dialog, CMessageBox::kTextId);
    dialog.show();
    const int left = sentence->x();
    gui::FindControl<QPushButton>(&dialog, CMessageBox::kDetailsId)->click();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    EXPECT_EQ(sentence->x(), left) << "the details push it aside";
    QTest::keyClick(dialog.focusWidget(), Qt::Key_C, Qt::ControlModifier);
    QTest::keyClick(dialog.focusWidget(), Qt::Key_Escape);
  });
  gui::Guarded([] {
    CErrorLog::Instance().Report(-1010, "the cause");
    ThrowIfError(-1012, text::kCannotConnectComms, "KXTCPIP:far");
  });

  EXPECT_THAT(person.asked, ElementsAre("Finder - Application error"));
  EXPECT_THAT(QApplication::clipboard()->text().toStdString(),
              testing::ContainsRegex(
                  "far'\\)\nError details\n.*far.*\n.*the cause.*\nApplication details"));
  EXPECT_EQ(CErrorLog::Instance().GetLastErrorCode(), 0);
}

TEST(ErrorDialog, StaysOnASmallScreenWithItsDetails) {
  const TestApplication application(kSmallScreen);
  const TestKernel kernel;
  gui::ErrorReport report;
  report.text = "It has failed.";
  CMessageBox dialog(report, nullptr);
  dialog.show();
  gui::FindControl<QPushButton>(&dialog, CMessageBox::kDetailsId)->click();
  EXPECT_TRUE(dialog.screen()->availableGeometry().contains(dialog.geometry()));
}

TEST(Hyperlink, OpensNothingButWebPages) {
  const TestApplication application;
  ScriptedAnswers person;
  for (const char* url : {"file:///bin/sh", "/bin/sh", "ssh://host", "-x", "http:", ""}) {
    EXPECT_EQ(CHyperlink::GotoURL(url), CHyperlink::kRefused) << url;
  }

  CHyperlink link;
  link.SetURL("http://www.example.com/a?b=c");
  EXPECT_EQ(link.text(), "www.example.com/a");
  link.SetURL("file:///bin/sh");
  link.click();
  EXPECT_THAT(person.asked, ElementsAre(HasSubstr("Unable to open hyperlink:")));
  EXPECT_FALSE(link.GetVisited());
}

TEST(Language, WithoutTextsIsSpokenInNoPartOfAWindow) {
  const TestApplication application;
  const TestKernel kernel("Language=49\n");
  ASSERT_EQ(KXCurrentLanguage(), dialling::kGerman);
  CAppCommon::Instance().CreateLanguageManager("KXZIM");
  EXPECT_TRUE(CAppCommon::Instance().LanguageManager()->SyncLanguage());
  EXPECT_EQ(KXCurrentLanguage(), dialling::kEnglish);
}

TEST(LanguageMenu, AppearsWithASecondLanguageAndActsAtTheNextStart) {
  const TestApplication application;
  const TestFolder program;
  const TestKernel kernel("ProgDir=" + program.Path() + "\n");
  ScriptedAnswers person;
  auto start = [] {
    CAppCommon::DeleteInstance();
    CAppCommon::Instance().short_product_name = "Zim";
    CAppCommon::Instance().CreateLanguageManager("KXZIM");
  };
  QMenu view;
  start();
  gui::AppendLanguageMenu(&view);
  ASSERT_TRUE(view.isEmpty());
  EXPECT_EQ(application.user.Settings(), "") << "a default is no choice";

  program.Write("KXZIM031.lng",
                "KXResource\r\n[Texts]\r\n21074=Sluiten\r\n21052=&Taal\r\n21140=%s: pas na een "
                "herstart.\r\n");
  gui::AppendLanguageMenu(&view);
  QAction* dutch = view.actions().constLast()->menu()->actions().constLast();
  for (const gui::Answer answer : {gui::Answer::kCancel, gui::Answer::kOk}) {
    person.Will(answer);
    dutch->trigger();
    EXPECT_EQ(person.asked.back(), "Zim: pas na een herstart.");
    EXPECT_EQ(application.user.Settings().empty(), answer == gui::Answer::kCancel);
    EXPECT_EQ(gui::Text(text::kClose), "Close");
  }

  start();
  EXPECT_EQ(gui::Text(text::kClose), "Sluiten");
  EXPECT_EQ(gui::Text(text::kExit), "Exit");
}

}  // namespace
