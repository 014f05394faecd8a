// A server and clients that do everything wrong. It must go on answering the others, and give back
// what they have cost.
#include "engine/transport/tcp/tcp_server.h"

#include <malloc.h>
#include <sys/resource.h>
#include <sys/socket.h>

#include <atomic>
#include <filesystem>
#include <latch>

#include "engine/transport/end_point.h"
#include "engine/transport/served_connection.h"
#include "engine/transport/server_threads.h"
#include "engine/transport/tcp/frame_socket.h"
#include "engine/transport/tcp/frames.h"
#include "engine/transport/testing/tcp_fixture.h"
#include "kernel/date.h"
#include "kernel/thread.h"

// There when a sanitizer has taken over the heap.
extern "C" [[gnu::weak]] size_t __sanitizer_get_current_allocated_bytes();

namespace transport {
namespace {

// A measurement of the heap and the open descriptors, taken when the object is made, since the two
// functions initialize its members. Assigning {} therefore measures anew.
struct Usage {
  static size_t Memory() {
    // The symbol is weak, so its address is null unless a sanitizer is linked in. Without one the
    // C library is asked, for blocks in its arenas and for those mapped on their own.
    if (__sanitizer_get_current_allocated_bytes) return __sanitizer_get_current_allocated_bytes();
    const struct mallinfo2 heap = mallinfo2();
    return heap.uordblks + heap.hblkhd;
  }
  static ptrdiff_t Descriptors() {
    // The descriptor that the listing itself opens is counted too, but in every measurement, so it
    // does not matter in a comparison.
    return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
  }

  size_t memory = Memory();
  ptrdiff_t descriptors = Descriptors();
};

void LimitDescriptors(rlim_t count) {
  rlimit limit = {};
  ASSERT_EQ(getrlimit(RLIMIT_NOFILE, &limit), 0);
  // Lowers the soft limit alone, so a later call can raise it again up to the hard one.
  limit.rlim_cur = count;
  ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &limit), 0);
}

// Counts processor time of this thread, not time on the clock: sleeping or waiting for a processor
// would not make the work long.
void WorkFor(int milliseconds) {
  const auto worked = [] {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return time.tv_sec * 1000 + time.tv_nsec / 1000000;
  };
  for (const auto end = worked() + milliseconds; worked() < end;) {
  }
}

// Keeps a well-behaved client, the witness, connected while others misbehave. Start opens the
// server, connects the witness and measures; ExpectAnswers shows that the server still serves;
// ExpectAllBack waits until clients, descriptors and memory are back at the measurement. A test
// has to close its own clients first, which is why some keep them in an inner block.
class TcpServerThreads : public TcpServerTest {
 protected:
  static constexpr uint32_t kLarge = 200;  // is answered with 10 MB
  static constexpr uint16_t kPieces = 20;

  void TearDown() override { end_point_.reset(); }  // its handlers use what is below

  // Begins with one client that behaves, and with all that the server keeps for good.
  void Start(COMOpenEndPoint options) {
    Open(std::move(options));
    Register(kLarge, kLarge, [this](COMConnection& client, const COMMessage&) {
      KXStatus status = 0;
      for (int i = 0; status == 0 && i < kPieces; ++i) {
        status = COMDispatch(COMReply{&client, kLarge, 0, Bytes(piece_)});
      }
      return status;
    });
    witness_ = Connect();
    ExpectAnswers();
    // The client's name, once it is found, stands in place of its numbers.
    std::string name;
    KXTCPGetAddress(Loopback(port_), nullptr, &name);
    const std::string host = "KXTCPIP:" + (name.empty() ? "127.0.0.1" : name) + ":";
    const std::shared_ptr<COMConnection> served = end_point_->Connections().at(0);
    EXPECT_TRUE(Eventually([&] { return served->Address().starts_with(host); }));
    before_ = {};
  }
  void ExpectAnswers() { EXPECT_EQ(Echo(witness_, "still there?"), "still there?"); }
  size_t Clients() const { return end_point_->Connections().size(); }

