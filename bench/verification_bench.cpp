// Whole addresses through the library's batch engine in this process, without formatting. The
// argument of each measurement is the number of millions of addresses. Those of 30 million take
// some minutes to build: --benchmark_filter='/[15]($|/)' leaves them out.
#include <benchmark/benchmark.h>

#include <fstream>

#include "api/zelcore.h"
#include "bench/large_sets.h"
#include "bench/memory_in_use.h"

namespace {

namespace fs = std::filesystem;
using bench::Address;
using benchmark::State;
using LineOf = std::string (*)(const Address& address, size_t number);

std::string Whole(const Address& a, size_t = 0) {
  return a.number + " " + a.street + ", " + a.town + ", " + a.postcode;
}

// As files come: some with a typing error, some without their postcode, and some with both faults.
std::string Mixed(const Address& address, size_t number) {
  Address a = address;
  if (number % 2 == 1) a.street[2] = a.street[2] == 'x' ? 'y' : 'x';
  if (number % 8 == 3) a.town[2] = a.town[2] == 'x' ? 'y' : 'x';
  if (number % 3 == 0) a.postcode.clear();
  return Whole(a);
}

// The library has one installation at a time, so it starts anew for each set.
struct Installation {
  fs::path configuration;
  std::vector<Address> addresses;
} installed;

void Install(const State& state) {
  const fs::path folder = bench::InstallLargeSet(state.range(0));
  installed = {folder / "zelcore.ini", bench::SomeAddresses(folder, 1000)};
  fs::copy_file(fs::path(LLDBUILD).parent_path() / "country.ini", folder / "country.ini",
                fs::copy_options::overwrite_existing);
  std::ofstream(installed.configuration)
      << "[KXDefault]\nProgDir=" << folder.string() << "\n[Big]\nUseLocalComms=Yes\n";
}

void ShutDown(const State&) { KX_Shutdown(); }

void Require(int32_t status) {
  if (status != 0) bench::Fail("the library answers " + std::to_string(status));
}

int32_t Open(int32_t engine) {
  int32_t handle = 0;
  Require(KX_Open(installed.configuration.c_str(), "Big", &handle));
  Require(KX_SetEngine(handle, engine));
  Require(KX_SetActiveData(handle, "BIG"));
  return handle;
}

void Verify(State& state, LineOf line_of) {
  const int32_t handle = Open(KX_ENGINE_BATCH);
  std::vector<std::string> lines;
  for (const Address& address : installed.addresses)
    lines.push_back(line_of(address, lines.size()));
  size_t next = 0, matched = 0;
  for (auto _ : state) {
    int32_t type = 0;
    Require(KX_Search(handle, lines[next++ % lines.size()].c_str()));
    KX_GetResultDetail(handle, 0, KX_DETAIL_MATCH_TYPE, &type, nullptr, 0);
    matched += type == 'R';
    KX_EndSearch(handle);
  }
  state.SetItemsProcessed(state.iterations());
  state.counters["matched"] = {static_cast<double>(matched) / static_cast<double>(next),
                               benchmark::Counter::kAvgThreads};
}

// What a further caller costs until it has its first answer. No handle is closed, so none is used
// again. Without the handle, its connection and its data, which another engine has brought about,
// there remain the search client and the engine's instance; the memory always counts them all.
void FurtherInstance(State& state, bool with_handle) {
  const std::string line = Whole(installed.addresses.front());
  Require(KX_Search(Open(KX_ENGINE_BATCH), line.c_str()));
  const double before = bench::MegabytesInUse();
  for (auto _ : state) {
    if (!with_handle) state.PauseTiming();
    const int32_t handle = Open(with_handle ? KX_ENGINE_BATCH : KX_ENGINE_TYPEDOWN);
    if (!with_handle) {
      Require(KX_Search(handle, ""));
      Require(KX_EndSearch(handle));
      state.ResumeTiming();
      Require(KX_SetEngine(handle, KX_ENGINE_BATCH));
    }
    Require(KX_Search(handle, line.c_str()));
  }
  state.counters["MB"] = {bench::MegabytesInUse() - before, benchmark::Counter::kAvgIterations};
}

void OfAllSizes(benchmark::internal::Benchmark* measurement) {
  measurement->Arg(1)->Arg(5)->Arg(30)->Setup(Install)->Teardown(ShutDown);
  measurement->Unit(benchmark::kMicrosecond)->UseRealTime();
}

BENCHMARK_CAPTURE(Verify, with_postcode, Whole)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(Verify, mixed, Mixed)->Apply(OfAllSizes)->Threads(1)->Threads(8);
BENCHMARK_CAPTURE(FurtherInstance, with_handle, true)->Apply(OfAllSizes)->Iterations(50);
BENCHMARK_CAPTURE(FurtherInstance, engine_alone, false)->Apply(OfAllSizes)->Iterations(50);

}  // namespace

BENCHMARK_MAIN();
