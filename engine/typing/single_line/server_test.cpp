#include "engine/typing/single_line/server.h"

#include <gtest/gtest.h>

#include "engine/typing/single_line/term_score.h"
#include "engine/typing/single_line/testing/test_single_line.h"
#include "kernel/testing/test_hex.h"
#include "kernel/testing/test_kernel.h"

namespace single_line {
namespace {

constexpr char kHilltop[] = "68696c6c746f70";

class SingleLineServer : public testing::Test {
 protected:
  KXStatus Send(uint32_t code, const std::string& hex, uint32_t version = kVersion) {
    return engine_.server.Send(code, FromHex(hex), version);
  }
  std::string AnswerBegins(size_t bytes) { return Hex(engine_.server.answer).substr(0, 2 * bytes); }

  TestKernel kernel_;
  TestSingleLine engine_;
};

TEST_F(SingleLineServer, AnswersInTheVersionOfTheRequest) {
  EXPECT_EQ(Send(kSearch, "0000 0000 0100 6100", 0), dictionary::kNotStarted);
  ASSERT_EQ(engine_.server.Select("GBR"), 0);
  ASSERT_EQ(Send(kInitialise, "00000000 01 0100 4e4e00 0100 0000 0100 0000 0000"), 0);

  ASSERT_EQ(Send(kSearch, std::string("0000 0000 0100") + kHilltop + "00", 0), 0);
  EXPECT_EQ(AnswerBegins(8), "6400010001000000");

  // "9,hilltop" with a filter that holds a NUL and a comma, and without a NUL at its end.
  const std::string search =
      std::string("0000 0000 ffffffff e8030000 00000000 00 00000001 0200 392c") + kHilltop +
      "40 02 00ffff 2c0000 2c";
  ASSERT_EQ(Send(kSearch, search, 1), 0);
  EXPECT_EQ(AnswerBegins(12), "010000000100000032000100");
  ASSERT_EQ(Send(kSearch, search, 2), 0);
  EXPECT_EQ(AnswerBegins(17), "0100000001000000320001000100000000");

  EXPECT_EQ(Send(kSearch, search, 3), transport::kVersionNotSupported);
  EXPECT_EQ(Send(2299, ""), transport::kUnknownMessage);
  EXPECT_EQ(Send(kStop, "5800"), 0);
}

// For "42 high street" it finds the house in Anytown, and then another High Street without a 42.
TEST_F(SingleLineServer, SendsNothingThatItsClientWouldDrop) {
  engine_.Open("GBR");
  ASSERT_EQ(
      Send(kSearch,
           "0000 0000 ffffffff e8030000 00000000 00 00000001 0100 343220686967682073747265657400"),
      0);
  EXPECT_EQ(AnswerBegins(8), "0100000001000000");
}

TEST_F(SingleLineServer, RefusesFalseCounts) {
  engine_.Open("GBR");
  for (const char* hex :
       {"0000", "0000 0000 0200 6100", "0000 0000 0200 612c", "0000 0000 0100 614002000000"}) {
    EXPECT_EQ(Send(kSearch, hex, 0), transport::kMalformedMessage) << hex;
  }
  // "zzz anytown qqq" is searched with ever more differences, but not with 65535.
  EXPECT_EQ(Send(kSearch, "0000 ffff 0100 7a7a7a20616e79746f776e20717171 00", 0), 0);
  EXPECT_EQ(engine_.Find("hilltop"), "Hilltop Hill Lane Anytown");
  EXPECT_EQ(Send(kInitialise, "00000000 01 ffff 4e00"), transport::kMalformedMessage);

  std::vector<Result> results;
  for (const char* hex :
       {"ffffffff 0100 0000", "01000000 0100 0000 6400 0000 ffff 0000 61616161616161616161"}) {
    EXPECT_EQ(ReadResults({kResults, kVersion, FromHex(hex)}, &results),
              transport::kMalformedMessage);
  }
}

TEST(TermScore, GivesPointsBackForSignsThatLookAlike) {
  EXPECT_EQ(BKGTermScore("0ak-lan", "Oak Lane", 2), 70u);
  EXPECT_EQ(BKGTermScore("a8", "ab", 1), 85u);
  EXPECT_EQ(BKGTermScore("high", "High Street", BKSTermMatch::kReserve), 20u);
}

}  // namespace
}  // namespace single_line
