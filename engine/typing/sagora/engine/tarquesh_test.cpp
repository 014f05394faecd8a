// Tarquesh by its own door: what its callers can ask for and the Sagora client does not.
#include "engine/typing/sagora/engine/tarquesh.h"

#include <gmock/gmock.h>

#include <cstdlib>

#include "engine/datafiles/records/element_data.h"
#include "engine/transport/housekeeping/environment.h"
#include "kernel/testing/test_kernel.h"
#include "kernel/text/text.h"

namespace tarquesh {
namespace {

using testing::ElementsAre;

TQETerm Term(const char* text, const char* element, uint16_t flags = 0) {
  TQETerm term{.text = text, .flags = flags};
  DDFParseElement(element, term.classifications.emplace_back());
  return term;
}

class Tarquesh : public testing::Test {
 protected:
  Tarquesh() {
    setenv("KXWSERVE", ZEL_SAMPLE_DATA, 0);
    EXPECT_EQ(HKSInit(), 0);
    environment_ = HKSAcquireDataEnvironment();
  }

  KXStatus Open(const char* map) {
    TQECreateRequest create{HKHFindDataMap(map, environment_->maps)};
    const KXStatus status = TQEDispatch(create);
    instance_ = std::move(create.instance);
    return status;
  }

  // Each result's elements as "U11:Apt 77 P11:200".
  std::vector<std::string> Find(std::vector<TQETermList> cuts, TQESearchRequest request = {}) {
    request.instance = instance_.get();
    request.match_limit = 10;
    request.term_lists = cuts;
    EXPECT_EQ(TQEDispatch(request), 0);
    std::vector<std::string> lines;
    unmatched_.clear();
    scores_.clear();
    for (const TQEMatch& match : request.results) {
      scores_.push_back(match.average_score);
      unmatched_.insert(unmatched_.end(), match.unmatched.begin(), match.unmatched.end());
      std::string& line = lines.emplace_back();
      for (const char* code : {"U11", "U21", "P11"}) {
        DDFElementCode element;
        DDFParseElement(code, element);
        const std::string_view text = datafiles::ElementName(match.data, element);
        if (text.empty()) continue;
        line += (line.empty() ? "" : " ") + std::string(code) + ":" + std::string(text);
      }
    }
    return lines;
  }

  const TestKernel kernel_;
  std::shared_ptr<const HKSDataEnvironment> environment_;
  OwnedInstance instance_;
  std::vector<std::string> unmatched_;  // of all that was found last
  std::vector<uint16_t> scores_;
};

TEST_F(Tarquesh, SearchesOnlyDataSetsThatItHasAProfileFor) {
  EXPECT_EQ(Open("GBR"), kNoProfile);
  EXPECT_EQ(instance_, nullptr);
  EXPECT_EQ(Open("AUS"), 0);
}

TEST_F(Tarquesh, SaysThatAUnitBehindTheStreetIsNotThereButNothingOfAFirmThatIs) {
  ASSERT_EQ(Open("USA"), 0);
  Find({{Term("200", "P11"), Term("main st", "S11"), Term("Apt 77", "P21"),
         Term("anytown", "L31")}});
  EXPECT_THAT(unmatched_, ElementsAre("Apt 77"));
  ASSERT_EQ(Open("NZL"), 0);
  Find({{Term("exampleville school", "P12"), Term("queen street", "S21"),
         Term("exampleville", "L21")}});
  EXPECT_THAT(unmatched_, ElementsAre());
}

// Clients of a server see the scores.
TEST_F(Tarquesh, ScoresAHouseLessThatHasFurtherNumbersThanTheTypedOne) {
  ASSERT_EQ(Open("AUS"), 0);
  for (const auto& [number, score] : {std::pair("5-7", 99), std::pair("5", 85)}) {
    EXPECT_THAT(Find({{Term(number, "P11"), Term("high street", "S11"), Term("2998", "C11")}}),
                ElementsAre("P11:5-7"));
    EXPECT_THAT(scores_, ElementsAre(score));
  }
}

TEST_F(Tarquesh, FindsAMisspeltCutBeforeOneThatCannotBeSearched) {
  ASSERT_EQ(Open("USA"), 0);
  EXPECT_THAT(Find({{Term("200", "P11"), Term("maim st", "S11"), Term("anytown", "L31")},
                    {Term("200", "P11")}}),
              ElementsAre("P11:200"));
}

}  // namespace
}  // namespace tarquesh
