/*
 * Checks the set kUSAIMB against the real encoder library, first for the bars it answers and then
 * for loading and releasing the library from several threads. Address puts the tracking code among
 * the findings of a test address, and AnswerOf asks the set. The answer is a status with the bars
 * as its one value; addresses that cannot be encoded give blanks or an error status.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <thread>

#include "engine/format/addenza/testing/test_builtin_set.h"
#include "engine/format/testing/test_address.h"
#include "kernel/testing/test_kernel.h"

// The program of these tests has the encoder's library beside it.
namespace {

using addenza::kUSAIMB;

UFElementData Address(std::string_view elements, const std::string& tracking_code) {
  UFElementData data = format::TestAddress(elements);
  // The set finds the tracking code in tag 17 of level 0 of the findings.
  UFAddElement(data, {datafiles::kFinding, 0, 17}, tracking_code);
  return data;
}

// The bars are those of the examples that the post office publishes with its standard.
TEST(IntelligentMailBarcode, AsksTheLibraryWithTrackingAndRoutingCode) {
  TestKernel kernel;
  const std::string kTrackingCode = "01234567094987654321";
  // As long as a barcode, which has 65 bars.
  const std::string kBlank(65, ' ');
  const std::string k5 = "DTTAFADDTTFTDTFTFDTDDADADAFADFATDDFTAAAFDTTADFAAATDFDTDFADDDTDFFT";
  const std::string k9 = "ADFTTAFDTTTTFATTADTAAATFTFTATDAAAFDDADATATDTDTTDFDTDATADADTDFFTFA";
  const std::string k11 = "AADTFFDFTDADTAADAATFDTDDAAADDTDTTDAFADADDDTFFFDDTTTADFAAADFTDAADA";
  const std::pair<const char*, std::string> cases[] = {
      {"C11=01234", k5},
      {"C11=01234; E11=91", k5},
      {"C11=01234; C21=5678", k9},
      {"C11=01234; C21=5678; E11=08000000", k9},
      {"C11=01234; C21=5678; E11=91", k11},
      {"C11=0123", kBlank},
  };
  for (const auto& [elements, bars] : cases) {
    EXPECT_EQ(AnswerOf(kUSAIMB, Address(elements, kTrackingCode)), (BuiltinAnswer{0, {bars}}))
        << elements;
  }
  // One digit short of twenty: the answer is blank, but the status is still 0.
  EXPECT_EQ(AnswerOf(kUSAIMB, Address("C11=01234", "0123456709498765432")),
            (BuiltinAnswer{0, {kBlank}}));
  // Twenty digits, but the second is 9 instead of 1. The library itself refuses it, so the status
  // is an error and the log has its return code.
  EXPECT_EQ(AnswerOf(kUSAIMB, Address("C11=01234", "09234567094987654321")), BuiltinAnswer{-2914});
  EXPECT_THAT(kernel.Log(), testing::HasSubstr("USPS IMb API return code 11"));
}

TEST(IntelligentMailBarcodeThreads, LoadAndReleaseTheLibraryAsTheyLike) {
  TestKernel kernel;
  const UFElementData data = Address("C11=01234", "01234567094987654321");
  std::array<std::thread, 6> threads;
  for (std::thread& thread : threads) {
    thread = std::thread([&] {
      KXThreadAttachment attachment;
      for (int round = 0; round < 50; ++round) {
        // New in each round, so the first call has to load the library and the second finds it
        // loaded. It is released at the end of the round, while other threads may be loading or
        // using it.
        std::shared_ptr<void> library;
        EXPECT_EQ(AnswerOf(kUSAIMB, data, library).status, 0);
        EXPECT_NE(library, nullptr);
        EXPECT_EQ(AnswerOf(kUSAIMB, data, library).status, 0);
      }
    });
  }
  // The threads use data and kernel by reference, so they have to end before these go away.
  for (std::thread& thread : threads) thread.join();
}

}  // namespace
