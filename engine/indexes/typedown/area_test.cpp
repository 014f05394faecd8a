#include "engine/indexes/typedown/area.h"

#include <gmock/gmock.h>

#include "kernel/error.h"
#include "kernel/testing/test_hex.h"

namespace typedown {
namespace {

using testing::ElementsAre;

TEST(Collation, CountsOnlyLettersAndDigits) {
  const struct {
    const char *search, *key;
    int order;
    bool exact;
  } cases[] = {{"st. eGLi", "St-\xC9glise", 0, false},
               {"ab1 2cd.", "AB12 CD", 0, true},
               {"", "Anytown", 0, false},
               {"abd", "abc", 1, false},
               {"abc", "ab", 'C', false},
               {"a9", "aa", '9' - 'A', false}};
  for (const auto& one : cases) {
    bool exact = !one.exact;
    EXPECT_EQ(one.order, TIXCollateCompare(one.search, one.key, &exact)) << one.search;
    EXPECT_EQ(one.exact, exact) << one.search;
  }
}

TEST(TypedownArea, EachFormOfACountBeginsWhereTheShorterOneEnds) {
  const std::vector<uint8_t> bytes = FromHex("80 ff 4000 7fff 200000 10000000 1fffffff 0f00000001");
  ByteReader reader(bytes);
  for (const uint32_t count : {0u, 127u, 128u, 16511u, 16512u, 2113664u, 270549119u, 270549121u}) {
    EXPECT_EQ(count, ReadCount(reader));
  }
  EXPECT_EQ(0u, reader.Remaining());
}

std::vector<uint8_t> AreaOf(std::string_view header, std::string_view content) {
  std::vector<uint8_t> bytes = FromHex(header);
  bytes.resize(kHeaderSize);
  for (const uint8_t byte : FromHex(content)) bytes.push_back(byte);
  return bytes;
}

// Derived by hand, with all that the format allows and the compiler never writes.
TEST(TypedownArea, ReadsSharedCharactersForeignKeysAndPrefixCodes) {
  const std::vector<uint8_t> main_bytes = AreaOf("00010000", "0680 4d696c6c");  // "Mill"
  const std::vector<uint8_t> bytes = AreaOf(
      "00010000 000000000000000000000000 2c010000 48010000 00000000 00000000 0c010000 0100 0100 "
      "0000"
      "04000000 00000000 00000000 00000000 4f010000",
      "0602 6c6c00ff  0600 48696768"  // "Hill" takes two characters from "High"
      "00000000 09000080  06000000 03000000  00000000 04000000  00000080 05000000"
      "81 00000000 ffffffff 82 09000000 82 0a000000 02000000 07000080 80"  // the link
      "80 81 82 81 02 81 82"  // entries 0, 1, 3 and the end; the second is marked
      // Main distances: 0 is 0, 10 + 3 bits, 11 + 4 bits for inner entries. Own ones: 4 bits.
      "0300 0000 01 00000000 00000000 00000000  02 02000000 03000000 01000000"
      "          02 03000000 04000000 00000080"
      "0100 0000 00 00000000 04000000 00000000"
      // The root, at 60: an inner entry over (7, 9) with its child at 68; (1, 2); the end.
      "7e 40 00 00 11 06 20 00"
      // The child: (3, 4), (4, 5), the end.
      "39 a5 00");
  Area main, area;
  ASSERT_TRUE(main.Open(main_bytes));
  ASSERT_TRUE(area.Open(bytes, &main));

  std::vector<std::string> texts;
  indexes::KeyNode node;
  for (uint32_t number = 0; number < 4; ++number) {
    std::string_view text;
    ASSERT_TRUE(area.ReadText(area.Entry(kStreets, number), node, &text));
    texts.push_back(std::string(text) + std::to_string(area.Entry(kStreets, number).position));
  }
  EXPECT_THAT(texts, ElementsAre("9", "High3", "Hill4", "Mill5"));

  std::vector<TIXStageLink> records;
  ASSERT_TRUE(area.ReadLink(0, &records));
  ASSERT_EQ(2u, records.at(0).objects.size());
  const TIXDataObject &first = records[0].objects[0], &second = records[0].objects[1];
  EXPECT_EQ(std::tuple(7u, true, 0u), std::tuple(first.position, first.is_target, first.boxes));
  EXPECT_EQ(std::tuple(9u, 2u, 10u), std::tuple(second.position, second.boxes, second.first_box));
  std::vector<uint32_t> entries;
  ASSERT_TRUE(area.ReadList(kStreets, records[0].lists[kStreets], &entries));
  EXPECT_THAT(entries, ElementsAre(0, 1 | kIsMarked, 3));

  std::vector<int> links;
  for (const uint32_t main_link : {3, 4, 5, 9, 10, 11, 12}) {
    std::optional<uint32_t> own;
    ASSERT_TRUE(area.Extension().Find(main_link, &own));
    links.push_back(own ? static_cast<int>(*own) : -1);
  }
  EXPECT_THAT(links, ElementsAre(-1, 3, -1, 7, -1, 8, -1));
}

TEST(KeyTree, EndsTheSearchInNodesThatFormARing) {
  // "B" and "A", each with the node itself as its child.
  const std::vector<uint8_t> bytes = FromHex("0740 00000000 42  07c0 00000000 41");
  uint32_t total = 0;
  EXPECT_EQ(kReadFailed, indexes::KeyTreeSearch().Run({bytes, 2, 1, false}, "", 1000, total,
                                                      [](const auto&, bool) { return 0; }));
}

}  // namespace
}  // namespace typedown
