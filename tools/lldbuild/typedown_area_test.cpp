/*
 * Checks that keys put into typedown areas come back from the reader with their texts and links,
 * and that the link of a base key leads to the matching key of an additional set. Both areas are
 * built in memory and read straight from the finished bytes.
 */
#include "tools/lldbuild/typedown_area.h"

#include <gmock/gmock.h>

#include "kernel/text.h"
#include "tools/lldbuild/typedown_reader.h"

namespace lldbuild {
namespace {

using testing::Each;
using testing::Eq;

const std::vector<TypedownArea::Record> kAnyRecord = {{{}, {{5}}}};

// Enough keys for a tree of three levels, and for as many of links between two sets. The reader
// refuses children that are not full.
TEST(TypedownArea, LeadsFromTheKeysOfABaseSetToThoseOfAnAdditionalOne) {
  constexpr uint32_t kKeys = 30000, kStep = 3;
  std::vector<std::string> texts;
  // Five digits with leading zeros keep the texts in the same order as their numbers.
  for (uint32_t i = 0; i < kKeys; ++i) texts.push_back(kernel::Format("Place %05u", i));
  TypedownArea main({}, true), additional({}, true);
  std::vector<uint32_t> main_links, own_links;
  for (uint32_t i = 0; i < kKeys; ++i) {
    main_links.push_back(main.AddKey(texts[i], kAnyRecord));
    // Keys that the additional set lacks expect link 0: of keys 0 to 5 only 0 and 3 are in both.
    own_links.push_back(0);
    if (i % kStep != 0) continue;
    own_links.back() = additional.AddKey(texts[i], kAnyRecord);
    additional.LinkMainKey(main_links.back());
  }
  std::vector<uint8_t> main_area = main.Finish(false), own_area = additional.Finish(true);

  std::vector<TypedownReader::Key> keys;
  ASSERT_TRUE(TypedownReader(main_area).ReadKeys(&keys));
  ASSERT_EQ(kKeys, keys.size());
  TypedownReader own(own_area);
  for (uint32_t i = 0; i < kKeys; ++i) {
    ASSERT_EQ(texts[i], keys[i].text);
    ASSERT_EQ(main_links[i], keys[i].link);
    ASSERT_EQ(own_links[i], own.FindLink(main_links[i])) << i;
  }
}

TEST(TypedownArea, MayBeWithoutKeys) {
  std::vector<uint8_t> area = TypedownArea({}, true).Finish(true);
  TypedownReader reader(area);
  // One key stands here beforehand, so that the test also shows ReadKeys emptying the vector.
  std::vector<TypedownReader::Key> keys(1);
  EXPECT_TRUE(reader.ReadKeys(&keys));
  EXPECT_TRUE(keys.empty());
  EXPECT_EQ(0u, reader.FindLink(1));
}

}  // namespace
}  // namespace lldbuild
