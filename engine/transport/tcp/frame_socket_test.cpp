// Output for another side that is slow, or does not read at all.
#include "engine/transport/tcp/frame_socket.h"

#include <array>
#include <atomic>

#include "engine/transport/testing/tcp_fixture.h"

namespace transport {
namespace {

class FrameSocketThreads : public testing::Test {
 protected:
  static std::array<int, 2> Pair() {
    std::array<int, 2> ends = {};
    EXPECT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, ends.data()), 0);
    return ends;
  }
  // With 2097152 bytes ample and 512000 in a piece, kAmplePieces is 4, so SendAmple queues 8
  // pieces, about twice what WaitForRoom tolerates.
  KXStatus SendPiece() { return socket_.SendMessage({7, 0, Bytes(piece_)}); }
  // Somewhat more than is ample, whatever the system has taken.
  void SendAmple() {
    for (size_t i = 0; i < kAmplePieces + 4; ++i) ASSERT_EQ(SendPiece(), 0);
  }

  static constexpr size_t kAmplePieces = FrameSocket::kAmpleOutput / kLongestPayload;
  const std::string piece_ = Pattern(kLongestPayload);
  const std::array<int, 2> ends_ = Pair();
  // Members are built in the order of their declaration, so the pair of ends must stand before the
  // two that use it.
  FrameSocket socket_{ends_[0]};
  const Peer peer_{ends_[1]};
};

TEST_F(FrameSocketThreads, ASenderThatIsFarAheadWaitsForTheReader) {
  SendAmple();
  std::atomic<size_t> asked_for = 0;
  std::thread reader([&] {
    for (uint16_t i = 0; i < kAmplePieces + 4; ++i) {
      const std::string frame = DataFrame(i, 7, piece_);
      ++asked_for;
      EXPECT_TRUE(peer_.Read(frame.size()) == frame);
    }
  });
  EXPECT_EQ(socket_.WaitForRoom(kTestPatience), 0);
  // 8 frames of 512019 bytes make 4096152, of which 1999000 must have left before the wait ends;
  // part of that may lie with the system, unread.
  EXPECT_GE(asked_for, 3U);
  // Less than ample output may still wait here. Unless it is sent, the reader never gets its last
  // frames and the join hangs.
  while (socket_.Continue() == 0 && socket_.Blocked()) {
    KXTCPWait(socket_.Handle(), POLLOUT, -1);
  }
  reader.join();
}

TEST_F(FrameSocketThreads, ASenderDoesNotWaitForEverForAReaderThatTakesNothing) {
  SendAmple();
  // The first wait for a newly blocked socket lasts up to 50 ms; then one round of 10 ms without a
  // byte sent ends the connection.
  EXPECT_EQ(socket_.WaitForRoom(10), kSendFailed);
  EXPECT_EQ(socket_.SendResult(0), kSocketClosed);
}

TEST_F(FrameSocketThreads, ClosingEndsTheWait) {
  SendAmple();
  std::thread closer([&] { socket_.Close(); });
  // The result is the same whether Close comes before the wait or during it.
  EXPECT_EQ(socket_.WaitForRoom(kTestPatience), kSocketClosed);
  closer.join();
}

TEST_F(FrameSocketThreads, OutputForWhichNobodyWaitsHasALimitToo) {
  constexpr size_t kMostPieces = FrameSocket::kMostOutput / kLongestPayload;
  size_t taken = 0;
  while (taken < 2 * kMostPieces && SendPiece() == 0) ++taken;
  // 65 frames are 33281235 bytes and fit in 33554432, the 66th does not; the tolerance covers what
  // the system has taken.
  EXPECT_NEAR(taken, kMostPieces, 4);
}

}  // namespace
}  // namespace transport
