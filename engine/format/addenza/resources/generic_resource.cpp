/*
 * Turns records of densely packed bits into lines of text values, guided by a list of descriptors
 * at the head of the set's schema. Open reads the descriptors and the section for the language,
 * and a FieldDefiner gives each value a place among the definition's fields. Lookup then has a
 * LineReader go through the records with the same descriptors and store each value at its place.
 * Lookup therefore needs an Open that succeeded and the definition it filled. Both passes carry
 * marks from value to value in a word of flags.
 */
#include "engine/format/addenza/resources/generic_resource.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <utility>

#include "kernel/error.h"
#include "kernel/text/text.h"

namespace addenza {
namespace {

// Marks of values, as descriptors set them.
constexpr uint32_t kMarked = AddenzaFieldDef::kMarked;
constexpr uint32_t kNextOnly = 0x2;  // the mark ends with the next value

// More fields or, in one record, values are taken for damaged data.
constexpr size_t kMostFields = 1000;
constexpr size_t kMostValues = 100'000;

// Relies on the order of ValueType: a type put between these two is taken to have a table byte in
// the schema and a field in that table.
bool HasTable(ValueType type) {
  return type >= ValueType::kShortList && type <= ValueType::kOutside;
}
bool IsValue(ValueType type) {
  return type != ValueType::kMark && type != ValueType::kMarkNext && type != ValueType::kUnmark;
}
// A pair makes two values, a mark none and anything else one, for which the bool of IsValue serves
// as the number.
size_t ValuesOf(ValueType type) { return type == ValueType::kNumberPair ? 2 : IsValue(type); }

void EndValue(uint32_t& marks) {
  if ((marks & kNextOnly) != 0) marks &= ~(kNextOnly | kMarked);
}

std::string ReadAlphabetText(std::string_view alphabet, BitReader& bits) {
  // Wide enough for the codes 0 to size, where 0 ends the text and 1 is the first character. An
  // alphabet of 26 takes 5 bits; its codes 27 to 31 stand for nothing and are passed over.
  const auto width = static_cast<unsigned>(std::bit_width(alphabet.size()));
  std::string text;
  while (const uint64_t code = bits.Bits(width)) {
    if (code <= alphabet.size()) text += alphabet[code - 1];
  }
  return text;
}

std::string ReadDate(BitReader& bits) {
  const auto year = static_cast<unsigned>(bits.Bits(13));
  const auto month = static_cast<unsigned>(bits.Bits(4));
  const auto day = static_cast<unsigned>(bits.Bits(5));
  // Day 0 means no date, but all 22 bits have been read by then, so the next value starts at the
  // right bit.
  return day != 0 ? kernel::Format("%04u%02u%02u", year, month, day) : std::string();
}

// Minutes have a sixty-first second, which stands for none.
std::string ReadTime(BitReader& bits) {
  // An hour has 60 * 61 = 3660 units. 12:30 without seconds is 12 * 3660 + 30 * 61 + 60 = 45810,
  // which divides back into 12, 30 and 60.
  constexpr unsigned kMinute = 61, kHour = 60 * kMinute;
  const auto value = static_cast<unsigned>(bits.Bits(17));
  const unsigned hours = value / kHour, minutes = value % kHour / kMinute,
                 seconds = value % kMinute;
  if (seconds == 60) return kernel::Format("%02u:%02u", hours, minutes);
  return kernel::Format("%02u:%02u:%02u", hours, minutes, seconds);
}

std::string DecimalText(bool negative, unsigned point, uint64_t digits) {
  constexpr unsigned kNoPoint = 15;
  std::string text = std::to_string(digits);
  // `point` counts the digits before the decimal point: 1234 with 2 becomes "12.34". Where it is
  // not less than the number of digits, no point is written.
  if (point != kNoPoint && point < text.size()) text.insert(point, ".");
  return negative ? "-" + text : text;
}

// Two numbers of 68 bits, which take turns.
std::array<std::string, 2> ReadNumberPair(BitReader& bits) {
  std::array<BitWriter, 2> parts;
  // Even bits belong to the first number and odd ones to the second. Both must be collected before
  // either can be read as one sign bit, 4 bits for the point and 63 for the digits.
  for (unsigned i = 0; i < 136; ++i) parts[i % 2].Bits(bits.Bits(1), 1);
  std::array<std::string, 2> texts;
  for (size_t i = 0; i < 2; ++i) {
    BitReader part(parts[i].View());
    const bool negative = part.Bits(1) != 0;
    const auto point = static_cast<unsigned>(part.Bits(4));
    texts[i] = DecimalText(negative, point, part.Bits(63));
  }
  return texts;
}

}  // namespace

// Gives each value of a line its definition: the next field of its descriptor's table.
class GenericResource::FieldDefiner {
 public:
  FieldDefiner(const SchemaSection& section, uint16_t version, std::vector<AddenzaFieldDef>& fields)
      : section_(section), has_places_(version >= kPlacesVersion), fields_(fields) {}

