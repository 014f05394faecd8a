// Scans of stretches that are too large to be walked through: they must find what a walk finds.
#include <gmock/gmock.h>

#include <chrono>
#include <random>
#include <thread>

#include "engine/datafiles/dispatch.h"
#include "engine/datafiles/sample_set.h"

namespace datafiles {
namespace {

// Each town has 1 + 40 + 40 + 2400 = 2481 nodes in the base set, below the 4096 up to which Narrow
// does not look at the index; all twelve have 29772. The residents number 800 a town and 9600 in
// all, so they too pass the limit only together.
constexpr int kTowns = 12, kStreets = 40, kPremises = 60;
constexpr const char* kNames[] = {"High", "Station", "Mill", "Church", "K\xF6ln", "St. John's"};
constexpr const char* kKinds[] = {"Street", "Road", "Lane", "Stra\xDF\x65"};

// Towns with many streets and, in every third house, a resident.
class LargeScan : public testing::Test {
 protected:
  // Runs once for all tests of a suite, since building the files is costly. The tests share the
  // folder and must leave its files unchanged.
  static void SetUpTestSuite() {
    folder_ = new TestFolder;
    lldbuild::OutputFiles files(folder_->Path());
    lldbuild::StoreTree base;
    std::vector<uint32_t> houses;
    for (int town = 0; town < kTowns; ++town) {
      base.Add(1, sample::Node(
                      {{"L21", "Sampletown " + std::string(1, static_cast<char>('A' + town))}}));
      for (int street = 0; street < kStreets; ++street) {
        // Six names and four kinds give 24 different streets, after which they repeat. Street 7 is
        // Station Road (7 % 6 = 1, 7 / 6 = 1), and so is street 31, so each town has two of them.
        std::string name = std::string(kNames[street % 6]) + '\x11' + kKinds[street / 6 % 4];
        base.Add(2, sample::Node({{"S11", name}}));
        // Streets ten apart share a code: AB3 4CD belongs to streets 4, 14, 24 and 34 of the third
        // town.
        base.Add(3, sample::Node({{"C11", "AB" + std::to_string(town + 1) + " " +
                                              std::to_string(street % 10) + "CD"}}));
        for (int house = 1; house <= kPremises; ++house) {
          houses.push_back(
              base.Add(4, sample::Node({{"P11", std::to_string(house)}}, sample::kEnd)));
        }
      }
    }
    lldbuild::StoreTree residents(base);
    // Every third house gets a resident. As i grows by 3 it is even and odd in turn, so the names
    // alternate: house 1 of the first street has Sample Robin0, house 4 has Example Robin3.
    for (size_t i = 0; i < houses.size(); i += 3) {
      residents.HangBelow(houses[i]);
      residents.Add(1, sample::Node({{"N11", i % 2 == 0 ? "Sample" : "Example"},
                                     {"N21", "Robin" + std::to_string(i % 50)}},
                                    kLevelAdditionalEnd));
    }
    ASSERT_EQ(0, WriteBaseSet(base, sample::Description("GBR"), files));
    ASSERT_EQ(0, WriteAdditionalSet(residents, sample::Description("GBRNAM"), files));
    ASSERT_EQ(0, files.Commit());
  }
  static void TearDownTestSuite() { delete folder_; }

  static std::unique_ptr<LL2Search> Open() {
    std::unique_ptr<LL2Search> search;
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
    // Returning 0 lets the scan go on, so all hits are collected.
    scan.callback = [&](const LL2ScanHit& hit) {
      hits.push_back(hit.items[0].position);
      return 0;
    };
    EXPECT_EQ(0, LL2Dispatch(scan));
    return hits;
  }