  // Each thread keeps 50 KB for its history of errors, but not one large message would fit.
  void ExpectMemoryBack() {
    EXPECT_TRUE(Eventually([&] { return Usage::Memory() < before_.memory + 1000000; }))
        << Usage::Memory() << " after " << before_.memory;
  }
  void ExpectAllBack() {
    // Whoever came before this client has been accepted when it has its answer.
    EXPECT_EQ(Echo(Connect(), "last"), "last");
    EXPECT_TRUE(Eventually([&] { return Clients() == 1; })) << Clients();
    EXPECT_TRUE(Eventually([&] { return Usage::Descriptors() <= before_.descriptors; }));
    ExpectMemoryBack();
    ExpectAnswers();
  }

  const std::string piece_ = Pattern(500000);
  OwnedConnection witness_;
  Usage before_;
};

TEST_F(TcpServerThreads, CarriesMessagesOfEverySizeAndKeepsNoRoomForThem) {
  Start({});
  EXPECT_EQ(witness_->maxPayload(), 512000U);
  for (const size_t size : {0, 1, 2029, 2048, 2049, 4077, 4096, 70000, 512000}) {
    const std::string text = Pattern(size);
    EXPECT_TRUE(Echo(witness_, text) == text) << size;
  }
  Register(300, 300, [&](COMConnection& client, const COMMessage&) {
    return COMDispatch(COMReply{&client, 1, 0, Bytes(Pattern(client.maxPayload() + 1))});
  });
  EXPECT_EQ(COMDispatch(COMTransact{witness_.get(), 300}), kMessageTooLong);
  ExpectAllBack();
}

// The handler takes its next step when the client has seen the last one, so the test fails if
// replies are kept until the handler returns. The third reply makes the client send ABORT, which
// the handler receives while it is still running, and its -8408 becomes the result.
TEST_F(TcpServerThreads, RepliesArriveWhileTheHandlerWorksAndTheClientCanStopIt) {
  for (const uint16_t workers : {1, 4}) {
    Open({.worker_threads = workers});
    std::atomic<uint32_t> seen = 0;
    Register(300, 300, [&](COMConnection& client, const COMMessage&) {
      for (uint32_t step = 1; step <= 3; ++step) {
        EXPECT_EQ(COMDispatch(COMPoll{&client}), kNoMessage);
        EXPECT_EQ(COMDispatch(COMReply{&client, 301, step}), 0);
        EXPECT_TRUE(Eventually([&] { return seen == step; }));
      }
      COMReceive stop{&client};
      EXPECT_TRUE(Eventually([&] { return COMDispatch(stop) == 0; }));
      return Text(stop.message) == "ABORT" ? -8408 : 0;
    });
    const auto progress = [&](COMConnection& server, const COMMessage& reply) {
      seen = reply.parameter;
      return seen < 3 ? 0 : COMDispatch(COMContinue{&server, Bytes("ABORT")});
    };
    // A server in steady use holds replies back more often than a fresh one.
    const OwnedConnection client = Connect();
    for (int i = 0; i < 20; ++i) {
      seen = 0;
      EXPECT_EQ(Echo(client, "before"), "before");
      EXPECT_EQ(COMDispatch(COMTransact{client.get(), 300, 0, {}, progress}), -8408);
    }
    end_point_.reset();
  }
}

TEST_F(TcpServerThreads, TheEleventhClientOfTenIsRefusedUntilOneLeaves) {
  Start({.connections = 10});
  // Has sent no message and so takes none of the ten places. The witness and the nine clients
  // below fill them.
  const Peer says_nothing(port_);
  std::vector<OwnedConnection> clients;
  for (int i = 2; i <= 10; ++i) {
    clients.push_back(Connect());
    EXPECT_EQ(Echo(clients.back(), "in"), "in");
  }
  EXPECT_EQ(Echo(Connect(), "in"), "-2470");

  const Peer patient(port_);
  patient.Send(DataFrame(0, kEcho, "now?"));
  patient.Expect(ReceivedFrame(0) + RefusedFrame());
  clients.pop_back();
  ASSERT_TRUE(Eventually([&] { return Clients() == 9; }));
  // The refusal left the socket open, so the same client can ask again, with the next number, once
  // a place is free.
  patient.Send(DataFrame(1, kEcho, "now?"));
  patient.Expect(FirstEcho(1, "now?"));
}

