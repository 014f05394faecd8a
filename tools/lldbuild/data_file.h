// Opens what the compiler writes, for the commands that look at finished files.
#pragma once

#include <filesystem>
#include <memory>
#include <vector>

#include "engine/datafiles/file_image.h"

namespace lldbuild {

// .dap and .sdp; all others are stores.
bool IsExtraData(const std::filesystem::path& file);
KXStatus ReadExtraData(const std::filesystem::path& file, std::vector<uint8_t>* bytes);

// A .tpx, .dts or .ads file.
KXStatus MapStore(const std::filesystem::path& file,
                  std::unique_ptr<const datafiles::FileImage>* image);

}  // namespace lldbuild
