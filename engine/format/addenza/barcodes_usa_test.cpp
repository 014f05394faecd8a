/*
 * Checks the three values that kUSABAR gives for an address, in order: all digits together, the
 * delivery point and the check digit.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/format/addenza/test_builtin_set.h"
#include "engine/format/test_address.h"

namespace {

using addenza::kBuiltinSetFailed;
using addenza::kUSABAR;
using format::TestAddress;
using testing::ElementsAre;

TEST(PostnetBarcode, HasTheDeliveryPointAndItsCheckDigit) {
  // The digits 123456789 and 23 add up to 50, already a multiple of ten, hence the check digit 0.
  const char kAddress[] = "P11=123; C11=12345; C21=6789";
  EXPECT_THAT(AnswerOf(kUSABAR, TestAddress(kAddress)).values,
              ElementsAre("123456789230", "23", "0"));
  EXPECT_EQ(AnswerOf(kUSABAR, TestAddress("P11=123; C11=12345")).status, kBuiltinSetFailed);
}

TEST(PostnetBarcode, PrefersWhatTheEnginesFound) {
  // The found 01 replaces the 23 taken from the premise.
  EXPECT_THAT(AnswerOf(kUSABAR, TestAddress("P11=123; C11=12345; C21=6789; E11=01; E12=4")).values,
              ElementsAre("123456789014", "01", "4"));
  // Findings of another kind.
  EXPECT_THAT(
      AnswerOf(kUSABAR, TestAddress("P11=123; C11=12345; C21=6789; E11=08000000; E12=4")).values,
      ElementsAre("123456789230", "23", "0"));
}

}  // namespace
