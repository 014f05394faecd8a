// Extra data as places of the British national grid: eastings, northings and the references with
// two letters that are made of them. A record is the number of a pattern and bits, and the pattern
// says which bit belongs to which field. An address has one line.
//
// The body of the schema (schema.h), which has no descriptors here:
//
//   u8 number of patterns, each: u8 its number; u32 count of bits and for each the u32 id of its
//     field; u32 count of addends, each a u32, the first for the field with id 0
//   u8 without meaning
//   u8 number of fields, each: kind; u32 id, with a bit for hidden fields; i32 decimal places; u32
//     table and u32 field in the sections, for name and longest value; u32 id of the linked field;
//     u32 id of the field that marks it; format; u32 flags; a list of u32 ended by 0xFFFFFFFF,
//     which is empty in all fields that count
//   sections
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/format/addenza/resources/resource.h"
#include "engine/format/addenza/set_files/schema.h"

namespace addenza {

class GridResource : public AddenzaLookupResource {
 public:
  [[nodiscard]] KXStatus Open(const SetContext& set, AddenzaSetDef& definition) override;
  [[nodiscard]] KXStatus Lookup(const SetContext& set, const AddenzaSetDef& definition,
                                std::span<const WD2RefEntry> entries, const AddressKey& address,
                                std::vector<AddenzaResultLine>& lines) override;

 private:
  enum class Kind { kStandard, kEasting, kNorthing, kLandranger, kLinked, kMarksOthers, kUnknown };

  struct Pattern {
    std::vector<uint32_t> bits;  // the field of each
    std::vector<uint32_t> addends;
  };
  struct Field {
    Kind kind = Kind::kStandard;
    uint32_t id = 0;
    bool hidden = false;
    int32_t decimals = 0;
    uint32_t table = 0, table_field = 0;
    uint32_t link_id = 0, marked_by = 0;
    std::string format;
    uint32_t flags = 0;
    uint16_t length = 0;
    size_t link = 0;      // place of the linked field; of a grid reference that of its easting
    size_t northing = 0;  // of a grid reference
  };
  struct Value {
    bool known = false;   // the record has bits for it
    uint32_t number = 0;  // shown with a sign
    std::string text;
    uint32_t flags = 0;
  };
  using Values = std::vector<Value>;

  bool ReadPatterns(ByteReader& body);
  bool ReadFields(ByteReader& body);
  bool LinkFields();
  // The place of the first such field; the number of fields when there is none.
  size_t FindId(uint32_t id) const;
  size_t FindKind(Kind kind) const;
  bool DefineFields(const SchemaSection& section, AddenzaSetDef& definition);
  const Pattern* FindPattern(const BitWriter& record) const;
  void ReadValues(const Pattern& pattern, const BitWriter& record, Values& values) const;
  [[nodiscard]] KXStatus Compute(const Field& field, Value& value, Values& values) const;
  [[nodiscard]] KXStatus MakeGridReference(const Field& field, const Values& values,
                                           std::string* text) const;

  std::vector<Pattern> patterns_;
  std::vector<Field> fields_;
};

}  // namespace addenza
