#include "engine/transport/tcp/socket_watch.h"

#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <cerrno>
#include <string>

#include "kernel/error.h"

namespace transport {

namespace {

constexpr uint32_t kChanges = EPOLLIN | EPOLLOUT | EPOLLRDHUP | EPOLLET;

KXStatus Failed() { return KXReportError(kSelectFailed, std::to_string(errno)); }

KXStatus Tell(int watch, int operation, int descriptor, uint32_t events, uint64_t number) {
  epoll_event event = {};
  event.events = events;
  event.data.u64 = number;
  return epoll_ctl(watch, operation, descriptor, &event) == 0 ? 0 : Failed();
}

}  // namespace

SocketWatch::~SocketWatch() {
  if (watch_ >= 0) close(watch_);
  if (wake_ >= 0) close(wake_);
}

KXStatus SocketWatch::Open() {
  watch_ = epoll_create1(EPOLL_CLOEXEC);
  if (watch_ >= 0) wake_ = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK | EFD_SEMAPHORE);
  return wake_ < 0 ? Failed() : Tell(watch_, EPOLL_CTL_ADD, wake_, EPOLLIN, 0);
}

KXStatus SocketWatch::Add(KXTCPHandle socket, uint64_t number) {
  return Tell(watch_, EPOLL_CTL_ADD, socket, kChanges, number);
}

KXStatus SocketWatch::Again(KXTCPHandle socket, uint64_t number) {
  return Tell(watch_, EPOLL_CTL_MOD, socket, kChanges, number);
}

SocketWatch::Change SocketWatch::Wait(int milliseconds) {
  epoll_event event = {};
  const int count = epoll_wait(watch_, &event, 1, milliseconds);
  if (count < 0 && errno != EINTR) KXFatalError("Failure to wait for event");
  if (count <= 0) return {};
  if (event.data.u64 == 0) {
    eventfd_t one = 0;
    eventfd_read(wake_, &one);
  }
  return {event.data.u64, (event.events & (EPOLLRDHUP | EPOLLHUP | EPOLLERR)) != 0};
}

void SocketWatch::Wake(uint16_t threads) { eventfd_write(wake_, threads); }

}  // namespace transport
