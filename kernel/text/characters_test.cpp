#include "kernel/text/characters.h"

#include <gtest/gtest.h>

#include "kernel/text/text.h"

using kernel::Fold;
using kernel::FromUtf8;

namespace {

TEST(Characters, FoldsAccentsWithTheExpansionsOfTheLanguage) {
  struct Case {
    uint32_t options;
    uint16_t language;
    const char* text;
    const char* folded;
  };
  const Case cases[] = {
      {0, 44, "Müller Straße Æ", "Muller Strasse Ae"},
      {2, 44, "Müller Straße Æ", "MULLER STRASSE AE"},
      {2, 49, "Müller Straße Æ", "MUELLER STRASSE AE"},
      {16, 45, "Århus Ø", "Aarhus Oe"},
      {16, 44, "Århus Ø", "Arhus O"},
      {16, 33, "Œuvre d’Ÿ – Þór", "Oeuvre d'Y - Thor"},
      {3, 44, "ÉCOLE d'ARMES ST. MARY'S 1ST ßa", "Ecole D'armes St. Mary's 1st Ssa"},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(Fold(c.options, c.language, FromUtf8(c.text)), c.folded) << c.text;
  }
}

TEST(Characters, FoldingIsCutBetweenLettersButNeverInsideAnExpansion) {
  std::string text = FromUtf8("Größe");
  char out[8] = {};
  EXPECT_EQ(KXStrFoldDiacritics(2, 49, out, 5, text.c_str()), 5u);
  EXPECT_STREQ(out, "GROE");
  EXPECT_EQ(KXStrFoldDiacritics(2, 49, out, 4, text.c_str()), 3u);
  EXPECT_STREQ(out, "GR");
  EXPECT_EQ(KXStrFoldDiacritics(2, 44, out, 8, text.c_str(), 3), 4u);
  EXPECT_STREQ(out, "GRO");
  EXPECT_EQ(KXStrFoldDiacritics(2, 44, out, 0, text.c_str()), 0u);
  EXPECT_STREQ(out, "GRO");
}

TEST(Characters, CaseTablesUndoEachOtherAndKnowNoLettersOutsideTheSet) {
  EXPECT_EQ(kernel::Upper(FromUtf8("žšœÿßé÷")), FromUtf8("žŠŒŸßÉ÷"));
  EXPECT_EQ(kernel::Lower(FromUtf8("ŽŠŒŸßÉ×")), FromUtf8("Žšœÿßé×"));
  EXPECT_TRUE(kernel::IsAnyLetter(static_cast<char>(0xE9)));
  EXPECT_FALSE(kernel::IsLetter(static_cast<char>(0xE9)));
}

TEST(Characters, ALocaleOrdersByBaseLetterThenAccentThenCase) {
  KXLocale* locale = KXLocaleCreate();
  KXLocaleSelect(locale, "044");
  auto order = [&](int level, const char* a, const char* b, int32_t length = -1) {
    int result = KXLocaleCompare(locale, level, FromUtf8(a).c_str(), FromUtf8(b).c_str(), length);
    int reverse = KXLocaleCompare(locale, level, FromUtf8(b).c_str(), FromUtf8(a).c_str(), length);
    EXPECT_EQ(result<0, reverse> 0) << a << " " << b;
    return (result > 0) - (result < 0);
  };
  EXPECT_EQ(order(1, "ÉCOLE", "ecole"), 0);
  EXPECT_EQ(order(2, "ecole", "école"), -1);
  EXPECT_EQ(order(2, "Ecole", "ecole"), -1);
  EXPECT_EQ(order(2, "école", "Ecoles"), -1);
  EXPECT_EQ(order(1, "Straße", "STRASSE"), 0);
  EXPECT_EQ(order(1, "Müller", "Mueller"), 1);
  EXPECT_EQ(order(1, "High Street", "High Road", 5), 0);
  KXLocaleSelect(locale, "049");
  EXPECT_EQ(order(1, "Müller", "Mueller"), 0);
  EXPECT_NE(order(2, "Müller", "Mueller"), 0);
  KXLocaleFree(locale);
}

TEST(Characters, Utf8IsConvertedBothWaysAndDamageIsNoticed) {
  std::string all;
  for (int c = 1; c < 256; ++c) all += static_cast<char>(c);
  EXPECT_EQ(FromUtf8(kernel::ToUtf8(all)), all);

  struct Case {
    const char* utf8;
    const char* text;
    bool valid;
  };
  const Case cases[] = {
      {"\xE2\x82\xAC 5", "\x80 5", true},
      {"Łódź",
       "L\xF3"
       "dz",
       true},                    // no such letters in Windows-1252
      {"12‑14", "12-14", true},  // with the hyphen that does not break
      {"Mu\xCC\x88hle, Ra\xCC\x84ta\xCC\x84", "M\xFChle, Rata", true},  // accents by themselves
      {"Z\xCC\x8Cis\xCC\x8Cka", "\x8Ei\x9Aka", true},
      {"caf\xE9", "caf\xE9", false},
      {"\xC3", "\xC3", false},
      {"\xC0\xAF", "\xC0\xAF", false},          // overlong "/"
      {"\xED\xA0\x80", "\xED\xA0\x80", false},  // half of a surrogate pair
      // Letters of other scripts are no wildcards, but one letter that no name has.
      {"Ερμού 5", "\x90\x90\x90\x90\x90 5", true},
      {"\xF0\x9F\x8F\xA0№ 5", " No 5", true},
      {"\xEF\xBF\xBD", "\x90", true},  // as ToUtf8 writes it
      {"Ștefan, Lý Thường Kiệt", "Stefan, L\xFD Thuong Kiet", true},
      {"HAUPTSTRAẞE, Ĳsselkade, Sheﬃeld",
       "HAUPTSTRA\xDF"
       "E, IJsselkade, Sheffield",
       true},
      {"\xE2\x80\x8E"
       "12 High\xE2\x80\x8B Street",
       "12 High Street", true},  // marks nobody sees
  };
  for (const Case& c : cases) {
    EXPECT_EQ(FromUtf8(c.utf8), c.text);
    EXPECT_EQ(kernel::IsUtf8(c.utf8), c.valid);
  }
  EXPECT_EQ(kernel::MessageToUtf8("K\xF6ln: /srv/\u043D\u0435\u0442-\u00FC.ini"),
            "K\u00F6ln: /srv/\u043D\u0435\u0442-\u00FC.ini");

  std::string text;
  for (const char* has_no_equal : {"Ł", "ο", "\xEF\xBF\xBD"}) {
    EXPECT_FALSE(kernel::FromUtf8Exactly(has_no_equal, &text)) << has_no_equal;
  }
}

}  // namespace
