// Whatever the samples hold is found by a single line when it is typed as it stands.
#include <gtest/gtest.h>

#include "engine/auxiliary/dictionary/testing/test_single_line.h"
#include "engine/catalogue/testing/address_line.h"
#include "engine/catalogue/testing/typedown_operator.h"
#include "kernel/testing/test_kernel.h"

namespace catalogue {
namespace {

using namespace datafiles;

class EveryAddress : public testing::TestWithParam<const char*> {};

TEST_P(EveryAddress, IsFoundByItsLineWithTheHighestScore) {
  const TestKernel kernel;
  single_line::TestSingleLine engine;
  engine.Open(GetParam());
  LL2Search* data = nullptr;
  ASSERT_EQ(0, USGOpenMappingData(*engine.mapping, &data));
  const DDFInstance* settings = engine.mapping->view.settings.get();
  int addresses = 0;
  ASSERT_EQ(0, ForEachAddress(*data, [&](const LL2Data& address) {
              ++addresses;
              const std::string line = LineOf(address, settings);
              const std::string list = engine.Find(kernel::ToUtf8(line));
              // A resident in a run of houses has no +4 code until the search has chosen the house.
              const bool is_resident = address.FindObject(kName) != nullptr;
              int best = 0, own = -1;
              for (uint32_t index = 0; index < engine.Count(); ++index) {
                const UFEngineResult entry = engine.Entry(index);
                best = std::max<int>(best, entry.score);
                const std::string found = LineOf(WithChosenMembers(*entry.data), settings);
                if (found == line || (is_resident && found.starts_with(line + "-")))
                  own = std::max<int>(own, entry.score);
              }
              EXPECT_EQ(own, best) << kernel::ToUtf8(line) << " gives " << list;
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
