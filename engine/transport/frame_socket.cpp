#include "engine/transport/frame_socket.h"

namespace transport {

namespace {

// Output for a slow reader: a large result fits, so that its handler is free for others.
constexpr size_t kMostOutput = 16 << 20;
constexpr size_t kMostUnacknowledged = 4096;

}  // namespace

KXStatus FrameSocket::SendQueue(bool more) {
  KXStatus status = 0;
  while (status == 0 && !closed_ && !queue_.Waiting().empty()) {
    size_t sent = 0;
    status = KXTCPSend(socket_, queue_.Waiting(), &sent, more);
    queue_.Sent(sent);
  }
  if (queue_.Waiting().size() < kMostOutput) room_.notify_all();
  unacknowledged_ = 0;
  held_back_ = more;
  blocked_ = status == kWouldBlock;
  if (closed_) return kSocketClosed;
  return blocked_ ? 0 : status;
}

KXStatus FrameSocket::Continue() {
  return Send([](FrameQueue&) {});
}

void FrameSocket::Push() {
  std::lock_guard guard(lock_);
  if (held_back_) SendHeldBack(socket_);
  held_back_ = false;
}

bool FrameSocket::Blocked() const {
  std::lock_guard guard(lock_);
  return blocked_;
}

void FrameSocket::WaitForRoom() {
  std::unique_lock guard(lock_);
  room_.wait(guard, [&] { return closed_ || queue_.Waiting().size() < kMostOutput; });
}

KXStatus FrameSocket::Receive(bool* drained) {
  const std::span<uint8_t> room = reader_.Room();
  size_t length = 0;
  const KXStatus status = KXTCPReceiveAvail(socket_, room, &length);
  reader_.Arrived(length);
  *drained = length < room.size();
  return status;
}

Frame FrameSocket::Next() {
  for (;;) {
    const Frame frame = reader_.Next();
    if (frame.kind == Frame::Kind::kMessage) {
      std::lock_guard guard(lock_);
      queue_.Received(frame.sequence);
      unacknowledged_ += frame.message.bytes.size();
      // The other side may keep what it has sent until then.
      if (unacknowledged_ > kMostUnacknowledged) SendQueue(false);
      return frame;
    }
    if (frame.kind == Frame::Kind::kRepeated) {
      Send([&](FrameQueue& queue) { queue.Received(frame.sequence); });
    } else if (frame.kind == Frame::Kind::kDamaged || frame.kind == Frame::Kind::kTooLong) {
      Send([&](FrameQueue& queue) { queue.Dropped(frame.sequence); });
      if (frame.kind == Frame::Kind::kTooLong) return frame;
    } else {
      return frame;
    }
  }
}

void FrameSocket::Close() {
  std::lock_guard guard(lock_);
  closed_ = true;
  HangUp(socket_);
  room_.notify_all();
}

}  // namespace transport
