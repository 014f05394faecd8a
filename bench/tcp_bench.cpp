// Transactions over loopback TCP beside the same bytes on a plain socket, and what idle connections
// cost. The two kinds take turns within one benchmark, so that both meet the same machine.
#include <arpa/inet.h>
#include <benchmark/benchmark.h>
#include <netinet/tcp.h>
#include <sched.h>
#include <sys/resource.h>

#include <algorithm>
#include <chrono>
#include <ctime>
#include <thread>
#include <vector>

#include "engine/transport/testing/test_port.h"
#include "engine/transport/transport.h"
#include "kernel/program/start.h"

namespace {

using Clock = std::chrono::steady_clock;

constexpr uint32_t kCode = 100;
constexpr size_t kRequest = 64;    // bytes
constexpr size_t kPiece = 500000;  // bytes of a large result that are sent at once

void Require(bool holds) {
  if (!holds) std::abort();
}

// Answers with as many bytes as the parameter asks for.
class Results : public transport::Handler {
 public:
  KXStatus HandleMessage(COMConnection& client, const COMMessage& request) override {
    KXStatus status = 0;
    for (size_t sent = 0; status == 0 && sent < request.parameter; sent += kPiece) {
      const auto bytes = std::span(piece_).first(std::min(kPiece, request.parameter - sent));
      status = COMDispatch(COMReply{.connection = &client, .code = kCode + 1, .bytes = bytes});
    }
    return status;
  }

 private:
  const std::vector<uint8_t> piece_ = std::vector<uint8_t>(kPiece, 'x');
};

// Set up like samples/programs/engine_server.cpp.
class Server {
 public:
  Server() {
    Require(KXKernelStart("tcp_bench", "1.00", "", kStartIniOptional, nullptr, nullptr) == 0);
    Require(COMDispatch(open_) == 0);
    Require(COMDispatch(COMRegister{open_.end_point.get(), kCode, kCode,
                                    std::make_shared<Results>()}) == 0);
  }
  ~Server() {
    open_.end_point.reset();
    KXKernelStop(0);
  }

  transport::OwnedConnection Connect() const {
    COMConnect connect{.address = port_.Address()};
    Require(COMDispatch(connect) == 0);
    return std::move(connect.connection);
  }

 private:
  const TestPort port_;
  COMOpenEndPoint open_{.address = port_.Address(), .worker_threads = 50, .keep_alive = 60000};
};

void Ask(COMConnection& server, size_t result) {
  const uint8_t request[kRequest] = {};
  size_t received = 0;
  const auto count = [&](COMConnection&, const COMMessage& reply) {
    received += reply.bytes.size();
    return 0;
  };
  const COMTransact transact{&server, kCode, static_cast<uint32_t>(result), request, count};
  Require(COMDispatch(transact) == 0 && received == result);
}

// The least that does the same: blocking sockets without delay, and a thread for the one client.
class PlainSocket {
 public:
  explicit PlainSocket(size_t result) : result_(result) {
    const int listening = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    auto* place = reinterpret_cast<sockaddr*>(&address);
    socklen_t size = sizeof address;
    Require(bind(listening, place, size) == 0 && listen(listening, 1) == 0);
    Require(getsockname(listening, place, &size) == 0 && connect(client_, place, size) == 0);
    const int accepted = accept(listening, nullptr, nullptr);
    close(listening);
    const int yes = 1;
    for (const int end : {client_, accepted}) {
      Require(setsockopt(end, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes) == 0);
    }
    server_ = std::thread([this, accepted] { Serve(accepted); });
  }
  ~PlainSocket() {
    close(client_);
    server_.join();
  }

  void Ask() {
    Require(send(client_, buffer_.data(), kRequest, 0) == kRequest);
    for (size_t received = 0; received < result_;) {
      const ssize_t count = recv(client_, buffer_.data(), buffer_.size(), 0);
      Require(count > 0);
      received += static_cast<size_t>(count);
    }
  }

 private:
  void Serve(int client) const {
    std::vector<uint8_t> piece(kPiece, 'x');
    while (recv(client, piece.data(), kRequest, MSG_WAITALL) == kRequest) {
      for (size_t sent = 0; sent < result_; sent += kPiece) {
        Require(send(client, piece.data(), std::min(kPiece, result_ - sent), 0) > 0);
      }
    }
    close(client);
  }

