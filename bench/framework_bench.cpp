// What a person waits for, through the search framework's door with typedown in this process: a key
// or a step, the result count, and the reading of every entry. The argument of each measurement is
// the number of millions of addresses.
#include <benchmark/benchmark.h>

#include "bench/large_sets.h"
#include "engine/catalogue/everything.h"
#include "engine/framework/testing/test_search.h"

namespace {

using bench::Address;
using benchmark::State;

class Operator {
 public:
  explicit Operator(const State& state)
      : addresses_(Install(state)),
        search({.map = "BIG",
                .engine = framework::kTypedownEngine,
                .catalogue = &catalogue::Everything()}) {}

  // Begins with the next address, and steps into its postcode or its town.
  const Address& Enter(std::string Address::*place) {
    const Address& address = addresses_[next_++ % addresses_.size()];
    search.Search("");
    search.Refine(address.*place);
    search.StepIn("");
    return address;
  }

 private:
  static std::vector<Address> Install(const State& state) {
    const std::filesystem::path folder = bench::InstallLargeSet(state.range(0));
    setenv("KXWSERVE", folder.c_str(), 1);
    return bench::SomeAddresses(folder, 2000);
  }

  const std::vector<Address> addresses_;
  size_t next_ = 0;

 public:
  framework::TestSearch search;
};

// `prepare` is not timed, and gives the text whose keys are.
template <typename Prepare>
void MeasureKeys(State& state, Prepare prepare) {
  Operator person(state);
  std::string text;
  size_t typed = 0;
  for (auto _ : state) {
    if (typed == text.size()) {
      state.PauseTiming();
      text = prepare(person);
      typed = 0;
      state.ResumeTiming();
    }
    person.search.Refine(text.substr(0, ++typed));
  }
}

void KeyOfStreetInTown(State& state) {
  MeasureKeys(state, [](Operator& person) { return person.Enter(&Address::town).street; });
}

void KeyOfHouseInStreet(State& state) {
  MeasureKeys(state, [](Operator& person) {
    const Address& address = person.Enter(&Address::postcode);
    if (!person.search.items.empty()) (void)UFDispatch(UFStepIn{person.search.instance, 0});
    person.search.List();
    return address.number;
  });
}

void PostcodeTypedAndEntered(State& state) {
  Operator person(state);
  for (auto _ : state) person.Enter(&Address::postcode);
}

void SelectData(State& state) {
  Operator person(state);
  for (auto _ : state) person.search.Select("BIG", framework::kTypedownEngine);
}

BENCHMARK(KeyOfStreetInTown)->Arg(1)->Arg(30)->Unit(benchmark::kMicrosecond);
BENCHMARK(KeyOfHouseInStreet)->Arg(1)->Arg(30)->Unit(benchmark::kMicrosecond);
BENCHMARK(PostcodeTypedAndEntered)->Arg(1)->Arg(30)->Unit(benchmark::kMicrosecond);
BENCHMARK(SelectData)->Arg(1)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
