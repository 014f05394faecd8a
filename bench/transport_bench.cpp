// One small request and its reply; the data environment, and what one more user or client of it
// costs.
#include <benchmark/benchmark.h>

#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <new>

#include "bench/require.h"
#include "engine/transport/housekeeping/environment.h"
#include "engine/transport/housekeeping/housekeeping_client.h"
#include "engine/transport/housekeeping/housekeeping_server.h"
#include "engine/transport/transport.h"
#include "kernel/files/settings_block.h"
#include "kernel/program/start.h"

namespace {

// Counts the calls of operator new at the end of the file, from whichever thread makes them, so it
// must be atomic. Start-up and the benchmark library add to it too, so only the difference between
// two readings says something.
std::atomic<uint64_t> allocations = 0;

// Answers every request with its own bytes.
class Echo : public transport::Handler {
 public:
  KXStatus HandleMessage(COMConnection& client, const COMMessage& request) override {
    // The status of sending the reply becomes the handler's own, so a failed send is not lost
    // here.
    return COMDispatch(COMReply{.connection = &client,
                                .code = 101,
                                .parameter = request.parameter,
                                .bytes = request.bytes});
  }
};

// Binds the kernel to a scope. Declare it before whatever uses the kernel: locals and members go
// in reverse order, so it then stops last.
struct StartedKernel {
  StartedKernel() {
    bench::RequireSuccess(
        KXKernelStart("transport_bench", "1.00", "", kStartIniOptional, nullptr, nullptr));
  }
  ~StartedKernel() { KXKernelStop(0); }
};

void SmallTransaction(benchmark::State& state, bool in_callers_thread) {
  const StartedKernel kernel;
  COMOpenEndPoint server{.address = "KXLOCAL:bench", .in_callers_thread = in_callers_thread};
  COMConnect connect{.address = server.address};
  if (COMDispatch(server) != 0 || COMDispatch(connect) != 0) {
    state.SkipWithError("no connection");
    return;
  }
  // Has to come before the first transaction. Only requests with code 100 reach Echo; its answer,
  // code 101, goes to the reply callback of the transaction instead.
  bench::RequireSuccess(COMDispatch(COMRegister{.end_point = server.end_point.get(),
                                                .first_code = 100,
                                                .last_code = 100,
                                                .handler = std::make_shared<Echo>()}));
  const uint8_t bytes[64] = {};
  const auto transact = [&] {
    // Starts at zero for each request and adds up over the replies, so a missing answer (0 bytes)
    // fails the check below just as a doubled one (128) does. The callback holds a reference to it
    // and so must have run before the dispatch returns.
    size_t received = 0;
    const KXStatus status =
        COMDispatch(COMTransact{.connection = connect.connection.get(),
                                .code = 100,
                                .bytes = bytes,
                                .reply = [&](COMConnection&, const COMMessage& reply) {
                                  received += reply.bytes.size();
                                  return 0;
                                }});
    if (status != 0 || received != sizeof bytes) state.SkipWithError("no answer");
  };
  for (int i = 0; i < 100; ++i) transact();  // until every buffer has been used once
  // Read after the warm-up, so that buffers made on first use are not charged to the measured
  // loop.
  const uint64_t before = allocations;
  for (auto _ : state) transact();
  const uint64_t needed = allocations - before;
  state.counters["allocations"] = static_cast<double>(needed);  // of the whole run
}
BENCHMARK_CAPTURE(SmallTransaction, in_callers_thread, true);
// The server's thread does part of the work, which the processor time of the calling thread would
// leave out; hence the wall clock.
BENCHMARK_CAPTURE(SmallTransaction, in_server_thread, false)->UseRealTime();

// Ten base sets with four companions each, in a folder of their own.
class Installation {
 public:
  Installation() {
    std::string path = std::filesystem::temp_directory_path() / "transport_bench-XXXXXX";
    // mkdtemp writes the final name over the X's in place, so the path is copied to folder_ only
    // afterwards.
    if (mkdtemp(path.data()) == nullptr) std::abort();
    folder_ = path;
    std::string installed, maps;
    // For the digit 3 this gives LP3.tpx with the sections LP3, LP3NAM, LP3MPS, LP3DEM and LP3TEL.
    // Ten digits with five sections each make the 50 sets.
    for (char digit = '0'; digit <= '9'; ++digit) {
      const std::string set = std::string("LP") + digit;
      std::string settings = kRelease + "Section=" + set + "\n";
      for (const char* companion : {"", "NAM", "MPS", "DEM", "TEL"}) {
        settings += "[" + set + companion + "]\nIdentifier=" + set + companion +
                    "\nDescription=Sample\nCopyright=Sample\nContents=Address\n";
        // Only the base set, whose companion is the empty string, lists the files of the others.
        if (*companion != 0) continue;
        settings += "ADSFiles=" + set + "NAM," + set + "MPS\nDPFiles=" + set +
                    "DEM\nKFXFiles=" + set + "TEL\n";
      }
      Write(set + ".tpx", settings);
      for (const char* companion : {"NAM.ads", "MPS.ads", "DEM.dap", "TEL.kfx"}) {
        Write(set + companion, kRelease);
      }
      // Every entry starts with a plus sign, but the first one stands directly behind the equals
      // sign of its setting, so substr(1) takes its plus away below.
      installed += "+" + set + "," + folder_.string() + "\n";
      maps += "+" + set + ",Sample," + set + "+" + set + "NAM\n";
    }
    // The stream is a temporary, closed at the end of the statement, so the file is complete
    // before KXWSERVE points to its folder.
    std::ofstream(folder_ / "kxwserve.ini") << "[KXDefault]\nInstalledData=" << installed.substr(1)
                                            << "DataMappings=" << maps.substr(1);
    setenv("KXWSERVE", folder_.c_str(), 1);
  }
  ~Installation() { std::filesystem::remove_all(folder_); }

