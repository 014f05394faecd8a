// Each sample set verifies its own addresses as they stand, and refuses a house number that it
// lacks.
#include "engine/catalogue/testing/address_line.h"
#include "engine/catalogue/testing/typedown_operator.h"
#include "engine/settings/records/habits.h"
#include "engine/transport/housekeeping/environment.h"
#include "engine/transport/housekeeping/valid_combinations.h"
#include "engine/verification/client/search/testing/test_client.h"
#include "kernel/text/scanning.h"

namespace catalogue {
namespace {

using framework::kBatchEngine;
using framework::kVerificationEngine;

// Searches for addresses read straight from a data set and compares what comes back with what was
// typed. ForEachAddress hands each address to a callback, Verifier lays it out as a line with the
// set's own settings, and that line goes through the search client, so the data itself supplies
// the expected result. One test demands the identical line, then a refusal once the house number
// is replaced; the other slips extra text between the parts and checks that it turns up once. Both
// start KernelOfLibrary and call HKSInit before they look up the map.
struct VerifiedSet {
  const char* map;
  // A row that gives only its map runs with both engines. The list also holds the expected
  // permission: with kBatchEngine alone, HKHAllowsVerification must be false.
  std::vector<uint32_t> engines = {kBatchEngine, kVerificationEngine};
};

// The French data allows verification only to the programs that it names, with their versions.
struct KernelOfLibrary {
  KernelOfLibrary() {
    const std::string file = folder.Write("zelcore.ini", "[KXDefault]\nHomeDir=" + folder.Path());
    EXPECT_EQ(KXKernelStart("zelcore", "7.28", "", kStartIgnoreEnvironment, file.c_str(), ""), 0);
  }
  ~KernelOfLibrary() { KXKernelStop(0); }

  // Members are destroyed after the destructor's body has run, so the kernel stops while the
  // folder that holds its ini file is still there.
  const TestFolder folder;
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
    // The codes are compared as one whole string, so a second match makes it longer and the line
    // is refused, even if the first match is an R9.
    const std::string codes = client_.Search(line);
    const bool is_accepted = codes == "R9" || codes == "R5" || codes == "Q9" || codes == "Q5";
    if (!is_accepted) return "refused " + codes;
    return Line(datafiles::WithChosenMembers(*client_.Ask<UFEngineResult>().data));
  }

  // Whether the search finds something. Then the text is there once, in the address or beside it,
  // and an address without it is not sure.
  bool Keeps(const std::string& text, const std::string& line) const {
    const std::string codes = client_.Search(line);
    if (codes.find_first_of("RQ") != 0) return false;
    const std::string lines = client_.Lines(), all = lines + "|" + client_.Unused();
    // The address lines come first in the joined text, so an offset below lines.size() means that
    // the text landed in the address, and a higher one that it was left over. The second search
    // starts one character further on and must find nothing.
    const size_t at = kernel::FindNoCase(all, text);
    EXPECT_TRUE(at != all.npos && kernel::FindNoCase(all, text, at + 1) == all.npos)
        << kernel::ToUtf8(line + " brings " + all);
    EXPECT_TRUE(!codes.ends_with('9') || at < lines.size()) << kernel::ToUtf8(line);
    return true;
  }

