/*
 * Turns a record of bits into one line of texts, as the patterns and fields of the schema direct.
 * Open reads both from the body, names the fields from the sections and links them to each other;
 * Lookup then only reads patterns_ and fields_. It takes the first entry that fits its pattern,
 * gathers a number for each field, and makes the texts in the order of the fields. The values lie
 * at the same places as fields_, hidden ones included, and a field that uses the text of another
 * has to come after it.
 */
#include "engine/format/addenza/resources/grid_resource.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "kernel/error.h"
#include "kernel/text/text.h"

namespace addenza {
namespace {

constexpr uint32_t kHidden = 0x10000000;
constexpr uint32_t kEndOfList = 0xFFFFFFFF;
constexpr unsigned kPatternBits = 8;
// The u8 number and the two u32 counts, with both lists empty.
constexpr size_t kSmallestPattern = 9;
constexpr int32_t kMostDecimals = 255;  // each may add a zero to the text

// Digits of easting or northing that a square of the grid takes, by the length of the reference.
struct Precision {
  // The two letters leave half of the remaining length to each number: 12 is 2 + 5 + 5, and five
  // digits count up to 100'000 within a square.
  uint16_t length;
  uint32_t square;
};
constexpr Precision kPrecisions[] = {{8, 1000}, {10, 10'000}, {12, 100'000}, {14, 1'000'000}};

// The number with its last digits behind a point, without zeros in front.
std::string WithDecimals(std::string text, uint16_t length, int32_t decimals) {
  // Negative decimals fill up with zeros behind: "5336" in a field of length 6 becomes "533600".
  if (decimals < 0 && text.size() < length) text.resize(length, '0');
  if (decimals <= 0 || text.find('.') != std::string::npos) return text;
  const bool negative = text.starts_with('-');
  std::string digits = text.substr(negative);
  const auto behind = static_cast<size_t>(decimals);
  // At least one digit has to stand before the point: "5" with two decimals becomes "005" and then
  // "0.05".
  if (digits.size() <= behind) digits.insert(0, behind + 1 - digits.size(), '0');
  digits.insert(digits.size() - behind, ".");
  // Stops one digit before the point, even if that is a zero: "000123.45" loses three zeros, but
  // "000000.05" keeps one and becomes "0.05".
  digits.erase(0, std::min(digits.find_first_not_of('0'), digits.find('.') - 1));
  return negative ? "-" + digits : digits;
}

}  // namespace

bool GridResource::ReadPatterns(ByteReader& body) {
  const uint8_t count = body.U8();
  if (!body.Fits(count, kSmallestPattern)) return false;
  patterns_.assign(count, {});
  const auto read = [&](std::vector<uint32_t>& list) {
    const uint32_t entries = body.U32();
    if (!body.Fits(entries, sizeof(uint32_t))) return;
    list.resize(entries);
    for (uint32_t& entry : list) entry = body.U32();
  };
  for (uint8_t i = 0; i < count; ++i) {
    const uint8_t number = body.U8();
    // The number is the place in patterns_, so patterns may come in any order. One that is not
    // named stays empty and fits a record of 8 bits alone.
    if (number >= count) return false;
    read(patterns_[number].bits);
    read(patterns_[number].addends);
  }
  return body.Ok();
}

bool GridResource::ReadFields(ByteReader& body) {
  static constexpr std::pair<std::string_view, Kind> kKinds[] = {
      {"", Kind::kStandard},
      {"STANDARD", Kind::kStandard},
      {"OSEASTING", Kind::kEasting},
      {"OSNORTHING", Kind::kNorthing},
      {"OSLANDRANGER", Kind::kLandranger},
      {"LINKEDFIELD", Kind::kLinked},
      {"IMPUTEALLFIELDS", Kind::kMarksOthers}};
  fields_.clear();
  body.U8();
  for (uint8_t left = body.U8(); left > 0 && body.Ok(); --left) {
    const std::string_view name = body.Text();
    auto known =
        std::ranges::find_if(kKinds, [&](const auto& entry) { return entry.first == name; });
    Field field;
    field.kind = known != std::end(kKinds) ? known->second : Kind::kUnknown;
    const uint32_t id = body.U32();
    // Ids are compared without this bit, so links and patterns have to name a hidden field without
    // it too.
    field.id = id & ~kHidden;
    field.hidden = (id & kHidden) != 0;
    field.decimals = body.I32();
    if (field.decimals > kMostDecimals) return false;
    field.table = body.U32();
    field.table_field = body.U32();
    field.link_id = body.U32();
    field.marked_by = body.U32();
    field.format = body.Text();
    field.flags = body.U32();
    // The list is read to its end even when it rules the field out, or the next field would begin
    // at the wrong byte. A field ruled out gets no place, so no link can find it and its kind may
    // be unknown.
    bool counts = true;
    while (body.Ok() && body.U32() != kEndOfList) counts = false;
    if (counts) fields_.push_back(std::move(field));
  }
  return body.Ok();
}

size_t GridResource::FindId(uint32_t id) const {
  auto found = std::ranges::find(fields_, id, &Field::id);
  return static_cast<size_t>(found - fields_.begin());
}

size_t GridResource::FindKind(Kind kind) const {
  auto found = std::ranges::find(fields_, kind, &Field::kind);
  return static_cast<size_t>(found - fields_.begin());
}

bool GridResource::LinkFields() {
  for (Field& field : fields_) {
    if (field.kind == Kind::kUnknown) return false;
    if (field.kind == Kind::kEasting || field.kind == Kind::kNorthing ||
        field.kind == Kind::kLinked) {
      field.link = FindId(field.link_id);
    } else if (field.kind == Kind::kLandranger) {
      field.link = FindKind(Kind::kEasting);
      field.northing = FindKind(Kind::kNorthing);
    }
    // A search without a result gives the number of fields, so the larger of the two shows whether
    // either failed. Kinds without links keep 0 in both.
    if (std::max(field.link, field.northing) == fields_.size()) return false;
  }
  return true;
}

bool GridResource::DefineFields(const SchemaSection& section, AddenzaSetDef& definition) {
  definition.description = section.description;
  definition.fields.clear();
  for (Field& field : fields_) {
    const bool named = field.table < section.tables.size() &&
                       field.table_field < section.tables[field.table].fields.size();
    if (!named && !field.hidden) return false;
    const SchemaField names =
        named ? section.tables[field.table].fields[field.table_field] : SchemaField();
    // Hidden fields need their length as well, because a linked field may show the text that is
    // made with it.
    field.length = names.length;
    if (field.hidden) continue;
    definition.fields.push_back(
        {.name = names.name, .length = names.length, .flags = field.flags, .format = field.format});
  }
  return true;
}

KXStatus GridResource::Open(const SetContext& set, AddenzaSetDef& definition) {
  const auto fail = [&](KXStatus status) {
    return KXReportError(status, set.file.file_name.c_str());
  };
  // An empty schema, one shorter than its size says, and one whose contents do not fit are told
  // apart by their status. Links are checked last, when all fields have their places.
  if (set.file.schema.empty()) return fail(kResourceFailed);
  ByteReader schema(set.file.schema);
  ByteReader body(schema.Bytes(schema.U32()));
  if (!schema.Ok()) return fail(kReadFailed);
  SchemaSection section;
  if (!ReadPatterns(body) || !ReadFields(body) || !ReadSection(body, set.language, &section) ||
      !DefineFields(section, definition)) {
    return fail(kDamaged);
  }
  return LinkFields() ? 0 : fail(kResourceFailed);
}

const GridResource::Pattern* GridResource::FindPattern(const BitWriter& record) const {
  if (record.Size() < kPatternBits) return nullptr;
  const size_t number = record.View()[0];
  // The size has to match to the bit: a pattern of 64 bits fits a record of 72 and no other.
  const bool fits =
      number < patterns_.size() && record.Size() == kPatternBits + patterns_[number].bits.size();
  return fits ? &patterns_[number] : nullptr;
}

void GridResource::ReadValues(const Pattern& pattern, const BitWriter& record,
                              Values& values) const {
  BitReader bits(record.View(), record.Size());
  bits.Seek(kPatternBits);
  for (uint32_t id : pattern.bits) {
    const auto bit = static_cast<uint32_t>(bits.Bits(1));
    const size_t place = FindId(id);
    // The bit of an id without a field is read all the same, so that the next ones stay in step
    // with the pattern.
    if (place == values.size()) continue;
    // The highest bit comes first, and the bits of one field may be scattered over the record: 1,
    // 0 and 1 give 5.
    values[place].number = values[place].number * 2 + bit;
    values[place].known = true;
  }
  // Addends go by id, not by place. The sum wraps at 32 bits, so 0xFFFFFFFF takes one away, and
  // the field does not become known by it.
  for (uint32_t id = 0; id < pattern.addends.size(); ++id) {
    const size_t place = FindId(id);
    if (place < values.size()) values[place].number += pattern.addends[id];
  }
}

// A square of the grid is named by two letters: the first for a square of 500 km, the second for
// one of 100 km within it. They run from west to east in rows of five, the northernmost row first.
KXStatus GridResource::MakeGridReference(const Field& field, const Values& values,
                                         std::string* text) const {
  constexpr std::string_view kLetters = "ABCDEFGHJKLMNOPQRSTUVWXYZ";
  constexpr uint32_t kRow = 5;
  constexpr size_t kSquareDigits = 2;  // which the letters replace
  const Value &easting = values[field.link], &northing = values[field.northing];
  if (!easting.known || !northing.known) return 0;
  auto precision = std::ranges::find(kPrecisions, field.length, &Precision::length);
  if (precision == std::end(kPrecisions)) return KXReportError(kNewerFormat, "Grid reference");
  // Counts squares of 100 km. 533600 and 180200 with length 12 give 5 and 1, so column 3 and
  // rows_up 0: the letter at 3 * 5 + 3 is T, the one at 3 * 5 + 0 is Q.
  const uint32_t east = easting.number / precision->square;
  const uint32_t north = northing.number / precision->square;
  // The grid begins in the third square of the fourth row. Negative numbers lie far outside.
  const uint32_t column = 2 + east / kRow, rows_up = north / kRow;
  // This leaves 15 squares from west to east and 20 from south to north. A negative number, read
  // without its sign, is far above both.
  if (column >= kRow || rows_up > 3) return 0;
  *text = {kLetters[(3 - rows_up) * kRow + column],
           kLetters[(kRow - 1 - north % kRow) * kRow + east % kRow]};
  for (const Value* value : {&easting, &northing}) {
    // "0533600" adds "33600". The smaller of the two sizes matters for a text that is still short
    // or empty, where append would throw.
    text->append(value->text, std::min(kSquareDigits, value->text.size()));
  }
  return 0;
}

KXStatus GridResource::Compute(const Field& field, Value& value, Values& values) const {
  switch (field.kind) {
    case Kind::kEasting:
    case Kind::kNorthing:
      // Without bits of its own the field takes over number and text of its link, and any addend
      // of its own is lost. Its flags stay, since a mark may have been set before.
      if (!value.known) {
        const Value& link = values[field.link];
        value = {
            .known = link.known, .number = link.number, .text = link.text, .flags = value.flags};
        return 0;
      }
      [[fallthrough]];
    case Kind::kStandard:
      // A zero that the record holds is shown; a field with neither bits nor an addend stays
      // empty.
      if (value.known || value.number != 0) {
        const auto number = static_cast<int32_t>(value.number);
        value.text = WithDecimals(kernel::Format("%0*d", field.length, number), field.length,
                                  field.decimals);
      }
      return 0;
    case Kind::kLinked:
      if (values[field.link].known) {
        value.text = WithDecimals(values[field.link].text, field.length, field.decimals);
      }
      return 0;
    case Kind::kLandranger:
      return MakeGridReference(field, values, &value.text);
    case Kind::kMarksOthers:
      for (size_t i = 0; i < fields_.size() && value.number != 0; ++i) {
        const bool marked = (fields_[i].flags & AddenzaFieldDef::kMarked) != 0;
        if (marked && fields_[i].marked_by == field.id) values[i].flags |= AddenzaFieldDef::kMarked;
      }
      return 0;
    case Kind::kUnknown:
      break;
  }
  return 0;
}

KXStatus GridResource::Lookup(const SetContext&, const AddenzaSetDef& definition,
                              std::span<const WD2RefEntry> entries, const AddressKey&,
                              std::vector<AddenzaResultLine>& lines) {
  KXAllocating what("Allocating result structure");
  auto entry = std::ranges::find_if(entries, [&](const WD2RefEntry& candidate) {
    return FindPattern(candidate.records) != nullptr;
  });
  if (entry == entries.end()) return kNothingFound;
  Values values(fields_.size());
  ReadValues(*FindPattern(entry->records), entry->records, values);
  for (size_t i = 0; i < fields_.size(); ++i) {
    RETURN_IF_ERROR(Compute(fields_[i], values[i], values));
  }
  // Added after all values are made, so that a failure leaves the lines as they were.
  AddenzaResultLine& line = lines.emplace_back();
  for (size_t i = 0; i < fields_.size(); ++i) {
    if (fields_[i].hidden) continue;
    // Hidden fields are left out here as in DefineFields, so the count of values so far is the
    // place in the definition. The line keeps a pointer into the definition, which has to outlive
    // it.
    line.values.push_back({.field = &definition.fields[line.values.size()],
                           .text = std::move(values[i].text),
                           .flags = values[i].flags});
  }
  return 0;
}

}  // namespace addenza
