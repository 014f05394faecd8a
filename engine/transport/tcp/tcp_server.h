// The server's half of the connections over TCP: accepts sockets, has the end point's threads deal
// with what happens on them, and closes those that have been silent for too long. What is said on a
// socket is the concern of AcceptedSocket.
#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/transport/link.h"
#include "engine/transport/tcp/client_names.h"
#include "engine/transport/tcp/socket_watch.h"

namespace transport {

class AcceptedSocket;

class TcpServer final : public Listener, public std::enable_shared_from_this<TcpServer> {
 public:
  explicit TcpServer(EndPoint& end_point);
  ~TcpServer() override;
  // The address is "host:port" or "*:port".
  [[nodiscard]] KXStatus Open(const std::string& address);

  void Stop() override;
  bool NeedsWatching() const override { return true; }
  void Watch(int longest) override;
  void Wake(uint16_t threads) override { watch_.Wake(threads); }
  // Closes or probes the sockets that are silent at this time of the steady clock. Watch does it
  // when it is due.
  void CheckSilence(int64_t now);

  // For the sockets.
  std::shared_ptr<EndPoint> ServedEndPoint() const { return end_point_.lock(); }
  ClientNames& Names() { return names_; }
  [[nodiscard]] KXStatus WatchAgain(const AcceptedSocket& socket);
  // Promises a call of SendHeldBack before the next wait for the network, which is at most a moment
  // away. False while a thread waits already.
  bool SendLater(const AcceptedSocket& socket);
  void Forget(const AcceptedSocket& socket);

 private:
  SocketWatch::Change Wait(int milliseconds);
  std::shared_ptr<AcceptedSocket> Find(uint64_t number);
  void Accept();
  [[nodiscard]] KXStatus AcceptOne(KXTCPHandle* socket);
  void Add(KXTCPHandle socket, const KXTCPAddress& address);
  void TurnAway();
  bool CloseSilent(int64_t now, int most, size_t least_held = 0);
  void LimitMemory();
  std::vector<std::shared_ptr<AcceptedSocket>> Sockets();

  const std::weak_ptr<EndPoint> end_point_;
  const int64_t keep_alive_;      // milliseconds
  const int64_t idle_limit_;      // milliseconds; 0: none
  const int64_t check_interval_;  // milliseconds; -1: neither probes nor an idle limit
  int64_t next_check_ = 0;
  int64_t next_sum_ = 0;      // when to sum up again what clients hold in memory
  bool must_sum_ = false;     // whether they have sent something since
  int64_t accept_again_ = 0;  // when clients that wait are accepted; 0: as they come
  const SocketLayer layer_;
  SocketWatch watch_;
  ClientNames names_;

  std::mutex lock_;  // guards all below
  bool stopped_ = false;
  bool waiting_ = false;
  std::vector<uint64_t> holding_back_;  // numbers of sockets
  KXTCPHandle listening_ = -1;
  int spare_;  // a descriptor for turning clients away when there are no others left
  uint64_t last_number_;
  std::unordered_map<uint64_t, std::shared_ptr<AcceptedSocket>> sockets_;
};

}  // namespace transport
