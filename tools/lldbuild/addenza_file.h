// Files of extra data by position: .dap (grid references, meter numbers, ...) and .sdp (what is
// known of suppressed people). They name a resource, which gives the records their meaning; its
// part of the file, the schema, is made elsewhere.
//
//   offset  width  field (little-endian; offsets count from the start of the file)
//   0       4      0xFFFFFFFF
//   4       u16    version
//   6       u16    flags
//   8       u32    offset of the resource's name, ended by NUL
//   12      u32    offset of the two code tables
//   16      u32    offset of the items
//   20      u32    offset of the schema
//   24      9      key of the additional set that the positions belong to, ended by NUL
//
// A code table is a u32 count and entries of 13 bytes: u8 length of the code in bits, u32 code,
// left-aligned, u32 number of extra bits, u32 base. A number is written as the code of an entry and
// the difference to its base. The first table is for steps, the second for lengths.
//
// Items are bits, the highest of each byte first. Each begins with the step to the next item's
// position, 0 in the last one of a block, and its length in bits; the record follows. Lengths from
// 0xFFFFFFFC are marks:
//   -1  jump: the u32 behind it is the offset of another block, from the first item, that begins at
//       the same position. Searches go there when the position wanted lies before the next item;
//       0xFFFFFFFF leads nowhere and only takes the step
//   -2  the position is known but has no record
//   -4  a record for each member of a range: length of the rest in bits, a bit 1, then length and
//       bits of each member, -2 for none, then -4; what follows that is common to all
// The first block is the root of a tree of jumps; blocks begin at bytes.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "kernel/bytes.h"

namespace lldbuild {

struct AddenzaCode {
  uint8_t length;
  uint32_t code;
  uint32_t extra_bits;
  uint32_t base;
};

inline constexpr uint32_t kJumpItem = 0xFFFFFFFF;
inline constexpr uint32_t kEmptyItem = 0xFFFFFFFE;
inline constexpr uint32_t kMembersItem = 0xFFFFFFFC;

// Good enough for all data, so nobody has to count first.
inline constexpr AddenzaCode kStepCodes[] = {
    {1, 0, 0, 1}, {2, 0x80000000, 8, 0}, {3, 0xC0000000, 16, 0}, {3, 0xE0000000, 32, 0}};
inline constexpr AddenzaCode kLengthCodes[] = {
    {1, 0, 7, 0}, {2, 0x80000000, 2, kMembersItem}, {3, 0xC0000000, 16, 0}, {3, 0xE0000000, 31, 0}};

struct AddenzaFormat {
  std::string resource;  // "GEN-GBREMN"
  std::string key;
  uint16_t flags = 0;
  uint16_t version = 8;
  std::span<const AddenzaCode> steps = kStepCodes, lengths = kLengthCodes;
};

class AddenzaFileWriter {
 public:
  explicit AddenzaFileWriter(AddenzaFormat format) : format_(std::move(format)) {}

  // Positions come in ascending order. A record may be empty.
  void Add(uint32_t position, const BitWriter& record);
  // One record for each member of the range there.
  void AddMembers(uint32_t position, std::span<const BitWriter> records);

  // The whole file but for its settings block. Empty when it would pass 4 GiB.
  std::vector<uint8_t> Write(std::span<const uint8_t> schema) const;

 private:
  struct Item {
    uint32_t position;
    uint32_t bits;  // its record or, with the top bit, those of its members
  };
  // Blocks of one kind, in a row.
  struct Blocks {
    std::vector<uint8_t> bytes;
    std::vector<uint32_t> offsets, first_positions;
  };

  void WriteHead(uint32_t step, uint32_t length, BitWriter& out) const;
  Blocks WriteItems() const;
  Blocks WriteJumps(const Blocks& targets, uint32_t target_offset) const;
  std::vector<uint8_t> WriteAllBlocks() const;

  AddenzaFormat format_;
  std::vector<Item> items_;
  BitWriter records_;  // of all items
};

}  // namespace lldbuild
