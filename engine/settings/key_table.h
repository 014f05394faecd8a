// Most settings fill one field of a record. Which one, and how, stands in tables that ReadKeys
// walks:
//
//   constexpr Key<DDFCommonRecord> kKeys[] = {
//       {"ExpandableRanges", ReadFlag<&DDFCommonRecord::expandRanges>},
//       {"USStateList", ReadRows<&DDFCommonRecord::usStates, ReadState>},
//   };
//
// A setting that is absent leaves its field alone, so the defaults stand in the records.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/settings/lookup.h"
#include "engine/settings/value.h"

namespace settings {

// What a record is read for.
struct Request {
  const DDFInstance& instance;
  const std::string& name;
  const std::string& dataMap;
  bool uncertified;
  Loading& loading;
};

template <typename Record>
struct Key {
  const char* name;
  void (*read)(const Value& value, Record& record);
  const char* other_name = nullptr;  // looked for when the first is absent
};

class SectionReader {
 public:
  SectionReader(const Request& request, std::string_view section,
                Common common = Common::kIfAllowed)
      : section_(request.instance, section, request.uncertified, common),
        loading_(request.loading) {}

  const std::string& Name() const { return section_.Name(); }
  bool Ok() const { return loading_.Ok(); }
  // Refuses a section that stands nowhere.
  bool Exists();
  void Refuse(const char* key);

  std::optional<Value> Find(const char* key);
  template <typename Record>
  std::optional<Value> Find(const Key<Record>& key) {
    std::optional<Value> value = Find(key.name);
    return value || key.other_name == nullptr ? value : Find(key.other_name);
  }
  // Refuses a setting that is absent, with the detail or with its name.
  std::optional<Value> Need(const char* key, const char* detail = nullptr);

  // As many settings Name1, Name2 ... as the count says, all of them needed.
  void Numbered(const char* count_key, uint16_t limit, const char* name,
                const std::function<void(const Value& value)>& read, const char* detail = nullptr);

 private:
  Section section_;
  Loading& loading_;
};

template <typename Record, size_t count>
void ReadKeys(SectionReader& section, const Key<Record> (&keys)[count], Record& record) {
  for (const Key<Record>& key : keys) {
    if (!section.Ok()) return;
    if (std::optional<Value> value = section.Find(key)) key.read(*value, record);
  }
}

// The lines "TAG:text" of one setting, read by a table whose names are the tags.
template <typename Record, size_t count>
void ReadTags(const Value& value, const Key<Record> (&tags)[count], Record& record) {
  for (const std::string& line : value.TextLines()) {
    const size_t colon = line.find(':');
    const Key<Record>* found = nullptr;
    for (const Key<Record>& tag : tags) {
      if (colon != std::string::npos && line.compare(0, colon, tag.name) == 0) found = &tag;
    }
    if (found == nullptr) return value.Refuse();
    found->read(value.Part(std::string_view(line).substr(colon + 1)), record);
  }
}

template <typename Member>
struct MemberParts;
template <typename Record_, typename Field_>
struct MemberParts<Field_ Record_::*> {
  using Record = Record_;
  using Field = Field_;
};
template <auto member>
using RecordOf = typename MemberParts<decltype(member)>::Record;
template <auto member>
using FieldOf = typename MemberParts<decltype(member)>::Field;

// The ways to fill a field.

template <auto member>
void ReadFlag(const Value& value, RecordOf<member>& record) {
  record.*member = value.Flag();
}

// Cut to the width of the field.
template <auto member>
void ReadNumber(const Value& value, RecordOf<member>& record) {
  record.*member = static_cast<FieldOf<member>>(value.Number(record.*member));
}

template <auto member, size_t limit>
void ReadText(const Value& value, RecordOf<member>& record) {
  record.*member = value.Text(limit);
}

// One of several texts or numbers that settings of their own give.
template <auto member, size_t index, size_t limit>
void ReadTextAt(const Value& value, RecordOf<member>& record) {
  (record.*member)[index] = value.Text(limit);
}

template <auto member, size_t index>
void ReadNumberAt(const Value& value, RecordOf<member>& record) {
  auto& number = (record.*member)[index];
  number = static_cast<std::remove_reference_t<decltype(number)>>(value.Number(number));
}

template <auto member, size_t limit = SIZE_MAX>
void ReadLines(const Value& value, RecordOf<member>& record) {
  record.*member = value.TextLines(limit);
}

template <auto member, size_t limit = SIZE_MAX>
void ReadList(const Value& value, RecordOf<member>& record) {
  record.*member = value.List(limit);
}

template <auto member>
void ReadCode(const Value& value, RecordOf<member>& record) {
  record.*member = Fields(value, value.First()).Element();
}

template <auto member>
void ReadCodes(const Value& value, RecordOf<member>& record) {
  record.*member = value.Codes();
}

template <auto member>
void ReadCodesInOrder(const Value& value, RecordOf<member>& record) {
  record.*member = value.CodesInOrder();
}

template <auto member>
void ReadRule(const Value& value, RecordOf<member>& record) {
  record.*member = value.Rule();
}

template <auto member>
void ReadToleranceWords(const Value& value, RecordOf<member>& record) {
  record.*member = value.ToleranceWords();
}

template <auto member>
void ReadWords(const Value& value, RecordOf<member>& record) {
  record.*member = value.ToleranceWords().plain;
}

// One word of the choices.
template <auto member, const auto& choices>
void ReadChoice(const Value& value, RecordOf<member>& record) {
  record.*member = static_cast<FieldOf<member>>(Fields(value, value.First()).One(choices));
}

// Any of the choices, each a bit.
template <auto member, const auto& choices>
void ReadBits(const Value& value, RecordOf<member>& record) {
  record.*member = 0;
  for (const std::string& word : value.List()) record.*member |= Fields(value, word).One(choices);
}

template <auto member>
void ReadObjects(const Value& value, RecordOf<member>& record) {
  record.*member = value.Objects();
}

// A row of texts, the preferred one first.
inline void ReadAlternatives(Fields& line, std::vector<std::string>& texts) {
  while (line.More()) {
    if (std::string text(line.Next()); !text.empty()) texts.push_back(std::move(text));
  }
}

inline void ReadPair(Fields& line, ElementPair& pair) { pair = {line.Element(), line.Element()}; }

// One row for each line that is not empty.
template <typename Row>
std::vector<Row> RowsOf(const Value& value, void (*read_row)(Fields& line, Row& row)) {
  std::vector<Row> rows;
  for (const std::string& line : value.TextLines()) {
    if (!value.Ok()) break;
    Fields fields(value, line);
    read_row(fields, rows.emplace_back());
  }
  return rows;
}

template <auto member, auto read_row>
void ReadRows(const Value& value, RecordOf<member>& record) {
  record.*member = RowsOf(value, read_row);
}

}  // namespace settings
