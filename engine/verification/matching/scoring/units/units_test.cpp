/*
 * Checks the equivalence table and the units of typed tokens through small settings given to a
 * ScoringRig. The rig's constructor builds the table, so some tests just look texts up in it,
 * while others build it again to read the trace or to see whether two instances share it. The
 * token tests call Type, which fills the units of each token and then marks repeated words, and
 * look at the tokens afterwards.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/verification/matching/testing/scoring_rig.h"
#include "kernel/text/characters.h"

namespace matching {
namespace {

using testing::HasSubstr;

// Looks up just the unit that begins at the first character, so "St-John" is read as "St" and the
// rest of the text does not count.
SLGEquivLookupResult Read(const ScoringRig& rig, std::string_view text) {
  return rig.instance.tables.equivalences->LookupAt(kernel::FromUtf8(text), 0);
}

TEST(Equivalences, SayWhichTextsMeanTheSame) {
  // A plus at the start of a line continues the setting. A further plus belongs to the form:
  // "+STR+" may have letters before and after it.
  const ScoringRig rig(kernel::FromUtf8(
      "Equivalences=STREET,ST\n+FLAT #,FLT #\n+#,UNIT #,# FLOOR\n+SUITE @\n+ONE,1\n+FIRST,1ST\n"
      "+STR+,STRASSE\n+[4096],CROSSWAY\n+AVENUE,AVE\n+AV,AVE,AVN\n+Ö,+OE+"));
  const struct {
    const char *a, *b;
    bool same;
  } cases[] = {
      {"st", "Street", true},       {"St-John", "Street", true},
      {"St. John", "Street", true}, {"Stanley", "Street", false},
      {"Stanley", "S", true},       {"é", "E", true},
      {"007", "7", true},           {"123456", "0123456", true},
      {"123456", "123457", false},  {"Flat 3", "Flt-3", true},
      {"Flat 3", "Flat 4", false},  {"Flat 3", "3", false},
      {"Unit 3", "3", true},        {"3 Floor", "3", true},
      {"Suite 3", "Suite", false},  {"Suite 3-5", "Suite", true},
      {"One", "1", true},           {"1st", "First", true},
      {"1stop", "1", true},         {"Strand", "Strasse", true},
      {"Ave nue", "Avenue", true},  {"Cross way", "Crossway", false},
      {"Av", "Avenue", true},       {"Avn", "Avenue", true},
      {"œuvre", "O", true},         {"über", "U", true},
      {"öd", "oed", true},          {"öd", "Od", false},
  };
  for (const auto& [a, b, same] : cases) {
    // Compares the equivalences but not the lengths, so "Suite 3-5" and "Suite" agree although
    // they take up different numbers of characters.
    EXPECT_EQ(Read(rig, a).equivalence == Read(rig, b).equivalence, same) << a << " and " << b;
  }
  // The form "FLAT #" takes the word, the blank and the whole number: 4 + 1 + 2 characters. "High"
  // is left for the next lookup.
  EXPECT_EQ(Read(rig, "Flat 12 High").length, 7);
  EXPECT_EQ(Read(rig, "3 Floor").second, Read(rig, "Unit 3").second);
  EXPECT_EQ(Read(rig, "-").equivalence, kBaseCharacter);
  EXPECT_EQ(Read(rig, "#").equivalence, kNoEquivalence);
  EXPECT_NE(Read(ScoringRig("", DataSetKind::kUsa), "#").equivalence, kNoEquivalence);
}

TEST(Equivalences, LetAFormBeginWithinAWord) {
  const ScoringRig rig("Equivalences=+STRASSE,+STR");
  const EquivalenceTable& table = *rig.instance.tables.equivalences;
  EXPECT_EQ(table.LookupAt("Hauptstrasse 5", 5).length, 7);
  EXPECT_EQ(table.LookupAt("Hauptstr. 5", 5).equivalence, Read(rig, "Strasse").equivalence);
  // STR has no plus after it here, so it does not match when letters follow, and only the single
  // "s" is read. With "+STR+" in the first test, "Strand" does equal "Strasse".
  EXPECT_EQ(table.LookupAt("Oststrand", 3).length, 1);

  const ScoringRig sharp(kernel::FromUtf8("Equivalences=+STRASSE,+STR\n+ß,+SS+"));
  // Position 3 is the first of two "s", and the street word begins with the second, at 4. Taking
  // both as the form of ß would swallow its start, so one character is read.
  for (const char* street : {"Hansstrasse", "Hansstr."}) {
    EXPECT_EQ(sharp.instance.tables.equivalences->LookupAt(street, 3).length, 1) << street;
  }
  // With three "s", the pair at 2 and 3 leaves "strasse" whole from 4, so here the pair is one
  // unit.
  EXPECT_EQ(sharp.instance.tables.equivalences->LookupAt("Rossstrasse", 2).length, 2);
}

TEST(Equivalences, TraceClashesAndRefuseBrokenLines) {
  ScoringRig rig(
      "Equivalences=AA,X1\n+DR,DRIVE\n+[16384],DR\n+[16384],DR\n+[16384],DR\n+[16384],DR\n"
      "+[16384],DR\n+[16384],DR\n+FLAT #\n+FLATS");
  // The rig's constructor built the table before there was a collector, so it is built again for
  // the messages to reach the trace. Clashes are traced but do not fail the build.
  const TraceCollector trace(rig.instance.trace, Trace::kSearch | Trace::kScripts);
  ASSERT_EQ(SLGEquivBuildTable(rig.instance), 0);
  // DR stands in seven lines, once with DRIVE and six times alone. A result holds one equivalence
  // and five extras, so the seventh has no place and is traced.
  EXPECT_EQ(Read(rig, "Dr").extras.size(), 5);
  EXPECT_THAT(trace.text, HasSubstr("[No storage space for duplicate equivalence 'DR']\n"));
  EXPECT_THAT(trace.text, HasSubstr("Equivalence 'FLATS' clashes with partial version"));

  for (const char* line : {"!1,A", "[65536],A", "[12,A", "[],A"}) {
    EXPECT_EQ(ScoringRig(std::string("Equivalences=") + line).build_status, kBadEquivalence)
        << line;
  }
}

TEST(Equivalences, AreBuiltOnceForInstancesThatAgree) {
  const ScoringRig rig;
  SLGInstance other;
  other.options = rig.instance.options;
  other.tables = rig.instance.tables;
  ASSERT_EQ(SLGEquivBuildTable(other), 0);
  EXPECT_EQ(other.tables.equivalences, rig.instance.tables.equivalences);
  // The rig has "-" here. Separators are among the things instances must agree on to share a
  // table.
  other.options.separators = "/";
  ASSERT_EQ(SLGEquivBuildTable(other), 0);
  EXPECT_NE(other.tables.equivalences, rig.instance.tables.equivalences);
}

// Both ends of "12 - 16" are even, so it holds the even numbers, while "12-15" and the setting
// AllToAll give every number between. "1-200" keeps only its ends. Each of these is one unit, but
// the falling "16-12" stays number, separator and number.
TEST(TokenIndex, HoldsTheNumbersOfATypedRange) {
  const struct {
    const char *settings, *typed;
    std::vector<uint32_t> numbers;
    size_t units;
  } cases[] = {{"", "12 - 16", {12, 14, 16}, 1},
               {"", "12-15", {12, 13, 14, 15}, 1},
               {"RangeMatching=AllToAll", "12-16", {12, 13, 14, 15, 16}, 1},
               {"", "1-200", {1, 200}, 1},
               {"", "16-12", {12, 16}, 3},
               {"", "Unit 2-6", {2, 6}, 7},
               {"", "A-4", {4}, 3}};
  for (const auto& [settings, typed, numbers, units] : cases) {
    ScoringRig rig(settings);
    rig.Type(typed);
    const UnitIndex& index = rig.instance.request.tokens[0].units;
    std::vector<uint32_t> held;
    for (uint32_t number = 0; number <= 200; ++number) {
      // Asks for every number up to the highest in the cases, so that one held by mistake shows up
      // as well as one that is missing.
      if (!index.Of(rig.instance.tables.equivalences->OfNumber(number)).empty()) {
        held.push_back(number);
      }
    }
    EXPECT_EQ(held, numbers) << typed;
    EXPECT_EQ(index.units.size(), units) << typed;
  }
}

TEST(TokenIndex, DropsBlanksOfBoxesAndCareOfWords) {
  ScoringRig rig;
  rig.Type("B:12 34, C/O 7 Mill, 7");
  const Tokens& tokens = rig.instance.request.tokens;
  EXPECT_EQ(tokens[0].text, "1234");
  // C/O is a CareOf word in the rig's settings and gives no units, which leaves the 7 and the four
  // letters of "Mill".
  EXPECT_EQ(tokens[1].units.units.size(), 5);
  // The 7 is typed here and again in the third token. Only the earlier one bears
  // first_of_repeated.
  EXPECT_TRUE(tokens[1].units.units[0].first_of_repeated);
  EXPECT_FALSE(tokens[1].units.units[1].repeated);
  EXPECT_TRUE(tokens[2].units.units[0].repeated && !tokens[2].units.units[0].first_of_repeated);
}

}  // namespace
}  // namespace matching
