/*
 * Runs the engine behind a test transport and checks the codes, sizes and statuses that a client
 * gets back. The fixture registers the module and selects a data set; a test then calls Create and
 * Search, or Send for a raw message, and compares what the reply callback has gathered. The tests
 * cover the life of an instance, bad and contradictory messages, stopped searches, tracing and the
 * cutting of long results.
 */
#include "engine/verification/matching/core/driver/server.h"

#include "engine/framework/testing/test_search_server.h"
#include "engine/transport/testing/transport_fixture.h"
#include "engine/verification/client/protocol/lookup_message.h"
#include "engine/verification/client/support/messages.h"
#include "engine/verification/matching/core/driver/replies.h"
#include "engine/verification/matching/testing/test_engine.h"

namespace matching {
namespace {

using Codes = std::vector<uint32_t>;

// Each test gets a fresh fixture, and so a handler whose caches have chosen nothing yet.
class EngineServer : public testing::Test {
 protected:
  EngineServer() {
    EXPECT_EQ(SLGRegisterModule(*server.end_point), 0);
    EXPECT_EQ(server.Select("GBR"), 0);
  }

  // Keeps the codes and sizes of the replies, and answers that of `abort_at` with a request to
  // stop.
  KXStatus Send(uint32_t code, std::span<const uint8_t> bytes) {
    // Only the replies to the latest message are kept, so expectations always speak of the last
    // call.
    replies.clear();
    sizes.clear();
    const auto keep = [this](COMConnection& engine, const COMMessage& reply) {
      static constexpr uint8_t kAbort[] = "ABORT";
      replies.push_back(reply.code);
      sizes.push_back(reply.bytes.size());
      // The stop request is sent from within the reply callback, while the engine is still busy
      // with the search.
      if (reply.code != abort_at) return 0;
      return COMDispatch(COMContinue{.connection = &engine, .bytes = kAbort});
    };
    return COMDispatch(COMTransact{
        .connection = server.connection.get(), .code = code, .bytes = bytes, .reply = keep});
  }

  // A cut of one byte or more drops the end of a sound message, which makes it malformed.
  KXStatus Create(size_t bytes_cut = 0) {
    ByteWriter bytes;
    config.Write(bytes);
    return Send(protocol::kCreate, bytes.View().first(bytes.Size() - bytes_cut));
  }

  KXStatus Search(size_t bytes_cut = 0) {
    ByteWriter bytes;
    // Written under the agreement that config gives for GBR, the data set selected by the
    // constructor. A test that selects another data set has to write its messages itself.
    client.MessageOf("12 High Street, Anytown, C:AB1 2CD")
        .Write(bytes, config.AgreementFor(DataSetKind::kGbr));
    return Send(protocol::kSearch, bytes.View().first(bytes.Size() - bytes_cut));
  }