// Each sends two requests, and so asks for much. Others that are served only once the work of these
// has become long, as on a very busy machine, are no proof.
TEST_F(TcpServerThreads, WhoAsksForMuchLeavesTurnsToOthers) {
  const auto most = static_cast<uint16_t>(TurnsForMuch());
  bool is_proved = false;
  for (int attempt = 0; attempt < 20 && !is_proved; ++attempt) {
    // There is one thread more than turns for such clients, and there are two more clients than
    // turns. Without the limit all threads could be held by them, and none be left for the echo
    // below.
    Open({.worker_threads = static_cast<uint16_t>(most + 1)});
    std::atomic<bool> finish = false;
    std::atomic<uint16_t> at_work = 0;
    Register(300, 301, [&](COMConnection&, const COMMessage& request) {
      if (request.code == 300) return 0;
      ++at_work;
      Eventually([&] { return finish.load(); });
      return 0;
    });
    std::vector<Peer> peers;
    for (uint16_t i = 0; i < most + 2; ++i) {
      peers.emplace_back(port_).Send(DataFrame(0, 300) + DataFrame(1, 301) + DataFrame(2, 300));
    }
    EXPECT_TRUE(Eventually([&] { return at_work >= most; }));
    std::this_thread::sleep_for(std::chrono::milliseconds(20));  // enough for one more
    EXPECT_EQ(Echo(Connect(), "little"), "little");
    // Proof is an answer that came while exactly as many as allowed were at work. Otherwise the
    // next attempt starts with a new server.
    is_proved = at_work == most;
    finish = true;
    end_point_.reset();
  }
  EXPECT_TRUE(is_proved);
}

// The handler looks for its client in two ways, by polling or by sending 50 replies. After 50
// milliseconds of work either must let the request of the other client be served before the
// handler goes on, although there is a single worker.
TEST_F(TcpServerThreads, ANewClientWithDearWorkLetsOthersGoFirst) {
  constexpr uint16_t kManyReplies = 50;
  for (const uint16_t replies : {uint16_t{0}, kManyReplies}) {
    Open({.worker_threads = 1});
    std::atomic<bool> has_begun = false, was_served = false, was_first = false;
    Register(300, 301, [&](COMConnection& client, const COMMessage& request) {
      const auto look_for_client = [&] {
        for (uint16_t i = 0; i < replies; ++i) EXPECT_EQ(COMDispatch(COMReply{&client, 1}), 0);
        const KXStatus polled = replies == 0 ? COMDispatch(COMPoll{&client}) : kNoMessage;
        EXPECT_EQ(polled, kNoMessage);
      };
      if (request.code == 300) {
        has_begun = true;
        EXPECT_TRUE(Eventually([&] { return end_point_->Connections().size() == 2; }));
        look_for_client();
        WorkFor(50);
        look_for_client();
        was_first = was_served.load();
      } else {
        was_served = true;
      }
      return 0;
    });
    const Peer dear(port_), little(port_);
    dear.Send(DataFrame(0, 300));
    EXPECT_TRUE(Eventually([&] { return has_begun.load(); }));
    little.Send(DataFrame(0, 301));
    std::string answer = ReceivedFrame(0);
    // With 50 replies at each of two looks the replies are numbered 0 to 99 and the result frame
    // 100; with polling the result frame has number 0.
    for (uint16_t i = 0; i < 2 * replies; ++i) answer += DataFrame(i, 1);
    dear.Expect(answer + ResultFrame(2 * replies, 0));
    EXPECT_TRUE(was_first) << replies;
    end_point_.reset();
  }
}

TEST_F(TcpServerThreads, LongWorkIsRememberedHoweverSeldomItLooksForItsClient) {
  for (const int looks : {0, 1}) {
    Open({.worker_threads = 1});
    Register(300, 300, [&](COMConnection& client, const COMMessage&) {
      for (int i = 0; i < looks; ++i) EXPECT_EQ(COMDispatch(COMPoll{&client}), kNoMessage);
      WorkFor(50);
      return 0;
    });
    const OwnedConnection client = Connect();
    EXPECT_TRUE(Eventually([&] {
      EXPECT_EQ(COMDispatch(COMTransact{client.get(), 300}), 0);
      const std::shared_ptr<COMConnection> served = end_point_->Connections().at(0);
      return static_cast<const ServedConnection&>(*served).AsksForMuch();
    })) << looks;
    end_point_.reset();
  }
}

