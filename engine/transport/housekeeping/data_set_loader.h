// Reads what installed data files say of themselves and of the files that belong to them. Only the
// settings at the end of each file are looked at, never its data.
//
// A base set's settings name its companions (DPFiles, ADSFiles, KFXFiles and so on) and have a
// section for each; a companion's own settings only give the date of its release, which must be
// that of the base set. A companion that cannot be used is left out, with its error in the log; a
// base set that cannot be used is left out with all its companions.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/transport/housekeeping/data_sets.h"

namespace housekeeping {

// A line of InstalledData and the like: "gbr,C:\Data\GBR1".
struct InstalledFile {
  std::string file;  // in lower case; the extension is that of base sets
  std::string directory;
};
// False for a line without a comma.
bool ParseInstalledFile(std::string_view line, InstalledFile* installed);

}  // namespace housekeeping

// Adds the base set and its companions. A file that is not there is reported and gives no set. With
// `ignore_errors` the result is 0 and a set may be there already.
[[nodiscard]] KXStatus HKSLoadBaseSet(const housekeeping::InstalledFile& installed,
                                      const std::vector<std::string>& address_book_directories,
                                      bool ignore_errors, HKHDataSets& sets);

// The same for the file with this full name, without its address books.
[[nodiscard]] KXStatus HKSLoadSetsFromPath(const std::string& path, HKHDataSets& sets);

// Every base set that a key of the configuration lists: InstalledData, NewInstalledData and so on.
[[nodiscard]] KXStatus HKSLoadInstalledData(const KXIni& configuration, const char* key,
                                            bool ignore_errors, HKHDataSets& sets);
