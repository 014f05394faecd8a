// Proves what was written: reads the input once more and compares each of its addresses with what
// the engine finds in the files.
#pragma once

#include <filesystem>

#include "tools/lldbuild/input/data_set.h"
#include "tools/lldbuild/input/input_file.h"

namespace lldbuild {

// The input stands at its beginning, the files in the folder. Throws InputError with the line of an
// address that came out differently.
void ReadBack(InputFile& input, const DataSet& set, const std::filesystem::path& folder);

}  // namespace lldbuild
