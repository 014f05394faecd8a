/*
 * Checks how weights written as postfix expressions are worked out, and which parts
 * USGSelectCachedFiles picks for a budget. The selection tests run several budgets over one
 * description, which also shows that earlier choices are replaced and not added to.
 */
#include "engine/framework/server/cache_choice.h"

#include <gtest/gtest.h>

namespace framework {
namespace {

constexpr uint64_t kMegabyte = 1 << 20;

settings::CacheWeight Weight(const char* text) {
  settings::CacheWeight weight;
  EXPECT_TRUE(settings::ParseCacheWeight(text, weight));
  return weight;
}

TEST(CacheChoice, WeightsAreEvaluatedWithoutWrappingAround) {
  // The operand written last stands on the left: "size 2 ^" is 2 to the 10th, and "i1 i2 -" is 7 -
  // 3. A difference below zero gives 0.
  const std::pair<const char*, uint32_t> cases[] = {
      {"", 0},        {"size 2 *", 20}, {"size 2 ^", 1024},           {"0 size ^", 1},
      {"i1 i2 -", 4}, {"i2 i1 -", 0},   {"99 size ^ 2 *", UINT32_MAX}};
  for (const auto& [text, value] : cases) {
    EXPECT_EQ(settings::EvaluateCacheWeight(Weight(text), 10, 3, 7), value) << text;
  }
}

TEST(CacheChoice, TakesTheHeaviestPartsThatFitAndOneOfEachChain) {
  CacheDescription files;
  files.words = 4 * kMegabyte + kMegabyte / 2;
  files.postings = 20 * kMegabyte;
  files.description_levels = {kMegabyte - 1, 2 * kMegabyte, 5 * kMegabyte, 50 * kMegabyte};
  files.additional_sets = {{.name = "GBRNAM", .sizes = {.index = 3 * kMegabyte}}};
  files.key_finders = {{.name = "GBRTEL", .size = kMegabyte}};  // weighs nothing
  settings::CacheWeights weights;
  weights.tpxDictionary = Weight("30");
  weights.tpxBitmaps = Weight("35");
  weights.dtsLevels = Weight("i1 10 *");
  weights.additionalSets.push_back({"gbrnam", Weight("11"), {}, {}, {}});

  struct Case {
    int32_t budget;
    uint32_t main_index, levels;
    bool all_levels;
    uint32_t parts;
  };
  // Sizes count in whole megabytes, so at 6 the words and two levels fit as 4 + 2. At 9 a third
  // level would add a weight of 10 for 3 MB, but the set adds 11 for the same room.
  for (const Case& c :
       {Case{-1, 0, 0, false, 0}, Case{1, 0, 0, false, 0}, Case{6, 1, 2, false, 0},
        Case{9, 1, 2, false, 1}, Case{12, 1, 3, false, 1}, Case{INT32_MAX, 2, 0, true, 1}}) {
    SCOPED_TRACE(c.budget);
    ASSERT_EQ(USGSelectCachedFiles(files, weights, c.budget, false), 0);
    EXPECT_EQ(files.chosen_base.main_index, c.main_index);
    EXPECT_EQ(files.chosen_base.description_levels, c.levels);
    EXPECT_EQ(files.chosen_base.all_levels, c.all_levels);
    EXPECT_EQ(files.additional_sets[0].chosen_parts, c.parts);
    EXPECT_EQ(files.key_finders[0].chosen_size, 0U);
  }
}

TEST(CacheChoice, DictionaryIsWholeWhenOnlyCrumbsAreLeft) {
  CacheDescription files;
  files.dictionaries = {{.levels = {kMegabyte, 3 * kMegabyte}}, {.levels = {100}}};
  // The ends are running totals, so the first area takes 2 MB and the other twelve are empty.
  files.area_ends.fill(2 * kMegabyte);
  settings::CacheWeights weights;
  weights.brenvikDictionary = Weight("size");

  ASSERT_EQ(USGSelectCachedFiles(files, weights, 3, true), 0);
  EXPECT_FALSE(files.whole_dictionary);
  EXPECT_EQ(files.dictionaries[0].chosen_levels, 2);
  // Levels of 3 MB and the area of 2 MB use up the budget; the 100 bytes beyond it do not keep the
  // dictionary from being taken whole.
  ASSERT_EQ(USGSelectCachedFiles(files, weights, 5, true), 0);
  EXPECT_TRUE(files.whole_dictionary);
  EXPECT_EQ(files.chosen_areas, 0);
  ASSERT_EQ(USGSelectCachedFiles(files, weights, 5, false), 0);
  EXPECT_FALSE(files.whole_dictionary);
}

}  // namespace
}  // namespace framework
