// Verification behind the framework's door, with its servers in this process and behind TCP.
#include "engine/catalogue/everything.h"
#include "engine/framework/testing/test_search.h"
#include "engine/transport/testing/test_port.h"
#include "engine/transport/transport.h"

namespace framework {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Types addresses into a TestSearch and checks the matches and the address that come back, with
// the same expectations for both ways of reaching the servers. The parameter picks the way: false
// uses the local address, true opens an end point on a test port and registers the servers there.
// Serve does this while the fixture is being constructed, so a test only has to select a map and
// an engine before it searches.
class Verification : public testing::TestWithParam<bool> {
 protected:
  Verification() : search({.map = "", .catalogue = &catalogue::Everything(), .server = Serve()}) {}

  std::string Serve() {
    if (!GetParam()) return "KXLOCAL:";
    setenv("KXWSERVE", ZEL_SAMPLE_DATA, 0);
    COMOpenEndPoint open{.address = port.Address()};
    EXPECT_EQ(COMDispatch(open), 0);
    servers = std::move(open.end_point);
    EXPECT_EQ(UFRegisterServers(catalogue::Everything(), *servers), 0);
    return open.address;
  }

  const TestKernel kernel;
  const TestPort port;
  // Must stay declared before search, whose initialiser calls Serve, which assigns this member and
  // reads port.
  transport::OwnedEndPoint servers;
  TestSearch search;
};

TEST_P(Verification, InBatchAlwaysHasOneMatch) {
  search.Select("GBR", kBatchEngine);
  EXPECT_THAT(search.Search("12 high st, anytown ab12cd"),
              ElementsAre("Match type 'R', confidence '9'"));
  EXPECT_EQ(search.Address(), "12 High Street|Anytown|AB1 2CD");
  EXPECT_THAT(search.Search(" , - "), ElementsAre(HasSubstr("'B'")));
  EXPECT_THAT(search.Search("Nowhere"), ElementsAre(HasSubstr("'K'")));
}

TEST_P(Verification, LetsAPersonChoose) {
  search.Select("GBR", kVerificationEngine);
  search.Search("12 high st, anytown ab12cd");
  EXPECT_NE(search.count.hints & hint::kFirstVerifyLevel, 0u);
  EXPECT_EQ(search.Address(), "12 High Street|Anytown|AB1 2CD");

  // Pill is one letter away from both Mill and Hill, so both are offered.
  EXPECT_THAT(search.Search("5 Pill Lane, Anytown"),
              testing::UnorderedElementsAre(HasSubstr("Mill Lane"), HasSubstr("Hill Lane")));
  EXPECT_THAT(search.Address(search.IndexOf("Mill")), testing::StartsWith("5 Mill Lane|Anytown"));
}

INSTANTIATE_TEST_SUITE_P(OverTcp, Verification, testing::Bool());

}  // namespace
}  // namespace framework
