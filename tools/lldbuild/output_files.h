// The files of one run of the compiler. They are written to a folder of their own beside the old
// ones, where they can be tried out, and take their places together at the end. An error leaves
// everything as it was, and a program that has old files open keeps them. The folder of a run that
// was killed is removed by the next one.
#pragma once

#include <filesystem>
#include <span>
#include <string>
#include <string_view>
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

  const std::filesystem::path& Directory() const { return directory_; }
  // Where the files are until they are committed.
  const std::filesystem::path& Folder() const { return folder_; }

  // Writes a data file: the pieces of its payload in a row, then the settings block with this text.
  [[nodiscard]] KXStatus Write(const std::string& name, std::span<const std::string_view> payload,
                               std::string_view settings);
  // Moves all files to their places, or none.
  [[nodiscard]] KXStatus Commit();

 private:
  [[nodiscard]] KXStatus MakeFolder();
  void TakeBack(size_t moved);

  std::filesystem::path directory_, folder_;
  int lock_ = -1;  // of the folder
  std::vector<std::string> names_;
};

}  // namespace lldbuild
