#include "kernel/memory.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>
#include <thread>
#include <vector>

#include "kernel/testing/test_kernel.h"

namespace {

TEST(Memory, BlocksKeepTheirBytesAndGrowWithZeros) {
  char* block = static_cast<char*>(KXMemAlloc(kZeroFill, 10));
  EXPECT_EQ(std::string(block, 10), std::string(10, '\0'));
  std::memset(block, 'x', 10);
  // Each step crosses what the system may have set aside behind the block.
  for (size_t size : {11, 30, 100, 5000, 200000}) {
    char* grown = static_cast<char*>(KXMemRealloc(block, kZeroFill, size));
    ASSERT_NE(grown, nullptr);
    EXPECT_EQ(std::string(grown, 10), std::string(10, 'x'));
    EXPECT_EQ(std::string(grown + 10, size - 10), std::string(size - 10, '\0'));
    block = grown;
  }
  EXPECT_EQ(KXMemRealloc(block, 0, SIZE_MAX), nullptr);
  EXPECT_EQ(std::string(block, 10), std::string(10, 'x'));
  KXMemFree(block);
  KXMemFree(nullptr);

  void* one = KXMemAlloc(0, 0);
  void* other = KXMemAlloc(0, 0);
  EXPECT_NE(one, other);
  KXMemFree(one);
  KXMemFree(other);
}

TEST(Memory, PoolsGiveBlocksThatHoldTheSize) {
  for (size_t size : {0, 1, 16, 17, 4096}) {
    KXPool* pool = KXPoolForSize(size);
    void* block = KXPoolAlloc(pool, kZeroFill);
    EXPECT_EQ(std::string(static_cast<char*>(block), size), std::string(size, '\0'));
    KXPoolFree(pool, block);
  }
}

TEST(MemoryThreads, StatisticsAddUpOverThreads) {
  KXMemoryStats before, after;
  KXMemStats(&before);
  std::vector<void*> blocks(8 * 1000);
  std::vector<std::thread> threads;
  for (size_t t = 0; t < 8; ++t) {
    threads.emplace_back([&blocks, t] {
      for (size_t i = 0; i < 1000; ++i) blocks[t * 1000 + i] = KXMemAlloc(0, 64);
    });
  }
  for (std::thread& thread : threads) thread.join();
  KXMemStats(&after);
  EXPECT_EQ(after.allocations - before.allocations, 8000u);
  EXPECT_EQ(after.in_use - before.in_use, 8000u * 64);
  for (void* block : blocks) KXMemFree(block);
  KXMemStats(&after);
  EXPECT_EQ(after.in_use, before.in_use);
}

TEST(Memory, InjectedFailuresFollowTheSeedAndRate) {
  gtStressMemAlloc.dwChance = 3;
  gwStressLevel = 0;
  auto failures = [] {
    gdwStressSeed = 1;
    std::string result;
    for (int i = 0; i < 12; ++i) {
      void* block = KXMemAlloc(0, 1);
      result += block == nullptr ? 'F' : '.';
      KXMemFree(block);
    }
    return result;
  };
  std::string expected;
  uint32_t seed = 1;
  for (int i = 0; i < 12; ++i) {
    seed = seed * 31415821 + 1;
    expected += seed % 3 == 0 ? 'F' : '.';
  }
  EXPECT_EQ(failures(), expected);
  {
    kernel::NoStress none;
    EXPECT_EQ(failures(), "............");
  }
  EXPECT_EQ(failures(), expected);
  KXStressEnd();
  EXPECT_EQ(failures(), "............");
  gtStressMemAlloc.dwChance = 0;
}

TEST(Memory, FailuresAreInjectedWhereSettingsAndStartFlagAskForThem) {
  const char* settings = "StressSeed=7\nStressMemAlloc=1\n";
  {
    TestKernel stressed(settings, kStartStress);
    EXPECT_EQ(KXMemAlloc(0, 1), nullptr);
    EXPECT_THAT(stressed.Log(), testing::HasSubstr("% Stress seed = 7"));
    EXPECT_THAT(stressed.Log(), testing::HasSubstr("% Stress failure -- Memory allocation"));
  }
  TestKernel calm(settings);
  void* block = KXMemAlloc(0, 1);
  EXPECT_NE(block, nullptr);
  KXMemFree(block);
}

}  // namespace
