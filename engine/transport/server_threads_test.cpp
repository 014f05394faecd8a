// End points that serve their clients in threads of their own, reached in process and over TCP.
#include "engine/transport/server_threads.h"

#include <atomic>
#include <chrono>
#include <ctime>
#include <latch>
#include <thread>
#include <vector>

#include "engine/transport/management.h"
#include "engine/transport/testing/transport_fixture.h"
#include "kernel/date.h"
#include "kernel/thread.h"

namespace transport {
namespace {

class ServerThreadsTest : public TransportTest, public testing::WithParamInterface<const char*> {
 protected:
  ServerThreadsTest()
      : TransportTest(GetParam() == std::string("KXTCPIP") ? TcpAddress() : "KXLOCAL:test") {}
};
INSTANTIATE_TEST_SUITE_P(Over, ServerThreadsTest, testing::Values("KXLOCAL", "KXTCPIP"),
                         [](const auto& transport) { return std::string(transport.param); });

class LocalServerThreads : public TransportTest {
 protected:
  LocalServerThreads() : TransportTest("KXLOCAL:test") {}
};

// Holds threads until another thread lets them go. The wait is bounded: when it runs out, the
// expectation fails but the thread goes on, so a test that is stuck still comes to its joins.
class Gate {
 public:
  Gate() { KXEventCreate(event_); }
  void Open() { KXEventSet(event_); }
  void Wait() { EXPECT_TRUE(KXEventTest(event_, 30000)); }

