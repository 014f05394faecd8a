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

using addenza::TestTables;
using testing::ElementsAre;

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

  BDWSearch search{.library = start.opened.get(),
                   .zip = "12345",
                   .add_on = "6789",
                   .delivery_point = "014",
                   .primary_number = "12345678901",  // too long
                   .secondary_abbreviation = "APT",
                   .secondary_number = "4B",
                   .private_mailbox = "PMB 7",
                   .record_type = 'S',
                   .unique_zip = true,
                   .add_on_matched = true};
  ASSERT_EQ(BDWDispatch(search), 0);
  EXPECT_EQ(search.cmra, "Y");
  EXPECT_EQ(search.vacant, "");
  EXPECT_EQ(search.confirmation, "Y");
  EXPECT_EQ(search.footnotes, "AABB");
  EXPECT_EQ(search.pbsa, "Y");

  search.zip = "00000";
  EXPECT_EQ(BDWDispatch(search), -3483);
  start = {};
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
  EXPECT_THAT(old_tables.Calls(), ElementsAre(testing::HasSubstr("open")));

  BDWStart other = Start(new_tables.Path());
  EXPECT_EQ(old_tables.Calls().back(), "close");
  BDWSearch search{.library = second.opened.get()};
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
  BDWSearch search{.library = before.opened.get()};
  EXPECT_EQ(BDWDispatch(search), 0);
}

TEST(DeliveryPointLibrary, MustHaveAllFunctions) {
  TestKernel kernel;
  BDWStart start{.library = INCOMPLETE_DPV_DIRECTORY};
  EXPECT_EQ(BDWDispatch(start), -3481);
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
        const BDWStart start = Start(tables[(i + round / 8) % 2].Path());
        BDWSearch search{.library = start.opened.get(), .zip = "12345"};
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
    EXPECT_EQ(count("close"), count("open"));
  }
}

}  // namespace
