/*
 * Writes two kinds of schema and the bits of single values. GenericSchema puts descriptors of the
 * fields before a section with their names and lists, and GridSchema describes a fixed pattern of
 * bits before a section of the same form; both lead with the size of what follows. WriteValue and
 * WriteGridPlace append bare bits without names or types, so callers must keep to the fields,
 * order and lists of the schema. Input that does not fit raises InputError.
 */
#include "tools/lldbuild/addenza/addenza_schema.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "kernel/date.h"
#include "tools/lldbuild/input/input_file.h"

namespace lldbuild {

namespace {

constexpr std::string_view kLanguage = "044";
constexpr char kDateFormat[] = "dd/mm/yyyy";

// Cuts the number without a check. kMostListValues, at 65535, is the largest count that passes
// whole.
void WriteU16(size_t number, ByteWriter& out) { out.U16(static_cast<uint16_t>(number)); }

std::vector<uint8_t> WithSize(const ByteWriter& body) {
  ByteWriter schema;
  schema.U32(static_cast<uint32_t>(body.Size()));
  schema.Bytes(body.View());
  return schema.Take();
}

// The place of a field among the tables. Long lists of one table would share their value.
struct Place {
  uint8_t table, field;
};
// Table 0 holds all fields but the long lists, each of which gets the next table to itself. A
// number, a long list and a text give {0, 0}, {1, 0} and {0, 1}. With 255 long lists the last is
// in table 255, the most that a byte holds, so kMostFields must not grow.
std::vector<Place> PlaceFields(std::span<const SchemaField> fields) {
  std::vector<Place> places;
  uint8_t tables = 1, in_main = 0;
  for (const SchemaField& field : fields) {
    if (field.type == ValueType::kLongList) {
      places.push_back({tables++, 0});
    } else {
      places.push_back({0, in_main++});
    }
  }
  return places;
}

void WriteDescriptors(std::span<const SchemaField> fields, std::span<const Place> places,
                      ByteWriter& out) {
  for (size_t i = 0; i < fields.size(); ++i) {
    out.U8(static_cast<uint8_t>(fields[i].type));
    out.U8(places[i].table);
    if (fields[i].type == ValueType::kNumber) out.U8(fields[i].digits);
    if (fields[i].type == ValueType::kShortList || fields[i].type == ValueType::kLongList) {
      out.U8(places[i].field);
    }
    if (fields[i].type == ValueType::kDate) out.Text(kDateFormat);
  }
  out.U8(addenza::kEndOfDescriptors);
}

void WriteTable(std::string_view name, uint8_t table, std::span<const SchemaField> fields,
                std::span<const Place> places, ByteWriter& out) {
  out.Text(name);
  auto here = [&](const Place& place) { return place.table == table; };
  WriteU16(static_cast<size_t>(std::count_if(places.begin(), places.end(), here)), out);
  for (size_t i = 0; i < fields.size(); ++i) {
    if (!here(places[i])) continue;
    // The number of the field in the whole list, not within this table.
    WriteU16(i, out);
    WriteU16(0, out);
    WriteU16(fields[i].max_length, out);
    out.Text(fields[i].name);
    WriteU16(fields[i].values.size(), out);
    for (const std::string& value : fields[i].values) out.Text(value);
  }
}

void WriteSection(std::string_view description, std::span<const SchemaField> fields,
                  ByteWriter& out) {
  std::vector<Place> places = PlaceFields(fields);
  WriteU16(1, out);
  out.Text(kLanguage);
  out.Text(description);
  size_t last = 0;
  for (const Place& place : places) last = std::max<size_t>(last, place.table);
  WriteU16(last + 1, out);
  WriteTable("Main", 0, fields, places, out);
  // Tables follow in the order of their numbers, since PlaceFields counts them up in the order of
  // the fields.
  for (size_t i = 0; i < fields.size(); ++i) {
    if (places[i].table != 0) WriteTable(fields[i].name, places[i].table, fields, places, out);
  }
}

// Takes digits and nothing else: an empty text, a sign, 12a or a number past 64 bits gives none.
// Zeros in front are accepted.
std::optional<uint64_t> ReadNumber(std::string_view text) {
  uint64_t number = 0;
  auto result = std::from_chars(text.data(), text.data() + text.size(), number);
  bool whole = result.ec == std::errc() && result.ptr == text.data() + text.size();
  return whole ? std::optional(number) : std::nullopt;
}

void WriteVariableNumber(uint64_t number, BitWriter& record) {
  for (const addenza::NumberForm& form : addenza::kNumberForms) {
    // The first form that holds the number is taken. A number below the base wraps around to a
    // huge one and so fails the same test: with a base of 8, say, 5 becomes 2^64 - 3.
    if ((number - form.base) >> form.bits != 0) continue;
    record.Bits(form.mark, form.mark_bits);
    record.Bits(number - form.base, form.bits);
    return;
  }
  throw InputError("expected a smaller number than " + std::to_string(number));
}

void WriteNumber(std::string_view value, BitWriter& record) {
  // A missing number has a mark of its own and so differs from 0.
  if (value.empty()) return record.Bits(addenza::kNoNumber.mark, addenza::kNoNumber.mark_bits);
  auto number = ReadNumber(value);
  if (!number) throw InputError("expected a number, not " + std::string(value));
  WriteVariableNumber(*number, record);
}

void WriteDate(std::string_view value, BitWriter& record) {
  KXDate date;
  if (!value.empty() && KXDateParse(std::string(value).c_str(), "yyyymmdd", &date) != 0) {
    throw InputError("expected a date such as 20260315, not " + std::string(value));
  }
  // Four digits reach 9999, but 13 bits end at 8191.
  if (date.year >> 13 != 0)
    throw InputError("expected a year before 8192, not " + std::string(value));
  record.Bits(date.year, 13);
  record.Bits(date.month, 4);
  record.Bits(date.day, 5);
}

// The national grid.
constexpr unsigned kEastingBits = 20, kNorthingBits = 21;
// The largest numbers in 20 and 21 bits, 1048575 and 2097151, both have seven digits.
constexpr uint16_t kGridDigits = 7;
const SchemaField kGridFields[] = {{"EASTING", ValueType::kText, kGridDigits, 0, {}},
                                   {"NORTHING", ValueType::kText, kGridDigits, 0, {}},
                                   {"GRIDREF", ValueType::kText, 12, 0, {}},
                                   {"RAWEAST", ValueType::kText, kGridDigits, 0, {}},
                                   {"RAWNORTH", ValueType::kText, kGridDigits, 0, {}}};
// How each is worked out, and from which field it takes a missing value; its own number is none.
struct GridField {
  const char* kind;
  uint32_t link;
};
// In the order of kGridFields, since GridSchema uses one index for both: entry 3 is RAWEAST and
// links to EASTING, which is 0.
constexpr GridField kGridKinds[] = {{"OSEASTING", 0},
                                    {"OSNORTHING", 1},
                                    {"OSLANDRANGER", 2},
                                    {"LINKEDFIELD", 0},   // layouts of older programs
                                    {"LINKEDFIELD", 1}};  // ask for these two

}  // namespace

std::vector<uint8_t> GenericSchema(std::string_view description,
                                   std::span<const SchemaField> fields) {
  ByteWriter body;
  WriteDescriptors(fields, PlaceFields(fields), body);
  WriteSection(description, fields, body);
  return WithSize(body);
}

void WriteValue(const SchemaField& field, std::string_view value, BitWriter& record) {
  if (value.size() > field.max_length) {
    throw InputError(std::string(value) + " is longer than " + field.name + " may be");
  }
  switch (field.type) {
    case ValueType::kShortList:
    case ValueType::kLongList: {
      auto known = std::find(field.values.begin(), field.values.end(), value);
      if (known == field.values.end()) throw InputError("unknown value " + std::string(value));
      // The record keeps the index, so this list must be the one in the schema, in the same order.
      // Among None, Rural, Urban and an empty text, Rural is 1 and a missing value 3. A short list
      // has two bits, hence at most four values.
      auto number = static_cast<uint64_t>(known - field.values.begin());
      if (field.type == ValueType::kShortList) return record.Bits(number, 2);
      return WriteVariableNumber(number, record);
    }
    case ValueType::kNumber:
      // Reading fills numbers up to this many digits, so with 3 digits a 7 would come back as 007.
      if (!value.empty() && value.size() < field.digits) {
        throw InputError("expected " + std::to_string(field.digits) + " digits, not " +
                         std::string(value));
      }
      return WriteNumber(value, record);
    case ValueType::kText:
      for (char c : value) record.Bits(static_cast<uint8_t>(c), 8);
      return record.Bits(0, 8);
    case ValueType::kDate:
      return WriteDate(value, record);
    default:
      if (!value.empty()) throw InputError(field.name + " is not kept in the data");
  }
}

std::vector<uint8_t> GridSchema(std::string_view description) {
  ByteWriter body;
  body.U8(1);  // pattern
  body.U8(0);  // its number
  body.U32(kEastingBits + kNorthingBits);
  // One entry for each bit after the pattern number of a record, naming the part it belongs to: 20
  // for the easting, then 21 for the northing. WriteGridPlace must write them in that order.
  for (unsigned bit = 0; bit < kEastingBits; ++bit) body.U32(0);
  for (unsigned bit = 0; bit < kNorthingBits; ++bit) body.U32(1);
  body.U32(0);  // addends
  body.U8(0);
  body.U8(std::size(kGridKinds));
  for (uint32_t field = 0; field < std::size(kGridKinds); ++field) {
    body.Text(kGridKinds[field].kind);
    body.U32(field);
    body.U32(0);      // decimal places
    body.U32(0);      // table
    body.U32(field);  // field there
    body.U32(kGridKinds[field].link);
    body.U32(0xFFFFFFFF);  // its marks follow no other field
    body.Text("");
    body.U32(0);
    body.U32(0xFFFFFFFF);  // end of a list
  }
  WriteSection(description, kGridFields, body);
  return WithSize(body);
}

// A record takes 49 bits: 8, 20 and 21. Both numbers are needed, as whole metres without a sign.
void WriteGridPlace(std::string_view easting, std::string_view northing, BitWriter& record) {
  auto east = ReadNumber(easting), north = ReadNumber(northing);
  if (!east || !north || *east >> kEastingBits != 0 || *north >> kNorthingBits != 0) {
    throw InputError("expected EASTING and NORTHING in metres");
  }
  record.Bits(0, 8);  // pattern
  record.Bits(*east, kEastingBits);
  record.Bits(*north, kNorthingBits);
}

}  // namespace lldbuild
