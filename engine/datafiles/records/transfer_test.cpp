/*
 * Packs records, reads the bytes back and compares the two, first for single records and then for
 * lists whose entries share levels. For a list, the sender keeps one LevelReuse while the receiver
 * collects levels after each record, so both sides learn the same levels in the same order.
 * Equality is judged by packing the received record again, since equal bytes cover what travels.
 * Damaged input must fail and leave its target alone.
 */
#include "engine/datafiles/records/transfer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/datafiles/records/dump.h"
#include "engine/datafiles/testing/test_record.h"

namespace {

using namespace datafiles;

// Fills the optional parts of the format: ancillary bytes, a further value, a range with a chosen
// member and an end suffix, and an element with an empty text. The first ancillary byte is 0, so a
// copy that stopped at NUL would be noticed.
LL2Data FullRecord() {
  LL2Data data = TestRecord("P12:Rose House; S11:High^Street\\Main^Street; L21:Anytown");
  data.data_set = "GBRNAM";
  data.position_base = 7;
  LL2Level& level = AddTestRange(data, {kPremise, 1, 0}, 1, 1, 8, "Flat\x11");
  level.ancillary = {0, 1, 2};
  level.dwFurther = 5;
  level.range.dwType = 2;
  LL2RangeItem& item = level.range.items[0];
  item.psMatch = "3";
  item.psEndSuffix = "B";
  item.wEndDenominator = 2;
  UFAddElement(data, {kPlaceholder, 0, 0}, "", kUnmatched, {.dwPos = 9, .wAdsFlags = 0x4800});
  return data;
}

std::vector<uint8_t> Pack(const LL2Data& data, uint32_t mask = 0) {
  ByteWriter writer;
  PackData(writer, &data, mask);
  return writer.Take();
}

// The target starts with another record, so anything that unpacking fails to replace shows up. The
// descriptions are compared too, because equal bytes alone would not reveal a field that PackData
// leaves out.
TEST(Transfer, ARecordComesBackWhole) {
  LL2Data data = FullRecord(), received = TestRecord("S11:Old Street");
  std::vector<uint8_t> bytes = Pack(data);
  ByteReader reader(bytes);
  ASSERT_EQ(LLDUnpackData(reader, received), 0);
  EXPECT_EQ(reader.Remaining(), 0u);
  EXPECT_EQ(Pack(received), bytes);
  EXPECT_EQ(DescribeData(received), DescribeData(data));

  bytes = Pack(data, 1 << kStreet | 1 << kPlace);
  reader = ByteReader(bytes);
  ASSERT_EQ(LLDUnpackData(reader, received), 0);
  EXPECT_EQ(received.objects.size(), 2u);
}

// The code's NUL, two u32 and the u16 count make 1 + 4 + 4 + 2 = 11.
TEST(Transfer, NoRecordIsElevenBytes) {
  ByteWriter writer;
  PackData(writer, nullptr);
  EXPECT_EQ(writer.Take(), std::vector<uint8_t>(11, 0));
}

TEST(Transfer, ADamagedBufferChangesNothing) {
  std::vector<uint8_t> bytes = Pack(FullRecord());
  LL2Data received = TestRecord("S11:Old Street");
  // Every proper prefix must fail, the empty one included. All rounds share one target, which is
  // compared after the loop.
  for (size_t length = 0; length < bytes.size(); ++length) {
    ByteReader reader(bytes.data(), length);
    ASSERT_EQ(LLDUnpackData(reader, received), -1012) << length;
  }
  EXPECT_EQ(DescribeData(received), DescribeData(TestRecord("S11:Old Street")));
  // Counts beyond the limits, though the bytes would do.
  bytes.assign(100000, 0);
  // Byte 9 is the low half of the object count, behind the NUL and two u32. An object of zeros
  // takes 4 bytes, so 21 need only 84 and the refusal cannot come from the end of the buffer.
  bytes[9] = 21;
  ByteReader reader(bytes);
  EXPECT_EQ(LLDUnpackData(reader, received), -1012);
  // An object that does not exist.
  bytes[9] = 1;
  bytes[11] = kObjectTypes;
  reader = ByteReader(bytes);
  EXPECT_EQ(LLDUnpackData(reader, received), -1012);
}

// Sends the records as one reply and returns what the receiver makes of it.
std::vector<LL2Data> SendList(const std::vector<LL2Data>& records, size_t* size,
                              bool collect_all = false) {
  LevelReuse reuse;
  ByteWriter writer;
  for (const LL2Data& data : records) reuse.PackData(writer, &data);
  *size = writer.Size();

  // Sized in advance, so that no record moves while levels collected from it are in use.
  std::vector<LL2Data> received(records.size());
  std::vector<UFLevelEntry> levels;
  ByteReader reader(writer.View());
  for (LL2Data& data : received) {
    EXPECT_EQ(LLDUnpackDataOnto(reader, data, levels), 0);
    UFCollectLevelsByPosition(levels, data, collect_all);
  }
  return received;
}

TEST(Transfer, EntriesOfAListShareTheirLevels) {
  std::vector<LL2Data> records;
  for (const char* number : {"2", "4", "6"}) {
    records.push_back(TestRecord("P11:" + std::string(number) + "; S11:High Street; L21:Anytown"));
    records.back().objects[0].levels[0].dwPos += static_cast<uint32_t>(records.size());
  }
  // Match numbers travel with a reference, so the street need not be sent whole although this
  // entry's number differs.
  records[1].FindObject(kStreet)->levels[0].tags[0].wMatchNum = 1;  // differs by entry
  size_t size = 0;
  std::vector<LL2Data> received = SendList(records, &size);
  for (size_t i = 0; i < records.size(); ++i) EXPECT_EQ(Pack(received[i]), Pack(records[i])) << i;
  EXPECT_LT(size, 3 * Pack(records[0]).size() - 40);

  // A reference needs the levels it refers to.
  LevelReuse reuse;
  ByteWriter writer;
  reuse.PackData(writer, &records[0]);
  size_t first = writer.Size();
  reuse.PackData(writer, &records[1]);
  // Skips the first record: the reader meets references whose levels it has never seen.
  ByteReader reader(writer.View().subspan(first));
  LL2Data data;
  EXPECT_EQ(LLDUnpackData(reader, data), -1012);
  reuse.Restart();
  ByteWriter again;
  reuse.PackData(again, &records[1]);
  reader = ByteReader(again.View());
  EXPECT_EQ(LLDUnpackData(reader, data), 0);
}

TEST(Transfer, LevelsThatReceiversMayLackAreSentWhole) {
  // Two levels at one position, the first without an official name; ranges; a level changed since.
  std::vector<LL2Data> records(3, TestRecord("S11:\\Main Street; S21:High Street; L21:Anytown"));
  for (LL2Data& data : records) {
    data.objects[0].levels[0].dwPos = data.objects[0].levels[1].dwPos;
    AddTestRange(data, {kPremise, 0, 0}, 2, 2, 10);
  }
  // The town keeps its position but not its text. A reference chosen by position alone would bring
  // back "Anytown".
  records[2].FindObject(kPlace)->levels[0].tags[0].sTagData = "Newtown";
  for (bool collect_all : {false, true}) {
    size_t size = 0;
    std::vector<LL2Data> received = SendList(records, &size, collect_all);
    for (size_t i = 0; i < records.size(); ++i) EXPECT_EQ(Pack(received[i]), Pack(records[i])) << i;
  }
}

}  // namespace
