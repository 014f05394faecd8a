/*
 * Checks that injected failures follow seed and chance exactly, and that the settings need the
 * start flag. The first test sets the shared stress variables by hand and must put level and
 * chance back for whatever runs after it. The second has a kernel's start do the setting.
 */
#include "kernel/memory.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

#include "kernel/testing/test_kernel.h"

namespace {

TEST(Memory, InjectedFailuresFollowTheSeedAndRate) {
  gtStressMemAlloc.dwChance = 3;
  gwStressLevel = 0;
  auto failures = [] {
    // Each run starts from the same seed, so the runs can be compared.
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
  // A chance of 1 divides every number, so no request gets through.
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
