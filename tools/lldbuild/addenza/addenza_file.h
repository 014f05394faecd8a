// Writes files of extra data by position, .dap and .sdp, in the form that the engine reads
// (engine/format/addenza/set_files/set_file.h). The schema is made elsewhere.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "engine/format/addenza/set_files/set_file.h"
#include "kernel/bytes.h"

namespace lldbuild {

// Good enough for all data, so nobody has to count first.
inline constexpr addenza::NumberCode kStepCodes[] = {
    {1, 0, 0, 1}, {2, 0x80000000, 8, 0}, {3, 0xC0000000, 16, 0}, {3, 0xE0000000, 32, 0}};
inline constexpr addenza::NumberCode kLengthCodes[] = {{1, 0, 7, 0},
                                                       {2, 0x80000000, 2, addenza::kMembersItem},
                                                       {3, 0xC0000000, 16, 0},
                                                       {3, 0xE0000000, 31, 0}};

struct AddenzaFormat {
  std::string resource;  // "GEN-GBREMN"
  std::string key;
  uint16_t flags = 0;
  uint16_t version = addenza::kSetVersion;
  std::span<const addenza::NumberCode> steps = kStepCodes, lengths = kLengthCodes;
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
