// Extra data of addresses: "+GBREMN.MNUM=12345" on an address line, kept in a file for each set and
// described by a block:
//
//   @addenza GBREMN resource=GEN- owner=GBR desc=Electricity meters
//   MNUM type=number max=13
//   AREA type=list max=10 desc=whatever helps to read this
//
// Types are text, number, date (YYYYMMDD), list (texts that repeat), address (an address of the
// base data, whose position is kept) and outside (another library of the engine fills it in). The
// owner is the set whose lines hold the values: by default the base set, for @suppression the
// additional set of the same name. A field that a line gives again begins a further record. On a
// run of premises "|" separates the members' values.
//
// A set without a block is a grid set: it has EASTING and NORTHING, in metres.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "tools/lldbuild/addenza/addenza_file.h"
#include "tools/lldbuild/addenza/addenza_schema.h"
#include "tools/lldbuild/input/address_line.h"
#include "tools/lldbuild/input/input_file.h"
#include "tools/lldbuild/text_table.h"

namespace lldbuild {

struct ExtraDataFile {
  std::string name;
  std::vector<uint8_t> content;  // without the settings block
};

// What the addresses of the data set know about positions.
struct PositionSource {
  std::function<uint32_t(size_t part, uint32_t node)> of_node;
  std::function<uint32_t(std::string_view address)> of_base_address;
};

class ExtraData {
 public:
  // The input is for messages.
  explicit ExtraData(const InputFile& input) : input_(input) {}

  // The block at which the input stands.
  void ReadBlock(InputFile& input, bool suppression);
  // A value on the line at which the input stands. Parts are the base set, 0, and the additional
  // sets in their order. `members` is the size of the line's run of premises, otherwise 1.
  void Add(const FieldValue& value, size_t part, uint32_t node, uint32_t members);

  struct Part {
    std::string name, key;
  };
  std::vector<ExtraDataFile> MakeFiles(std::span<const Part> parts,
                                       const PositionSource& positions);

 private:
  struct Field : SchemaField {
    bool is_address = false;
  };
  struct Set {
    std::string name, resource, owner, description;
    uint32_t line = 0;
    bool suppression = false;
    std::vector<Field> fields;
  };
  struct Value {
    uint32_t position;  // the node's number until files are made
    uint32_t line, text, members;
    uint16_t set, field, part;  // the first two by number of their names
  };
  // The values of one field for one address; none: null and an empty text.
  struct Cell {
    const Value* value = nullptr;
    std::string_view text;
  };
  using Record = std::vector<Cell>;

  static std::vector<Field> GridFields();
  void ReadField(std::string_view line, Set& set) const;
  void AddGridSets();
  std::span<const Value> ValuesOf(const Set& set) const;
  using Records = std::vector<Record>;
  std::vector<Records> RecordsByMember(const Set& set, std::span<const Value> values) const;
  size_t FieldOf(const Set& set, const Value& value) const;
  void SurveyValues(Set& set, std::span<const Value> values) const;
  void WriteRecords(const Set& set, std::span<const Record> records,
                    const PositionSource& positions, BitWriter& out) const;
  std::vector<uint8_t> MakeFile(Set& set, std::span<const Part> parts,
                                const PositionSource& positions) const;

  const InputFile& input_;
  std::vector<Set> sets_;
  TextTable names_, texts_;
  std::vector<Value> values_;
};

}  // namespace lldbuild