  const size_t result_;
  const int client_ = socket(AF_INET, SOCK_STREAM, 0);
  std::vector<uint8_t> buffer_ = std::vector<uint8_t>(kPiece);
  std::thread server_;
};

// Microseconds that one call takes, from several in a row.
template <typename Call>
double Time(int calls, Call call) {
  const Clock::time_point start = Clock::now();
  for (int i = 0; i < calls; ++i) call();
  return std::chrono::duration<double, std::micro>(Clock::now() - start).count() / calls;
}

double Median(std::vector<double> values) {
  std::sort(values.begin(), values.end());
  return values[values.size() / 2];
}

// Whether client and server share a processor makes more of a difference than anything they do, so
// it is not left to the system. Threads stay where the one that started them was.
class Placement {
 public:
  explicit Placement(bool apart) {
    Require(sched_getaffinity(0, sizeof all_, &all_) == 0);
    CPU_SET(sched_getcpu(), &client_);
    cpu_set_t server = client_;
    if (apart && CPU_COUNT(&all_) > 1) CPU_XOR(&server, &all_, &client_);
    MoveTo(server);
  }
  ~Placement() { MoveTo(all_); }
  void BecomeClient() const { MoveTo(client_); }

 private:
  static void MoveTo(const cpu_set_t& set) { Require(sched_setaffinity(0, sizeof set, &set) == 0); }

  cpu_set_t all_ = {};
  cpu_set_t client_ = {};
};

void CompareWithPlainSocket(benchmark::State& state, size_t result, int calls_in_a_row) {
  const Placement placement(state.range(0) != 0);
  const Server server;
  const transport::OwnedConnection connection = server.Connect();
  PlainSocket plain(result);
  placement.BecomeClient();
  std::vector<double> own_times, plain_times;
  for (auto _ : state) {
    own_times.push_back(Time(calls_in_a_row, [&] { Ask(*connection, result); }));
    plain_times.push_back(Time(calls_in_a_row, [&] { plain.Ask(); }));
    state.SetIterationTime(own_times.back() / 1e6);
  }
  state.counters["median_us"] = Median(own_times);
  state.counters["plain_socket_us"] = Median(plain_times);
  state.counters["times_plain_socket"] = Median(own_times) / Median(plain_times);
}

void TogetherAndApart(benchmark::internal::Benchmark* benchmark) {
  benchmark->ArgName("apart")->Arg(0)->Arg(1);
  benchmark->UseManualTime()->Iterations(400)->Unit(benchmark::kMicrosecond);
}

// Should take at most 1.5 times as long as on the plain socket.
void SmallTransaction(benchmark::State& state) { CompareWithPlainSocket(state, kRequest, 100); }
BENCHMARK(SmallTransaction)->Apply(TogetherAndApart);

// Should take at most twice as long.
void TenMegabyteResult(benchmark::State& state) { CompareWithPlainSocket(state, 10'000'000, 1); }
BENCHMARK(TenMegabyteResult)->Apply(TogetherAndApart);

// Processor time of the whole process, long enough for the server to look for silent sockets. No
// connections are the baseline.
void IdleConnections(benchmark::State& state) {
  constexpr std::chrono::seconds kSilence(6);
  rlimit descriptors = {};  // both ends of every connection need one
  Require(getrlimit(RLIMIT_NOFILE, &descriptors) == 0);
  descriptors.rlim_cur = descriptors.rlim_max;
  Require(setrlimit(RLIMIT_NOFILE, &descriptors) == 0);
  const Server server;
  std::vector<transport::OwnedConnection> connections;
  for (int64_t i = 0; i < state.range(0); ++i) {
    connections.push_back(server.Connect());
    Ask(*connections.back(), kRequest);
  }
  std::this_thread::sleep_for(std::chrono::seconds(1));  // their names are looked up
  for (auto _ : state) {
    const std::clock_t before = std::clock();
    std::this_thread::sleep_for(kSilence);
    state.counters["processor_us_per_second"] =
        1e6 * static_cast<double>(std::clock() - before) / CLOCKS_PER_SEC / kSilence.count();
  }
}
BENCHMARK(IdleConnections)->Arg(0)->Arg(512)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
