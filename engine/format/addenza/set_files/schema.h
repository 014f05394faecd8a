// What files of extra data say of their records in a schema: the descriptors that tell values apart
// in the bits, numbers of variable length, and the names and texts that people see. The compiler
// of data sets writes by the same description.
//
//   u32 size of the body. When it is 0xFFFFFFFF, a string table comes first: u32 count, a u32
//     offset for each string, u32 size of the string data, the data, and then the size of the body
//   descriptors, ended by 0xFF, each: u8 type; from 1 to 15 u8 table; then u8 field for lists, u8
//     digits for numbers, or a text for alphabets and dates
//   sections
//
// Sections hold the names in one language: u16 count, then for each section its language,
// description and u16 number of tables; for each table its name and u16 number of fields; for each
// field u16 place in the result, u16 0, u16 longest value, name, u16 number of value texts and the
// texts. All texts end in NUL.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/bytes.h"

namespace addenza {

// Types from 16 on are, like the first, values that are always empty.
enum class ValueType : uint8_t {
  kNone = 0,
  kShortList = 1,  // one of at most 4 value texts
  kNumber = 2,
  kLongList = 3,  // one of the field's value texts; lists of one table share their number
  kOtherLongList = 4,
  kAlphabetText = 5,  // of the characters that the schema names
  kDigits = 6,        // digits and punctuation
  kText = 7,
  kDate = 8,  // shown as YYYYMMDD
  kTime = 9,
  kNumberPair = 10,  // two values
  kMark = 11,        // marks the values behind it, as do the next two; these are no values
  kMarkNext = 12,
  kUnmark = 13,
  kString = 14,   // of the string table
  kOutside = 15,  // not in the file: a library of the resource fills it in
};
inline constexpr size_t kShortListSize = 4;
inline constexpr uint8_t kEndOfDescriptors = 0xFF;
inline constexpr uint32_t kStringTableMark = 0xFFFFFFFF;

// Numbers begin with a mark that tells how many bits follow. None is the mark 0001.
struct NumberForm {
  unsigned mark_bits, mark, bits;
  uint64_t base;
};
inline constexpr NumberForm kNumberForms[] = {
    {1, 1, 7, 0}, {2, 1, 14, 128}, {3, 1, 21, 16512}, {4, 0, 60, 0}};
inline constexpr NumberForm kNoNumber = {4, 1, 0, 0};

std::optional<uint64_t> ReadNumber(BitReader& bits);

struct SchemaField {
  uint16_t place = 0;  // among the values of a line; since version 8
  uint16_t length = 0;
  std::string name = {};
  std::vector<std::string> values = {};
};
struct SchemaTable {
  std::string name = {};
  std::vector<SchemaField> fields = {};
};
struct SchemaSection {
  std::string language = {};
  std::string description = {};
  std::vector<SchemaTable> tables = {};
};
// The section of that language, else the first. False when the sections are damaged or none.
bool ReadSection(ByteReader& in, std::string_view language, SchemaSection* section);

// The strings of a schema. Those with the same beginning share it: an entry holds the characters
// from some place on, and the ones before stand in the entries behind it, until one begins at 0.
//
//   u8 size of the entry; u8: bits 0 to 5 place of its first character, bit 6: four more bytes
//   follow, bit 7: no entry behind this one belongs to it; the characters
class StringTable {
 public:
  // Empty when the entry is damaged.
  std::string Text(uint64_t number) const;

 private:
  friend bool SplitSchema(std::span<const uint8_t> schema, StringTable* strings, ByteReader* body);
  std::span<const uint8_t> offsets_, data_;
};

// False when the schema is cut.
bool SplitSchema(std::span<const uint8_t> schema, StringTable* strings, ByteReader* body);

}  // namespace addenza
