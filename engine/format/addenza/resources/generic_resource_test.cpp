/*
 * Checks how GenericResource turns bits into texts and flags, with schemas and records built in
 * memory. TestSet writes a schema around the raw bytes of the descriptors that a test gives it.
 * Its Open fills the definition, and its Lookup turns strings of ones and zeros into records and
 * keeps the lines that come back. Open has to come first, since Lookup works on the same resource
 * and definition.
 */
#include "engine/format/addenza/resources/generic_resource.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/format/addenza/testing/test_set_file.h"

namespace addenza {
namespace {

using namespace std::string_literals;
using testing::ElementsAre;
using testing::Field;

// A set in memory whose schema has these descriptors, and two tables of the fields "A", "B", ...
class TestSet {
 public:
  // The schema is the table of strings, a u32 size of what follows, the descriptors with their end
  // mark, and two languages of two tables each. The places are written as the first number of each
  // field.
  explicit TestSet(std::string_view descriptors, uint16_t version = 0,
                   std::initializer_list<uint16_t> places = {0, 1, 2, 3}) {
    ByteWriter body;
    WriteStrings(body);
    const size_t size_at = body.Size();
    body.U32(0);
    for (char c : descriptors) body.U8(static_cast<uint8_t>(c));
    body.U8(kEndOfDescriptors);
    body.U16(2);
    for (const char* language : {"044", "033"}) {
      body.Text(language);
      body.Text("Set in "s + language);
      body.U16(2);
      for (const char* table : {"Main", "Other"}) WriteTable(table, places, body);
    }
    body.PatchU32(size_at, static_cast<uint32_t>(body.Size() - size_at - 4));
    schema_ = body.Take();
    file_.version = version;
    file_.schema = schema_;
  }

  KXStatus Open(const std::string& language = "044") {
    return resource_.Open({file_, data_set_, language, configuration_}, definition);
  }

  // Each entry as bits; blanks are for readers.
  KXStatus Lookup(std::initializer_list<std::string_view> entries) {
    std::vector<WD2RefEntry> records;
    for (std::string_view entry : entries) {
      BitWriter& bits = records.emplace_back().records;
      for (char c : entry) {
        if (c != ' ') bits.Bits(c == '1', 1);
      }
    }
    // Several lookups may share one set, so the lines of the call before have to go.
    lines.clear();
    return resource_.Lookup({file_, data_set_, language_, configuration_}, definition, records, {},
                            lines);
  }
  std::string Text(size_t line, size_t value) const { return lines.at(line).values.at(value).text; }

  AddenzaSetDef definition;
  std::vector<AddenzaResultLine> lines;

 private:
  // Names the fields from "A" on in the order written, whatever their places, and gives each the
  // same three values. So the number 1 means "Rural" in either table.
  static void WriteTable(const char* name, std::span<const uint16_t> places, ByteWriter& body) {
    body.Text(name);
    body.U16(static_cast<uint16_t>(places.size()));
    char field = 'A';
    for (uint16_t place : places) {
      body.U16(place);
      body.U16(0);
      body.U16(9);
      body.Text(std::string(1, field++));
      body.U16(3);
      for (const char* value : {"None", "Rural", "Urban"}) body.Text(value);
    }
  }
  // The second takes its beginning from the third.
  static void WriteStrings(ByteWriter& body) {
    // The first byte of a string counts its whole entry, both leading bytes included: 5, 8, 6 and
    // 4, which gives the offsets 0, 5, 13 and 19 below. The fifth offset, 99, lies beyond the 23
    // bytes of data.
    const std::string data = "\x05\x07man"s + "\x08\x42xxxxgh"s + "\x06\x80Hill"s + "\x04\x81oo"s;
    body.U32(kStringTableMark);
    body.U32(5);
    for (uint32_t offset : {0u, 5u, 13u, 19u, 99u}) body.U32(offset);
    body.U32(static_cast<uint32_t>(data.size()));
    for (char c : data) body.U8(static_cast<uint8_t>(c));
  }