 private:
  static inline const std::string kRelease = "[KXDefault]\nDate=01/06/2026\n";

  void Write(const std::string& name, const std::string& settings) const {
    std::ofstream(folder_ / name, std::ios::binary) << KXMakeSettingsBlock(settings, 0);
  }

  // Stands before folder_, so the kernel runs before the constructor writes a file and still runs
  // while the destructor removes the folder.
  const StartedKernel kernel_;
  std::filesystem::path folder_;
};

void BuildEnvironmentOf50Sets(benchmark::State& state) {
  Installation installation;
  // After SkipWithError the measuring loop below does not run at all.
  if (HKSInit() != 0) state.SkipWithError("no environment");
  for (auto _ : state) {
    if (HKSRefreshDataEnvironment() != 0) state.SkipWithError("no environment");
  }
  if (const auto environment = HKSAcquireDataEnvironment()) {
    state.counters["data_sets"] = static_cast<double>(environment->sets.size());
  }
}
BENCHMARK(BuildEnvironmentOf50Sets)->Unit(benchmark::kMicrosecond);

void ShareEnvironment(benchmark::State& state) {
  Installation installation;
  if (HKSInit() != 0) state.SkipWithError("no environment");
  // The acquired environment is a temporary, so each round times both getting it and letting it
  // go.
  for (auto _ : state) benchmark::DoNotOptimize(HKSAcquireDataEnvironment());
}
BENCHMARK(ShareEnvironment);

// One more client of the server that asks what is installed while another one holds the answer.
void FurtherClientOf50Sets(benchmark::State& state) {
  Installation installation;
  COMOpenEndPoint server{.address = "KXLOCAL:bench", .in_callers_thread = true};
  if (COMDispatch(server) != 0 || HKGInit(*server.end_point) != 0) {
    state.SkipWithError("no server");
    return;
  }
  // One whole life of a client: the connection, the client and its question are made here and
  // destroyed in reverse order on return. Only the details outlive the call.
  const auto ask = [&] {
    COMConnect connect{.address = "KXLOCAL:bench"};
    bench::RequireSuccess(COMDispatch(connect));
    HKCCreateClient create{.connection = connect.connection.get()};
    bench::RequireSuccess(HKCDispatch(create));
    HKCGetDataDetails details{.client = create.client.get()};
    if (HKCDispatch(details) != 0) state.SkipWithError("no data details");
    return details.details;
  };
  const auto held = ask();
  for (auto _ : state) benchmark::DoNotOptimize(ask());
}
BENCHMARK(FurtherClientOf50Sets)->Unit(benchmark::kMicrosecond);

}  // namespace

// Counted, to show that a connection in steady use needs no memory. Kept whole, so that the
// compiler does not look inside and miss the matching pair.
[[gnu::noinline]] void* operator new(size_t size) {
  // Relaxed is enough, since no other data is ordered by the count. The standard array forms of
  // new end up here too and are counted.
  allocations.fetch_add(1, std::memory_order_relaxed);
  if (void* block = std::malloc(size)) return block;
  throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* block) noexcept { std::free(block); }
[[gnu::noinline]] void operator delete(void* block, size_t) noexcept { std::free(block); }

BENCHMARK_MAIN();
