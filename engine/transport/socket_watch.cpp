/*
 * Waits for changes of many sockets through one epoll descriptor and reports them one at a time,
 * by the number given to Add. An eventfd is registered under the number 0, so threads in Wait can
 * be woken without a socket; sockets therefore need other numbers.
 */
#include "engine/transport/socket_watch.h"

#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <cerrno>
#include <string>

#include "kernel/error.h"

namespace transport {

namespace {

bool Tell(int watch, int operation, int descriptor, uint32_t events, uint64_t number) {
  epoll_event event = {};
  event.events = events;
  event.data.u64 = number;
  return epoll_ctl(watch, operation, descriptor, &event) == 0;
}

// Edge-triggered: a change is reported once, even if input is left unread. Again sets the same
// events anew, which makes epoll report what is still pending.
constexpr uint32_t kChanges = EPOLLIN | EPOLLOUT | EPOLLRDHUP | EPOLLET;

}  // namespace

SocketWatch::SocketWatch()
    : watch_(epoll_create1(EPOLL_CLOEXEC)),
      wake_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK | EFD_SEMAPHORE)) {
  Tell(watch_, EPOLL_CTL_ADD, wake_, EPOLLIN, 0);
}

SocketWatch::~SocketWatch() {
  close(watch_);
  close(wake_);
}

KXStatus SocketWatch::Add(KXTCPHandle socket, uint64_t number) {
  if (Tell(watch_, EPOLL_CTL_ADD, socket, kChanges, number)) return 0;
  return KXReportError(kSelectFailed, std::to_string(errno).c_str());
}

void SocketWatch::Again(KXTCPHandle socket, uint64_t number) {
  Tell(watch_, EPOLL_CTL_MOD, socket, kChanges, number);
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

// The eventfd is a semaphore and each read takes one from it, so Wake(3) provides for three
// returns from Wait with number 0.
void SocketWatch::Wake(uint16_t threads) { eventfd_write(wake_, threads); }

}  // namespace transport
