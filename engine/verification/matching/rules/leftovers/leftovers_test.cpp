// The three settings that keep left-over input, on records that are scored by hand.
#include <gtest/gtest.h>

#include "engine/datafiles/records/range.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/rules/leftovers/retained_tags.h"
#include "engine/verification/matching/rules/leftovers/retention_rules.h"
#include "engine/verification/matching/rules/leftovers/templates.h"
#include "engine/verification/matching/rules/leftovers/unused_text.h"
#include "engine/verification/matching/scoring/position/leftovers.h"
#include "engine/verification/matching/testing/scoring_rig.h"
#include "kernel/error.h"

namespace matching {
namespace {

// One case of a table. `kind` comes last and has a default, so that only the rows for another
// country need to name it.
struct Kept {
  std::string setting, input;
  std::string element, text;  // "-": the match does not have the element
  DataSetKind kind = DataSetKind::kGbr;
};

// Scores the input against one hand-written address and leaves the result in `best`. That
// reference is bound to instance.search.best, so a test that runs a rule on `instance` sees its
// changes through the same object.
class Keeper : public ScoringRig {
 public:
  explicit Keeper(const std::string& lines, std::string_view input,
                  DataSetKind kind = DataSetKind::kGbr,
                  std::string_view address = "P11:12; S11:High^Street; L21:Anytown")
      : ScoringRig(lines, kind) {
    // MapLimit adds one to this, so the map may grow to 13 entries, enough for the rows here. The
    // test of a full map lowers it afterwards.
    instance.tables.tag_count = 12;
    Type(input);
    Score(address);
    SLGScoreUnmatchedInput(instance, record, match);
    // Copied last, so that `best` takes the match as scoring and SLGScoreUnmatchedInput leave it.
    // Its data is then replaced by the rig's own record.
    best = match;
    best.data = record;
  }

  // Reads best.data, which the rules change, and not the rig's `record`, which stays as it was
  // scored.
  std::string Text(std::string_view element) const {
    const LL2Tag* tag = LL2FindTag(best.data, Code(element));
    return tag != nullptr ? ReadableText(tag->sTagData) : "-";
  }

