// A program is started wherever its user happens to be, and others may have put files there. What
// lies in the current folder counts only when it is the user's own, or the system's: it must
// neither steer the program nor lead it to files that it would overwrite for somebody else.
#pragma once

#include <span>
#include <string>
#include <vector>

namespace kernel {

// Looks through these folders in order for a settings file (.ini) that was named without one. An
// empty folder is the current one, from which a file that anybody else can write is passed over.
bool FindSettings(std::span<const std::string> folders, const char* name, std::string* full_name);

// A line on each file that has been passed over so far. FindSettings writes it to the log, but the
// kernel's own settings are looked for before there is one.
std::vector<std::string> TakePassedOver();

// Whether this is a link that somebody else has put into the current folder, or into one that more
// people share. Whoever writes to its name changes the file that the other one chose.
bool IsPlantedLink(const std::string& host_path);

}  // namespace kernel
