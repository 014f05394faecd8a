// A directory with tables for the stand-in of the delivery-point library (test_dpv_lookup.cpp).
// Only tests include this.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "kernel/testing/test_folder.h"
#include "kernel/text/text.h"

namespace addenza {

class TestTables {
 public:
  TestTables() { std::filesystem::create_directory(folder_.Path("dpv")); }
  const std::string& Path() const { return folder_.Path(); }
  void Damage() { folder_.Write("dpv/damaged", ""); }
  // What the library was asked.
  std::vector<std::string> Calls() const {
    std::vector<std::string> calls;
    const std::string text = folder_.Read("dpv/calls");
    for (std::string_view line : kernel::Split(text, '\n')) {
      if (!line.empty()) calls.emplace_back(line);
    }
    return calls;
  }

 private:
  TestFolder folder_;
};

}  // namespace addenza
