// A fresh folder for one test, removed with everything in it. Only tests include this.
#pragma once

#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>

// Makes a uniquely named folder under the test's temporary directory and removes it when the
// object dies. It cannot be copied, since two owners would remove the same folder.
class TestFolder {
 public:
  TestFolder() : path_(testing::TempDir() + "zel-XXXXXX") {
    // mkdtemp replaces the six X in place, so path_ then holds the real name.
    if (mkdtemp(path_.data()) == nullptr) ADD_FAILURE() << "cannot make " << path_;
  }
  ~TestFolder() {
    // With an error code remove_all reports failures without throwing, which a destructor must not
    // do.
    std::error_code ignored;
    std::filesystem::remove_all(path_, ignored);
  }
  TestFolder(const TestFolder&) = delete;
  TestFolder& operator=(const TestFolder&) = delete;

  const std::string& Path() const { return path_; }
  std::string Path(std::string_view name) const { return path_ + "/" + std::string(name); }

  // Returns the full name.
  std::string Write(std::string_view name, std::string_view content) const {
    // The temporary stream closes at the end of this statement, so the content is in the file
    // before the name is returned.
    std::ofstream(Path(name), std::ios::binary) << content;
    return Path(name);
  }
  std::string Read(std::string_view name) const {
    std::ifstream file(Path(name), std::ios::binary);
    // A file that cannot be opened reads as empty.
    return {std::istreambuf_iterator<char>(file), {}};
  }
  bool Has(std::string_view name) const { return std::filesystem::exists(Path(name)); }

 private:
  std::string path_;
};
