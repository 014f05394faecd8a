// Prints data files for people: addresses as the input writes them, words with the places where
// they occur.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <ostream>

#include "kernel/types.h"

namespace lldbuild {

// All records of the file or, with a position, that one and those above it; of a .tpx
// file the words there.
[[nodiscard]] KXStatus DumpFile(const std::filesystem::path& file, std::optional<uint32_t> position,
                                std::ostream& out);

}  // namespace lldbuild