  static inline TestFolder* folder_ = nullptr;
};

// Chosen to need the index in different ways: spellings that differ from the data, words cut
// short, words from both files in one text, and lone numbers. Only the last text may find nothing.
constexpr const char* kTexts[] = {
    "high street",    "12 station road",  "church",      "st johns lane", "koeln strasse 7",
    "koln str",       "robin1",           "sample mill", "AB3 4CD",       "ab3 12",
    "example 4 high", "mill lane robin3", "9",           "nowhere street"};

TEST_F(LargeScan, FindsFromTheRootWhatIsFoundTownByTown) {
  auto search = Open();
  for (ScanKind kind : {ScanKind::kEntries, ScanKind::kAddresses, ScanKind::kMatches}) {
    for (const char* text : kTexts) {
      std::vector<uint32_t> by_town;
      ASSERT_EQ(0, search->SetPosition(0));
      ASSERT_EQ(0, search->FirstChild());
      // Each scan starts at the current position and must leave it there, or NextSibling would not
      // lead to the next town.
      do {
        for (uint32_t hit : Hits(*search, kind, search->Position(), text)) by_town.push_back(hit);
      } while (search->NextSibling() == 0);
      // Residents' positions lie behind all those of the base set, so the lists of the towns
      // joined together are not in order. The scan from the root must give ascending positions by
      // itself.
      std::sort(by_town.begin(), by_town.end());
      std::vector<uint32_t> from_root = Hits(*search, kind, 0, text);
      EXPECT_TRUE(std::is_sorted(from_root.begin(), from_root.end())) << text;
      EXPECT_EQ(by_town, from_root) << text;
      EXPECT_EQ(std::string_view(text) == "nowhere street", from_root.empty()) << text;
    }
  }
  // Streets 0 and 24 of a town are both High Street, and house 13 has a resident in each, hence
  // two hits.
  EXPECT_THAT(Hits(*search, ScanKind::kEntries, 0, "sampletown c high street 13 robin").size(), 2);
}

TEST_F(LargeScan, StopsSoonWhenTheProgressCallbackSaysSo) {
  auto search = Open();
  LL2ScanRequest scan{search.get()};
  // House numbers end at 60, so nothing matches and the scan runs until the progress callback
  // stops it.
  scan.text = "9999";
  scan.callback = [](const LL2ScanHit&) { return 0; };
  int calls = 0;
  scan.progress = [&](uint32_t position, uint32_t end) {
    EXPECT_LT(position, end);
    // The value that stops the scan is also its status, and no further call may follow the third.
    return ++calls == 3 ? 1 : 0;
  };
  EXPECT_EQ(1, LL2Dispatch(scan));
  EXPECT_EQ(3, calls);
}

// Works on a copy because the folder is shared. Each round changes one byte behind the header,
// leaves the sums as they are, and puts the byte back at the end. A refusal to open is an answer
// too; only the time is checked.
TEST_F(LargeScan, DamagedFilesGiveAnAnswerSoon) {
  TestFolder folder;
  std::filesystem::copy(folder_->Path(), folder.Path());
  std::mt19937 random(7);
  for (int round = 0; round < 500; ++round) {
    const char* name = round % 2 == 0 ? "GBR.tpx" : "GBRNAM.ads";
    std::fstream file(folder.Path(name), std::ios::in | std::ios::out | std::ios::binary);
    auto place = static_cast<std::streamoff>(
        sizeof(FileHeader) +
        random() % (std::filesystem::file_size(folder.Path(name)) - sizeof(FileHeader)));
    // The flush is needed because the files are opened again by other means while this stream
    // still holds them.
    auto put = [&](char byte) { file.seekp(place).put(byte).flush(); };
    auto before = static_cast<char>(file.seekg(place).get());
    put(static_cast<char>(random()));
    auto begin = std::chrono::steady_clock::now();
    LL2OpenRequest open{.name = "GBR", .directory = folder.Path().c_str()};
    if (LL2Dispatch(open) == 0) {
      open.search->AddSet("GBRNAM", folder.Path().c_str());
      for (const char* text : {"robin1 high street", "koln str", "sample mill"}) {
        LL2ScanRequest scan{.search = open.search.get(), .text = text};
        scan.callback = [](const LL2ScanHit&) { return 0; };
        LL2Dispatch(scan);
      }
    }
    ASSERT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(2))
        << name << " at " << place;
    put(before);
  }
}

using LargeScanThreads = LargeScan;

// The alias gives this test a suite name of its own, so SetUpTestSuite builds a new folder for it.
TEST_F(LargeScanThreads, SearchTheSameFilesSideBySide) {
  std::vector<uint32_t> expected = Hits(*Open(), ScanKind::kAddresses, 0, "12 station road");
  std::vector<std::thread> threads;
  for (int i = 0; i < 8; ++i) {
    threads.emplace_back([&] {
      for (int round = 0; round < 5; ++round) {
        // Each thread opens its own instance in every round, so opening and closing overlap with
        // the scans of other threads.
        auto search = Open();
        EXPECT_EQ(expected, Hits(*search, ScanKind::kAddresses, 0, "12 station road"));
        LL2Data data;
        for (uint32_t position : expected) EXPECT_EQ(0, search->GetDataAt(position, &data));
      }
    });
  }
  // The threads refer to the local list of expected hits, so they must end before it does.
  for (std::thread& thread : threads) thread.join();
}

}  // namespace
}  // namespace datafiles