  TestEngine client;
  framework::TestSearchServer server;
  // Initialised from client, so it has to be declared after it: members are initialised in the
  // order of their declaration.
  protocol::CreateMessage config = client.instance.options;
  Codes replies;
  std::vector<size_t> sizes;
  // Zero stands for no stop, as no reply is expected to carry that code.
  uint32_t abort_at = 0;
};

const Codes kWholeSearch = {protocol::kStart, protocol::kProgress, protocol::kLastResultPart};

TEST_F(EngineServer, HasAnInstanceOnlyAfterASuccessfulCreate) {
  EXPECT_EQ(Search(), support::kNoServerInstance);
  // With a budget, the first create goes through the choosing of cached files (200, then 72 if
  // memory runs out), and the second finds the choice made, if there is one.
  config.CacheMemory = 200;
  ASSERT_EQ(Create(), 0);
  ASSERT_EQ(Create(), 0);
  EXPECT_EQ(Search(), 0);
  EXPECT_EQ(replies, kWholeSearch);

  // A failed create takes away the instance of before as well, so the search that follows finds
  // none.
  EXPECT_EQ(Create(1), transport::kMalformedMessage);
  EXPECT_EQ(Search(), support::kNoServerInstance);
  // The missing instance is reported before the message is read, so an empty lookup does not count
  // as malformed here.
  EXPECT_EQ(Send(protocol::kLookup, {}), support::kNoServerInstance);
}

// Unlike a failed create, a bad search or an unknown code leaves the instance as it is, and the
// next search gives its full answer without a new create.
TEST_F(EngineServer, GoesOnAfterABadMessage) {
  ASSERT_EQ(Create(), 0);
  EXPECT_EQ(Search(1), transport::kMalformedMessage);
  EXPECT_EQ(Send(protocol::kLookup + 1, {}), transport::kUnknownMessage);
  EXPECT_EQ(Search(), 0);
  EXPECT_EQ(replies, kWholeSearch);

  ByteWriter lookup;
  protocol::LookupMessage{"AB1 2CD", ""}.Write(lookup);
  EXPECT_EQ(Send(protocol::kLookup, lookup.View()), 0);
  EXPECT_EQ(replies, Codes{protocol::kLookupReply});
  EXPECT_GT(sizes.back(), sizeof(uint16_t));
}

// Our own client sends none of these, but the reader of the message has no cause to refuse them.
TEST_F(EngineServer, AnswersTokensThatContradictThemselves) {
  using protocol::Token;
  using Change = void (*)(Token&);
  // Each change breaks one assumption about a token: empty or blank texts, a text of the greatest
  // length, numbers at the top of their range, or marks and items that do not fit the text.
  constexpr Change kChanges[] = {
      [](Token& it) { it.text.clear(); },
      [](Token& it) { it.text = it.filtered_text = it.bare_text = " "; },
      [](Token& it) { it.bare_text.assign(protocol::kLongestTokenText, '1'); },
      [](Token& it) { it.flags = it.line = UINT16_MAX; },
      [](Token& it) { it.index = kMostTokens - 1; },
      [](Token& it) { it.postcode = PostcodeMark::kRecognised; },
      [](Token& it) { it.determined.items.clear(); },
      [](Token& it) { it.user.mask = ObjectBit(datafiles::kPlace); },
      [](Token& it) {
        it.user = {UINT32_MAX, {{kAnyElement}, {datafiles::kPoBox, 31, 31}}};
      },
      [](Token& it) {
        it.words = {{90, UINT16_MAX, "Street"}};
      }};
  const std::pair<const char*, const char*> cases[] = {
      {"GBR", "Flat 2, 25B High Street, Anytown, C:AB1 2CD"},
      {"USA", "200 Main St Apt 9, Anytown, NY, C:12395"},
      {"AUS", "P:14, S:High St, L:Sampleton, C:2998"},
      {"NZL", "2/14 Queen Street, Sampleton, C:5998"},
      {"FRX", "12 bis rue de l'Eglise, C:96100, Villexemple"}};

  for (const auto& [map, text] : cases) {
    const TestEngine model(map);
    const DataSetKind kind = model.instance.options.kind;
    config = model.instance.options;
    // Exactly one of the two is set: verification for USA, Certification for the other data sets.
    config.verification = kind == DataSetKind::kUsa;
    config.Certification = !config.verification;
    ASSERT_EQ(server.Select(map), 0);
    ASSERT_EQ(Create(), 0);

    const protocol::SearchMessage sound = model.MessageOf(text);
    for (size_t token = 0; token < sound.tokens.size(); ++token) {
      for (const Change change : kChanges) {
        // A fresh copy for each change, so that changes do not add up and a failure points to one
        // token. Only the status is checked, since the results may differ.
        protocol::SearchMessage message = sound;
        change(message.tokens[token]);
        ByteWriter bytes;
        message.Write(bytes, config.AgreementFor(kind));
        EXPECT_EQ(Send(protocol::kSearch, bytes.View()), 0) << map << " " << token;
      }
    }
  }
}

TEST_F(EngineServer, SendsNoResultOfASearchThatItsClientHasStopped) {
  ASSERT_EQ(Create(), 0);
  abort_at = protocol::kProgress;
  EXPECT_EQ(Search(), 0);
  EXPECT_EQ(replies, (Codes{protocol::kStart, protocol::kProgress}));

  // The same instance serves the next search in full, because SLGTakeSearchRequest resets the
  // search state and with it the stop.
  abort_at = 0;
  EXPECT_EQ(Search(), 0);
  EXPECT_EQ(replies, kWholeSearch);
}

TEST_F(EngineServer, SendsItsTraceOnlyWhileTracing) {
  ASSERT_EQ(Create(), 0);
  KXTraceFlags = Trace::kSearch;
  EXPECT_EQ(Search(), 0);
  // The flags are global, so they are put back before the expectation and do not reach later
  // tests.
  KXTraceFlags = 0;
  EXPECT_EQ(replies.back(), protocol::kLogText);
}

TEST_F(EngineServer, CutsALongResultIntoParts) {
  // Lies outside the engine's own range of 2801 to 2900, so this handler can be registered beside
  // it on the same end point.
  constexpr uint32_t kCode = 9000;
  std::vector<uint8_t> block;
  const auto handler = std::make_shared<transport::TestHandler>(
      [&](COMConnection& peer, const COMMessage&) { return SLGSendResults(peer, block); });
  ASSERT_EQ(COMDispatch(COMRegister{server.end_point.get(), kCode, kCode, handler}), 0);

  // The handler holds block by reference, so a resize here changes its next answer. A block of
  // exactly the longest part goes out as one last part; one byte more gives a full part and a last
  // part of one byte.
  block.resize(protocol::kLongestResultPart);
  EXPECT_EQ(Send(kCode, {}), 0);
  EXPECT_EQ(replies, Codes{protocol::kLastResultPart});
  block.push_back(0);
  EXPECT_EQ(Send(kCode, {}), 0);
  EXPECT_EQ(replies, (Codes{protocol::kResultPart, protocol::kLastResultPart}));
  EXPECT_EQ(sizes.back(), 1u);
}

}  // namespace
}  // namespace matching
