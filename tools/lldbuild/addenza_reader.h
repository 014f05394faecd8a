// Reads a file of extra data from end to end, to print and to verify it. The engine, which looks
// for single positions, has a reader of its own. The format stands in addenza_file.h, that of the
// schema in addenza_schema.h.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/bytes.h"
#include "tools/lldbuild/addenza_file.h"

namespace lldbuild {

class AddenzaReader {
 public:
  // The bytes must outlive the reader. They may end in a settings block.
  explicit AddenzaReader(std::span<const uint8_t> file);

  const std::string& Resource() const { return resource_; }
  const std::string& Key() const { return key_; }

  // Calls visit(position, text) for each, with "MNUM=123; AREA=Rural" as text. Records of one
  // address are separated by " | ", those of the members of a range by " / ". False when the file
  // is damaged.
  using Visit = std::function<void(uint32_t position, const std::string& text)>;
  bool ForEachRecord(const Visit& visit);
  // Only for that position, on the way that searches take.
  bool FindRecord(uint32_t position, const Visit& visit);

 private:
  struct Field {
    std::string name;
    std::vector<std::string> values;
  };
  struct Descriptor {
    uint8_t type, table, parameter;
    const Field* field;
  };
  using Codes = std::vector<AddenzaCode>;
  static constexpr uint32_t kAll = 0xFFFFFFFF;

  bool ReadHeader(ByteReader reader);
  static bool ReadCodes(ByteReader& reader, Codes* codes);
  bool ReadSchema();
  bool ReadGridSchema(ByteReader& schema);
  bool ReadDescriptors(ByteReader& schema);
  bool ReadFields(ByteReader& schema);
  bool ReadNumber(const Codes& codes, BitReader& bits, uint32_t* number) const;

  bool Read(uint32_t wanted, const Visit& visit);
  bool ReadBlock(uint32_t offset, uint32_t position, unsigned depth, const Visit& visit);
  bool ReadMembers(BitReader& bits, uint32_t size, std::string* text) const;
  bool ReadRecord(BitReader& bits, uint32_t size, std::string* text) const;
  bool ReadGridRecord(BitReader& bits, uint32_t size, std::string* text) const;
  bool ReadValue(const Descriptor& descriptor, BitReader& bits, std::string* text) const;

  std::span<const uint8_t> file_;
  bool is_sound_ = false;  // header and schema are
  std::string resource_, key_;
  uint32_t items_ = 0, schema_ = 0;  // offsets
  Codes steps_, lengths_;
  std::vector<std::vector<Field>> tables_;
  std::vector<Descriptor> descriptors_;
  std::vector<uint32_t> grid_bits_;  // the field to which each bit belongs
  uint32_t wanted_ = 0;              // position, or kAll
  uint64_t items_left_ = 0;          // more would mean that jumps go round
};

}  // namespace lldbuild
