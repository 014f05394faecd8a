// What the records of a file of extra data mean: its schema, and values in the form that the schema
// gives them. Two of the engine's resources are served. "GEN-" holds lists of fields:
//
//   u32 size of what follows
//   descriptors, one for each field, ended by 0xFF: u8 type, u8 table, then by type u8 field
//   (lists),
//     u8 digits (numbers) or a format text (dates)
//   u16 number of sections, one for each language; each: name, description, u16 number of tables;
//     each table: name, u16 number of fields;
//     each field: u16 place in the result, u16 0, u16 longest value, name, u16 number of value
//     texts and the texts
// Its records hold one value for each descriptor, and may repeat the whole list.
//
// "GRD-" holds places of the British national grid. Its records are a pattern number and the bits
// of easting and northing; the schema says which bit belongs to which field.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/bytes.h"

namespace lldbuild {

enum class ValueType : uint8_t {
  kShortList = 1,  // at most 4 value texts
  kNumber = 2,
  kLongList = 3,
  kText = 7,
  kDate = 8,      // written YYYYMMDD
  kOutside = 15,  // not in the file: another library of the engine fills it in
};
inline constexpr size_t kShortListSize = 4;

struct SchemaField {
  std::string name;
  ValueType type;
  uint16_t max_length;
  uint8_t digits = 0;               // to which numbers are filled up
  std::vector<std::string> values;  // of a list
};

std::vector<uint8_t> GenericSchema(std::string_view description,
                                   std::span<const SchemaField> fields);
// Appends a value; an empty one is written as none. Throws InputError for what does not fit.
void WriteValue(const SchemaField& field, std::string_view value, BitWriter& record);

std::vector<uint8_t> GridSchema(std::string_view description);
// In metres.
void WriteGridPlace(std::string_view easting, std::string_view northing, BitWriter& record);

}  // namespace lldbuild
