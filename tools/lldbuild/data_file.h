// Opens what the compiler writes, for the commands that look at finished files.
#pragma once

#include <filesystem>
#include <memory>
#include <vector>

#include "engine/datafiles/tree/file_image.h"
#include "tools/lldbuild/indexes/key_listing.h"

namespace lldbuild {

// .tpx, .dts and .ads.
bool IsStore(const std::filesystem::path& file);
// .dap and .sdp.
bool IsExtraData(const std::filesystem::path& file);
// What lists a .kfx, .bkx, .bkb or .abk; none for other files.
using ListIndex = bool (*)(std::span<const uint8_t> file, const LineSink& print);
ListIndex ListingOf(const std::filesystem::path& file);
[[nodiscard]] KXStatus ReadWholeFile(const std::filesystem::path& file,
                                     std::vector<uint8_t>* bytes);

[[nodiscard]] KXStatus MapStore(const std::filesystem::path& file,
                                std::unique_ptr<const datafiles::FileImage>* image);

}  // namespace lldbuild
