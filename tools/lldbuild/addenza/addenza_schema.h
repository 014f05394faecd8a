// Writes what the records of a file of extra data mean: its schema, and values in the form that the
// schema gives them. Two of the engine's resources are served. "GEN-" holds lists of fields
// (engine/format/addenza/set_files/schema.h), whose records may repeat the whole list. "GRD-" holds
// places of the British national grid (grid_resource.h there).
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/format/addenza/set_files/schema.h"
#include "kernel/bytes.h"

namespace lldbuild {

using addenza::ValueType;

// What a schema has room for.
inline constexpr size_t kMostFields = 255;
inline constexpr size_t kMostListValues = 65535;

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
