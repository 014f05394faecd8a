// Each sample set verifies its own addresses as they stand, and refuses a house number that it
// lacks.
#include "engine/catalogue/testing/address_line.h"
#include "engine/catalogue/testing/typedown_operator.h"
#include "engine/client/search/testing/test_client.h"
#include "engine/transport/housekeeping/environment.h"

namespace catalogue {
namespace {

using framework::kBatchEngine;
using framework::kVerificationEngine;

struct VerifiedSet {
  const char* map;
  std::vector<uint32_t> engines = {kBatchEngine, kVerificationEngine};
};

class Verifier {
 public:
  Verifier(const HKHDataSet& set, const char* map, uint32_t engine)
      : client_({.map = map, .engine = engine, .scripted = false}) {
    DDFCreateInstance create{.data = set.settings};
    EXPECT_EQ(DDFDispatch(create), 0);
    settings_ = create.instance;
  }

  std::string Line(const LL2Data& address) const { return LineOf(address, settings_.get()); }

  // The line of the one whole address that the search accepts; else the codes of its matches.
  std::string Verify(const std::string& line) const {
    const std::string codes = client_.Search(line);
    const bool is_accepted = codes == "R9" || codes == "R5" || codes == "Q9" || codes == "Q5";
    if (!is_accepted) return "refused " + codes;
    return Line(datafiles::WithChosenMembers(*client_.Ask<UFEngineResult>().data));
  }

 private:
  const search_client::TestClient client_;
  std::shared_ptr<const DDFInstance> settings_;
};

// A house that is known by nothing but its number gets one that no sample has.
std::optional<LL2Data> WithLackingNumber(LL2Data address) {
  using namespace datafiles;
  const LL2Object* premises = address.FindObject(kPremise);
  const bool has_only_number = premises != nullptr && premises->levels.size() == 1 &&
                               premises->levels.front().tags.size() == 1 &&
                               address.FindObject(kOrganisation) == nullptr;
  LL2Tag* number = LL2FindTag(address, {kPremise, 0, 0});
  if (!has_only_number || number == nullptr) return std::nullopt;
  number->sTagData = "987";
  return address;
}

class EverySet : public testing::TestWithParam<VerifiedSet> {};

TEST_P(EverySet, VerifiesItsAddressesAndNoOthers) {
  const TestKernel kernel;
  setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
  ASSERT_EQ(HKSInit(), 0);
  const auto installed = HKSAcquireDataEnvironment();
  const HKHDataSet& set = *HKHFindDataMap(GetParam().map, installed->maps)->base;
  std::unique_ptr<LL2Search> data;
  ASSERT_EQ(LL2Search::Open(set.file.c_str(), set.directory.c_str(), nullptr, &data), 0);

  for (const uint32_t engine : GetParam().engines) {
    const Verifier verifier(set, GetParam().map, engine);
    std::set<std::string> lacking;
    const auto verify = [&](const LL2Data& address) {
      const std::string line = verifier.Line(address);
      EXPECT_EQ(kernel::ToUtf8(verifier.Verify(line)), kernel::ToUtf8(line)) << "engine " << engine;
      if (const auto other = WithLackingNumber(address)) lacking.insert(verifier.Line(*other));
    };
    ASSERT_EQ(ForEachAddress(*data, verify), 0);

    EXPECT_FALSE(lacking.empty());
    for (const std::string& line : lacking) {
      EXPECT_THAT(verifier.Verify(line), testing::StartsWith("refused"))
          << kernel::ToUtf8(line) << ", engine " << engine;
    }
  }
}

const VerifiedSet kSets[] = {
    {"AUE", {kBatchEngine}},
    {"AUG"},
    {"AUS"},
    {"CAN", {kVerificationEngine}},
    {"DEU"},
    {"DNK"},
    {"ESP", {kBatchEngine}},
    {"GBA", {kBatchEngine}},
    {"GBR"},
    {"LPG"},
    {"LUX"},
    {"NLD"},
    {"NZG", {kBatchEngine}},
    {"SGF"},
    {"SGP", {kBatchEngine}},
    {"USA", {kVerificationEngine}},
    {"WLS"},
};
INSTANTIATE_TEST_SUITE_P(Samples, EverySet, testing::ValuesIn(kSets),
                         [](const auto& set) { return std::string(set.param.map); });

}  // namespace
}  // namespace catalogue
