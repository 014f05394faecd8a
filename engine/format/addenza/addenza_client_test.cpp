// The client against a server that the test scripts. What both make of real data is tested in
// addenza_server_test.cpp.
#include "engine/format/addenza/addenza_client.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/format/addenza/addenza_wire.h"
#include "engine/format/addenza/testing/test_builtin_set.h"
#include "engine/format/testing/test_address.h"
#include "engine/settings/testing/test_settings.h"
#include "engine/transport/testing/transport_fixture.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class AddenzaClientTest : public transport::TransportTest {
 protected:
  void SetUp() override {
    Open({.in_callers_thread = true});
    ASSERT_EQ(Register(1601, 1700,
                       [this](auto& client, auto& message) { return Serve(client, message); }),
              0);
    connection_ = Connect();
    base_.kind = HKHDataSet::kBase;
    base_.name = base_.section = "GBR";
    for (HKHDataSet* set : {&grid_, &mail_served_}) {
      set->kind = HKHDataSet::kAddenza;
      base_.addenza.push_back(set);
    }
    grid_.name = "GBRGRD";
    mail_served_.name = "GBRMPS";
    mail_.kind = HKHDataSet::kAdditional;
    mail_.name = mail_.section = "GBRMPS";
    map_ = {.name = "GBR", .base = &base_, .additional = {&mail_}};
    sets_ = {{.code = "GBRGRD", .fields = {{.name = "EASTING"}, {.name = "NORTHING"}}},
             {.code = "OTHER"}};
  }

  KXStatus Serve(COMConnection& client, const COMMessage& message) {
    messages_.push_back(message.code);
    if (message.code == failing_) return -2303;
    ByteWriter reply;
    ByteReader in(message.bytes);
    switch (message.code) {
      case DC2Transaction::kCreate:
        reply.U32(7);
        break;
      case DC2Transaction::kList:
      case DC2Transaction::kInternalList:
        addenza::WriteSetList(sets_, reply);
        break;
      case DC2Transaction::kLookup:
        lookup_ = {};
        EXPECT_TRUE(addenza::ReadLookup(in, message.parameter, &lookup_));
        addenza::WriteResults(results_, reply);
        break;
      default:
        return 0;
    }
    return COMDispatch(COMReply{.connection = &client,
                                .code = message.code + DC2Transaction::kReply,
                                .bytes = reply.View().first(reply.Size() - cut_)});
  }

  std::unique_ptr<AddenzaSets> CreateSets(std::shared_ptr<const DDFInstance> settings = {}) {
    DC2CreateClient create{.connection = connection_.get(), .settings = std::move(settings)};
    EXPECT_EQ(DC2Dispatch(create), 0);
    std::unique_ptr<AddenzaSets> sets;
    EXPECT_EQ(create.client->CreateSets(map_, "044", &sets), 0);
    messages_.clear();
    return sets;
  }

  HKHDataSet base_, grid_, mail_served_, mail_;
  HKDataMap_t map_;
  transport::OwnedConnection connection_;

  // What the server says, and what it was told.
  std::vector<AddenzaSetDef> sets_;
  std::vector<AddenzaSetResult> results_;
  uint32_t failing_ = 0;  // code of the message that it cannot serve
  size_t cut_ = 0;        // bytes missing from the end of its replies
  std::vector<uint32_t> messages_;
  addenza::LookupMessage lookup_;
};

TEST_F(AddenzaClientTest, OffersSetsOfTheServerThenBuiltInOnesThenThoseOfSettings) {
  const auto settings = settings::OpenSettings(R"([GBR]
ObjDPSetCode=GBRHHD
ObjDPSetName=Household
ObjDPFieldCount=2
ObjDPField1=CODE:PEOPLE
+LEVEL:1
+TAG:2
ObjDPField2=CODE:AGAIN
+LEVEL:1
+TAG:2
[GBRMPS]
)");
  auto sets = CreateSets(settings);
  // The data map has no data of the server's second set.
  std::vector<std::string> codes = Codes(sets->Definitions());
  EXPECT_THAT(codes, ElementsAre("GBRGRD", "GBRBAR", "GBRQAL", "GBRMPS", "GBRHHD"));

  ASSERT_EQ(sets->Open("GBRHHD"), 0);
  EXPECT_EQ(LookUp(*sets, format::TestAddress("D12=3; D11=1")), "GBRHHD=3,3");
  EXPECT_THAT(messages_, IsEmpty());

  std::vector<AddenzaSetDef> described;
  DC2CreateClient create{.connection = connection_.get(), .settings = settings};
  ASSERT_EQ(DC2Dispatch(create), 0);
  ASSERT_EQ(create.client->DescribeSets(map_, "044", &described), 0);
  EXPECT_EQ(Codes(described), codes);
}

