// Whatever the samples hold is found by a single line when it is typed as it stands.
#include <gtest/gtest.h>

#include "engine/auxiliary/dictionary/testing/test_single_line.h"
#include "engine/catalogue/testing/typedown_operator.h"
#include "engine/indexes/dictionary/number_tests.h"
#include "engine/settings/records/common_record.h"
#include "kernel/testing/test_kernel.h"

namespace catalogue {
namespace {

using namespace datafiles;

// The elements that the data set prints, in its order; the house number stands with its street.
std::string LineOf(const LL2Data& address, const DDFInstance* settings) {
  DDFGetRecord<DDFLayoutRules> rules{settings};
  DDFGetRecord<DDFCommonRecord> common{settings};
  EXPECT_EQ(0, DDFDispatch(rules));
  EXPECT_EQ(0, DDFDispatch(common));
  std::string line;
  DDFElementCode before;
  bool follows_number = false;
  for (const settings::OrderEntry& entry : rules.record->variations.at(0).orders.normal) {
    const DDFElementCode code = {entry.element.object, entry.element.level, entry.element.tag};
    std::string text(ElementName(address, code));
    if (text.empty() || code == before || code.object > kName) continue;
    std::ranges::replace(text, kNextItem, ' ');
    if (code.object == kPoBox) text = common.record->poBoxTypes.at(code.tag).name + " " + text;
    const bool is_number = code == DDFElementCode{kPremise, 0, 0} && BKSNumberGeneric(text);
    const bool joins = (follows_number && code.object == kStreet) ||
                       (before.object == kStreet && is_number) ||
                       (before.object == kName && code.object == kName);
    const bool is_plus_four = code.object == kPostcode && code.level > 0;
    line += (line.empty() ? "" : is_plus_four ? "-" : joins ? " " : ", ") + text;
    before = code;
    follows_number = is_number;
  }
  return line;
}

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