// The thread that has done the first request is then one too many, and the other one watches.
TEST_F(TcpServerThreads, WhatIsSentAheadOfLongWorkIsServedWhileOthersWorkLong) {
  Open({.worker_threads = 1});
  // The first latch holds request 300 and the second 301. Request 302 stands behind 300 on the
  // same connection, and must begin when 300 is done although 301 still works.
  std::latch first(1), second(1);
  std::atomic<uint32_t> last_begun = 0;
  Register(300, 302, [&](COMConnection&, const COMMessage& request) {
    last_begun = request.code;
    if (request.code == 300) first.wait();
    if (request.code == 301) second.wait();
    return 0;
  });
  const Peer sends_ahead(port_), other(port_);
  sends_ahead.Send(DataFrame(0, 300) + DataFrame(1, 302));
  EXPECT_TRUE(Eventually([&] { return last_begun == 300; }));
  other.Send(DataFrame(0, 301));
  EXPECT_TRUE(Eventually([&] { return last_begun == 301; }));
  first.count_down();
  EXPECT_TRUE(Eventually([&] { return last_begun == 302; }));
  second.count_down();
  end_point_.reset();  // waits for the handler, which uses the latch
}

// The port stays taken while the first end point is open. After its close the witness finds the
// connection lost, no thread is left, and the same port can be opened again without a pause.
TEST_F(TcpServerThreads, APortServesOneServerAtATimeAndIsFreeAtOnce) {
  Start({});
  COMOpenEndPoint second{.address = address_};
  EXPECT_EQ(COMDispatch(second), kPortInUse);
  EXPECT_EQ(COMDispatch(COMCloseEndPoint{end_point_.get()}), 0);
  EXPECT_EQ(Echo(witness_, "gone?"), "-2458");
  EXPECT_TRUE(Eventually([] { return KXThreadsActive() == 0; })) << "they hold up the kernel's end";
  Open({});
  EXPECT_EQ(Echo(Connect(), "back?"), "back?");
}

TEST_F(TcpServerThreads, RequestsThatAreCutAtAnyByteWaitForTheirRestOrLeaveNothing) {
  Start({});
  const std::string request = DataFrame(0, kEcho, "cut");
  for (size_t cut = 1; cut < request.size(); ++cut) {
    const Peer goes_on(port_), gives_up(port_);
    goes_on.Send(request.substr(0, cut));
    // Gives up with the same part of the request when the round ends and its socket is closed,
    // while the other one completes its request.
    gives_up.Send(request.substr(0, cut));
    ExpectAnswers();
    goes_on.Send(request.substr(cut));
    goes_on.Expect(FirstEcho(0, "cut"));
  }
  ExpectAllBack();
}

// However long the pauses are: the only worker is free for others after every byte.
TEST_F(TcpServerThreads, AClientThatSendsByteByByteHoldsUpNobody) {
  Start({.worker_threads = 1});
  const Peer slow(port_);
  for (const char byte : DataFrame(0, kEcho, "slow")) {
    ExpectAnswers();
    slow.Send({&byte, 1});
  }
  slow.Expect(FirstEcho(0, "slow"));
}

TEST_F(TcpServerThreads, GapsPassAndRepeatedDamagedAndOversizedRequestsAreNotHandled) {
  Start({});
  {
    // A complete frame inside an oversized one. If the server looked for frames in what it drops,
    // this one would be answered and the next expectation fail.
    const std::string smuggled = DataFrame(2000, kEcho, "smuggled");
    // Frame 0 is damaged at first, and since it was not taken, its repetition is handled. The
    // third time it is old and merely acknowledged.
    const struct {
      std::string sent, answer;
    } steps[] = {
        {Damaged(DataFrame(0, kEcho, "sum")), DroppedFrame(0)},
        {DataFrame(0, kEcho, "sum"), FirstEcho(0, "sum")},
        {DataFrame(0, kEcho, "again"), ReceivedFrame(0)},
        {DataFrame(1000, kEcho, "gap"),
         ReceivedFrame(1000) + DataFrame(2, kEcho, "gap") + ResultFrame(3, 0)},
        {DataFrame(999, kEcho, "late"), ReceivedFrame(999)},
        {DataFrame(1001, 0, "continues nothing"), ReceivedFrame(1001)},
        {DataFrame(1002, kEcho, smuggled + std::string(kLongestPayload, 0)),
         DroppedFrame(1002) + ResultFrame(4, kMessageTooLong)},
        {DroppedFrame(2) + ProbeFrame() + RefusedFrame() + DataFrame(1003, 99),
         ReceivedFrame(1003) + ResultFrame(5, kUnknownMessage)},
    };
    // The answers have numbers of their own. The first echo uses 0 and 1, so the one after the gap
    // has 2 and 3, and the later results 4 and 5, whatever numbers the requests carry.
    const Peer peer(port_);
    for (const auto& [sent, answer] : steps) {
      peer.Send(sent);
      peer.Expect(answer);
    }
  }
  ExpectAllBack();
}

