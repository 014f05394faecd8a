#include <gtest/gtest.h>

#include <random>

#include "engine/verification/matching/testing/scoring_rig.h"

namespace matching {
namespace {

constexpr char kHouse[] = "P11:12; C11:AB1 2CD; S11:High^Street; L21:Anytown\\Newtown";

TEST(Rules, AnswerEachTestLetter) {
  const struct {
    const char *typed, *holds, *fails;
    const char* settings = "";
    const char* record = kHouse;
  } cases[] = {
      {"12 High Street", "S11M.S11E.S11X.S11Y.S00E.P00M", "S11C+S11F+S11N+S11O+S11A+S11T"},
      {"12 High Street", "L21N.L21F.O11O.O11X.O11Y.L21R", "L21M+L21X+L21Y+O11F+O11N+O11M"},
      {"Hihg Street", "S11M.S11C.S111C.S112E", "S11E+S11Y"},
      {"Highfield Street", "S11M", "S11E+S11C"},
      {"Other Street", "S11N", "S11M+S112M"},
      {"Newtown", "L21A.L21E", "L21H"},
      {"Qq", "L21A.L21H", "L21Z", "ScorePrivateAliases=L21", "L21:Anytown/Qq"},
      {"Old High Street", "S11I", "S11U+S11W"},
      {"13 High Qq Street", "S11I.S11U.S11D.S111W", "S11L"},
      {"High Road", "S11U", "S11D+S11L+S11I"},
      {"High Qq Road", "S11D.S11L", "S11I"},
      {"C:ZZ9 9ZZ", "C11G.C11N.C00G", "S00G+C11M"},
      {"Hihg Street", "S111F", "S111M", "ItemConstraints=S111,1,0,5"},
      {"Hihg Street", "S111M", "S111F", "ItemConstraints=S111,1,2,5"},
      {"Vciarage Raod", "S11M", "S11F", "ItemConstraints=S11,2,2,5", "S11:Vicarage Road"},
      {"Vciarage Raod", "S11F", "S11M", "ItemConstraints=S11,2,0,5", "S11:Vicarage Road"},
      {"Saint Ann", "L21P", "L21M", "ItemConstraints=L21,0,0,5", "L21:St Ann"},
      {"Old Rd Hill", "L21P", "L21M", "ItemConstraints=L21,1,0,5", "L21:Old Road Hill"},
      {"Rose", "P12Q", "P11Q", "CheckUnmatchedNumerics=P12", "P12:Rose 2"},
      {"12-16", "P11R", "S11M", "", "P11:12-16"},
      {"12-18", "P11M", "P11R", "", "P11:12-16"},
      {"12-18", "P11R", "S11M", "RangeMatching=EndPoints", "P11:12-16"},
      {"10-14", "P11M", "P11R", "RangeMatching=EndPoints"},
      {"10-14", "P11M", "P11R", "RangeMatching=NotIfInputContainsPaf"},
      {"12 High St", "!L21M.(L21M+S11M).!(L21M.S11M)", "L21M.(S11M+P11M).S11M"},
  };
  for (const auto& c : cases) {
    ScoringRig rig(c.settings);
    rig.Type(c.typed);
    rig.Score(c.record);
    EXPECT_TRUE(rig.Holds(c.holds)) << c.typed << ": " << c.holds;
    EXPECT_FALSE(rig.Holds(c.fails)) << c.typed << ": " << c.fails;
  }
}

TEST(Rules, AskTheRecordAndTheSearch) {
  ScoringRig rig;
  rig.Type("12 High St");
  rig.Score(kHouse);
  EXPECT_TRUE(rig.Holds("L00V.!P11B.!P11S.!P00J.!L21K.![25]"));

  uint16_t& flags = rig.record.objects.front().levels.front().wAdsFlags;
  flags = datafiles::kLevelBaseEnd | datafiles::kLevelAlternative;
  EXPECT_TRUE(rig.Holds("P11B.P00J.!S11B"));
  flags |= datafiles::kLevelHasAdditional;
  EXPECT_TRUE(rig.Holds("!P11B.P11S"));

  rig.instance.search.set_aside = rig.instance.search.unmapped_elements = {rig.Code("L21")};
  rig.instance.search.phase = Phase::kTypedown;
  rig.match.usa.premise_range = true;
  EXPECT_TRUE(rig.Holds("!L00V.L31V.L00K.S11T.[25]"));
}

TEST(Rules, HaveEffectsOnlyWhereTheyAreNeeded) {
  ScoringRig rig("ItemConstraints=S111,1,0,5");
  rig.Type("12B Hihg St, Newtwn");
  rig.Score(kHouse);
  {
    const TraceCollector trace(rig.instance.trace, Trace::kDetail);
    EXPECT_TRUE(rig.Holds("(P11M+S111M+P11R+L21Z).!O11M"));
    rig.instance.options.RuleEval = protocol::RuleEvaluation::kLazy;
    EXPECT_TRUE(rig.Holds("(P11M+(S111M.!P11R)).!O11M"));
    EXPECT_EQ(trace.text, "(1+0+1+0).!0(1+<(?.!?)>).!0");
  }
  EXPECT_EQ(rig.match.figures.confidence, 9);
  EXPECT_TRUE(rig.match.letters.empty());
  EXPECT_EQ(LL2FindTag(rig.record, rig.Code("L21"))->wMatchNum, 1);

  rig.instance.options.RuleEval = protocol::RuleEvaluation::kEager;
  EXPECT_TRUE(rig.Holds("P11M+S111M+P11R+L21Z"));
  EXPECT_EQ(rig.match.figures.confidence, 5);
  ASSERT_EQ(rig.match.letters.size(), 1);
  EXPECT_EQ(rig.match.letters[0].letter, 'B');
  EXPECT_EQ(LL2FindTag(rig.record, rig.Code("L21"))->wMatchNum, 0);
}

TEST(Rules, SurviveBytesThatAreNoScript) {
  ScoringRig rig;
  rig.Type("12 High St, Anytown");
  rig.Score(kHouse);
  const SLGScriptContext context = {rig.states, rig.record, rig.match.map};
  EXPECT_TRUE(SLGEvaluateScript(rig.instance, {}, context));
  for (const SLGRuleScript& script :
       {SLGRuleScript{settings::kRuleOpen, settings::kRuleClose}, SLGRuleScript{3, 0, 0},
        SLGRuleScript{settings::kRuleFlagItem, 25}, SLGRuleScript(60000, settings::kRuleOpen)}) {
    EXPECT_FALSE(SLGEvaluateScript(rig.instance, script, context));
  }

  std::mt19937 random(7);
  for (int round = 0; round < 5000; ++round) {
    SLGRuleScript script(random() % 20);
    for (uint8_t& byte : script) {
      byte = static_cast<uint8_t>(random() % 4 == 0 ? 100 + random() % 5 : random() % 36 - 4);
    }
    SLGEvaluateScript(rig.instance, script, context);
  }
}

}  // namespace
}  // namespace matching
