/*
 * Drives the search server with whole messages: a TestSearchServer selects a map, looks up
 * positions and sends requests, and the checks read the replies. Most cases share a fixture that
 * has GBR selected and the position of one street at hand. Two cases add a second handler to the
 * same end point, to borrow mappings or to cause a reset through the management interface. The
 * last two build data sets of their own, one with premises inside a run, the other large enough to
 * cancel a scan or overflow a reply.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "engine/datafiles/records/dump.h"
#include "engine/framework/base/messages.h"
#include "engine/framework/server/mapping_data.h"
#include "engine/framework/testing/test_search_server.h"
#include "engine/transport/management.h"
#include "engine/transport/testing/test_port.h"
#include "kernel/error.h"
#include "kernel/program/start.h"
#include "kernel/testing/test_kernel.h"
#include "kernel/text/text.h"
#include "samples/testing/settings_line.h"
#include "tools/lldbuild/build.h"

namespace framework {
namespace {

using namespace datafiles;
using testing::ElementsAre;
using testing::IsEmpty;

const std::vector<DDFElementCode> kBelowStreet = {{kPremise, 0}, {kPremise, 1}, {kOrganisation}};

// Each entry by its deepest level, with "." behind a leaf and "!" behind an exact match.
std::vector<std::string> Shown(const wire::Reply& reply) {
  std::vector<std::string> lines;
  for (const wire::ReplyEntry& entry : reply.entries) {
    const LL2Level& level = *LevelBelow(entry.data).level;
    // A run is described by its first item; a level without a run shows its first tag, or "-" if
    // it has none.
    std::string line = !level.range.empty() ? DescribeRun(level.range, level.range.items.front())
                       : level.tags.empty() ? "-"
                                            : DisplayCopy(level.tags.front().sTagData);
    // The dot goes on before the exclamation mark, so an exact leaf ends in ".!" and the expected
    // texts below rely on that order.
    if ((entry.flags & wire::kLeaf) != 0) line += '.';
    if ((entry.flags & wire::kExact) != 0) line += '!';
    lines.push_back(line);
  }
  return lines;
}

class SearchServerTest : public testing::Test {
 protected:
  // The order matters: a position can be looked up once a map is selected. Being fatal, the first
  // check ends the set-up when the selection fails.
  void SetUp() override {
    ASSERT_EQ(server_.Select("GBR"), 0);
    street_ = server_.Find("anytown high street");
  }
  wire::Reply Search(const char* text, uint32_t threshold = 25) {
    return server_.Get(wire::Search{
        .text = text, .positions = {street_}, .elements = kBelowStreet, .threshold = threshold});
  }

  TestKernel kernel_;
  TestSearchServer server_;
  uint32_t street_ = 0;
};

TEST_F(SearchServerTest, StepsIntoAStreet) {
  EXPECT_THAT(Shown(server_.Below(street_)),
              testing::UnorderedElementsAre("P11:{2..20/2}.", "P11:{1..15/2}.", "25", "27", "40",
                                            "42", "44"));
  // Seven entries exceed a threshold of 5, so the client learns their number and gets none of
  // them.
  const wire::Reply too_many = server_.Below(street_, 5);
  EXPECT_EQ(too_many.head.total, 7U);
  EXPECT_FALSE(too_many.head.with_entries);
  EXPECT_THAT(too_many.entries, IsEmpty());

  // The server raises the 0 to its least value, 5. With the request's threshold at 5 as well, the
  // same seven entries are now answered with kTooMany instead of their number.
  ASSERT_EQ(server_.Select("GBR", 0), 0);  // shows all of five
  EXPECT_EQ(server_.Below(street_, 5).head.total, wire::kTooMany);
}

TEST_F(SearchServerTest, FindsMembersOfRangesAndTheAddressesInABuilding) {
  // 12 is a member of the even run 2 to 20, so the entry names the run and the member and counts
  // as exact. The odd run is not found.
  EXPECT_THAT(Shown(Search("12")), ElementsAre("P11:{2..20/2}=12.!"));
  // The even run has no 1, but 10 to 18 begin with it, so the run is listed without a member. The
  // odd run appears twice: once for 11, 13 and 15, and once as an exact match for 1.
  EXPECT_THAT(Shown(Search("1")),
              testing::IsSupersetOf({"P11:{2..20/2}.", "P11:{1..15/2}.", "P11:{1..15/2}=1.!"}));
  EXPECT_THAT(Shown(Search("market house")), ElementsAre("42!"));
  EXPECT_THAT(Shown(Search("99")), IsEmpty());
}

TEST_F(SearchServerTest, SendsOnlyExactMatchesBeyondTheThreshold) {
  const wire::Reply reply = Search("1", 1);
  EXPECT_GE(reply.head.total, 3U);
  // Each also holds for an empty list, so it takes the next line to show that an exact match was
  // really sent.
  EXPECT_THAT(Shown(reply), testing::Each(testing::EndsWith("!")));
  EXPECT_THAT(Shown(reply), testing::Contains("P11:{1..15/2}=1.!"));
}

TEST_F(SearchServerTest, FindsPersonsAndOrganisationsInAMapWithNames) {
  // The position of the street was found in GBR and is used here in GBN, so the test relies on it
  // naming the same street in both maps.
  ASSERT_EQ(server_.Select("GBN,15/03/2026"), 0);
  const wire::Reply reply = server_.Get(wire::Search{.text = "sample",
                                                     .positions = {street_},
                                                     .elements = {{kPremise}, {kOrganisation}},
                                                     .secondary_elements = {{kName}},
                                                     .threshold = 25});
  EXPECT_THAT(Shown(reply),
              ElementsAre("Sample Bakery.", "Sample & Daughters Solicitors.", "Sample.!"));
  // The person is the last entry although it is the exact match; the checks from here on depend on
  // that order.
  EXPECT_EQ(ElementName(reply.entries.back().data, {kName, 1, 0}), "Alex");

  // The entry's greatest position is taken as the person's own. Fetching it gives the full
  // address, with premise 12 named outright and no range object, although the street itself lists
  // 12 as part of a run.
  const uint32_t person = GreatestPosition(reply.entries.back().data);
  const wire::Reply whole = server_.Get(wire::GetData{.positions = {person}});
  ASSERT_TRUE(whole.address);
  EXPECT_EQ(ElementName(*whole.address, {kPremise, 0, 0}), "12");
  EXPECT_EQ(whole.address->FindObject(kRange), nullptr);
}

TEST_F(SearchServerTest, ListsThePremisesThatLieInARange) {
  ASSERT_EQ(server_.Select("GBN"), 0);
  // 14 lies in the run 2 to 20, and the position of the entry found for it is what gets expanded.
  // If the search finds nothing, at(0) throws instead of reading past the end.
  const uint32_t range = GreatestPosition(Search("14").entries.at(0).data);
  wire::GetData request{.mode = wire::DataMode::kExpand, .threshold = 25, .positions = {range}};
  EXPECT_EQ(server_.Get(request).entries.size(), 1U);
  // Naming the street as parent changes the list: it now has to hold an entry that begins with the
  // run itself.
  request.parents = {{street_}};
  EXPECT_THAT(Shown(server_.Get(request)), testing::Contains(testing::StartsWith("P11:{2..20/2}")));
}

TEST_F(SearchServerTest, FailedRequestsLeaveTheSelectionAsItWas) {
  const uint8_t cut[] = {'a', 0, 0xFF, 0xFF, 0xFF, 0x7F};
  EXPECT_EQ(server_.Select("XYZ"), kUnknownDataMap);
  // The same bytes must be refused by three different readers. For a selection this happens before
  // the instance is touched.
  for (uint32_t code : {wire::kSelectMapping, wire::kGetData, wire::kSearch}) {
    EXPECT_EQ(server_.Send(code, cut), transport::kMalformedMessage);
  }
  EXPECT_EQ(server_.Send(2001, {}), transport::kUnknownMessage);
  EXPECT_EQ(server_.Send(wire::kIgnored, {}), 0);
  EXPECT_EQ(server_.Ask(wire::kGetData, wire::GetData{.positions = {0x7FFFFFF0}}), kNoSuchPosition);
  // Seven is the count that StepsIntoAStreet finds in GBR, so the mapping from the set-up is still
  // the current one after the failures.
  EXPECT_EQ(server_.Below(street_).head.total, 7U);
}

// Or a client could have the server open the same files without end.
TEST_F(SearchServerTest, OpensAMapOnceHoweverItIsNamed) {
  // Plays the part of an engine's server: it gets its messages on the client's connection and asks
  // there for the mapping that the search server has selected.
  class Borrower : public transport::Handler {
   public:
    KXStatus HandleMessage(COMConnection& client, const COMMessage&) override {
      return USGAcquireMappingData(client, &mappings.emplace_back());
    }
    // The pointers are held until the comparisons are done. Were a mapping freed earlier, a new
    // one could get its address and look like the same.
    std::vector<std::shared_ptr<UFMappingData>> mappings;
  };
  constexpr uint32_t kBorrow = 7000;
  const auto borrower = std::make_shared<Borrower>();
  ASSERT_EQ(COMDispatch(COMRegister{server_.end_point.get(), kBorrow, kBorrow, borrower}), 0);
  // GBN comes in between, so the third selection has to find GBR among the mappings kept, not
  // merely as the current one.
  for (const char* name : {"GBR,1", "GBN", "GBR,2"}) {
    ASSERT_EQ(server_.Select(name), 0);
    ASSERT_EQ(server_.Send(kBorrow, {}), 0);
  }
  EXPECT_NE(borrower->mappings[0], borrower->mappings[1]);
  EXPECT_EQ(borrower->mappings[0], borrower->mappings[2]);
}

TEST_F(SearchServerTest, AnswersOldClientsWithAShortHead) {
  // Nothing matches this text, so the answer is the head alone. It is compared byte by byte
  // because clients that ask this way depend on its 13 bytes.
  ASSERT_EQ(server_.Ask(wire::kSearch, wire::Search{.text = "zzz", .positions = {0}}, 1), 0);
  EXPECT_THAT(server_.answer, ElementsAre(0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0));
}

TEST_F(SearchServerTest, CountsAddressesFetched) {
  server_.Get(wire::GetData{.positions = {street_}});
  COMQuery query{.end_point = server_.end_point.get(), .api = 8};
  ASSERT_EQ(COMDispatch(query), 0);
  // The count is not tied to a connection and other tests may have raised it, so it is compared
  // with SearchCount() and not with a fixed number. The fetch above makes sure that it is not 0.
  EXPECT_EQ(query.values.at(0).first, SearchCount());
  EXPECT_GT(SearchCount(), 0U);
}

TEST_F(SearchServerTest, TellsOfAResetWithEveryLaterReply) {
  constexpr uint32_t kCode = 7000, kApi = 70, kSearchApi = 8;
  // Offers an API whose Change sends a reset on to the search server's API. The reset is thus
  // dispatched from inside another dispatch, and SearchServer::Reset marks the connection.
  class Resetter : public transport::Handler {
   public:
    KXStatus HandleMessage(COMConnection&, const COMMessage&) override { return 0; }
    KXStatus DescribeApi(COMApiInfo& info) override {
      info = {.id = kApi, .fields = {{.name = "Reset"}}};
      return 0;
    }
    KXStatus Change(COMChange& change) override {
      return COMDispatch(COMReset{.end_point = change.end_point, .api = kSearchApi});
    }
  };
  ASSERT_EQ(
      COMDispatch(COMRegister{server_.end_point.get(), kCode, kCode, std::make_shared<Resetter>()}),
      0);
  const wire::GetData address{.positions = {street_}};
  EXPECT_EQ(server_.Get(address).head.reset_mark, 0);
  COMChange reset{.end_point = server_.end_point.get(), .api = kApi};
  ASSERT_EQ(COMDispatch(reset), 0);
  // The mark is still there in the search below, so sending it in a reply does not clear it.
  EXPECT_EQ(server_.Get(address).head.reset_mark, 1);
  EXPECT_EQ(Search("12").head.reset_mark, 1);
}

TEST_F(SearchServerTest, DumpsItsSearchesAndLeavesNoFileOpen) {
  auto open_files = [] {
    // Listing the folder takes a descriptor too, but it does so in both counts and cancels out.
    return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
  };
  const auto before = open_files();
  KXSetAppTraceLevel(4);
  Search("12");
  // Tracing is switched off again before the page is read and the descriptors are counted, so
  // later requests write no dumps.
  KXSetAppTraceLevel(0);
  EXPECT_THAT(kernel_.folder.Read("DumpUSG0.html"), testing::HasSubstr("MapRef: GBR, "));
  EXPECT_EQ(open_files(), before);
}

TEST_F(SearchServerTest, SendsTheSameBytesOverTcp) {
  const TestPort port;
  TestSearchServer remote(port.Address());
  const wire::Search search{.text = "high", .positions = {0}, .threshold = 25};
  // A new connection has no instance, whatever server_ has selected on its own, so a search is
  // refused until a map is selected here.
  EXPECT_EQ(remote.Ask(wire::kSearch, search), kNoServerGlue);
  ASSERT_EQ(remote.Select("GBR"), 0);
  EXPECT_EQ(remote.Get(search).entries.size(), 2U);
  // The reply is fetched for its raw bytes, which the next line compares with those that came over
  // TCP.
  server_.Get(search);
  EXPECT_EQ(remote.answer, server_.answer);
  EXPECT_EQ(KXStatusLevel(kNoMatches), 1);
  EXPECT_STREQ(KXErrorTextLang(kSearchCancelled, 49), "Suche abgebrochen");
}

// A run that is not expanded has no entry to step into, so the street lists them.
TEST(SearchServer, ListsThePremisesThatAnAdditionalSetHasInsideARun) {
  const TestKernel kernel;
  const std::string folder = kernel.folder.Path();
  // The base set has the even run 2 to 20 and a separate 21. The additional set puts 4, 6 and 8
  // inside that run: 4 with a building name, 6 with a flat, 8 with just an organisation.
  const std::string input =
      "@set GBR date=15/03/2026 scheme=1\n@order\nX1 L2 S1 C1 P1 P2\n" +
      samples::SettingsLine("british", "gbr") +
      "@data\nX11:UK; L21:Town; S11:Way; C11:AB1 1AA; P11:{2..20/2}\n; P11:21\n"
      "@ads GBRNYB key=NYB\n@order\nP1 P2 N1\nL21:Town; S11:Way; P11:4; P12:Barn\n"
      "; P11:6; P21:Flat^1\n; P11:8; N11:Sample\n";
  ASSERT_EQ(lldbuild::BuildDataSet(kernel.folder.Write("new.set", input), folder).error, "");
  kernel.folder.Write("kxwserve.ini", "[KXDefault]\nInstalledData=gbr," + folder +
                                          "\nDataMappings=GBR,New,GBR+GBRNYB\n");
  TestSearchServer server("KXLOCAL:", folder);
  auto list = [&](bool with_premises) {
    // Both calls select the same map. The flag is stored in the instance at each selection, so the
    // second call takes effect although the mapping is already known.
    EXPECT_EQ(server.Ask(wire::kSelectMapping, wire::SelectMapping{"GBR", 750, with_premises}), 0);
    return Shown(server.Below(server.Find("way")));
  };
  EXPECT_THAT(list(false), testing::UnorderedElementsAre("P11:{2..20/2}", "21."));
  // 4 and the flat in 6 now stand beside the run; 8 does not, as its record adds an organisation
  // and no further premise part.
  EXPECT_THAT(list(true), testing::UnorderedElementsAre("P11:{2..20/2}", "21.", "4.", "Flat 1."));
}

TEST(SearchServerLarge, ScansCanBeCancelledAndRepliesStayBounded) {
  constexpr uint32_t kStreets = 8000;
  const TestKernel kernel;
  std::string input = "@set GBR date=15/03/2026 scheme=1\n@order\nX1 L2 S1 C1 P1\n" +
                      samples::SettingsLine("british", "gbr") + "@data\n";
  for (uint32_t street = 0; street < kStreets; ++street) {
    input += kernel::Format("X11:UK; L21:Town; S11:Way %u; C11:AB1 1AA; P11:1\n", street);
  }
  const std::string folder = kernel.folder.Path();
  ASSERT_EQ(lldbuild::BuildDataSet(kernel.folder.Write("large.set", input), folder).error, "");
  kernel.folder.Write("kxwserve.ini", "[KXDefault]\nInstalledData=gbr," + folder +
                                          "\nDataMappings=GBR,Large,GBR\nGBRCacheMemory=100\n");
  TestSearchServer server("KXLOCAL:", folder);
  ASSERT_EQ(server.Select("GBR"), 0);

  wire::Search search{.positions = {0}, .elements = {{kStreet}}, .threshold = 25};
  // The entries are far too many for a threshold of 25, yet the scan runs to its end and the total
  // is exact.
  EXPECT_EQ(server.Get(search).head.total, kStreets);
  server.cancels = true;
  // A cancelled search is still answered, with the total found up to then. This needs a progress
  // message to reach the client before half of the streets are scanned.
  EXPECT_LT(server.Get(search).head.total, kStreets / 2);

  server.cancels = false;
  // Without a limit all 8000 entries would have to be sent. They take too much room, so the total
  // becomes kTooMany and no part of the list goes out.
  search.threshold = wire::kNoLimit;
  const wire::Reply overflowed = server.Get(search);
  EXPECT_EQ(overflowed.head.total, wire::kTooMany);
  EXPECT_THAT(overflowed.entries, IsEmpty());

  // However many positions it names, a search has its share of work.
  search = {.text = "1", .positions = std::vector<uint32_t>(9999), .elements = {{kPremise}}};
  EXPECT_EQ(server.Get(search).head.total, wire::kTooMany);
}

}  // namespace
}  // namespace framework
