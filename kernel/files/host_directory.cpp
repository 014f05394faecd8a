/*
 * Reads a directory entry by entry through readdir and appends the names to the caller's list.
 */
#include "kernel/files/host_directory.h"

#include <dirent.h>

#include <cerrno>
#include <memory>
#include <string_view>

namespace kernel {

bool ReadHostDirectory(const std::string& host_path, std::vector<std::string>* names) {
  auto close = [](DIR* opened) { closedir(opened); };
  const std::unique_ptr<DIR, decltype(close)> directory(opendir(host_path.c_str()));
  if (!directory) return false;
  for (;;) {
    // A null from readdir means either the end or an error, and only errno tells which.
    errno = 0;
    const dirent* entry = readdir(directory.get());
    if (entry == nullptr) return errno == 0;
    const std::string_view name = entry->d_name;
    if (name != "." && name != "..") names->emplace_back(name);
  }
}

}  // namespace kernel
