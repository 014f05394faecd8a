// A keystroke of typedown and a search of the key finder, from the client through its server in
// this process and back, without formatting; and a keystroke in SQLite's full-text index. The
// argument of each measurement is the number of millions of addresses. Those of 30 million take
// some minutes to build: --benchmark_filter='/[15]$' leaves them out.
#include <benchmark/benchmark.h>

#include <random>

#include "bench/full_text_index.h"
#include "bench/large_sets.h"
#include "bench/require.h"
#include "engine/typing/key_finder/client.h"
#include "engine/typing/key_finder/server.h"
#include "engine/typing/typedown/testing/test_typedown.h"
#include "kernel/testing/test_kernel.h"

namespace {

using bench::Address;
using bench::RequireSuccess;
using benchmark::State;

// A large set as an installation, with a client that has begun a search in it.
class Installed {
 public:
  explicit Installed(const State& state)
      : folder(bench::InstallLargeSet(state.range(0))), engine("KXLOCAL:", folder) {
    engine.Open("BIG");
  }

  void Type(const std::string& text) { RequireSuccess(engine.Ask(UFEngineRefine{text})); }
  void Begin(const std::string& place) {
    RequireSuccess(engine.Ask(UFEngineSearch{}));
    Type(place);
  }
  void StepIn() { RequireSuccess(engine.Ask(UFEngineStepIn{.box_retry = true})); }

  const TestKernel kernel;
  const std::string folder;
  typedown::TestTypedown engine;
};

// Measures each key of the texts; prepare(address) comes before an address's text and is not timed.
template <typename Prepare, typename TextOf>
void MeasureKeys(State& state, Installed& set, Prepare prepare, TextOf text_of) {
  const std::vector<Address> addresses = bench::SomeAddresses(set.folder, 2000);
  std::string text;
  size_t next = 0, typed = 0;
  for (auto _ : state) {
    if (typed == text.size()) {
      state.PauseTiming();
      const Address& address = addresses[next++ % addresses.size()];
      prepare(address);
      text = text_of(address);
      typed = 0;
      state.ResumeTiming();
    }
    set.Type(text.substr(0, ++typed));
  }
}

void KeyOfPlace(State& state, std::string Address::*place) {
  Installed set(state);
  MeasureKeys(
      state, set, [](const Address&) {}, [&](const Address& address) { return address.*place; });
}

void KeyWithin(State& state, std::string Address::*place, bool with_number) {
  Installed set(state);
  auto enter = [&](const Address& address) {
    set.Begin(address.*place);
    set.StepIn();
  };
  MeasureKeys(state, set, enter, [&](const Address& address) {
    return with_number ? address.number + " " + address.street : address.street;
  });
}

// The index is opened anew for each step, so that it has none of the lists yet.
void StepIntoCounty(State& state) {
  Installed set(state);
  const std::vector<Address> addresses = bench::SomeAddresses(set.folder, 2000);
  size_t next = 0;
  for (auto _ : state) {
    state.PauseTiming();
    set.engine.Open("BIG");
    set.Type(addresses[next++ % addresses.size()].county);
    state.ResumeTiming();
    set.StepIn();
  }
}

// The full-text index knows only addresses, so it finds those of the town whose street begins so.
void KeyWithinTownInSqlite(State& state) {
  Installed set(state);
  bench::FullTextIndex index(set.folder);
  std::vector<std::string> queries;
  for (const Address& address : bench::SomeAddresses(set.folder, 200)) {
    for (size_t typed = 1; typed <= address.street.size(); ++typed) {
      if (address.street[typed - 1] == ' ') continue;
      queries.push_back(address.town + " " + address.street.substr(0, typed) + "*");
    }
  }
  size_t next = 0;
  for (auto _ : state) benchmark::DoNotOptimize(index.Find(queries[next++ % queries.size()], true));
}

void FindTelephoneNumber(State& state) {
  Installed set(state);
  RequireSuccess(KFSRegister(*set.engine.server.end_point));
  KFCCreate create{set.engine.server.connection.get()};
  RequireSuccess(KFCDispatch(create));
  // generate_addresses gives a number to every organisation, of which there are more than these.
  const auto numbers = static_cast<uint64_t>(state.range(0)) * 50'000;
  std::mt19937_64 random;
  for (auto _ : state) {
    const std::string number = "0" + std::to_string(1'000'000'000 + random() % numbers * 37);
    KFCSearch search{create.instance.get(), number};
    RequireSuccess(KFCDispatch(search));
    if (create.instance->matches.size() != 1) bench::Fail("the number " + number);
    create.instance->matches.clear();
  }
}

void OfAllSizes(benchmark::internal::Benchmark* measurement) {
  measurement->Arg(1)->Arg(5)->Arg(30)->Unit(benchmark::kMicrosecond);
}

BENCHMARK_CAPTURE(KeyOfPlace, town, &Address::town)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(KeyOfPlace, postcode, &Address::postcode)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(KeyWithin, town, &Address::town, false)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(KeyWithin, town_with_number, &Address::town, true)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(KeyWithin, county, &Address::county, false)->Apply(OfAllSizes);
BENCHMARK(StepIntoCounty)->Apply(OfAllSizes)->Iterations(100);
BENCHMARK(KeyWithinTownInSqlite)->Arg(1)->Arg(5)->Unit(benchmark::kMicrosecond);
BENCHMARK(FindTelephoneNumber)->Apply(OfAllSizes);

}  // namespace

BENCHMARK_MAIN();
