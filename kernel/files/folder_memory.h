// For work that looks for many files, such as the companions of all installed data sets.
#pragma once

#include <memory>

namespace kernel {

// While it lives, its thread reads each folder once to find how the disk spells a name in it. For
// work that looks for many files; what is created meanwhile is found under its exact name.
class FolderMemory {
 public:
  FolderMemory();
  ~FolderMemory();
  FolderMemory(const FolderMemory&) = delete;
  FolderMemory& operator=(const FolderMemory&) = delete;

  struct Folders;

 private:
  const std::unique_ptr<Folders> folders_;
};

}  // namespace kernel
