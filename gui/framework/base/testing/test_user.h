// A user of its own for one test: nothing is remembered yet, and nothing reaches the real one's
// settings. Only tests include this.
#pragma once

#include <cstdlib>

#include "kernel/testing/test_folder.h"

class TestUser {
 public:
  TestUser() {
    setenv("XDG_CONFIG_HOME", folder.Path().c_str(), 1);
    setenv("XDG_RUNTIME_DIR", folder.Path().c_str(), 1);
  }

  std::string Settings() const { return folder.Read("Orvo Systems/settings.ini"); }

  const TestFolder folder;
};
