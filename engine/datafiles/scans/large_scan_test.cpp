// Scans of stretches that are too large to be walked through: they must find what a walk finds.
#include <gmock/gmock.h>

#include <ctime>
#include <random>
#include <thread>

#include "engine/datafiles/testing/read_every_way.h"
#include "engine/datafiles/testing/sample_set.h"
#include "kernel/text/text.h"

namespace datafiles {
namespace {

// Together 480 streets and 11520 numbered houses.
constexpr int kTowns = 12, kStreets = 40, kPremises = 24;
constexpr const char* kNames[] = {"High", "Station", "Mill", "Church", "K\xF6ln", "St. John's"};
// The e is written as an escape because a plain one would be read as a further hex digit of \xDF.
constexpr const char* kKinds[] = {"Street", "Road", "Lane", "Stra\xDF\x65"};

// Towns with many streets and, in every second house, a resident. A word may be rarer than those
// above it, and may stand again below itself.
class LargeScan : public testing::Test {
 protected:
  static void AddStreet(int town, int street, lldbuild::StoreTree& base,
                        std::vector<uint32_t>& houses) {
    // One street in the whole set bears this name, in the town with the letter H.
    bool rare = town == 7 && street == 20;
    // The name changes with each street and the kind with every sixth, so a pair returns after 24:
    // streets 0 and 24 of a town are both High Street.
    std::string name =
        std::string(rare ? "Quarry" : kNames[street % 6]) + '\x11' + kKinds[street / 6 % 4];
    base.Add(2, sample::Node({{"S11", name}}));
    // The code "AB03 4CD" belongs to town 2 and its streets 4, 14, 24 and 34.
    base.Add(3, sample::Node({{"C11", kernel::Format("AB%02d %dCD", town + 1, street % 10)}}));
    // Neither these houses nor the units below enter `houses`, so they get no residents and the
    // numbered houses stay 24 to a street.
    if (street % 5 == 0) base.Add(4, sample::Node({{"P12", "Mill House"}}, sample::kEnd));
    if (street % 7 == 0) base.Add(4, sample::Range(1, 1, 1, 9, "Unit B", sample::kEnd));
    for (int house = 1; house <= kPremises; ++house) {
      houses.push_back(base.Add(4, sample::Node({{"P11", std::to_string(house)}}, sample::kEnd)));
    }
  }
  static void SetUpTestSuite() {
    folder_ = new TestFolder;
    lldbuild::OutputFiles files(folder_->Path());
    lldbuild::StoreTree base;
    std::vector<uint32_t> houses;
    for (int town = 0; town < kTowns; ++town) {
      // Town 4 is "Mill E", so that "Mill" occurs as a town, a street and a house, one below the
      // other.
      std::string name = kernel::Format("%s %c", town == 4 ? "Mill" : "Sampletown", 'A' + town);
      base.Add(1, sample::Node({{"L21", name}}));
      for (int street = 0; street < kStreets; ++street) AddStreet(town, street, base, houses);
    }
    // Starts as a copy of the base, so the values that Add returned for the houses can be used in
    // it.
    lldbuild::StoreTree residents(base);
    // Even indexes are odd house numbers, as each street adds 24. Since 24 is a multiple of 4,
    // "Sample" lives at 1, 5, 9 and so on, and "Example" at 3, 7, 11.
    for (size_t i = 0; i < houses.size(); i += 2) {
      residents.HangBelow(houses[i]);
      residents.Add(1, sample::Node({{"N11", i % 4 == 0 ? "Sample" : "Example"},
                                     {"N21", "Robin" + std::to_string(i % 49)}},
                                    kLevelAdditionalEnd));
    }
    ASSERT_EQ(0, WriteBaseSet(base, sample::Description("GBR"), files));
    ASSERT_EQ(0, WriteAdditionalSet(residents, sample::Description("GBRNAM"), files));
    ASSERT_EQ(0, files.Commit());
  }
  static void TearDownTestSuite() { delete folder_; }

  static std::unique_ptr<LL2Search> Open() {
    std::unique_ptr<LL2Search> search;
    // EXPECT rather than ASSERT, which cannot be used in a function that returns a value.
    EXPECT_EQ(0, LL2Search::Open("GBR", folder_->Path().c_str(), nullptr, &search));
    EXPECT_EQ(0, search->AddSet("GBRNAM", folder_->Path().c_str()));
    return search;
  }
  static std::vector<uint32_t> Hits(LL2Search& search, ScanKind kind, uint32_t start,
                                    std::string_view text) {
    std::vector<uint32_t> hits;
    LL2ScanRequest scan{&search};
    scan.kind = kind;
    scan.start = start;
    scan.text = text;
    scan.callback = [&](const LL2ScanHit& hit) {
      // The first item is the entry's own place, so its position can be handed to GetDataAt.
      hits.push_back(hit.items[0].position);
      return 0;
    };
    EXPECT_EQ(0, LL2Dispatch(scan));
    return hits;
  }

