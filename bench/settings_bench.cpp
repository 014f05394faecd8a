// The settings of the British sample set: what a client pays when it opens a data set.
#include <benchmark/benchmark.h>

#include "bench/require.h"
#include "engine/settings/records/element_table.h"
#include "engine/settings/records/matching_record.h"
#include "engine/settings/settings.h"
#include "samples/sample_settings.h"

namespace {

// A failed creation ends the program in RequireSuccess, so callers can use the returned pointer
// without a check.
std::shared_ptr<const DDFInstance> Open(const KXIni& ini) {
  DDFCreateInstance create{.data = ini};
  bench::RequireSuccess(DDFDispatch(create));
  return create.instance;
}

void CreateInstance(benchmark::State& state) {
  const KXIni ini = SampleSettings("GBR");
  // The returned pointer is a temporary, so letting go of it is timed along with the creation.
  for (auto _ : state) benchmark::DoNotOptimize(Open(ini));
}
BENCHMARK(CreateInstance);

template <typename Request>
void GetRecord(benchmark::State& state) {
  const auto instance = Open(SampleSettings("GBR"));
  // One request is dispatched before the timing and lives until after the loop, so the first load
  // is not measured. If it fails, SkipWithError keeps the loop from making a pass.
  Request kept{.instance = instance.get()};
  if (DDFDispatch(kept) != 0) state.SkipWithError("cannot load");
  for (auto _ : state) {
    // A new request for each pass, so that none starts with a record already filled in.
    Request request{.instance = instance.get()};
    benchmark::DoNotOptimize(DDFDispatch(request));
  }
}
BENCHMARK(GetRecord<DDFGetPrivateRecord<DDFVelmoraSettings>>)->Name("ParseMatchingRecord");
BENCHMARK(GetRecord<DDFGetPrivateRecord<DDFElementTable>>)->Name("ParseElementTable");
BENCHMARK(GetRecord<DDFGetRecord<DDFVelmoraSettings>>)->Name("ShareMatchingRecord");

}  // namespace

BENCHMARK_MAIN();
