// What those rely on who verify whole files: an address gets the same answer whatever was searched
// before it or beside it, and nothing that a line holds can stop the run.
#include <map>

#include "api/testing/test_caller.h"

namespace api {
namespace {

using Answers = std::map<std::string, std::string>;

const Texts kLines = {
    "12 High Street, Anytown, AB1 2CD",
    "12 hgh st, anytwn",
    "Flat 2, 25 High Street, Anytown",
    "999 High Street, Anytown, AB1 2CD",
    "12, AB1 2CD",
    "12 High Street",
    "High Street, Anytown",
    "Anytown",
    "Sample Bakery, Anytown",
    "PO Box 77, Anytown",
    "rear door, 7 Station Road, Anytown",
    "12 High Street, Anytown, ZZ9 9ZZ",
    "1 Nowhere Lane, Nowhere",
    "?",
};

// The match code and the formatted address, or the error.
std::string AnswerTo(const TestCaller& caller, const std::string& line) {
  std::string answer = std::to_string(KX_Search(caller, line.c_str()));
  answer += " " + caller.Detail(0, KX_DETAIL_MATCH_CODE);
  for (const std::string& text : caller.Lines()) answer += "|" + text;
  EXPECT_EQ(KX_EndSearch(caller), 0);
  return answer;
}

// The lines from the given one on, in steps of that many.
Answers AnswersInOrder(const TestConfiguration& configuration, size_t first, size_t step) {
  const TestCaller caller(configuration, "GBR", KX_ENGINE_BATCH);
  Answers answers;
  for (size_t i = 0; i < kLines.size(); ++i) {
    const std::string& line = kLines[(first + i * step) % kLines.size()];
    answers[line] = AnswerTo(caller, line);
  }
  return answers;
}

TEST(BatchThreads, AnAnswerDependsNeitherOnTheOrderNorOnOtherThreads) {
  const TestConfiguration configuration("UseLocalComms=Yes\n");
  const Answers expected = AnswersInOrder(configuration, 0, 1);
  EXPECT_THAT(expected.at(kLines[0]), testing::StartsWith("0 R9"));
  EXPECT_EQ(AnswersInOrder(configuration, 0, kLines.size() - 1), expected);

  std::vector<std::jthread> threads;
  for (size_t first = 0; first < 8; ++first) {
    threads.emplace_back(
        [&, first] { EXPECT_EQ(AnswersInOrder(configuration, first, 3), expected); });
  }
}

TEST(Batch, TracingChangesNoAnswer) {
  const Answers expected = AnswersInOrder(TestConfiguration(), 0, 1);
  const TestConfiguration tracing("BatchTrace=7\n",
                                  std::string(TestConfiguration::kSamples) + "EngineLogFile=\n");
  EXPECT_EQ(AnswersInOrder(tracing, 0, 1), expected);
  KX_Shutdown();
  EXPECT_THAT(tracing.Log(), testing::HasSubstr("Sample Bakery"));
}

TEST(Batch, GoesOnAfterLinesThatAreNoAddresses) {
  auto times = [](size_t count, const std::string& text) {
    std::string all;
    while (count-- > 0) all += text;
    return all;
  };
  const TestConfiguration configuration;
  for (const int32_t engine : {KX_ENGINE_BATCH, KX_ENGINE_VERIFICATION}) {
    const TestCaller caller(configuration, "GBR", engine);
    const std::string before = AnswerTo(caller, kLines[0]);
    for (const std::string& line :
         {times(40, "high, "), times(40, "12 "), times(20, "? "), times(300, "?"), times(50, "*"),
          times(10000, "a"), times(2000, "Road "), std::string(",.;:-/'\"()#&")}) {
      EXPECT_THAT(AnswerTo(caller, line), testing::Not(testing::HasSubstr(" R"))) << line;
      EXPECT_EQ(AnswerTo(caller, kLines[0]), before) << line;
    }
  }
}

}  // namespace
}  // namespace api
