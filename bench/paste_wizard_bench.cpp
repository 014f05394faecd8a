// How long the paste wizard takes to list the outputs of a line over five million addresses, and
// to stop when asked.
#include <benchmark/benchmark.h>

#include <chrono>
#include <thread>

#include "apps/zelpaste/logic/generate.h"
#include "bench/large_sets.h"
#include "kernel/program/start.h"

namespace {

constexpr int64_t kMillions = 5;
constexpr uint16_t kWholeTree = 20;

// LargeSetFolder builds the set when it is not there. Both benchmarks call this ahead of their
// loops, so building is not measured.
LSTState StateFor(const char* address_line) {
  LSTState state;
  state.country.code = "GBR";
  state.country.descriptionFile = bench::LargeSetFolder(kMillions) / "GBR.dts";
  state.addressLine = address_line;
  return state;
}

// From opening the data to the finished list. Without a depth the recommended one is taken.
void ListOutputs(benchmark::State& run, const char* address_line, uint16_t depth) {
  const LSTState state = StateFor(address_line);
  std::vector<std::string> outputs;
  for (auto _ : run) {
    zelpaste::Generation generation;
    const bool is_listed =
        generation.Prepare(state) == 0 &&
        generation.Start(depth != 0 ? depth : generation.RecommendedDepth()) == 0 &&
        generation.Finish(&outputs) == 0;
    if (!is_listed) bench::Fail("listing outputs");
  }
  run.counters["outputs"] = static_cast<double>(outputs.size());
}
// The CPU time is that of all threads in the process, while the time on the clock decides how many
// rounds are run.
BENCHMARK_CAPTURE(ListOutputs, towns, "L21", 0)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK_CAPTURE(ListOutputs, towns_in_the_whole_tree, "L21", kWholeTree)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

void StopHalfWay(benchmark::State& run) {
  const LSTState state = StateFor("L21");
  for (auto _ : run) {
    zelpaste::Generation generation;
    if (generation.Prepare(state) != 0 || generation.Start(kWholeTree) != 0)
      bench::Fail("starting");
    while (generation.Percent() < 50) std::this_thread::yield();

    // Starting and the way to 50 percent lie before this point and are left out; the time runs
    // from Stop until Finish has returned.
    const auto asked = std::chrono::steady_clock::now();
    generation.Stop();
    std::vector<std::string> outputs;
    if (generation.Finish(&outputs) != 0) bench::Fail("stopping");
    run.SetIterationTime(
        std::chrono::duration<double>(std::chrono::steady_clock::now() - asked).count());
    run.counters["percent"] = generation.Percent();
  }
}
// The rounds are fixed, since the library would otherwise repeat until the short stops add up to
// its minimum time, with half a generation unmeasured before each.
BENCHMARK(StopHalfWay)->UseManualTime()->Iterations(10);

}  // namespace

int main(int argc, char** argv) {
  benchmark::Initialize(&argc, argv);
  benchmark::SetDefaultTimeUnit(benchmark::kMillisecond);
  // The kernel runs before a benchmark opens data; if it does not start, nothing is measured.
  if (KXKernelStart("bench", "1.00", "", kStartIgnoreEnvironment, "", "") != 0) return 1;
  benchmark::RunSpecifiedBenchmarks();
  KXKernelStop(0);
}
