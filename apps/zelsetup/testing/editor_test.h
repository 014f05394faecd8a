// A test of the editor without a screen, on a copy of the samples and with scripted answers.
#pragma once

#include <gmock/gmock.h>

#include <QApplication>

#include "apps/zelsetup/testing/administrator.h"
#include "gui/framework/qt/testing/scripted_answers.h"
#include "gui/framework/qt/testing/test_application.h"

class EditorTest : public testing::Test {
 protected:
  using Work = std::function<void(Administrator&)>;

  // No error dialog may be left over at the end.
  void Session(const Work& work) { Session(copy_, work); }
  void Session(const SetupInstallation& installation, const Work& work) {
    EXPECT_EQ(Administrator::Session(installation, answers_, work), 0);
    EXPECT_THAT(answers_.errors, testing::IsEmpty());
  }

  // The next dialog is worked by this function, once it has the keyboard.
  void WillOperate(std::function<void(QDialog&)> work) {
    answers_.dialogs.push_back([work](QDialog& dialog) {
      ASSERT_TRUE(Administrator::Await([&] { return QApplication::activeWindow() == &dialog; }));
      work(dialog);
    });
  }

  TestApplication application_;
  const SetupInstallation copy_;
  ScriptedAnswers answers_;
};