TEST_F(TcpServerThreads, WhatIsNoFrameEndsTheConnection) {
  Start({});
  for (const std::string& nonsense : {DataHead(1, 18, 0, kEcho), std::string("GET /")}) {
    const Peer peer(port_);
    peer.Send(DataFrame(0, kEcho));
    peer.Expect(FirstEcho(0, ""));
    // A good request follows the nonsense, but the server must not look for it: it hangs up
    // without an answer.
    peer.Send(nonsense + DataFrame(2, kEcho));
    peer.ExpectHangUp();
  }
  ExpectAllBack();
}

TEST_F(TcpServerThreads, AClientThatStopsReadingTenMegabytesHoldsUpNobody) {
  Start({.worker_threads = 1});
  Peer comes_back(port_), never_does(port_);
  // Each stalled client has 10 MB coming that it does not read. The answer to the witness shows
  // that the single worker does not stay with them.
  for (const Peer* stalled : {&comes_back, &never_does}) {
    stalled->Send(DataFrame(0, kLarge));
    stalled->Expect(ReceivedFrame(0));
    ExpectAnswers();
  }
  for (uint16_t i = 0; i < kPieces; ++i) {
    const std::string frame = DataFrame(i, kLarge, piece_);
    ASSERT_TRUE(comes_back.Read(frame.size()) == frame) << i;
  }
  comes_back.Expect(ResultFrame(kPieces, 0));
  never_does.Vanish();
  // One client is gone and the other has read everything but is still connected: the memory for
  // output goes back without waiting for the end of the connection.
  ExpectMemoryBack();
  comes_back.Close();
  ExpectAllBack();
}

TEST_F(TcpServerThreads, AClientThatAsksWithoutWaitingForAnswersIsSentAway) {
  Start({.worker_threads = 2});
  Register(300, 300, [](COMConnection& client, const COMMessage&) {
    EXPECT_TRUE(Eventually([&] { return !client.Connected(); }));
    return 0;
  });
  {
    const Peer greedy(port_);
    uint16_t sent = 0;
    // Up to 200 requests of 500000 bytes make 100 MB. The server must end the connection earlier,
    // which shows as a send that fails.
    while (sent < 200 && KXTCPSend(greedy.Handle(), Bytes(DataFrame(sent, 300, piece_))) == 0) {
      ++sent;
    }
    EXPECT_LT(sent, 200);
  }
  ExpectAllBack();
}

// The first ones make room. Whoever is still sending goes on.
TEST_F(TcpServerThreads, HalfMessagesOfHundredsDoNotFillTheMemory) {
  Start({});
  {
    const std::string whole = DataFrame(0, kEcho, piece_);
    // About 450000 bytes of each message. From 170 clients that is some 76 MB, above the 64 << 20
    // bytes at which LimitMemory begins to close those who have been silent for longest.
    const size_t half = whole.size() * 9 / 10;
    std::vector<Peer> others;
    for (int i = 0; i < 170; ++i) others.emplace_back(port_).Send(whole.substr(0, half));
    others.front().ExpectHangUp();
    ExpectAnswers();
    others.back().Send(whole.substr(half));
    EXPECT_TRUE(others.back().Read(FirstEcho(0, piece_).size()) == FirstEcho(0, piece_));
  }
  ExpectAllBack();
}

