// Every engine through the library's functions in this process, without formatting. The argument of
// each measurement is the number of millions of addresses. Those of 30 million take some minutes to
// build: --benchmark_filter='/[15]($|/)' leaves them out. `heap_MB` is what the process holds
// beside the data files, which are mapped.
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

std::string WithoutCommas(const Address& a, size_t = 0) {
  return a.number + " " + a.street + " " + a.town;
}

std::string MisspeltWithoutCommas(const Address& address, size_t) {
  Address a = address;
  a.street[2] = a.street[2] == 'x' ? 'y' : 'x';
  return WithoutCommas(a);
}

// generate_addresses gives a number to every organisation, of which there are more than these.
std::string TelephoneNumber(const Address&, size_t number) {
  return "0" + std::to_string(1'000'000'000 + 37 * (number * 47));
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

void InstallFrom(const fs::path& folder) {
  installed = {folder / "zelcore.ini", bench::SomeAddresses(folder, 1000)};
  // The classifier stays loaded, so a second copy must not be written over it.
  for (const char* name : {"country.ini", "Classifier.so"}) {
    fs::copy_file(fs::path(LLDBUILD).parent_path() / name, folder / name,
                  fs::copy_options::update_existing);
  }
  std::ofstream(installed.configuration)
      << "[KXDefault]\nProgDir=" << folder.string() << "\n[Big]\nUseLocalComms=Yes\n";
}

void Install(const State& state) { InstallFrom(bench::InstallLargeSet(state.range(0))); }
void InstallAustralian(const State& state) {
  InstallFrom(bench::InstallLargeSet(state.range(0), "AUS"));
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

std::vector<std::string> Lines(LineOf line_of) {
  std::vector<std::string> lines;
  for (const Address& address : installed.addresses)
    lines.push_back(line_of(address, lines.size()));
  return lines;
}

// Of the searches, `found` is the share that ended with a pick list that has entries.
void Search(State& state, int32_t engine, LineOf line_of) {
  const int32_t handle = Open(engine);
  const std::vector<std::string> lines = Lines(line_of);
  size_t next = 0, found = 0;
  for (auto _ : state) {
    int32_t count = 0, flags = 0;
    Require(KX_Search(handle, lines[next++ % lines.size()].c_str()));
    Require(KX_GetSearchStatus(handle, &count, nullptr, nullptr));
    KX_GetResult(handle, 0, nullptr, 0, nullptr, &flags);
    found += count > 0 && (flags & (KX_RESULT_INFORMATION | KX_RESULT_WARNING)) == 0;
    KX_EndSearch(handle);
  }
  state.counters["found"] = static_cast<double>(found) / static_cast<double>(next);
  state.counters["heap_MB"] = bench::MegabytesInUse();
}

// The name of a street, typed letter by letter in its town. One key is one search.
void TypeStreet(State& state) {
  const int32_t handle = Open(KX_ENGINE_TYPEDOWN);
  size_t next = 0, typed = 0;
  std::string street;
  for (auto _ : state) {
    if (typed == street.size()) {
      state.PauseTiming();
      const Address& address = installed.addresses[next++ % installed.addresses.size()];
      KX_EndSearch(handle);
      Require(KX_Search(handle, ""));
      Require(KX_Search(handle, address.town.c_str()));
      Require(KX_StepIn(handle, 0));
      street = address.street;
      typed = 0;
      state.ResumeTiming();
    }
    Require(KX_Search(handle, street.substr(0, ++typed).c_str()));
  }
  state.counters["heap_MB"] = bench::MegabytesInUse();
}

void Verify(State& state, LineOf line_of) {
  const int32_t handle = Open(KX_ENGINE_BATCH);
  const std::vector<std::string> lines = Lines(line_of);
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

BENCHMARK(TypeStreet)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(Search, single_line, KX_ENGINE_SINGLE_LINE, Whole)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(Search, single_line_mixed, KX_ENGINE_SINGLE_LINE, Mixed)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(Search, key_finder, KX_ENGINE_KEY_FINDER, TelephoneNumber)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(Search, sagora, KX_ENGINE_SAGORA, WithoutCommas)
    ->Apply(OfAllSizes)
    ->Setup(InstallAustralian);
BENCHMARK_CAPTURE(Search, sagora_misspelt, KX_ENGINE_SAGORA, MisspeltWithoutCommas)
    ->Apply(OfAllSizes)
    ->Setup(InstallAustralian);
BENCHMARK_CAPTURE(Search, verification, KX_ENGINE_VERIFICATION, Mixed)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(Verify, with_postcode, Whole)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(Verify, mixed, Mixed)->Apply(OfAllSizes)->Threads(1)->Threads(8);
BENCHMARK_CAPTURE(FurtherInstance, with_handle, true)->Apply(OfAllSizes)->Iterations(50);
BENCHMARK_CAPTURE(FurtherInstance, engine_alone, false)->Apply(OfAllSizes)->Iterations(50);

}  // namespace

BENCHMARK_MAIN();
