/*
 * Checks how a set file is read, from its header down to the records of single members. The header
 * tests change bytes of a complete sample file and read it again. The others build a bare stream
 * with Items, whose File gives it code tables, and ask WD2ReadRecord or FindItem for positions in
 * it. Read turns the outcome into text, so that a record, an unknown position ("") and a status
 * can be compared in the same way.
 */
#include "engine/format/addenza/set_files/set_file.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/format/addenza/testing/test_set_file.h"
#include "kernel/error.h"

namespace addenza {
namespace {

// A file of items whose numbers are written with 32 bits each.
class Items {
 public:
  Items& Head(uint32_t step, uint32_t length) {
    bits_.Bits(step, 32);
    bits_.Bits(length, 32);
    return *this;
  }
  Items& Record(uint32_t step, uint8_t value) {
    Head(step, 8);
    bits_.Bits(value, 8);
    return *this;
  }
  Items& Number(uint32_t number) { return Bits(number, 32); }
  Items& Bits(uint32_t value, unsigned count) {
    bits_.Bits(value, count);
    return *this;
  }
  uint32_t Size() const { return static_cast<uint32_t>(bits_.View().size()); }
  // The only code of each table has no bits, so it fits without reading one; 32 extra bits over
  // base 0 then make each number stand as itself. The items are a view of bits_, so the result
  // must not outlive this object.
  SetFile File() const {
    return {.steps = {{0, 0, 32, 0}}, .lengths = {{0, 0, 32, 0}}, .items = bits_.View()};
  }

  // The record of a position as text, "-2302" and the like for a status.
  std::string Read(uint32_t position, int32_t sub_item = -1) const {
    BitWriter record;
    const KXStatus status = WD2ReadRecord(File(), position, sub_item, record);
    if (status != 0) return std::to_string(status);
    // Each digit takes four bits, so the records of these tests have to be whole hex digits.
    EXPECT_EQ(record.Size() % 4, 0u);
    BitReader bits(record.View(), record.Size());
    std::string text;
    while (bits.Remaining() > 0) text += "0123456789ABCDEF"[bits.Bits(4)];
    return text;
  }

