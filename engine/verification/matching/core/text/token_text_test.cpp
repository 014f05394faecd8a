/*
 * Checks what becomes of typed text on its way to a search: words cut off, premises, streets and
 * boxes recognised, terms built by country, ranges read, and French input sorted out. Most tests
 * set up a TestEngine, type an input whose commas part it into tokens, run the function and read
 * the tokens back. Typing replaces the tokens, so checks on them belong to the latest input.
 */
#include "engine/verification/matching/core/text/token_text.h"

#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/matching/core/driver/input_rules.h"
#include "engine/verification/matching/core/stages/typedown_words.h"
#include "engine/verification/matching/core/text/premise_range.h"
#include "engine/verification/matching/core/text/term_texts.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/testing/test_engine.h"

namespace matching {
namespace {

TEST(TokenText, LosesTheWordsThatAStageNames) {
  TestEngine engine;
  EXPECT_EQ(SLGTextDropFirstWord("OLD-MILL LANE"), "MILL LANE");
  EXPECT_EQ(SLGTextDropFirstTwoWords("THE OLD MILL"), "MILL");
  EXPECT_EQ(SLGTextDropLastWord("HIGH STREET"), "HIGH");
  EXPECT_EQ(SLGTextDropLastTwoWords("OLD HIGH STREET"), "OLD");
  EXPECT_EQ(SLGTextFirstWord("OLD-MILL LANE"), "OLD-MILL");
  // The blank behind the number stays at the front of the result.
  EXPECT_EQ(SLGTextRemoveNumberWord("FLAT 2 HIGH STREET"), " HIGH STREET");
  EXPECT_EQ(SLGTextRemoveNumberWord("HIGH STREET 2"), "HIGH STREET 2");
  EXPECT_EQ(SLGTextLastWord(engine.instance, "12 HIGH STREET FLAT 3A", false), "STREET");
  // With blanks alone as separators this is one word; when punctuation separates too, SEA stands
  // by itself.
  EXPECT_EQ(SLGTextLastWord(engine.instance, "ON-SEA", false), "ON-SEA");
  EXPECT_EQ(SLGTextLastWord(engine.instance, "ON-SEA", true), "SEA");
}

TEST(TokenText, IsKnownAsPremiseOnly) {
  TestEngine britain, america("USA");
  for (const char* text : {"12A", "12-14", "1A-2B", "Flat 2", "A"}) {
    EXPECT_TRUE(SLGTextIsPremiseOnly(britain.instance, text)) << text;
  }
  for (const char* text : {"12 AB", "12-AB", "Flat 2 High Street"}) {
    EXPECT_FALSE(SLGTextIsPremiseOnly(britain.instance, text)) << text;
  }
  // Both parts carry a letter, which is one too many in a country whose short words are codes.
  EXPECT_FALSE(SLGTextIsPremiseOnly(america.instance, "1A-2B"));
  EXPECT_TRUE(SLGTextHasPremiseToken(britain.instance, "Rear 12A/3"));
  // Two letters follow the digit, so 1ST is no house number.
  EXPECT_FALSE(SLGTextHasPremiseToken(britain.instance, "1ST AVENUE"));
}

TEST(TokenText, GivesUpItsStreetOrItsBox) {
  TestEngine engine;
  engine.Type("Rear 12 Old Road Street Side, B:77, Anytown");
  Map map;
  const auto street =
      SLGMatchTextInTokens(engine.instance, map, {0, 2, 0, 6}, {.longest_name = 32});
  ASSERT_TRUE(street);
  EXPECT_EQ(street->name, "Old Road");
  EXPECT_EQ(street->descriptor, "Street");
  EXPECT_EQ(SLGTokensHoldObject(engine.instance, map, 0, {0, 2, 0, 6}), "77");
  // This stretch ends on the first character of the box token, which is therefore not covered
  // whole. The failed search adds nothing to the map, as the count below shows.
  EXPECT_FALSE(SLGTokensHoldObject(engine.instance, map, 0, {0, 1, 0, 0}));

  ASSERT_EQ(map.size(), 2u);
  // Old begins at 8 and Side ends at 27: the entry reaches to the end of the covered text, though
  // Side is not part of the street found.
  EXPECT_EQ(map[0].characters, (Span{8, 27}));
  EXPECT_EQ(map[1].element.object, datafiles::kPoBox);
}

TEST(TermTexts, FollowTheRulesOfTheirCountry) {
  // The term and the extra term are those expected for the last token of the input.
  const struct {
    const char *map, *input, *term, *extra;
  } cases[] = {
      {"GBR", "c/o 12 High* Street", "High Street", ""},
      {"GBR", "Rose House 25 High Street", "Rose House 25 High Street", "High Street"},
      {"GBR", "High Street Anytown", "High Street Anytown", "High Street "},
      {"GBR", "High Street 3 Anytown", "High Street 3 Anytown", "High Street 3 "},
      {"GBR", "High Street Mill Road", "High Street Mill Road", ""},
      {"GBR", "High, Street", "Street", "High Street"},
      {"GBR", "12, Street", "Street", ""},
      {"GBR", "No 5 A High St", "High St", "High St"},
      {"LPG", "No 5 A High St", "A High St", "High St"},
      {"CAN", "123 Main St", "123 Main St", ""},
      {"CAN", "123 4th Ave", "4th Ave", ""},
      {"CAN", "B:12 A", "PO BOX 12 A", ""},
      {"USA", "Main St Apt5", "Main St ", ""},
      {"USA", "Apt 5", "Apt 5", ""},
      {"DEU", "An Haupt-Street 5 a", "Haupt", ""},
  };
  for (const auto& [map, input, term, extra] : cases) {
    // Each row gets its own engine, so nothing is left over from the row before. The expected
    // terms depend on the words that these settings put into the lists.
    TestEngine engine(map,
                      "[Override.Velmora]\nCleanStreetResource=APT\nStreetPrep=AN\n"
                      "[Override.VelmoraShared]\nStreetDesc=STREET\n+ST\n+ROAD\n");
    engine.Type(input);
    // All tokens are prepared before the last is reformatted, since its extra term can draw on the
    // one before: "High, Street" gives "High Street".
    SLGTextPrepareTokens(engine.instance);
    const size_t last = engine.instance.request.tokens.size() - 1;
    const bool has_extra = SLGCountryReformatToken(engine.instance, last);
    EXPECT_EQ(engine.Token(last).term_text, term) << input;
    EXPECT_EQ(has_extra ? engine.Token(last).extra_term_text : "", extra) << input;
  }
  EXPECT_EQ(SLGTextStripLeadingNear("Nr  Leeds"), "Leeds");
  // With nothing behind it, Nr stays, as otherwise the text would be empty.
  EXPECT_EQ(SLGTextStripLeadingNear("Nr"), "Nr");
}

TEST(TermTexts, LoseBothEndsOfAnAmericanRange) {
  TestEngine engine("USA");
  engine.Type("12-14 Main St");
  // The filtered text is set by hand, with a blank for the dash, so that two separate numbers have
  // to go.
  engine.Token(0).filtered_text = "12 14 Main St";
  SLGTextPrepareTokens(engine.instance);
  EXPECT_EQ(engine.Token(0).term_text, "Main St");
}

TEST(PremiseRange, IsReadAsTyped) {
  TestEngine engine("GBR", "[Override.Velmora]\nRangeMatching=InputContainsPaf\n");
  const auto read = [&](std::string_view text) {
    const auto range = SLGParsePremiseRange(engine.instance, "/", text);
    if (!range) return std::string("none");
    // "%.1s" reads at most one character, so the address of a single letter will do without a
    // terminator, and a zero letter prints nothing.
    return kernel::Format("%u%.1s..%u%.1s/%u", range->first, &range->first_letter, range->second,
                          &range->second_letter, range->step);
  };
  // The step follows from the ends: 12 and 16 are both even and give 2, 12 and 15 differ in parity
  // and give 1, and the same number with two letters gives 0.
  EXPECT_EQ(read("12-16"), "12..16/2");
  EXPECT_EQ(read("12 / 15 High Street"), "12..15/1");
  EXPECT_EQ(read("12A-12C"), "12A..12C/0");
  // In turn: descending, no second end, an empty end, a start of 0, no number in front, and a
  // number that is too large.
  for (const char* text : {"16-12", "12", "12-", "0-4", "A-4", "99999999999-4"}) {
    EXPECT_EQ(read(text), "none") << text;
  }
}

TEST(PremiseRange, WithTextBehindANumberCapsTheConfidenceUnlessExcused) {
  TestEngine engine;
  for (const bool excused : {false, true}) {
    // The mask excuses the flag: it is still reported, but the confidence is no longer lowered.
    engine.instance.request.masks.whole_address = excused ? MatchFlags::kPremiseSuffix : 0;
    for (const char* text : {"12-14AB", "12A B-14"}) {
      uint16_t confidence = kHighConfidence;
      uint32_t flags = 0;
      EXPECT_FALSE(SLGParsePremiseRange(engine.instance, "-", text, &confidence, &flags));
      EXPECT_EQ(flags, MatchFlags::kPremiseSuffix) << text;
      EXPECT_EQ(confidence, excused ? kHighConfidence : kAverageConfidence) << text;
    }
  }
}

TEST(SearchWords, AreThoseWorthATryOfTheirOwn) {
  TestEngine engine;
  const auto words_of = [&](std::string_view text, bool keep_short_words = false) {
    SearchWords words(engine.instance, text, keep_short_words);
    std::string all;
    while (const auto word = words.SLGTypedownNextWord()) all += *word + "|";
    return all;
  };
  EXPECT_EQ(words_of("Anytown"), "");
  EXPECT_EQ(words_of("High Street"), "High|");
  EXPECT_EQ(words_of("c/o 12B Old Mill"), "Old|Mill|");
  // A single letter is joined to the word behind it, unless short words are kept as in the next
  // check.
  EXPECT_EQ(words_of("12 A ROAD"), "AROAD|");
  EXPECT_EQ(words_of("A ROAD", true), "A|");
  EXPECT_EQ(words_of("- , -"), "");

  // CHURCHILL is cut to five letters and the words behind it go; THE is short enough to stay. In
  // the next line no word is longer than five, so nothing changes.
  EXPECT_EQ(SLGTypedownShortenStepText("THE CHURCHILL WAY", 5), "THE CHURC");
  EXPECT_EQ(SLGTypedownShortenStepText("CHURC WAY", 5), "CHURC WAY");
  EXPECT_EQ(SLGTypedownTrimStepText(house_numbers::HabitsOf("DEU"), "Hauptweg 12"), "Hauptweg");
  // For DEU a number with a letter is left on, whereas the plain 12 above goes.
  EXPECT_EQ(SLGTypedownTrimStepText(house_numbers::HabitsOf("DEU"), "Hauptweg 12a"),
            "Hauptweg 12a");
  EXPECT_EQ(SLGTypedownTrimStepText(house_numbers::HabitsOf("ESP"), "Calle Mayor 5, 3A"),
            "Calle Mayor");
}

TEST(TextTools, FindNumbersAndNames) {
  EXPECT_EQ(SLGStripLeadingZeros("000"), "0");
  EXPECT_EQ(SLGStripLeadingZeros("00 12"), "12");
  EXPECT_EQ(SLGFindDigits("12 Flat 345", Digits::kLastRun), 8u);
  // The accented letter is at offset 9, and nothing before it grows when folded, so the place is
  // the same in both texts.
  EXPECT_EQ(SLGFindTextEx("Rue de l'\xC9glise", "EGLISE", {.with_accents = false}), 9u);
  EXPECT_EQ(SLGParseDate("20260809"), (KXDate{9, 8, 2026}));

  // The two control characters part three names, numbered 0 to 2, so asking for number 3 gives an
  // empty text.
  const std::string names = "Anytown\x05Newtown\x0BNew";
  EXPECT_EQ(SLGCopyTextPart(names, 1), "Newtown");
  EXPECT_EQ(SLGCopyTextPart(names, 3), "");
}

TEST(FrenchInput, IsReadForCedexAndBourg) {
  TestEngine engine("FRX");
  for (const char* input : {"Paris Cedex 08", "Paris CDX8", "CEDEX", "Le Bourg, Paris, Cedex 08"}) {
    engine.Type(input);
    SLGCheckFrenchInput(engine.instance);
    EXPECT_TRUE(engine.instance.search.has_cedex) << input;
  }
  // These checks read the last input of the loop. Its Cedex token is joined to Paris, and the
  // emptied token keeps its place in the list.
  EXPECT_TRUE(engine.Token(0).bourg);
  EXPECT_EQ(engine.Token(1).text, "Paris Cedex 08");
  EXPECT_EQ(engine.Token(2).text, "");

  engine.Type("Rue Cedexville");
  // Cedex has to be a word of its own; the beginning of Cedexville does not count.
  EXPECT_FALSE(SLGHasCedexWord(engine.instance.request.tokens));
  EXPECT_FALSE(engine.Token(0).bourg);
  EXPECT_TRUE(SLGIsExemptPostcode("7535X"));
  EXPECT_FALSE(SLGIsExemptPostcode("75008") || SLGIsExemptPostcode("0012"));
}

}  // namespace
}  // namespace matching
