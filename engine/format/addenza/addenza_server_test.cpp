// The server as the client sees it, and as a peer does that writes its own bytes; both in process
// and over TCP.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <thread>

#include "engine/format/addenza/addenza_client.h"
#include "engine/format/addenza/testing/test_addenza_server.h"
#include "engine/format/addenza/testing/test_builtin_set.h"
#include "engine/transport/housekeeping/housekeeping_client.h"
#include "engine/transport/testing/transport_fixture.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Pieces of messages, made without the code that is tested.
std::string Word(uint32_t number) {
  return {static_cast<char>(number & 0xFF), static_cast<char>(number >> 8 & 0xFF)};
}
std::string Long(uint32_t number) { return Word(number) + Word(number >> 16); }
std::string Text(std::string text) { return text += '\0'; }

class AddenzaServerThreads : public testing::TestWithParam<const char*> {
 protected:
  std::shared_ptr<const HKCDataDetails> Installed() {
    HKCCreateClient housekeeping{.connection = connection_.get()};
    EXPECT_EQ(HKCDispatch(housekeeping), 0);
    HKCGetDataDetails installed{.client = housekeeping.client.get()};
    EXPECT_EQ(HKCDispatch(installed), 0);
    return installed.details;
  }
  std::unique_ptr<AddenzaSets> CreateSets(COMConnection& connection, const char* map) const {
    DC2CreateClient create{.connection = &connection};
    EXPECT_EQ(DC2Dispatch(create), 0);
    std::unique_ptr<AddenzaSets> sets;
    EXPECT_EQ(create.client->CreateSets(*HKHFindDataMap(map, installed_->maps), "044", &sets), 0);
    return sets;
  }

  // The reply is left in reply_.
  KXStatus Ask(uint32_t code, const std::string& request = {}, uint32_t parameter = 1) {
    reply_.clear();
    return COMDispatch(COMTransact{.connection = connection_.get(),
                                   .code = code,
                                   .parameter = parameter,
                                   .bytes = transport::Bytes(request),
                                   .reply = [&](COMConnection&, const COMMessage& reply) {
                                     EXPECT_EQ(reply.code, code + 50);
                                     reply_ = transport::Text(reply);
                                     return 0;
                                   }});
  }

  const TestAddenzaServer server_{GetParam() == std::string("KXTCPIP") ? transport::TcpAddress()
                                                                       : "KXLOCAL:"};
  const transport::OwnedConnection connection_ = server_.Connect();
  const std::shared_ptr<const HKCDataDetails> installed_ = Installed();
  const std::string british_ = Text("GBR") + Text("044");
  std::string reply_;
};
INSTANTIATE_TEST_SUITE_P(Over, AddenzaServerThreads, testing::Values("KXLOCAL", "KXTCPIP"),
                         [](const auto& transport) { return std::string(transport.param); });

std::string At(AddenzaSets& sets, uint32_t position, bool suppression = false) {
  const AddenzaLookupKey key{.positions = {&position, 1}};
  return LookUp(sets, key, suppression);
}

TEST_P(AddenzaServerThreads, GivesTheValuesOfAPosition) {
  const auto sets = CreateSets(*connection_, "GBR");
  // GBRTEL is there, but brings no built-in set; GBRGRD cannot be read.
  EXPECT_THAT(Codes(sets->Definitions()), ElementsAre("GBRDEM", "GBRPSE", "GBRBAR", "GBRQAL"));
  EXPECT_THAT(server_.installation.kernel.Log(), HasSubstr("gbrgrd"));

  for (const char* code : {"GBRDEM", "GBRPSE"}) ASSERT_EQ(sets->Open(code), 0);
  EXPECT_EQ(At(*sets, 100), "GBRDEM=007,Rural,20260601");
  EXPECT_EQ(At(*sets, 250), "GBRDEM=128,Urban,|009,None,19991231");
  for (uint32_t nothing : {101U, 300U, 999U}) EXPECT_EQ(At(*sets, nothing), "GBRDEM=-2302");

  // Listing neither loses nor closes an open set, and a closed one can be opened again.
  ASSERT_EQ(sets->List(), 0);
  EXPECT_EQ(At(*sets, 100), "GBRDEM=007,Rural,20260601");
  ASSERT_EQ(sets->Close("gbrdem"), 0);
  EXPECT_EQ(At(*sets, 100), "");
  EXPECT_EQ(At(*sets, 100, true), "GBRSUP=007,Rural,20260601");
  ASSERT_EQ(sets->Open("gbrdem"), 0);
  EXPECT_EQ(At(*sets, 100), "GBRDEM=007,Rural,20260601");
}

TEST_P(AddenzaServerThreads, OffersTheSetsOfAdditionalDataThatTheMapHas) {
  EXPECT_THAT(Codes(CreateSets(*connection_, "GBN")->Definitions()),
              ElementsAre("GBRDEM", "GBRPSE", "GBRPRF", "GBRBAR", "GBRQAL", "GBRMPS"));
  EXPECT_THAT(Codes(CreateSets(*connection_, "LPG")->Definitions()),
              ElementsAre("GBRDEM", "GBRPSE", "GBRBAR", "GBRQAL"));
}

