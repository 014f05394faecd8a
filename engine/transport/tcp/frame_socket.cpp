#include "engine/transport/tcp/frame_socket.h"

#include <unistd.h>

#include <utility>

#include "kernel/date.h"
#include "kernel/error.h"

namespace transport {

namespace {

constexpr size_t kLittle = 2048;  // bytes
constexpr size_t kMostUnacknowledged = 4096;
constexpr int kMoment = 50;  // milliseconds

}  // namespace

template <typename Put>
KXStatus FrameSocket::Send(Put put, bool may_wait) {
  std::lock_guard guard(lock_);
  if (closed_) return kSocketClosed;
  const KXStatus status = kernel::AtDoor([&] {
    put();
    return may_wait && queue_.Waiting().size() < kLittle ? 0 : SendQueue();
  });
  if (status != 0) HangUp();
  return queue_.Waiting().size() > kMostOutput ? GiveUp() : status;
}

KXStatus FrameSocket::SendQueue(bool more) {
  if (queue_.Waiting().empty()) return 0;
  size_t sent = 0;
  const KXStatus status = SendSome(queue_.Waiting(), more, &sent);
  queue_.Sent(sent);
  unacknowledged_ = 0;
  return status;
}

KXStatus FrameSocket::SendSome(std::span<const uint8_t> bytes, bool more, size_t* sent) {
  const KXStatus status = KXTCPSend(socket_, bytes, sent, more);
  bytes_sent_ += *sent;
  if (!blocked_) newly_blocked_ = status == kWouldBlock;
  blocked_ = status == kWouldBlock;
  return blocked_ ? 0 : status;
}

KXStatus FrameSocket::SendMessage(const COMMessage& message, bool may_wait) {
  const bool large = message.bytes.size() > kLittle;
  const auto put = [&] {
    queue_.Head(message);
    // Of a large payload only what the socket does not take is copied. After an error that is all
    // of it, and Send meets the error again.
    size_t sent = 0;
    if (large && !blocked_ && SendQueue(/*more=*/true) == 0 && !blocked_) {
      (void)SendSome(message.bytes, /*more=*/false, &sent);
    }
    queue_.Add(message.bytes.subspan(sent));
  };
  return Send(put, may_wait);
}

KXStatus FrameSocket::SendResult(KXStatus result) {
  return Send([&] { queue_.Result(result); });
}

KXStatus FrameSocket::SendRefusal() {
  return Send([&] { queue_.Refused(); });
}

KXStatus FrameSocket::SendProbe() {
  return Send([&] { queue_.Probe(); });
}

KXStatus FrameSocket::Continue() {
  return Send([] {});
}

bool FrameSocket::Blocked() const {
  std::lock_guard guard(lock_);
  return blocked_;
}

KXStatus FrameSocket::WaitForRoom(int patience) {
  std::unique_lock guard(lock_);
  // A reader that keeps up is waited for, which is much cheaper than finding memory for its bytes.
  if (std::exchange(newly_blocked_, false)) {
    const int64_t end = kernel::SteadyMilliseconds() + kMoment;
    for (int64_t left = kMoment; left > 0 && blocked_ && !closed_;) {
      WaitAndContinue(guard, static_cast<int>(left));
      left = end - kernel::SteadyMilliseconds();
    }
  }
  while (!closed_ && queue_.Waiting().size() >= kAmpleOutput) {
    const uint64_t before = bytes_sent_;
    WaitAndContinue(guard, patience);
    if (!closed_ && bytes_sent_ == before) return GiveUp();
  }
  return closed_ ? kSocketClosed : 0;
}

// Sends also when the time has passed: the system tells of room only when there is much of it.
void FrameSocket::WaitAndContinue(std::unique_lock<std::mutex>& guard, int milliseconds) {
  guard.unlock();
  (void)KXTCPWait(socket_, POLLOUT, milliseconds, StopWaiting);
  guard.lock();
  if (!closed_ && SendQueue() != 0) HangUp();
}

KXStatus FrameSocket::GiveUp() {
  HangUp();
  return KXReportError(kSendFailed, "The other side does not read");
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
  Frame frame;
  do {
    frame = reader_.Next();
    Acknowledge(frame);
  } while (frame.kind == Frame::Kind::kRepeated);
  return frame;
}

size_t FrameSocket::Held() const {
  std::lock_guard guard(lock_);
  return reader_.Held() + queue_.Waiting().size() / 4;
}

// A failure to send shows when the socket is read next.
void FrameSocket::Acknowledge(const Frame& frame) {
  if (frame.kind == Frame::Kind::kDamaged || frame.kind == Frame::Kind::kTooLong) {
    (void)Send([&] { queue_.Dropped(frame.sequence); });
  } else if (frame.kind == Frame::Kind::kMessage || frame.kind == Frame::Kind::kRepeated) {
    std::unique_lock guard(lock_);
    queue_.Received(frame.sequence);
    unacknowledged_ += kDataHead + frame.message.bytes.size();
    const bool due = unacknowledged_ > kMostUnacknowledged;
    guard.unlock();
    if (due) (void)Continue();
  }
}

void FrameSocket::Close() {
  std::lock_guard guard(lock_);
  HangUp();
}

// Takes no lock: the thread that holds it may be one of the other process.
void FrameSocket::Abandon() { close(std::exchange(socket_, -1)); }

void FrameSocket::HangUp() {
  closed_ = true;
  transport::HangUp(socket_);
}

}  // namespace transport