TEST_F(TcpServerThreads, AnswersThatHundredsDoNotReadDoNotFillTheMemory) {
  Start({.worker_threads = 6});
  Register(300, 300, [&](COMConnection& client, const COMMessage&) {
    KXStatus status = 0;
    for (int i = 0; status == 0 && i < 3; ++i) {
      status = COMDispatch(COMReply{&client, 300, 0, Bytes(piece_)});
    }
    return status;
  });
  // The system keeps little for the sockets that are accepted.
  for (int socket = 0, size = 4096; socket < 100; ++socket) {
    int listens = 0;
    socklen_t length = sizeof(listens);
    (void)getsockopt(socket, SOL_SOCKET, SO_ACCEPTCONN, &listens, &length);
    // The accepted sockets inherit this size. What a client does not read then stays in the
    // server's own memory, where LimitMemory counts it, rather than in the system's.
    if (listens) setsockopt(socket, SOL_SOCKET, SO_SNDBUF, &size, sizeof(size));
  }
  {
    std::vector<Peer> others;
    for (int i = 0; i < 250; ++i) others.emplace_back(port_).Send(DataFrame(0, 300));
    others.back().Expect(ReceivedFrame(0));
    EXPECT_TRUE(Eventually([&] {
      ExpectAnswers();
      // Of 251 clients with the witness, fewer than 230 means that at least 22 have been sent
      // away.
      return Clients() < 230;
    })) << Clients();
  }
  ExpectAllBack();
}

TEST_F(TcpServerThreads, FiftyClientsAreServedAmongSixHundred) {
  // Both ends of 600 connections take 1200 descriptors of this process. The server begins to make
  // room at 2000 - 64 = 1936, so nobody has to leave.
  LimitDescriptors(2000);
  Start({.worker_threads = 4});
  {
    std::vector<OwnedConnection> idle;
    for (int i = 0; i < 550; ++i) {
      idle.push_back(Connect());
      ASSERT_EQ(Echo(idle.back(), "once"), "once");
    }
    std::latch all_there(50);
    std::vector<std::jthread> busy;
    for (int number = 0; number < 50; ++number) {
      busy.emplace_back([&, number] {
        const OwnedConnection client = Connect();
        for (int i = 0; i < 20; ++i) {
          const std::string text = std::to_string(number) + "/" + std::to_string(i);
          EXPECT_EQ(Echo(client, text), text);
          // After its first answer each thread waits here for the other 49, so that all 600
          // connections exist at the same time.
          if (i == 0) all_there.arrive_and_wait();
        }
      });
    }
    busy.clear();
    for (const OwnedConnection& client : idle) EXPECT_EQ(Echo(client, "twice"), "twice");
  }
  ExpectAllBack();
}

TEST_F(TcpServerThreads, RequestsWaitWhileTheirSenderDoesNotRead) {
  Start({.worker_threads = 2});
  constexpr int kPeers = 10, kRequests = 1000;
  std::atomic<int> served = 0;
  Register(300, 300, [&](COMConnection& client, const COMMessage&) {
    ++served;
    return COMDispatch(COMReply{&client, 301, 0, Bytes(piece_)});
  });
  std::string requests;
  for (uint16_t i = 0; i < kRequests; ++i) requests += DataFrame(i, 300);
  std::vector<Peer> peers;
  // Ten thousand requests with 500000 bytes of answer each would be 5 GB, none of which is read
  // for now.
  for (int i = 0; i < kPeers; ++i) peers.emplace_back(port_).Send(requests);
  // Others are answered, and the server comes to rest with no more than the sockets hold.
  for (int before = -1; std::exchange(before, served) != served;) {
    for (int i = 0; i < 20; ++i) ExpectAnswers();
  }
  constexpr size_t kMostInSockets = 8 << 20;
  EXPECT_LT(served * piece_.size(), kPeers * (kMostInSockets + FrameSocket::kAmpleOutput));

  // Who reads after all gets every answer.
  const size_t all = kRequests * piece_.size();
  EXPECT_EQ(peers[0].Read(all).size(), all);
}

