// The settings that every data file carries at its end: an ini text and a trailer of 32 bytes.
//
//   offset  width  field (little-endian)
//   0       8      "KXINIBLK"
//   8       u32    version, 1
//   12      u32    length of the text, at most 4 MiB
//   16      u64    offset of the text in the file
//   24      u32    CRC-32 of the text
//   28      u32    CRC-32 of the 28 bytes before
//
// The text lies directly before the trailer, its lines ended by CR LF. Readers of the rest of the
// file address it by offsets from the start and never notice the block.
#pragma once

#include <string>
#include <string_view>

#include "kernel/types.h"

inline constexpr size_t kSettingsTrailerSize = 32;
inline constexpr size_t kSettingsTextLimit = 4 << 20;

// The text of an open file's block; -1037 and an empty text when anything about it is wrong.
[[nodiscard]] KXStatus KXReadSettingsBlock(KXFileHandle file, std::string* text);

// The bytes that follow a payload of the given length: the text and its trailer. Empty when the
// text is too long.
std::string KXMakeSettingsBlock(std::string_view text, uint64_t payload_length);