 private:
  KXEvent event_;
};

// Returns what the transaction ends with: the handler's result, or kConnectionLost when the
// connection is gone. Without a reply callback, only this status shows what happened.
KXStatus Send(const OwnedConnection& client, uint32_t code, uint32_t parameter = 0,
              COMReplyCallback reply = {}) {
  return COMDispatch(COMTransact{
      .connection = client.get(), .code = code, .parameter = parameter, .reply = std::move(reply)});
}

TEST_P(ServerThreadsTest, ManyClientsGetTheirOwnAnswersInOrder) {
  Open({.worker_threads = 3});
  // Both the replies and the result are derived from the parameter, so an answer that reached the
  // wrong client or request would show. For the parameter 30005 there are ten replies with 30005
  // and the result is -30005.
  Register(100, 100, [](COMConnection& client, const COMMessage& request) -> KXStatus {
    for (uint32_t i = 0; i < 10; ++i) {
      COMDispatch(COMReply{.connection = &client, .code = i, .parameter = request.parameter});
    }
    return -static_cast<KXStatus>(request.parameter);
  });
  std::vector<std::thread> clients;
  for (uint32_t number = 1; number <= 8; ++number) {
    clients.emplace_back([&, number] {
      const OwnedConnection client = Connect();
      for (uint32_t i = 0; i < 200; ++i) {
        // Unique for each request, because i stays below 10000: client 1 uses 10000 to 10199 and
        // client 8 uses 80000 to 80199.
        const uint32_t parameter = number * 10000 + i;
        uint32_t replies = 0;
        const auto count = [&](COMConnection&, const COMMessage& reply) {
          // The handler numbers its replies from 0, so comparing the code with the running count
          // finds replies that are missing, doubled or out of order.
          EXPECT_EQ(reply.code, replies++);
          EXPECT_EQ(reply.parameter, parameter);
          return 0;
        };
        EXPECT_EQ(Send(client, 100, parameter, count), -static_cast<KXStatus>(parameter));
        EXPECT_EQ(replies, 10U);
      }
    });
  }
  for (std::thread& client : clients) client.join();
}

// Only beside work that has become long is one more served, as long as none ends.
TEST_P(ServerThreadsTest, NoMoreAreServedAtOnceThanThereAreWorkers) {
  constexpr int kWorkers = 3, kLongWork = 100;
  Open({.worker_threads = kWorkers});
  // Taken before any request is sent, so none of the work can count as long before start +
  // kLongWork.
  const int64_t start = kernel::SteadyMilliseconds();
  std::latch all_busy(kWorkers);
  Gate finish;
  std::atomic<int64_t> next_began = 0;
  Register(100, 101, [&](COMConnection&, const COMMessage& request) {
    if (request.code == 101) {
      next_began = kernel::SteadyMilliseconds();
    } else {
      all_busy.count_down();
      finish.Wait();
    }
    return 0;
  });
  std::vector<std::thread> clients;
  const auto send = [&](uint32_t code) {
    clients.emplace_back([this, code] { EXPECT_EQ(Send(Connect(), code), 0); });
  };
  for (int i = 0; i < kWorkers; ++i) send(100);
  // The next request may be sent only when all three workers are inside the handler; otherwise a
  // free one could serve it early and rightly.
  all_busy.wait();
  send(101);
  // The workers are held until more than 100 ms have passed, so none becomes free early. With a
  // start at 5000 the gate opens at 5101 or later, and a request that began at 5100 or before was
  // served beside three busy workers.
  while (kernel::SteadyMilliseconds() <= start + kLongWork) {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  finish.Open();
  for (std::thread& client : clients) client.join();
  // Read after the joins, when the request with code 101 has surely been served. The initial 0
  // would fail here too.
  EXPECT_GT(next_began, start + kLongWork);
}

TEST_P(ServerThreadsTest, QuestionsAboutTheServerAreAnsweredWhileAllWorkersAreBusy) {
  Open({.worker_threads = 1});
  Gate started;
  Gate finish;
  Register(100, 100, [&](COMConnection&, const COMMessage&) {
    started.Open();
    finish.Wait();
    return 0;
  });
  Register(1701, 1800, [](COMConnection&, const COMMessage&) { return -5; });
  const OwnedConnection busy = Connect();
  std::thread other([&] { EXPECT_EQ(Send(busy, 100), 0); });
  // Makes sure that the only worker is taken before the question is sent.
  started.Wait();
  const OwnedConnection client = Connect();
  // The gate opens only after this line, so an answer that needed the worker would be held up
  // until the wait in the handler runs out and fails. The result -5 shows that the handler for
  // 1701 gave the answer.
  EXPECT_EQ(Send(client, 1701), -5);
  finish.Open();
  other.join();
}

TEST_P(ServerThreadsTest, LongWorkAndUpkeepKeepNobodyWaiting) {
  // Declares all its codes to be upkeep and blocks until the gate opens. It only refers to the
  // gate, which must therefore outlive the requests; the joins at the end see to that.
  class Upkeep final : public Handler {
   public:
    explicit Upkeep(Gate& finish) : finish_(finish) {}
    KXStatus HandleMessage(COMConnection&, const COMMessage&) override {
      finish_.Wait();
      return 0;
    }
    bool IsUpkeep(uint32_t) const override { return true; }

   private:
    Gate& finish_;
  };
  const bool has_watcher = address_.starts_with("KXTCPIP");
  Open({.worker_threads = 2});
  Gate finish;
  ASSERT_EQ(COMDispatch(COMRegister{.end_point = end_point_.get(),
                                    .first_code = 200,
                                    .last_code = 200,
                                    .handler = std::make_shared<Upkeep>(finish)}),
            0);
  Register(100, 101, [&](COMConnection&, const COMMessage& request) {
    if (request.code == 100) finish.Wait();
    return 0;
  });
  std::vector<std::thread> others;
  for (int i = 0; i < 10; ++i) {
    // Over TCP five of the ten requests are ordinary long work (code 100, for even i) and five are
    // upkeep. In process all ten are upkeep.
    const uint32_t code = has_watcher && i % 2 == 0 ? 100 : 200;
    others.emplace_back([this, code] { EXPECT_EQ(Send(Connect(), code), 0); });
  }
  // Each short request comes over a new connection and has to be answered before the gate opens,
  // although ten others that block were sent for only two workers.
  for (int i = 0; i < 20; ++i) EXPECT_EQ(Send(Connect(), 101), 0);
  finish.Open();
  for (std::thread& other : others) other.join();
}

// However the work is cut up. Where the second of them asks too late to be there when the thread is
// free, as on a very busy machine, nothing is proved.
TEST_F(LocalServerThreads, WhoeverKeptThemBusyComesBehindOthers) {
  constexpr uint32_t kBusy = 1, kOther = 2;
  const std::vector<uint32_t> expected = {kOther, kBusy};
  std::vector<uint32_t> served;
  // served starts empty and so differs from expected, which makes the first attempt certain. Later
  // ones run only while the order was not the expected one.
  for (int attempt = 0; attempt < 20 && served != expected; ++attempt) {
    Open({.worker_threads = 1});
    Gate started, finish;
    served.clear();
    Register(100, 102, [&](COMConnection&, const COMMessage& request) {
      if (request.code == 100) {
        // std::clock counts processor time and not time that passes, so the loop really computes
        // for about 10 ms. Sleeping would not use up anything.
        const std::clock_t end = std::clock() + 10 * CLOCKS_PER_SEC / 1000;
        while (std::clock() < end) {
        }
      } else if (request.code == 101) {
        started.Open();
        finish.Wait();
      } else {
        served.push_back(request.parameter);
      }
      return 0;
    });
    const OwnedConnection busy = Connect(), other = Connect(), holder = Connect();
    // Five requests of 10 ms each put about 50 ms of work to the account of this client, while the
    // other one has used nothing.
    for (int i = 0; i < 5; ++i) EXPECT_EQ(Send(busy, 100), 0);

    std::vector<std::thread> clients;
    clients.emplace_back([&] { EXPECT_EQ(Send(holder, 101), 0); });
    started.Wait();
    // The busy client asks first and the other about 20 ms later, both while the holder keeps the
    // only worker. Serving by arrival would give {1, 2}; the test wants {2, 1}.
    for (const auto& [client, number] : {std::pair(&busy, kBusy), std::pair(&other, kOther)}) {
      clients.emplace_back(
          [client = client, number = number] { EXPECT_EQ(Send(*client, 102, number), 0); });
      // Gives the request time to arrive before the next is sent or the worker is let go.
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    finish.Open();
    for (std::thread& client : clients) client.join();
    // The handler refers to the gates of this attempt, so the end point goes before they do.
    end_point_.reset();
  }
  EXPECT_EQ(served, expected);
}

TEST_P(ServerThreadsTest, ClientsAreServedAfterTheLimitWasLowered) {
  constexpr int kThreads = 4;
  Open({.worker_threads = kThreads});
  std::latch all_busy(kThreads);
  Register(100, 101, [&](COMConnection&, const COMMessage& request) {
    // Each handler waits until four have arrived. The requests can end only if four threads serve
    // at the same time, so afterwards the end point has really had that many.
    if (request.code == 100) all_busy.arrive_and_wait();
    return 0;
  });
  std::vector<std::thread> clients;
  for (int i = 0; i < kThreads; ++i) {
    clients.emplace_back([&] { EXPECT_EQ(Send(Connect(), 100), 0); });
  }
  for (std::thread& client : clients) client.join();

  COMLimits limits{.end_point = end_point_.get(), .worker_threads = 1};
  ASSERT_EQ(COMDispatch(limits), 0);
  const OwnedConnection client = Connect();
  // Eight requests in turn, twice the former number of threads, must all be answered under the new
  // limit of one.
  for (int i = 0; i < 2 * kThreads; ++i) EXPECT_EQ(Send(client, 101), 0);
}

// The server still works for the transaction that its client has ended; none of that may be taken
// for an answer to the next one.
TEST_P(ServerThreadsTest, AnEndedTransactionLeavesNothingBehind) {
  // The client ends its transaction in one of two ways: from the reply callback, or from the
  // callback that is called while it waits.
  for (const bool ended_while_waiting : {false, true}) {
    Open({.worker_threads = 2});
    Gate ended;
    Register(100, 100, [&](COMConnection& client, const COMMessage& request) -> KXStatus {
      const COMReply reply{.connection = &client, .code = 1, .parameter = request.parameter};
      COMDispatch(reply);
      if (request.parameter == 2) return 0;
      ended.Wait();
      // Sent only after the client has given up the first transaction. This reply with parameter 1
      // and the result -1 are the leftovers that the second transaction must not see.
      COMDispatch(reply);
      return -1;
    });
    const OwnedConnection client = Connect();
    COMTransact first{.connection = client.get(), .code = 100, .parameter = 1};
    if (ended_while_waiting) {
      first.waiting = [] { return kEndTransaction; };
    } else {
      first.reply = [](COMConnection&, const COMMessage&) { return kEndTransaction; };
    }
    // Ending the transaction oneself gives 0. The handler cannot have returned its -1 yet, since
    // the gate is still closed.
    EXPECT_EQ(COMDispatch(first), 0);
    ended.Open();
    std::vector<uint32_t> replies;
    EXPECT_EQ(Send(client, 100, 2,
                   [&](COMConnection&, const COMMessage& reply) {
                     replies.push_back(reply.parameter);
                     return 0;
                   }),
              0);
    // A late reply would add a 1 to this list, and a late result would have made the second Send
    // return -1.
    EXPECT_EQ(replies, std::vector<uint32_t>{2});
    end_point_.reset();
  }
}

TEST_P(ServerThreadsTest, ClosingTheEndPointEndsWaitingClientsAndRunningHandlers) {
  Open({.worker_threads = 1});
  Gate started;
  std::atomic<bool> returned = false;
  Register(100, 100, [&](COMConnection& client, const COMMessage&) {
    started.Open();
    // The handler replies without end, so only a failing dispatch gets it out of the loop. Closing
    // the end point has to cause that failure.
    KXStatus status = 0;
    while (status == 0) {
      status = COMDispatch(COMReply{.connection = &client, .code = 1});
    }
    EXPECT_EQ(status, kConnectionLost);
    returned = true;
    return 0;
  });
  std::vector<OwnedConnection> connections;
  for (int i = 0; i < 3; ++i) connections.push_back(Connect());
  std::vector<std::thread> clients;
  // The vector is complete before the first thread starts; growing it later would move the
  // connections to which the threads refer.
  for (const OwnedConnection& connection : connections) {
    clients.emplace_back([&] { EXPECT_EQ(Send(connection, 100), kConnectionLost); });
  }
  started.Wait();
  end_point_.reset();
  // Checked right after the reset and before the joins: closing must itself wait until the running
  // handler has returned. One of the three clients was being served, while the others had no
  // worker.
  EXPECT_TRUE(returned);
  for (std::thread& client : clients) client.join();
}

TEST_P(ServerThreadsTest, ThreadsThatShareAConnectionTakeTurns) {
  for (const bool in_callers_thread : {false, true}) {
    Open({.worker_threads = 2, .in_callers_thread = in_callers_thread});
    Register(100, 100, [](COMConnection& client, const COMMessage& request) {
      COMDispatch(COMReply{.connection = &client, .code = 1, .parameter = request.parameter});
      return 0;
    });
    const OwnedConnection client = Connect();
    std::vector<std::thread> callers;
    for (uint32_t number = 0; number < 4; ++number) {
      callers.emplace_back([&, number] {
        for (int i = 0; i < 200; ++i) {
          // No caller has this number, as they go from 0 to 3. It stays when no reply comes, and
          // the reply for another caller would show as a different number.
          uint32_t answer = ~0U;
          Send(client, 100, number, [&](COMConnection&, const COMMessage& reply) {
            answer = reply.parameter;
            return 0;
          });
          EXPECT_EQ(answer, number);
        }
      });
    }
    for (std::thread& caller : callers) caller.join();
    end_point_.reset();
  }
}

TEST_P(ServerThreadsTest, AllWhoWaitForTheirTurnLearnThatTheConnectionHasEnded) {
  constexpr int kCallers = 6;
  Open({.worker_threads = 1});
  std::latch calling(kCallers);
  Register(100, 100, [&](COMConnection& client, const COMMessage&) {
    // Holds the first request until all six callers are about to send. Whoever comes only after
    // the close must get the same status as those who were already waiting for their turn.
    calling.wait();
    return COMDispatch(COMClose{&client});
  });
  const OwnedConnection client = Connect();
  std::vector<std::thread> callers;
  for (int i = 0; i < kCallers; ++i) {
    callers.emplace_back([&] {
      calling.count_down();
      EXPECT_EQ(Send(client, 100), kConnectionLost);
    });
  }
  for (std::thread& caller : callers) caller.join();
}

// Clients come, ask and vanish in the middle of an answer while the end point closes.
TEST_P(ServerThreadsTest, ClientsMayVanishAtAnyTime) {
  for (const bool in_callers_thread : {false, true}) {
    Open({.worker_threads = 4, .in_callers_thread = in_callers_thread});
    Register(100, 100, [](COMConnection& client, const COMMessage&) {
      client.SetUserData(std::make_shared<std::string>("data"));
      for (int i = 0; i < 5; ++i) COMDispatch(COMReply{.connection = &client, .code = 1});
      return 0;
    });
    std::vector<std::thread> clients;
    std::atomic<int> served = 0;
    for (int number = 0; number < 6; ++number) {
      clients.emplace_back([&, number] {
        for (;;) {
          COMConnect connect{.address = address_};
          // The only way out of the loop. Once the end point is closed, connecting fails and the
          // thread ends, so the joins below depend on it.
          if (COMDispatch(connect) != 0) return;
          int replies = 0;
          Send(connect.connection, 100, 0, [&](COMConnection&, const COMMessage&) {
            // Clients 1 to 5 drop their connection inside the callback for the reply with their
            // number, client 3 after the third of five. Client 0 never does so, since the count
            // starts at 1.
            if (++replies == number) connect.connection.reset();
            return 0;
          });
          ++served;
        }
      });
    }
    while (served < 300) std::this_thread::yield();
    // At least 300 transactions have returned by now, and the clients go on connecting and asking
    // while the end point closes.
    end_point_.reset();
    for (std::thread& client : clients) client.join();
  }
}

}  // namespace
}  // namespace transport
