#include <gtest/gtest.h>

#include "engine/format/addenza/resources/delivery_point_library.h"
#include "engine/format/addenza/testing/test_builtin_set.h"
#include "kernel/error.h"
#include "kernel/testing/test_kernel.h"

// The program of these tests has none of the post office's libraries beside it.
namespace {

TEST(LibrariesMissing, OnlyWhatNeedsThemFails) {
  TestKernel kernel;
  EXPECT_EQ(AnswerOf(addenza::kUSAIMB, {}), BuiltinAnswer{.status = -2912});
  BDWStart start{.library = "dpv_lookup.dll"};
  EXPECT_EQ(BDWDispatch(start), -3480);
  EXPECT_STREQ(KXErrorText(-3480), "Unable to load shared library for DPV");
}

}  // namespace