TEST_F(TcpServerThreads, ASingleRequestDoesNotWaitForAllWhoSendMany) {
  Start({.worker_threads = 1});
  constexpr uint64_t kPeers = 10, kRequests = 5;
  std::atomic<bool> all_arrived = false;
  std::atomic<int> served = 0, served_before = -1;
  Register(300, 301, [&](COMConnection&, const COMMessage& request) {
    // Holds the first request until all have arrived, so that the server has to choose among all
    // the connections that wait.
    Eventually([&] { return all_arrived.load(); });
    if (request.code == 301) served_before = served.load();
    ++served;
    return 0;
  });
  auto received = [&] {
    uint64_t bytes = 0;
    for (const auto& client : end_point_->Connections()) bytes += client->BytesReceived();
    return bytes;
  };

  const uint64_t at_start = received();
  std::string requests;
  // Each request carries one byte, so the bytes received count the requests: 50 of them, and 51
  // with the single one.
  for (uint16_t i = 0; i < kRequests; ++i) requests += DataFrame(i, 300, "x");
  std::vector<Peer> peers;
  for (uint64_t i = 0; i < kPeers; ++i) peers.emplace_back(port_).Send(requests);
  EXPECT_TRUE(Eventually([&] { return received() == at_start + kPeers * kRequests; }));
  peers.emplace_back(port_).Send(DataFrame(0, 301, "x"));
  EXPECT_TRUE(Eventually([&] { return received() == at_start + kPeers * kRequests + 1; }));
  all_arrived = true;

  EXPECT_TRUE(Eventually([&] { return served == kPeers * kRequests + 1; }));
  // At most three may go before the single request, though 50 were there earlier.
  EXPECT_LE(served_before, 3);
}

TEST_F(TcpServerThreads, AHundredClientsThatVanishLeaveNothing) {
  Start({.worker_threads = 2});
  Register(300, 300, [&](COMConnection& client, const COMMessage&) {
    // Leaves 500000 bytes with the connection, which would show up in the final measurement if
    // connections were not destroyed.
    client.SetUserData(std::make_shared<std::string>(piece_));
    while (COMDispatch(COMReply{&client, 301}) == 0) std::this_thread::yield();
    return 0;
  });
  const struct {
    std::string sent;
    size_t read;
  } moments[] = {{"", 0},
                 {DataFrame(0, kEcho, piece_).substr(0, 50000), 0},
                 {DataFrame(0, kEcho), 0},
                 {DataFrame(0, 300), 20},
                 {DataFrame(0, kLarge), 1000}};
  // Each of the five moments comes twenty times, ten times with Vanish for an even number and ten
  // times with an ordinary close.
  for (int i = 0; i < 100; ++i) {
    Peer peer(port_);
    peer.Send(moments[i % 5].sent);
    peer.Read(moments[i % 5].read);
    if (i % 2 == 0) peer.Vanish();
    if (i % 10 == 0) ExpectAnswers();
  }
  ExpectAllBack();
}

