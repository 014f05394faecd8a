// The base of tests that walk through a program's windows in several looks. With
// ZEL_SCREENSHOTS=folder they save a picture of each, to be looked at; QT_SCALE_FACTOR=2 gives
// those of a dense screen. Only tests include this.
#pragma once

#include <gtest/gtest.h>

#include <QWidget>

#include "gui/framework/qt/placement.h"
#include "gui/framework/qt/testing/looks.h"
#include "gui/framework/qt/testing/scripted_answers.h"
#include "gui/framework/qt/testing/test_application.h"

struct Look {
  const char* name;
  bool dark = false;
  int font_points = 0;    // 0: the desktop's
  bool smallest = false;  // on a small screen with letters twice as large
};

class ScreenshotTest : public testing::TestWithParam<Look> {
 public:
  // For INSTANTIATE_TEST_SUITE_P.
  static auto Looks() {
    return testing::Values(Look{"light"}, Look{"dark", true}, Look{"large", false, 14},
                           Look{"smallest", false, 0, true});
  }
  static std::string NameOf(const testing::TestParamInfo<Look>& look) { return look.param.name; }

 protected:
  ScreenshotTest() {
    if (GetParam().dark) QApplication::setPalette(DarkPalette());
    if (GetParam().font_points != 0) {
      QApplication::setFont(QFont(QApplication::font().family(), GetParam().font_points));
    }
  }

  void Take(QWidget& window, const QString& name) const {
    SCOPED_TRACE(qPrintable(name));
    gui::FitIntoScreen(window);
    const QSize least = window.minimumSizeHint().expandedTo(window.minimumSize());
    if (GetParam().smallest) window.resize(least);
    QCoreApplication::processEvents();
    EXPECT_EQ(window.size(), window.size().expandedTo(window.minimumSizeHint()))
        << "it is squeezed";
    ExpectSuitsEverybody(window, least);
    const QString folder = qEnvironmentVariable("ZEL_SCREENSHOTS");
    if (!folder.isEmpty())
      window.grab().save(folder + u'/' + GetParam().name + u'-' + name + ".png");
  }

  TestApplication application_{GetParam().smallest ? kSmallScreen : ""};
  ScriptedAnswers answers_;
};
