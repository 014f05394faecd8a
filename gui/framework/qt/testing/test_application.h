// A QApplication for one test, without a screen. Only tests include this.
#pragma once

#include <QApplication>
#include <cstdlib>

#include "gui/framework/base/testing/test_user.h"

class TestApplication {
 public:
  const TestUser user;

 private:
  static int& Offscreen() {
    static int argument_count = 1;
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    // The offscreen platform tells of everything that it cannot do.
    setenv("QT_LOGGING_RULES", "default.warning=false", 0);
    return argument_count;
  }

  char name_[5] = "test";
  char* arguments_[2] = {name_, nullptr};
  QApplication application_{Offscreen(), arguments_};
};
