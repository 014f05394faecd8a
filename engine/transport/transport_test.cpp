/*
 * Runs clients and servers in one process and checks the order of events, the statuses that
 * callers get and the lifetime of what they share. InProcess opens an end point whose handlers run
 * in the client's thread: a COMTransact goes down into the handler, and a COMReply goes up into
 * the reply callback and back before the handler continues. So the tests can compare exact
 * sequences without locks. Two tests do without this fixture, one for its own limit of
 * connections, the other to begin before the kernel has started.
 */
#include "engine/transport/transport.h"

#include <new>
#include <vector>

#include "engine/transport/testing/transport_fixture.h"
#include "kernel/error.h"
#include "kernel/logs/engine_log.h"

namespace transport {
namespace {

class InProcess : public TransportTest {
 protected:
  InProcess() { Open({.in_callers_thread = true}); }
};

// A search that would send 1000 progress messages, and a client that has seen enough after three.
TEST_F(InProcess, EachReplyArrivesBeforeTheHandlerGoesOnAndTheClientCanStopIt) {
  std::string events;
  Register(100, 100, [&](COMConnection& client, const COMMessage&) -> KXStatus {
    for (uint32_t i = 1; i <= 1000; ++i) {
      events += 's';
      COMDispatch(COMReply{.connection = &client, .code = 101, .parameter = i});
      // The callback has already run when COMReply returns. For i = 1 and 2 it sent nothing and
      // the poll gives -2466; for i = 3 its continuation is waiting, so the loop ends after three
      // rounds.
      if (COMDispatch(COMPoll{&client}) == 0) {
        COMReceive stop{.connection = &client};
        EXPECT_EQ(COMDispatch(stop), 0);
        EXPECT_EQ(Text(stop.message), "ABORT");
        // COMReceive took the only continuation, so nothing is left to find.
        EXPECT_EQ(COMDispatch(COMPoll{&client}), kNoMessage);
        return -8408;
      }
    }
    return 0;
  });
  const OwnedConnection client = Connect();
  const COMTransact search{
      .connection = client.get(),
      .code = 100,
      .reply = [&](COMConnection& connection, const COMMessage& reply) -> KXStatus {
        events += 'c';
        if (reply.parameter < 3) return 0;
        return COMDispatch(COMContinue{.connection = &connection, .bytes = Bytes("ABORT")});
      }};
  EXPECT_EQ(COMDispatch(search), -8408);
  EXPECT_EQ(events, "scscsc");
  // The stop is not taken for one of the next search.
  EXPECT_EQ(COMDispatch(search), -8408);
  // Six more letters. A leftover "ABORT" would have ended the second search after its first "sc".
  EXPECT_EQ(events, "scscscscscsc");
  EXPECT_EQ(COMDispatch(COMContinue{.connection = client.get()}), kNoTransaction);
}

TEST_F(InProcess, ATransactionInsideAReplyCallbackIsRefused) {
  Register(100, 100, [&](COMConnection& client, const COMMessage&) {
    COMDispatch(COMReply{.connection = &client, .code = 101});
    // The poll shows that the refused call left nothing behind: had it been sent as a
    // continuation, as happens with code 0, the result would be 0 and not -2466.
    return COMDispatch(COMPoll{&client});
  });
  const OwnedConnection client = Connect();
  const auto ask_again = [](COMConnection& connection, const COMMessage&) {
    EXPECT_EQ(COMDispatch(COMTransact{.connection = &connection, .code = 100}), kNotPossible);
    return 0;
  };
  EXPECT_EQ(COMDispatch(COMTransact{.connection = client.get(), .code = 100, .reply = ask_again}),
            kNoMessage);
}

TEST_F(InProcess, ATransactionEndsWithTheStatusOfTheNewestHandlerForItsCode) {
  Register(100, 199, [](COMConnection&, const COMMessage& request) -> KXStatus {
    // An exception ends the transaction like a returned kOutOfMemory: the client gets -2467 for
    // both and can tell the server's lack of memory from its own.
    if (request.code == 102) throw std::bad_alloc();
    return request.code == 101 ? kOutOfMemory : 0;
  });
  // Overlaps the first range: 150 goes to this newer handler, while 161, just beyond it, still
  // goes to the older one.
  Register(150, 160, [](COMConnection&, const COMMessage&) { return -7; });
  const OwnedConnection client = Connect();
  // One buffer serves all cases, and first(length) must stay inside it. The longest case takes
  // 0x100000 bytes, one more than the 0xFFFFF that still pass.
  const std::vector<uint8_t> long_message(client->maxPayload() + 1);
  const struct {
    uint32_t code;
    size_t length;
    KXStatus result;
  } cases[] = {
      {100, 0, 0},
      {101, 0, kServerOutOfMemory},
      {102, 0, kServerOutOfMemory},
      {150, 0, -7},
      {161, 0, 0},
      {200, 0, kUnknownMessage},
      {0, 0, kCodeMissing},
      {100, 0xFFFFF, 0},
      {100, 0x100000, kMessageTooLong},
  };
  for (const auto& [code, length, result] : cases) {
    const COMTransact request{
        .connection = client.get(), .code = code, .bytes = std::span(long_message).first(length)};
    EXPECT_EQ(COMDispatch(request), result) << code << " with " << length;
  }
}

// The fixture already listens on "KXLOCAL:test", so listening there again fails whatever the case
// of the letters, while connecting succeeds.
TEST_F(InProcess, AddressesFindTheirEndPoint) {
  const struct {
    const char* address;
    KXStatus listen, connect;
  } cases[] = {
      {"KXLOCAL:test", kAlreadyListening, 0},
      {"kxlocal:TEST", kAlreadyListening, 0},
      {"KXLOCAL:other", 0, kNotListening},
      {"KXLOCAL:a name of 25 characters", 0, kNotListening},
      {"KXMQ:test", kTransportMissing, kTransportMissing},
      {"nonsense", kUnknownTransport, kUnknownTransport},
  };
  for (const auto& [address, listen, connect] : cases) {
    COMOpenEndPoint open{.address = address};
    EXPECT_EQ(COMDispatch(open), listen) << address;
    // Closed before the connect below, which then has to find nobody listening. The std::string
    // makes this compare characters and not pointers.
    if (address == std::string("KXLOCAL:other")) open.end_point.reset();
    COMConnect client{.address = address};
    EXPECT_EQ(COMDispatch(client), connect) << address;
  }
}

TEST_F(InProcess, ClosingInTheCallbackStopsTheServer) {
  KXStatus told = 0;
  Register(100, 100, [&](COMConnection& client, const COMMessage&) {
    const COMReply progress{.connection = &client, .code = 101};
    COMDispatch(progress);
    // The first reply ran the callback that closed the connection, so this one has to fail. The 0
    // returned below is not what the client gets.
    told = COMDispatch(progress);
    return 0;
  });
  for (const bool owner_lets_go : {false, true}) {
    OwnedConnection client = Connect();
    const COMTransact request{.connection = client.get(),
                              .code = 100,
                              .reply = [&](COMConnection& connection, const COMMessage&) {
                                if (owner_lets_go) {
                                  // Releases the connection in the middle of its own transaction,
                                  // which must still be able to end with a proper status.
                                  client.reset();
                                  return 0;
                                }
                                return COMDispatch(COMClose{&connection});
                              }};
    EXPECT_EQ(COMDispatch(request), kClosedInCallback);
    EXPECT_LT(told, 0);
  }
}

TEST_F(InProcess, AHandlerCanCloseItsClientAndItsEndPoint) {
  Register(100, 100,
           [](COMConnection& client, const COMMessage&) { return COMDispatch(COMClose{&client}); });
  Register(101, 101, [this](COMConnection&, const COMMessage&) {
    // Closes the end point under its own running handler. The test sends this code after the
    // others, since no transaction gets through afterwards.
    end_point_.reset();
    return 0;
  });
  const OwnedConnection first = Connect();
  const OwnedConnection second = Connect();
  EXPECT_EQ(COMDispatch(COMTransact{.connection = first.get(), .code = 100}), kConnectionLost);
  EXPECT_EQ(COMDispatch(COMTransact{.connection = first.get(), .code = 100}), kConnectionLost);
  EXPECT_EQ(COMDispatch(COMTransact{.connection = second.get(), .code = 101}), kConnectionLost);
  COMConnect third{.address = "KXLOCAL:test"};
  EXPECT_EQ(COMDispatch(third), kNotListening);
}

TEST_F(InProcess, ModulesKeepDataWithAClientUntilItGoes) {
  struct Data {
    Data(std::string& to, char letter) : log(to), name(letter) {}
    // Each destroyed object adds its letter, so the log shows when and in which order data is let
    // go.
    ~Data() { log += name; }
    std::string& log;
    const char name;
  };
  struct Other : Data {
    using Data::Data;
  };
  std::string log;
  Register(100, 100, [&](COMConnection& client, const COMMessage& request) {
    EXPECT_EQ(client.AcceptedBy(), end_point_.get());
    if (request.parameter == 1) client.SetUserData(std::make_shared<Data>(log, 'a'));
    if (request.parameter == 2) client.SetUserData(std::make_shared<Data>(log, 'b'));
    if (request.parameter == 3) client.SetUserData(client.UserData<Data>());
    if (request.parameter == 4) client.SetUserData(std::make_shared<Other>(log, 'c'));
    return client.UserData<Data>() == nullptr ? -1 : 0;
  });
  OwnedConnection client = Connect();
  const auto send = [&](uint32_t parameter) {
    return COMDispatch(
        COMTransact{.connection = client.get(), .code = 100, .parameter = parameter});
  };
  EXPECT_EQ(send(0), -1);
  EXPECT_EQ(send(1), 0);
  EXPECT_EQ(send(2), 0);
  EXPECT_EQ(log, "a");
  // Parameter 3 has ended the second object and left no Data to find, hence -1 and the new "b".
  EXPECT_EQ(send(3), -1);
  EXPECT_EQ(log, "ab");
  send(1);
  send(4);
  // Parameter 1 stored a new "a", 4 replaced it, and "c" goes with the client: the log grows from
  // "ab" to "aba" to "abca".
  client.reset();
  EXPECT_EQ(log, "abca");
}

TEST_F(InProcess, TracesOfAServerReachItsClient) {
  Register(100, 100, [](COMConnection& client, const COMMessage&) {
    KXELGTrace trace;
    trace.connection = &client;
    KXELG_TraceAppend(trace, "two streets");
    // Goes through SendTrace, which the transport gave to the kernel, and so reaches the client as
    // a reply of code kTraceMessage while the transaction still runs.
    return KXELG_SendTrace(trace);
  });
  const OwnedConnection client = Connect();
  std::string text;
  EXPECT_EQ(COMDispatch(COMTransact{.connection = client.get(),
                                    .code = 100,
                                    .reply =
                                        [&](COMConnection&, const COMMessage& reply) {
                                          if (reply.code == kTraceMessage) text = Text(reply);
                                          return 0;
                                        }}),
            0);
  EXPECT_TRUE(text.starts_with("two streets")) << text;
}

TEST_F(TransportTest, AnEndPointAcceptsNoMoreClientsThanItMay) {
  Open({.connections = 1, .in_callers_thread = true});
  OwnedConnection first = Connect();
  COMConnect second{.address = "KXLOCAL:test"};
  EXPECT_EQ(COMDispatch(second), kTooManyConnections);
  // Letting go of the first connection frees its place at once, and the request that failed can be
  // used again.
  first.reset();
  EXPECT_EQ(COMDispatch(second), 0);
}

TEST(Transport, NeedsTheKernelAndHasTexts) {
  // No fixture here, because TransportTest would have started the kernel. The same request gives
  // -2461 before the kernel lives and -2456 after, as nobody listens.
  COMConnect connect{.address = "KXLOCAL:test"};
  EXPECT_EQ(COMDispatch(connect), kKernelNotStarted);
  const TestKernel kernel;
  EXPECT_EQ(COMDispatch(connect), kNotListening);
  // A text that begins with "Error " counts as missing. The range stops short of -2479, with which
  // callbacks end a transaction.
  for (KXStatus code = -2478; code <= -2450; ++code) {
    EXPECT_FALSE(std::string(KXErrorText(code)).starts_with("Error ")) << code;
  }
  EXPECT_STREQ(KXErrorText(kUnknownMessage),
               "No registered function was found for this transaction number");
}

}  // namespace
}  // namespace transport
