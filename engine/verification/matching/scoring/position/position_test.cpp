/*
 * Scores typed inputs against small records written as text, and checks points, counts, maps and
 * trace lines. A ScoringRig carries the state: its settings are given when it is made, Type sets
 * the input, and Score fills the match that calls such as SLGScoreUnmatchedInput then read, so
 * Type and Score have to come first. Tables of cases make a fresh rig for each case, while the
 * last test uses its rigs again and again to show that nothing is carried over.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/matching/scoring/position/element_match.h"
#include "engine/verification/matching/scoring/position/element_order.h"
#include "engine/verification/matching/scoring/position/leftovers.h"
#include "engine/verification/matching/scoring/position/tag_merge.h"
#include "engine/verification/matching/testing/scoring_rig.h"

namespace matching {
namespace {

// Semicolons part the elements, ^ the sub-items of a name and a backslash the names of an element.
// So the town has two names, and the street has one name of two sub-items.
constexpr char kTwelve[] = "P11:12; C11:AB1 2CD; S11:High^Street; L21:Anytown\\Newtown";

TEST(PositionScore, AddsAHundredForEachElement) {
  ScoringRig rig;
  rig.Type("12 High St, Anytown, C:AB1 2CD");
  EXPECT_EQ(rig.Score(kTwelve), 400);
  const Figures& figures = rig.match.figures;
  for (const ClassScore* points :
       {&figures.premise, &figures.street, &figures.place, &figures.postcode}) {
    EXPECT_EQ(points->total, 100);
  }
  EXPECT_EQ(figures.place.Cell(1, 0), 100);
  EXPECT_EQ(figures.input_coverage, 1 + 5 + 7 + 6);
  EXPECT_EQ(figures.exact_mappings, 5);
  EXPECT_EQ(figures.mismatches, 0);
  EXPECT_EQ(rig.Mapped(), "P11=12 S111=High S112=St L21=Anytown C11=AB1 2CD");

  // A record reached through its postcode earns nothing for it, hence 300, though the postcode
  // still maps. As this stays set, the last score is 300 - 90 = 210 for a record that is no
  // address.
  rig.scoring.lead_object = datafiles::kPostcode;
  EXPECT_EQ(rig.Score(kTwelve), 300);
  EXPECT_TRUE(rig.Holds("C11E"));
  rig.scoring.leaf = false;
  EXPECT_EQ(rig.Score(kTwelve), 210);
}

TEST(PositionScore, ChargesForWhatWasNotTyped) {
  // The scores are class points less 90 for an unmatched premise. "13 High St, Anytown" has 100 +
  // 100 - 90 = 110, while "13" alone stops at 0. "High Road" earns 70 for the street and "Hihg St"
  // 80. In "12 Other St, Anytown" the number matches but is withheld with its street, which leaves
  // the town's 100.
  const struct {
    const char* typed;
    int score, mismatches;
    const char* settings = "";
    const char* record = kTwelve;
  } cases[] = {
      {"13 High St, Anytown", 110, 1},
      {"13 High St, Anytown", 200, 1, "PremMismatchDontHitScore=P11"},
      {"13, Anytown", 10, 2},
      {"13", 0, 3},
      {"12 High Road, Anytown", 270, 0},
      {"12 Hihg St, Anytown", 280, 0},
      {"12 High St, Newtown", 300, 0},
      {"12 High St", 200, 1},
      {"12 High St", 200, 0, "GenericDontMismatch=L21"},
      {"12 High St", 200, 0, "GenericDontMismatch=L21:S11"},
      {"12 High St", 200, 1, "GenericDontMismatch=L21:C11"},
      {"12 High St, Anytown", 200, 1, "DontScore=L21"},
      // The number counts only in its street, or with an exact postcode that has only one.
      {"12 Other St, Anytown", 100, 1},
      {"12 Other St, Anytown", 100, 2, "GenericMismatchLevel=2"},
      {"12, Anytown, C:AB1 2CD", 200, 1},
      {"12, Anytown, C:AB1 2CD", 300, 1, "HighResPostcode=Yes"},
      {"Broadway", 100, 0, "", "S11:Broadway\\High^Street"},
      {"High St", 10, 1, "", "O11:Zzz; S11:High^Street"},
      {"12 High St", 200, 1, "", "O11:Zzz; P11:12; S11:High^Street"},
      {"12 High St", 10, 1, "", "P11:12A; S11:High^Street"},
      {"12 High St", 110, 0, "ScoreNumMatchAlways=P11", "P11:12A; S11:High^Street"},
      {"High St", 130, 0, "ScoreMissingBonus=P11,30", "S11:High^Street"},
      {"High Road", 70, 0, "ScoreStrictSubitemAlias=S11", "S11:High^Street\\Mill^Road"},
      {"High Road", 100, 0, "ScoreStrictSubitemAlias=S11", "S11:High^Street\\High^Road"},
      {"Anytown, 12 High St", 200, 1, "ScoreRestrictPos=L21,S11,Right,No,No,0"},
      {"Anytown", 100, 0, "", "L21:Anytown; L61:Beyond"},
  };
  for (const auto& c : cases) {
    ScoringRig rig(c.settings);
    rig.Type(c.typed);
    EXPECT_EQ(rig.Score(c.record), c.score) << c.typed << ", " << c.settings;
    EXPECT_EQ(rig.match.figures.mismatches, c.mismatches) << c.typed << ", " << c.settings;
  }
}

TEST(PositionScore, TrustsATypedNumberWhereTheDataHasNone) {
  ScoringRig rig;
  rig.instance.options.premise_can_be_unknown = true;
  rig.instance.search.premise_stack_has_digit = true;
  rig.Type("13 High St");
  // The street earns 100, and the typed number another 100 as the record has no premise. With
  // number 12 in the record there is no bonus, but no charge of 90 either.
  EXPECT_EQ(rig.Score("S11:High^Street"), 200);
  EXPECT_EQ(rig.Score("P11:12; S11:High^Street"), 100);
}

TEST(PositionScore, LetsTheSettingsChooseBetweenMatches) {
  const struct {
    const char *record, *typed, *settings;
    // The index of the part of the input, split at the comma, that the town matched, or -1 if it
    // matched none.
    int token_without, token_with;  // of the town
  } cases[] = {
      {"S11:High^Street; L21:Anytown", "Anytwon High St, Anytwon",
       "DuplicateResolutionByContext=L21,10", 1, 0},
      {"L31:Anytown; L21:Anytwon", "Anytown", "ScorePreferredOrder=L21,L31,0", -1, 0},
      {"L31:Anytown; L21:Anytwon", "Anytown", "ScorePreferredOrder=L21,L31,5", -1, -1},
      {"L21:Anytown", "Anytwon, Anytwon", "ScoreSortReverse=L21,L21", 1, 0},
  };
  // Running each case without and with its setting shows what the setting changes. In the second
  // and third the record's town is misspelled and its rival is exact. A percentage of 0 lets the
  // town win at any distance; at 5 it is too far behind, so the result stays -1.
  for (const auto& c : cases) {
    auto token_of_town = [&](const char* settings) {
      ScoringRig rig(settings);
      rig.Type(c.typed);
      rig.Score(c.record);
      const SLGMapEntry* town = FindEntry(rig.match.map, ScoringRig::Code("L21"));
      return town != nullptr ? town->token : -1;
    };
    EXPECT_EQ(token_of_town(""), c.token_without) << c.settings;
    EXPECT_EQ(token_of_town(c.settings), c.token_with) << c.settings;
  }
}

TEST(PositionScore, GivesAnAmericanStreetOneName) {
  ScoringRig rig("ScoreWeighting=S11:100(10,60,20,10)", DataSetKind::kUsa);
  rig.Type("Main Road");
  rig.Score("S11:N^Main^Street\\^Main^Road");
  // Names are numbered from 0. Main is in both names but Road only in the second, so that is the
  // one name that holds all that was matched.
  EXPECT_EQ(LL2FindTag(rig.record, ScoringRig::Code("S11"))->wMatchNum, 1);
  EXPECT_EQ(rig.match.figures.street.total, 100);
  EXPECT_TRUE(rig.Holds("S11A.S111O"));
}

TEST(PositionScore, WithdrawsTheNumberInAWrongFrenchStreet) {
  ScoringRig rig("", DataSetKind::kFrx);
  rig.Type("12 Autre, Anytown");
  // The town's 100 is left. The French rules withdraw the number's counts as well as its points,
  // so the coverage below is the 7 of Anytown alone.
  EXPECT_EQ(rig.Score(kTwelve), 100);
  EXPECT_EQ(rig.match.figures.premise.total, 0);
  EXPECT_EQ(rig.match.figures.input_coverage, 7);
}

TEST(PositionScore, CountsAFrenchDepartmentOnlyInPlaceOfThePostcode) {
  constexpr char kRecord[] = "C11:96100; L21:Villexemple; L11:Dept";
  ScoringRig rig("", DataSetKind::kFrx);
  rig.Type("Villexemple, Dept");
  // The town gives 100 and the department 50. With the postcode typed, as below, the sum is 100 +
  // 100 and the department adds nothing.
  EXPECT_EQ(rig.Score(kRecord), 150);
  rig.Type("C:96100, Villexemple, Dept");
  EXPECT_EQ(rig.Score(kRecord), 200);
}

TEST(Leftovers, RaiseFlagsAndADeficit) {
  using F = MatchFlags;
  // Words that matched despite spelling mistakes count as used and cost nothing, whereas one
  // letter too many, as in 12B, costs 30.
  const struct {
    const char* typed;
    uint32_t flags;
    int deficit;
    const char* settings = "";
  } cases[] = {
      {"12 High St, Anytown, C:AB1 2CD", 0, 0},
      {"12 Hihg Stret., Anytwon, C:ZZ9 9ZZ", 0, 0},
      {"12 High St", F::kNoPlace, 10},
      {"Qqq", F::kPremiseOutOfOrder, 20},
      {"12 High St, Anytown, Qqq", F::kUnusedText, 20},
      {"12 High Road, Anytown", F::kUnusedText, 30},
      {"12B High St, Anytown", F::kUnusedText, 30},
      {"12 Bbb High St, Anytown", F::kUnusedText | F::kPremiseSuffix, 50},
      {"12, 7 High St, Anytown", F::kUnusedText | F::kInnerNumber | F::kPremiseSuffix, 70},
      {"Flat 7, 12 High St, Anytown", F::kUnusedText | F::kLeadingNumber | F::kTextBeforePremise,
       40},
      {"7/12 High St, Anytown", F::kUnusedText | F::kLeadingNumber, 50},
      {"High St 12, Anytown", 0, 0},
      {"High St Qq 12, Anytown", F::kUnusedText | F::kPremiseSuffix | F::kPremiseOutOfOrder, 70,
       "[Override.VelmoraShared]\nNumberAssociation=P"},
  };
  for (const auto& c : cases) {
    ScoringRig rig(c.settings);
    rig.Type(c.typed);
    rig.Score(kTwelve);
    if (*c.settings != '\0')
      rig.instance.options.batch_order = {{rig.Code("L21")}, {rig.Code("P11")}};
    EXPECT_EQ(SLGScoreUnmatchedInput(rig.instance, rig.record, rig.match), c.deficit) << c.typed;
    EXPECT_EQ(rig.match.match_flags, c.flags) << c.typed;
    // The comparison yields 1 or 0: one letter is kept for 12B and none in the other cases.
    EXPECT_EQ(rig.match.letters.size(), std::string_view(c.typed).starts_with("12B")) << c.typed;
  }
}

TEST(ElementOrder, CountsWhatWasTypedTooLate) {
  ScoringRig rig;
  rig.Type("C:AB1 2CD, Rose House, Flat 2, Anytown, High St");
  rig.Score("P21:Flat^2; P12:Rose House; C11:AB1 2CD; S11:High^Street; L21:Anytown");
  uint32_t flags = 0;
  EXPECT_EQ(SLGMapCountOutOfOrder(rig.instance, rig.match.map, flags).charged, 2);
  EXPECT_EQ(flags, MatchFlags::kOutOfOrder);

  // Flat 2 typed after Rose House was one of the two charges. This rule for the word FLAT excuses
  // it, which moves one from charged to overrides.
  rig.instance.options.element_words = {{rig.Code("P12"), rig.Code("P21"), false, "FLAT"}};
  const OutOfOrder excused = SLGMapCountOutOfOrder(rig.instance, rig.match.map, flags);
  EXPECT_EQ(excused.charged, 1);
  EXPECT_EQ(excused.overrides, 1);
}

TEST(ElementMatch, ComparesTheWholeInputForAnElement) {
  ScoringRig rig;
  rig.Type("12 Hihg St, StJohns");
  rig.Score("P11:12; S11:High^Street; L31:Qqq; L21:St Johns");
  auto ask = [&](const char* element, uint16_t tolerance) {
    return SLGMatchDataElementPlain(rig.instance, rig.record, rig.match.map, rig.Code(element),
                                    tolerance);
  };
  EXPECT_TRUE(ask("L21", 0).matched);
  EXPECT_TRUE(ask("L00", 0).matched);
  EXPECT_TRUE(ask("L31", 0).Unmatched());
  // The two swapped letters in Hihg need a tolerance of 2.
  EXPECT_TRUE(ask("S111", 1).Unmatched());
  EXPECT_TRUE(ask("S111", 2).matched);
  // The record has no O11, so no tolerance helps; L31 above is in the record but was not typed.
  EXPECT_FALSE(ask("O11", 9).found);
  EXPECT_TRUE(SLGTextElementEqualsInput(rig.instance, rig.record, rig.match.map, rig.Code("L21")));

  auto common = std::make_shared<DDFCommonRecord>();
  // The last numbers 1, 2 and 4 can be told apart in the result. L31 is in the record but
  // unmatched and gives its 2; L21 matched and O11 is absent, so neither adds anything.
  common->elementRules = {
      {rig.Code("L21"), 0, 1}, {rig.Code("L31"), 0, 2}, {rig.Code("O11"), 0, 4}};
  rig.instance.tables.common = common;
  EXPECT_EQ(SLGCheckElementRules(rig.instance, rig.record, rig.match.map), 2);
}

TEST(TagMerge, BooksAMatchToItsSourceAndRestoresEveryTarget) {
  ScoringRig rig("ScoreCombinedTags=L21=L21,L22\n+L31=L31,L32\nDontScore=L22,L32");
  rig.Type("Zzz");
  LL2Data record = datafiles::TestRecord("L31:Aaa; L32:Bbb; L21:Ccc; L22:Ddd\\Zzz");
  {
    // L22 may not score by itself, so Zzz can match only through the merged L21. The end of the
    // block destroys this object, which moves the match back to L22 and restores the tags that the
    // checks below read.
    const MergedTags merged(rig.instance.Settings(), record, rig.match.map);
    ASSERT_EQ(SLGScorePosition(rig.instance, record, rig.match, rig.states, rig.scoring), 0);
    EXPECT_EQ(rig.Mapped(), "L21=Zzz");
  }
  EXPECT_EQ(rig.Mapped(), "L22=Zzz");
  EXPECT_EQ(LL2FindTag(record, rig.Code("L22"))->wMatchNum, 1);
  EXPECT_EQ(LL2FindTag(record, rig.Code("L21"))->sTagData, "Ccc");
  EXPECT_EQ(LL2FindTag(record, rig.Code("L31"))->sTagData, "Aaa");
}

TEST(PositionScore, IsExplainedByTheTrace) {
  ScoringRig rig;
  rig.Type("13 Hihg St, Anytown");
  const TraceCollector trace(rig.instance.trace, Trace::kDetail);
  rig.Score(kTwelve);
  // Street 80 and town 100, less 90 for the wrong number, make the 90 of the last line.
  for (const char* line :
       {" 3 0 0 0 High^Street          0(  0)[ 0-0 / 0-0 ]    2( 72)[ 0-3 / 3-5 ]",
        "Anytown\\Newtown                          (6,1,0): Exact match",
        "Scores |      0 |       0 |       0 |      80 |    100 |",
        "Deficit for premise mismatches: 90\n\nTotal Score = 90\n"}) {
    EXPECT_THAT(trace.text, testing::HasSubstr(line));
  }
}

// Words that invite every kind of conflict, shuffled into records and inputs.
TEST(PositionScore, DependsNeitherOnTheTraceNorOnEarlierRecords) {
  constexpr const char* kWords[] = {"2",    "12",   "2-4", "2A", "A",   "St",  "Street", "Stret",
                                    "Flat", "Mill", "Hil", "-",  "C/O", "1/2", "",       "Ely"};
  constexpr char kSettings[] =
      "CheckSubItemOrder=S11\nScoreSkipChars=-\nScoreSkipWords=O11\nScoreInputAbbreviations=O11\n"
      "ScorePAFAbbreviations=P12\nScoreStrictSubitemAlias=S11\nRangeMatching=SubItemIntoInput";
  constexpr char kOtherSettings[] =
      "Equivalences=[8192],!1,#,FLAT #\n+[8192],# MILL\n+*,ST+,+ELY,2\nEquivalenceRuleCount=1\n"
      "EquivalenceRule1=OLT_EXCLUSIVE\n+P11 1\nTokenScore=Left\nScoreCombined=P\n"
      "WeightConflictsMinLen=1\nScoreNumMatchAlways=P11\nScoreSkipCareOf=O11\n"
      "CumulateScore=O11:0,10,M\nScoreRestrictPos=P11,S11,Left,No,Yes,0\nScoreContinue=L21\n"
      "ScorePreferredOrder=L21,S11,0\nDuplicateResolutionByContext=L21,10\n"
      "ScoreCountMappedChars=P12\nNonNumericPremNum=P12\nRangeMatching=EndPoints";
  // The seed is fixed, so each run draws the same sequence of numbers and a failure can be
  // repeated.
  std::mt19937 random(11);
  auto text = [&](std::string_view joints) {
    std::string words = kWords[random() % std::size(kWords)];
    while (random() % 3 != 0 && words.size() < 60) {
      (words += joints[random() % joints.size()]) += kWords[random() % std::size(kWords)];
    }
    return words;
  };

  for (DataSetKind kind : {DataSetKind::kGbr, DataSetKind::kUsa, DataSetKind::kCan,
                           DataSetKind::kFrx, DataSetKind::kIrl, DataSetKind::kAus}) {
    // Two rigs for each of the two settings, kept for all 600 rounds, so that what one record
    // leaves behind meets the next. Even rounds take the first pair and odd rounds the second.
    ScoringRig rigs[][2] = {{ScoringRig(kSettings, kind), ScoringRig(kSettings, kind)},
                            {ScoringRig(kOtherSettings, kind), ScoringRig(kOtherSettings, kind)}};
    for (int round = 0; round < 600; ++round) {
      auto& [busy, traced] = rigs[round % 2];
      const std::string typed = text("  ,") + "," + text("  ,");
      LL2Data record =
          datafiles::TestRecord("O11:" + text(" ") + ";P12:" + text(" ^") + ";P11:" + text(" ") +
                                ";S11:" + text(" ^\\") + ";L21:" + text(" \\"));
      datafiles::AddTestRange(record, busy.Code("P21"), 1, 1, 4, "Flat\x11\x07");
      auto outcome = [&](ScoringRig& rig) {
        // Scored first in a statement of its own, because the other values read the match and the
        // arguments of one call have no fixed order.
        const int score = rig.Score(record);
        const bool holds = rig.Holds("P11M+S11Z+P11R+S11E+S11I+S11L+L21D+S11W");
        return std::tuple(score, holds, SLGScoreUnmatchedInput(rig.instance, rig.record, rig.match),
                          rig.Mapped(), rig.match.letters.size(), rig.match.figures.confidence);
      };
      busy.Type(typed);
      // This result is dropped. The expected one comes from scoring the same input again, so that
      // leftovers of the first pass would show up.
      outcome(busy);
      const auto expected = outcome(busy);

      const TraceCollector trace(traced.instance.trace, Trace::kDetail);
      traced.Type(typed);
      ASSERT_EQ(outcome(traced), expected) << trace.text;
    }
  }
}

}  // namespace
}  // namespace matching
