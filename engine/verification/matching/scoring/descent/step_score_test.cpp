/*
 * Scores streets against typed input and checks what the search state then holds: steps, partial
 * positions, the interim best and permutation texts. The rig takes the rules as settings and keeps
 * one search going, so within a test the steps pile up and their order matters.
 */
#include "engine/verification/matching/scoring/descent/step_score.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/verification/matching/testing/scoring_rig.h"

namespace matching {
namespace {

using testing::ElementsAre;

// The records have their street at position 3, their town at 2.
void ScoreStreetStep(ScoringRig& rig, const std::string& street) {
  LL2Data record = datafiles::TestRecord("S11:" + street + "; L21:Anytown; L11:Sampleshire");
  ASSERT_EQ(SLGScoreStepPosition(rig.instance, record,
                                 {.position = 3 | datafiles::kPositionMark,
                                  .street_exact_objects = ObjectBit(datafiles::kStreet)}),
            0);
}

TEST(StepScore, NotesStepsPartialsAndTheInterimBest) {
  ScoringRig rig("StreetFail=S11N\nStreetExact=S11E\nPartStopAtPlace=L21M");
  const SearchState& search = rig.instance.search;
  rig.Type("12 High Street, Anytown");

  // Mill Lane does not match the typed street, so StreetFail holds: the step stays in the list,
  // but it gives no partial street and does not become the interim best.
  ScoreStreetStep(rig, "Mill^Lane");
  EXPECT_TRUE(search.steps[0].street_fail);
  EXPECT_TRUE(search.partials.streets.empty());
  EXPECT_EQ(search.interim.figures.score, 0);

  ScoreStreetStep(rig, "High^Road");
  EXPECT_FALSE(search.street_exact);
  ScoreStreetStep(rig, "High^Street");
  // High Lane comes after the exact High Street and must not take `street_exact` back.
  ScoreStreetStep(rig, "High^Lane");
  EXPECT_TRUE(search.street_exact);
  EXPECT_EQ(search.interim.figures.score, 200);
  EXPECT_EQ(search.steps[2].position, 3);
  EXPECT_EQ(search.steps[2].object, datafiles::kStreet);
  EXPECT_EQ(search.steps[2].map.size(), 3);
  // Three steps have passed at position 3, which is noted once.
  EXPECT_THAT(search.partials.streets, ElementsAre(3));
  EXPECT_THAT(search.partials.places, ElementsAre(2));

  LL2Data county = datafiles::TestRecord("L11:Sampleshire");
  ASSERT_EQ(SLGScoreStepPosition(rig.instance, county, {.position = 1}), 0);
  EXPECT_EQ(search.steps.size(), 4);
}

TEST(StepScore, WritesTheTextsOfTwinStreetsWhenCertified) {
  for (bool certified : {true, false}) {
    ScoringRig rig("StreetExact=S11E\nStreetTypeCheck=!S112M:S111,%L21M,L21");
    rig.instance.options.Certification = certified;
    rig.Type("High, Anytown");
    ScoreStreetStep(rig, "High^Street");
    ScoreStreetStep(rig, "High^Road");
    EXPECT_FALSE(rig.instance.search.steps[0].street_fail);
    // Only "High" was typed, so S112 stays unmatched for both streets and their texts differ in
    // the step number alone.
    const std::vector<std::string> twins = {"High<1<Anytown>0", "High<1<Anytown>1"};
    EXPECT_EQ(rig.instance.search.permutations, certified ? twins : std::vector<std::string>());
  }
}

}  // namespace
}  // namespace matching
