// Client and server of extra data with the sample installation, in process and over TCP.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/datafiles/requests.h"
#include "engine/datafiles/scan.h"
#include "engine/format/addenza/addenza_client.h"
#include "engine/format/addenza/addenza_server.h"
#include "engine/transport/housekeeping/housekeeping_client.h"
#include "engine/transport/housekeeping/housekeeping_server.h"
#include "engine/transport/transport_fixture.h"

namespace {

using testing::ElementsAre;

// TCP servers work in threads of their own.
class ExtraDataThreads : public transport::TransportTest,
                         public testing::WithParamInterface<const char*> {
 protected:
  ExtraDataThreads()
      : TransportTest(GetParam() == std::string("KXTCPIP") ? transport::TcpAddress()
                                                           : "KXLOCAL:test") {}

  void SetUp() override {
    setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
    Open({.in_callers_thread = GetParam() == std::string("KXLOCAL")});
    ASSERT_EQ(HKGInit(*end_point_), 0);
    ASSERT_EQ(DS2RegisterServer(*end_point_), 0);
    connection_ = Connect();
    HKCCreateClient housekeeping{.connection = connection_.get()};
    ASSERT_EQ(HKCDispatch(housekeeping), 0);
    HKCGetDataDetails installed{.client = housekeeping.client.get()};
    ASSERT_EQ(HKCDispatch(installed), 0);
    installed_ = installed.details;
    DC2CreateClient create{.connection = connection_.get()};
    ASSERT_EQ(DC2Dispatch(create), 0);
    client_ = create.client;
  }

  std::unique_ptr<AddenzaSets> CreateSets(const char* map) {
    std::unique_ptr<AddenzaSets> sets;
    EXPECT_EQ(client_->CreateSets(*HKHFindDataMap(map, installed_->maps), "044", &sets), 0);
    return sets;
  }

  std::shared_ptr<const HKCDataDetails> installed_;
  transport::OwnedConnection connection_;
  std::shared_ptr<AddenzaClient> client_;
};
INSTANTIATE_TEST_SUITE_P(Over, ExtraDataThreads, testing::Values("KXLOCAL", "KXTCPIP"),
                         [](const auto& transport) { return std::string(transport.param); });

// The only address that fits the text.
UFElementData FindAddress(std::string_view text, const char* additional = nullptr) {
  std::unique_ptr<LL2Search> search;
  EXPECT_EQ(LL2Search::Open("GBR", ZEL_SAMPLE_DATA, nullptr, &search), 0);
  if (additional != nullptr) {
    EXPECT_EQ(search->AddSet(additional, ZEL_SAMPLE_DATA), 0);
  }
  std::vector<UFElementData> found;
  LL2ScanRequest scan{
      .search = search.get(), .kind = datafiles::ScanKind::kAddresses, .text = text};
  scan.callback = [&](const LL2ScanHit& hit) {
    found.push_back(*hit.data);
    return 0;
  };
  EXPECT_EQ(LL2Dispatch(scan), 0);
  EXPECT_EQ(found.size(), 1U) << text;
  return found.at(0);
}

// The values of each set, "532100 181200", or its status.
std::vector<std::string> LookUp(AddenzaSets& sets, const UFElementData& data) {
  LL2DataRef reference;
  LL2BuildDataRef(data, reference);
  const AddenzaLookupKey key{.data = &data, .reference = &reference};
  std::span<const AddenzaSetResult> results;
  EXPECT_EQ(sets.Lookup({&key, 1}, false, &results), 0);
  std::vector<std::string> texts;
  for (const AddenzaSetResult& result : results) {
    std::string& text = texts.emplace_back(result.set->code + ":");
    if (result.status != 0) text += " " + std::to_string(result.status);
    for (const AddenzaResultLine& line : result.lines) {
      for (const AddenzaFieldValue& value : line.values) text += " " + value.text;
    }
  }
  return texts;
}

TEST_P(ExtraDataThreads, ComesFromTheServerAndFromBuiltInSets) {
  auto sets = CreateSets("GBR");
  std::vector<std::string> codes;
  for (const AddenzaSetDef& set : sets->Definitions()) codes.push_back(set.code);
  EXPECT_THAT(codes, ElementsAre("GBRGRD", "GBRGMN", "GBREMN", "GBRPSE", "GBRBAR", "GBRQAL"));

  for (const char* code : {"GBRGRD", "GBRQAL", "GBRGMN"}) ASSERT_EQ(sets->Open(code), 0);
  EXPECT_THAT(LookUp(*sets, FindAddress("6 high street anytown")),
              ElementsAre("GBRQAL: 0 0", "GBRGRD: 0532100 0181200 TQ3210081200", "GBRGMN: -2302"));
  EXPECT_THAT(LookUp(*sets, FindAddress("7 station road anytown")),
              ElementsAre("GBRQAL: 0 0", "GBRGRD: -2302", "GBRGMN: 4217700301"));
  ASSERT_EQ(sets->List(), 0);
  ASSERT_EQ(sets->Close("GBRGRD"), 0);
  EXPECT_THAT(LookUp(*sets, FindAddress("12a station road")),
              ElementsAre("GBRQAL: 0 0", "GBRGMN: 4217700303"));
}

TEST_P(ExtraDataThreads, PassesOnWhatTheEnginesFound) {
  auto sets = CreateSets("GBS");
  ASSERT_EQ(sets->Open("GBRMPS"), 0);
  UFElementData data = FindAddress("alex sample 12 high street anytown", "GBRMPS");
  EXPECT_THAT(LookUp(*sets, data), ElementsAre("GBRMPS: "));
  UFAddElement(data, {datafiles::kFinding, 1, 0}, "GBRMPS");
  UFAddElement(data, {datafiles::kFinding, 1, 1}, "Y");
  EXPECT_THAT(LookUp(*sets, data), ElementsAre("GBRMPS: Y"));
}

}  // namespace
