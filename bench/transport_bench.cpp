// One small request and its reply.
#include <benchmark/benchmark.h>

#include <atomic>
#include <cstdlib>
#include <new>

#include "engine/transport/transport.h"
#include "kernel/start.h"

namespace {

std::atomic<uint64_t> allocations = 0;

// Answers every request with its own bytes.
class Echo : public transport::Handler {
 public:
  KXStatus HandleMessage(COMConnection& client, const COMMessage& request) override {
    return COMDispatch(COMReply{.connection = &client,
                                .code = 101,
                                .parameter = request.parameter,
                                .bytes = request.bytes});
  }
};

void Transact(benchmark::State& state, const char* address, bool in_callers_thread) {
  KXKernelStart("transport_bench", "1.00", "", kStartIniOptional, nullptr, nullptr);
  COMOpenEndPoint server{.address = address, .in_callers_thread = in_callers_thread};
  COMConnect connect{.address = address};
  if (COMDispatch(server) != 0 || COMDispatch(connect) != 0) {
    state.SkipWithError("no connection");
    return;
  }
  COMDispatch(COMRegister{.end_point = server.end_point.get(),
                          .first_code = 100,
                          .last_code = 100,
                          .handler = std::make_shared<Echo>()});
  const uint8_t bytes[64] = {};
  uint64_t received = 0;
  const auto transact = [&] {
    COMDispatch(COMTransact{.connection = connect.connection.get(),
                            .code = 100,
                            .bytes = bytes,
                            .reply = [&](COMConnection&, const COMMessage& reply) {
                              received += reply.bytes.size();
                              return 0;
                            }});
  };
  transact();
  const uint64_t before = allocations;
  for (auto _ : state) transact();
  state.counters["allocations"] = benchmark::Counter(static_cast<double>(allocations - before),
                                                     benchmark::Counter::kAvgIterations);
  connect.connection.reset();
  server.end_point.reset();
  KXKernelStop(0);
}

BENCHMARK_CAPTURE(Transact, in_callers_thread, "KXLOCAL:bench", true);
BENCHMARK_CAPTURE(Transact, in_server_thread, "KXLOCAL:bench", false)->UseRealTime();

}  // namespace

// Counted, to show that a connection in steady use needs no memory. Kept whole, so that the
// compiler does not look inside and miss the matching pair.
[[gnu::noinline]] void* operator new(size_t size) {
  allocations.fetch_add(1, std::memory_order_relaxed);
  if (void* block = std::malloc(size)) return block;
  throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* block) noexcept { std::free(block); }
[[gnu::noinline]] void operator delete(void* block, size_t) noexcept { std::free(block); }

BENCHMARK_MAIN();
