#include "kernel/bytes.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

TEST(Bytes, WhatIsWrittenIsReadBack) {
  ByteWriter writer;
  writer.U32(0);
  writer.U8(0xFE);
  writer.U16(0x1234);
  writer.I32(-2);
  writer.U64(0x0102030405060708);
  writer.Text(std::string_view("a\0hidden", 8));
  writer.PatchU32(0, static_cast<uint32_t>(writer.Size()));
  EXPECT_EQ(writer.View()[5], 0x34);  // little-endian

  ByteReader reader(writer.View());
  EXPECT_EQ(reader.U32(), writer.Size());
  EXPECT_EQ(reader.U8(), 0xFE);
  EXPECT_EQ(reader.U16(), 0x1234);
  EXPECT_EQ(reader.I32(), -2);
  EXPECT_EQ(reader.U64(), 0x0102030405060708u);
  EXPECT_EQ(reader.Text(), "a");
  EXPECT_EQ(reader.Remaining(), 0u);
  EXPECT_TRUE(reader.Ok());
}

TEST(Bytes, AReadPastTheEndGivesZerosAndFailsForGood) {
  const uint8_t bytes[] = {1, 2, 3, 'x'};
  ByteReader reader(bytes);
  EXPECT_EQ(reader.U16(), 0x0201);
  EXPECT_EQ(reader.U32(), 0u);
  EXPECT_FALSE(reader.Ok());
  EXPECT_EQ(reader.U8(), 0);
  EXPECT_TRUE(reader.Bytes(1).empty());

  ByteReader text(bytes);
  EXPECT_EQ(text.Text(), "");
  EXPECT_FALSE(text.Ok());
  ByteReader seek(bytes);
  seek.Seek(5);
  EXPECT_FALSE(seek.Ok());
}

TEST(Bytes, CountsMustFitWhatIsLeft) {
  const uint8_t bytes[10] = {};
  ByteReader reader(bytes);
  reader.U16();
  EXPECT_TRUE(reader.Fits(2, 4));
  EXPECT_TRUE(reader.Fits(UINT64_MAX, 0));
  EXPECT_FALSE(reader.Fits(UINT64_MAX / 2, 4));
  EXPECT_FALSE(reader.Ok());
}

TEST(Bytes, BitsRunFromTheMostSignificant) {
  BitWriter writer;
  writer.Bits(0b101, 3);
  writer.Bits(0xFFFF'0000'1234'5678, 64);
  writer.Bits(0x3, 1);  // only the lowest bit counts
  EXPECT_EQ(writer.Size(), 68u);
  EXPECT_EQ(writer.View()[0], 0b10111111);
  writer.Bits(0xAB, 12);
  EXPECT_EQ(writer.Size(), 80u);

  BitReader reader(writer.View());
  EXPECT_EQ(reader.Bits(3), 0b101u);
  EXPECT_EQ(reader.Bits(64), 0xFFFF'0000'1234'5678u);
  EXPECT_EQ(reader.Bits(1), 1u);
  EXPECT_EQ(reader.Bits(0), 0u);
  reader.Seek(72);
  EXPECT_EQ(reader.Bits(8), 0xABu);
  EXPECT_TRUE(reader.Ok());
  EXPECT_EQ(reader.Bits(1), 0u);
  EXPECT_FALSE(reader.Ok());
  EXPECT_THAT(writer.Take(), testing::SizeIs(10));
}

TEST(Bytes, BitsCanBeSeenAheadAndCopied) {
  BitWriter writer;
  writer.Bits(0b1, 1);
  for (unsigned i = 0; i < 10; ++i) writer.Bits(0xF0F00000 + i, 33);
  BitReader reader(writer.View(), writer.Size());
  reader.Seek(2);
  EXPECT_EQ(reader.Peek(), 0xF0F00000);
  EXPECT_EQ(reader.Position(), 2u);

  BitWriter copy;
  copy.Bits(0b0, 2);
  copy.Copy(reader, reader.Remaining());
  EXPECT_EQ(copy.Size(), writer.Size());
  BitReader copied(copy.View(), copy.Size());
  copied.Seek(2 + 33 * 9);
  EXPECT_EQ(copied.Peek(), 0xF0F00009);
  copied.Seek(copy.Size() - 4);
  EXPECT_EQ(copied.Peek(), 0x90000000);
  copied.Bits(5);
  EXPECT_FALSE(copied.Ok());
}

}  // namespace