  // Must be called once for each descriptor in their order, since marks, fields and places go on
  // from call to call. False means that the schema contradicts itself.
  bool Define(Descriptor& descriptor) {
    // Here a mark counts as set, because only the record tells whether it is; the flags of the
    // value that is read later give the answer for its line.
    if (descriptor.type == ValueType::kMark) marks_ |= kMarked;
    if (descriptor.type == ValueType::kMarkNext) marks_ |= kMarked | kNextOnly;
    if (descriptor.type == ValueType::kUnmark) marks_ &= ~kMarked;
    const size_t values = ValuesOf(descriptor.type);
    // The field is taken and dropped, or the values after the mark would get the definitions of
    // their predecessors.
    if (values == 0) NextField(descriptor.table);  // marks have fields too
    for (size_t i = 0; i < values; ++i) {
      if (!DefineValue(descriptor, &descriptor.places[i])) return false;
    }
    // Ends a mark for the next value only after the whole descriptor, so both numbers of a pair
    // carry it.
    if (values > 0) EndValue(marks_);
    return true;
  }

 private:
  static constexpr uint16_t kPlacesVersion = 8;  // since then fields say where their values stand
  static constexpr uint32_t kStarred = 0x8;

  bool DefineValue(const Descriptor& descriptor, uint32_t* place) {
    *place = next_place_++;
    AddenzaFieldDef definition{.flags = marks_};
    if (HasTable(descriptor.type)) {
      const SchemaField* field = NextField(descriptor.table);
      if (field == nullptr) return false;
      // Before version 8 the place is the running number of the value. Values without a table keep
      // that number in newer files too.
      if (has_places_) *place = field->place;
      definition.name = field->name;
      definition.length = field->length;
    }
    if (definition.name.starts_with('*')) definition.flags |= kStarred;
    if (descriptor.type == ValueType::kDate) {
      definition.flags |= AddenzaFieldDef::kDate;
      definition.format = descriptor.text;
    }
    // Places may come from the file, so they are checked before use. There are as many values as
    // fields, and no place is given twice, so success means that each field is defined; LineReader
    // indexes by these places without a check.
    if (*place >= fields_.size() || taken_[*place]) return false;
    taken_[*place] = true;
    fields_[*place] = std::move(definition);
    return true;
  }
  const SchemaField* NextField(uint8_t table) {
    if (table >= section_.tables.size()) return nullptr;
    const std::vector<SchemaField>& fields = section_.tables[table].fields;
    // Counts on even past the last field, so a table that is used up keeps giving null.
    const size_t next = next_field_[table]++;
    return next < fields.size() ? &fields[next] : nullptr;
  }

  const SchemaSection& section_;
  const bool has_places_;
  std::vector<AddenzaFieldDef>& fields_;
  // Takes its size from fields_, which must be declared before it and have its full size when the
  // definer is made.
  std::vector<bool> taken_ = std::vector<bool>(fields_.size());
  std::array<size_t, 256> next_field_ = {};  // by table
  uint32_t next_place_ = 0;
  uint32_t marks_ = 0;
};

// Reads the lines of one record.
class GenericResource::LineReader {
 public:
  LineReader(const GenericResource& resource, const StringTable& strings, const BitWriter& record)
      : resource_(resource), strings_(strings), bits_(record.View(), record.Size()) {}

