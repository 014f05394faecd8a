#include <gmock/gmock.h>

#include "engine/framework/base/messages.h"
#include "engine/framework/testing/test_search_server.h"
#include "engine/transport/testing/test_port.h"
#include "engine/typing/key_finder/client.h"
#include "engine/typing/key_finder/keyfinder_wire.h"
#include "engine/typing/key_finder/server.h"
#include "kernel/testing/test_hex.h"
#include "kernel/testing/test_kernel.h"

namespace keyfinder {
namespace {

using testing::ElementsAre;

// The deepest element of each match.
std::vector<std::string> Search(KFCInstance& client, std::string_view text, uint16_t flags = 0) {
  KFCSearch search{&client, text, flags};
  EXPECT_EQ(0, KFCDispatch(search));
  KFCGetMatches get{&client};
  EXPECT_EQ(0, KFCDispatch(get));
  std::vector<std::string> texts;
  for (const LL2Data* match : get.matches) {
    const LL2Level& level = match->objects.front().levels.front();
    texts.push_back(level.range.empty() ? level.tags.front().sTagData
                                        : level.range.items[0].psMatch);
  }
  return texts;
}

std::unique_ptr<KFCInstance> Open(framework::TestSearchServer& server, const char* map,
                                  const std::string& settings = {}) {
  EXPECT_EQ(0, server.Select(map));
  KFCCreate create{server.connection.get(), 0, kernel::IniFromText("[KXDefault]\n" + settings)};
  EXPECT_EQ(0, KFCDispatch(create));
  return std::move(create.instance);
}

TEST(KeyFinderEngine, FindsAddressesInProcessAndOverTcp) {
  const TestKernel kernel;
  const TestPort port;
  for (const std::string& address : {std::string("KXLOCAL:"), port.Address()}) {
    framework::TestSearchServer server(address);
    ASSERT_EQ(0, KFSRegister(*server.end_point));
    std::unique_ptr<KFCInstance> client = Open(server, "GBR");
    EXPECT_THAT(Search(*client, "01632960040"), ElementsAre("Sample Bakery"));
    EXPECT_THAT(Search(*client, "01632960012"), ElementsAre("Sample Bakery", "12"));
    KFCFreeMatches forget{client.get()};
    ASSERT_EQ(0, KFCDispatch(forget));
    EXPECT_THAT(Search(*client, "01632960107", kAnyReturnKind),
                ElementsAre("7", "GBRTPS", "GBRFPS"));
    EXPECT_EQ(3u, Search(*client, "0").size()) << "nothing of the search before comes again";

    client = Open(server, "GBN", "ExpandKeyfinderResults=Yes\n");
    EXPECT_THAT(Search(*client, "01632960012"),
                ElementsAre("12", testing::AnyOf("Alex", "Sample")));
    KFCAvailability sets{server.connection.get()};
    EXPECT_EQ(0, KFCDispatch(sets));
    EXPECT_EQ(3u, sets.count);

    client = Open(server, "USA");
    EXPECT_THAT(Search(*client, "01632960040"), testing::IsEmpty());
    EXPECT_EQ(0, KFCDispatch(sets));
    EXPECT_EQ(0u, sets.count);
  }
}

TEST(KeyFinderEngine, RefusesWhatItCannotServe) {
  const TestKernel kernel;
  framework::TestSearchServer server;
  ASSERT_EQ(0, KFSRegister(*server.end_point));
  auto send = [&](uint32_t code, std::string_view hex, uint32_t version = kMessageVersion) {
    return server.Send(code, FromHex(hex), version);
  };
  EXPECT_EQ(-8800, send(KFSSearchRequest, "0000 3100"));
  EXPECT_EQ(framework::kNoServerGlue, send(KFSInitRequest, "00000000"));
  ASSERT_EQ(0, server.Select("GBR"));
  EXPECT_EQ(transport::kMalformedMessage, send(KFSInitRequest, "0000"));
  ASSERT_EQ(0, send(KFSInitRequest, "00000000"));
  EXPECT_EQ(transport::kMalformedMessage, send(KFSSearchRequest, "0000 31"));
  EXPECT_EQ(transport::kVersionNotSupported, send(KFSSearchRequest, "0000 3100", 2));
  EXPECT_EQ(transport::kUnknownMessage, send(3404, ""));

  std::vector<LL2Data> matches;
  EXPECT_EQ(transport::kMalformedMessage, KFCReadMatches(FromHex("ffffffff 00"), matches));
}

TEST(KeyFinderEngine, CutsMatchesIntoChunksByNumberSubIndexAndSize) {
  LL2Data match;
  LL2AddAddressElement(match, 1, {datafiles::kPremise, 0, 0}, "12");
  std::vector<KFSReturnItem> items(600, {kReturnsAddress, &match, true, 1, 0});
  items.back().sub_index = 1;
  auto counts = [&](size_t room) {
    std::vector<size_t> found;
    std::vector<LL2Data> received;
    ByteWriter chunk;
    for (std::span<const KFSReturnItem> rest = items; !rest.empty();
         rest = rest.subspan(found.back())) {
      found.push_back(WriteMatchChunk(rest, room, chunk));
      EXPECT_LE(chunk.Size(), room);
      EXPECT_EQ(0, KFCReadMatches(chunk.View(), received));
    }
    EXPECT_EQ(items.size(), received.size());
    return found;
  };
  EXPECT_THAT(counts(SIZE_MAX), ElementsAre(256, 256, 87, 1));
  EXPECT_GT(counts(1000).size(), 20u);
}

}  // namespace
}  // namespace keyfinder
