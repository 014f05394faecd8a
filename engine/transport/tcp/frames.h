// How messages travel over a TCP connection, as bytes in memory; sockets are no concern here. All
// numbers are little-endian, and the first byte of a frame is its type:
//
//   2   data      u16 sequence, u32 length of the whole frame, i32 sum of the payload's bytes, each
//                 taken as a signed number, u32 message code, u32 parameter, payload
//   4   result    u16 sequence, i32 status: the server's handler has returned
//   16  received  u16 sequence of a data frame that has arrived, for the first time or again
//   1   dropped   u16 sequence of a data frame that was damaged or too long
//   8   refused   the server has as many connections as it may have
//   0   probe     means nothing; a connection that has been lost shows when it is sent
//
// Each side numbers its data and result frames together, from 0 on and modulo 65536; a frame is new
// when its number lies 1 to 32767 ahead of the last new one. Nothing is sent again. Messages of the
// codes 2601 to 2700 travel as their payload alone, to and from a program that speaks plain text:
// one whose first byte is no type of a frame.
#pragma once

#include <span>
#include <vector>

#include "engine/transport/transport.h"
#include "kernel/bytes.h"

namespace transport {

inline constexpr size_t kDataHead = 19;  // bytes before the payload
inline constexpr uint32_t kLongestPayload = 512000;
inline constexpr uint32_t kFirstTextCode = 2601, kLastTextCode = 2700;

constexpr bool IsText(uint32_t code) { return code >= kFirstTextCode && code <= kLastTextCode; }

// Frames on their way out, oldest first. Not locked.
class FrameQueue {
 public:
  // What stands before the message's payload, which must be the next bytes to leave.
  void Head(const COMMessage& message);
  void Add(std::span<const uint8_t> bytes);
  void Result(KXStatus status);
  void Received(uint16_t sequence);
  void Dropped(uint16_t sequence);
  void Refused();
  void Probe();

  std::span<const uint8_t> Waiting() const { return std::span(bytes_).subspan(sent_); }
  void Sent(size_t count);  // of the bytes that were waiting

 private:
  void Begin(uint8_t type, uint16_t sequence);

  uint16_t next_sequence_ = 0;
  ByteWriter head_;
  std::vector<uint8_t> bytes_;
  size_t sent_ = 0;
};

struct Frame {
  enum class Kind {
    kIncomplete,  // more bytes are needed
    kMessage,
    kRepeated,  // a message that came before
    kDamaged,   // a message whose sum is wrong
    kTooLong,   // a message beyond kLongestPayload; its payload will be passed over
    kResult,
    kRefused,
    kText,     // the other side speaks plain text
    kInvalid,  // no frame, and nothing behind it can be understood
  };
  Kind kind = Kind::kIncomplete;
  uint16_t sequence = 0;
  COMMessage message = {};  // the bytes are valid until the reader is asked for room
  KXStatus status = 0;
};

// Takes the bytes that arrive, in pieces of any size, and gives out the frames in them. Not locked.
class FrameReader {
 public:
  // Where the next bytes belong; never empty. It grows with what has arrived, not with what a frame
  // announces.
  std::span<uint8_t> Room();
  void Arrived(size_t count) { end_ += count; }  // bytes in the room

  // Probes and what is said about frames sent are passed over.
  Frame Next();
  // After kText, in place of Next: all bytes that have arrived.
  std::span<const uint8_t> TakeText();
  // Lets a large buffer go, if it holds nothing.
  void Rest();
  size_t Held() const { return buffer_.size(); }

 private:
  Frame Data(ByteReader& in);
  bool TakeAsNew(uint16_t sequence);

  std::vector<uint8_t> buffer_;
  size_t first_ = 0;  // of the bytes that wait in the buffer
  size_t end_ = 0;
  size_t to_skip_ = 0;
  size_t frame_length_ = 0;  // of the incomplete frame at `first_`, when known
  uint16_t last_sequence_ = 65535;
  bool framed_ = false;  // a frame has come
};

}  // namespace transport
