// The format of a key-finder file, NAME.kfx, and its reader, which trusts nothing. A file holds one
// or more sub-indexes, each a tree of keys with what it answers. Numbers are little-endian and
// offsets count from the start of the file, which ends with a settings block.
//
//   header, 64 bytes
//    0  u16  format version, 1 to 3
//    2  u16  lowest version of the engine that can read the file
//    4  u32  number of sub-indexes, unless the one at 12 counts
//    8  u32  sub-headers, in a row
//   12  u32  number of sub-indexes from version 2 on, unless it is 0
//
//   sub-header, 64 bytes
//    0  8    name, at most 7 characters and a NUL
//    8  u16  strategy: 1 finds every key, 2 only those whose value is not 0
//   10  u32  root of the key tree (key_tree.h)
//   14  u16  its levels
//   18  u16  its fan-out
//   22  u32  flags; 0x10: the keys are scrambled
//   26  u32  strategy block
//   30  u32  return block
//   34  u32  size of the key tree
//   38  u32  data area
//
//   strategy block, 32 bytes
//    4  u32  kind of restriction up to version 2; from version 3 on it stands at 8
//   28  u32  size of the restriction that follows. Kind 0 is none; kind 1 is a u16 count and the
//            packed codes of the elements that may be looked up
//
//   return block
//    0  u32  what a key answers (key_finder.h)
//    4  u32  size of the names that follow, which no search needs
//   from version 3 on: two u32, and the packed code of the element that the key becomes in an
//   address, or 0xFFFFFFFF
//
// A packed code is, from the highest byte down: the object's letter, level + 1, tag + 1 (0 is any)
// and the sub-item.
//
// Keys have values only where they answer positions or addresses. A value is a position in the data
// or, with its top bit, the offset of a list in the data area. A list begins with its count: bit 7,
// six bits of it, and with bit 6 a second byte of higher bits. A list of one entry has no count. An
// entry is a byte of flags, a u32 position and, with flag 0x40, the member of the run there in as
// many bytes as the lowest three flags say.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/indexes/key_tree.h"
#include "kernel/element_code.h"

namespace keyfinder {

inline constexpr uint16_t kFormatVersion = 3;
inline constexpr uint16_t kEngineVersion = 1;
inline constexpr size_t kFileHeaderSize = 64;
inline constexpr size_t kSubHeaderSize = 64;
inline constexpr size_t kStrategyBlockSize = 32;
inline constexpr size_t kLongestIndexName = 7;

inline constexpr uint16_t kFindsEveryKey = 1;
inline constexpr uint16_t kFindsKeysWithValue = 2;
inline constexpr uint32_t kRestrictedToElements = 1;
inline constexpr uint32_t kNoElement = 0xFFFFFFFF;

inline constexpr uint32_t kValueIsList = 0x80000000;
inline constexpr uint8_t kListHasCount = 0x80;
inline constexpr uint8_t kCountGoesOn = 0x40;
inline constexpr unsigned kBitsInFirstCount = 6;
inline constexpr size_t kLongestList = 0x3FFF;
inline constexpr uint8_t kEntryHasMember = 0x40;

struct SubIndex {
  std::string name;
  uint16_t strategy = 0;
  indexes::KeyTree keys;
  uint32_t keys_offset = 0, keys_size = 0;
  std::span<const uint8_t> data_area;
  std::optional<std::vector<DDFElementCode>> restriction;
  uint32_t return_kind = 0;
  std::optional<DDFElementCode> key_element;
};

// The bytes must outlive the sub-indexes; the name is for messages. Reports -8801 for what this
// engine cannot use and -1012 for damage.
[[nodiscard]] KXStatus ReadKeyFile(std::span<const uint8_t> file, const std::string& name,
                                   std::vector<SubIndex>* sub_indexes);

// The positions of a key's value, as the files of their set number them, and their members or
// kNoMember. False for damaged bytes.
[[nodiscard]] bool KFSGetPositions(const SubIndex& index, uint32_t value,
                                   std::vector<uint32_t>* positions,
                                   std::vector<uint32_t>* members);

}  // namespace keyfinder
