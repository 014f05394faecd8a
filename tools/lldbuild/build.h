// Builds all files of one data set from its input.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace lldbuild {

struct BuildReport {
  std::string error;                 // empty: the files are there; otherwise nothing has changed
  std::vector<std::string> remarks;  // what the person who wrote the input should know
};

BuildReport BuildDataSet(const std::filesystem::path& input,
                         const std::filesystem::path& directory);

}  // namespace lldbuild
