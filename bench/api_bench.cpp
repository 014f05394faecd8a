// What a caller of libzelcore.so waits for, through the exported functions. The data are the
// British samples with 200 further streets of 1,000 named houses each.
//
//   RefineHeldEntries, StepIntoStreet    below 1 ms
//   CollectEntries                       below 5 ms
//   ReadEntry                            below 2 microseconds
//   Search, pooled over held             below 50 microseconds more
//   FirstOpen; FurtherInstance           below 50 ms; below 5 ms and 2 MB
//   SearchSideBySide, 8 threads over 1   6 times the searches, given 8 idle processors
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <cstdio>

#include "api/testing/own_release.h"
#include "bench/memory_in_use.h"
#include "zelcore.h"

namespace {

namespace fs = std::filesystem;

constexpr int kHouses = 1000;
constexpr const char* kLongStreet = "quarry avenue, largeton";

void Require(int32_t status) {
  if (status == 0) return;
  char message[200];
  KX_ErrorMessage(status, message, sizeof message);
  std::fprintf(stderr, "The benchmark cannot run: %s (%d)\n", message, status);
  std::exit(EXIT_FAILURE);
}

class Installation {
 public:
  Installation() {
    std::string addresses = api::LongStreet("Quarry", "LT1 1AA", kHouses);
    for (int street = 1; street < 200; ++street) {
      const std::string letters = {static_cast<char>('A' + street / 20),
                                   static_cast<char>('A' + street % 20)};
      addresses += api::LongStreet("Wood" + letters, "LT2 1" + letters, kHouses);
    }
    Require(api::BuildRelease(folder_, "15/03/2026", addresses) ? 0 : KX_ERR_FILE_NOT_FOUND);
    std::ofstream(folder_ / "kxwserve.ini") << api::ServerConfiguration(folder_);
    std::ofstream(Configuration()) << "[KXDefault]\nProgDir=" << folder_.string()
                                   << "\nUPIThreshold=1000\nShowAllThreshold=1000\n";
  }
  ~Installation() { fs::remove_all(folder_); }
  std::string Configuration() const { return folder_ / "bench.ini"; }

 private:
  const fs::path folder_ = fs::temp_directory_path() / ("zel-api-" + std::to_string(getpid()));
};

const std::string& LargeData() {
  static const Installation installation;
  static const std::string configuration = installation.Configuration();
  return configuration;
}

class Instance {
 public:
  explicit Instance(const std::string& configuration = LargeData()) {
    Require(KX_Open(configuration.c_str(), "Sample", &handle_));
    Require(KX_SetActiveData(handle_, "GBR"));
  }
  ~Instance() { KX_Close(handle_); }
  Instance(const Instance&) = delete;
  Instance& operator=(const Instance&) = delete;
  operator int32_t() const { return handle_; }

  void RequireEntries(int32_t expected) const {
    int32_t size = 0;
    Require(KX_GetSearchStatus(handle_, &size, nullptr, nullptr));
    Require(size == expected ? 0 : KX_ERR_BAD_INDEX);
  }
  void EnterLongStreet() const {
    Require(KX_Search(handle_, kLongStreet));
    Require(KX_StepIn(handle_, 0));
    RequireEntries(kHouses);
  }

 private:
  int32_t handle_ = 0;
};

// The two texts take turns, so that each call is a change: one leaves 100 entries or all.
void RefineHeldEntries(benchmark::State& state, const char* one, const char* other) {
  const Instance instance;
  instance.EnterLongStreet();
  for (auto _ : state) {
    Require(KX_Search(instance, one));
    std::swap(one, other);
  }
}
BENCHMARK_CAPTURE(RefineHeldEntries, to_100, "fab", "fad")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(RefineHeldEntries, to_1000, "f", "h")->Unit(benchmark::kMicrosecond);

// Each step is the first into its street: a second would find the list made.
void Step(benchmark::State& state, const char* street, int32_t entries) {
  const Instance instance;
  for (auto _ : state) {
    state.PauseTiming();
    Require(KX_EndSearch(instance));
    Require(KX_Search(instance, street));
    state.ResumeTiming();
    Require(KX_StepIn(instance, 0));
  }
  instance.RequireEntries(entries);
}
void StepIntoStreet(benchmark::State& state) { Step(state, "high street, anytown", 7); }
void CollectEntries(benchmark::State& state) { Step(state, kLongStreet, kHouses); }
BENCHMARK(StepIntoStreet)->Unit(benchmark::kMicrosecond);
BENCHMARK(CollectEntries)->Unit(benchmark::kMicrosecond);

void ReadEntry(benchmark::State& state) {
  const Instance instance;
  instance.EnterLongStreet();
  char text[256];
  int32_t entry = 0, score, flags;
  for (auto _ : state) {
    Require(KX_GetResult(instance, entry++ % kHouses, text, sizeof text, &score, &flags));
  }
}
BENCHMARK(ReadEntry);

// A status call takes the connection, so the search behind it holds one already.
void Search(benchmark::State& state, bool held) {
  const Instance instance;
  for (auto _ : state) {
    state.PauseTiming();
    Require(KX_EndSearch(instance));
    if (held) instance.RequireEntries(0);
    state.ResumeTiming();
    Require(KX_Search(instance, "12 high street, anytown"));
  }
}
BENCHMARK_CAPTURE(Search, held, true)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Search, pooled, false)->Unit(benchmark::kMicrosecond);

void SearchSideBySide(benchmark::State& state) {
  const Instance instance;
  for (auto _ : state) {
    Require(KX_Search(instance, "12 high street, anytown"));
    Require(KX_FormatResult(instance, 0, "", nullptr, nullptr));
    Require(KX_EndSearch(instance));
  }
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(SearchSideBySide)->Threads(1)->Threads(8)->UseRealTime()->Unit(benchmark::kMicrosecond);

// With a search each, so that every instance has a connection of its own.
void FurtherInstance(benchmark::State& state) {
  const Instance first;
  Require(KX_Search(first, "12 high street, anytown"));
  const double before = bench::MegabytesInUse();
  for (auto _ : state) {
    int32_t handle = 0;
    Require(KX_Open(LargeData().c_str(), "Sample", &handle));
    Require(KX_Search(handle, "12 high street, anytown"));
  }
  state.counters["MB"] = {bench::MegabytesInUse() - before, benchmark::Counter::kAvgIterations};
  KX_Shutdown();
}
BENCHMARK(FurtherInstance)->Iterations(50)->Unit(benchmark::kMillisecond);

void FirstOpen(benchmark::State& state, bool with_search) {
  for (auto _ : state) {
    state.PauseTiming();
    KX_Shutdown();
    state.ResumeTiming();
    const Instance instance(ZEL_SAMPLE_DATA "/zelcore.ini");
    if (with_search) Require(KX_Search(instance, "12 high street, anytown"));
  }
  KX_Shutdown();
}
BENCHMARK_CAPTURE(FirstOpen, alone, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FirstOpen, and_search, true)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
