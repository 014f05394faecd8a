// Calls of the kernel that stand on hot paths and mostly have nothing to do: each must cost a few
// nanoseconds.
#include <benchmark/benchmark.h>

#include "kernel/api_trace.h"
#include "kernel/error.h"
#include "kernel/log.h"
#include "kernel/start.h"

namespace {

// The second report of the same code.
void ReportOfNothingNew(benchmark::State& state) {
  KXKernelStart("BENCH", "1", "", kStartIgnoreEnvironment, nullptr, nullptr);
  KXSetThreadErrorFlags(1);
  KXReportError(kFileNotFound);
  for (auto _ : state) benchmark::DoNotOptimize(KXReportError(kFileNotFound));
  KXKernelStop(0);
}
BENCHMARK(ReportOfNothingNew);

void ReportWhileSuppressed(benchmark::State& state) {
  KXErrorSuppression suppression;
  for (auto _ : state) benchmark::DoNotOptimize(KXReportError(kFileNotFound, "detail"));
}
BENCHMARK(ReportWhileSuppressed);

void LevelOfASilentComponent(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(KXComponentLogLevel(KXUPIDATA, 1));
}
BENCHMARK(LevelOfASilentComponent);

void ApiTraceWhenOff(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(KXApiReturn(0));
}
BENCHMARK(ApiTraceWhenOff);

}  // namespace

BENCHMARK_MAIN();
