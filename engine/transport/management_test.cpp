/*
 * Tests the management calls on an end point that serves in its callers' threads, so a
 * transaction's handler has run when COMDispatch returns and the checks need no waiting. The
 * fixture registers a handler with a fixed reply and the module Marked, which keeps its mark in a
 * connection's user data: a message sets it, Scan finds it and Reset clears it. The tests then
 * compare what the end point reports before and after changes, and also ask from inside handlers
 * and callbacks.
 */
#include "engine/transport/management.h"

#include "engine/transport/testing/transport_fixture.h"

namespace transport {
namespace {

// A module with an API of its own: one row, a mark per connection that a change resets.
class Marked : public Handler {
 public:
  // Only the presence of user data counts as the mark; the value in it is not read.
  KXStatus HandleMessage(COMConnection& client, const COMMessage&) override {
    client.SetUserData(std::make_shared<bool>(true));
    return 0;
  }
  KXStatus DescribeApi(COMApiInfo& info) override {
    info = {.id = 8, .name = "Marked API", .fields = {{.row = 0, .name = "Marks"}}};
    return 0;
  }
  // The row comes back as the second part, which shows that it reached the module unchanged.
  KXStatus Query(COMQuery& query) override {
    query.values.push_back(ACCValue::Number(77, query.row));
    query.mark = 1;
    return 0;
  }
  // Sends the reset from inside the change, where Forward holds the turn that COMReset demands.
  // Its result, an error included, becomes that of the change.
  KXStatus Change(COMChange& change) override {
    change.number = change.value.first;
    return COMDispatch(COMReset{.end_point = change.end_point});
  }
  KXStatus Scan(COMConnection& client) override {
    return client.UserData<bool>() == nullptr ? 0 : 1;
  }
  // Clears the mark before it reports the error, so connection 3 fails and yet is no longer
  // claimed.
  KXStatus Reset(COMConnection& client) override {
    client.SetUserData<bool>(nullptr);
    return client.Number() == 3 ? -3 : 0;
  }
};

class Management : public TransportTest {
 protected:
  Management() {
    Open({.worker_threads = 30, .connections = 100, .in_callers_thread = true});
    // Each reply is five bytes long; the byte counts expected below rest on this.
    Register(100, 199, [](COMConnection& client, const COMMessage&) {
      return COMDispatch(COMReply{.connection = &client, .code = 1, .bytes = Bytes("12345")});
    });
    COMDispatch(COMRegister{.end_point = end_point_.get(),
                            .first_code = 200,
                            .last_code = 200,
                            .handler = std::make_shared<Marked>()});
  }
  std::vector<ACCValue> Ask(uint32_t row, uint32_t api = 0) {
    COMQuery query{.end_point = end_point_.get(), .api = api, .row = row};
    EXPECT_EQ(COMDispatch(query), 0);
    return query.values;
  }
  KXStatus SendAway(uint32_t client, COMConnection* requester = nullptr) {
    COMChange change{.end_point = end_point_.get(),
                     .requester = requester,
                     .row = kConnectedClients,
                     .item = client,
                     .remove = true};
    return COMDispatch(change);
  }
  // Leaves remove false, so for a row that lists connections this changes nothing.
  KXStatus Set(uint32_t row, ACCValue value, uint32_t item = 0) {
    COMChange change{
        .end_point = end_point_.get(), .row = row, .item = item, .value = std::move(value)};
    return COMDispatch(change);
  }
};

TEST_F(Management, ReportsConnectionsApisAndBytes) {
  const OwnedConnection first = Connect();
  const OwnedConnection second = Connect();
  COMDispatch(COMTransact{.connection = second.get(), .code = 100, .bytes = Bytes("123")});
  // This connection is a temporary and ends with the statement. It is missing from the lists
  // below, but its bytes stay in the totals: 3 + 1 = 4 received and 5 + 5 = 10 sent.
  COMDispatch(COMTransact{.connection = Connect().get(), .code = 100, .bytes = Bytes("1")});

  using Values = std::vector<ACCValue>;
  constexpr uint16_t kFlag = ACCValue::kFlag;
  // The newest connection comes first.
  EXPECT_EQ(Ask(kConnectedClients),
            (Values{ACCValue::Text("test", 2, kFlag, 4), ACCValue::Text("test", 1, kFlag, 4)}));
  EXPECT_EQ(Ask(kRegisteredApis),
            (Values{ACCValue::Text("Comms API", 0), ACCValue::Text("Marked API", 8)}));
  EXPECT_EQ(Ask(kBytesReceived), Values{ACCValue::Pair(4, 0, 0, kFlag)});
  EXPECT_EQ(Ask(kBytesSent), Values{ACCValue::Pair(10, 0, 0, kFlag)});
  EXPECT_EQ(Ask(kBytesSentToClient),
            (Values{ACCValue::Pair(5, 0, 2, kFlag), ACCValue::Pair(0, 0, 1, kFlag)}));
  EXPECT_EQ(Ask(kMaxClients), Values{ACCValue::Number(100, 0, 0, 2)});
  EXPECT_EQ(Ask(99), Values{});

  COMReportFields fields{.end_point = end_point_.get()};
  ASSERT_EQ(COMDispatch(fields), 0);
  ASSERT_EQ(fields.fields.size(), 9U);
  EXPECT_EQ(fields.fields[6].largest, 50U);
  EXPECT_EQ(fields.fields[7].standard, 100U);
}

TEST_F(Management, ChangesLimitsAndTellsTheProgram) {
  std::string told;
  COMDispatch(
      COMSetSettingsCallback{.end_point = end_point_.get(),
                             .callback = [&](const char*, const char* key, const char* value) {
                               told += std::string(key) + "=" + value + " ";
                             }});
  COMLimits limits{.end_point = end_point_.get()};
  // The cases build on each other: the text and the pair with second part 1 are ignored, so the 25
  // of the case before them remains.
  const struct {
    ACCValue value;
    uint16_t threads;
  } cases[] = {
      {ACCValue::Number(20, 0), 20},   {ACCValue::Pair(25, 0, 0), 25},
      {ACCValue::Text("many", 0), 25}, {ACCValue::Pair(7, 1, 0), 25},
      {ACCValue::Number(0, 0), 1},     {ACCValue::Number(70000, 0), 65535},
  };
  for (const auto& [value, threads] : cases) {
    EXPECT_EQ(Set(kMaxWorkerThreads, value), 0);
    // Back to zeros before each read, since a limit left in the request would be set again.
    limits = {.end_point = end_point_.get()};
    COMDispatch(limits);
    EXPECT_EQ(limits.worker_threads, threads);
  }
  EXPECT_EQ(Set(kMaxClients, ACCValue::Number(1, 0)), 0);
  // Six values were tried for the threads but only four are told, because ignored ones do not
  // reach the callback.
  EXPECT_EQ(told, "WorkerThreads=20 WorkerThreads=25 WorkerThreads=1 WorkerThreads=65535 CONNS=1 ");
}

TEST_F(Management, DisconnectsOthersButNotTheRequester) {
  const OwnedConnection client = Connect();
  // Without remove, naming connection 1 does not close it.
  EXPECT_EQ(Set(kConnectedClients, {}, 1), 0);
  EXPECT_TRUE(client->Connected());
  EXPECT_EQ(SendAway(7), 0);
  // The handler names its own connection as requester, and the refusal becomes the result of the
  // transaction.
  Register(300, 300, [&](COMConnection& requester, const COMMessage&) {
    return SendAway(requester.Number(), &requester);
  });
  EXPECT_EQ(COMDispatch(COMTransact{.connection = client.get(), .code = 300}), kOwnConnection);
  // The same connection can be closed once no requester is given.
  EXPECT_EQ(SendAway(1), 0);
  EXPECT_FALSE(client->Connected());
  EXPECT_TRUE(Ask(kConnectedClients).empty());
}

TEST_F(Management, AsksTheModulesThatDescribedThemselves) {
  const OwnedConnection first = Connect();
  const OwnedConnection second = Connect();
  COMDispatch(COMTransact{.connection = second.get(), .code = 200});
  // Marked declared only row 0; row 3 is passed on all the same, as Forward does not check rows.
  EXPECT_EQ(Ask(3, 8), std::vector<ACCValue>{ACCValue::Number(77, 3)});
  // Only the second connection sent code 200, so the single entry has index 1 and connection
  // number 2.
  EXPECT_EQ(Ask(kApiResetFlags), std::vector<ACCValue>{ACCValue::Number(1, 2)});

  // Nobody holds a turn here, outside a change.
  EXPECT_EQ(COMDispatch(COMReset{.end_point = end_point_.get()}), kScanRunning);
  COMChange change{.end_point = end_point_.get(), .api = 8, .value = ACCValue::Number(5, 0)};
  EXPECT_EQ(COMDispatch(change), 0);
  EXPECT_EQ(change.number, 5U);
  EXPECT_TRUE(Ask(kApiResetFlags).empty());

  // A connection that cannot be reset does not keep the others from it.
  const OwnedConnection third = Connect();
  // Marks the first connection again. The third is number 3, whose Reset fails with -3; that the
  // list is empty afterwards shows that the first was reset nevertheless.
  COMDispatch(COMTransact{.connection = first.get(), .code = 200});
  EXPECT_EQ(COMDispatch(change), -3);
  EXPECT_TRUE(Ask(kApiResetFlags).empty());

  COMQuery unknown{.end_point = end_point_.get(), .api = 9};
  EXPECT_EQ(COMDispatch(unknown), kUnknownMessage);
}

// The handler is registered for 1 to 99, but only codes 5 to 97 reach it; 1 to 4, 98 and 99 are
// refused.
TEST_F(Management, CannotBeReachedByMessages) {
  Register(1, 99, [](COMConnection&, const COMMessage&) { return 0; });
  const OwnedConnection client = Connect();
  for (uint32_t code = 1; code <= 99; ++code) {
    EXPECT_EQ(COMDispatch(COMTransact{.connection = client.get(), .code = code}),
              code >= 5 && code <= 97 ? 0 : kUnknownMessage)
        << code;
  }
}

// Each of these would wait for ever under a lock of the end point or of the connection.
TEST_F(Management, CanBeAskedFromHandlersCallbacksAndDestructors) {
  int asked = 0;
  // The pointer owns nothing; its deleter is what matters. It runs when the last owner lets go,
  // asks the end point at that moment and counts.
  const auto asks_when_it_goes = [&] {
    return std::shared_ptr<int>(&asked, [&](int*) {
      Ask(kConnectedClients);
      ++asked;
    });
  };
  // The captured pointer lives as long as the handler itself, so its deleter runs when the end
  // point lets go of the handler.
  Register(300, 300, [&, kept = asks_when_it_goes()](COMConnection& client, const COMMessage&) {
    // From the second request on, this drops the object left by the one before, while the handler
    // is running.
    client.SetUserData<int>(nullptr);
    client.SetUserData(asks_when_it_goes());
    return COMDispatch(COMReply{.connection = &client, .code = 301});
  });
  OwnedConnection client = Connect();
  const COMTransact request{
      .connection = client.get(), .code = 300, .reply = [&](COMConnection& own, const COMMessage&) {
        EXPECT_EQ(own.Address(), "KXLOCAL:test");
        EXPECT_EQ(Ask(kConnectedClients).size(), 1U);
        return 0;
      }};
  EXPECT_EQ(COMDispatch(request), 0);
  EXPECT_EQ(COMDispatch(request), 0);
  // The first request had nothing to drop; the second dropped one object. Resetting the client
  // releases the object left in its user data, and closing the end point the one kept by the
  // handler, which makes 2 and then 3.
  EXPECT_EQ(asked, 1);
  client.reset();
  EXPECT_EQ(asked, 2);
  EXPECT_EQ(COMDispatch(COMCloseEndPoint{end_point_.get()}), 0);
  EXPECT_EQ(asked, 3);
}

TEST_F(Management, AFilterDecidesWhatReachesTheModules) {
  const OwnedConnection client = Connect();
  const COMTransact request{.connection = client.get(), .code = 100};
  // Stops code 100 alone: its status -9 replaces the handler's result, while 101 still gets
  // through.
  COMDispatch(
      COMSetFilter{.end_point = end_point_.get(),
                   .filter = [](COMConnection&, uint32_t code) { return code == 100 ? -9 : 0; }});
  EXPECT_EQ(COMDispatch(request), -9);
  EXPECT_EQ(COMDispatch(COMTransact{.connection = client.get(), .code = 101}), 0);
  COMDispatch(COMSetFilter{.end_point = end_point_.get()});
  EXPECT_EQ(COMDispatch(request), 0);
}

}  // namespace
}  // namespace transport
