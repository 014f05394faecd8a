/*
 * Turns a file of extra data into positions and readable text. The constructor reads header, code
 * tables and schema once; if that fails, both public calls return false. Otherwise Read starts at
 * the root block, and ReadBlock adds up steps, follows jumps and hands records to ReadRecord,
 * which the schema guides. A full walk and a search share this path and differ in the jumps they
 * enter and the positions they report. Their state is kept in the reader, so a visitor must not
 * start another walk on it.
 */
#include "tools/lldbuild/addenza_reader.h"

#include <algorithm>
#include <map>

#include "kernel/text.h"
#include "tools/lldbuild/addenza_schema.h"

namespace lldbuild {

namespace {

constexpr uint32_t kNowhere = 0xFFFFFFFF;
// The root has depth 0, so 16 nested jumps are still followed and one more counts as damage.
constexpr unsigned kMaxDepth = 16;
constexpr uint8_t kEndOfDescriptors = 0xFF;

// A number of the schema's own form; empty for none.
std::string ReadVariableNumber(BitReader& bits) {
  // The prefixes 1, 01 and 001 lead to 7, 14 and 21 bits. The added 128 and 16512 let each range
  // begin where the one before ends: 127 takes 8 bits, and 128 is written as 01 and 14 zeros.
  // Prefix 0001 means none, 0000 a plain number of 60 bits.
  if (bits.Bits(1) != 0) return std::to_string(bits.Bits(7));
  if (bits.Bits(1) != 0) return std::to_string(bits.Bits(14) + 128);
  if (bits.Bits(1) != 0) return std::to_string(bits.Bits(21) + 16512);
  return bits.Bits(1) != 0 ? std::string() : std::to_string(bits.Bits(60));
}

}  // namespace

AddenzaReader::AddenzaReader(std::span<const uint8_t> file) : file_(file) {
  // The order matters: ReadSchema needs the resource's name and an offset already checked against
  // the file's size.
  is_sound_ = ReadHeader(ByteReader(file)) && ReadSchema();
}

bool AddenzaReader::ForEachRecord(const Visit& visit) { return Read(kAll, visit); }

bool AddenzaReader::FindRecord(uint32_t position, const Visit& visit) {
  return Read(position, visit);
}

bool AddenzaReader::Read(uint32_t wanted, const Visit& visit) {
  if (!is_sound_) return false;
  wanted_ = wanted;
  // Set anew for each walk. Jumps that go round use it up, and the walk fails instead of running
  // on.
  items_left_ = file_.size() * 8;
  return ReadBlock(0, 0, 0, visit);
}

bool AddenzaReader::ReadCodes(ByteReader& reader, Codes* codes) {
  uint32_t count = reader.U32();
  if (!reader.Fits(count, 13)) return false;
  for (uint32_t i = 0; i < count; ++i) {
    // Braces evaluate their parts from left to right, which keeps these reads in the order of the
    // file.
    AddenzaCode code = {reader.U8(), reader.U32(), reader.U32(), reader.U32()};
    if (code.length > 32 || code.extra_bits > 32) return false;
    codes->push_back(code);
  }
  return reader.Ok();
}

bool AddenzaReader::ReadHeader(ByteReader reader) {
  if (reader.U32() != 0xFFFFFFFF || reader.U16() > 8) return false;
  reader.U16();
  uint32_t name = reader.U32(), codes = reader.U32();
  items_ = reader.U32();
  schema_ = reader.U32();
  key_ = reader.Text();
  reader.Seek(name);
  resource_ = reader.Text();
  // The second table has no offset of its own; it is read from where the first one ends.
  reader.Seek(codes);
  return ReadCodes(reader, &steps_) && ReadCodes(reader, &lengths_) && items_ <= schema_ &&
         schema_ <= file_.size();
}

bool AddenzaReader::ReadSchema() {
  ByteReader size(file_.subspan(schema_));
  // A reader of its own, limited to the stated size, keeps a wrong count from running into the
  // bytes behind the schema.
  ByteReader schema(size.Bytes(size.U32()));
  return size.Ok() &&
         (resource_.starts_with("GRD-") ? ReadGridSchema(schema)
                                        : ReadDescriptors(schema) && ReadFields(schema));
}

bool AddenzaReader::ReadGridSchema(ByteReader& schema) {
  if (schema.U8() != 1 || schema.U8() != 0) return false;
  uint32_t count = schema.U32();
  if (!schema.Fits(count, 4)) return false;
  for (uint32_t bit = 0; bit < count; ++bit) grid_bits_.push_back(schema.U32());
  return schema.Ok();
}

bool AddenzaReader::ReadDescriptors(ByteReader& schema) {
  for (uint8_t type = schema.U8(); type != kEndOfDescriptors; type = schema.U8()) {
    Descriptor descriptor = {type, schema.U8(), 0, nullptr};
    // For lists this byte is the number of the field with the value texts, for numbers the digits
    // to fill up to.
    if (type <= 4) descriptor.parameter = schema.U8();
    if (type == 5 || type == 8) schema.Text();
    if (!schema.Ok()) return false;
    descriptors_.push_back(descriptor);
  }
  return true;
}

// Of the first language. Each descriptor takes the next field of its table.
bool AddenzaReader::ReadFields(ByteReader& schema) {
  schema.U16();
  schema.Text();
  schema.Text();
  for (uint16_t tables = schema.U16(); tables > 0 && schema.Ok(); --tables) {
    schema.Text();
    std::vector<Field>& fields = tables_.emplace_back();
    for (uint16_t count = schema.U16(); count > 0 && schema.Ok(); --count) {
      schema.Skip(6);
      Field& field = fields.emplace_back();
      field.name = schema.Text();
      for (uint16_t values = schema.U16(); values > 0 && schema.Ok(); --values) {
        field.values.emplace_back(schema.Text());
      }
    }
  }
  // Counts the fields used up in each table: descriptors of tables 0, 1, 0 get fields 0, 0 and 1.
  // Pointers are taken only now, since tables that still grow would move their fields.
  std::map<uint8_t, size_t> taken;
  for (Descriptor& descriptor : descriptors_) {
    size_t next = taken[descriptor.table]++;
    if (descriptor.table >= tables_.size() || next >= tables_[descriptor.table].size())
      return false;
    descriptor.field = &tables_[descriptor.table][next];
  }
  return schema.Ok() && !descriptors_.empty();
}

// Tries the entries in order, each from the same start. With kStepCodes, the bits 10 00000101 fail
// the first entry, match the second and give 0 + 5. With kLengthCodes, 10 11 gives 0xFFFFFFFC + 3,
// the mark of a jump.
bool AddenzaReader::ReadNumber(const Codes& codes, BitReader& bits, uint32_t* number) const {
  size_t start = bits.Position();
  for (const AddenzaCode& code : codes) {
    bits.Seek(start);
    auto found = static_cast<uint32_t>(bits.Bits(code.length));
    if (!bits.Ok()) return false;
    // A code of 0 bits matches anything; testing for it first also avoids a shift by 32, which is
    // undefined.
    if (code.length != 0 && found != code.code >> (32 - code.length)) continue;
    *number = code.base + static_cast<uint32_t>(bits.Bits(code.extra_bits));
    return bits.Ok();
  }
  return false;
}

bool AddenzaReader::ReadBlock(uint32_t offset, uint32_t position, unsigned depth,
                              const Visit& visit) {
  if (offset > schema_ - items_ || depth > kMaxDepth) return false;
  BitReader bits(file_.subspan(items_ + offset, schema_ - items_ - offset));
  // The step belongs to the item just read and is added after it, also on continue. Step 0 ends
  // the block once its item is done.
  for (uint32_t step = 1; step != 0; position += step) {
    uint32_t length = 0;
    if (items_left_-- == 0 || !ReadNumber(steps_, bits, &step) ||
        !ReadNumber(lengths_, bits, &length)) {
      return false;
    }
    std::string text;
    if (length == kJumpItem) {
      auto target = static_cast<uint32_t>(bits.Bits(32));
      // A search enters a jump only if the position wanted lies before the next item, or if there
      // is no next item. At 70 with step 30, 99 enters and 100 goes on.
      bool enters = wanted_ == kAll || step == 0 || position + step > wanted_;
      if (target == kNowhere || !enters) continue;
      if (!ReadBlock(target, position, depth + 1, visit)) return false;
      // The target covers all positions up to the next item, so nothing further on in this block
      // can match.
      if (wanted_ != kAll) return true;
      continue;
    }
    if (length == kMembersItem) {
      if (!ReadNumber(lengths_, bits, &length) || !ReadMembers(bits, length, &text)) return false;
    } else if (length != kEmptyItem && !ReadRecord(bits, length, &text)) {
      return false;
    }
    if (wanted_ == kAll || wanted_ == position) visit(position, text);
  }
  return true;
}

bool AddenzaReader::ReadMembers(BitReader& bits, uint32_t size, std::string* text) const {
  size_t end = bits.Position() + size;
  if (bits.Bits(1) != 1) return false;
  for (uint32_t length = 0, member = 0;; ++member) {
    if (!ReadNumber(lengths_, bits, &length)) return false;
    if (length == kMembersItem) break;
    // Written for members without a record too, so a text's place still tells its member: "N=1 /
    // / N=3" for an empty second one.
    if (member > 0) *text += " / ";
    if (length != kEmptyItem && !ReadRecord(bits, length, text)) return false;
  }
  return bits.Position() == end;  // nothing is common to the members
}

bool AddenzaReader::ReadRecord(BitReader& bits, uint32_t size, std::string* text) const {
  if (!grid_bits_.empty()) return ReadGridRecord(bits, size, text);
  size_t begin = bits.Position(), end = begin + size;
  while (bits.Ok() && bits.Position() < end) {
    if (bits.Position() != begin) *text += " | ";
    for (const Descriptor& descriptor : descriptors_) {
      if (&descriptor != descriptors_.data()) *text += "; ";
      *text += descriptor.field->name + "=";
      if (!ReadValue(descriptor, bits, text)) return false;
    }
    // A list of descriptors that takes no bits would repeat here forever.
    if (bits.Position() == begin) return false;
  }
  return bits.Ok() && bits.Position() == end;
}

bool AddenzaReader::ReadGridRecord(BitReader& bits, uint32_t size, std::string* text) const {
  // Only pattern number 0 is read, followed by exactly one bit for each entry of the schema.
  if (size != 8 + grid_bits_.size() || bits.Bits(8) != 0) return false;
  uint32_t easting = 0, northing = 0;
  for (uint32_t field : grid_bits_) {
    uint32_t& value = field == 0 ? easting : northing;
    // Bits come highest first within each field. With the fields 0, 1, 0, 1 the bits 1, 0, 1, 1
    // give easting 3 and northing 1.
    value = value * 2 + static_cast<uint32_t>(bits.Bits(1));
  }
  *text += kernel::Format("EASTING=%u; NORTHING=%u", easting, northing);
  return bits.Ok();
}

bool AddenzaReader::ReadValue(const Descriptor& descriptor, BitReader& bits,
                              std::string* text) const {
  switch (static_cast<ValueType>(descriptor.type)) {
    case ValueType::kShortList:
    case ValueType::kLongList: {
      bool is_short = descriptor.type == static_cast<uint8_t>(ValueType::kShortList);
      std::string number = is_short ? std::to_string(bits.Bits(2)) : ReadVariableNumber(bits);
      auto value = static_cast<size_t>(kernel::ToLong(number));
      const auto& fields = tables_[descriptor.table];
      if (descriptor.parameter >= fields.size() ||
          value >= fields[descriptor.parameter].values.size()) {
        return false;
      }
      *text += fields[descriptor.parameter].values[value];
      return true;
    }
    case ValueType::kNumber: {
      std::string number = ReadVariableNumber(bits);
      // 7 with three digits becomes 007. The minimum keeps longer numbers from wrapping the
      // subtraction, and none stays empty.
      size_t zeros = number.empty() ? 0
                                    : descriptor.parameter -
                                          std::min<size_t>(number.size(), descriptor.parameter);
      *text += std::string(zeros, '0') + number;
      return bits.Ok();
    }
    case ValueType::kText:
      for (uint64_t c = bits.Bits(8); c != 0; c = bits.Bits(8)) *text += static_cast<char>(c);
      return bits.Ok();
    case ValueType::kDate: {
      auto year = static_cast<unsigned>(bits.Bits(13)), month = static_cast<unsigned>(bits.Bits(4));
      auto day = static_cast<unsigned>(bits.Bits(5));
      // The day alone decides: with day 0 the date is none, even if a year is there.
      if (day != 0) *text += kernel::Format("%04u%02u%02u", year, month, day);
      return bits.Ok();
    }
    // Takes no bits, so the field's name appears with nothing behind it.
    case ValueType::kOutside:
      return true;
  }
  return false;
}

}  // namespace lldbuild
