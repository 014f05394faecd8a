// A whole search of each engine, with each of its allocations failing once.
#include <optional>

#include "api/testing/test_caller.h"
#include "kernel/testing/failing_allocation.h"
#include "kernel/types.h"

namespace api {
namespace {

// One search from input to result. The lines expected are joined with "|" as Find joins them, so
// "9999 Nowhere St|Anytown NY" stands for two lines that are not empty.
struct WholeSearch {
  const char* name;
  int32_t engine;
  const char* data;
  std::vector<const char*> texts;  // the first entry is stepped into between them
  const char* address;
};

// Its calls allocate nothing outside the library.
int32_t Find(int32_t handle, const WholeSearch& search, std::string& address) {
  address.clear();
  // The loop variable has to be a reference: the next line tells the first text by its address,
  // which a copy would not have. With "anytown", "high st", "12" there are two steps in, before
  // the second and the third text.
  for (const char* const& text : search.texts) {
    if (&text != search.texts.data()) RETURN_IF_ERROR(KX_StepIn(handle, 0));
    RETURN_IF_ERROR(KX_Search(handle, text));
  }
  int32_t lines = 0;
  RETURN_IF_ERROR(KX_FormatResult(handle, 0, "", &lines, nullptr));
  for (int32_t i = 0; i < lines; ++i) {
    char line[256];
    RETURN_IF_ERROR(KX_GetFormattedLine(handle, i, line, sizeof line, nullptr, 0, nullptr));
    if (*line != '\0') address.append(address.empty() ? "" : "|").append(line);
  }
  return 0;
}

class OutOfMemory : public testing::TestWithParam<WholeSearch> {
 protected:
  // False when the search needs fewer allocations than that.
  bool FailOnce(int32_t handle, size_t allocation) {
    // Held in an optional so that the failure can be ended before the checks, whose own
    // allocations must not be hit.
    std::optional<FailingAllocation> failure(std::in_place, allocation);
    const int32_t status = Find(handle, GetParam(), address_);
    const bool has_failed = failure->HasFailed();
    failure.reset();

    // What only a log or a cache would have needed may be done without.
    if (status == 0) {
      EXPECT_EQ(address_, GetParam().address) << "allocation " << allocation;
    } else {
      EXPECT_EQ(status, KX_ERR_NO_MEMORY) << "allocation " << allocation;
    }
    EXPECT_EQ(KX_EndSearch(handle), 0);
    // Nothing fails this time, so a wrong result would come from what the failed search left
    // behind.
    EXPECT_EQ(Find(handle, GetParam(), address_), 0) << "after allocation " << allocation;
    EXPECT_EQ(address_, GetParam().address) << "after allocation " << allocation;
    EXPECT_EQ(KX_EndSearch(handle), 0);
    return has_failed && !HasFailure();
  }

  const TestConfiguration configuration_;
  // Room enough that Find, which clears the string and appends to it, needs no allocation of its
  // own.
  std::string address_ = std::string(1000, ' ');
};

TEST_P(OutOfMemory, FailsOneCallAndTheNextSearchIsRight) {
  const TestCaller caller(configuration_, GetParam().data, GetParam().engine);
  // No search gets to this number, so this run fails nothing; it sets the engine up and leaves the
  // loop with the allocations of a repeated search.
  FailOnce(caller, SIZE_MAX - 1);
  size_t allocation = 0;
  while (FailOnce(caller, allocation)) ++allocation;
  // By now this is the number of runs that had a failure; 21 or more show that the loop did not
  // end at once for want of anything to fail.
  EXPECT_GT(allocation, 20u);
}

// The first search also sets its engine up, with too many allocations to try them all.
TEST_P(OutOfMemory, LeavesNoEngineHalfSetUp) {
  constexpr size_t kStride = 211;
  bool goes_on = true;
  for (size_t allocation = 0; goes_on; allocation += kStride) {
    // The caller is a temporary and is gone before KX_Shutdown, after which the next round has to
    // set the engine up again. The numbers tried are 0, 211, 422 and so on.
    goes_on = FailOnce(TestCaller(configuration_, GetParam().data, GetParam().engine), allocation);
    KX_Shutdown();
  }
}

const WholeSearch kWholeSearches[] = {
    {"SingleLine", KX_ENGINE_SINGLE_LINE, "GBR", {"12 hihg street, anytown"}, kHighStreetAddress},
    {"Typedown", KX_ENGINE_TYPEDOWN, "GBR", {"anytown", "high st", "12"}, kHighStreetAddress},
    {"Verification", KX_ENGINE_VERIFICATION, "GBR", {"12 hihg st, anytown"}, kHighStreetAddress},
    {"Batch", KX_ENGINE_BATCH, "GBR", {"12 high st, anytown, ab1 2cd"}, kHighStreetAddress},
    {"KeyFinder", KX_ENGINE_KEY_FINDER, "GBR", {"01632 960012"}, kHighStreetAddress},
    {"Sagora",
     KX_ENGINE_SAGORA,
     "USA",
     {"123 main st anytown"},
     "123 Main St|Anytown NY 12395-1021"},
    {"Classifier",
     KX_ENGINE_CLASSIFIER,
     "USA",
     {"9999 Nowhere St Anytown NY"},
     "9999 Nowhere St|Anytown NY"},
};
// The name ends up in the test's own, as in Engines/OutOfMemory.LeavesNoEngineHalfSetUp/Batch, so
// it must be unique and free of spaces.
INSTANTIATE_TEST_SUITE_P(Engines, OutOfMemory, testing::ValuesIn(kWholeSearches),
                         [](const auto& search) { return search.param.name; });

TEST(OutOfMemoryThreads, ASearchWhoseThreadCannotStartIsRefusedAndTheNextOneRuns) {
  const TestConfiguration configuration;
  const TestCaller caller(configuration);
  ASSERT_EQ(KX_SetEngineOption(caller, KX_OPTION_ASYNC_SEARCH, 1), 0);
  for (size_t allocation = 0, has_failed = 1; has_failed != 0; ++allocation) {
    EXPECT_EQ(caller.State(), KX_STATE_NO_SEARCH);
    std::optional<FailingAllocation> failure(std::in_place, allocation);
    const int32_t status = KX_Search(caller, kHighStreetSearch);
    has_failed = failure->HasFailed();
    failure.reset();
    // Stricter than FailOnce: here no failed allocation may pass unnoticed.
    EXPECT_EQ(status, has_failed ? KX_ERR_NO_MEMORY : 0) << "allocation " << allocation;
    EXPECT_EQ(KX_EndSearch(caller), 0);
  }
}

TEST(OutOfMemory, EndingASearchGivesItsConnectionBack) {
  for (size_t allocation = 0, has_failed = 1; has_failed != 0; ++allocation) {
    const TestConfiguration configuration("MaxConnections=1\n");
    const TestCaller caller(configuration), next_caller(configuration);
    ASSERT_EQ(KX_Search(caller, kHighStreetSearch), 0);
    std::optional<FailingAllocation> failure(std::in_place, allocation);
    KX_EndSearch(caller);
    has_failed = failure->HasFailed();
    failure.reset();
    // With a single connection allowed, this search succeeds only if KX_EndSearch released the
    // first one in spite of the failure.
    EXPECT_EQ(KX_Search(next_caller, kHighStreetSearch), 0) << "allocation " << allocation;
    KX_Shutdown();
  }
}

}  // namespace
}  // namespace api