 private:
  BitWriter bits_;
};

TEST(SetFile, ReadsItsHeader) {
  std::vector<uint8_t> bytes = TestSetFile();
  SetFile file;
  ASSERT_EQ(file.Read(bytes, "gbrdem.dap"), 0);
  EXPECT_EQ(file.resource, "GEN-GBRDEM");
  EXPECT_EQ(file.name, "GBRDEM");
  EXPECT_EQ(file.flags, SetFile::kForAllAddresses);

  bytes[24] = 'A';  // the key, which version 1 lacks
  ASSERT_EQ(file.Read(bytes, "gbrdem.dap"), 0);
  EXPECT_EQ(file.key, "A");
  bytes[4] = 1;
  ASSERT_EQ(file.Read(bytes, "gbrdem.dap"), 0);
  EXPECT_EQ(file.key, "");
  bytes[4] = 9;
  EXPECT_EQ(file.Read(bytes, "gbrdem.dap"), kNewerFormat);
  // One byte less than the header needs.
  EXPECT_EQ(file.Read({bytes.data(), 32}, "gbrdem.dap"), kReadFailed);
}

TEST(SetFile, ReadsTheHeaderOfOldFiles) {
  std::vector<uint8_t> bytes = TestSetFile();
  // Moves the four offsets to the front, over the 0xFFFFFFFF that newer files begin with. They
  // count from the start of the file, so they still lead to the right places.
  std::copy_n(bytes.begin() + 8, 16, bytes.begin());
  SetFile file;
  ASSERT_EQ(file.Read(bytes, "gbrdem.dap"), 0);
  EXPECT_EQ(file.version, 0);
  EXPECT_EQ(file.name, "GBRDEM");
}

TEST(SetFile, RefusesOffsetsAndCountsThatCannotBe) {
  for (size_t place : {8, 12, 16, 44}) {  // names, tables, items, and the codes of the first table
    std::vector<uint8_t> bytes = TestSetFile();
    // The highest byte of a little-endian u32: the number becomes at least 0x7F000000, far more
    // than the file has bytes.
    bytes[place + 3] = 0x7F;
    EXPECT_EQ(SetFile().Read(bytes, "gbrdem.dap"), kDamaged) << place;
  }
}

TEST(SetFile, FindsRecordsByPosition) {
  Items items;
  // The steps 3, 4, 3 and 0 put the items at 0, 3, 7 and 10. Position 1 lies between two of them
  // and 11 behind the last, so both are unknown, while 3 is known to be empty.
  items.Record(3, 0xA0).Head(4, kEmptyItem).Head(3, kLongItem).Number(4).Bits(7, 4).Record(0, 0xAA);
  EXPECT_EQ(items.Read(0), "A0");
  EXPECT_EQ(items.Read(1), "");
  EXPECT_EQ(items.Read(3), "-2302");
  EXPECT_EQ(items.Read(7), "7");
  EXPECT_EQ(items.Read(10), "AA");
  EXPECT_EQ(items.Read(11), "");
  EXPECT_EQ(Items().Read(0), "-2303");
}

TEST(SetFile, FollowsJumpsOnlyWhereTheyLeadToThePosition) {
  // Blocks of 12 bytes for positions up to 9, from 10 and from 20 on, and the root before them.
  constexpr uint32_t kRoot = 48;
  Items items;
  // Each jump takes 12 bytes, so the four end at 48, and each record behind them takes 9. Position
  // 5 is below 10 and goes to the first block, which knows only 0; 15 goes to kRoot + 9.
  items.Head(10, kJumpItem).Number(kRoot).Head(5, kJumpItem).Number(kNowhere);
  items.Head(5, kJumpItem).Number(kRoot + 9).Head(0, kJumpItem).Number(kRoot + 18);
  ASSERT_EQ(items.Size(), kRoot);
  for (uint8_t value : {0x11, 0x22, 0x33}) items.Record(0, value);
  EXPECT_EQ(items.Read(0), "11");
  EXPECT_EQ(items.Read(5), "");
  EXPECT_EQ(items.Read(10), "");
  EXPECT_EQ(items.Read(15), "22");
  EXPECT_EQ(items.Read(20), "33");
}

TEST(SetFile, JumpsThatRunInCirclesEnd) {
  Items to_itself;
  to_itself.Head(0, kJumpItem).Number(0);
  EXPECT_EQ(to_itself.Read(5), "-2303");
  Items round;
  // The record takes 9 bytes and the jump 12, so the second block is at 21. Each round moves the
  // position on by 1, so the search would go round about four thousand million times before it
  // came to 0xFFFFFFFF.
  round.Record(1, 1).Head(0, kJumpItem).Number(21).Head(0, kJumpItem).Number(0);
  EXPECT_EQ(round.Read(0xFFFFFFFF), "-2303");
  Items outside;
  outside.Head(0, kJumpItem).Number(1000);
  EXPECT_EQ(outside.Read(5), "-2303");

  // However large the file is. The circle begins behind the first block.
  Items large;
  // The blocks at 12 and 24 lead to each other and never back to 0. The numbers added below make
  // the file more than 40,000 bytes long, so a limit that grows with the file would let far more
  // than 10 blocks pass.
  large.Head(0, kJumpItem).Number(12).Head(0, kJumpItem).Number(24).Head(0, kJumpItem).Number(12);
  for (int i = 0; i < 10'000; ++i) large.Number(0);
  FoundItem found;
  EXPECT_EQ(FindItem(large.File(), 5, &found), kDamaged);
  EXPECT_LT(found.blocks_read, 10U);
}

TEST(SetFile, ItemsAndMembersThatTakeNoBitsEnd) {
  // Every step is 1; a length is the mark of members (1), 14 (01) or else 0, which takes no bit.
  const uint8_t none[] = {0, 0}, members[] = {0b1'01'1'0000, 0, 0};
  // The length code without bits fits whatever comes, so it has to stand last. In `members` the
  // bits read: a members item, 14 bits long, with records of their own. Then each member has
  // length 0, and the mark that ends them never comes.
  SetFile file{.steps = {{0, 0, 0, 1}},
               .lengths = {{1, 0x80000000, 0, kMembersItem}, {2, 0x40000000, 0, 14}, {0, 0, 0, 0}}};
  BitWriter record;
  file.items = none;
  EXPECT_EQ(WD2ReadRecord(file, 0xFFFFFFFF, -1, record), kDamaged);
  file.items = members;
  EXPECT_EQ(WD2ReadRecord(file, 0, 1, record), kDamaged);
}

TEST(SetFile, ReadsTheRecordsOfMembersWithWhatTheyHaveInCommon) {
  // The bit, three lengths of 32 bits, the records of 4 and 8 bits, the closing mark and 8 common
  // bits: 149 in all.
  constexpr uint32_t kSize = 1 + 3 * 32 + 4 + 8 + 32 + 8;
  Items items;
  items.Head(5, kMembersItem).Number(kSize).Bits(1, 1);
  items.Number(4).Bits(0xA, 4).Number(kEmptyItem).Number(8).Bits(0xBC, 8).Number(kMembersItem);
  items.Bits(0x11, 8);
  items.Head(1, kMembersItem).Number(2 + 32 + 4).Bits(0, 2).Number(3).Bits(0x7, 4);
  items.Head(0, kMembersItem).Number(kEmptyItem);
  // What is common comes before the member's own record. A member marked as empty gets nothing,
  // not even the common part, and neither does one behind the last.
  EXPECT_EQ(items.Read(0, 0), "11A");
  EXPECT_EQ(items.Read(0, 1), "-2302");
  EXPECT_EQ(items.Read(0, 2), "11BC");
  EXPECT_EQ(items.Read(0, 3), "-2302");
  EXPECT_EQ(items.Read(0), "11");
  EXPECT_EQ(items.Read(5, 2), "7");
  EXPECT_EQ(items.Read(5, 3), "-2302");
  EXPECT_EQ(items.Read(6, 0), "-2302");
}

}  // namespace
}  // namespace addenza