TEST_F(TcpServerThreads, WithoutDescriptorsClientsAreTurnedAwayUntilThereAreSome) {
  Start({});
  // The idle witness has to go, because the server would close it to make room instead of turning
  // the new client away.
  witness_ = nullptr;
  EXPECT_TRUE(Eventually([&] { return Clients() == 0; }));
  KXTCPHandle socket = -1;
  // Opened before the descriptors run out, so that the client needs no new one when it connects.
  ASSERT_EQ(KXTCPOpenSocket(0, {}, &socket), 0);
  const Peer one_too_many(socket);
  std::vector<Peer> others;
  // Nobody makes room while the only other client waits for its first answer. One that had waited
  // long before, as on a busy machine, would.
  Register(300, 300, [&](COMConnection& client, const COMMessage&) {
    // Looking up its name takes some, and gives them back.
    std::string name;
    KXTCPGetAddress(Loopback(port_), nullptr, &name);
    EXPECT_TRUE(Eventually([&] { return client.PlainAddress().starts_with(name); }));
    LimitDescriptors(100);
    // Other threads may still do so.
    for (int round = 0; round < 20; ++round) {
      while ((socket = dup(one_too_many.Handle())) >= 0) others.emplace_back(socket);
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    EXPECT_EQ(KXTCPConnect(one_too_many.Handle(), Loopback(port_)), 0);
    one_too_many.ExpectHangUp();
    return 0;
  });
  witness_ = Connect();
  EXPECT_EQ(COMDispatch(COMTransact{witness_.get(), 300}), 0);
  ExpectAnswers();
  others.clear();
  EXPECT_EQ(Echo(Connect(), "room"), "room");
}

// Whoever says nothing goes first, then who is silent for longest, however much all of them talk.
TEST_F(TcpServerThreads, OthersMakeRoomForNewClientsWhenDescriptorsRunShort) {
  for (const bool all_talk : {false, true}) {
    LimitDescriptors(2000);
    Start({.worker_threads = 2});
    std::vector<Peer> others;
    for (int i = 0; i < 45; ++i) others.emplace_back(port_);
    // Which is no message yet.
    if (!all_talk) others[0].Send(DataFrame(0, kEcho).substr(0, 5));
    EXPECT_EQ(Echo(Connect(), "all"), "all");  // so all of them have been accepted
    for (const Peer& peer : others) {
      if (all_talk) peer.Send(DataFrame(0, kEcho));
      if (all_talk) peer.Expect(FirstEcho(0, ""));
    }
    // The witness speaks last, so the others have been silent for longer and go before it.
    ExpectAnswers();
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    // A quarter of 120 is kept back, so descriptors are short from number 90 on. The two ends of
    // the 45 others take that many by themselves, and the next client cannot come in unless
    // somebody goes.
    LimitDescriptors(120);
    EXPECT_EQ(Echo(Connect(), "room"), "room");
    others[0].ExpectHangUp();
    ExpectAnswers();
    end_point_.reset();
  }
}

TEST_F(TcpServerThreads, IdleConnectionsEndButNotThoseThatWaitForTheirHandler) {
  // The keep-alive of 1 millisecond is raised to 30 seconds, so no probe gets into the expected
  // bytes. The idle limit is 20 milliseconds.
  Open({.worker_threads = 2, .keep_alive = 1, .idle_limit = 20});
  std::latch finish(1);
  Register(300, 300, [&](COMConnection& client, const COMMessage&) {
    COMDispatch(COMReply{&client, 301});
    finish.wait();
    return 7;
  });
  const Peer says_nothing(port_), waiting(port_), idle(port_);
  waiting.Send(DataFrame(0, 300));
  waiting.Expect(ReceivedFrame(0) + DataFrame(0, 301));
  idle.Send(DataFrame(0, kEcho));
  idle.Expect(FirstEcho(0, ""));
  idle.ExpectHangUp();
  finish.count_down();
  waiting.Expect(ResultFrame(1, 7));
  // A socket without any message so far is no idle connection, and is still answered.
  says_nothing.Send(DataFrame(0, kEcho));
  says_nothing.Expect(FirstEcho(0, ""));
}

// The test is the thread that watches, and says what time it is.
TEST(TcpServerClockThreads, SilenceIsProbedAfterHalfAMinuteAtTheEarliest) {
  // A keep-alive of 10 seconds counts as 30. So 11 seconds bring no probe, 31 bring the first, 32
  // none as the first is just a second old, and 62 the second. With 0 there are no checks at all,
  // and the idle limit does not apply either.
  const struct {
    uint32_t keep_alive, idle_limit;
    std::vector<int64_t> seconds;
    std::string expected;
  } cases[] = {
      {10000, 0, {11}, ""},
      {10000, 0, {31, 32, 62}, ProbeFrame() + ProbeFrame()},
      {3600000, 0, {31}, ""},
      {0, 1000, {3600}, ""},
  };
  const TestKernel kernel;
  for (const auto& [keep_alive, idle_limit, seconds, expected] : cases) {
    // The end point lends its settings and keeps the connections. The TCP server is made apart
    // from it, so none of its threads calls Watch.
    COMOpenEndPoint open{.address = "KXLOCAL:", .keep_alive = keep_alive, .idle_limit = idle_limit};
    ASSERT_EQ(COMDispatch(open), 0);
    const TestPort port;
    const auto server = std::make_shared<TcpServer>(*open.end_point);
    ASSERT_EQ(server->Open(port.Place()), 0);
    const Peer peer(port);
    // A socket becomes a connection of the end point with its first message, which the loop below
    // waits for.
    peer.Send(DataFrame(0, 0));
    while (open.end_point->Connections().empty()) server->Watch(-1);
    peer.Expect(ReceivedFrame(0));

    const int64_t now = kernel::SteadyMilliseconds();
    for (const int64_t later : seconds) server->CheckSilence(now + later * 1000);
    EXPECT_EQ(open.end_point->Connections().size(), 1U);
    server->Stop();
    EXPECT_EQ(peer.Read(10), expected) << keep_alive;
  }
}

}  // namespace
}  // namespace transport