TEST_P(AddenzaServerThreads, KeepsTheOpenSetsOfClientsApart) {
  std::array<std::thread, 4> threads;
  for (std::thread& thread : threads) {
    thread = std::thread([&] {
      KXThreadAttachment attachment;
      const auto connection = server_.Connect();
      const auto sets = CreateSets(*connection, "GBR");
      for (int round = 0; round < 20; ++round) {
        EXPECT_EQ(sets->Open("GBRDEM"), 0);
        EXPECT_EQ(At(*sets, 100), "GBRDEM=007,Rural,20260601");
        EXPECT_EQ(sets->Close("GBRDEM"), 0);
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
}

TEST_P(AddenzaServerThreads, DescribesSetsByTheirFilesAndTheSettings) {
  const auto set = [](const char* code, const char* description, const char* data_set,
                      const char* key, uint32_t fields) {
    return Text(code) + Text(description) + Text(data_set) + Text(key) + Long(fields);
  };
  const auto field = [](const char* name, const char* description, uint32_t length, uint32_t flags,
                        const char* format, bool settings_only = false, const char* group = "") {
    return Text(name) + Text(description) + Long(length) + Long(flags) + Text(format) +
           Word(settings_only) + Text(group);
  };
  const std::string list =
      Long(4) + set("GBRDEM", "Demo set", "GBRDEM", "", 3) +
      field("Units", "Homes", 3, 0, "", false, "Size") + field("Area", "Kind", 10, 0, "") +
      field("Built", "Finished", 8, 0x1000000, "dd/mm/yyyy") +
      set("GBRPSE", "United Kingdom sample", "GBRPSE", "GBR", 0) +
      set("GBRPRF", "Wishes", "GBRPRF", "", 1) + field("Units", "Homes", 3, 0x4000000, "") +
      set("GBRSRC", "Source", "", "NYB", 1) + field("ENG", "Engine", 20, 2, "x", true);
  ASSERT_EQ(Ask(1608, british_), 0);
  EXPECT_EQ(reply_, list);
  ASSERT_EQ(Ask(1602, british_), 0);
  ASSERT_EQ(Ask(1604, Long(0)), 0);
  EXPECT_EQ(reply_, list);
}

TEST_P(AddenzaServerThreads, UnderstandsLookupsOfEveryAge) {
  ASSERT_EQ(Ask(1601), 0);
  ASSERT_EQ(Ask(1602, british_), 0);
  ASSERT_EQ(Ask(1605, Long(0) + Text("GBRDEM")), 0);
  const std::string head = Long(0) + Long(~0U) + Long(0) + Word(0) + Text("") + Long(0) + Text("");
  const std::string reference =
      Text("") + Long(0) + Text("") + Word(1) + Word(0) + Long(~0U) + Long(1000) + Long(100);
  std::string too_many;
  for (uint32_t position = 2000; position < 2100; ++position) too_many += Long(position);
  const std::pair<uint32_t, std::string> requests[] = {
      {3, Word(1) + Long(100) + Long(0) + Text("")},
      {3, Word(0) + Word(1) + reference + Long(0) + Word(0) + Text("PMB 1") + Text("#2")},
      {3, Word(0) + Word(1) + reference + too_many + Long(0) + Word(0) + Text("")},
      {2, Word(0) + Word(2) + reference + Long(0) + reference + Long(0) + Text("")},
      {1, Word(0) + reference},
  };
  for (const auto& [parameter, key] : requests) {
    ASSERT_EQ(Ask(1607, head + key, parameter), 0) << parameter;
    EXPECT_EQ(reply_, Long(1) + Text("GBRDEM") + Long(0) + Long(1) + Long(3) + Text("Units") +
                          Text("007") + Long(0) + Text("Area") + Text("Rural") + Long(0) +
                          Text("Built") + Text("20260601") + Long(0) + Long(0));
  }
  EXPECT_EQ(Ask(1607, head + Word(0) + Word(0xFFFF) + reference, 3), -2460);
  EXPECT_EQ(Ask(1607, head + Word(0) + Word(1) + reference, 3), -2460);
  EXPECT_EQ(Ask(1607, Long(1) + head.substr(4) + requests[0].second, 3), -2905);
}

TEST_P(AddenzaServerThreads, RefusesWhatItDoesNotHaveAndGoesOn) {
  struct Step {
    uint32_t code;
    std::string request;
    KXStatus status;
    std::string reply = {};
  };
  const Step steps[] = {
      {1602, british_, transport::kServerOutOfMemory},  // before 1601
      {1609, "", transport::kUnknownMessage},
      {1601, "", 0},
      {1602, Text("NONE") + Text("044"), -2906},
      {1602, Text("GBR") + "044", -2460},
      {1602, british_, 0, Long(0)},
      {1602, british_, 0, Long(1)},
      {1603, Long(2), -2905},
      {1603, Word(0), -2460},
      {1603, Long(0), 0},
      {1603, Long(0), -2905},
      {1604, Long(0), -2905},
      {1602, british_, 0, Long(0)},
      {1605, Long(1) + Text("GBRSUP"), -2906},
      {1605, Long(1) + Text("GBRDEM"), 0},
      {1605, Long(1) + Text("GBRDEM"), -2305},
      {1605, Long(0) + Text("GBRDEM"), 0},
      {1606, Long(1) + Text("OTHER"), 0},
      {1605, Long(1) + Text("GBRDEM"), -2305},
      {1606, Long(1) + Text("gbrdem"), 0},
      {1605, Long(1) + Text("GBRDEM"), 0},
  };
  for (const Step& step : steps) {
    EXPECT_EQ(Ask(step.code, step.request), step.status) << "step " << &step - steps;
    EXPECT_EQ(reply_, step.reply) << "step " << &step - steps;
  }
}

}  // namespace
