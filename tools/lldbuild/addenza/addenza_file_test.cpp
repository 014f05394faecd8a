/*
 * Checks the writer of set files together with its schema and the reader that prints them. One
 * test builds a small file with code tables of its own, compares it byte for byte with the sample
 * of the engine's tests and reads it back as text. The other writes thousands of records, reads
 * them from end to end and then looks up single positions, both present and absent.
 */
#include "tools/lldbuild/addenza/addenza_file.h"

#include <gmock/gmock.h>

#include "engine/format/addenza/testing/test_set_file.h"
#include "tools/lldbuild/addenza/addenza_reader.h"
#include "tools/lldbuild/addenza/addenza_schema.h"

namespace lldbuild {
namespace {

using testing::ElementsAre;
using testing::Pair;

using Records = std::vector<std::pair<uint32_t, std::string>>;

Records Read(std::span<const uint8_t> file) {
  Records records;
  EXPECT_TRUE(AddenzaReader(file).ForEachRecord(
      [&](uint32_t position, const std::string& text) { records.emplace_back(position, text); }));
  return records;
}

// A file known by its bytes, with code tables of its own.
TEST(AddenzaFile, IsWrittenToTheByte) {
  constexpr addenza::NumberCode kSteps[] = {{1, 0x80000000, 20, 0}};
  constexpr addenza::NumberCode kLengths[] = {{2, 0x40000000, 0, addenza::kEmptyItem},
                                              {2, 0x80000000, 0, addenza::kJumpItem},
                                              {3, 0xC0000000, 0, addenza::kLongItem},
                                              {3, 0xE0000000, 0, addenza::kMembersItem},
                                              {2, 0, 12, 0}};
  const SchemaField kFields[] = {
      {"Units", ValueType::kNumber, 3, 3, {}},
      {"Area", ValueType::kShortList, 10, 0, {"None", "Rural", "Urban", ""}},
      {"Built", ValueType::kDate, 8, 0, {}}};
  auto add_line = [&](const char* units, const char* area, const char* built, BitWriter& record) {
    WriteValue(kFields[0], units, record);
    WriteValue(kFields[1], area, record);
    // An empty date is left to the caller, who then writes its 22 bits by hand: 13 for the year
    // and 9 zeros for month and day.
    if (*built != '\0') WriteValue(kFields[2], built, record);
  };
  BitWriter one, two;
  // WriteValue stores 007 as the number 7. The zeros come back on reading because the schema gives
  // Units 3 digits.
  add_line("007", "Rural", "20260601", one);
  add_line("128", "Urban", "", two);
  two.Bits(2026, 13);  // a date without a day is none, whatever its year
  two.Bits(0, 9);
  // The second line follows in the same BitWriter with nothing in between, and the reader shows
  // the two parted by a bar.
  add_line("009", "None", "19991231", two);
  AddenzaFileWriter writer({"GEN-GBRDEM", "", 0x8000, 2, kSteps, kLengths});
  writer.Add(0, BitWriter());
  writer.Add(100, one);
  writer.Add(250, two);
  std::vector<uint8_t> file = writer.Write(GenericSchema("Demo set", kFields));

  EXPECT_EQ(file, addenza::TestSetFile());
  EXPECT_THAT(Read(file),
              ElementsAre(Pair(0, ""), Pair(100, "Units=007; Area=Rural; Built=20260601"),
                          Pair(250,
                               "Units=128; Area=Urban; Built= | "
                               "Units=009; Area=None; Built=19991231")));
}

TEST(AddenzaFile, FindsRecordsThroughAllLevelsOfJumps) {
  const SchemaField kFields[] = {{"N", ValueType::kNumber, 10, 0, {}}};
  auto text = [](uint32_t position) { return "N=" + std::to_string(position); };
  AddenzaFileWriter writer({"GEN-TEST", "TST"});
  // That makes 16385 records, at 70, 73 and so on up to 49222.
  constexpr uint32_t kFirst = 70, kStep = 3, kRecords = 128 * 128 + 1;
  Records written;
  for (uint32_t i = 0; i < kRecords; ++i) {
    uint32_t position = kFirst + i * kStep;
    BitWriter record;
    WriteValue(kFields[0], std::to_string(position), record);
    writer.Add(position, record);
    written.emplace_back(position, text(position));
  }
  std::vector<uint8_t> file = writer.Write(GenericSchema("Numbers", kFields));
  EXPECT_EQ(written, Read(file));

  AddenzaReader reader(file);
  uint32_t last = kFirst + (kRecords - 1) * kStep;
  // Positions 70, 451, 454 and 49222: the first and last records, and numbers 127 and 128 counted
  // from 0.
  for (uint32_t position : {kFirst, kFirst + 127 * kStep, kFirst + 128 * kStep, last}) {
    Records found;
    EXPECT_TRUE(reader.FindRecord(position, [&](uint32_t where, const std::string& record) {
      found.emplace_back(where, record);
    }));
    EXPECT_THAT(found, ElementsAre(Pair(position, text(position))));
  }
  // Positions 0, 69, 453 and 49223 hold no record. FindRecord still returns true, since absence is
  // not damage, but must not call the visitor.
  for (uint32_t position : {0u, kFirst - 1, kFirst + 128 * kStep - 1, last + 1}) {
    EXPECT_TRUE(reader.FindRecord(
        position, [](uint32_t where, const std::string&) { ADD_FAILURE() << where; }));
  }
}

}  // namespace
}  // namespace lldbuild
