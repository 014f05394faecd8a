// A client against a server that is played byte by byte. What the server will say is sent before
// the client asks, so that most cases need no thread.
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/time.h>

#include <optional>

#include "engine/transport/tcp/frames.h"
#include "engine/transport/testing/tcp_fixture.h"

namespace transport {
namespace {

// Runs a client against a bare socket in the same process. Connect opens the client and returns
// the server's end of the socket. Ask performs one transaction and joins its replies and status to
// one string, so that a single comparison checks content, order and result. A second Connect
// replaces the client of the first.
class TcpClientThreads : public testing::Test {
 protected:
  Peer Connect(uint32_t transaction_timeout = 0) {
    COMConnect connect{listening_.port.Address(), transaction_timeout};
    EXPECT_EQ(COMDispatch(connect), 0);
    client_ = std::move(connect.connection);
    // The system completes the handshake while the socket is still in the listening queue, so the
    // client is connected before anybody accepts it.
    return listening_.Accept();
  }
  // The replies, and the result as a number.
  std::string Ask(COMTransact request = {.code = 5}) {
    std::string told;
    request.connection = client_.get();
    request.reply = [&](COMConnection&, const COMMessage& reply) {
      told += Text(reply) + " ";
      return 0;
    };
    const KXStatus status = COMDispatch(request);
    return told + std::to_string(status);
  }