  // Adds the lines, or none unless they fill the record to the bit. Marks go on from one record to
  // the next.
  bool Read(const AddenzaSetDef& definition, uint32_t& marks,
            std::vector<AddenzaResultLine>& lines) {
    // What a damaged record has added is taken back with these two, so lines and marks of earlier
    // records stay as they were.
    const size_t before = lines.size();
    const uint32_t marks_before = marks;
    size_t values = 0;
    while (bits_.Remaining() > 0) {
      const size_t start = bits_.Position();
      AddenzaResultLine& line = lines.emplace_back();
      line.values.resize(definition.fields.size());
      // Points into the definition, whose fields must therefore outlive the lines and not be
      // assigned anew.
      for (size_t i = 0; i < line.values.size(); ++i) line.values[i].field = &definition.fields[i];
      for (const Descriptor& descriptor : resource_.descriptors_) {
        ReadValues(descriptor, marks, line.values);
      }
      values += line.values.size();
      // A line that uses no bits would repeat forever, as with descriptors of kUnmark and kOutside
      // only.
      if (!bits_.Ok() || bits_.Position() == start || values > kMostValues) {
        lines.resize(before);
        marks = marks_before;
        return false;
      }
    }
    // False for an empty record, which has no line.
    return lines.size() > before;
  }

 private:
  void ReadValues(const Descriptor& descriptor, uint32_t& marks,
                  std::vector<AddenzaFieldValue>& values) {
    switch (descriptor.type) {
      case ValueType::kMark:
        marks = bits_.Bits(2) == 1 ? marks | kMarked : marks & ~kMarked;
        return;
      case ValueType::kMarkNext:
        // Any value but 1 leaves the marks alone, whereas kMark above clears a mark with it.
        if (bits_.Bits(2) == 1) marks |= kMarked | kNextOnly;
        return;
      case ValueType::kUnmark:
        marks &= ~kMarked;
        return;
      case ValueType::kNumberPair: {
        auto numbers = ReadNumberPair(bits_);
        for (size_t i = 0; i < numbers.size(); ++i) {
          values[descriptor.places[i]].text = std::move(numbers[i]);
          values[descriptor.places[i]].flags = marks;
        }
        break;
      }
      default: {
        AddenzaFieldValue& value = values[descriptor.places[0]];
        value.text = ReadText(descriptor);
        value.flags = marks;
        // Such a value takes no bits and stays empty. The flag tells ExternalResource where the
        // stored values end.
        if (descriptor.type == ValueType::kOutside) value.flags |= kFromOutside;
      }
    }
    EndValue(marks);
  }

  std::string ReadText(const Descriptor& descriptor) {
    switch (descriptor.type) {
      case ValueType::kShortList:
        return ListText(descriptor, bits_.Bits(2));
      case ValueType::kNumber: {
        const auto number = ReadNumber(bits_);
        if (!number) return {};
        std::string digits = std::to_string(*number);
        // Fills up to the width in `parameter`: 42 with width 5 becomes "00042". The maximum keeps
        // the difference from falling below zero for longer numbers.
        const size_t zeros = std::max<size_t>(digits.size(), descriptor.parameter) - digits.size();
        return digits.insert(0, zeros, '0');
      }
      case ValueType::kLongList:
      case ValueType::kOtherLongList:
        // The first descriptor of a table reads the number and the others reuse it, so that
        // several columns of one list entry cost one number. Each line starts with that first
        // descriptor, which replaces the number of the line before.
        if (descriptor.reads_number) list_numbers_[descriptor.table] = ReadNumber(bits_);
        return ListText(descriptor, list_numbers_[descriptor.table]);
      case ValueType::kAlphabetText:
        return ReadAlphabetText(descriptor.text, bits_);
      case ValueType::kDigits:
        return ReadDigits(descriptor);
      case ValueType::kText: {
        std::string text;
        while (const uint64_t code = bits_.Bits(8)) text += static_cast<char>(code);
        return text;
      }
      case ValueType::kDate:
        return ReadDate(bits_);
      case ValueType::kTime:
        return ReadTime(bits_);
      case ValueType::kString: {
        const auto number = ReadNumber(bits_);
        return number ? strings_.Text(*number) : std::string();
      }
      default:
        return {};
    }
  }

  std::string ReadDigits(const Descriptor& descriptor) {
    constexpr std::string_view kCharacters = "0123456789-., ";
    constexpr uint64_t kValueText = 15;
    std::string text;
    // Code 0 ends the text, and 1 to 14 choose a character, one further than its index: 2, 3, 12,
    // 6 give "12.5". Code 15 is followed by the number of a whole text from the table.
    while (const uint64_t code = bits_.Bits(4)) {
      if (code == kValueText) {
        text += ListText({.table = descriptor.table}, ReadNumber(bits_));
      } else {
        text += kCharacters[code - 1];
      }
    }
    return text;
  }

