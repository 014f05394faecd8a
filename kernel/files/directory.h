// Directories, their listings, drives and the parts of a path.
#pragma once

#include <string>
#include <vector>

#include "kernel/types.h"

// 0 when the directory exists or, with `create`, was made with its parents.
[[nodiscard]] KXStatus KXDirCheck(const char* directory, bool create);
[[nodiscard]] KXStatus KXDirRemove(const char* directory);

inline constexpr uint32_t kListFiles = 1;
inline constexpr uint32_t kListDirectories = 2;
inline constexpr uint32_t kListHidden = 4;

// 1 removable, 2 fixed, 3 network, 4 CD-ROM, 0 unknown.
int KXDriveType(const char* name);

// Directory without a closing separator, name, and extension without its dot; with no place for the
// extension the name keeps it. An existing directory is all directory, and a missing one -1028,
// unless the program runs without file-system checks.
[[nodiscard]] KXStatus KXPathSplit(const char* full_name, std::string* directory, std::string* name,
                                   std::string* extension);
// "C:\...\last\parts" of at most `width` characters; at least the last part, cut. The buffer holds
// one character more.
void KXPathShorten(const char* path, char* out, size_t width);

namespace kernel {

[[nodiscard]] KXStatus ListDirectory(const char* pattern, uint32_t kinds,
                                     std::vector<std::string>* names);

}  // namespace kernel
