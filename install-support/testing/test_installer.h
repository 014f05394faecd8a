// The library started in a fresh folder, which holds its log and a kxwserve.ini.
#pragma once

#include <gmock/gmock.h>

#include "install-support/zelinstall.h"
#include "kernel/testing/test_folder.h"

class TestInstaller : public testing::Test {
 protected:
  void SetUp() override {
    const std::string settings = "[KXDefault]\nLogFile=" + folder.Path("install.log") + "\n";
    setenv("KXINI", folder.Write("installer.ini", settings).c_str(), 1);
    ASSERT_EQ(KXIsi_Startup(), 0);
  }
  void TearDown() override { KXIsi_Shutdown(); }

  // The lines of [KXDefault], which is all that the file holds.
  void Configure(const std::string& lines) const { folder.Write("kxwserve.ini", kHeader + lines); }
  std::string Configured() const {
    std::string text = folder.Read("kxwserve.ini");
    std::erase(text, '\r');
    return text.starts_with(kHeader) ? text.substr(kHeader.size()) : text;
  }

  // Copies files of the sample data into a subfolder and returns its path.
  std::string CopyData(const std::string& subfolder, std::vector<std::string> files) const {
    const std::filesystem::path target = folder.Path(subfolder);
    std::filesystem::create_directories(target);
    for (const std::string& file : files) {
      std::filesystem::copy_file(ZEL_SAMPLE_DATA "/" + file, target / file);
    }
    return target;
  }

  static inline const std::string kHeader = "[KXDefault]\n";
  const TestFolder folder;
  const std::string configuration = folder.Path("kxwserve.ini");
};
