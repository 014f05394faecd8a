/*
 * Drives the delivery point library through BDWDispatch alone and checks both the answers and the
 * calls that TestTables records. A BDWStart leaves a handle in `opened`, a BDWSearch is given that
 * handle with a record, and the tables close once their last handle is gone. Starting with another
 * directory takes the tables away from those who held the old ones.
 */
#include "engine/format/addenza/resources/delivery_point_library.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <thread>

#include "engine/format/addenza/testing/test_tables.h"
#include "kernel/error.h"
#include "kernel/testing/test_kernel.h"

// The program of these tests has a stand-in for the library beside it.
namespace {

using addenza::OutsideRecord;
using addenza::TestTables;
using testing::ElementsAre;

// The returned request holds the handle in `opened`, so a caller keeps it for as long as the
// tables are to stay open.
BDWStart Start(const std::string& directory, KXStatus expected = 0) {
  BDWStart start{.data_directory = directory, .library = "dpv_lookup.dll"};
  EXPECT_EQ(BDWDispatch(start), expected);
  return start;
}

TEST(DeliveryPointLibrary, AsksAboutAnAddress) {
  TestKernel kernel;
  TestTables tables;
  BDWStart start{.data_directory = tables.Path() + "/", .memory = BDWStart::Memory::kFull};
  ASSERT_EQ(BDWDispatch(start), 0);
  EXPECT_EQ(start.data_date, (KXDate{15, 6, 2026}));
  EXPECT_EQ(start.library_version, "Stand-in 1.0");

  OutsideRecord record;
  using enum OutsideRecord::Slot;
  for (const auto& [slot, text] : {std::pair(kRecordType, "S"),
                                   {kUniqueZip, "Y"},
                                   {kReturnCode, "31"},
                                   {kZip, "12345"},
                                   {kAddOn, "6789"},
                                   {kPrimaryNumber, "12345678901"},  // too long
                                   {kSecondaryAbbreviation, "APT"},
                                   {kSecondaryNumber, "4B"},
                                   {kDeliveryPoint, "014"}}) {
    record.slots[slot] = text;
  }
  record.private_mailbox = "PMB 7";
  const BDWSearch search{start.opened.get(), &record};
  ASSERT_EQ(BDWDispatch(search), 0);
  EXPECT_EQ(record.slots[kCmra], "Y");
  EXPECT_EQ(record.slots[kVacant], "");
  EXPECT_EQ(record.slots[kConfirmation], "Y");
  EXPECT_EQ(record.slots[kFootnotes], "AABB");
  EXPECT_EQ(record.slots[kPbsa], "Y");

  // The search points to this record, so the change alters what the next request asks.
  record.slots[kZip] = "00000";
  EXPECT_EQ(BDWDispatch(search), -3483);
  // Gives up the last handle, so that "close" is recorded before the calls are read.
  start = {};
  // The eleven characters of the primary number arrive as the first ten, 1234567890.
  EXPECT_THAT(tables.Calls(),
              ElementsAre("open 2 NNNY. .Y9.2",
                          "SYNNY12345.6789.014.1234567890.4B.......APT..PMB 7........",
                          testing::HasSubstr("00000"), "close"));
}

TEST(DeliveryPointLibrary, HoldsTheTablesOfOneDirectory) {
  TestKernel kernel;
  TestTables old_tables, new_tables;
  BDWStart first = Start(old_tables.Path()), second = Start(old_tables.Path());
  first = {};
  // One "open" and no "close": the second start shared the tables of the first, and `second` still
  // holds them.
  EXPECT_THAT(old_tables.Calls(), ElementsAre(testing::HasSubstr("open")));

  BDWStart other = Start(new_tables.Path());
  EXPECT_EQ(old_tables.Calls().back(), "close");
  OutsideRecord record;
  BDWSearch search{second.opened.get(), &record};
  EXPECT_EQ(BDWDispatch(search), addenza::kDeliveryPointsUpdating);
  // Whoever lost his tables has nothing to close.
  second = {};
  search.library = other.opened.get();
  EXPECT_EQ(BDWDispatch(search), 0);
}

TEST(DeliveryPointLibrary, WorksAgainAfterAFailedStart) {
  TestKernel kernel;
  TestTables tables, damaged;
  damaged.Damage();
  BDWStart before = Start(tables.Path());
  EXPECT_EQ(Start(damaged.Path(), -3482).opened, nullptr);
  BDWStart after = Start(tables.Path());
  OutsideRecord record;
  // Goes through `before`, not `after`: a handle from before the failure must answer once its
  // directory has been started again.
  EXPECT_EQ(BDWDispatch(BDWSearch{before.opened.get(), &record}), 0);
}

TEST(DeliveryPointLibrary, MustHaveAllFunctions) {
  TestKernel kernel;
  BDWStart start{.library = INCOMPLETE_DPV_DIRECTORY};
  EXPECT_EQ(BDWDispatch(start), -3481);
  // The status does not say which function the library lacks, so the log must name it.
  EXPECT_THAT(kernel.Log(), testing::HasSubstr("SetLogDir_cdecl"));
}

TEST(DeliveryPointLibraryThreads, SearchWhileOthersChangeTheTables) {
  TestKernel kernel;
  const std::array<TestTables, 2> tables;
  std::array<std::thread, 6> threads;
  for (size_t i = 0; i < threads.size(); ++i) {
    threads[i] = std::thread([&, i] {
      KXThreadAttachment attachment;
      for (size_t round = 0; round < 40; ++round) {
        // A thread keeps one directory for eight rounds and then changes. Thread 0 has tables[0]
        // in rounds 0 to 7 while thread 1 has tables[1], so the two directories compete all the
        // time.
        const BDWStart start = Start(tables[(i + round / 8) % 2].Path());
        OutsideRecord record;
        record.slots[OutsideRecord::kZip] = "12345";
        const BDWSearch search{start.opened.get(), &record};
        // Another thread may change the tables between this start and the search, so both outcomes
        // are right.
        EXPECT_THAT(BDWDispatch(search), testing::AnyOf(0, addenza::kDeliveryPointsUpdating));
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  for (const TestTables& directory : tables) {
    const std::vector<std::string> calls = directory.Calls();
    const auto count = [&](std::string_view call) {
      return std::count_if(calls.begin(), calls.end(),
                           [&](const std::string& line) { return line.starts_with(call); });
    };
    // Each handle ended with its round and the threads are joined, so whatever was opened must be
    // closed by now.
    EXPECT_EQ(count("close"), count("open"));
  }
}

}  // namespace
