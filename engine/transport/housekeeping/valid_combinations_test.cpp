#include "engine/transport/housekeeping/valid_combinations.h"

#include <gtest/gtest.h>

#include <list>

#include "engine/settings/settings.h"
#include "kernel/testing/test_kernel.h"

namespace {

// A map of base sets and additional sets, these belonging to the base set whose name they begin
// with; "GBRCCR:4" has an override.
class TestMap {
 public:
  explicit TestMap(const std::vector<std::string>& names) {
    for (const std::string& name : names) {
      HKHDataSet& set = sets_.emplace_back();
      const size_t colon = name.find(':');
      set.name = name.substr(0, colon);
      if (colon != std::string::npos) {
        set.allowed_uses = static_cast<int16_t>(std::stoi(name.substr(colon + 1)));
      }
      if (set.name.size() > 3) {
        set.base = HKHFindDataSetInList(set.name.substr(0, 3), HKHDataSet::kBase, sets_);
        map_.additional.push_back(&set);
      } else {
        set.kind = HKHDataSet::kBase;
        if (map_.base != nullptr) map_.subsidiary.push_back(&set);
        if (map_.base == nullptr) map_.base = &set;
      }
    }
  }
  // B batch, V verification, I interactive, S Sagora, 8 and 16.
  std::string Uses() const {
    const struct {
      const char* letter;
      bool (*allows)(const HKDataMap_t&);
    } uses[] = {{"B", HKHAllowsBatch},       {"V", HKHAllowsVerification},
                {"I", HKHAllowsZim},         {"S", HKHAllowsSagora},
                {"8", HKHAllowsCapability8}, {"16", HKHAllowsCapability16}};
    std::string text;
    for (const auto& [letter, allows] : uses) text += allows(map_) ? letter : "";
    return text;
  }

 private:
  HKHDataSets sets_;
  HKDataMap_t map_;
};

TEST(ValidCombinations, DependOnAllSetsOfAMap) {
  const struct {
    std::vector<std::string> sets;
    const char* uses;
  } cases[] = {
      {{}, ""},
      {{"GBR"}, "BVI8"},
      {{"gbr"}, "BVI8"},
      {{"AUS"}, "BVIS"},
      {{"FRC"}, ""},
      {{"GBR", "GBRCCR"}, "B8"},
      {{"GBR", "GBRCCR:4"}, "BV8"},
      {{"GBR", "GBRELC", "GBRNYB"}, "BVI8"},
      {{"USA", "USANAM"}, "BI"},
      {{"LP3", "GBR"}, "BI"},
      {{"GBR", "LP3"}, "B8"},
      {{"LP3", "GBR", "GBRMPS"}, "B"},
      {{"XYZ"}, ""},
      {{"XYZ:-1"}, "VIS"},
      {{"XYZ:2", "XYZNAM"}, ""},
      {{"XYZ:2", "XYZNAM:2"}, "I"},
  };
  for (const auto& [sets, uses] : cases) {
    EXPECT_EQ(TestMap(sets).Uses(), uses) << testing::PrintToString(sets);
  }
}

TEST(ValidCombinations, AFileCanAllowMoreForTheRunningProgram) {
  TestKernel kernel;  // runs as kerneltest 1.00
  const struct {
    std::vector<std::string> lines;
    int uses;
  } cases[] = {
      {{}, 0},
      {{"other,1.00", "kerneltest,2.00,BATCH"}, 0},
      {{"KernelTest,1.00,zim,BATCH", "kerneltest,1.00,VERIFICATION"}, 7},
      {{"kerneltest,1.00"}, -1},
  };
  for (const auto& [lines, uses] : cases) {
    int16_t read = 99;
    EXPECT_EQ(HKSReadOverride(lines, &read), 0);
    EXPECT_EQ(read, uses);
  }
  int16_t read = 0;
  EXPECT_EQ(HKSReadOverride({"kerneltest,1.00,SAGORA"}, &read), kInvalidSetting);
}

}  // namespace
