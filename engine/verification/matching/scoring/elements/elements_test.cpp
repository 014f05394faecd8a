/*
 * Runs typed input and small test records through a ScoringRig and checks the outcome at several
 * depths: the score of a single cell, the member chosen from a range, the characters each element
 * ends up with, and what is kept between calls. Most tests are tables of cases, and each case
 * builds its own rig so that no retained score or setting reaches the next. The last two tests use
 * one rig for several calls on purpose, to see what an earlier call leaves behind. In the records
 * a caret separates the sub-items of a text.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/verification/matching/testing/scoring_rig.h"

namespace matching {
namespace {

// The best score of any cell, also of one that is not used.
int BestCell(const ScoringRig& rig) {
  // Relies on the sorting, which puts the best cell in front. With several objects in a record
  // LiftByPrecedence may put a lower score there, so this suits records of one element.
  const auto& order = rig.instance.scratch.matrix.order;
  return order.empty() ? 0 : order.front()->score;
}

// The element is a code and its text, as in S11:High. The settings are added after the thresholds
// that all cases share.
struct ValueCase {
  const char *element, *typed;
  int score;
  const char* settings = "";
  DataSetKind kind = DataSetKind::kGbr;
};

void ExpectCellScores(std::initializer_list<ValueCase> cases) {
  for (const ValueCase& c : cases) {
    // No threshold spares an alignment, so that every score can be seen.
    ScoringRig rig(
        "ScoreThreshold1=P:1;95\n+S:1;95\n+L:1;95\n+O:1;95\n+C:1;100\n" + std::string(c.settings),
        c.kind);
    // On for every case, so that two rows differ only by their own texts, settings and data set.
    rig.instance.options.SpecialOrgMatching = true;
    rig.Type(c.typed);
    rig.Score(c.element);
    EXPECT_EQ(BestCell(rig), c.score) << c.element << " in " << c.typed << ", " << c.settings;
  }
}

// The score falls with each unit that is missing or out of place. Hill for Mill has three of four
// letters and gets 75, and Cd Ab for Ab Cd gets 50, since only one of the two words can be found
// in order. Numbers are stricter: 12 is not found inside 112. St stands for Street as well as for
// Saint, yet Street and Saint do not match each other.
TEST(ValueScore, IsTheShareOfUnitsFoundInOrder) {
  // Characters beyond ASCII are written as single bytes in hex. Such an escape takes in every hex
  // digit that follows it, so a new case with a letter from a to f right after one needs a split
  // literal.
  ExpectCellScores({
      {"S11:High", "12 high st", 100},
      {"S11:High", "12 Hihg St", 72},
      {"S11:Mill", "Hill", 75},
      {"S11:Hill", "Hil Lane", 75},
      {"S11:Hill", "Hiill", 97},
      {"S11:Howard", "Howadr Road", 81},
      {"L31:North Hero", "Notrh Hero", 100, "Equivalences=NORTH,N", DataSetKind::kUsa},
      {"S11:St Mary's", "St Marys Street", 100},
      {"S11:St Marys", "St Mary's Street", 100},
      {"S11:C\x9Cur", "Coeur", 100},
      {"S11:\xC6r\xF8", "Aero", 100},
      {"L21:Anytown", "Anytwon", 84},
      {"L21:Anytown", "Any town", 100},
      {"L21:Ab Cd", "Cd Ab", 50},
      {"L21:Parkstreet", "Park Street", 100},
      {"S11:Street", "St", 100},
      {"S11:Saint", "St", 100},
      {"S11:Street", "Saint", 0},
      {"S11:Street", "Stret", 90},
      {"S11:Street", "Stx", 0},
      {"S11:Lane", "Lnae", 90},
      {"S11:A Road", "Road", 66},
      {"L21:A Road", "Road", 50},
      {"P12:Rose Cottage", "Rose", 70},
      {"P11:12", "112", 0},
      {"P11:12A", "12 a", 100},
      {"P11:12A", "12", 50},
      {"P11:12", "12-16", 100},
      {"P11:14", "12 & 16", 90},
      {"P11:12-16", "12 - 16", 100},
      {"P11:12-14", "10-16", 90},
      {"P11:A", "Flat", 0},
      {"P11:104", "Apt 104", 0},
      {"P11:3", "U3", 0},
      {"P11:16", "2-4/16", 100},
      {"P11:4", "2-4/16", 0},
      {"S11:Street", "1st", 0},
      {"C11:AB1 2CD", "C:AB1 2CE", 83},
      {"B11:77", "B:7 7", 100},
      {"B11:77", "B:77A", 0},
  });
}

// Many rows come in pairs with the same texts, so that the setting alone explains the difference.
// A name behind a backslash counts without any setting, while one behind a slash scores 0 until
// ScorePrivateAliases lists the element, and then gets the weight given there, such as 90. Two
// different forms of a "*" line get 90, the same form 100. For Ely in Elyborough, raising only the
// last number of PAFCoverageDowngrade from 10 to 40 turns 33 into 0.
TEST(ValueScore, FollowsTheSettings) {
  ExpectCellScores({
      {"L21:Stoke-on-Sea", "Stoke on Sea", 83},
      {"L21:Stoke-on-Sea", "Stoke on Sea", 100, "ScoreSkipChars=-"},
      {"L21:Anytown\\Newport", "Newport", 100},
      {"L21:Anytown\\Qq", "Qq", 80, "ScorePublicAliasesEx=L21,80"},
      {"L21:Anytown/Qq", "Qq", 0},
      {"L21:Anytown/Qq", "Qq", 90, "ScorePrivateAliases=L21,90"},
      {"P12:Hall", "House", 90, "Equivalences=*,HALL,HOUSE"},
      {"P12:Hall", "Hall", 100, "Equivalences=*,HALL,HOUSE"},
      {"P11:A", "Ash", 100},
      {"P11:A", "Ash", 0, "ScoreStrictSingleEquivs=P11,2"},
      {"S11:Mill", "Hill", 0, "SmallStringThreshold=4"},
      {"S11:Mill", "Hill", 75, "SmallStringThreshold=4\nSmallStringExact=S11"},
      {"O11:Abcde", "Abcde", 0, "DontScoreLongStrings=O11,4"},
      {"L21:Ely", "Elyborough", 33, "PAFCoverageDowngrade=L21,50,100,10"},
      {"L21:Ely", "Elyborough", 0, "PAFCoverageDowngrade=L21,50,100,40"},
      {"O11:J B Co", "Jonathan Bartholomew Co", 100, "ScorePAFAbbreviations=O11"},
      {"O11:Sample Water Board", "SWB", 100, "ScoreInputAbbreviations=O11"},
      {"O11:Sample Water Board", "Sample Board", 100, "ScoreSkipWords=O11"},
      {"O11:Jones and Smith", "O:Smith Jones", 100, "ScoreOrgSpecial=O11"},
      {"P12:33", "Flat 33", 100, "Equivalences=#,FLAT #"},
      {"P12:33", "Flat 33", 0,
       "Equivalences=!1,#,FLAT #\nEquivalenceRuleCount=1\nEquivalenceRule1=OLT\n+P12 1"},
      {"N11:Smith", "N:Smyth", 0},
      {"N21:Ann", "N:Annabel", 61},
      {"N22:M", "N:M", 98},
      {"P21:Apt 5", "# 5", 100, "Equivalences=APT #", DataSetKind::kUsa},
      {"P21:Apt 5", "5", 0, "Equivalences=APT #", DataSetKind::kUsa},
  });
}

// A short value must not match the mere beginning of a longer word: N gets nothing from Nile, but
// 100 once N is typed as a word of its own. Qqq is never typed, so in the last two rows the best
// cell can only be that of N.
TEST(ValueScore, DistrustsShortValuesInSomeCountries) {
  ExpectCellScores({
      {"S11:N", "Nile", 0},
      {"S11:N", "Nile", 0, "", DataSetKind::kCan},
      {"S11:N", "Nile N", 100, "", DataSetKind::kCan},
      {"S11:Rue", "Ruelle", 0, "", DataSetKind::kFrx},
      {"S11:N^Qqq", "104 Nain", 0, "", DataSetKind::kUsa},
      {"S11:N^Qqq", "104 N Main", 100, "", DataSetKind::kUsa},
  });
}

// The range holds the even numbers from 2 to 20, so 13 and 22 find no member. Of 4, 6 and 8 the 6
// is chosen, as it stands right before the street.
TEST(RangeScore, ChoosesTheMemberThatWasTyped) {
  const struct {
    const char *typed, *member;
    uint32_t type = 0;
    // Goes to ranges_expanded. It changes the member for the same input: 12B gives 12 when set and
    // 12B when not.
    bool expanded = true;
  } cases[] = {{"12 High St", "12"},
               {"13 High St", ""},
               {"22 High St", ""},
               {"Flat 4, 6 High St, 8", "6"},
               {"18-24 High St", "18"},
               {"12B High St", "12"},
               {"12B High St", "12B", 0, false},
               {"12 1/2 High St", "12 1/2", 0, false},
               {"2 High St", "", LL2Range::kHasSuffixes},
               {"2a High St", "2A", LL2Range::kHasSuffixes},
               {"4b High St", "4", LL2Range::kHasSuffixes},
               {"2b High St", "2B", LL2Range::kHasSuffixes, false},
               {"2 High St", "", LL2Range::kHasSuffixes, false},
               {"20 1/2 High St", "20 1/2", LL2Range::kHasFractions},
               {"20 3/5 High St", "", LL2Range::kHasFractions, false},
               {"20 1/3 High St", "20 1/3", LL2Range::kHasFractions, false}};
  for (const auto& c : cases) {
    LL2Data record = datafiles::TestRecord("S11:High^Street");
    // The reference points into the record, so the range has to be completed before the record is
    // scored.
    LL2Range& range = datafiles::AddTestRange(record, ScoringRig::Code("P11"), 2, 2, 10).range;
    range.dwType = c.type;
    // The suffix and the fraction are set in every case, also where dwType is 0, so it is dwType
    // that tells the kinds of range apart. With kHasSuffixes the range starts at 2A, and a plain 2
    // is no member.
    range.items[0].psStartSuffix = "A";
    range.items[0].wEndNumerator = 1;
    range.items[0].wEndDenominator = 2;
    ScoringRig rig;
    rig.instance.options.ranges_expanded = c.expanded;
    rig.Type(c.typed);
    rig.Score(record);
    // The choice is read from the rig's record and not from the local one.
    EXPECT_EQ(LL2GetRangeOfData(rig.record)->items[0].psMatch, c.member) << c.typed;
    // A range counts as dropped exactly when no member was found.
    EXPECT_EQ(rig.scoring.dropped_ranges != 0, *c.member == '\0') << c.typed;
  }
}

// With its flat found, a record of three texts reaches 300, or 100 for each. Without it the score
// is 140 and not 200, so a flat that does not fit costs more than its own share.
TEST(RangeScore, FillsTheTemplateOfFlats) {
  const struct {
    const char *typed, *member;
    int score;
    bool letters = false;
  } cases[] = {{"Flat 2, 25 High St", "2", 300},
               {"Apt 2 25 High St", "2", 300},
               {"Flat 9, 25 High St", "", 140},
               {"Flat 3, 25 High St", "", 140, true},
               {"Flat c, 25 High St", "C", 300, true}};
  for (const auto& c : cases) {
    LL2Data record = datafiles::TestRecord("P11:25; S11:High^Street");
    // The flats run from 1 to 4 or from A to D. The start 'A' reaches the call as a plain number,
    // so bIsNumeric has to say that letters are meant. Then c finds C, but 3 finds nothing
    // although C is the third.
    datafiles::AddTestRange(record, ScoringRig::Code("P21"), c.letters ? 'A' : 1, 1, 4,
                            "Flat\x11\x07")
        .range.items[0]
        .bIsNumeric = !c.letters;
    ScoringRig rig;
    rig.Type(c.typed);
    EXPECT_EQ(rig.Score(record), c.score) << c.typed;
    EXPECT_EQ(LL2GetRangeOfData(rig.record)->items[0].psMatch, c.member) << c.typed;
    // The element counts as held only if a member filled the template.
    EXPECT_EQ(rig.Holds("P21M"), *c.member != '\0') << c.typed;
  }
}

// Characters can go to one element only. In "Ely Road, Ely" the street and the town each get their
// own Ely, but in "Ely Road" the town goes without. A premise called Ely beats a town of that name
// until ConflictOverrides turns the pair round. The expected string shows the characters as typed,
// such as St for Street, with the number of the sub-item after the code.
TEST(Conflicts, GiveEachElementItsOwnPlace) {
  const struct {
    const char *record, *typed, *mapped;
    const char* settings = "";
  } cases[] = {
      {"S11:Church^Lane; L31:Church End", "Church Lane, Church End",
       "S111=Church S112=Lane L31=Church End"},
      {"S11:Ely^Road; L21:Ely", "Ely Road, Ely", "S111=Ely S112=Road L21=Ely"},
      {"S11:Ely^Road; L21:Ely", "Ely Road Ely", "S111=Ely S112=Road L21=Ely"},
      {"S11:Ely^Road; L21:Ely", "Ely Road", "S111=Ely S112=Road"},
      {"P12:Mill House; S11:Mill^Lane", "Mill House, Mill Lane",
       "P12=Mill House S111=Mill S112=Lane"},
      {"P21:Flat^2; P11:2; S11:High^Street", "Flat 2, 2 High St",
       "P211=Flat P212=2 P11=2 S111=High S112=St"},
      {"P21:Flat^2; P11:2; S11:High^Street", "Flat 2 2 High St",
       "P211=Flat P212=2 P11=2 S111=High S112=St"},
      {"P21:Flat^2; P11:2; S11:High^Street", "2 High St", "P11=2 S111=High S112=St"},
      {"P11:12A; S11:Albert^Road", "12 Albert Road", "S111=Albert S112=Road"},
      {"S11:Saint Mary^Street", "St Mary St", "S111=St Mary S112=St"},
      {"S11:Mary^Street", "St Mary Street", "S111=Mary S112=Street", "CheckSubItemOrder=S11"},
      {"S11:St Mary^Street", "St Mray Street", "S111=St Mray S112=Street", "CheckSubItemOrder=S11"},
      {"S11:High^Street", "Street High", "S111=High", "CheckSubItemOrder=S11"},
      {"S11:High^Street", "High Street, Bond Street", "S111=High S112=Street"},
      {"S11:Ely; L31:Ely", "12 Ely", "S11=Ely", "ConflictOverrides=H,L31,S11"},
      {"S11:Ely; L31:Ely", "12A, Ely", "S11=Ely", "ConflictOverrides=H,L31,S11"},
      {"S11:Ely^Road; L31:Ely", "12 Ely", "L31=Ely", "ConflictOverrides=H,L31,S11"},
      {"P12:Ely; L21:Ely", "Ely", "P12=Ely"},
      {"P12:Ely; L21:Ely", "Ely", "L21=Ely", "ConflictOverrides=H,L21,P12"},
      {"O11:Smith, Jones", "Smith, Jones", "O11=Jones", "CumulateScore=O11:0,10,M"},
  };
  for (const auto& c : cases) {
    // The usual thresholds apply here, unlike in ExpectCellScores. So 12 typed for 12A, which is
    // worth 50 there, is not mapped at all.
    ScoringRig rig(c.settings);
    rig.Type(c.typed);
    rig.Score(c.record);
    EXPECT_EQ(rig.Mapped(), c.mapped) << c.typed << ", " << c.settings;
  }
}

TEST(ElementScore, EndsWhenARecordHasTooManyTexts) {
  LL2Data record;
  // Each sub-item takes a row of the matrix, so 60 texts of five make 300 rows. Quotient and
  // remainder give every text a code of its own.
  for (uint16_t element = 0; element < 60; ++element) {
    const DDFElementCode code = {datafiles::kPlace, static_cast<uint16_t>(element / kScoredTags),
                                 static_cast<uint16_t>(element % kScoredTags)};
    UFAddElement(record, code, datafiles::TestText("a^b^c^d^e"));
  }
  ScoringRig rig;
  rig.Type("Anytown");
  // Calls the function itself, because the error code is what matters here.
  EXPECT_EQ(SLGScorePosition(rig.instance, record, rig.match, rig.states, rig.scoring),
            kOutOfMemory);
  // The rows left by the failed call must not disturb the next record on the same instance.
  EXPECT_EQ(rig.Score("L21:Anytown"), 100);
}

// A kept score may be used again only if everything it depends on is the same. Each step below
// changes one such thing, and a wrongly reused 100 would show at once.
TEST(ElementScore, KeepsNoScoreForAnotherElementOrSearch) {
  ScoringRig rig("ScorePrivateAliases=L21");
  rig.Type("Qq");
  EXPECT_EQ(rig.Score("L21:Anytown/Qq"), 100);
  // The second call gives the same score from the list, which the retained flag then proves.
  EXPECT_EQ(rig.Score("L21:Anytown/Qq"), 100);
  EXPECT_TRUE(rig.instance.scratch.matrix.order[0]->retained);
  // The text is the same, but only L21 is listed for private aliases, so L31 has to be scored
  // anew.
  EXPECT_EQ(rig.Score("L31:Anytown/Qq"), 0);

  // Text, element and token are unchanged here. Only the filter differs, which admits official
  // names alone and so shuts out the alias Qq.
  rig.instance.search.stage_filter = {.names = StageFilter::Names::kOfficial,
                                      .names_objects = ObjectBit(datafiles::kPlace)};
  EXPECT_EQ(rig.Score("L21:Anytown/Qq"), 0);
  rig.instance.search.Reset();
  // The new input no longer contains Qq, so the 100 that was kept for the earlier token must not
  // come back.
  rig.Type("Zz");
  EXPECT_EQ(rig.Score("L21:Anytown/Qq"), 0);
}

}  // namespace
}  // namespace matching
