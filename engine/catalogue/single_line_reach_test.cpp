// Whatever the samples hold is found by a single line when it is typed as it stands.
#include <gtest/gtest.h>

#include "engine/catalogue/testing/address_line.h"
#include "engine/catalogue/testing/typedown_operator.h"
#include "engine/typing/single_line/testing/test_single_line.h"
#include "kernel/testing/test_kernel.h"

namespace catalogue {
namespace {

using namespace datafiles;

class EveryAddress : public testing::TestWithParam<const char*> {};

struct Scores {
  int own = -1, best = 0;
};

TEST_P(EveryAddress, IsFoundByItsLineWithTheHighestScore) {
  const TestKernel kernel;
  single_line::TestSingleLine engine;
  engine.Open(GetParam());
  LL2Search* data = nullptr;
  ASSERT_EQ(0, USGOpenMappingData(*engine.mapping, &data));
  const DDFInstance* settings = engine.mapping->view.settings.get();
  auto search = [&](const std::string& typed, const LL2Data& address) {
    engine.Find(kernel::ToUtf8(typed));
    const std::string line = LineOf(address, settings);
    // A resident in a run of houses has no +4 code until the search has chosen the house.
    const bool is_resident = address.FindObject(kName) != nullptr;
    Scores scores;
    for (uint32_t index = 0; index < engine.Count(); ++index) {
      const UFEngineResult entry = engine.Entry(index);
      scores.best = std::max<int>(scores.best, entry.score);
      const std::string found = LineOf(WithChosenMembers(*entry.data), settings);
      if (found == line || (is_resident && found.starts_with(line + "-")))
        scores.own = std::max<int>(scores.own, entry.score);
    }
    return scores;
  };
  int addresses = 0;
  ASSERT_EQ(0, ForEachAddress(*data, [&](const LL2Data& address) {
              ++addresses;
              std::string line = LineOf(address, settings);
              const Scores scores = search(line, address);
              EXPECT_EQ(scores.own, scores.best) << kernel::ToUtf8(line);
              std::erase(line, ',');
              EXPECT_GE(search(line, address).own, 0) << kernel::ToUtf8(line);
            }));
  EXPECT_GT(addresses, 0);
}

INSTANTIATE_TEST_SUITE_P(Samples, EveryAddress,
                         testing::Values("AUE", "AUG", "AUS", "CAN", "DEU", "DNK", "ESP", "FRX",
                                         "GBA", "GBN", "GBR", "GBS", "IRL", "LPG", "LUX", "NLD",
                                         "NZG", "NZL", "SGF", "SGP", "USA", "USN", "WLS"),
                         [](const auto& map) { return std::string(map.param); });

}  // namespace
}  // namespace catalogue
