/*
 * Turns messages and results into bytes to send, and arriving bytes back into frames. FrameQueue
 * appends each frame to one buffer, from which the caller sends what Waiting shows and then
 * reports the count to Sent. FrameReader works in a cycle: bytes are put into Room, counted by
 * Arrived, and taken out by calling Next until it returns kIncomplete. Both keep sequence numbers,
 * which data and result frames share. Views into either buffer end when that buffer is next
 * changed.
 */
#include "engine/transport/tcp/frames.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace transport {

namespace {

enum Type : uint8_t {
  kProbe = 0,
  kDropped = 1,
  kData = 2,
  kResult = 4,
  kRefused = 8,
  kReceived = 16,
};

constexpr size_t kKeptFrameBuffer = 4096;

uint32_t Sum(std::span<const uint8_t> payload) {
  // Small sums of short pieces let the compiler add many bytes at once.
  constexpr size_t kPiece = 256;
  // A piece of 256 bytes adds up to between -32768 and 32512, which just fits 16 bits; a longer
  // piece could overflow. The bytes 80 01 give -128 + 1 = -127, sent as ffffff81.
  int32_t sum = 0;
  while (!payload.empty()) {
    const auto piece = payload.first(std::min(payload.size(), kPiece));
    payload = payload.subspan(piece.size());
    int16_t part = 0;
    // Not by iterators, which take minutes for what hundreds of clients get under the sanitizers.
    const uint8_t* const bytes = piece.data();
    for (size_t i = 0, size = piece.size(); i < size; ++i) {
      part = static_cast<int16_t>(part + static_cast<int8_t>(bytes[i]));
    }
    sum += part;
  }
  return static_cast<uint32_t>(sum);
}

}  // namespace

void FrameQueue::Begin(uint8_t type, uint16_t sequence) {
  head_.Clear();
  head_.U8(type);
  head_.U16(sequence);
}

void FrameQueue::Head(const COMMessage& message) {
  // Text leaves without a head and uses up no number, so the numbering of frames has no gap.
  if (IsText(message.code)) return;
  Begin(kData, next_sequence_++);
  head_.U32(static_cast<uint32_t>(kDataHead + message.bytes.size()));
  head_.U32(Sum(message.bytes));
  head_.U32(message.code);
  head_.U32(message.parameter);
  Add(head_.View());
}

void FrameQueue::Result(KXStatus status) {
  Begin(kResult, next_sequence_++);
  head_.I32(status);
  Add(head_.View());
}

void FrameQueue::Received(uint16_t sequence) {
  Begin(kReceived, sequence);
  Add(head_.View());
}

void FrameQueue::Dropped(uint16_t sequence) {
  Begin(kDropped, sequence);
  Add(head_.View());
}

void FrameQueue::Refused() { Add(std::to_array<uint8_t>({kRefused})); }
void FrameQueue::Probe() { Add(std::to_array<uint8_t>({kProbe})); }

void FrameQueue::Add(std::span<const uint8_t> bytes) {
  // What has been sent makes room once it is the larger part, so that each byte moves once at most.
  if (sent_ > bytes_.size() / 2) {
    bytes_.erase(bytes_.begin(), bytes_.begin() + static_cast<ptrdiff_t>(sent_));
    sent_ = 0;
  }
  bytes_.insert(bytes_.end(), bytes.begin(), bytes.end());
}

void FrameQueue::Sent(size_t count) {
  sent_ += count;
  // Once everything has left, the buffer starts afresh, and one that grew beyond 4096 bytes gives
  // its memory back.
  if (sent_ < bytes_.size()) return;
  sent_ = 0;
  bytes_.clear();
  if (bytes_.capacity() > kKeptFrameBuffer) bytes_.shrink_to_fit();
}