  const HKHDataSet data_set_;
  const KXIni configuration_;
  const std::string language_;
  std::vector<uint8_t> schema_;
  SetFile file_;
  GenericResource resource_;
};

TEST(GenericResource, ReadsValuesOfAllTypes) {
  struct Case {
    std::string descriptor;
    std::string_view bits, text;
  };
  // Four zeros, then fifty-nine ones and a zero: 64 bits, whose value 2^60 - 2 does not fit into
  // 32 bits.
  const std::string seventy_bits = std::string(4, '0') + std::string(59, '1') + "0";
  // A longer form of number goes on where the shorter ends: seven bits reach 127, so fourteen
  // zeros after 01 mean 128, and after 001 the count starts at 128 + 16384 = 16512. An alphabet of
  // three letters takes two bits a letter, 11 for c and 01 for a, and 00 ends the text. Dates have
  // 13 bits for the year, 4 for the month and 5 for the day.
  const Case cases[] = {
      {"\x01\0\0"s, "10", "Urban"},
      {"\x01\0\0"s, "11", ""},  // there are but three texts
      {"\x02\0\x04"s, "1 0000111", "0007"},
      {"\x02\0\0"s, "01 00000000000000", "128"},
      {"\x02\0\0"s, "001 000000000000000000001", "16513"},
      {"\x02\0\0"s, "0001", ""},
      {"\x02\0\0"s, seventy_bits, "1152921504606846974"},
      {"\x03\0\0"s, "1 0000001", "Rural"},
      {"\x04\x01\x01"s, "0001", ""},
      {"\x05\0abc\0"s, "11 01 00", "ca"},
      {"\x06\0"s, "0010 1011 0011 1111 10000001 0000", "1-2Rural"},
      {"\x07\0"s, "01001000 01101001 00000000", "Hi"},
      {"\x08\0dd/mm\0"s, "0011111101010 0110 00001", "20260601"},
      {"\x08\0dd/mm\0"s, "0011111101010 0000 00000", ""},
      {"\x09\0"s, "00001111000000101", "02:05"},     // 3660 * 2 + 61 * 5 + 60
      {"\x09\0"s, "00001111000000100", "02:05:59"},  // a second less
      {"\x0E\0"s, "1 0000010", "Hill"},
  };
  for (const Case& value : cases) {
    TestSet set(value.descriptor);
    ASSERT_EQ(set.Open(), 0) << value.text;
    ASSERT_EQ(set.Lookup({value.bits}), 0) << value.text;
    EXPECT_EQ(set.Text(0, 0), value.text);
  }
}

TEST(GenericResource, ReadsTwoNumbersWhoseBitsTakeTurns) {
  // Signs 1 and 0, points after the second digit and none, and the magnitudes 1234 and 5.
  std::string bits = "10 01 01 11 01";
  // The magnitudes have 63 bits each, highest first. An int may not be shifted by 32 or more, so
  // the places above 31 repeat bit 31, which is zero in both numbers.
  for (int bit = 62; bit >= 0; --bit) {
    bits += (1234 >> std::min(bit, 31) & 1) != 0 ? '1' : '0';
    bits += (5 >> std::min(bit, 31) & 1) != 0 ? '1' : '0';
  }
  TestSet set("\x0A\0"s);
  ASSERT_EQ(set.Open(), 0);
  ASSERT_EQ(set.Lookup({bits}), 0);
  EXPECT_EQ(set.Text(0, 0), "-12.34");
  EXPECT_EQ(set.Text(0, 1), "5");
}

TEST(GenericResource, JoinsStringsFromTheOnesThatFollow) {
  TestSet set("\x0E\0"s);
  ASSERT_EQ(set.Open(), 0);
  const std::pair<std::string_view, std::string_view> strings[] = {
      {"1 0000000", ""},      // begins behind what the others hold
      {"1 0000001", "High"},  // "gh" from its third character on, "Hi" from Hill
      {"1 0000010", "Hill"},
      {"1 0000011", ""},  // its first character should follow, but it is the last
      {"1 0000100", ""},  // outside
      {"1 0000101", ""}};
  for (const auto& [bits, text] : strings) {
    ASSERT_EQ(set.Lookup({bits}), 0);
    EXPECT_EQ(set.Text(0, 0), text) << bits;
  }
}

TEST(GenericResource, RecordsMustFillWholeLines) {
  TestSet set("\x01\0\0"s + "\x02\0\0"s);
  ASSERT_EQ(set.Open(), 0);
  ASSERT_EQ(set.Lookup({"00 10000001 01 10000010"}), 0);
  EXPECT_EQ(set.lines.size(), 2u);
  EXPECT_EQ(set.Text(1, 0) + set.Text(1, 1), "Rural2");
  // A line takes 2 bits for the list and 8 for the number. Here one bit is left over, and the
  // record is refused as a whole, its complete first line included.
  EXPECT_EQ(set.Lookup({"00 10000001 1"}), kNothingFound);
  EXPECT_EQ(set.Lookup({}), kNothingFound);
  EXPECT_EQ(set.Lookup({"", "00 10000001 1", "00 10000011"}), 0);
  EXPECT_EQ(set.lines.size(), 1u);
  // A line that takes no bits would never end.
  TestSet empty("\x0F\0"s);
  ASSERT_EQ(empty.Open(), 0);
  EXPECT_EQ(empty.Lookup({"0"}), kNothingFound);
}

TEST(GenericResource, LongListsOfOneTableShareTheirNumber) {
  TestSet set("\x03\0\0"s + "\x04\0\x01"s + "\x03\x01\0"s);
  ASSERT_EQ(set.Open(), 0);
  // Each line has two numbers for three values: the second list takes the number of the first, as
  // both use table 0, and the third reads its own for table 1. So 1 and 2 make the first line, 2
  // and 0 the second.
  ASSERT_EQ(set.Lookup({"10000001 10000010 10000010 10000000"}), 0);
  EXPECT_EQ(set.Text(0, 0) + set.Text(0, 1) + set.Text(0, 2), "RuralRuralUrban");
  EXPECT_EQ(set.Text(1, 0) + set.Text(1, 1) + set.Text(1, 2), "UrbanUrbanNone");
}

TEST(GenericResource, MarksValues) {
  // Mark, value, value, end of marks, mark of one value, value, value from outside.
  TestSet set("\x0B\0"s + "\x01\x01\0"s + "\x01\x01\0"s + "\x0D\0"s + "\x0C\0"s + "\x01\x01\0"s +
              "\x0F\x01"s);
  ASSERT_EQ(set.Open(), 0);
  const auto flags = [](auto matcher) { return Field(&AddenzaFieldDef::flags, matcher); };
  EXPECT_THAT(set.definition.fields, ElementsAre(flags(1), flags(1), flags(3), flags(0)));
  const auto marks = [&](std::string_view bits) {
    std::vector<uint32_t> found;
    EXPECT_EQ(set.Lookup({bits}), 0);
    for (const AddenzaFieldValue& value : set.lines[0].values) found.push_back(value.flags);
    return found;
  };
  // The first mark covers both values up to the end of marks, the second the one value after it,
  // which gets 3 instead of 1. The value from outside takes no bits and has its flag either way.
  EXPECT_THAT(marks("01 00 00 01 00"), ElementsAre(1, 1, 3, GenericResource::kFromOutside));
  EXPECT_THAT(marks("00 00 00 00 00"), ElementsAre(0, 0, 0, GenericResource::kFromOutside));
}

TEST(GenericResource, SettlesFieldsAndLanguageWhenItOpens) {
  const std::string two_values = "\x01\0\0"s + "\x08\0dd/mm\0"s;
  TestSet set(two_values, 8, {1, 0});
  // The descriptors go to "A" and "B" in that order, and the places then swap them. So the date,
  // second among the descriptors, comes first in the definition.
  ASSERT_EQ(set.Open("033"), 0);
  EXPECT_EQ(set.definition.description, "Set in 033");
  EXPECT_THAT(set.definition.fields,
              ElementsAre(Field(&AddenzaFieldDef::name, "B"), Field(&AddenzaFieldDef::name, "A")));
  EXPECT_EQ(set.definition.fields[0].format, "dd/mm");
  EXPECT_EQ(set.definition.fields[0].flags, AddenzaFieldDef::kDate);
  // No section has this language, so the first one serves.
  ASSERT_EQ(set.Open("31"), 0);
  EXPECT_EQ(set.definition.description, "Set in 044");

  EXPECT_EQ(TestSet(two_values, 8, {0, 0}).Open(), kDamaged);
  EXPECT_EQ(TestSet(two_values, 8, {0, 2}).Open(), kDamaged);
  EXPECT_EQ(TestSet(two_values, 0, {0}).Open(), kDamaged);
}

}  // namespace
}  // namespace addenza
