// Any bytes from a socket. They give the same frames whether they arrive at once or in pieces as
// long as the first byte says, and the messages among them can be sent on unchanged.
#include <algorithm>
#include <cstdlib>
#include <tuple>

#include "engine/transport/tcp/frames.h"

namespace {

using transport::Frame;

// Kind, sequence, status, code, parameter and payload.
using Found = std::tuple<Frame::Kind, uint16_t, KXStatus, uint32_t, uint32_t, std::vector<uint8_t>>;

std::vector<Found> Read(std::span<const uint8_t> bytes, size_t piece) {
  std::vector<Found> found;
  transport::FrameReader reader;
  while (!bytes.empty()) {
    const std::span<uint8_t> room = reader.Room();
    if (room.empty()) std::abort();
    const size_t count = std::min({room.size(), bytes.size(), piece});
    std::copy_n(bytes.begin(), count, room.begin());
    bytes = bytes.subspan(count);
    reader.Arrived(count);
    for (Frame frame; (frame = reader.Next()).kind != Frame::Kind::kIncomplete;) {
      const COMMessage& message = frame.message;
      found.emplace_back(frame.kind, frame.sequence, frame.status, message.code, message.parameter,
                         std::vector(message.bytes.begin(), message.bytes.end()));
      if (frame.kind == Frame::Kind::kText || frame.kind == Frame::Kind::kInvalid) return found;
    }
    reader.Rest();
  }
  return found;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size == 0) return 0;
  const std::span bytes(data + 1, size - 1);
  const std::vector<Found> found = Read(bytes, SIZE_MAX);
  if (Read(bytes, data[0] + 1U) != found) std::abort();

  transport::FrameQueue queue;
  std::vector<Found> sent;
  for (const auto& [kind, sequence, status, code, parameter, payload] : found) {
    if (kind != Frame::Kind::kMessage || transport::IsText(code)) continue;
    queue.Head({code, parameter, payload});
    queue.Add(payload);
    sent.emplace_back(kind, static_cast<uint16_t>(sent.size()), 0, code, parameter, payload);
  }
  if (Read(queue.Waiting(), SIZE_MAX) != sent) std::abort();
  return 0;
}
