/*
 * Checks the comparison of texts whose punctuation must not count, the filling of a run's
 * template, the word lists and the passing over of care-of words. Apart from the last test these
 * work on plain strings alone. The last one builds a rig from a settings line and types an input,
 * and its lookups and its score depend on that input being there first.
 */
#include "engine/verification/matching/core/text/text_compare.h"

#include <gtest/gtest.h>

#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/testing/scoring_rig.h"

namespace matching {
namespace {

// The text comes by value because the functions under test change their argument in place.
template <typename Edit>
std::string Edited(std::string text, Edit edit) {
  edit(text);
  return text;
}

TEST(TextCompare, NormalisesPunctuationAndAbbreviations) {
  auto as_place = [](std::string& text) { SLGScoreMapPunctuation(text, kPlacePunctuation); };
  EXPECT_EQ(Edited("A - B", as_place), "A-B");
  // "/" is no place punctuation, so it and the blanks around it shrink to one "_"; the blank at
  // the end leaves one too.
  EXPECT_EQ(Edited("A / B  C ", as_place), "A_B_C_");
  // Portland stays, since only whole words are shortened.
  EXPECT_EQ(Edited("Saint Portland MOUNT North", SLGScoreAbbreviateWords), "ST Portland MT North");

  std::string element = "UNIT 3", input = "Flat (3), ";
  SLGScoreStripUnitWords(element, input, 3, 0, 0);
  EXPECT_EQ(element, input);
}

TEST(TextCompare, LetsAPlaceholderStandForPunctuation) {
  EXPECT_EQ(SLGScoreEditDistance("O_NEILL", "O'NEILL"), 0);
  EXPECT_EQ(SLGScoreEditDistance("ONEILL", "O'NEILL"), 1);
  // The "_" equals only listed punctuation: "/" is in the street list but not in the place list.
  EXPECT_EQ(SLGScoreEditDistance("A_B", "A/B"), 1);
  EXPECT_EQ(SLGScoreEditDistanceStreet("A/B", "A_B"), 0);
  EXPECT_EQ(SLGScoreEditDistance("KITTEN", ""), 6);
  // Both texts start with 128 times "a", so neither the "b" nor the greater length is seen.
  EXPECT_EQ(SLGScoreEditDistance(std::string(128, 'a') + "b", std::string(200, 'a')), 0);
}

TEST(TextCompare, FillsTheTemplateOfARun) {
  std::string text;
  for (const auto& [pattern, member, filled] :
       {std::tuple("FLAT \x07", "3", "FLAT 3"), std::tuple("FLAT \x07", "", "FLAT  "),
        std::tuple("\x07\x07 REAR", "3", "3 REAR"), std::tuple("B", "3", "B3")}) {
    SLGTextFillPlaceholder(pattern, member, text);
    EXPECT_EQ(text, filled);
  }
}

TEST(WordLists, MatchWholeWords) {
  const settings::Words words = {"Flat", "Flats", "weg"};
  // "Flat" comes first in the list but would end inside the word, so entry 1 is the match.
  EXPECT_EQ(SLGWordListMatchPrefix(words, "flats 2")->index, 1);
  EXPECT_FALSE(SLGWordListMatchPrefix(words, "flat2"));
  EXPECT_TRUE(SLGWordListMatchPrefix(words, "flat2", WordEnd::kBlankOrDigit));
  EXPECT_FALSE(SLGWordListMatchPrefix(words, "flat 2", WordEnd::kBlank, 3));
  // This gives the offset at which the suffix begins, whereas the next check gives an index into
  // the list.
  EXPECT_EQ(SLGWordListMatchSuffix(words, "FELDWEG"), 4);
  EXPECT_EQ(SLGWordListFind(words, "WEG"), 2);
  EXPECT_FALSE(SLGWordListContains(words, "Fla"));

  const settings::TolerantWord tolerant[] = {{"A", 2}, {"Lieu dit", 1}};
  // The length is 7, that of the text as typed, and not the 8 of the listed "Lieu dit".
  EXPECT_EQ(SLGWordListFuzzyFind(tolerant, "LIEUDIT les pins")->length, 7);
  EXPECT_FALSE(SLGWordListFuzzyFind(tolerant, "Lieu ditons"));
  EXPECT_FALSE(SLGWordListFuzzyFind(tolerant, "A"));
  EXPECT_TRUE(SLGWordListFuzzyContains(tolerant, "lieu-dit"));
}

TEST(WordLists, PassOverCareOfOnBothSides) {
  ScoringRig rig("ScoreSkipCareOf=O11");
  EXPECT_EQ(SLGCareOfSkip(rig.instance, "c/o  Smith"), "Smith");
  EXPECT_EQ(SLGCareOfSkip(rig.instance, "c/old"), "c/old");

  rig.Type("C/O Old Smith");
  const SLGToken& token = rig.instance.request.tokens[0];
  // Old begins at offset 4 of the typed text and Smith at 8.
  EXPECT_FALSE(SLGCareOfFind(rig.instance, token, 4)->followed);
  EXPECT_TRUE(SLGCareOfFind(rig.instance, token, 8)->followed);
  EXPECT_FALSE(SLGCareOfElementTest(rig.instance, token, 8, rig.Code("O11"), "Smith"));
  LL2Data record;
  UFAddElement(record, rig.Code("O11"), "C/O Smith");
  EXPECT_EQ(rig.Score(record), 100);
}

}  // namespace
}  // namespace matching
