// What a pick list of 1,000 entries does with its records, for each record.
#include <benchmark/benchmark.h>

#include "engine/datafiles/records/transfer.h"
#include "engine/datafiles/scans/search_text.h"
#include "engine/datafiles/testing/test_record.h"

namespace {

using namespace datafiles;

// The records differ from one another just in their P11 text, "1" to "1000", and in the position
// of their first level.
std::vector<LL2Data> PickList() {
  std::vector<LL2Data> records;
  for (uint32_t i = 0; i < 1000; ++i) {
    records.push_back(TestRecord("P11:" + std::to_string(i + 1) +
                                 "; C11:AB1 2CD; S11:High^Street\\Main^Street; L31:Riverside; "
                                 "L21:Anytown; X11:United Kingdom; X12:GBR"));
    // Added to the position that TestRecord gave, so record 0 keeps it and record 999 lies 999
    // above it.
    records.back().objects[0].levels[0].dwPos += i;
  }
  return records;
}

void CopyIntoNewRecords(benchmark::State& state) {
  auto records = PickList();
  for (auto _ : state) {
    // The copies are built and destroyed within each pass, so the time includes getting and
    // freeing their memory.
    std::vector<LL2Data> copies = records;
    benchmark::DoNotOptimize(copies.data());
  }
  state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(records.size()));
}
BENCHMARK(CopyIntoNewRecords);

void CopyIntoUsedRecords(benchmark::State& state) {
  auto records = PickList(), copies = records;
  for (auto _ : state) {
    // Assigns onto records that exist already, so that storage they hold can be used again. It
    // needs `copies` to be as long as `records`, which its start as a copy ensures.
    std::copy(records.begin(), records.end(), copies.begin());
    benchmark::DoNotOptimize(copies.data());
  }
  state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(records.size()));
}
BENCHMARK(CopyIntoUsedRecords);

void SendList(benchmark::State& state) {
  auto records = PickList();
  ByteWriter writer;
  LevelReuse reuse;
  for (auto _ : state) {
    // Writer and reuse start afresh together, so each pass packs the list as a new message.
    // Without the clearing, the bytes of earlier passes would pile up and spoil the count below.
    writer.Clear();
    reuse.Restart();
    for (const LL2Data& data : records) reuse.PackData(writer, &data);
  }
  state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(records.size()));
  // The writer still holds the one list of the last pass. The division is between integers, so a
  // fraction of a byte is dropped.
  state.counters["bytes"] = static_cast<double>(writer.Size() / records.size());
}
BENCHMARK(SendList);

void ReceiveList(benchmark::State& state) {
  auto records = PickList(), received = records;
  ByteWriter writer;
  LevelReuse reuse;
  // Packed once, before the timing; each pass then reads the same bytes from their start with a
  // new reader.
  for (const LL2Data& data : records) reuse.PackData(writer, &data);
  std::vector<UFLevelEntry> levels;
  for (auto _ : state) {
    ByteReader reader(writer.View());
    levels.clear();
    for (LL2Data& data : received) {
      if (LLDUnpackDataOnto(reader, data, levels) != 0) state.SkipWithError("damaged");
      // Must follow the unpacking of the record: the levels gathered here are handed to the
      // unpacking of the next one. The list is emptied for each pass, since the bytes begin again
      // with the first record.
      UFCollectLevelsByPosition(levels, data, false);
    }
  }
  state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(records.size()));
}
BENCHMARK(ReceiveList);

void RefineList(benchmark::State& state, const char* text) {
  auto records = PickList();
  LL2MatchItem items[32];
  size_t count = 0;
  for (auto _ : state) {
    for (const LL2Data& data : records) {
      benchmark::DoNotOptimize(LL2MatchData(data, text, items, &count));
    }
  }
  state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(records.size()));
}
BENCHMARK_CAPTURE(RefineList, Number, "12");
BENCHMARK_CAPTURE(RefineList, Address, "12 high street any");

// What a scan does with most of the texts it meets.
void PassOverAText(benchmark::State& state) {
  // Built once outside the loop, so that a pass costs the comparison alone and not the preparation
  // of the text.
  SearchText search("station road");
  LL2MatchItem items[32];
  for (auto _ : state) {
    MatchItems found(items);
    search.MatchElement({kStreet, 0, 0}, "High Lane", found);
    benchmark::DoNotOptimize(found.count);
  }
}
BENCHMARK(PassOverAText);

}  // namespace
