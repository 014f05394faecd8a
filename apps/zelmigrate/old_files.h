// Looks for the old programs' configuration files where they were usually installed: on the fixed
// and network drives, and in the user's home folder.
#pragma once

#include <string>
#include <vector>

namespace migration {

// Their full names.
std::vector<std::string> MIGFindOldConfigFiles();

}  // namespace migration
