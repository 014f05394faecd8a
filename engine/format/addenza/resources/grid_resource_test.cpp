/*
 * Checks GridResource from schema to text, with sets built in memory. TestGrid writes a body with
 * a single pattern and one table that names the fields, and its Lookup opens the resource, packs
 * the given numbers into a record and returns the texts. The tests cover the letters of
 * references, places outside the grid, decimal points, links and marks between fields, and schemas
 * or records that are refused.
 */
#include "engine/format/addenza/resources/grid_resource.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace addenza {
namespace {

using testing::ElementsAre;

constexpr uint32_t kHidden = 0x10000000;
constexpr uint32_t kNoField = 0xFFFFFFFF;

struct TestField {
  const char* kind;
  uint32_t id;
  uint16_t length;
  int32_t decimals = 0;
  uint32_t link = 0;
  uint32_t marked_by = kNoField;
  uint32_t flags = 0;
  bool counts = true;
};

// A set with one pattern, of 32 bits for each of the fields that it names.
class TestGrid {
 public:
  // The pattern lists each id 32 times in a row, so a record is the pattern number 0 in 8 bits and
  // then one whole number for each id.
  explicit TestGrid(std::vector<TestField> fields, const std::vector<uint32_t>& pattern = {0, 1},
                    const std::vector<uint32_t>& addends = {}) {
    ByteWriter body;
    body.U8(1);
    body.U8(0);
    body.U32(static_cast<uint32_t>(pattern.size() * 32));
    for (uint32_t id : pattern) {
      for (unsigned bit = 0; bit < 32; ++bit) body.U32(id);
    }
    body.U32(static_cast<uint32_t>(addends.size()));
    for (uint32_t addend : addends) body.U32(addend);
    body.U8(0);
    body.U8(static_cast<uint8_t>(fields.size()));
    for (uint32_t i = 0; i < fields.size(); ++i) {
      const TestField& field = fields[i];
      body.Text(field.kind);
      // In the order of the schema: id, decimals, table, field in the table, link and the id that
      // marks. The place i is its own entry in the table written below.
      for (uint32_t number :
           {field.id, static_cast<uint32_t>(field.decimals), 0u, i, field.link, field.marked_by}) {
        body.U32(number);
      }
      body.Text("");
      body.U32(field.flags);
      // One entry before the end mark is enough to rule the field out. It still gets its entry in
      // the table, so that the places of the others hold.
      if (!field.counts) body.U32(7);
      body.U32(0xFFFFFFFF);
    }
    body.U16(1);
    for (const char* text : {"044", "Grid"}) body.Text(text);
    body.U16(1);
    body.Text("Main");
    body.U16(static_cast<uint16_t>(fields.size()));
    for (const TestField& field : fields) {
      body.U16(0);
      body.U16(0);
      body.U16(field.length);
      body.Text(field.kind);
      body.U16(0);
    }
    ByteWriter schema;
    schema.U32(static_cast<uint32_t>(body.Size()));
    schema.Bytes(body.View());
    schema_ = schema.Take();
    file_.schema = schema_;
  }

  KXStatus Open() { return resource_.Open(context_, definition_); }

  // Opens anew each time, so a second lookup also shows that Open replaces what it read before. A
  // marked value gets "!" behind its text, and the status is kept for tests that expect no line.
  std::vector<std::string> Lookup(std::initializer_list<int32_t> numbers) {
    EXPECT_EQ(Open(), 0);
    WD2RefEntry entry;
    entry.records.Bits(0, 8);
    for (int32_t number : numbers) entry.records.Bits(static_cast<uint32_t>(number), 32);
    std::vector<AddenzaResultLine> lines;
    status = resource_.Lookup(context_, definition_, {&entry, 1}, {}, lines);
    std::vector<std::string> texts;
    for (const AddenzaResultLine& line : lines) {
      for (const AddenzaFieldValue& value : line.values) {
        texts.push_back(value.text + ((value.flags & AddenzaFieldDef::kMarked) != 0 ? "!" : ""));
      }
    }
    return texts;
  }

  KXStatus status = 0;

