/*
 * Writes records, each under a position, into one file that is searched by position through a tree
 * of blocks. Add and AddMembers append the bits of a record to a common stream and note its
 * position and size. Write then cuts the stream into blocks of items and sets levels of jumps
 * above them until a single root is left. Records must be added in ascending order of position,
 * because the blocks store only the steps from one position to the next.
 */
#include "tools/lldbuild/addenza/addenza_file.h"

#include <algorithm>

namespace lldbuild {

using namespace addenza;

namespace {

// Limits the items of a block and the jumps of a block alike: 128 items fit into one block, which
// is then the root, while 129 need two blocks and a root above them.
constexpr size_t kBlockItems = 128;
// Marks an item with members in the top bit of its size, which leaves 31 bits for the size itself.
constexpr uint32_t kOfMembers = 0x80000000;

// Writes the code of the entry whose range holds the number, then the distance from its base. With
// base 8 and 3 extra bits an entry covers 8 to 15, and 13 is written as its code followed by 5 in
// three bits. The table must have an entry for the number.
void WriteNumber(std::span<const NumberCode> codes, uint32_t number, BitWriter& out) {
  auto code = std::find_if(codes.begin(), codes.end(), [&](const NumberCode& entry) {
    // Widened to 64 bits because extra_bits may be 32, and shifting a 32-bit value that far is
    // undefined.
    return uint64_t{number - entry.base} >> entry.extra_bits == 0;
  });
  // Codes are kept at the top of their 32 bits and are moved down before writing. Length 0 is
  // handled apart, as it would mean a shift by 32.
  out.Bits(code->length == 0 ? 0 : code->code >> (32 - code->length), code->length);
  out.Bits(number - code->base, code->extra_bits);
}

void WriteCodes(std::span<const NumberCode> codes, ByteWriter& out) {
  out.U32(static_cast<uint32_t>(codes.size()));
  for (const NumberCode& entry : codes) {
    out.U8(entry.length);
    out.U32(entry.code);
    out.U32(entry.extra_bits);
    out.U32(entry.base);
  }
}

}  // namespace

void AddenzaFileWriter::Add(uint32_t position, const BitWriter& record) {
  BitReader bits(record.View());
  records_.Copy(bits, record.Size());
  // The stream has no padding between records, so this size in bits is what finds the next one.
  items_.push_back({position, static_cast<uint32_t>(record.Size())});
}

void AddenzaFileWriter::AddMembers(uint32_t position, std::span<const BitWriter> records) {
  size_t before = records_.Size();
  // A leading bit, then each member after its own length, then a mark that ends the list. The size
  // noted below covers all of this.
  records_.Bits(1, 1);
  for (const BitWriter& record : records) {
    size_t size = record.Size();
    WriteNumber(format_.lengths, size == 0 ? kEmptyItem : static_cast<uint32_t>(size), records_);
    BitReader bits(record.View());
    records_.Copy(bits, size);
  }
  // Stands where the length of another member would be, and so ends the list.
  WriteNumber(format_.lengths, kMembersItem, records_);
  items_.push_back({position, static_cast<uint32_t>(records_.Size() - before) | kOfMembers});
}

void AddenzaFileWriter::WriteHead(uint32_t step, uint32_t length, BitWriter& out) const {
  WriteNumber(format_.steps, step, out);
  WriteNumber(format_.lengths, length, out);
}

AddenzaFileWriter::Blocks AddenzaFileWriter::WriteItems() const {
  Blocks blocks;
  // Even a file without records gets a root: one block with an empty item at position 0.
  if (items_.empty()) {
    BitWriter nothing;
    WriteHead(0, kEmptyItem, nothing);
    return {nothing.Take(), {0}, {0}};
  }
  // Read on across all blocks, in the order in which the records were added.
  BitReader records(records_.View());
  for (size_t begin = 0; begin < items_.size(); begin += kBlockItems) {
    size_t end = std::min(begin + kBlockItems, items_.size());
    BitWriter out;
    // Everything begins at position 0.
    bool gap = begin == 0 && items_[0].position != 0;
    // If the first record is at position 5, a jump to nowhere with a step of 5 covers positions 0
    // to 4.
    if (gap) {
      WriteHead(items_[0].position, kJumpItem, out);
      out.Bits(kNowhere, 32);
    }
    for (size_t i = begin; i < end; ++i) {
      const Item& item = items_[i];
      // Positions 3 and 7 give a step of 4. The last item of a block has step 0, as the next block
      // is reached through the level above.
      uint32_t step = i + 1 < end ? items_[i + 1].position - item.position : 0;
      uint32_t size = item.bits & ~kOfMembers;
      if ((item.bits & kOfMembers) != 0) {
        // The mark takes the place of the length, so the real size follows as a second number.
        WriteHead(step, kMembersItem, out);
        WriteNumber(format_.lengths, size, out);
      } else {
        WriteHead(step, size == 0 ? kEmptyItem : size, out);
      }
      out.Copy(records, size);
    }
    blocks.offsets.push_back(static_cast<uint32_t>(blocks.bytes.size()));
    // The first block counts from 0 even if its first record is later, in line with the jump to
    // nowhere.
    blocks.first_positions.push_back(begin == 0 ? 0 : items_[begin].position);
    blocks.bytes.insert(blocks.bytes.end(), out.View().begin(), out.View().end());
  }
  return blocks;
}

AddenzaFileWriter::Blocks AddenzaFileWriter::WriteJumps(const Blocks& targets,
                                                        uint32_t target_offset) const {
  Blocks blocks;
  for (size_t begin = 0; begin < targets.offsets.size(); begin += kBlockItems) {
    size_t end = std::min(begin + kBlockItems, targets.offsets.size());
    BitWriter out;
    for (size_t i = begin; i < end; ++i) {
      const uint32_t* first = &targets.first_positions[i];
      // The step spans a whole target block, from its first position to that of the next one.
      WriteHead(i + 1 < end ? first[1] - first[0] : 0, kJumpItem, out);
      // A fixed 32 bits wide, so the size of a block does not change with the target.
      out.Bits(target_offset + targets.offsets[i], 32);
    }
    blocks.offsets.push_back(static_cast<uint32_t>(blocks.bytes.size()));
    blocks.first_positions.push_back(targets.first_positions[begin]);
    blocks.bytes.insert(blocks.bytes.end(), out.View().begin(), out.View().end());
  }
  return blocks;
}

// The root comes first, so its jumps need the sizes of all levels, which do not depend on where the
// jumps lead.
std::vector<uint8_t> AddenzaFileWriter::WriteAllBlocks() const {
  std::vector<Blocks> levels = {WriteItems()};
  while (levels.back().offsets.size() > 1) levels.push_back(WriteJumps(levels.back(), 0));
  std::vector<uint8_t> bytes;
  // Goes from the root down to the items. The level below begins where this one ends: after a root
  // of 10 bytes, at offset 10. The jumps are then written again with that offset and keep their
  // size.
  for (size_t level = levels.size(); level-- > 0;) {
    size_t target = bytes.size() + levels[level].bytes.size();
    if (level > 0) {
      levels[level] = WriteJumps(levels[level - 1], static_cast<uint32_t>(target));
    }
    bytes.insert(bytes.end(), levels[level].bytes.begin(), levels[level].bytes.end());
  }
  return bytes;
}

std::vector<uint8_t> AddenzaFileWriter::Write(std::span<const uint8_t> schema) const {
  ByteWriter codes;
  WriteCodes(format_.steps, codes);
  WriteCodes(format_.lengths, codes);
  std::vector<uint8_t> items = WriteAllBlocks();
  // The offsets are worked out ahead and must match the order of writing below: header, resource,
  // codes, items, schema.
  size_t codes_offset = kSetHeaderSize + format_.resource.size() + 1;
  size_t items_offset = codes_offset + codes.Size();
  size_t schema_offset = items_offset + items.size();
  // Offsets in the header have 32 bits, so a file that would outgrow them is given up and comes
  // back empty.
  if (schema_offset + schema.size() > UINT32_MAX) return {};

  ByteWriter file;
  file.U32(0xFFFFFFFF);
  file.U16(format_.version);
  file.U16(format_.flags);
  file.U32(kSetHeaderSize);
  file.U32(static_cast<uint32_t>(codes_offset));
  file.U32(static_cast<uint32_t>(items_offset));
  file.U32(static_cast<uint32_t>(schema_offset));
  // A key that is too long is cut and a short one filled up with zeros, which keeps the header at
  // its fixed size.
  for (size_t i = 0; i < kSetKeySize; ++i) {
    file.U8(i < format_.key.size() ? static_cast<uint8_t>(format_.key[i]) : 0);
  }
  file.Text(format_.resource);
  file.Bytes(codes.View());
  file.Bytes(items);
  file.Bytes(schema);
  return file.Take();
}

}  // namespace lldbuild
