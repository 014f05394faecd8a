/*
 * Takes the schema of a file of extra data apart. SplitSchema cuts off the string table, if there
 * is one, and leaves a reader on the body; ReadSection takes the names in one language from such a
 * reader. Counts are checked against the bytes left before memory is taken for them, so a damaged
 * count cannot ask for a huge vector.
 */
#include "engine/format/addenza/set_files/schema.h"

#include <algorithm>

namespace addenza {
namespace {

// The least that a text, a field, a table or a section takes.
constexpr size_t kSmallestText = 1;
// Three u16, the NUL of an empty name and a u16 count: 6 + 1 + 2. A table likewise takes 1 + 2
// bytes and a section 1 + 1 + 2.
constexpr size_t kSmallestSchemaField = 9;
constexpr size_t kSmallestTable = 3;
constexpr size_t kSmallestSection = 4;

void ReadField(ByteReader& in, SchemaField& field) {
  field.place = in.U16();
  in.U16();
  field.length = in.U16();
  field.name = in.Text();
  const uint16_t values = in.U16();
  if (!in.Fits(values, kSmallestText)) return;
  field.values.resize(values);
  for (std::string& value : field.values) value = in.Text();
}

void ReadTable(ByteReader& in, SchemaTable& table) {
  table.name = in.Text();
  const uint16_t fields = in.U16();
  if (!in.Fits(fields, kSmallestSchemaField)) return;
  table.fields.resize(fields);
  for (SchemaField& field : table.fields) ReadField(in, field);
}

}  // namespace

std::optional<uint64_t> ReadNumber(BitReader& bits) {
  const uint32_t next = bits.Peek();
  // The marks are 1, 01, 001 and 0000, so only 0001 gets past the loop. 200 is written as 01 and
  // then 72 in 14 bits, since that form starts at 128.
  for (const NumberForm& form : kNumberForms) {
    if (next >> (32 - form.mark_bits) != form.mark) continue;
    bits.Bits(form.mark_bits);
    return bits.Bits(form.bits) + form.base;
  }
  bits.Bits(kNoNumber.mark_bits);
  return std::nullopt;
}

bool ReadSection(ByteReader& in, std::string_view language, SchemaSection* section) {
  const uint16_t count = in.U16();
  if (count == 0 || !in.Fits(count, kSmallestSection)) return false;
  for (uint16_t i = 0; i < count && in.Ok(); ++i) {
    SchemaSection found{.language = std::string(in.Text()), .description = std::string(in.Text())};
    const uint16_t tables = in.U16();
    if (!in.Fits(tables, kSmallestTable)) return false;
    found.tables.resize(tables);
    for (SchemaTable& table : found.tables) ReadTable(in, table);
    // Compared before the move below, which may empty the language. The first section stands until
    // a match replaces it; what follows the match is not read.
    const bool wanted = !language.empty() && found.language == language;
    if (i == 0 || wanted) *section = std::move(found);
    if (wanted) break;
  }
  return in.Ok();
}

bool SplitSchema(std::span<const uint8_t> schema, StringTable* strings, ByteReader* body) {
  ByteReader in(schema);
  uint32_t size = in.U32();
  if (size == kStringTableMark) {
    // Both are views, so the schema's bytes must outlive the table.
    strings->offsets_ = in.Bytes(size_t{in.U32()} * sizeof(uint32_t));
    strings->data_ = in.Bytes(in.U32());
    size = in.U32();
  }
  *body = ByteReader(in.Bytes(size));
  return in.Ok();
}

std::string StringTable::Text(uint64_t number) const {
  constexpr size_t kLongest = 1023;
  constexpr uint8_t kPlace = 0x3F, kLongHeader = 0x40, kLast = 0x80;
  if (number >= offsets_.size() / sizeof(uint32_t)) return {};
  ByteReader offset(offsets_), in(data_);
  offset.Seek(static_cast<size_t>(number) * sizeof(uint32_t));
  in.Seek(offset.U32());

  std::string text;
  size_t missing = kLongest;  // characters from the beginning that are still to come
  // An entry "Road" at place 8 leaves 8 characters missing; a later entry "Station Lane" at place
  // 0 gives "Station ", and the text is "Station Road".
  for (bool first = true; missing > 0; first = false) {
    const uint8_t size = in.U8(), head = in.U8();
    const size_t header = (head & kLongHeader) != 0 ? 6 : 2;
    if (!in.Ok() || size < header) return {};
    in.Skip(header - 2);
    const auto bytes = in.Bytes(size - header);
    const size_t place = head & kPlace;
    if (!in.Ok()) return {};
    if (first) {
      text.assign(place, '\0');
      text.append(bytes.begin(), bytes.end());
      missing = place;
    } else if (place < missing) {
      // The entry must reach as far as the characters already there, or a gap would remain.
      if (place + bytes.size() < missing) return {};
      std::copy_n(bytes.begin(), missing - place, text.begin() + static_cast<ptrdiff_t>(place));
      missing = place;
    }
    if (missing > 0 && (head & kLast) != 0) return {};
  }
  return text;
}

}  // namespace addenza
