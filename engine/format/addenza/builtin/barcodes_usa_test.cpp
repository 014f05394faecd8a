/*
 * Checks the three POSTNET values: the whole code, the two delivery point digits and the check
 * digit. The last two come from the engines' findings if both have the right number of digits, and
 * are otherwise computed from the house number. Either way the +4 code is needed, and it may come
 * from the chosen member of a run.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/datafiles/records/range.h"
#include "engine/format/addenza/testing/test_builtin_set.h"
#include "engine/format/testing/test_address.h"

namespace {

using addenza::kBuiltinSetFailed;
using addenza::kUSABAR;
using format::TestAddress;
using testing::ElementsAre;

// The check digit fills the sum up to a multiple of ten: 1 to 9 add up to 45, 0 and 1 make it 46,
// so 4 follows. With 23 the sum is already 50, which gives 0.
TEST(PostnetBarcode, HasTheDeliveryPointAndItsCheckDigit) {
  // The example of the post office.
  EXPECT_THAT(AnswerOf(kUSABAR, TestAddress("P11=101; C11=12345; C21=6789")).values,
              ElementsAre("123456789014", "01", "4"));
  EXPECT_THAT(AnswerOf(kUSABAR, TestAddress("P11=123; C11=12345; C21=6789")).values,
              ElementsAre("123456789230", "23", "0"));
  EXPECT_EQ(AnswerOf(kUSABAR, TestAddress("P11=123; C11=12345")).status, kBuiltinSetFailed);
}

TEST(PostnetBarcode, PrefersWhatTheEnginesFound) {
  EXPECT_THAT(AnswerOf(kUSABAR, TestAddress("P11=123; C11=12345; C21=6789; E11=01; E12=4")).values,
              ElementsAre("123456789014", "01", "4"));
  // Findings of another kind.
  EXPECT_THAT(
      AnswerOf(kUSABAR, TestAddress("P11=123; C11=12345; C21=6789; E11=08000000; E12=4")).values,
      ElementsAre("123456789230", "23", "0"));
}

TEST(PostnetBarcode, TakesThePlus4CodeOfTheChosenMemberOfARun) {
  UFElementData data = TestAddress("C11=12345 pos=1; E11=01; E12=4");
  LL2Level& run = datafiles::AddTestRange(data, {datafiles::kPostcode, 1, 0}, 6780, 1, 10);
  // Index 9 of the run that starts at 6780 is 6789.
  datafiles::ChooseMember(run.range, 9);
  EXPECT_THAT(AnswerOf(kUSABAR, data).values, ElementsAre("123456789014", "01", "4"));
}

}  // namespace
