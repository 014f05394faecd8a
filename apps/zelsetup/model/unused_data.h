// Tidy Up: finds the files of data sets that were once in use and are no longer, and deletes them.
//
// The files of an old set are all in its folder whose names begin with its code. That is a wide
// net, since sets share folders and one folder has many spellings. So no name is trusted: the files
// that something still needs are gathered first, by their identity on the disk, and are never
// listed.
#pragma once

#include <string>
#include <vector>

#include "apps/zelsetup/model/installed_data.h"

namespace zelsetup {

struct UnusedData {
  std::string entry;  // its line of AllInstalledData
  std::string folder;
  std::string pattern;             // as the question shows it: "C:\Data\GBR*.*"
  std::vector<std::string> files;  // full names
};

// A set counts only while its description file can be written and no program has one of its files
// open. `loaded` are the records of all sets in use, companions included.
std::vector<UnusedData> FindUnusedData(KXIni configuration, const HKHDataSets& loaded);

// Deletes those of the files agreed to that are unused still, for the question may have stood for
// a long time, and takes their sets out of the configuration's lists. Files that cannot be deleted
// stay without a word, and so does the entry of their set; a folder goes when nothing is left in
// it.
[[nodiscard]] KXStatus DeleteUnusedData(const std::vector<UnusedData>& agreed, KXIni configuration,
                                        const HKHDataSets& loaded);

}  // namespace zelsetup