TEST_F(AddenzaClientTest, AsksTheServerOnlyForItsOwnSets) {
  auto sets = CreateSets();
  ASSERT_EQ(sets->Open("GBRMPS"), 0);
  const UFElementData data =
      format::TestAddress("U11=PMB 12; U21=near the church; E11=GBRMPS; E12=Y; P11=2 pos=9");
  EXPECT_EQ(LookUp(*sets, data), "GBRMPS=Y");
  EXPECT_THAT(messages_, IsEmpty());

  results_ = {{.set = &sets_[0],
               .lines = {{.values = {{&sets_[0].fields[1], "181200"}, {nullptr, "new"}}}}}};
  ASSERT_EQ(sets->Open("gbrgrd"), 0);
  ASSERT_EQ(sets->Open("GBRGRD"), 0);
  EXPECT_EQ(LookUp(*sets, data), "GBRMPS=Y; GBRGRD=181200,new");
  EXPECT_THAT(messages_, ElementsAre(DC2Transaction::kOpen, DC2Transaction::kLookup));
  EXPECT_EQ(lookup_.handle, 7U);
  EXPECT_EQ(lookup_.open_sets, "GBRMPS,GBRGRD");
  EXPECT_EQ(lookup_.address.references.at(0).positions[0], 9U);
  EXPECT_THAT(lookup_.address.mailboxes, ElementsAre("PMB 12"));

  messages_.clear();
  ASSERT_EQ(sets->Close("GBRGRD"), 0);
  EXPECT_EQ(LookUp(*sets, data), "GBRMPS=Y");
  sets.reset();
  EXPECT_THAT(messages_, ElementsAre(DC2Transaction::kClose, DC2Transaction::kDestroy));
}

TEST_F(AddenzaClientTest, FillsTheGapsInWhatTheServerAnswers) {
  sets_.push_back(
      {.code = "GBRMPS", .fields = {{.name = "Since"}, {.name = "NoMail", .settings_only = true}}});
  const AddenzaSetDef& mail = sets_.back();
  auto sets = CreateSets();
  ASSERT_EQ(sets->Open("GBRMPS"), 0);
  const UFElementData data = format::TestAddress("E11=GBRMPS; E13=Y");
  results_ = {{.set = &mail, .lines = {{.values = {{&mail.fields[0], "2024"}}}}}};
  EXPECT_EQ(LookUp(*sets, data), "GBRMPS=2024,Y");
  results_.clear();
  EXPECT_EQ(LookUp(*sets, data), "");
  EXPECT_THAT(kernel_.Log(), testing::HasSubstr("DC2: Unable to locate addenza server result"));
}

TEST_F(AddenzaClientTest, KeepsSetsOpenThatAreStillThereAfterAList) {
  auto sets = CreateSets();
  for (const char* code : {"GBRGRD", "GBRMPS"}) ASSERT_EQ(sets->Open(code), 0);
  sets_.erase(sets_.begin());
  messages_.clear();
  ASSERT_EQ(sets->List(), 0);
  EXPECT_THAT(messages_, ElementsAre(DC2Transaction::kList, DC2Transaction::kClose));
  EXPECT_FALSE(sets->IsOpen("GBRGRD"));
  EXPECT_TRUE(sets->IsOpen("gbrmps"));
  EXPECT_EQ(LookUp(*sets, format::TestAddress("E11=GBRMPS; E12=Y")), "GBRMPS=Y");
}

TEST_F(AddenzaClientTest, FollowsAnOpenSetThatAListMovesToOrFromTheServer) {
  auto sets = CreateSets();
  ASSERT_EQ(sets->Open("GBRMPS"), 0);
  const UFElementData data = format::TestAddress("E11=GBRMPS; E12=Y");
  sets_.push_back({.code = "GBRMPS", .fields = {{.name = "Since"}}});
  results_ = {{.set = &sets_.back(), .lines = {{.values = {{nullptr, "2024"}}}}}};
  ASSERT_EQ(sets->List(), 0);
  EXPECT_THAT(messages_, ElementsAre(DC2Transaction::kList, DC2Transaction::kOpen));
  EXPECT_EQ(LookUp(*sets, data), "GBRMPS=2024");

  sets_.pop_back();
  messages_.clear();
  ASSERT_EQ(sets->List(), 0);
  EXPECT_EQ(LookUp(*sets, data), "GBRMPS=Y");
  EXPECT_THAT(messages_, ElementsAre(DC2Transaction::kList, DC2Transaction::kClose));
}

TEST_F(AddenzaClientTest, SaysWhichSetsSpeakAgainstAnAddress) {
  auto sets = CreateSets();
  const AddenzaSetDef rural{.code = "CANRDI"};
  results_ = {{.set = &rural, .lines = {{.values = {{nullptr, "A1"}}}}}};
  EXPECT_EQ(LookUp(*sets, format::TestAddress("P11=2"), true), "CANRDI=A1");
  EXPECT_TRUE(lookup_.suppression);
}

TEST_F(AddenzaClientTest, FailsWithoutLosingWhatItKnows) {
  auto sets = CreateSets();
  const UFElementData data = format::TestAddress("P11=2");
  EXPECT_EQ(sets->Open("GBRGRD.EASTING"), -2908);
  EXPECT_EQ(sets->Open("GBRABS"), -2908);
  EXPECT_EQ(sets->Close("GBRGRD"), -2908);
  failing_ = DC2Transaction::kOpen;
  EXPECT_EQ(sets->Open("GBRGRD"), -2303);
  EXPECT_FALSE(sets->IsOpen("GBRGRD"));
  failing_ = DC2Transaction::kList;
  EXPECT_EQ(sets->List(), -2906);
  failing_ = 0;

  ASSERT_EQ(sets->Open("GBRGRD"), 0);
  const AddenzaSetDef unknown{.code = "NEW"};
  results_ = {{.set = &sets_[0]}, {.set = &unknown}};
  EXPECT_EQ(LookUp(*sets, data), "-2908");
  results_.pop_back();
  cut_ = 1;
  EXPECT_EQ(LookUp(*sets, data), "-2906");
  cut_ = 0;
  EXPECT_EQ(LookUp(*sets, data), "GBRGRD=");

  EXPECT_EQ(COMDispatch(COMCloseEndPoint{.end_point = end_point_.get()}), 0);
  EXPECT_EQ(LookUp(*sets, data), std::to_string(transport::kConnectionLost));
}

}  // namespace
