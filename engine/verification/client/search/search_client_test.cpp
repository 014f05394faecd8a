// Creating a client, its settings, and the road of a search up to the engine's reply.
#include <thread>

#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/search/testing/test_client.h"
#include "engine/verification/client/support/messages.h"
#include "kernel/logs/engine_log.h"

namespace search_client {
namespace {

using framework::kVerificationEngine;
using testing::ElementsAre;
using testing::HasSubstr;

using Creation = ClientTest;
using SearchRoad = ClientTest;

// Each setup asks for something its data do not offer, and the status tells the causes apart. The
// default engine of TestClient is batch, so the first case meets the check for a supplement in
// SLCCreateInstance.
TEST_F(Creation, RefusesWhatTheDataCannotDo) {
  EXPECT_EQ(TestClient({.map = "USA"}).status, support::kSupplementNotLoaded);
  const ClientSetup certified = {.map = "USA",
                                 .engine = kVerificationEngine,
                                 .settings = "USACertification=Yes",
                                 .scripted = false};
  EXPECT_EQ(TestClient(certified).status, support::kSupplementNotLoaded);
  EXPECT_EQ(TestClient({.map = "GBN", .engine = kVerificationEngine}).status,
            support::kIncompatibleData);
  EXPECT_EQ(TestClient({.map = "DEU", .settings = "CleaningAction=unify"}).status,
            support::kInvalidCleaningAction);
  // Only the client is checked here: it stays null because SLCDispatch hands it over after Open
  // has succeeded.
  EXPECT_EQ(TestClient({.settings = "InputLineCount=1\nInputLine1=S91"}).client, nullptr);
}

// Shows which key wins when several apply. CleaningAction in the section of the layout beats the
// general D, and GBRSearchLevel, which carries the name of the data, beats the plain
// SearchLevel=V.
TEST_F(Creation, SendsTheKeysOfLayoutAndDataMapFirst) {
  const TestClient client({.settings = "CleaningAction=D\nSearchLevel=V\nGBRSearchLevel=Extensive\n"
                                       "NamesTolerance=e\nRuleEval=lazy\nCertification=No\n"
                                       "[Layout]\nCleaningAction=Enhanced\n"});
  const protocol::CreateMessage& sent = client.engine->created;
  EXPECT_EQ(sent.search_mode, protocol::SearchMode::kEnhanced);
  EXPECT_EQ(sent.NamesTolerance, 0);
  EXPECT_EQ(sent.RuleEval, protocol::RuleEvaluation::kLazy);
  EXPECT_EQ(sent.search_level, protocol::SearchLevel::kExtensive);
  EXPECT_TRUE(sent.Certification);  // British data do not offer the choice
  EXPECT_EQ(sent.CacheMemory, 4);   // of the server's configuration
  EXPECT_THAT(sent.elements.postcode, ElementsAre(DDFElementCode{datafiles::kPostcode, 0, 0}));
  EXPECT_FALSE(sent.batch_order.empty());
}

// Neither of the first two setups has a Certification key, so the same text gives true for AUS and
// false for NZL by the country alone. For USA the value stays false in spite of Yes, the mirror of
// the British case above, where it is true in spite of No.
TEST_F(Creation, CertifiesByTheDefaultOfTheCountry) {
  const std::string offered = "[Override.VelmoraClient]\nCertificationAvailable=Yes";
  EXPECT_TRUE(TestClient({.map = "AUS", .settings = offered}).engine->created.Certification);
  EXPECT_FALSE(TestClient({.map = "NZL", .settings = offered}).engine->created.Certification);
  const ClientSetup usa = {
      .map = "USA", .engine = kVerificationEngine, .settings = "Certification=Yes"};
  EXPECT_FALSE(TestClient(usa).engine->created.Certification);
}

// A line that begins with + continues the value before it, and the names of sets may be written in
// lower case. Each text below reads name, number, priority, level: GBRMOR has priority 2 from its
// line and level 1 from Person, while GBRNCA has no level key and is sent with 3.
TEST_F(Creation, SendsTheSuppressionSetsThatAreAskedFor) {
  const TestClient client({.map = "GBS",
                           .settings = "Suppression=GBRNCA,1\n+gbrmor,2\nBereavementPeriod=M6\n"
                                       "GBRMORSuppressMinMatchLevel=Person\n"});
  // Stops here on failure, since the message examined below is of use only after a successful
  // creation.
  ASSERT_EQ(client.status, 0);
  const protocol::CreateMessage& sent = client.engine->created;
  std::vector<std::string> sets;
  for (const protocol::SuppressionSet& set : sent.suppression_sets) {
    sets.push_back(
        kernel::Format("%s %d %d %d", set.name.c_str(), set.number, set.priority, set.level));
    EXPECT_FALSE(set.rules.empty() || set.fields.empty());
  }
  EXPECT_THAT(sets, ElementsAre("GBRMOR 4 2 1", "GBRNCA 3 1 3"));
  EXPECT_EQ(sent.period, (KXDate{.month = 6}));
}

// Every row holds one mistake: no priority, an unknown set, a priority that is too high, a set
// named twice, and a gap, as priorities 1 and 3 leave out 2. They share one status, so the log has
// to tell which rule refused the line.
TEST_F(Creation, RefusesBadSuppressionLines) {
  for (const Row& row :
       std::initializer_list<Row>{{"GBRMOR", "does not have priority level"},
                                  {"GBRXYZ,1", "code 'GBRXYZ' invalid"},
                                  {"GBRMOR,101", "has invalid priority level"},
                                  {"GBRMOR,1\n+GBRMOR,2", "already has priority"},
                                  {"GBRMOR,1\n+GBRNCA,3", "level 2 not present"}}) {
    EXPECT_EQ(
        TestClient({.map = "GBS", .settings = "Suppression=" + std::string(row.input)}).status,
        support::kInvalidSuppression);
    EXPECT_THAT(kernel.Log(), HasSubstr(std::string(row.expected)));
  }
}

// Input of separators alone never reaches the engine, yet batch still gives its one match, with
// code B0 and no lines.
TEST_F(SearchRoad, SendsNothingWithoutCause) {
  const TestClient batch;
  EXPECT_EQ(batch.Search(" , - "), "B0");
  EXPECT_EQ(batch.Lines(), "");
  EXPECT_EQ(batch.engine->searches, 0);
}

// Commas divide the input into lines, and the empty part between two commas survives as an empty
// line. The abbreviation St comes back unchanged because nothing is searched.
TEST_F(SearchRoad, GivesTheInputBackWithoutCleaning) {
  const TestClient client({.settings = "CleaningAction=N"});
  EXPECT_EQ(client.Search("12 High St,,Anytown"), "A0");
  EXPECT_EQ(client.Lines(), "12 High St||Anytown");
  EXPECT_EQ(client.engine->searches, 0);
}

TEST_F(SearchRoad, SendsItsOptions) {
  const TestClient client({.settings = "VerOverrideMaxMatches=Yes\nVerMaxFlattenedMatches=5000\n"
                                       "DatasetPrecedenceOrder=GBR,IRL\n+LPG\n"
                                       "InputLineCount=2\nInputLine1=S11\nInputLine2=L21\n"});
  // Two lines of input fit InputLineCount=2. The 7 and 20 of the caller do not show up in the
  // message, where both limits are 5000.
  client.Ask(UFEngineSearch{framework::search_flag::kFlattened, "High Street,Anytown", 7, 20});
  // A reference to the engine's latest request, so after the second search below it shows that
  // one.
  const protocol::SearchMessage& sent = client.engine->request;
  EXPECT_EQ(sent.most_matches, 5000u);
  EXPECT_EQ(sent.time_limit, 5000u);
  EXPECT_TRUE(sent.flatten);
  ASSERT_EQ(sent.precedence.size(), 2u);
  EXPECT_EQ(sent.precedence[0].data_set, "GBR");
  EXPECT_NE(sent.masks.whole_address & MatchFlags::kOutOfOrder, 0u);

  // Three lines no longer fit the two of the input layout. The mask then loses kOutOfOrder, and
  // the match reports the mismatch instead.
  client.Search("High Street,Anytown,More");
  EXPECT_EQ(sent.masks.whole_address & MatchFlags::kOutOfOrder, 0u);
  EXPECT_EQ(client.Number(Information::kMatchFlags), MatchFlags::kLayoutMismatch);
}

TEST_F(SearchRoad, KeepsTheChosenLevelWhenTheLayoutChanges) {
  const TestClient client;
  UFEngineOptions options{.dwFuzzyness = 0};
  client.Ask(UFEngineSetOptions{options});
  // Another layout name makes the client build a new instance, which would bring back the level of
  // the settings if the choice were kept there.
  client.Ask(UFEngineSearch{.text = "High Street", .layout_name = "Letter"});
  // A value that was never set, so the 0 expected below can only come from the client's answer.
  options.dwFuzzyness = 9;
  client.Ask(UFEngineGetOptions{options});
  EXPECT_EQ(options.dwFuzzyness, 0u);
}

TEST_F(SearchRoad, NeverAnswersWithTheAddressBefore) {
  const TestClient client;
  client.Answer(kHighStreet);
  EXPECT_EQ(client.Search("12 High Street"), "R9");
  // The engine now reports success but sends no reply. Anything left from the first search would
  // show up as R9 again.
  client.engine->instead = [](COMConnection&) { return 0; };
  EXPECT_EQ(client.Search("13 Low Road"), "K0");
}

// After each bad reply the search must fail with the expected status, the second argument of
// Search, and the same client must remain usable.
TEST_F(SearchRoad, SurvivesFalseReplies) {
  const TestClient client;
  // The short input has no token numbered 7, and one such reference makes the whole reply
  // malformed.
  client.Answer(kHighStreet).unused = {{.token = 7, .text = ""}};
  EXPECT_EQ(client.Search("12 High Street", transport::kMalformedMessage), "");

  client.engine->instead = [](COMConnection& peer) {
    return ScriptedEngine::Reply(peer, protocol::kLookupReply, std::vector<uint8_t>{9, 0});
  };
  EXPECT_EQ(client.Search("12 High Street", transport::kMalformedMessage), "");
  client.engine->instead = [](COMConnection&) { return support::kNoServerInstance; };
  EXPECT_EQ(client.Search("12 High Street", support::kNoServerInstance), "");
  // Shows that the failed search left no match, as even index 0 is out of range.
  client.Ask<UFEngineResult>({}, framework::kItemOutOfRange);

  client.engine->instead = nullptr;
  client.Answer(kHighStreet);
  EXPECT_EQ(client.Search("12 High Street"), "R9");
}

// The client learns of the delay when a progress report arrives, and answers it with ABORT. Batch
// turns the timeout into a match with code K0 and the flag kTimedOut, whereas an interactive
// search returns an error and holds no matches.
TEST_F(SearchRoad, AbortsASearchThatIsLate) {
  constexpr uint32_t kLimit = 1;
  auto dawdle = [](COMConnection& peer) {
    // Waits until more than kLimit milliseconds have passed, so that the limit is surely exceeded
    // when the report goes out. The unsigned difference stays right if the counter wraps.
    for (const uint32_t begun = KXTickCount(); KXTickCount() - begun <= kLimit;) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    RETURN_IF_ERROR(ScriptedEngine::Reply(peer, protocol::kProgress, {}));
    COMReceive receive{&peer};
    RETURN_IF_ERROR(COMDispatch(receive));
    EXPECT_EQ(ByteReader(receive.message.bytes).Text(), "ABORT");
    return 0;
  };
  {
    const TestClient batch({.settings = "BatchTimeout=1"});
    batch.engine->instead = dawdle;
    EXPECT_EQ(batch.Search("12 High Street"), "K0");
    EXPECT_EQ(batch.Number(Information::kMatchFlags), MatchFlags::kTimedOut);
  }
  const TestClient interactive({.engine = kVerificationEngine});
  interactive.engine->instead = dawdle;
  interactive.Ask(UFEngineSearch{.text = "12 High Street", .time_limit = kLimit},
                  support::kSearchTimedOut);
  EXPECT_EQ(interactive.Ask<UFEngineResultCount>().held, 0u);
}

// The scripted engine sends progress reports but no matches, so the client has reason to search
// again with other readings. Ten reports for each search let it go on beyond three, while 600 end
// it after two. An input of 17 parts between commas gets a single search, however few the reports.
TEST_F(SearchRoad, SearchesNoFurtherWhereTheEngineHadMuchToDo) {
  const auto count_searches = [](int reports, std::string_view text = "5 Alder Bram Dun Elder") {
    // A new client for each call keeps the counts apart.
    const TestClient client;
    client.engine->instead = [reports](COMConnection& peer) {
      for (int i = 0; i < reports; ++i)
        RETURN_IF_ERROR(ScriptedEngine::Reply(peer, protocol::kProgress, {}));
      return 0;
    };
    client.Search(text);
    return client.engine->searches;
  };
  EXPECT_GT(count_searches(10), 3);
  EXPECT_EQ(count_searches(600), 2);
  EXPECT_EQ(count_searches(10, "5 a,b,c,d,e,f,g,h,i,j,k,l,m,n,o,p,q r"), 1);
}

TEST_F(SearchRoad, JoinsAReplyOfManyParts) {
  const TestClient client({.engine = kVerificationEngine});
  // Taken as a copy, because assign must not be given a reference into the vector that it refills.
  const protocol::Match match =
      client.Answer(std::string(kHighStreet) + "; O11:" + std::string(1000, 'x'));
  // With more than 1000 characters in each of 2500 matches, the reply exceeds 2.5 million
  // characters. The exact count shows that no match is lost or doubled where the parts join.
  client.engine->result.matches.assign(2500, match);
  client.Ask(UFEngineSearch{.text = "High Street"});
  EXPECT_EQ(client.Ask<UFEngineResultCount>().held, 2500u);
}

// Follows one input through the log, from the search text to the tokens sent. The postcode ab12cd
// is split before its last three characters, which gives ab1 2cd.
TEST_F(SearchRoad, TracesItsTokens) {
  const TestClient client({.settings = "BatchTrace=3\n[KXDefault]\nEngineLogFile=\n"});
  client.Search("12 High Street,Anytown ab12cd");
  // The flags are global, and while they are not 0 each new instance registers a log, so they must
  // not leak into later tests.
  KXTraceFlags = 0;
  for (const char* text :
       {"Searching on: 12 High Street", "Postcode reformatted: ab1 2cd", "Sending <Anytown> as...",
        "bit pattern 10; 1 address items:-", "{4:0:0}"}) {
    EXPECT_THAT(kernel.Log(), HasSubstr(text));
  }
}

}  // namespace
}  // namespace search_client
