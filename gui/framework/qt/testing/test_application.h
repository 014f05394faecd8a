// A QApplication for one test, without a screen. Only tests include this.
#pragma once

#include <QApplication>
#include <cstdlib>

#include "gui/framework/base/testing/test_user.h"

class TestApplication {
 public:
  // The description of a screen is one of Qt's offscreen platform; without one it is any.
  explicit TestApplication(const std::string& screen = {})
      : application_(Offscreen(screen), arguments_) {}

  const TestUser user;

 private:
  int& Offscreen(const std::string& screen) const {
    static int argument_count = 1;
    const std::string platform =
        screen.empty() ? "offscreen"
                       : "offscreen:configfile=" + user.folder.Write("screen", screen);
    setenv("QT_QPA_PLATFORM", platform.c_str(), 1);
    // The offscreen platform tells of everything that it cannot do.
    setenv("QT_LOGGING_RULES", "default.warning=false", 0);
    return argument_count;
  }

  char name_[5] = "test";
  char* arguments_[2] = {name_, nullptr};
  QApplication application_;
};
