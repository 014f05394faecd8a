#include "engine/transport/housekeeping/data_sets.h"

#include <gtest/gtest.h>

#include "kernel/error.h"

namespace {

// GBR with an additional and a key-finder set; both have the Addenza set DEM, and the additional
// set has a suppression set of its own name.
class DataSets : public testing::Test {
 protected:
  HKHDataSet& Add(HKHSetKind kind, const char* name) {
    HKHDataSet& set = sets.emplace_back();
    set.kind = kind;
    set.name = name;
    if (kind != HKHDataSet::kBase) set.base = &sets.front();
    return set;
  }

  HKHDataSets sets;
  HKHDataSet& gbr = Add(HKHDataSet::kBase, "GBR");
  HKHDataSet& dem = Add(HKHDataSet::kAddenza, "DEM");
  HKHDataSet& mps = Add(HKHDataSet::kAdditional, "GBRMPS");
  HKHDataSet& mps_file = Add(HKHDataSet::kSuppression, "GBRMPS");
  HKHDataSet& tel = Add(HKHDataSet::kKeyFinder, "GBRTEL");
  HKHDataSet& usa = Add(HKHDataSet::kBase, "USA");
  HKDataMap_t map{.name = "GBR", .base = &gbr, .subsidiary = {&usa}};

  DataSets() {
    gbr.date = {1, 6, 2026};
    gbr.additional = {&mps};
    gbr.key_finders = {&tel};
    mps.addenza = {&dem};
    mps.suppression = {&mps_file};
    tel.addenza = {&dem};
    map.additional = {&mps};
    map.key_finders = {&tel};
  }
};

TEST_F(DataSets, AreFoundInTheirMapByNameAndKind) {
  constexpr HKHSetKind kAny = 0xFFFF;
  EXPECT_EQ(HKHFindDataSet("gbr", HKHDataSet::kBase, map), &gbr);
  EXPECT_EQ(HKHFindDataSet("dem", HKHDataSet::kAddenza, map), &dem);
  EXPECT_EQ(HKHFindDataSet("GBRMPS", kAny, map), &mps);
  EXPECT_EQ(HKHFindDataSet("GBRMPS", HKHDataSet::kSuppression, map), &mps_file);
  EXPECT_EQ(HKHFindDataSet("USA", kAny, map), &usa);
  EXPECT_EQ(HKHFindDataSet("GBR", HKHDataSet::kAdditional, map), nullptr);
  EXPECT_EQ(HKHFindDataSet("GB", kAny, map), nullptr);
  EXPECT_EQ(HKHDataMapSetNames(map), "GBR,01/06/2026,GBRMPS,GBRTEL");
}

TEST_F(DataSets, KnowEachOfTheirOwners) {
  EXPECT_EQ(HKHGetParentDataSet(dem, 0), &mps);
  EXPECT_EQ(HKHGetParentDataSet(dem, 1), &tel);
  EXPECT_EQ(HKHGetParentDataSet(dem, 2), nullptr);
  EXPECT_EQ(HKHGetParentDataSet(mps, 0), &gbr);
  EXPECT_EQ(HKHGetParentDataSet(gbr, 0), nullptr);
}

TEST_F(DataSets, MapsAreFoundWithAndWithoutTheirSecondSet) {
  const HKHDataMaps maps = {{.name = "LPG"}, map};
  const struct {
    const char* text;
    bool found, with_subsidiary;
  } cases[] = {{"gbr", true, false},   {"GBRusa", true, true}, {"GBRUSAX", false, false},
               {"GBRX", false, false}, {"GB", false, false},   {"", false, false}};
  for (const auto& [text, found, with_subsidiary] : cases) {
    bool with = !with_subsidiary;
    EXPECT_EQ(HKHFindDataMap(text, maps, &with), found ? &maps[1] : nullptr) << text;
    EXPECT_EQ(with, with_subsidiary) << text;
  }
}

TEST_F(DataSets, OnlyAddenzaSetsShareAName) {
  HKHSetList list = {&dem, &mps};
  EXPECT_EQ(HKHAddDataSet(dem, list), 0);
  EXPECT_EQ(HKHAddDataSet(mps_file, list), 0);
  EXPECT_EQ(HKHAddDataSet(mps, list), housekeeping::kInvalidConfiguration);
  EXPECT_EQ(list.size(), 4U);
}

}  // namespace
