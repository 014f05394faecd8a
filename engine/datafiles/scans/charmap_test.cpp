/*
 * Checks the normalised form by a table of texts, the offsets by following each character back to
 * its source, and the index weights by pairs of capital and small letters. The cases also fix
 * where the kinds of text differ: wildcards, post office boxes and leading zeros.
 */
#include "engine/datafiles/scans/charmap.h"

#include <gtest/gtest.h>

#include "kernel/text/characters.h"

namespace {

TEST(Normalise, TextsAreComparedInOneForm) {
  using enum datafiles::TextKind;
  struct {
    datafiles::TextKind kind;
    const char* text;
    const char* normalised;
  } cases[] = {
      {kSearch, "  St. John's  Wood, Close ", "ST JOHNS WOOD CLOSE"},
      {kSearch, "K\xF6ln \x96 \xC9tang", "KOLN ETANG"},
      {kSearch, "Stoke-on-Trent 12-14", "STOKE ON TRENT 12-14"},
      {kSearch, "1/2 12/A a/b - 3", "1/2 12/A A B 3"},
      {kSearch, "12- 14 -15", "12 14 15"},
      {kSearch,
       "Flat\x11"
       "3",
       "FLAT 3"},
      {kSearch, "Hi* *gh Sm?th", "HI* GH SM?TH"},
      {kData, "Hi* Sm?th", "HI SM TH"},
      {kSearch, "High Street\x05Main Street", "HIGH STREET\x05Main Street"},
      {kSearch, "...", ""},
      {kPoBoxTypes, "P.O. Box", "POBOX"},
      {kPoBoxTypes, "P O Box 12, PO Box 13", "POBOX 12 POBOX 13"},
      {kPoBoxTypes, "Expo boxes po boxer", "EXPO BOXES PO BOXER"},
      {kTerms, "007 0 100 A01 000", "7 0 100 A1 0"},
      {kDictionary, "007", "007"},
  };
  for (const auto& test : cases) {
    std::string text = test.text;
    LL2NormaliseText(text, test.kind);
    EXPECT_EQ(text, test.normalised) << test.text;
    // A second pass must change nothing, so a text that is already normalised may be passed in
    // again.
    std::string again = text;
    LL2NormaliseText(again, test.kind);
    EXPECT_EQ(again, text);
  }
}

TEST(Normalise, EachCharacterKnowsItsPlace) {
  std::string text =
      "Hauptstra\xDF"
      "e P.O. Box 7";
  char out[64];
  uint16_t places[64];
  size_t length =
      datafiles::NormaliseFolded(text, datafiles::TextKind::kPoBoxTypes, 44, out, places);
  std::string_view normalised(out, length);
  EXPECT_EQ(normalised, "HAUPTSTRASSE POBOX 7");
  for (size_t i = 0; i < length; ++i) {
    char source = text[places[i]];
    // Both letters S written for ß point to that one character. The others must equal their source
    // in upper case, the blanks included.
    EXPECT_EQ(source == '\xDF' ? 'S' : kernel::ToUpper(source), normalised[i]) << i;
  }
  // The same letter gives O in language 44 and OE in 49, so the result is longer than the text.
  length = datafiles::NormaliseFolded("K\xF6ln", datafiles::TextKind::kData, 49, out);
  EXPECT_EQ(std::string_view(out, length), "KOELN");
}

TEST(Weights, KeepLettersOfTheirOwnApart) {
  auto weight = [](int c) { return TIXCollationWeights[static_cast<size_t>(c)]; };
  EXPECT_EQ(weight(0), 0);
  EXPECT_EQ(weight(' '), -1);
  // The multiplication and division signs sit among the accented letters but are skipped like
  // punctuation.
  EXPECT_EQ(weight(0xD7), -1);
  EXPECT_EQ(weight(0xF7), -1);
  EXPECT_EQ(weight('7'), '7');
  EXPECT_EQ(weight('z'), 'Z');
  // Where both columns hold the same code, the character has no partner 32 places away: 0xFF
  // weighs as Y, while its capital 0x9F keeps a weight of its own.
  struct {
    int upper, lower, weight;
  } cases[] = {{0xC0, 0xE0, 'A'}, {0xC5, 0xE5, 'A'}, {0xC6, 0xE6, 198}, {0xC7, 0xE7, 'C'},
               {0xCF, 0xEF, 'I'}, {0xD0, 0xF0, 208}, {0xD1, 0xF1, 'N'}, {0xD6, 0xF6, 'O'},
               {0xD8, 0xF8, 'O'}, {0xDC, 0xFC, 'U'}, {0xDD, 0xFD, 'Y'}, {0xDE, 0xFE, 222},
               {0x8C, 0x9C, 140}, {0x9F, 0x9F, 159}, {0xDF, 0xDF, 'S'}, {0xFF, 0xFF, 'Y'}};
  for (const auto& test : cases) {
    EXPECT_EQ(weight(test.upper), test.weight);
    EXPECT_EQ(weight(test.lower), test.weight);
  }
}

}  // namespace
