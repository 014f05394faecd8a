// What the start of the kernel has written to the log and the console about its settings, such as
// that their section is missing. Nobody reads the console of a program with windows, so that shows
// each note in one.
#pragma once

#include <string>
#include <vector>

namespace kernel {

// Each is given once.
std::vector<std::string> TakeStartNotes();

}  // namespace kernel
