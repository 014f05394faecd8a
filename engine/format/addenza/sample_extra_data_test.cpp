// Client and server of extra data with the sample installation, in process and over TCP.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/format/addenza/addenza_client.h"
#include "engine/format/addenza/addenza_server.h"
#include "engine/format/addenza/testing/test_builtin_set.h"
#include "engine/format/addenza/testing/test_sample_address.h"
#include "engine/transport/housekeeping/housekeeping_client.h"
#include "engine/transport/housekeeping/housekeeping_server.h"
#include "engine/transport/testing/transport_fixture.h"

namespace {

using testing::ElementsAre;

// TCP servers work in threads of their own.
class ExtraDataThreads : public transport::TransportTest,
                         public testing::WithParamInterface<const char*> {
 protected:
  // GetParam gives a const char*, so it is made a std::string to compare characters and not
  // pointers.
  ExtraDataThreads()
      : TransportTest(GetParam() == std::string("KXTCPIP") ? transport::TcpAddress()
                                                           : "KXLOCAL:test") {}

  void SetUp() override {
    // Set before the first server is initialised, so that whatever reads the environment on
    // starting finds the sample data.
    setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
    Open({.in_callers_thread = GetParam() == std::string("KXLOCAL")});
    ASSERT_EQ(HKGInit(*end_point_), 0);
    ASSERT_EQ(DS2RegisterServer(*end_point_), 0);
    connection_ = Connect();
    HKCCreateClient housekeeping{.connection = connection_.get()};
    ASSERT_EQ(HKCDispatch(housekeeping), 0);
    HKCGetDataDetails installed{.client = housekeeping.client.get()};
    ASSERT_EQ(HKCDispatch(installed), 0);
    // The details are shared, so the data maps stay valid after the housekeeping client, a local
    // of this method, has ended.
    installed_ = installed.details;
    DC2CreateClient create{.connection = connection_.get()};
    ASSERT_EQ(DC2Dispatch(create), 0);
    client_ = create.client;
  }

  // The map must be installed, as the result of the search is dereferenced at once. A function
  // with a result cannot use ASSERT, so a failure is noted by EXPECT and the test goes on with
  // what it got.
  std::unique_ptr<AddenzaSets> CreateSets(const char* map) {
    std::unique_ptr<AddenzaSets> sets;
    EXPECT_EQ(client_->CreateSets(*HKHFindDataMap(map, installed_->maps), "044", &sets), 0);
    return sets;
  }

  std::shared_ptr<const HKCDataDetails> installed_;
  // Declared before the client that uses it: members end in reverse order, so the client goes
  // first and the connection after it.
  transport::OwnedConnection connection_;
  std::shared_ptr<AddenzaClient> client_;
};
INSTANTIATE_TEST_SUITE_P(Over, ExtraDataThreads, testing::Values("KXLOCAL", "KXTCPIP"),
                         [](const auto& transport) { return std::string(transport.param); });

TEST_P(ExtraDataThreads, ComesFromTheServerAndFromBuiltInSets) {
  auto sets = CreateSets("GBR");
  EXPECT_THAT(Codes(sets->Definitions()),
              ElementsAre("GBRGRD", "GBRGMN", "GBREMN", "GBRPSE", "GBRBAR", "GBRQAL"));

  for (const char* code : {"GBRGRD", "GBRQAL", "GBRGMN"}) ASSERT_EQ(sets->Open(code), 0);
  // A set that finds nothing stays in the answer as -2302 and does not spoil the others. The order
  // is not that of opening: GBRGRD was opened first, yet GBRQAL leads.
  EXPECT_EQ(LookUp(*sets, FindAddress("6 high street anytown")),
            "GBRQAL=0,0; GBRGRD=0532100,0181200,TQ3210081200,0532100,0181200; GBRGMN=-2302");
  EXPECT_EQ(LookUp(*sets, FindAddress("7 station road anytown")),
            "GBRQAL=0,0; GBRGRD=-2302; GBRGMN=4217700301");
  // A closed set vanishes from later answers, while the two others stay open.
  ASSERT_EQ(sets->Close("GBRGRD"), 0);
  EXPECT_EQ(LookUp(*sets, FindAddress("12a station road")), "GBRQAL=0,0; GBRGMN=4217700303");
}

TEST_P(ExtraDataThreads, IsWorkedOutFromAddressesAsTheDataGiveThem) {
  const struct {
    const char *map, *base, *additional, *text, *set, *values;
  } cases[] = {
      {"GBR", "GBR", nullptr, "6 high street anytown", "GBRBAR", "AB12CD1DM"},
      {"GBR", "GBR", nullptr, "7 station road anytown", "GBRBAR", "AB13EF1AC"},
      {"GBN", "GBR", "GBRNAM", "sam miller mill house", "GBRQAL", "0,0"},
      {"GBN", "GBR", "GBRNAM", "john specimen station road", "GBRQAL", "3,0"},
      {"GBN", "GBR", "GBRNAM", "morag fisher harbour road", "GBRQAL", "5,0"},
      {"GBS", "GBR", "GBRNYB", "70 meadow way", "GBRNYB", "YES"},
      {"GBS", "GBR", "GBRNYB", "22 meadow way", "GBRNYB", ""},
      // The numbers of local data are no delivery point suffixes.
      {"LPN", "LPG", nullptr, "bandstand", "GBRBAR", ""},
      {"NLD", "NLD", nullptr, "19 hs hoofdstraat", "NLDBAR", "9999XA19Xhs"},
      {"NLD", "NLD", nullptr, "7 dijkweg", "NLDBAR", "9998ZA7"},
      {"SGF", "SGF", nullptr, "35 contoh avenue", "SGFBAR", "9900357"},
      {"USA", "USA", nullptr, "118 main st 12395", "USABAR", "123951010189,18,9"},
  };
  // A new AddenzaSets for each row keeps one set open, so the answer is a single code and its
  // values. In the Dutch rows an addition is set off by X: 19 hs gives 9999XA19Xhs, while 7
  // without one gives just 9998ZA7.
  for (const auto& entry : cases) {
    auto sets = CreateSets(entry.map);
    ASSERT_EQ(sets->Open(entry.set), 0);
    EXPECT_EQ(LookUp(*sets, FindAddress(entry.text, entry.base, entry.additional)),
              std::string(entry.set) + "=" + entry.values)
        << entry.text;
  }

  // The house's own identifier, 40000925, not that of its street or locality.
  auto sets = CreateSets("AUS");
  ASSERT_EQ(sets->Open("AUSBAR"), 0);
  EXPECT_THAT(LookUp(*sets, FindAddress("9 station road north", "AUS")),
              testing::StartsWith("AUSBAR=1301011100000000300212331210121033213,"));
}

TEST_P(ExtraDataThreads, PassesOnWhatTheEnginesFound) {
  auto sets = CreateSets("GBS");
  ASSERT_EQ(sets->Open("GBRMPS"), 0);
  UFElementData data = FindAddress("alex sample 12 high street anytown", "GBR", "GBRMPS");
  EXPECT_EQ(LookUp(*sets, data), "GBRMPS=");
  // The finding is a pair of elements under the number 1: the set's code at 0, its value at 1.
  // Before they are added, the same address gives an empty value and not an error.
  UFAddElement(data, {datafiles::kFinding, 1, 0}, "GBRMPS");
  UFAddElement(data, {datafiles::kFinding, 1, 1}, "Y");
  EXPECT_EQ(LookUp(*sets, data), "GBRMPS=Y");
}

}  // namespace
