// Verifies a data file as a whole: the check sum of each section, and all that its records, words
// and links say. The engine does not when it opens a file; that would read all of it.
#pragma once

#include <filesystem>
#include <string>

namespace lldbuild {

// What is wrong with the file; empty when it is sound.
std::string CheckFile(const std::filesystem::path& file);

}  // namespace lldbuild