std::span<uint8_t> FrameReader::Room() {
  // The unread rest moves to the front, which is why payloads given out earlier are no longer
  // valid.
  if (first_ > 0) {
    std::memmove(buffer_.data(), buffer_.data() + first_, end_ - first_);
    end_ -= std::exchange(first_, 0);
  }
  // Little of the next frame comes in behind this one, so that little has to be moved.
  const size_t useful = std::max(frame_length_, end_) + kKeptFrameBuffer;
  // At least 2048 bytes are free afterwards. If 4096 bytes of a 512019 byte frame have come, the
  // buffer grows to 4 * 4096 + 4096 = 20480, not to the announced length.
  if (buffer_.size() - end_ < kKeptFrameBuffer / 2) {
    buffer_.resize(std::min(useful, 4 * end_ + kKeptFrameBuffer));
  }
  return std::span(buffer_).first(std::min(useful, buffer_.size())).subspan(end_);
}

Frame FrameReader::Next() {
  for (;;) {
    // The rest of a frame that is too long goes first, over as many calls as it takes to arrive.
    const size_t skipped = std::min(to_skip_, end_ - first_);
    to_skip_ -= skipped;
    first_ += skipped;
    frame_length_ = 0;
    ByteReader in(buffer_.data() + first_, end_ - first_);
    if (in.Remaining() == 0) return {};

    Frame frame;
    const uint8_t type = in.U8();
    switch (type) {
      case kData:
        framed_ = true;
        return Data(in);
      case kProbe:
        break;
      case kReceived:
      case kDropped:
        in.U16();
        break;
      case kResult:
        frame.kind = Frame::Kind::kResult;
        frame.sequence = in.U16();
        frame.status = in.I32();
        break;
      case kRefused:
        frame.kind = Frame::Kind::kRefused;
        break;
      default:
        // Nothing is consumed here, so TakeText still finds the first byte, and another call of
        // Next gives the same answer.
        frame.kind = framed_ ? Frame::Kind::kInvalid : Frame::Kind::kText;
        return frame;
    }
    // first_ has not moved, so the frame is read again from its type once more bytes are there.
    if (!in.Ok()) return {};
    first_ += in.Position();
    framed_ = true;
    // After many results in a row the next message would otherwise look like an old one.
    if (type == kResult) TakeAsNew(frame.sequence);
    if (frame.kind != Frame::Kind::kIncomplete) return frame;
  }
}

Frame FrameReader::Data(ByteReader& in) {
  Frame frame;
  frame.sequence = in.U16();
  const size_t length = in.U32();
  const uint32_t sum = in.U32();
  frame.message.code = in.U32();
  frame.message.parameter = in.U32();
  if (!in.Ok()) return {};
  // A length that does not even cover the head leaves no way to find where the next frame begins.
  if (length < kDataHead) {
    frame.kind = Frame::Kind::kInvalid;
    return frame;
  }
  if (length > kDataHead + kLongestPayload) {
    // The head has not been consumed, so the skipped length includes it.
    to_skip_ = length;
    frame.kind = Frame::Kind::kTooLong;
    return frame;
  }
  frame.message.bytes = in.Bytes(length - kDataHead);
  if (!in.Ok()) {
    // Tells Room how much space the whole frame can use.
    frame_length_ = length;
    return {};
  }
  first_ += length;
  // A damaged frame does not count as the last new one, so an intact one with the same number is
  // still accepted.
  if (Sum(frame.message.bytes) != sum) {
    frame.kind = Frame::Kind::kDamaged;
  } else {
    frame.kind = TakeAsNew(frame.sequence) ? Frame::Kind::kMessage : Frame::Kind::kRepeated;
  }
  return frame;
}

bool FrameReader::TakeAsNew(uint16_t sequence) {
  // The difference wraps at 16 bits: 0 after 65535 is 1 ahead and new, while 32768 ahead becomes
  // -32768 and is old.
  const bool ahead = static_cast<int16_t>(sequence - last_sequence_) > 0;
  if (ahead) last_sequence_ = sequence;
  return ahead;
}

std::span<const uint8_t> FrameReader::TakeText() {
  const auto text = std::span(buffer_).subspan(first_, end_ - first_);
  first_ = end_;
  return text;
}

void FrameReader::Rest() {
  // An oversized payload may still be under way; to_skip_ is kept, so skipping goes on in the new
  // buffer.
  if (first_ < end_ || buffer_.size() <= kKeptFrameBuffer) return;
  first_ = 0;
  end_ = 0;
  buffer_.clear();
  buffer_.shrink_to_fit();
}

}  // namespace transport
