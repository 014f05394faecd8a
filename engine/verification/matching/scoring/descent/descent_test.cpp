// From a position that a stage has found down to its candidates, in the samples.
#include <set>

#include "engine/verification/matching/scoring/descent/steps.h"
#include "engine/verification/matching/scoring/descent/tree_points.h"
#include "engine/verification/matching/testing/searcher.h"
#include "kernel/testing/failing_allocation.h"

namespace matching {
namespace {

void InteractiveAndUncertified(protocol::CreateMessage& config) {
  config.verification = true;
  config.Certification = false;
}

// The two inputs differ in one word. With "Person" the answer stays at number 200 itself, +4 code
// 2000, although "Sample" also fits a firm there. With "Travel" it goes on to Ste 910, +4 code
// 2098.
TEST(Descent, OffersABlockOfFlatsAlthoughAStrayWordFitsAFirmInIt) {
  Searcher searcher("USA", {}, InteractiveAndUncertified);
  EXPECT_EQ(searcher.Find("Sample Person, 200 Main St, Anytown, NY, C:12395"),
            "5 200|Main St|12395|2000");
  EXPECT_EQ(searcher.Find("Sample Travel, 200 Main St, Anytown, NY, C:12395"),
            "9 Ste 910|200|Main St|12395|2098");
}

TEST(Descent, ScoresNoStreetAgainWhenItComesToAllOfAZipCode) {
  Searcher searcher("USA", {}, InteractiveAndUncertified);
  searcher.Find("123 Mainn St, Anytown, NY, C:12395");
  // A set holds each position once, so equal sizes mean that no position stands twice among the
  // steps. The demand for more than 10 keeps a search that took hardly any steps from passing
  // unnoticed.
  std::set<uint32_t> positions;
  for (const Step& step : searcher.instance.search.steps) positions.insert(step.position);
  EXPECT_GT(positions.size(), 10u);
  EXPECT_EQ(positions.size(), searcher.instance.search.steps.size());

  // An exact street needs no city to spare the others.
  EXPECT_EQ(searcher.Find("123 Main St, C:12395"), "9 123|Main St|12395|1021");
  EXPECT_EQ(searcher.instance.search.steps.size(), 1u);
}

// What each step of the last search has come to.
std::vector<std::string> ScoredSteps(const SLGInstance& instance) {
  // The lines keep the order of the steps, so comparing two of these lists also finds steps that
  // have changed places, not just scores that differ.
  std::vector<std::string> steps;
  for (const Step& step : instance.search.steps) {
    std::string text =
        kernel::Format("%u: %u%s", step.position, step.score, step.street_fail ? " refused" : "");
    for (const SLGMapEntry& entry : step.map) {
      text += kernel::Format(" %s=%u-%u/%u", DDFElementToText(entry.element).c_str(),
                             entry.characters.first, entry.characters.last, entry.score);
    }
    steps.push_back(text);
  }
  return steps;
}

TEST(Descent, SharesTheScoresOfStreetsOnlyWhereNothingTellsThemApart) {
  const std::pair<const char*, const char*> cases[] = {
      {"USA", "123 Mainn St, Anytown, NY, C:12395"},
      {"USA", "9 Nowhere Rd, Anytown, NY, C:12395"},
      {"USA", "12 North St, Anytown, NY, C:12395"},
      {"FRX", "99 rue de l'Ecluse, C:96100, Villexemple"},
      {"FRX", "12 avenue de la Garre, C:96100, Villexemple"},
      {"AUS", "14 Nowhere Street, Sampleton, C:2998"},
  };
  for (const auto& [map, input] : cases) {
    Searcher searcher(map, {}, InteractiveAndUncertified);
    searcher.Find(input);
    // Has to be taken before TraceOf, which searches again with the same searcher and so replaces
    // the steps.
    const std::vector<std::string> shared = ScoredSteps(searcher.instance);
    searcher.TraceOf(input);  // scores each street by itself
    // Two empty lists would be equal as well, so the search must first be shown to have come to
    // several steps.
    EXPECT_GT(shared.size(), 2u) << input;
    EXPECT_EQ(shared, ScoredSteps(searcher.instance)) << input;
  }
}

TEST(Descent, AllocatesNothingOnceItsMemoryHasGrown) {
  const std::pair<const char*, const char*> cases[] = {
      {"GBR", "Flat 2, Rose House, 25 High Street, Anytown, C:AB1 2CD"},
      {"GBN", "12 High Street, Anytown, C:AB1 2CD"},
      {"USA", "200 Main St Apt 5, Anytown, NY, C:12395"},
      {"CAN", "Unit 3, 400 King St W, Sampleville, Ontario"},
      {"AUG", "Unit 1A, 14 High Street, Sampleton, C:2998"},
      {"NZL", "2/14 Queen Street, Sampleton, C:5998"},
  };
  for (const auto& [map, input] : cases) {
    Searcher searcher(map, {}, InteractiveAndUncertified);
    SLGInstance& instance = searcher.instance;
    // A full search comes first, to give the rounds below a position from which to score.
    searcher.Find(input);
    ASSERT_FALSE(instance.search.steps.empty()) << map;
    const uint32_t position = instance.search.steps.front().position;

    // Records change places with each other, so it takes some rounds until all have grown.
    constexpr int kRounds = 8;
    // Rounds 1 to 7 have the limit SIZE_MAX - 1 and may grow what they need; round 8 has the limit
    // 0. The reset stands before the limit is set up, so it is not under test.
    for (int round = 1; round <= kRounds; ++round) {
      instance.search.Reset();
      const FailingAllocation allocation(round < kRounds ? SIZE_MAX - 1 : 0);
      EXPECT_NO_THROW({
        SLGScoreTreePoints(instance, position, {});
        SLGScoreStreetCandidate(instance, 0);
      });
      EXPECT_FALSE(allocation.HasFailed()) << map;
    }
    // Rounds that scored nothing would allocate nothing either. A best match after the last round
    // shows that the work was really done.
    EXPECT_TRUE(instance.search.best.HasRecord()) << map;
  }
}

}  // namespace
}  // namespace matching