  const TestKernel kernel_;
  const ListeningPeer listening_;
  OwnedConnection client_;
};

TEST_F(TcpClientThreads, SpeaksFramesAndTakesEachReplyOnce) {
  const Peer server = Connect();
  // Frame 0 comes twice but is told once, 100000 is too high a code for clients, and the gap from
  // 0 to 9 does no harm. All four data frames are acknowledged below, the probe and the results
  // are not.
  server.Send(ReceivedFrame(0) + DataFrame(0, 6, "one") + ProbeFrame() + DataFrame(0, 6, "one") +
              DataFrame(9, 100000, "internal") + DataFrame(10, 99999, "two") + ResultFrame(11, -7));
  EXPECT_EQ(Ask({.code = 5, .bytes = Bytes("first")}), "one two -7");
  int32_t number = 0;
  server.Send(ResultFrame(12, 3));
  EXPECT_EQ(Ask({.code = 5, .number = &number}), "0");
  EXPECT_EQ(number, 3);
  server.Send(ResultFrame(13, 3));
  EXPECT_EQ(Ask(), "-2460") << "who wants no number must not take it for success";
  server.Expect(DataFrame(0, 5, "first") + ReceivedFrame(0) + ReceivedFrame(0) + ReceivedFrame(9) +
                ReceivedFrame(10) + DataFrame(1, 5) + DataFrame(2, 5));
}

TEST_F(TcpClientThreads, ATransactionThatLostAReplyFailsAndTheNextOneWorks) {
  const struct {
    std::string frame;
    const char* told;
  } cases[] = {{Damaged(DataFrame(0, 6, "lost")), "kept -2478"},
               {DataFrame(0, 6, Pattern(kLongestPayload + 1)), "kept -2468"}};
  for (const auto& lost : cases) {
    const Peer server = Connect();
    // The oversized frame may not fit into the buffers of the sockets. Sent ahead on this thread,
    // it could block before Ask begins to read.
    std::thread answer(
        [&] { server.Send(lost.frame + DataFrame(1, 6, "kept") + ResultFrame(2, 0)); });
    EXPECT_EQ(Ask(), lost.told);
    answer.join();
    server.Expect(DataFrame(0, 5) + DroppedFrame(0));
    server.Send(DataFrame(3, 6, "next") + ResultFrame(4, 0));
    EXPECT_EQ(Ask(), "next 0");
  }
}

TEST_F(TcpClientThreads, AnAnswerThatIsCutAtAnyByteIsALostConnection) {
  const std::string reply = DataFrame(0, 6, "whole");
  const std::string answer = reply + ResultFrame(1, 0);
  for (size_t cut = 0; cut < answer.size(); ++cut) {
    const Peer server = Connect();
    server.Send(answer.substr(0, cut));
    // Closes one direction only: the client finds the end of the answer but can still send its
    // request.
    shutdown(server.Handle(), SHUT_WR);
    // A cut right after the reply, where cut equals reply.size(), still delivers it. The result is
    // missing, so the transaction fails all the same.
    EXPECT_EQ(Ask(), cut < reply.size() ? "-2458" : "whole -2458") << cut;
    EXPECT_FALSE(client_->Connected());
  }
}

TEST_F(TcpClientThreads, TheConnectionEndsForGoodWithItsReason) {
  const struct {
    std::string answer;
    const char* told;
  } cases[] = {{ReceivedFrame(0) + RefusedFrame(), "-2470"},
               {"HTTP/1.1 400 Bad Request\r\n", "-2458"},
               {DataHead(0, 3, 0, 6), "-2458"},
               {DataFrame(0, 6, "half").substr(0, 21), "-2472"},
               {"", "-2472"}};
  for (const auto& [answer, told] : cases) {
    const Peer server = Connect(20);
    server.Send(answer);
    EXPECT_EQ(Ask(), told);
    // The second attempt gets the same reason again without sending anything, as the single
    // request read below shows.
    EXPECT_EQ(Ask(), told);
    EXPECT_EQ(server.Read(100), DataFrame(0, 5)) << "and then it hangs up";
  }
}

// Programs that use timers or a profiler get signals all the time.
TEST_F(TcpClientThreads, SignalsNeitherEndNorProlongTheWait) {
  const Peer server = Connect(100);
  struct sigaction action = {};
  // A handler that does nothing is needed: the default action would end the process, and an
  // ignored signal would interrupt no system call.
  action.sa_handler = [](int) {};
  ASSERT_EQ(sigaction(SIGALRM, &action, nullptr), 0);
  const itimerval often = {{0, 5000}, {0, 5000}}, never = {};
  ASSERT_EQ(setitimer(ITIMER_REAL, &often, nullptr), 0);
  EXPECT_EQ(Ask(), "-2472");
  EXPECT_EQ(KXTCPWait(listening_.Handle(), POLLIN, 100, StopWaiting), kWaitTimedOut);
  setitimer(ITIMER_REAL, &never, nullptr);
}

TEST_F(TcpClientThreads, EverySignOfTheServerBeginsTheTimeAgain) {
  const Peer server = Connect(400);
  bool probed = false;
  std::chrono::steady_clock::time_point last_sign;
  const auto probe_late = [&] {
    if (std::exchange(probed, true)) return 0;
    // The 400 milliseconds since the request are over when the probe is sent. Wait reads before it
    // looks at the deadline, so the probe still counts and the time begins again.
    std::this_thread::sleep_for(std::chrono::milliseconds(400));
    last_sign = std::chrono::steady_clock::now();
    server.Send(ProbeFrame());
    return 0;
  };
  EXPECT_EQ(Ask({.code = 5, .waiting = probe_late}), "-2472");
  // The deadline is kept in whole milliseconds, so a fraction of one may be missing.
  EXPECT_GE(std::chrono::steady_clock::now() - last_sign, std::chrono::milliseconds(399));
}

TEST_F(TcpClientThreads, WhatTheSocketDoesNotTakeAtOnceFollowsWhileTheClientWaits) {
  const Peer server = Connect();
  const std::string piece = Pattern(client_->maxPayload());
  EXPECT_EQ(Ask({.code = 5, .bytes = Bytes(piece + "x")}), "-2468");

  constexpr uint16_t kContinuations = 16;
  std::optional<std::thread> reader;
  const auto flood = [&] {
    if (reader) return 0;
    for (int i = 0; i < kContinuations; ++i) {
      EXPECT_EQ(COMDispatch(COMContinue{client_.get(), Bytes(piece)}), 0);
    }
    // Nobody reads until all 16 continuations are handed over, so what the sockets do not hold has
    // to wait in the client.
    reader.emplace([&] {
      for (uint16_t i = 0; i <= kContinuations; ++i) {
        const std::string frame = DataFrame(i, i == 0 ? 5 : 0, piece);
        EXPECT_TRUE(server.Read(frame.size()) == frame);
      }
      // Comes after the last piece was read, so Ask cannot return while output is still left over.
      server.Send(ResultFrame(0, 0));
    });
    return 0;
  };
  EXPECT_EQ(Ask({.code = 5, .bytes = Bytes(piece), .waiting = flood}), "0");
  reader->join();
}

TEST_F(TcpClientThreads, AnotherThreadEndsTheWaitByClosing) {
  const Peer server = Connect();
  std::thread closer([&] {
    // Once the request has arrived, the transaction is under way and the close meets its wait.
    server.Expect(DataFrame(0, 5));
    EXPECT_EQ(COMDispatch(COMClose{client_.get()}), 0);
  });
  EXPECT_EQ(Ask(), "-2458");
  closer.join();
}

TEST_F(TcpClientThreads, AWatchGivesUpOnAServerThatOnlyHangs) {
  const Peer server = Connect();
  int looks = 0;
  const Watch watch([&] { return ++looks == 2; });
  EXPECT_EQ(Ask(), "-2472");
  EXPECT_FALSE(client_->Connected());
}

TEST_F(TcpClientThreads, AnIdleConnectionFindsOutThatItsServerHasGone) {
  Peer server = Connect();
  EXPECT_EQ(COMDispatch(COMCheckIdle{client_.get()}), 0);
  server.Close();
  EXPECT_TRUE(Eventually([&] { return COMDispatch(COMCheckIdle{client_.get()}) != 0; }));
  EXPECT_FALSE(client_->Connected());
}

TEST_F(TcpClientThreads, TextGoesAndComesWithoutFrames) {
  const Peer server = Connect();
  server.Send("\2OK");
  shutdown(server.Handle(), SHUT_WR);
  EXPECT_EQ(Ask({.code = 2601, .bytes = Bytes("GET /"), .raw_replies = true}), "\2OK -2458");
  EXPECT_EQ(server.Read(100), "GET /");
}

TEST_F(TcpClientThreads, AServerThatCannotBeReachedIsLostAndTheLogSaysWhy) {
  const TestPort closed;
  // With its queue full, a server lets further clients wait.
  ASSERT_EQ(listen(listening_.Handle(), 0), 0);
  // Takes the place in the queue, so that the third case gets no answer and runs into its connect
  // timeout of 100 milliseconds.
  const Peer in_the_queue(listening_.port);
  ASSERT_EQ(KXTCPWait(listening_.Handle(), POLLIN, kTestPatience, StopWaiting), 0);
  const struct {
    std::string address;
    const char* reason;
  } cases[] = {{closed.Address(), "Connection not accepted at host"},
               {"KXTCPIP:no..host:7", "Host not found"},
               {listening_.port.Address(), "Failed to connect to target"}};
  for (const auto& [address, reason] : cases) {
    COMConnect connect{.address = address, .connect_timeout = 100};
    EXPECT_EQ(COMDispatch(connect), kConnectionLost);
    EXPECT_EQ(connect.connection, nullptr);
    EXPECT_THAT(kernel_.Log(), testing::HasSubstr(reason));
  }
  EXPECT_THAT(kernel_.Log(), testing::HasSubstr("In TCPIPTalk"));
}

}  // namespace
}  // namespace transport