  static inline TestFolder* folder_ = nullptr;
};

TEST_F(LargeScan, FindsWhatAComparisonOfEveryAddressFinds) {
  const char* texts[] = {"high street",
                         "12 station road",
                         "st johns lane",
                         "koeln strasse 7",
                         "koln str",
                         "robin1",
                         "sample mill",
                         "AB03 4CD",
                         "example 3 high",
                         "mill lane robin3",
                         "9",
                         "quarry sampletown",
                         "sampletown quar*",
                         "mill house mill",
                         "unit b3 church",
                         "mill mill mill",
                         "robin7 sampletown c",
                         "ab0 house"};
  auto search = Open();
  std::vector<LL2Data> addresses;
  // The empty text yields the addresses against which each text is then compared one by one. That
  // slow comparison is the yardstick for the scan.
  for (uint32_t position : Hits(*search, ScanKind::kAddresses, 0, "")) {
    ASSERT_EQ(0, search->GetDataAt(position, &addresses.emplace_back()));
  }
  for (std::string_view text : texts) {
    std::vector<uint32_t> expected;
    for (const LL2Data& address : addresses) {
      LL2MatchItem items[32];
      size_t count = 0;
      if (LL2MatchData(address, text, items, &count) != MatchResult::kMatched) continue;
      expected.push_back(address.objects[0].levels[0].dwPos);
    }
    // Only this text may find nothing. Without the check, two empty lists would agree and prove
    // nothing.
    EXPECT_EQ(text == "ab0 house", expected.empty()) << text;
    EXPECT_EQ(expected, Hits(*search, ScanKind::kAddresses, 0, text)) << text;
  }
}

// Mill Strasse has both words, but in another order; the entry is the Mill House there.
TEST_F(LargeScan, GoesOnBelowANodeThatOnlySeemsToFit) {
  auto search = Open();
  // Street 20 of town B is the one Mill Strasse there. As 20 is a multiple of 5 it has a Mill
  // House, which supplies "mill" behind "strasse", so exactly one entry fits.
  std::vector<uint32_t> hits = Hits(*search, ScanKind::kEntries, 0, "sampletown b strasse mill");
  ASSERT_EQ(1u, hits.size());
  LL2Data data;
  ASSERT_EQ(0, search->GetDataAt(hits[0], &data));
  EXPECT_EQ("Mill House", ElementName(data, {kPremise}));
}

// A single town is small enough to be walked through.
TEST_F(LargeScan, FindsFromTheRootWhatIsFoundTownByTown) {
  auto search = Open();
  for (ScanKind kind : {ScanKind::kEntries, ScanKind::kMatches}) {
    // None of the texts names a town, because a scan that starts at a town need not count the
    // words of the town itself.
    for (const char* text : {"high street", "12 station road", "church", "robin3 lane", "quarry"}) {
      std::vector<uint32_t> by_town;
      ASSERT_EQ(0, search->SetPosition(0));
      ASSERT_EQ(0, search->FirstChild());
      do {
        for (uint32_t hit : Hits(*search, kind, search->Position(), text)) by_town.push_back(hit);
      } while (search->NextSibling() == 0);
      // The towns come in the order of siblings, while the scan from the root is expected in
      // ascending positions.
      std::sort(by_town.begin(), by_town.end());
      EXPECT_FALSE(by_town.empty()) << text;
      EXPECT_EQ(by_town, Hits(*search, kind, 0, text)) << text;
    }
  }
}

TEST_F(LargeScan, DoesNotWalkWhereTheIndexKnowsBetter) {
  auto search = Open();
  LL2ScanRequest scan{.search = search.get(), .text = "3 quarry sampletown"};
  int hits = 0, calls = 0;
  // The comma expression counts the hit and returns 0, which lets the scan go on.
  scan.callback = [&](const LL2ScanHit&) { return ++hits, 0; };
  scan.progress = [&](uint32_t, uint32_t) { return ++calls, 0; };
  EXPECT_EQ(0, LL2Dispatch(scan));
  EXPECT_EQ(1, hits);
  EXPECT_LE(calls, 1);  // a walk makes 70
}

TEST_F(LargeScan, DoesWithoutTheSpansOfSubtrees) {
  TestFolder folder;
  std::filesystem::copy(folder_->Path(), folder.Path());
  std::string words = folder.Read("GBR.tpx");
  // Renames the two sections so that they are not found under their tags. The sums must then be
  // repaired, or the file would fail for its checksum instead.
  words[words.find("SPAN")] = words[words.find("SOFF")] = 'X';
  sample::RepairSums(words);
  folder.Write("GBR.tpx", words);
  std::unique_ptr<LL2Search> search;
  // Opened without GBRNAM, which makes no difference here: no resident is called Church or Lane.
  ASSERT_EQ(0, LL2Search::Open("GBR", folder.Path().c_str(), nullptr, &search));
  EXPECT_EQ(Hits(*Open(), ScanKind::kEntries, 0, "church lane"),
            Hits(*search, ScanKind::kEntries, 0, "church lane"));
}

TEST_F(LargeScan, StopsSoonWhenTheProgressCallbackSaysSo) {
  auto search = Open();
  LL2ScanRequest scan{search.get()};
  // No address holds this number, so the scan can end early only through the progress callback.
  // The callback's 1 must come back as the result, without a fourth call.
  scan.text = "9999";
  scan.callback = [](const LL2ScanHit&) { return 0; };
  int calls = 0;
  scan.progress = [&](uint32_t position, uint32_t end) {
    EXPECT_LT(position, end);
    return ++calls == 3 ? 1 : 0;
  };
  EXPECT_EQ(1, LL2Dispatch(scan));
  EXPECT_EQ(3, calls);
}

TEST_F(LargeScan, DamagedFilesGiveAnAnswerSoon) {
  TestFolder folder;
  std::filesystem::copy(folder_->Path(), folder.Path());
  // The fixed seed repeats the same damage in each run.
  std::mt19937 random(7);
  for (int round = 0; round < 600; ++round) {
    const char* name = std::array{"GBR.tpx", "GBR.dts", "GBRNAM.ads"}[round % 3];
    std::fstream file(folder.Path(name), std::ios::in | std::ios::out | std::ios::binary);
    // Places start behind the file header, so the damage falls on the contents.
    auto place = static_cast<std::streamoff>(
        sizeof(FileHeader) +
        random() % (std::filesystem::file_size(folder.Path(name)) - sizeof(FileHeader)));
    auto put = [&](char byte) { file.seekp(place).put(byte).flush(); };
    auto before = static_cast<char>(file.seekg(place).get());
    put(static_cast<char>(random()));
    const std::clock_t begin = std::clock();
    std::unique_ptr<LL2Search> search;
    if (LL2Search::Open("GBR", folder.Path().c_str(), nullptr, &search) == 0) {
      // The status is ignored here and for the scans: an error is as good an answer as a result,
      // as long as it comes in time.
      search->AddSet("GBRNAM", folder.Path().c_str());
      for (const char* text : {"robin1 high street", "koln str", "sample mill"}) {
        LL2ScanRequest scan{.search = search.get(), .text = text};
        scan.callback = [](const LL2ScanHit&) { return 0; };
        LL2Dispatch(scan);
      }
    }
    // std::clock counts processor time, so waiting for other programs does not add to it where the
    // C library follows the standard.
    ASSERT_LT(std::clock() - begin, 10 * CLOCKS_PER_SEC) << name << " at " << place;
    // Puts the old byte back, so that each round has at most one damaged byte.
    put(before);
  }
}

using LargeScanThreads = LargeScan;

TEST_F(LargeScanThreads, SearchTheSameFilesSideBySide) {
  std::vector<uint32_t> expected = Hits(*Open(), ScanKind::kAddresses, 0, "12 station road");
  std::vector<std::thread> threads;
  for (int i = 0; i < 8; ++i) {
    // Each thread opens searches of its own and shares only the files and `expected`, which is
    // read but not changed. Captured by reference, it must outlive the threads, hence the joins
    // before the test ends.
    threads.emplace_back([&] {
      for (int round = 0; round < 5; ++round) {
        auto search = Open();
        EXPECT_EQ(expected, Hits(*search, ScanKind::kAddresses, 0, "12 station road"));
        LL2Data data;
        for (uint32_t position : expected) EXPECT_EQ(0, search->GetDataAt(position, &data));
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
}

}  // namespace
}  // namespace datafiles
