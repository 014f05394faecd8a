// The files of one run of the compiler. They are written under temporary names and renamed together
// at the end, so an error leaves nothing behind, and a program that has the old files open keeps
// them.
#pragma once

#include <filesystem>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "kernel/types.h"

namespace lldbuild {

class OutputFiles {
 public:
  // The directory is one of this system and is made when it is missing.
  explicit OutputFiles(std::filesystem::path directory);
  // Removes what was not committed.
  ~OutputFiles();
  OutputFiles(const OutputFiles&) = delete;
  OutputFiles& operator=(const OutputFiles&) = delete;

  // Writes a data file: the pieces of its payload in a row, then the settings block with this text.
  KXStatus Write(const std::string& name, std::span<const std::string_view> payload,
                 std::string_view settings);
  // Gives all files their names.
  KXStatus Commit();

 private:
  std::filesystem::path directory_;
  std::vector<std::pair<std::filesystem::path, std::filesystem::path>> files_;  // temporary, final
};

}  // namespace lldbuild
