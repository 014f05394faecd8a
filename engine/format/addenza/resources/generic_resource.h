// Extra data as lists of values: texts, numbers, dates and the like, described by the schema of the
// file (schema.h). A record repeats the list of descriptors, once for each line.
#pragma once

#include <array>
#include <vector>

#include "engine/format/addenza/resources/resource.h"
#include "engine/format/addenza/set_files/schema.h"

namespace addenza {

class GenericResource : public AddenzaLookupResource {
 public:
  // Of AddenzaFieldValue::flags: the value is not in the file, another library gives it.
  static constexpr uint32_t kFromOutside = 0x4;

  [[nodiscard]] KXStatus Open(const SetContext& set, AddenzaSetDef& definition) override;
  [[nodiscard]] KXStatus Lookup(const SetContext& set, const AddenzaSetDef& definition,
                                std::span<const WD2RefEntry> entries, const AddressKey& address,
                                std::vector<AddenzaResultLine>& lines) override;

 private:
  struct Descriptor {
    ValueType type = ValueType::kNone;
    uint8_t table = 0;
    uint8_t parameter = 0;     // of lists the field with their texts, of numbers the digits
    bool reads_number = true;  // of long lists: false when one of its table came before
    std::string text = {};     // the alphabet of texts, the format of dates
    std::array<uint32_t, 2> places = {};  // of its values in a line
  };
  class FieldDefiner;
  class LineReader;

  bool ReadDescriptors(ByteReader& body);

  std::vector<Descriptor> descriptors_;
  SchemaSection section_;
};

}  // namespace addenza
