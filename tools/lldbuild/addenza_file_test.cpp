/*
 * Writes small and large files with AddenzaFileWriter and reads them back as text through
 * AddenzaReader. One test also fixes every byte, so a change of format that writer and reader
 * share still shows. The other looks up single positions among 16385 records, present and absent
 * ones. Values pass through WriteValue into a BitWriter, which is then added under its position in
 * ascending order.
 */
#include "tools/lldbuild/addenza_file.h"

#include <gmock/gmock.h>

#include "kernel/text.h"
#include "tools/lldbuild/addenza_reader.h"
#include "tools/lldbuild/addenza_schema.h"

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

std::string ToHex(std::span<const uint8_t> bytes) {
  std::string text;
  for (uint8_t byte : bytes) text += kernel::Format("%02x", byte);
  return text;
}

// A file known by its bytes, with code tables of its own.
TEST(AddenzaFile, IsWrittenToTheByte) {
  constexpr AddenzaCode kSteps[] = {{1, 0x80000000, 20, 0}};
  // The 12 bits behind code 00 allow record lengths up to 4095 bits; the four marks need no extra
  // bits.
  constexpr AddenzaCode kLengths[] = {{2, 0x40000000, 0, kEmptyItem},
                                      {2, 0x80000000, 0, kJumpItem},
                                      {3, 0xC0000000, 0, 0xFFFFFFFD},
                                      {3, 0xE0000000, 0, kMembersItem},
                                      {2, 0, 12, 0}};
  const SchemaField kFields[] = {
      {"Units", ValueType::kNumber, 3, 3, {}},
      {"Area", ValueType::kShortList, 10, 0, {"None", "Rural", "Urban", ""}},
      {"Built", ValueType::kDate, 8, 0, {}}};
  auto add_line = [&](const char* units, const char* area, const char* built, BitWriter& record) {
    WriteValue(kFields[0], units, record);
    WriteValue(kFields[1], area, record);
    // An empty date is left out here so that the caller can append its 22 bits by hand.
    if (*built != '\0') WriteValue(kFields[2], built, record);
  };
  BitWriter one, two;
  // 8 bits for 7, 2 for Rural and 22 for the date make a record of 32 bits.
  add_line("007", "Rural", "20260601", one);
  add_line("128", "Urban", "", two);
  two.Bits(2026, 13);  // a date without a day is none, whatever its year
  two.Bits(0, 9);
  add_line("009", "None", "19991231", two);
  AddenzaFileWriter writer({"GEN-GBRDEM", "", 0x8000, 2, kSteps, kLengths});
  writer.Add(0, BitWriter());
  writer.Add(100, one);
  writer.Add(250, two);
  std::vector<uint8_t> file = writer.Write(GenericSchema("Demo set", kFields));

  // The head of 24 bytes and the key of 9 put the name at 0x21. Its 11 bytes put the code tables
  // at 0x2c, their 17 and 69 bytes the items at 0x82, and 25 bytes of items the schema at 0x9b.
  EXPECT_EQ(ToHex(file), ("ffffffff02000080210000002c000000820000009b00000000000000000000000047454e"
                          "2d47425244454d0001000000"
                          "0100000080140000000000000005000000020000004000000000feffffff020000008000"
                          "000000ffffffff03000000c0"
                          "00000000fdffffff03000000e000000000fcffffff02000000000c000000000000008003"
                          "230009600821d3f530600000"
                          "024200047ea004487cfcf867000000020003010001080064642f6d6d2f7979797900ff01"
                          "003034340044656d6f207365"
                          "740001004d61696e000300000000000300556e697473000000010000000a004172656100"
                          "04004e6f6e6500527572616c"
                          "00557262616e00000200000008004275696c74000000"));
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
  // A walk starts at position 0, so reaching 70 takes a jump item that leads nowhere. An empty
  // record at 0 would be visited and spoil the comparison.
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
  for (uint32_t position : {kFirst, kFirst + 127 * kStep, kFirst + 128 * kStep, last}) {
    Records found;
    EXPECT_TRUE(reader.FindRecord(position, [&](uint32_t where, const std::string& record) {
      found.emplace_back(where, record);
    }));
    EXPECT_THAT(found, ElementsAre(Pair(position, text(position))));
  }
  // 453 lies between the records at 451 and 454, and 49223 behind the last. A missing position is
  // no damage: the search succeeds without a visit.
  for (uint32_t position : {0u, kFirst - 1, kFirst + 128 * kStep - 1, last + 1}) {
    EXPECT_TRUE(reader.FindRecord(
        position, [](uint32_t where, const std::string&) { ADD_FAILURE() << where; }));
  }
}

}  // namespace
}  // namespace lldbuild
