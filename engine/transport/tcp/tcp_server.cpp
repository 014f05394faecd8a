#include "engine/transport/tcp/tcp_server.h"

#include <fcntl.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <climits>
#include <functional>
#include <utility>

#include "engine/transport/end_point.h"
#include "engine/transport/tcp/accepted_socket.h"
#include "kernel/date.h"
#include "kernel/error.h"

namespace transport {

namespace {

constexpr int64_t kLeastKeepAlive = 30000;  // milliseconds
constexpr int64_t kLongestInterval = 5000;  // milliseconds between looks for silent sockets
constexpr rlim_t kDescriptorReserve = 64;
constexpr uint64_t kListeningSocket = 1;  // number of the listening socket

int OpenSpare() { return open("/dev/null", O_RDONLY | O_CLOEXEC); }

// From this descriptor on they run short.
int FirstOfReserve() {
  rlimit open_files;
  if (getrlimit(RLIMIT_NOFILE, &open_files) != 0 || open_files.rlim_cur > INT_MAX) return INT_MAX;
  return static_cast<int>(open_files.rlim_cur -
                          std::min(kDescriptorReserve, open_files.rlim_cur / 4));
}

int64_t CheckInterval(const EndPoint& end_point) {
  if (end_point.KeepAlive() == 0) return -1;
  if (end_point.IdleLimit() == 0) return kLongestInterval;
  return std::min<int64_t>(end_point.IdleLimit(), kLongestInterval);
}

}  // namespace

TcpServer::TcpServer(EndPoint& end_point)
    : end_point_(end_point.weak_from_this()),
      keep_alive_(std::max<int64_t>(end_point.KeepAlive(), kLeastKeepAlive)),
      idle_limit_(end_point.IdleLimit()),
      check_interval_(CheckInterval(end_point)),
      spare_(OpenSpare()),
      last_number_(kListeningSocket) {}

TcpServer::~TcpServer() {
  if (spare_ >= 0) close(spare_);
}

KXStatus TcpServer::Open(const std::string& address) {
  KXTCPAddress place;
  KXStatus status = layer_.status;
  if (status == 0) status = watch_.Open();
  if (status == 0) status = KXTCPBuildAddress(address, &place);
  if (status == 0) {
    status = KXTCPOpenSocket(kSocketNonBlocking | kSocketNoDelay | kSocketBind | kSocketListen,
                             place, &listening_);
  }
  if (status == 0) status = watch_.Add(listening_, kListeningSocket);
  if (status != 0) KXTCPCloseSocket(&listening_);
  return status;
}

void TcpServer::Watch(int longest) {
  int64_t wait = longest;
  const auto wait_until = [&](int64_t time, int64_t now) {
    wait = wait < 0 ? time - now : std::min(wait, time - now);
  };
  if (check_interval_ >= 0 || accept_again_ != 0 || must_sum_) {
    const int64_t now = kernel::SteadyMilliseconds();
    if (must_sum_) LimitMemory();
    if (must_sum_) wait_until(next_sum_, now);
    if (accept_again_ != 0) {
      if (now >= accept_again_) return Accept();
      wait_until(accept_again_, now);
    }
    if (check_interval_ >= 0) {
      if (now >= next_check_) {
        next_check_ = now + check_interval_;
        CheckSilence(now);
      }
      wait_until(next_check_, now);
    }
  }
  const SocketWatch::Change change = Wait(static_cast<int>(wait));
  if (change.number != kListeningSocket) {
    if (const auto socket = Find(change.number)) socket->Changed(change.ended);
    LimitMemory();
  } else if (accept_again_ == 0) {
    Accept();
  }
}

SocketWatch::Change TcpServer::Wait(int milliseconds) {
  std::unique_lock guard(lock_);
  waiting_ = true;
  while (!holding_back_.empty()) {
    const uint64_t number = holding_back_.back();
    holding_back_.pop_back();
    guard.unlock();
    if (const auto socket = Find(number)) socket->SendHeldBack();
    guard.lock();
  }
  guard.unlock();
  const SocketWatch::Change change = watch_.Wait(milliseconds);
  guard.lock();
  waiting_ = false;
  return change;
}

bool TcpServer::SendLater(const AcceptedSocket& socket) {
  std::lock_guard guard(lock_);
  if (waiting_) return false;
  if (holding_back_.empty() || holding_back_.back() != socket.Number()) {
    holding_back_.push_back(socket.Number());
  }
  return true;
}

std::shared_ptr<AcceptedSocket> TcpServer::Find(uint64_t number) {
  std::lock_guard guard(lock_);
  const auto place = sockets_.find(number);
  return place == sockets_.end() ? nullptr : place->second;
}

// Whoever has to make room may come back at once. So when descriptors are short, hardly more than a
// hundredth of them is given to others in a hundredth of a second, while clients wait in the order
// in which they came: everybody keeps his for a second or so.
void TcpServer::Accept() {
  constexpr int kHundredth = 10;  // milliseconds
  accept_again_ = 0;
  KXStatus status = 0;
  while (accept_again_ == 0 && (status == 0 || status == kSocketClosed)) {
    const int64_t now = kernel::SteadyMilliseconds();
    KXTCPHandle socket = -1;
    status = AcceptOne(&socket);
    // The system gives out the lowest number that is free.
    const int first_of_reserve = FirstOfReserve();
    if (status != kAcceptFailed && socket < first_of_reserve) continue;
    const int missing = std::max(socket - first_of_reserve, 0) + 1;
    const bool has_made_room = CloseSilent(now, missing + first_of_reserve / 100);
    if (status == kAcceptFailed && !has_made_room) TurnAway();
    accept_again_ = kernel::SteadyMilliseconds() + kHundredth;
  }
}

KXStatus TcpServer::AcceptOne(KXTCPHandle* socket) {
  std::lock_guard guard(lock_);
  if (stopped_) return kWouldBlock;
  KXTCPAddress address;
  const auto accept = [&] {
    return KXTCPAccept(listening_, kSocketNonBlocking | kSocketNoDelay, socket, &address);
  };
  KXStatus status = accept();
  // Without descriptors it fails also when nobody waits. Whoever has come since may find some.
  if (status == kAcceptFailed) {
    const bool somebody_waits = KXTCPWait(listening_, POLLIN, 0, StopWaiting) == 0;
    status = somebody_waits ? accept() : kWouldBlock;
  }
  if (status == 0) Add(*socket, address);
  return status;
}

// Those who only hold a connection make room for clients that use theirs, and need descriptors for
// their data too. Nobody does who has come since `now`. False when there are none.
bool TcpServer::CloseSilent(int64_t now, int most, size_t least_held) {
  using Silent = std::pair<int64_t, std::shared_ptr<AcceptedSocket>>;
  std::vector<Silent> silent;
  for (auto& socket : Sockets()) {
    const int64_t rank = socket->Held() >= least_held ? socket->RankOfSilence(now) : 0;
    if (rank > 0) silent.emplace_back(rank, std::move(socket));
  }
  std::ranges::sort(silent, std::greater(), &Silent::first);
  silent.resize(std::min(silent.size(), static_cast<size_t>(most)));
  for (const auto& [rank, socket] : silent) {
    socket->End(kConnectionLost);
    socket->ForgetInput();
  }
  return !silent.empty();
}

// What one client may leave half sent or unread, or send ahead, is little, but thousands of them
// could fill the memory. Then those of them make room who have been silent for longest.
void TcpServer::LimitMemory() {
  constexpr size_t kMost = 64 << 20, kMuch = 16 << 10;
  constexpr int64_t kPause = 50;  // milliseconds
  const int64_t now = kernel::SteadyMilliseconds();
  must_sum_ = now < next_sum_;  // as soon as that time has come, also if nobody sends more
  if (must_sum_) return;
  next_sum_ = now + kPause;
  size_t held = 0;
  for (const auto& socket : Sockets()) {
    const size_t size = socket->Held();
    if (size >= kMuch) held += size;
  }
  if (held > kMost) CloseSilent(now, static_cast<int>((held - kMost) / kLongestPayload) + 1, kMuch);
}

void TcpServer::Add(KXTCPHandle socket, const KXTCPAddress& address) {
  const uint64_t number = ++last_number_;
  const KXStatus status = kernel::AtDoor([&] {
    auto accepted = std::make_shared<AcceptedSocket>(shared_from_this(), number, socket, address);
    socket = -1;
    sockets_.emplace(number, accepted);
    return watch_.Add(accepted->Handle(), number);
  });
  if (status != 0) sockets_.erase(number);
  KXTCPCloseSocket(&socket);
}

// No descriptor is left for a client that waits. It learns so at once and can go elsewhere.
void TcpServer::TurnAway() {
  std::lock_guard guard(lock_);
  if (spare_ >= 0) close(spare_);
  KXTCPHandle socket = -1;
  (void)KXTCPAccept(listening_, 0, &socket);
  KXTCPCloseSocket(&socket);
  spare_ = OpenSpare();
}

KXStatus TcpServer::WatchAgain(const AcceptedSocket& socket) {
  return watch_.Again(socket.Handle(), socket.Number());
}

void TcpServer::Forget(const AcceptedSocket& socket) {
  std::lock_guard guard(lock_);
  sockets_.erase(socket.Number());
}

std::vector<std::shared_ptr<AcceptedSocket>> TcpServer::Sockets() {
  std::lock_guard guard(lock_);
  std::vector<std::shared_ptr<AcceptedSocket>> sockets;
  for (const auto& [number, socket] : sockets_) sockets.push_back(socket);
  return sockets;
}

void TcpServer::CheckSilence(int64_t now) {
  if (check_interval_ < 0) return;
  for (const auto& socket : Sockets()) socket->CheckSilence(now, keep_alive_, idle_limit_);
}

void TcpServer::Stop() {
  {
    std::lock_guard guard(lock_);
    stopped_ = true;
    KXTCPCloseSocket(&listening_);
  }
  for (const auto& socket : Sockets()) socket->End(kConnectionLost);
  names_.Stop();
}

}  // namespace transport
