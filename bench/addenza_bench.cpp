// Looking up the extra data of an address in a set of 5 million items, through the door that the
// server uses. A set of one block is the baseline: the difference is what finding the record costs.
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "bench/require.h"
#include "engine/format/addenza/set_files/set_lookup.h"
#include "tools/lldbuild/addenza/addenza_file.h"
#include "tools/lldbuild/addenza/addenza_schema.h"

namespace {

using addenza::ValueType;

// Every third position has a record; those between stand for streets and postcodes.
constexpr uint32_t kStep = 3;
uint32_t PositionOf(uint32_t item) { return (item + 1) * kStep; }

std::vector<uint8_t> MakeSet(uint32_t items) {
  const lldbuild::SchemaField fields[] = {
      {"Number", ValueType::kNumber, 10, 0, {}},
      {"Area", ValueType::kShortList, 10, 0, {"None", "Rural", "Urban"}},
      {"Built", ValueType::kDate, 8, 0, {}}};
  lldbuild::AddenzaFileWriter file({"GEN-GBRDEM", ""});
  BitWriter record;
  for (uint32_t item = 0; item < items; ++item) {
    record.Clear();
    WriteValue(fields[0], std::to_string(item), record);
    WriteValue(fields[1], fields[1].values[item % 3], record);
    WriteValue(fields[2], "20260601", record);
    file.Add(PositionOf(item), record);
  }
  return file.Write(lldbuild::GenericSchema("Demo items", fields));
}

// An open set, whose file is gone once it is mapped.
class Set {
 public:
  explicit Set(uint32_t count) : items(count), bytes_(MakeSet(count)) {
    const std::filesystem::path folder = std::filesystem::temp_directory_path();
    set_.kind = HKHDataSet::kAddenza;
    set_.name = "GBRDEM";
    set_.file = "addenza-bench-" + std::to_string(getpid());
    set_.directory = folder.string();
    const std::filesystem::path path = folder / (set_.file + ".dap");
    std::ofstream(path, std::ios::binary) << std::string(bytes_.begin(), bytes_.end());
    WD2CreateInstance create;
    bench::RequireSuccess(WD2Dispatch(create));
    instance_ = std::move(create.instance);
    WD2OpenSet open{.instance = instance_.get(), .data_set = &set_};
    bench::RequireSuccess(WD2Dispatch(open));
    std::filesystem::remove(path);
    bench::RequireSuccess(file_.Read(bytes_, ""));
  }

  bool GivesNumber(const addenza::AddressKey& address, uint32_t item) {
    WD2Lookup lookup{.instance = instance_.get(), .address = &address};
    if (WD2Dispatch(lookup) != 0 || lookup.results.empty()) return false;
    const auto& lines = lookup.results[0].lines;
    return lines.size() == 1 && lines[0].values[0].text == std::to_string(item);
  }
  uint32_t BlocksRead(uint32_t position) const {
    addenza::FoundItem found;
    bench::RequireSuccess(FindItem(file_, position, &found));
    return found.blocks_read;
  }

  const uint32_t items;

 private:
  const std::vector<uint8_t> bytes_;
  addenza::SetFile file_;
  HKHDataSet set_;
  addenza::OwnedInstance instance_;
};

// Random addresses. The argument is the number of their positions, each of which is looked for: a
// real address has one for each level, from the country down to the house.
template <uint32_t kItems>
void Lookup(benchmark::State& state) {
  static Set set(kItems);
  const auto levels = static_cast<uint32_t>(state.range(0));
  std::minstd_rand random(1);
  addenza::AddressKey address{.references = {{.base_end = true}}};
  auto& positions = address.references[0].positions;
  for (auto _ : state) {
    const auto item = static_cast<uint32_t>(random() % set.items);
    uint32_t above = 0;  // items between a level and the house
    for (uint32_t level = levels; level-- > 0; above = above * 30 + 5) {
      positions[level] =
          above == 0 ? PositionOf(item) : PositionOf(item - std::min(item, above)) - 1;
    }
    if (!set.GivesNumber(address, item)) return state.SkipWithError("wrong answer");
  }
  state.counters["blocks_per_position"] = set.BlocksRead(PositionOf(set.items / 2));
}
BENCHMARK(Lookup<100>)->Name("LookupIn100Items")->ArgName("positions")->Arg(1);
BENCHMARK(Lookup<5'000'000>)->Name("LookupIn5MillionItems")->ArgName("positions")->Arg(1)->Arg(5);

}  // namespace

BENCHMARK_MAIN();
