#include "tools/lldbuild/indexes/typedown_area.h"

#include <gmock/gmock.h>

#include "kernel/text/text.h"
#include "tools/lldbuild/indexes/key_listing.h"

namespace lldbuild {
namespace {

const std::vector<TypedownArea::Record> kAnyRecord = {{{}, {{5}}}};

std::vector<std::string> Listing(std::span<const uint8_t> area) {
  std::vector<std::string> lines;
  EXPECT_TRUE(ListTypedown(area, [&](const std::string& line) { lines.push_back(line); }));
  return lines;
}

// Enough keys for a tree of three levels, and for as many of links between two sets. The listing
// refuses children that are not full.
TEST(TypedownArea, LeadsFromTheKeysOfABaseSetToThoseOfAnAdditionalOne) {
  constexpr uint32_t kKeys = 30000, kStep = 3;
  std::vector<std::string> texts;
  for (uint32_t i = 0; i < kKeys; ++i) texts.push_back(kernel::Format("Place %05u", i));
  TypedownArea main({}, true), additional({}, true);
  std::vector<uint32_t> main_links, own_links;
  for (uint32_t i = 0; i < kKeys; ++i) {
    main_links.push_back(main.AddKey(texts[i], kAnyRecord));
    own_links.push_back(0);
    if (i % kStep != 0) continue;
    own_links.back() = additional.AddMainKey(main_links.back(), kAnyRecord);
  }
  std::vector<uint8_t> main_area = main.Finish(false), own_area = additional.Finish(true);

  const std::vector<std::string> lines = Listing(main_area);
  ASSERT_EQ(kKeys, lines.size());
  typedown::Area own;
  ASSERT_TRUE(own.Open(own_area));
  for (uint32_t i = 0; i < kKeys; ++i) {
    ASSERT_EQ(texts[i] + " at 5 | | |", lines[i]);
    std::optional<uint32_t> link;
    ASSERT_TRUE(own.Extension().Find(main_links[i], &link));
    ASSERT_EQ(own_links[i], link.value_or(0)) << i;
  }
  EXPECT_EQ(kKeys / kStep, Listing(own_area).size());
}

// Byte by byte, since writer and reader could share a mistake.
TEST(TypedownArea, HasTheFormThatTheEngineReads) {
  TypedownArea area({{{{"High", 3}, {"Mill", 9}}, {}, {}}}, true);
  const TypedownArea::Record postcode = {{{{{1, true}}, {}, {}}}, {{0x8000000A}}};
  area.AddKey("AB1", kAnyRecord);
  area.AddKey("AB2", {&postcode, 1});
  const std::vector<uint8_t> bytes = area.Finish(false);

  // clang-format off
  const std::vector<uint8_t> header = {
      0, 1, 0, 0,  0, 0, 0, 0,  0, 0, 0, 0,  0, 0, 0, 0,  // the keys
      44, 1, 0, 0,                                         // the links
      81, 1, 0, 0,  84, 1, 0, 0,                           // lists of streets and organisations
      28, 1, 0, 0,  28, 1, 0, 0,                           // no boxes: the same as the tables
      2, 0,  1, 0,  0, 0,                                  // fan-out, levels
      2, 0, 0, 0,  0, 0, 0, 0,  0, 0, 0, 0};
  const std::vector<uint8_t> content = {
      7, 2,  19, 0, 0, 0,  '2',
      9, 0x80,  1, 0, 0, 0,  'A', 'B', '1',
      6, 0x80, 'H', 'i', 'g', 'h',  6, 0x80, 'M', 'i', 'l', 'l',
      16, 0, 0, 0,  3, 0, 0, 0,  22, 0, 0, 0,  9, 0, 0, 0,  // the table of streets
      0,
      0x81,  255, 255, 255, 255,  255, 255, 255, 255,  255, 255, 255, 255,  0x81,  5, 0, 0, 0,
      0x81,  0, 0, 0, 0,  255, 255, 255, 255,  255, 255, 255, 255,  0x81,  10, 0, 0, 0x80,
      0x81, 0x81, 1};  // the second street, then the end; all are marked
  // clang-format on
  EXPECT_EQ(header, std::vector(bytes.begin(), bytes.begin() + std::ssize(header)));
  EXPECT_EQ(content, std::vector(bytes.begin() + 256, bytes.end()));
}

TEST(TypedownArea, MayBeWithoutKeys) {
  EXPECT_THAT(Listing(TypedownArea({}, true).Finish(true)), testing::IsEmpty());
}

}  // namespace
}  // namespace lldbuild