  SLGMatch& best = instance.search.best;
};

TEST(Templates, TakeTheShortestFit) {
  const struct {
    std::string text, pattern;
    // -1 stands for no fit. A star may take no character when more of the pattern follows, but at
    // its end it needs one: "1" fits "NA* " with length 1 and does not fit "NA*". A blank at the
    // end of a pattern also fits the end of the text, as "12" with "N* " shows, and a star at the
    // very front stands for itself.
    int length;
  } kRows[] = {
      {"12B FLAT", "N*A", 3}, {"12", "N*", 1},      {"12 X", "N* ", 3}, {"12", "N* ", 2},
      {"B", "N*A", 1},        {"1", "NA*", -1},     {"1", "NA* ", 1},   {"", "N* ", -1},
      {"#5", "#?", 2},        {"flat", "Flat", -1}, {"*1", "*N", 2},    {"\xC9", "A", 1},
  };
  for (const auto& row : kRows) {
    const auto length = SLGTextMatchTemplate(row.text, row.pattern);
    EXPECT_EQ(length ? static_cast<int>(*length) : -1, row.length) << row.pattern << row.text;
  }

  // The text has no digit, so the N at the end can never fit. With 500 repeats there are so many
  // ways to share out the 95 characters that a matcher which tried them one by one would not
  // finish in reasonable time.
  std::string stars;
  for (int i = 0; i < 500; ++i) stars += "?**";
  EXPECT_FALSE(SLGTextMatchTemplate(std::string(95, '*'), stars + "N"));
}

// The raw string begins with a line break, which ends the rule that a test puts in front of it.
// The lines with a plus continue resource 1, so the count is 3 although six words are listed.
constexpr char kRetentionLists[] = R"(
ExtendedRetentionTemplateCount=2
ExtendedRetentionTemplate1="N*A"
ExtendedRetentionTemplate2=" *N* "
ExtendedRetentionResourceCount=3
ExtendedRetentionResource1=Wing,{2},0x70
+Care,,0x8
+Site,[2],0x6
+Near,[2],0
ExtendedRetentionResource2=Comp,,0x80
ExtendedRetentionResource3=Back,,0
ExtRetentionReject=SITE
)";

// Rows that differ in one field show what that field does. With "Top" already in U11 and "rear"
// left over, the last field gives "Top" for 1, "rear" for 2, "Top rear" for 4 and "rear Top" for
// 8: the old text stays, is replaced, or gets the new text behind or before it.
TEST(RetentionRules, KeepWhatStandsWhereTheySay) {
  const Kept kRows[] = {
      // Neighbours.
      {"S11,[8],,U11,x,[1]", "12 High Street (rear)", "U11", "rear"},
      {"S11,[8],,U11,x,[1]", "12 High Street rear, Anytown", "U11", "-"},
      {"S112,L21,,U11,x,[4097]", "12 High Street, back door, Anytown", "U11", "Back Door"},
      {"S111,L21,,U11,x,[1]", "12 High Street, back door, Anytown", "U11", "-"},
      {"[8],[256] P11,,U11,x,[1]", "Oak Lodge, 12 High Street", "U11", "Oak Lodge"},
      {"[8],[64] P11,,U11,x,[1]", "Oak Lodge, 12 High Street", "U11", "-"},
      {"[1],[2048] P11,,U11,x,[256]", "Oak Lodge, Top, 12 High Street", "U11", "Top"},
      {"[1],[1],,U11,x,[1024]", "12 High Old Street", "U11", "-"},
      {"[1],[1],,U11,x,[2048]", "12B High Street", "U11", "-"},
      // What the target has already.
      {"[1],[1],,U11,x,[1]", "Top, 12 High Street rear", "U11", "Top"},
      {"[1],[1],,U11,x,[2]", "Top, 12 High Street rear", "U11", "rear"},
      {"[1],[1],,U11,x,[4]", "Top, 12 High Street rear", "U11", "Top rear"},
      {"[1],[1],,U11,x,[8]", "Top, 12 High Street rear", "U11", "rear Top"},
      {"P11,[1],,[2],x,[20]", "12B High Street", "P11", "12B"},
      {"P11,[1],,[1],x,[8]", "12 Old High Street", "S11", "Old High^Street"},
      {"P11,[1],,[2],x,[20],P22", "12B High Street", "P22", "12B"},
      // Templates and lists.
      {"[8],[1],{1},U11,x,[1]", "34B Top, 12 High Street", "U11", "34B"},
      {"[8],[1],{1},U11,x,[128]", "34B Top, 12 High Street", "U11", "-"},
      {"[8],[1],{1},U11,x,[64]", "#7, 12 High Street", "U11", "#7"},
      {"[1],[1],[1],U11,x,[1]", "12 High Street rear WING 9 left", "U11", "-"},
      {"[1],[1],[1],U11,x,[32]", "12 High Street rear WING 9 left", "U11", "Wing 9"},
      {"[1],[1],[1],U11,x,[32]", "12 High Street wing9", "U11", "Wing9"},
      {"[1],[1],[1],U11,x,[32]", "12 High Street wing", "U11", "-"},
      {"[1],[1],[1],U11,x,[1]", "Care of Jo, 12 High Street", "U11", "Care of Jo"},
      {"[1],[1],[1],U11,x,[1]", "Site 4 Comp 7 x, 12 High Street", "U11", "Site 4 Comp 7"},
      {"[1],[1],[1],U11,x,[1]", "Site 4, 12 High Street", "U11", "-"},
      {"[1],[1],[1],U11,x,[1]", "Near x Comp 7, 12 High Street", "U11", "Near x"},
      // America.
      {"[1],[1],,U41,x,[1]", "@home, 12 High Street", "U41", "-", DataSetKind::kUsa},
      {"[1],[1],,U41,x,[1]", "@home, 12 High Street", "U41", "@home", DataSetKind::kCan},
      {"[1],[1],,U31,x,[1]", "12 High Street, 77", "U31", "-", DataSetKind::kUsa},
  };
  for (const Kept& row : kRows) {
    Keeper keeper("ExtendedRetentionRules=" + row.setting + kRetentionLists, row.input, row.kind);
    // A rule that keeps nothing is no failure, so the rows that expect "-" return 0 as well.
    EXPECT_EQ(SLGTextApplyRetentionRules(keeper.instance), 0);
    EXPECT_EQ(keeper.Text(row.element), row.text) << row.setting << " on " << row.input;
  }
}

// Both phrases begin with Site, but only "Site 5" has a number behind the word. It is left out and
// "Site Farm" is kept, so the word alone must not decide.
TEST(RetentionRules, LeaveOutTheBoxesOfACanadianRoute) {
  Keeper keeper(std::string("ExtendedRetentionRules=[8],[1],,U11,x,[1]") + kRetentionLists,
                "Site 5 Site Farm, RR 2", DataSetKind::kCan, "S12:RR^2");
  EXPECT_EQ(SLGTextApplyRetentionRules(keeper.instance), 0);
  EXPECT_EQ(keeper.Text("U11"), "Site Farm");
}

TEST(RetentionRules, FailOnAFullMapAndOnAnUnknownMode) {
  Keeper full("ExtendedRetentionRules=[1],[1],,U11,x,[4]", "Top, 12 High Street");
  // Lowered only after scoring, which still had room. MapLimit now gives 3, and the entries for
  // 12, High and Street use them up, so there is none left for "Top".
  full.instance.tables.tag_count = 2;
  EXPECT_EQ(SLGTextApplyRetentionRules(full.instance), kNotPossible);
  // The fourth field names a target element or, in brackets, a mode. The table above has [1] and
  // [2] there; [3] must be reported and not passed over.
  Keeper unknown("ExtendedRetentionRules=[1],[1],,[3],x,[4]", "Top, 12 High Street");
  EXPECT_EQ(SLGTextApplyRetentionRules(unknown.instance), kNotPossible);
}

TEST(RetainedTags, TheTypedNameGetsItsOwnText) {
  LL2Data record = datafiles::TestRecord("S11:High^Street\\Old^Road");
  // Names count from 0, so 1 says that "Old^Road" was the typed one. It gets the S, while the N
  // goes into the first name. S114 is the fourth sub-item, hence the empty third one in both.
  LL2FindTag(record, ScoringRig::Code("S11"))->wMatchNum = 1;
  SLGTextMoveElementToTag(record, "N", ScoringRig::Code("S114"), "S");
  EXPECT_EQ(ReadableText(LL2FindTag(record, ScoringRig::Code("S11"))->sTagData),
            "High^Street^^N\\Old^Road^^S");
}

// The number before the target limits the pieces: "Top, Mews, Old" gives all three for 3, but "Top
// Mews" for 2. To the left of an element the nearest pieces win, "Two Oak" out of "One, Two, Oak",
// and another matched element in between ends the search, so "Oak, 12 High Street" keeps nothing
// beside S11. A target that has text already, such as L21, is not overwritten.
TEST(RetainUnused, KeepsTextBeforeOrBetweenElements) {
  const Kept kRows[] = {
      {"B:P11,S11,10,1,P12,0", "12B High Street", "P12", "B"},
      {"B:P11,S11,8,1,P12,0", "12B High Street", "P12", "-"},
      {"B:P11,S11,8,3,P12,0", "12, c yard, High Street", "P12", "c"},
      {"B:P11,S11,0,3,P12,0", "12 Top, Mews, Old High Street", "P12", "Top Mews Old"},
      {"B:P11,S11,0,2,P12,0", "12 Top, Mews, Old High Street", "P12", "Top Mews"},
      {"B:P11,S11,4,3,P12,0", "12 Top, Mews, Old High Street", "P12", "Mews"},
      {"B:P11,S11,16,3,P12,0", "12 bis Lane du High Street", "P12", "bis", DataSetKind::kFrx},
      {"B:P11,S11,0,3,L21,0", "12 Top High Street", "L21", "Anytown"},
      {"L:P11,0,2,P12,0", "One, Two, Oak 12 High Street", "P12", "Two Oak"},
      {"L:S11,0,2,P12,0", "Oak, 12 High Street", "P12", "-"},
      {"L:S11,1,2,P21,0", "Flat 7 Rose Court, High Street", "P21", "7"},
      {"R:S11,0,2,P12,0", "12 High Street rear", "P12", "-"},
  };
  for (const Kept& row : kRows) {
    Keeper keeper("RetainUnused=" + row.setting, row.input, row.kind);
    SLGTextRetainUnusedAll(keeper.instance);
    EXPECT_EQ(keeper.Text(row.element), row.text) << row.setting << " on " << row.input;
  }
}

TEST(RetainUnused, AKeptLetterIsNoLongerUnused) {
  Keeper keeper("RetainUnused=B:P11,S11,42,1,P12,0x2000", "12B High Street");
  // Without this the check below that no letter is left would prove nothing.
  ASSERT_EQ(keeper.best.letters.size(), 1u);
  // The same setting runs twice on one match. At average confidence it must keep nothing, so the
  // second call still finds the B unused.
  keeper.best.figures.confidence = kAverageConfidence;
  SLGTextRetainUnusedAll(keeper.instance);
  EXPECT_EQ(keeper.Text("P12"), "-");

  keeper.best.figures.confidence = kHighConfidence;
  SLGTextRetainUnusedAll(keeper.instance);
  // The rule has changed `best`, so the rig's own match has to be brought up to date before Mapped
  // is asked.
  keeper.match = keeper.best;
  EXPECT_EQ(keeper.Mapped(), "P11=12 P12=B S111=High S112=Street");
  EXPECT_TRUE(keeper.best.letters.empty());
  // The last field of the setting ends up in the flags of the match.
  EXPECT_EQ(keeper.best.element_flags, 0x2000u);
}

// The count in the setting must be met exactly. With parts allowed the input has three pieces, so
// 3 stores "Top Mews Old" and 2 stores nothing; without them "Mews", alone between its commas, is
// the one piece. For a target with text the last field decides: 0 leaves "12", 1 gives "Mews12"
// and 2 gives "12Mews". L21 was not typed, so there is no right-hand end to insert before.
TEST(UnusedTextInsertion, StoresAllPiecesOrNone) {
  const struct {
    std::string setting;
    bool parts;
    std::string element, text;
  } kRows[] = {
      {"P11,S11,P12,1,0", false, "P12", "Mews"},   {"P11,S11,P12,3,0", true, "P12", "Top Mews Old"},
      {"P11,S11,P12,2,0", true, "P12", "-"},       {"P11,S11,P11,1,0", false, "P11", "12"},
      {"P11,S11,P11,1,1", false, "P11", "Mews12"}, {"P11,S11,P11,1,2", false, "P11", "12Mews"},
      {"P11,L21,P12,9,0", true, "P12", "-"},
  };
  for (const auto& row : kRows) {
    Keeper keeper("UnusedTextInsertion=" + row.setting, "12 Top, Mews, Old High Street");
    keeper.instance.options.EnhancePartSpent = row.parts;
    SLGTextInsertUnmatchedAll(keeper.instance);
    EXPECT_EQ(keeper.Text(row.element), row.text) << row.setting;
  }
}

}  // namespace
}  // namespace matching
