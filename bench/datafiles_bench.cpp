// Opening, moving, reading and scanning in sets of 1 and 5 million addresses. The argument of each
// measurement is the number of millions; the sets are made at first use and removed at the end.
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <filesystem>
#include <map>
#include <random>

#include "engine/datafiles/dispatch.h"
#include "tools/lldbuild/write_store.h"

namespace {

using namespace datafiles;

constexpr const char* kFirst[] = {"High",   "Station", "Church", "Mill",  "Park",   "Victoria",
                                  "Green",  "Queens",  "Albert", "Manor", "Kings",  "London",
                                  "North",  "School",  "Grange", "York",  "Spring", "Windsor",
                                  "George", "New",     "West",   "Grove", "Main",   "Stanley"};
constexpr const char* kSecond[] = {"Street", "Road", "Lane", "Close", "Avenue", "Drive", "Way"};
constexpr const char* kSyllables[] = {"ash", "bar", "cot", "den", "el",  "fen", "gran", "hol",
                                      "ing", "ken", "lin", "mor", "nor", "oak", "pen",  "rad",
                                      "sel", "tor", "up",  "wel", "yar", "ton", "ham",  "bury"};

LL2Data Node(uint16_t object, std::string_view text, uint16_t flags = 0) {
  LL2Data node;
  LL2AddAddressElement(node, 0, {object, 0, 0}, text).wAdsFlags = flags;
  return node;
}

std::string Word(std::mt19937& random, int syllables) {
  std::string word;
  for (int i = 0; i < syllables; ++i) word += kSyllables[random() % std::size(kSyllables)];
  word[0] = static_cast<char>(word[0] - 32);
  return word;
}

// Towns of 20 streets with two postcodes each and 15 houses in every one.
void Build(int64_t millions, const std::string& folder) {
  constexpr int kStreets = 20, kPostcodes = 2, kHouses = 15;
  std::mt19937 random(1);
  lldbuild::StoreTree tree;
  tree.Add(1, Node(kCountry, "United Kingdom"));
  for (int64_t left = millions * 1'000'000; left > 0; left -= kStreets * kPostcodes * kHouses) {
    tree.Add(2, Node(kPlace, Word(random, 3)));
    for (int street = 0; street < kStreets; ++street) {
      std::string first =
          random() % 2 == 0 ? kFirst[random() % std::size(kFirst)] : Word(random, 2);
      tree.Add(3, Node(kStreet, first + '\x11' + kSecond[random() % std::size(kSecond)]));
      for (int postcode = 0; postcode < kPostcodes; ++postcode) {
        std::string area = "AB" + std::to_string(random() % 90 + 10) + ' ' +
                           std::to_string(random() % 10) + static_cast<char>('A' + random() % 26) +
                           static_cast<char>('A' + random() % 26);
        tree.Add(4, Node(kPostcode, area));
        for (int house = 0; house < kHouses; ++house) {
          LL2Data premise = Node(kPremise, std::to_string(2 * house + postcode + 1),
                                 kLevelBaseEnd | kLevelDeliveryPoint);
          premise.objects[0].levels[0].ancillary = {static_cast<uint8_t>(house + 1)};
          tree.Add(5, premise);
        }
      }
    }
  }
  lldbuild::OutputFiles files(folder);
  lldbuild::SetDescription set;
  set.name = "GBR";
  set.settings = "[KXDefault]\r\nDate=15/03/2026\r\n";
  WriteBaseSet(tree, set, files);
  files.Commit();
}

class Sets {
 public:
  ~Sets() {
    for (const auto& [millions, folder] : folders_) std::filesystem::remove_all(folder);
  }
  const char* Folder(int64_t millions) {
    std::string& folder = folders_[millions];
    if (folder.empty()) {
      folder = std::filesystem::temp_directory_path() /
               ("datafiles_bench_" + std::to_string(getpid()) + "_" + std::to_string(millions));
      Build(millions, folder);
    }
    return folder.c_str();
  }