 private:
  const search_client::TestClient client_;
  std::shared_ptr<const DDFInstance> settings_;
};

// A house that is known by nothing but its number gets one that no sample has. A French hamlet is
// an address with whatever number.
std::optional<LL2Data> WithLackingNumber(std::string_view map, LL2Data address) {
  using namespace datafiles;
  if (map == "FRX" && address.FindObject(kStreet) == nullptr) return std::nullopt;
  const LL2Object* premises = address.FindObject(kPremise);
  const bool has_only_number = premises != nullptr && premises->levels.size() == 1 &&
                               premises->levels.front().tags.size() == 1 &&
                               address.FindObject(kOrganisation) == nullptr;
  LL2Tag* number = LL2FindTag(address, {kPremise, 0, 0});
  if (!has_only_number || number == nullptr) return std::nullopt;
  // The address was passed by value, so the caller's own keeps its number.
  number->sTagData = "987";
  return address;
}

class EverySet : public testing::TestWithParam<VerifiedSet> {};

TEST_P(EverySet, VerifiesItsAddressesAndNoOthers) {
  const KernelOfLibrary kernel;
  setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
  ASSERT_EQ(HKSInit(), 0);
  const auto installed = HKSAcquireDataEnvironment();
  const HKDataMap_t& map = *HKHFindDataMap(GetParam().map, installed->maps);
  const HKHDataSet& set = *map.base;
  EXPECT_EQ(HKHAllowsVerification(map),
            std::ranges::count(GetParam().engines, kVerificationEngine) == 1);
  std::unique_ptr<LL2Search> data;
  ASSERT_EQ(LL2Search::Open(set.file.c_str(), set.directory.c_str(), nullptr, &data), 0);

  for (const uint32_t engine : GetParam().engines) {
    const Verifier verifier(set, GetParam().map, engine);
    // Houses that differ only in their number become the same line here: 12 and 14 of one street
    // both turn into 987, which is then searched once.
    std::set<std::string> lacking;
    const auto verify = [&](const LL2Data& address) {
      const std::string line = verifier.Line(address);
      EXPECT_EQ(kernel::ToUtf8(verifier.Verify(line)), kernel::ToUtf8(line)) << "engine " << engine;
      if (const auto other = WithLackingNumber(GetParam().map, address))
        lacking.insert(verifier.Line(*other));
    };
    ASSERT_EQ(ForEachAddress(*data, verify), 0);

    // Without this, a set in which no address qualifies for a changed number would pass, as the
    // loop below would have nothing to check.
    EXPECT_FALSE(lacking.empty());
    for (const std::string& line : lacking) {
      EXPECT_THAT(verifier.Verify(line), testing::StartsWith("refused"))
          << kernel::ToUtf8(line) << ", engine " << engine;
    }
  }
}

// What people write beside the parts of an address, with words of the country.
std::vector<std::string> Additions(const HKHDataSet& set) {
  DDFCreateInstance create{.data = set.settings};
  EXPECT_EQ(DDFDispatch(create), 0);
  DDFGetRecord<settings::Habits> habits{create.instance.get()};
  EXPECT_EQ(DDFDispatch(habits), 0);
  std::vector<std::string> additions = {"J Specimen"};
  const auto add = [&](settings::WordKind kind, const std::string& start, const std::string& end) {
    // A set that has no row for this kind of word simply gets one addition fewer; otherwise the
    // first form of the first such row is used.
    const auto& rows = habits.record->words.Rows();
    const auto row = std::ranges::find(rows, kind, &settings::WordRow::kind);
    if (row != rows.end()) additions.push_back(start + row->forms.front() + end);
  };
  add(settings::WordKind::kCompany, "Widget Trading ", "");
  add(settings::WordKind::kUnit, "", " 976");
  add(settings::WordKind::kFloor, "", " 83");
  return additions;
}

TEST_P(EverySet, LosesNothingThatStandsBesideAnAddress) {
  constexpr size_t kOneOf = 5;  // addresses
  const KernelOfLibrary kernel;
  setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
  ASSERT_EQ(HKSInit(), 0);
  const auto installed = HKSAcquireDataEnvironment();
  const HKHDataSet& set = *HKHFindDataMap(GetParam().map, installed->maps)->base;
  std::unique_ptr<LL2Search> data;
  ASSERT_EQ(LL2Search::Open(set.file.c_str(), set.directory.c_str(), nullptr, &data), 0);

  const Verifier verifier(set, GetParam().map, GetParam().engines.front());
  const std::vector<std::string> additions = Additions(set);
  size_t seen = 0, found = 0;
  const auto verify = [&](const LL2Data& address) {
    // The count is raised after the comparison, so the addresses 0, 5, 10 and so on are tried, and
    // even a tiny set has its first one tested.
    if (seen++ % kOneOf != 0) return;
    const std::string line = verifier.Line(address);
    for (const std::string& addition : additions) {
      // Goes through the start of the line and then each comma. "12 High Street, Anytown" gives "J
      // Specimen, 12 High Street, Anytown" at 0 and "12 High Street, J Specimen, Anytown" at 14.
      // Nothing is added behind the last part.
      for (size_t place = 0; place != line.npos; place = line.find(',', place + 1)) {
        std::string typed = line;
        typed.insert(place, place == 0 ? addition + ", " : ", " + addition);
        found += verifier.Keeps(addition, typed);
      }
    }
  };
  ASSERT_EQ(ForEachAddress(*data, verify), 0);
  // Keeps returns false without checking anything when the search finds nothing, so at least one
  // hit is needed for the test to mean something.
  EXPECT_GT(found, 0u);
}

const VerifiedSet kSets[] = {
    {"AUE", {kBatchEngine}},
    {"AUG"},
    {"AUS"},
    {"CAN", {kVerificationEngine}},
    {"DEU"},
    {"DNK"},
    {"ESP", {kBatchEngine}},
    {"FRX"},
    {"GBA", {kBatchEngine}},
    {"GBR"},
    {"IRL", {kBatchEngine}},
    {"LPG"},
    {"LUX"},
    {"NLD"},
    {"NZG", {kBatchEngine}},
    {"NZL"},
    {"SGF"},
    {"SGP", {kBatchEngine}},
    {"USA", {kVerificationEngine}},
    {"WLS"},
};
// The map serves as the test's name, so it must be unique in kSets and made of letters, digits or
// underscores.
INSTANTIATE_TEST_SUITE_P(Samples, EverySet, testing::ValuesIn(kSets),
                         [](const auto& set) { return std::string(set.param.map); });

}  // namespace
}  // namespace catalogue
