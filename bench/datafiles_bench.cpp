// Building, opening, moving in, reading and scanning sets of 1 and 5 million addresses, and the
// same search in SQLite's full-text index. The argument of each measurement is the number of
// millions. A whole run takes about a minute and 600 MB of temporary files.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdlib>
#include <random>

#include "bench/allocations.h"
#include "bench/full_text_index.h"
#include "bench/large_sets.h"
#include "engine/datafiles/scans/scan.h"

namespace {

using namespace datafiles;
using benchmark::Counter;
using benchmark::State;

// Each stem begins one street in 40, and names of houses and places too; each type ends one street
// in 12. They are taken in turn, so that no search finds its data where the last one left them.
const std::string kCommonWords[] = {"willow street",  "north road",    "birch lane",
                                    "west avenue",    "meadow close",  "hazel drive",
                                    "east way",       "marsh court",   "fern gardens",
                                    "rowan crescent", "alder terrace", "silver grove"};

std::unique_ptr<LL2Search> Open(const State& state) {
  return bench::OpenLargeSet(bench::LargeSetFolder(state.range(0)));
}

void Require(KXStatus status) {
  if (status != 0 && status != kNoSuchPosition) bench::Fail("status " + std::to_string(status));
}

Counter PerIteration(int64_t count) {
  return {static_cast<double>(count), Counter::kAvgIterations};
}

// Spread over the whole set, the same in every run.
std::vector<uint32_t> SomePositions(const LL2Search& search, int64_t count = 10000) {
  std::mt19937 random(2);
  std::vector<uint32_t> positions(static_cast<size_t>(count));
  for (uint32_t& position : positions) {
    position = static_cast<uint32_t>(random() % (search.PositionLimit() - 1) + 1);
  }
  return positions;
}

// Measures use(entry) for the entries in turn, after a first round in which memory may grow.
template <typename Entries, typename Use>
void MeasureEach(State& state, const Entries& entries, Use use) {
  for (const auto& entry : entries) use(entry);
  auto entry = std::begin(entries);
  int64_t allocated = 0;
  for (auto _ : state) {
    int64_t before = allocations;
    use(*entry);
    allocated += allocations - before;
    if (++entry == std::end(entries)) entry = std::begin(entries);
  }
  state.counters["allocations"] = PerIteration(allocated);
}

// The number of hits.
int64_t Scan(LL2ScanRequest request) {
  int64_t hits = 0;
  request.callback = [&](const LL2ScanHit&) { return ++hits, 0; };
  Require(LL2Dispatch(request));
  return hits;
}

void Build(State& state) {
  for (auto _ : state) {
    bench::BuildFigures figures = bench::BuildLargeSet(state.range(0));
    auto addresses = static_cast<double>(state.range(0)) * 1e6;
    state.SetIterationTime(figures.seconds);
    state.counters["memory_per_line"] = static_cast<double>(figures.peak_memory) / addresses;
    state.counters["file_bytes_per_address"] = static_cast<double>(figures.file_bytes) / addresses;
  }
}

// Nobody else has the set open: each time its files are mapped anew.
void OpenSet(State& state) {
  auto folder = bench::LargeSetFolder(state.range(0));
  for (auto _ : state) {
    auto search = bench::OpenLargeSet(folder);
    state.PauseTiming();
    search.reset();
    state.ResumeTiming();
  }
}

// The second argument is the number of positions taken in turn: the nodes of a thousand stay in the
// processor's own caches, those of ten thousand do not.
void SetPosition(State& state) {
  auto search = Open(state);
  uint16_t object = 0;
  MeasureEach(state, SomePositions(*search, state.range(1)),
              [&](uint32_t position) { Require(search->SetPosition(position, &object)); });
}

// The same, and one step from there.
template <KXStatus (LL2Search::*kStep)(uint32_t*, uint16_t*)>
void Move(State& state) {
  auto search = Open(state);
  uint16_t object = 0;
  MeasureEach(state, SomePositions(*search, state.range(1)), [&](uint32_t position) {
    Require(search->SetPosition(position));
    Require((*search.*kStep)(&position, &object));
  });
}

// Down, on and back up through the whole set; the time is that of one step.
void Walk(State& state) {
  auto search = Open(state);
  enum { kDown, kOn, kUp } way = kDown;
  for (auto _ : state) {
    if (way == kDown) {
      if (search->FirstChild() != 0) way = kOn;
    } else if (way == kOn) {
      way = search->NextSibling() == 0 ? kDown : kUp;
    } else {
      way = search->Parent() == 0 ? kOn : kDown;
    }
  }
}

void DataOfPosition(State& state) {
  auto search = Open(state);
  LL2Data data;
  MeasureEach(state, SomePositions(*search),
              [&](uint32_t position) { Require(search->GetDataAt(position, &data)); });
}

// A house that nearly every street has, in 10,000 streets; all that a scan costs is laid on the
// nodes below the street.
void ScanBelowStreet(State& state) {
  auto search = Open(state);
  std::vector<uint32_t> streets;
  int64_t nodes = 0;
  for (uint32_t position : SomePositions(*search)) {
    uint16_t object = 0;
    Require(search->SetPosition(position, &object));
    while (object != kStreet && search->Parent(&position, &object) == 0) continue;
    if (object != kStreet) continue;
    streets.push_back(position);
    uint32_t end = 0;
    Require(search->SubtreeEnd(position, &end));
    nodes += end - position - 1;
  }
  MeasureEach(state, streets, [&](uint32_t street) {
    Scan({.search = search.get(), .start = street, .text = "12"});
  });
  double average = static_cast<double>(nodes) / static_cast<double>(streets.size());
  state.counters["nodes"] = average;
  state.counters["per_node"] = {average, Counter::kIsIterationInvariantRate | Counter::kInvert};
}

// Measures find(words), which gives the number of hits.
template <typename Find>
void MeasureCommonWords(State& state, Find find) {
  int64_t hits = 0;
  for (const std::string& words : kCommonWords) hits += find(words);
  size_t next = 0;
  for (auto _ : state) find(kCommonWords[next++ % std::size(kCommonWords)]);
  state.counters["hits"] = static_cast<double>(hits) / std::size(kCommonWords);
}

// All entries of the pick list, each with its record.
void TwoWords(State& state) {
  auto search = Open(state);
  MeasureCommonWords(
      state, [&](std::string_view words) { return Scan({.search = search.get(), .text = words}); });
}

// As much of the same list as a person will look at.
void TwoWordsFirstHundred(State& state) {
  auto search = Open(state);
  MeasureCommonWords(state, [&](std::string_view words) {
    constexpr KXStatus kEnough = 1;
    int64_t hits = 0;
    LL2ScanRequest scan{.search = search.get(), .text = words};
    scan.callback = [&](const LL2ScanHit&) { return ++hits == 100 ? kEnough : 0; };
    if (KXStatus status = LL2Dispatch(scan); status != kEnough) Require(status);
    return hits;
  });
}

int64_t CountAddresses(LL2Search& search, std::string_view words) {
  return Scan(
      {.search = &search, .kind = ScanKind::kAddresses, .text = words, .whole_words = true});
}

// Every address below these entries, each with its record.
void TwoWordsAllAddresses(State& state) {
  auto search = Open(state);
  MeasureCommonWords(state, [&](std::string_view words) { return CountAddresses(*search, words); });
}

// SQLite knows no entries, only addresses: their row numbers, or their texts.
template <bool kTexts>
void TwoWordsInSqlite(State& state) {
  bench::FullTextIndex index(bench::LargeSetFolder(state.range(0)));
  auto search = Open(state);
  for (const std::string& words : kCommonWords) {
    if (index.Find(words, false) != CountAddresses(*search, words)) {
      bench::Fail("SQLite finds other addresses for " + words);
    }
  }
  MeasureCommonWords(state, [&](const std::string& words) { return index.Find(words, kTexts); });
  state.counters["file_bytes_per_address"] =
      static_cast<double>(index.FileBytes()) / static_cast<double>(state.range(0)) / 1e6;
}

void WholeAddress(State& state) {
  auto search = Open(state);
  std::vector<std::string> texts;
  LL2Data data;
  for (uint32_t position : SomePositions(*search)) {
    Require(search->GetDataAt(position, &data));
    if (data.FindObject(kPremise) == nullptr) continue;
    std::string& text = texts.emplace_back();
    for (DDFElementCode code : {DDFElementCode{kPremise, 0, 0}, {kStreet}, {kPlace, 1}}) {
      (text += ElementName(data, code)) += ' ';
    }
  }
  texts.resize(1000);
  MeasureEach(state, texts, [&](std::string_view text) {
    if (Scan({.search = search.get(), .text = text}) == 0) bench::Fail(text);
  });
}

// A scan ends at the first progress call that says so. The time is the longest that somebody would
// have had to wait for one: in a walk through everything, with words that may go on in many ways,
// and while hits pour in.
void WaitForCancelling(State& state) {
  using Clock = std::chrono::steady_clock;
  auto search = Open(state);
  for (auto _ : state) {
    std::chrono::duration<double> longest{};
    for (const char* text : {"9999", "we* st*", "aa* ab* ac*", "willow street", "street"}) {
      auto last = Clock::now();
      auto note_wait = [&](uint32_t, uint32_t) {
        auto now = Clock::now();
        longest = std::max<decltype(longest)>(longest, now - std::exchange(last, now));
        return 0;
      };
      Scan({.search = search.get(),
            .kind = ScanKind::kAddresses,
            .text = text,
            .progress = note_wait});
      note_wait(0, 0);
    }
    state.SetIterationTime(longest.count());
  }
}

void BothSizes(benchmark::internal::Benchmark* measurement) { measurement->Arg(1)->Arg(5); }
void NearAndFar(benchmark::internal::Benchmark* measurement) {
  measurement->ArgsProduct({{1, 5}, {1000, 10000}});
}
void InMicroseconds(benchmark::internal::Benchmark* measurement) {
  measurement->Apply(BothSizes)->Unit(benchmark::kMicrosecond);
}

BENCHMARK(Build)->Apply(BothSizes)->Iterations(1)->UseManualTime()->Unit(benchmark::kSecond);
BENCHMARK(OpenSet)->Apply(InMicroseconds);
BENCHMARK(SetPosition)->Apply(NearAndFar);
BENCHMARK(Move<&LL2Search::Parent>)->Name("Parent")->Apply(NearAndFar);
BENCHMARK(Move<&LL2Search::FirstChild>)->Name("FirstChild")->Apply(NearAndFar);
BENCHMARK(Move<&LL2Search::NextSibling>)->Name("NextSibling")->Apply(NearAndFar);
BENCHMARK(Walk)->Apply(BothSizes);
BENCHMARK(DataOfPosition)->Apply(BothSizes);
BENCHMARK(ScanBelowStreet)->Apply(BothSizes);
BENCHMARK(WholeAddress)->Apply(InMicroseconds);
BENCHMARK(WaitForCancelling)->Apply(InMicroseconds)->Iterations(1)->UseManualTime();
BENCHMARK(TwoWords)->Apply(InMicroseconds);
BENCHMARK(TwoWordsFirstHundred)->Apply(InMicroseconds);
BENCHMARK(TwoWordsAllAddresses)->Apply(InMicroseconds);
BENCHMARK(TwoWordsInSqlite<false>)->Name("SqliteRowNumbers")->Apply(InMicroseconds);
BENCHMARK(TwoWordsInSqlite<true>)->Name("SqliteTexts")->Apply(InMicroseconds);

}  // namespace

BENCHMARK_MAIN();