 private:
  std::map<int64_t, std::string> folders_;
};
Sets sets;

std::unique_ptr<LL2Search> Open(benchmark::State& state) {
  std::unique_ptr<LL2Search> search;
  if (LL2Search::Open("GBR", sets.Folder(state.range(0)), nullptr, &search) != 0) std::abort();
  return search;
}

// Spread over the whole set, the same in every run.
std::vector<uint32_t> SomePositions(const LL2Search& search) {
  std::mt19937 random(2);
  std::vector<uint32_t> positions(10000);
  for (uint32_t& position : positions) {
    position = static_cast<uint32_t>(random() % (search.PositionLimit() - 1) + 1);
  }
  return positions;
}

void OpenSet(benchmark::State& state) {
  sets.Folder(state.range(0));
  for (auto _ : state) benchmark::DoNotOptimize(Open(state));
}

void SetPositionAndParent(benchmark::State& state) {
  auto search = Open(state);
  auto positions = SomePositions(*search);
  size_t i = 0;
  for (auto _ : state) {
    search->SetPosition(positions[i++ % positions.size()]);
    search->Parent();
  }
  state.SetItemsProcessed(state.iterations() * 2);
}

void WalkThroughStreets(benchmark::State& state) {
  auto search = Open(state);
  search->SetPosition(2);
  int64_t steps = 0;
  bool down = true;
  for (auto _ : state) {
    bool moved = (down ? search->FirstChild() : search->NextSibling()) == 0;
    if (!moved && !down && search->Parent() != 0) search->SetPosition(2);
    down = moved;
    ++steps;
  }
  state.SetItemsProcessed(steps);
}

void DataOfPosition(benchmark::State& state) {
  auto search = Open(state);
  auto positions = SomePositions(*search);
  LL2Data data;
  size_t i = 0;
  for (auto _ : state) search->GetDataAt(positions[i++ % positions.size()], &data);
  state.SetItemsProcessed(state.iterations());
}

int64_t Scan(LL2Search& search, uint32_t start, const char* text) {
  int64_t hits = 0;
  LL2ScanRequest scan{&search};
  scan.start = start;
  scan.text = text;
  scan.callback = [&](const LL2ScanHit&) {
    ++hits;
    return 0;
  };
  LL2Dispatch(scan);
  return hits;
}

// A house number below one street after the other; items are nodes. The second argument is the
// number of streets taken in turn: a hundred stay in the processor's caches, ten thousand do not.
void HouseBelowStreet(benchmark::State& state) {
  auto search = Open(state);
  std::vector<uint32_t> streets;
  for (uint32_t position : SomePositions(*search)) {
    uint16_t object = 0;
    search->SetPosition(position, &object);
    while (object != kStreet && search->Parent(&position, &object) == 0) continue;
    if (object == kStreet) streets.push_back(position);
  }
  streets.resize(std::min(streets.size(), static_cast<size_t>(state.range(1))));
  int64_t nodes = 0;
  size_t i = 0;
  for (auto _ : state) {
    uint32_t street = streets[i++ % streets.size()], end = 0;
    Scan(*search, street, "27");
    search->SubtreeEnd(street, &end);
    nodes += end - street - 1;
  }
  state.SetItemsProcessed(nodes);
}

void TwoWordsBelowRoot(benchmark::State& state) {
  auto search = Open(state);
  int64_t hits = 0;
  for (auto _ : state) hits = Scan(*search, 0, "victoria street");
  state.counters["hits"] = static_cast<double>(hits);
}

void TownAndHouseBelowRoot(benchmark::State& state) {
  auto search = Open(state);
  LL2Data data;
  search->GetDataAt(search->PositionLimit() / 2, &data);
  std::string text = "14 " + data.FindObject(kStreet)->levels[0].tags[0].sTagData + " " +
                     data.FindObject(kPlace)->levels[0].tags[0].sTagData;
  int64_t hits = 0;
  for (auto _ : state) hits = Scan(*search, 0, text.c_str());
  state.counters["hits"] = static_cast<double>(hits);
}

BENCHMARK(OpenSet)->Arg(1)->Arg(5);
BENCHMARK(SetPositionAndParent)->Arg(1)->Arg(5);
BENCHMARK(WalkThroughStreets)->Arg(1)->Arg(5);
BENCHMARK(DataOfPosition)->Arg(1)->Arg(5);
BENCHMARK(HouseBelowStreet)->ArgsProduct({{1, 5}, {100, 10000}});
BENCHMARK(TwoWordsBelowRoot)->Arg(1)->Arg(5);
BENCHMARK(TownAndHouseBelowRoot)->Arg(1)->Arg(5);

}  // namespace

BENCHMARK_MAIN();
