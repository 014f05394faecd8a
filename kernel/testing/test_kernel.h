// A started kernel for one test, whose home is a fresh folder. Only tests include this.
#pragma once

#include <string>
#include <string_view>

#include "kernel/program/start.h"
#include "kernel/testing/test_folder.h"

class TestKernel {
 public:
  // The settings are lines of [KXDefault].
  explicit TestKernel(std::string_view settings = {}, uint32_t flags = 0) {
    std::string text =
        "[KXDefault]\nHomeDir=" + folder.Path() + "\n" + std::string(settings) + "LogFile=test\n";
    EXPECT_EQ(0, KXKernelStart("kerneltest", "1.00", "(1)", flags | kStartIgnoreEnvironment,
                               folder.Write("kerneltest.ini", text).c_str(), ""));
  }
  ~TestKernel() { KXKernelStop(0); }
  TestKernel(const TestKernel&) = delete;
  TestKernel& operator=(const TestKernel&) = delete;

  // What went to the log, unless the settings name another file.
  std::string Log() const { return folder.Read("test.log"); }

  const TestFolder folder;
};