 private:
  const HKHDataSet data_set_;
  const std::string language_;
  const KXIni configuration_;
  std::vector<uint8_t> schema_;
  SetFile file_;
  const SetContext context_{file_, data_set_, language_, configuration_};
  AddenzaSetDef definition_;
  GridResource resource_;
};

std::vector<TestField> Reference(uint16_t length, uint16_t digits) {
  return {{"OSEASTING", 0, digits}, {"OSNORTHING", 1, digits}, {"OSLANDRANGER", 2, length}};
}

TEST(GridResource, MakesGridReferences) {
  // Tower Bridge and John o' Groats.
  EXPECT_THAT(TestGrid(Reference(12, 7)).Lookup({533600, 180200}),
              ElementsAre("0533600", "0180200", "TQ3360080200"));
  // 3 squares east and 9 north: column 2 and one row up give the letter at 2 * 5 + 2, N, and
  // within it the top row and fourth column give D.
  EXPECT_THAT(TestGrid(Reference(12, 7)).Lookup({338000, 973300}),
              ElementsAre("0338000", "0973300", "ND3800073300"));
  // With length 8 the numbers count in steps of 100 m, so a square is 1000 of them and three
  // digits are left of each.
  EXPECT_THAT(TestGrid(Reference(8, 5)).Lookup({5336, 1802}), testing::Contains("TQ336802"));
}

TEST(GridResource, PlacesOutsideTheGridHaveNoReference) {
  // 1500000 and 2000000 are the first values beyond the eastern and the northern edge.
  for (auto [east, north] : {std::pair(1500000, 100000),
                             {100000, 2000000},
                             {-100000, 100000},
                             {100000, -1},
                             {0x7FFFFFFF, 0x7FFFFFFF}}) {
    EXPECT_EQ(TestGrid(Reference(12, 7)).Lookup({east, north}).at(2), "") << east << "," << north;
  }
  TestGrid other_length(Reference(11, 7));
  EXPECT_THAT(other_length.Lookup({533600, 180200}), testing::IsEmpty());
  EXPECT_EQ(other_length.status, kNewerFormat);
}

TEST(GridResource, PutsPointsIntoNumbers) {
  const std::pair<int32_t, const char*> numbers[] = {
      {12345, "123.45"}, {5, "0.05"}, {0, "0.00"}, {-5, "-0.05"}, {12345678, "123456.78"}};
  // Length 8 fills up with zeros first: -5 is "-0000005", the sign is set aside, the point makes
  // "00000.05", and "-0.05" is left.
  for (const auto& [number, text] : numbers) {
    EXPECT_THAT(TestGrid({{"", 0, 8, 2}}, {0}).Lookup({number}), ElementsAre(text));
  }
}

TEST(GridResource, FieldsTakeValuesAndMarksFromOthers) {
  // The hidden field has the value, the easting lacks one of its own, one field does not count.
  TestGrid grid({{"STANDARD", 0 | kHidden, 5},
                 {"LINKEDFIELD", 3, 5, 0, 0},
                 {"STANDARD", 4, 5, 0, 0, kNoField, 0, false},
                 {"OSEASTING", 5, 5, 0, 0, 1, 1},
                 {"IMPUTEALLFIELDS", 1 | kHidden, 1},
                 {"STANDARD", 2, 5, 0, 0, 7, 1}},
                {0, 1}, {0, 0, 9});
  // The mark is the second number of the record. It reaches the easting, which names id 1, but not
  // the last field, whose id 7 belongs to no field; that one shows its addend 9.
  EXPECT_THAT(grid.Lookup({42, 1}), ElementsAre("00042", "00042!", "00009"));
  EXPECT_THAT(grid.Lookup({42, 0}), ElementsAre("00042", "00042", "00009"));
  // An addend alone is no value of its own.
  EXPECT_THAT(TestGrid({{"", 0, 2}, {"OSEASTING", 1, 2}}, {0}, {1, 9}).Lookup({41}),
              ElementsAre("42", "42"));
}

TEST(GridResource, RefusesSchemasThatDoNotHoldTogether) {
  // Kinds and links that lead nowhere give kResourceFailed, whereas a value out of range while
  // reading gives kDamaged.
  EXPECT_EQ(TestGrid({{"NOSUCHKIND", 0, 5}}).Open(), kResourceFailed);
  EXPECT_EQ(TestGrid({{"LINKEDFIELD", 0, 5, 0, 9}}).Open(), kResourceFailed);
  EXPECT_EQ(TestGrid({{"OSEASTING", 0, 5}, {"OSLANDRANGER", 2, 8}}).Open(), kResourceFailed);
  EXPECT_EQ(TestGrid({{"", 0, 5, 0x7FFFFFFF}}).Open(), kDamaged);  // decimal places
  // A field that does not count may be of a kind that came later.
  EXPECT_EQ(TestGrid({{"NOSUCHKIND", 0, 5, 0, 0, kNoField, 0, false}}).Open(), 0);
  TestGrid grid(Reference(12, 7));
  // One number makes a record of 40 bits, but the pattern asks for 72.
  EXPECT_THAT(grid.Lookup({1}), testing::IsEmpty());
  EXPECT_EQ(grid.status, kNothingFound);
}

}  // namespace
}  // namespace addenza
