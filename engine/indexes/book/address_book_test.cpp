/*
 * Tests the address books from the setting's lines to the finished results, and the file reader on
 * its own. Most tests go through the public functions in their usual order of creating, finding,
 * searching and getting results, against the sample data. The last one feeds Contents a small file
 * built in memory, so that single bytes can be damaged.
 */
#include "engine/indexes/book/address_book.h"

#include <gtest/gtest.h>

#include "kernel/bytes.h"
#include "kernel/error.h"

namespace book {
namespace {

const Shelf kShelves[] = {{"usa", "/nowhere"}, {"gbr", ZEL_SAMPLE_DATA}};

TEST(AddressBook, FindsEntriesByTheirKeys) {
  // The line for ZZ comes first, yet the number expected below for CU is 0, which shows that the
  // books are sorted by prefix without regard to case.
  const std::string lines[] = {"ZZ:GBRABK", "cu:GBRABK,Customers"};
  ABKBooks books;
  ASSERT_EQ(ABKCreateBooks(kShelves, lines, &books), 0);
  int32_t number = 0;
  EXPECT_EQ(ABKFindBook(books, "CUS SMITH", &number), kBadSearch);
  EXPECT_EQ(ABKFindBook(books, "Customer SMITH", &number), 0);
  EXPECT_EQ(number, kNone);
  ASSERT_EQ(ABKFindBook(books, "CU SMITH", &number), 0);
  ASSERT_EQ(number, 0);

  const std::pair<const char*, const char*> kCases[] = {
      {"CU smith", "SMITH "},
      {" CU  s* ", "SCHOOL SMITH STORE "},
      {"CU YARD*", "YARD "},
      {"CU S", ""},
      {"CU Z*", ""},
      {"CU", "GREEN HALL HOME LAB MILL PRESS SCHOOL SMITH STORE YARD "},
      {"CU *", "GREEN HALL HOME LAB MILL PRESS SCHOOL SMITH STORE YARD "}};
  std::vector<Result> results;
  for (const auto& [text, expected] : kCases) {
    EXPECT_EQ(ABKSearchBook(books, number, text), *expected == 0 ? kNothingFound : 0) << text;
    ASSERT_EQ(ABKGetResults(books, number, &results), 0);
    std::string keys;
    for (const Result& each : results) keys += each.text.substr(0, each.text.find('^')) + " ";
    EXPECT_EQ(keys, expected) << text;
  }
  // `results` still holds the answer to the last case, "CU *", so its first entry is GREEN.
  EXPECT_EQ(results[0].text, "GREEN^Green's Garage, 1 Sample Way, Anytown AB1 5ZZ");
  ASSERT_EQ(results[0].parts.size(), 4U);
  EXPECT_EQ(results[0].parts[2].second, "Anytown");
  EXPECT_EQ(ABKSearchBook(books, 2, "CU"), kNoSuchBook);
}

TEST(AddressBook, ABadLineLeavesNoBook) {
  // No prefix, a prefix of five characters and no file name. The good line before each of them
  // must not survive either.
  const std::pair<const char*, KXStatus> kCases[] = {
      {":GBRABK", kBadSetting}, {"CUSTO:GBRABK", kBadSetting}, {"CU", kBadSetting}};
  for (const auto& [line, status] : kCases) {
    const std::string lines[] = {"OK:GBRABK", line};
    ABKBooks books;
    EXPECT_EQ(ABKCreateBooks(kShelves, lines, &books), status) << line;
    EXPECT_TRUE(books.empty());
  }
}

TEST(AddressBook, OnlySearchesInABookThatIsMissingFail) {
  // FRXABK begins with the name of no data set, so no file is tried for it. The other two fit the
  // gbr shelf and fail on opening.
  for (const char* line : {"ZZ:FRXABK", "ZZ:GBRXYZ", "ZZ:GBR.bkx"}) {
    const std::string lines[] = {"OK:GBRABK", line};
    ABKBooks books;
    ASSERT_EQ(ABKCreateBooks(kShelves, lines, &books), 0) << line;
    EXPECT_EQ(ABKSearchBook(books, 0, "OK GREEN"), 0) << line;
    EXPECT_EQ(ABKSearchBook(books, 1, "ZZ GREEN"), kNoBook) << line;
  }
}

TEST(AddressBook, ReadsAFileWrittenByHandAndRefusesItsDamage) {
  using namespace std::string_literals;
  // The header takes 28 bytes, the two index entries 6 each, and the one record that both point to
  // starts at 40 (0x28). The literal holds NULs, so it needs the `s` suffix to keep its full
  // length.
  const std::string sound =
      "ADDRESSBOOK\r\n...\2\0\0\0\2\0..\x1C\0\0\0"
      "A\0\x28\0\0\0"
      "BC\x28\0\0\0"
      "\3\0\0\0x\ty"s;
  auto read = [](const std::string& file, std::string* records) -> KXStatus {
    Contents contents;
    std::vector<Entry> entries;
    RETURN_IF_ERROR(
        contents.Open({reinterpret_cast<const uint8_t*>(file.data()), file.size()}, ""));
    RETURN_IF_ERROR(contents.Find("bc", &entries));
    for (std::string_view record; const Entry& entry : entries) {
      RETURN_IF_ERROR(contents.Record(entry, &record));
      *records += record;
    }
    return 0;
  };
  std::string records;
  EXPECT_EQ(read(sound, &records), 0);
  EXPECT_EQ(records, "x\ty");

  // Byte 17 raises the count from 2 to 258, and the first probe, entry 129, lies past the end. At
  // 40 the length becomes 4 with only 3 bytes left, and at 41 it becomes 3 + 4 * 256 = 1027, above
  // the limit of 999.
  const std::tuple<size_t, char, KXStatus> kDamage[] = {
      {20, 101, kKeysTooLong}, {17, 1, kReadFailed}, {40, 4, kReadFailed}, {41, 4, kRecordTooLong}};
  for (const auto& [offset, byte, status] : kDamage) {
    std::string file = sound;
    file[offset] = byte;
    EXPECT_EQ(read(file, &records), status) << offset;
  }
  // One byte short of a full header.
  EXPECT_EQ(read(sound.substr(0, 27), &records), kReadFailed);
}

}  // namespace
}  // namespace book
