/*
 * Checks the frame format in both directions without a socket. Written frames are compared with
 * literal bytes or with frames built by the test helpers. For reading, bytes go through a
 * FrameReader in pieces of a chosen size, and each frame found becomes a line of text, so that a
 * whole conversation compares as a list. Tests that depend on earlier frames keep one reader or
 * queue throughout, since the sequence numbers live there.
 */
#include "engine/transport/tcp/frames.h"

#include <algorithm>

#include "engine/transport/testing/test_frames.h"
#include "engine/transport/testing/transport_fixture.h"
#include "kernel/testing/test_hex.h"

namespace transport {
namespace {

using Lines = std::vector<std::string>;

void Put(FrameQueue& queue, const COMMessage& message) {
  // The same order as in sending: the head announces the payload's length and sum, so the payload
  // has to follow directly.
  queue.Head(message);
  queue.Add(message.bytes);
}

std::string TakeAll(FrameQueue& queue) {
  const std::string bytes = Text({.bytes = queue.Waiting()});
  // Sent may clear the buffer that Waiting points into, so the bytes are copied first.
  queue.Sent(bytes.size());
  return bytes;
}

std::string Describe(const Frame& frame) {
  const std::string sequence = std::to_string(frame.sequence);
  switch (frame.kind) {
    case Frame::Kind::kMessage:
      return sequence + ": " + std::to_string(frame.message.code) + " " + Text(frame.message);
    case Frame::Kind::kRepeated:
      return sequence + ": repeated";
    case Frame::Kind::kDamaged:
      return sequence + ": damaged";
    case Frame::Kind::kTooLong:
      return sequence + ": too long";
    case Frame::Kind::kResult:
      return sequence + ": result " + std::to_string(frame.status);
    case Frame::Kind::kRefused:
      return "refused";
    case Frame::Kind::kText:
      return "text";
    default:
      return "invalid";
  }
}

// What a reader makes of the bytes, up to the first that is no frame.
Lines Read(FrameReader& reader, std::string_view bytes, size_t piece = SIZE_MAX) {
  Lines found;
  while (!bytes.empty()) {
    const std::span<uint8_t> room = reader.Room();
    const size_t count = std::min({room.size(), bytes.size(), piece});
    std::copy_n(bytes.begin(), count, room.begin());
    bytes.remove_prefix(count);
    reader.Arrived(count);
    // All complete frames are described before the next call of Room, which would move the
    // payloads they point to.
    for (Frame frame; (frame = reader.Next()).kind != Frame::Kind::kIncomplete;) {
      found.push_back(Describe(frame));
      // The reader does not step past such a byte; without this return the loop would never end.
      if (frame.kind == Frame::Kind::kText || frame.kind == Frame::Kind::kInvalid) return found;
    }
    reader.Rest();
  }
  return found;
}

Lines Read(std::string_view bytes, size_t piece = SIZE_MAX) {
  FrameReader reader;
  return Read(reader, bytes, piece);
}

TEST(Frames, AreWrittenToTheByte) {
  FrameQueue queue;
  const auto expect = [&](std::string_view hex) {
    EXPECT_EQ(Hex(Bytes(TakeAll(queue))), Hex(FromHex(hex)));
  };
  Put(queue, {3003, 3, FromHex("00 00 00 00")});
  // The length is 0x17 = 23, the head's 19 bytes and 4 of payload; code 3003 is 0x0bbb, low byte
  // first.
  expect("02 00 00 17 00 00 00 00 00 00 00 bb 0b 00 00 03 00 00 00 00 00 00 00");
  // Results take a number; texts and what is said about the other side's frames take none.
  queue.Result(-2465);
  expect("04 01 00 5f f6 ff ff");
  queue.Received(0x1234);
  queue.Dropped(0xfffe);
  queue.Refused();
  queue.Probe();
  Put(queue, {2601, 9, Bytes("A")});
  Put(queue, {2700, 9, Bytes("B")});
  expect("10 34 12  01 fe ff  08  00  41  42");
  Put(queue, {2701, 0, {}});
  // The number is 2: the message took 0 and the result 1. Code 2701 is the first above the texts,
  // so it has a head again.
  expect("02 02 00 13 00 00 00 00 00 00 00 8d 0a 00 00 00 00 00 00");
  for (int i = 3; i < 7; ++i) queue.Result(0);
  TakeAll(queue);
  Put(queue, {2005, 2, FromHex("80 01")});
  // The four results took 3 to 6. The payload's sum is -128 + 1 = -127, or ffffff81.
  expect("02 07 00 15 00 00 00 81 ff ff ff d5 07 00 00 02 00 00 00 80 01");
}

TEST(Frames, TheSumsOfLongPayloadsAreRight) {
  // Full pieces of 0x80 reach the lowest 16 bit number, -32768. The 70001 bytes end in a piece of
  // only 113.
  for (const std::string& payload : {std::string(kLongestPayload, '\x80'),
                                     std::string(kLongestPayload, '\x7f'), Pattern(70001)}) {
    FrameQueue queue;
    Put(queue, {5, 0, Bytes(payload)});
    EXPECT_TRUE(TakeAll(queue) == DataFrame(0, 5, payload));
    EXPECT_TRUE(Read(DataFrame(0, 5, payload)) == Lines{"0: 5 " + payload});
  }
}

TEST(Frames, LeaveInOrderHoweverLittleIsTakenAtATime) {
  FrameQueue queue;
  std::string expected, sent;
  for (uint16_t i = 0; i < 200; ++i) {
    const std::string payload = Pattern(i);
    Put(queue, {5, 0, Bytes(payload)});
    expected += DataFrame(i, 5, payload);
    // Nothing, a quarter, half or three quarters of the waiting bytes leave in turn, so frames are
    // cut and the queue also has to drop its sent part while bytes still wait.
    const auto part = queue.Waiting().first(queue.Waiting().size() * (i % 4) / 4);
    sent += Text({.bytes = part});
    queue.Sent(part.size());
  }
  EXPECT_EQ(sent + TakeAll(queue), expected);
}

TEST(Frames, AreReadTheSameWhereverTheyAreCut) {
  // Number 2 comes damaged and then whole, and must count as new the second time. The probe and
  // the received and dropped frames leave no line.
  const std::string bytes = ProbeFrame() + DataFrame(0, 7) + ReceivedFrame(0x0202) +
                            DataFrame(1, 8, "\2\4\10\x80") + DroppedFrame(0x0404) +
                            Damaged(DataFrame(2, 9, "lost")) + DataFrame(1, 8, "again") +
                            DataFrame(2, 9, "whole") + ResultFrame(3, -7) + RefusedFrame();
  const Lines expected = {"0: 7 ",      "1: 8 \2\4\10\x80", "2: damaged", "1: repeated",
                          "2: 9 whole", "3: result -7",     "refused"};
  for (size_t cut = 1; cut <= bytes.size(); ++cut) {
    FrameReader reader;
    Lines found = Read(reader, bytes.substr(0, cut));
    // The same reader goes on, so it must have kept the half frame from before the cut.
    for (const std::string& line : Read(reader, bytes.substr(cut))) found.push_back(line);
    EXPECT_EQ(found, expected) << "cut at " << cut;
    EXPECT_EQ(Read(bytes, cut), expected) << "pieces of " << cut;
  }
}

TEST(Frames, AreNewUpToHalfTheNumbersAhead) {
  // The last number starts as 65535, so that very number is old and 0 is new. After 10, 0x800A is
  // 32768 ahead and old, 0x8009 is 32767 ahead and new. From 0xFFF0 to 5 is 21 ahead across the
  // wrap.
  const struct {
    uint16_t sequence;
    bool is_new;
  } frames[] = {{65535, false},  {0, true},      {10, true},     {10, false}, {9, false},
                {0x800A, false}, {0x8009, true}, {0xFFF0, true}, {5, true},   {0xFFF1, false}};
  FrameReader reader;
  for (const auto& [sequence, is_new] : frames) {
    EXPECT_EQ(Read(reader, DataFrame(sequence, 1)),
              Lines{std::to_string(sequence) + (is_new ? ": 1 " : ": repeated")});
  }
}

// As on a connection that is kept for days and mostly asks whether the server is still there.
TEST(Frames, AMessageAfterManyResultsIsNew) {
  FrameQueue queue;
  for (int i = 0; i < 40000; ++i) queue.Result(0);
  Put(queue, {7, 0, Bytes("news")});
  // Had the results not moved the last number on from 65535, 40000 would lie 40001 ahead, more
  // than half the range, and be taken for a repeated message.
  EXPECT_EQ(Read(TakeAll(queue)).back(), "40000: 7 news");
}

TEST(Frames, NothingInAnOversizedPayloadIsTakenForAFrame) {
  std::string payload;
  while (payload.size() <= kLongestPayload) payload += DataFrame(1, 666) + ResultFrame(2, 0);
  // One byte over the limit. The payload consists of valid frames, so a reader that skipped too
  // little would report code 666 or a result.
  payload.resize(kLongestPayload + 1);
  EXPECT_EQ(Read(DataFrame(0, 5, payload) + DataFrame(1, 6, "next")),
            (Lines{"0: too long", "1: 6 next"}));
}

TEST(Frames, OnlyAFirstByteBeginsText) {
  EXPECT_EQ(Read("GET /"), Lines{"text"});
  EXPECT_EQ(Read(DataFrame(0, 1) + "GET /"), (Lines{"0: 1 ", "invalid"}));
  // A length of 18 is less than the head itself, so the good frame behind it is not reached.
  EXPECT_EQ(Read(DataHead(0, 18, 0, 1) + DataFrame(1, 1)), Lines{"invalid"});
}

TEST(Frames, AnAnnouncementAloneTakesNoMemory) {
  // The first length is acceptable and the reader waits for the rest; the second is too long and
  // is skipped. Neither may enlarge the buffer beforehand.
  for (const uint32_t length : {kLongestPayload, UINT32_MAX}) {
    FrameReader reader;
    Read(reader, DataHead(0, length, 0, 1) + "a few bytes");
    EXPECT_LE(reader.Room().size(), 8192U);
  }
}

}  // namespace
}  // namespace transport
