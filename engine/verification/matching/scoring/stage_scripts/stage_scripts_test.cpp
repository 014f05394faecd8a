/*
 * Feeds script texts to the parsers and checks what they choose on the tokens of a typed input.
 * The usual path is to build a TestEngine from a map and a settings fragment, Type an input, call
 * SLGTextPrepareTokens to fill the tokens, and then evaluate by token index from 0. Parsing an
 * expression needs the engine too, because it reads the variables from the settings and writes to
 * the instance's tables.
 */
#include "engine/verification/matching/scoring/stage_scripts/stage_scripts.h"

#include "engine/verification/matching/core/text/term_texts.h"
#include "engine/verification/matching/testing/test_engine.h"

namespace matching {
namespace {

std::string Repeated(std::string_view text, size_t times) {
  std::string all;
  while (times-- > 0) all += text;
  return all;
}

TEST(Stages, OfAllSamplesParseAtEachSearchLevel) {
  using enum protocol::SearchLevel;
  const TestEngine first;
  for (const HKDataMap_t& map : HKSAcquireDataEnvironment()->maps) {
    for (const auto level : {kVeryFast, kFull, kExtensive}) {
      const TestEngine engine(map.name, {}, [&](auto& config) { config.search_level = level; });
      EXPECT_EQ(engine.status, 0) << map.name;
      EXPECT_FALSE(engine.instance.tables.stages.empty()) << map.name;
      if (map.name == "GBR") {
        // The count follows the numeric value of the level, so the values of the enumerators
        // matter: each step up adds one stage to the two at value 0.
        EXPECT_EQ(engine.instance.tables.stages.size(), 2 + static_cast<size_t>(level));
        EXPECT_EQ(engine.instance.tables.place_searches.places, 1);
      }
    }
  }
}

TEST(TokenExpression, ChoosesTokens) {
  // town refers to code, so $town takes two passes: first LO(L($code)), then LO(L(POSTCODE)).
  TestEngine engine("GBR", "[Override.Velmora]\nScriptVar=town:LO(L($code))\n+code:POSTCODE\n");
  engine.Type("Flat 2, 25 High Street, L:Anytown, C:AB1 2CD");
  SLGTextPrepareTokens(engine.instance);
  // Set by hand in place of a search for places. The group's level counts from 0, so PLL2n finds
  // it and PLL3n does not; PLL2e fails because the status holds a hit but no choice.
  engine.Token(2).place_status = PlaceStatus::kPlaceHit;
  engine.Token(2).place_groups = {{datafiles::kPlace, 1, {}}};

  // One digit for each token: Flat 2, 25 High Street, Anytown, AB1 2CD. Anytown has seven
  // characters, so LEN>7 and LEN<7 both leave it out. $SD names no variable and reads as plain SD.
  const std::pair<const char*, const char*> cases[] = {
      {"A", "1111"},          {"", "0000"},
      {"N", "1100"},          {"AND(T, not(PF),B)", "0111"},
      {"OR(SD,U)", "0100"},   {"PREMONLY", "1000"},
      {"LEN>7", "0100"},      {"LEN<7", "1000"},
      {"S11n", "1100"},       {"L00e", "0010"},
      {"C11e", "0001"},       {"$town", "1110"},
      {"RO(R(SD))", "0011"},  {"LO(L(BADPOSTCODE))", "0000"},
      {"ISL(N)", "1000"},     {"ISR(L00n)", "0010"},
      {"PLL2n", "0010"},      {"OR(PLL2e,PLL3n,PLPNRLn)", "0000"},
      {"OR(XYZ,SD)", "0100"}, {"$SD", "0100"},
  };
  for (const auto& [text, expected] : cases) {
    SLGScriptExpr expression;
    ASSERT_EQ(SLGParseScript(engine.instance, text, 0, &expression), 0) << text;
    std::string chosen;
    for (size_t token = 0; token < 4; ++token) {
      chosen += SLGScriptHolds(engine.instance, expression, token) ? '1' : '0';
    }
    EXPECT_EQ(chosen, expected) << text;
  }
}

TEST(TokenExpression, ThatIsBrokenIsRefused) {
  std::string chain = "[Override.Velmora]\nScriptVar=v:A\n";
  // Each variable refers to the one that is a letter shorter, so a name of n letters takes n
  // passes to reach A. The longest has 21 letters, one more than the 20 passes allowed.
  for (size_t i = 1; i <= 20; ++i)
    chain += "+v" + Repeated("v", i) + ":$" + Repeated("v", i) + "\n";
  TestEngine engine("GBR", chain);
  ASSERT_EQ(engine.status, 0);
  SLGScriptExpr expression;
  // In order: no digits, a letter that is no object, a bracket too many, an argument too many, a
  // chain too long, and 102 open operators where 101 are allowed.
  for (const std::string& text :
       {std::string("LEN>"), std::string("PLQ1n"), std::string("A)"), std::string("NOT(A,B)"),
        "$" + Repeated("v", 21), Repeated("NOT(", 102) + "A"}) {
    EXPECT_EQ(SLGParseScript(engine.instance, text, 0, &expression), support::kInvalidScript)
        << text;
  }
}

TEST(TokenExpression, NestedAsDeepAsAllowedEnds) {
  TestEngine engine;
  engine.Type(Repeated("Anytown,", 31) + "Anytown");
  SLGScriptExpr expression;
  // The brackets are never closed, which the parser accepts. Without a bound on the work, 101
  // nested searches over 32 tokens would not end; the evaluation gives up and answers false.
  ASSERT_EQ(SLGParseScript(engine.instance, Repeated("ISR(", 101) + "U", 0, &expression), 0);
  EXPECT_FALSE(SLGScriptHolds(engine.instance, expression, 0));
}

TEST(Stages, TakeOneChangeOfATermEach) {
  TestEngine engine;
  for (uint16_t stage : {0, 1, 2}) {
    ASSERT_EQ(SLGParseTermScript(engine.instance, stage, stage == 0 ? "CS(FW(LW(SD)))" : "A"), 0);
  }
  engine.Type("High Street, Anytown");
  SLGTextPrepareTokens(engine.instance);
  for (uint16_t stage : {0, 1, 2}) SLGTextApplyStageTokenMasks(engine.instance, stage);

  const auto stages_of = [&](TermChange change) {
    return engine.Token(0).change_stages[static_cast<size_t>(change)];
  };
  // Bit n stands for stage n. Stage 0 asks for both word changes but takes only the last word; the
  // first word waits for stage 1. The country rules go along with stage 0 and do not use up its
  // turn.
  EXPECT_EQ(stages_of(TermChange::kCountryRules), 0b001u);
  EXPECT_EQ(stages_of(TermChange::kLastWord), 0b001u);
  EXPECT_EQ(stages_of(TermChange::kFirstWord), 0b010u);
  EXPECT_EQ(engine.Token(0).term_stages, 0b111u);
  EXPECT_EQ(engine.Token(1).term_stages, 0b110u);
}

TEST(Stages, ReadTheirEngine) {
  SLGStageEngine engine;
  ASSERT_EQ(SLGParseEngineScript("BKSi,min:12,sp,bksoneterm", &engine), 0);
  EXPECT_TRUE(engine.immediate && engine.parents && engine.one_term && !engine.consider_all);
  EXPECT_EQ(engine.minimum, 12);
  // The same object is read into again, so this also checks that options of the earlier script do
  // not linger.
  ASSERT_EQ(SLGParseEngineScript("TDSa", &engine), 0);
  EXPECT_EQ(engine.kind, SLGStageEngine::Kind::kTypedown);
  EXPECT_FALSE(engine.immediate || engine.parents);

  for (const char* text : {"tdsa", "TD", "BKSi,min:x", "BKSi,xx", "BKSi,", ""}) {
    EXPECT_EQ(SLGParseEngineScript(text, &engine), support::kInvalidScript) << text;
  }
}

TEST(Stages, ReadTheirFiltersDistancesAndConditions) {
  TestEngine engine("GBR", OneStage("BKSi", "A",
                                    "TermFilters=NF,SD:S10,L01;A:S00;\n"
                                    "EditDistance=POSTCODE:0;DEF:12;LEN>7:2;\n"
                                    "NecessaryTerms=SD;POSTCODE\nTermsNotPresent=PF\n"));
  ASSERT_EQ(engine.status, 0);
  SLGInstance& instance = engine.instance;
  const std::vector<SLGTermFilter>& filters = instance.tables.stages[0].filters;
  ASSERT_EQ(filters.size(), 2u);
  // The first digit counts levels from 1, with 0 for any: S10 gives level 0 and L01 gives
  // kAnyElement.
  EXPECT_EQ(filters[0].selectors, (settings::ElementList{{datafiles::kStreet, 0, 0},
                                                         {datafiles::kPlace, kAnyElement, 0}}));
  EXPECT_EQ(filters[1].selectors.size(), 2u);
  EXPECT_FALSE(instance.tables.filter_by_own_items);
  EXPECT_EQ(SLGParseFilterScript(instance, 0, "A:N00;"), support::kInvalidScript);

  engine.Type("High Street, Anytown, C:AB1 2CD");
  SLGTextPrepareTokens(instance);
  // High Street has eleven characters and gets the 2 of LEN>7, although DEF stands before it in
  // the text: DEF serves only tokens that no other entry fits, such as Anytown with seven.
  EXPECT_EQ(SLGStageEditDistance(instance, 0, 0), 2);
  EXPECT_EQ(SLGStageEditDistance(instance, 0, 1), 12);
  EXPECT_EQ(SLGStageEditDistance(instance, 0, 2), 0);
  EXPECT_TRUE(SLGStageConditionsHold(instance, 0));
  // The first input lacks the necessary postcode; the second has Flat, a premise word, which must
  // not be present.
  for (const char* input : {"High Street, Anytown", "Flat 2, High Street, C:AB1 2CD"}) {
    engine.Type(input);
    EXPECT_FALSE(SLGStageConditionsHold(instance, 0)) << input;
  }
}

}  // namespace
}  // namespace matching