  // `parameter` chooses the column and `number` the entry. If either, or the table, does not
  // exist, the text is empty and the line still counts.
  std::string ListText(const Descriptor& descriptor, std::optional<uint64_t> number) const {
    const std::vector<SchemaTable>& tables = resource_.section_.tables;
    if (!number || descriptor.table >= tables.size()) return {};
    const std::vector<SchemaField>& fields = tables[descriptor.table].fields;
    if (descriptor.parameter >= fields.size()) return {};
    const std::vector<std::string>& texts = fields[descriptor.parameter].values;
    const auto index = static_cast<uint32_t>(*number);
    return index < texts.size() ? texts[index] : std::string();
  }

  const GenericResource& resource_;
  const StringTable& strings_;
  BitReader bits_;
  std::array<std::optional<uint64_t>, 256> list_numbers_;  // by table, of the line being read
};

// Leaves `body` behind the end mark, where ReadSection goes on. Data that stop before the mark
// give false.
bool GenericResource::ReadDescriptors(ByteReader& body) {
  std::array<bool, 256> has_number = {};
  descriptors_.clear();
  for (uint8_t type = body.U8(); body.Ok() && type != kEndOfDescriptors; type = body.U8()) {
    Descriptor& descriptor = descriptors_.emplace_back();
    descriptor.type = static_cast<ValueType>(type);
    if (HasTable(descriptor.type)) descriptor.table = body.U8();
    switch (descriptor.type) {
      case ValueType::kLongList:
      case ValueType::kOtherLongList:
        // True only for the first descriptor of a table, with both kinds of long list sharing the
        // number. The parameter byte follows for them as well, hence the fall through.
        descriptor.reads_number = !std::exchange(has_number[descriptor.table], true);
        [[fallthrough]];
      case ValueType::kShortList:
      case ValueType::kNumber:
        descriptor.parameter = body.U8();
        break;
      case ValueType::kAlphabetText:
      case ValueType::kDate:
        descriptor.text = body.Text();
        break;
      default:
        break;
    }
  }
  return body.Ok();
}

KXStatus GenericResource::Open(const SetContext& set, AddenzaSetDef& definition) {
  const auto fail = [&](KXStatus status) {
    return KXReportError(status, set.file.file_name.c_str());
  };
  if (set.file.schema.empty()) return fail(kResourceFailed);
  StringTable strings;
  ByteReader body;
  if (!SplitSchema(set.file.schema, &strings, &body)) return fail(kReadFailed);
  if (!ReadDescriptors(body) || !ReadSection(body, set.language, &section_)) {
    return fail(kDamaged);
  }
  definition.description = section_.description;
  size_t values = 0;
  for (const Descriptor& descriptor : descriptors_) values += ValuesOf(descriptor.type);
  // Checked before the fields are allocated, so that a damaged schema cannot ask for any amount of
  // memory.
  if (values > kMostFields) return fail(kDamaged);
  definition.fields.assign(values, {});
  FieldDefiner definer(section_, set.file.version, definition.fields);
  // Goes through the descriptors in order, as the definer needs, stops at the first failure and
  // stores the places in the descriptors themselves.
  const bool defined =
      std::ranges::all_of(descriptors_, [&](Descriptor& entry) { return definer.Define(entry); });
  return defined ? 0 : fail(kDamaged);
}

KXStatus GenericResource::Lookup(const SetContext& set, const AddenzaSetDef& definition,
                                 std::span<const WD2RefEntry> entries, const AddressKey&,
                                 std::vector<AddenzaResultLine>& lines) {
  StringTable strings;
  ByteReader body;
  // Only the strings are wanted here, for values that are stored as a number in this table; Open
  // did not keep them.
  if (!SplitSchema(set.file.schema, &strings, &body)) return kNothingFound;
  KXAllocating what("Allocating result structure");
  bool found = false;
  // Starts clear for each lookup and then runs on through all its entries.
  uint32_t marks = 0;
  for (const WD2RefEntry& entry : entries) {
    // Read stands before the "or" so that every entry is read even after one was found. A damaged
    // record adds nothing, and the others still count.
    found = LineReader(*this, strings, entry.records).Read(definition, marks, lines) || found;
  }
  return found ? 0 : kNothingFound;
}

}  // namespace addenza
