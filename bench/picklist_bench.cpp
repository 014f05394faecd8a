// The work on a pick list of a thousand addresses that the client holds.
#include <benchmark/benchmark.h>

#include <random>

#include "engine/framework/testing/test_lists.h"

namespace {

constexpr uint32_t kEntries = 1000;

// One street with the houses 1 to 1000, in order or shuffled.
UFPicklist& LongStreet(framework::TestLists& lists, bool shuffled) {
  UFPicklist& street = lists.Street("anytown station road");
  const std::unique_ptr<UFMatch> house = framework::CopyEntry(lists.Entry(street, "12\t"));
  street.entries.clear();
  for (uint32_t number = 1; number <= kEntries; ++number) {
    UFMatch& added = street.Add(framework::CopyEntry(*house));
    LL2AddAddressElement(*added.ptData, 100000 + number, {datafiles::kPremise, 0, 0},
                         std::to_string(number));
    framework::ForgetText(added);
  }
  if (shuffled) std::shuffle(street.entries.begin(), street.entries.end(), std::mt19937(1));
  return street;
}

void GroupSortAndFormat(benchmark::State& state) {
  framework::TestLists lists("GBR");
  UFPicklist& street = LongStreet(lists, state.range(0) != 0);
  UFPicklist list;
  for (auto _ : state) {
    state.PauseTiming();
    framework::CopyPicklist(list, street);
    state.ResumeTiming();
    framework::GroupPicklist(lists.context, list);
    framework::SortPicklist(lists.context, list);
    benchmark::DoNotOptimize(framework::FormatTexts(lists.context, list));
  }
}
BENCHMARK(GroupSortAndFormat)->ArgName("shuffled")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// A first digit keeps a ninth of the houses; the postcode's first letter keeps all.
void RefineByOneKey(benchmark::State& state, const char* key) {
  framework::TestLists lists("GBR");
  UFPicklist& street = LongStreet(lists, false);
  lists.Lines(street);
  for (auto _ : state) {
    UFPicklist& refined = lists.Refine(street, key);
    framework::SortPicklist(lists.context, refined);
    benchmark::DoNotOptimize(framework::FormatTexts(lists.context, refined));
    state.counters["kept"] = refined.dwMatches;
  }
}
BENCHMARK_CAPTURE(RefineByOneKey, digit, "1")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(RefineByOneKey, letter, "a")->Unit(benchmark::kMillisecond);

}  // namespace
