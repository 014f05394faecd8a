/*
 * Checks the functions of text.h by small tables of cases and, for comparisons, by trying every
 * pair of characters against the tables. Beside the results, the tests pin down the returned
 * pointers, which callers use to go on. One test puts texts right before memory that cannot be
 * read, so that a read too far ends the process. No test depends on another.
 */
#include "kernel/text/text.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cstring>

#include "kernel/text/characters.h"

namespace {

using testing::ElementsAre;

TEST(Text, CopiesAreCutAtTheSizeAndGiveTheirEnd) {
  char out[8] = "old";
  EXPECT_EQ(KXStrCopy(out, "High Street", sizeof(out)), out + 7);
  EXPECT_STREQ(out, "High St");
  // Seven characters fill the buffer but for the NUL, so nothing is added and the end stays where
  // it was.
  EXPECT_EQ(KXStrCat(out, "reet", sizeof(out)), out + 7);
  EXPECT_STREQ(out, "High St");
  KXStrCopy(out, "ab", sizeof(out));
  EXPECT_EQ(KXStrCat(out, "cd", sizeof(out)), out + 4);
  EXPECT_STREQ(out, "abcd");
  KXStrCopy(out, "x", 0);
  EXPECT_STREQ(out, "abcd");
  KXStrCopy(out, nullptr, sizeof(out));
  EXPECT_STREQ(out, "");
}

std::vector<std::string> Tokens(const char* text, char delimiter) {
  std::vector<std::string> tokens;
  char token[8];
  const char* rest = text;
  // The body runs before the test because the last token comes together with a null rest; a loop
  // that tested first would lose it.
  do {
    rest = KXStrToken(token, rest, sizeof(token), delimiter);
    tokens.emplace_back(token);
  } while (rest != nullptr);
  return tokens;
}

TEST(Text, TokensIncludeTheLastOne) {
  EXPECT_THAT(Tokens("a,b", ','), ElementsAre("a", "b"));
  EXPECT_THAT(Tokens("a", ','), ElementsAre("a"));
  EXPECT_THAT(Tokens("", ','), ElementsAre(""));
  EXPECT_THAT(Tokens(nullptr, ','), ElementsAre(""));
  // The token is cut to seven characters, but the rest is found in the source, so the cut part
  // does not come back as another token.
  EXPECT_THAT(Tokens("a,,longer than it", ','), ElementsAre("a", "", "longer "));
  EXPECT_THAT(Tokens("  one \t two ", ' '), ElementsAre("one", "two"));
  char token[8];
  EXPECT_STREQ(KXStrToken(token, "  one  two ", sizeof(token), ' '), "two ");
  // Source and target are the same: the NUL behind "a" replaces the comma and leaves "b" whole.
  char in_place[] = "a,b";
  EXPECT_STREQ(KXStrToken(in_place, in_place, sizeof(in_place), ','), "b");
}

TEST(Text, PatternsFitWholeTextsWithoutCase) {
  struct Case {
    const char* pattern;
    const char* text;
    bool fits;
  };
  const Case cases[] = {
      {"*", "", true},
      {"", "", true},
      {"", "a", false},
      {"g?r.d*", "GR.DTS", false},
      {"g?r*.d*", "gbr.dts", true},
      {"*.dts", "a.dts.dts", true},
      {"*a*b", "xaybz", false},
      {"a?", "a", false},
      {"a**", "a", true},
      {"*\xE9", "CAF\xC9", true},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(KXStrMatch(c.pattern, c.text), c.fits) << c.pattern << " " << c.text;
  }
  // Fifty stars and a b that the text lacks: trying every way to share the text among the stars
  // would practically never end, while going back to the last star alone stays quick.
  std::string stars, text(20000, 'a');
  for (int i = 0; i < 50; ++i) stars += "*a";
  EXPECT_FALSE(KXStrMatch((stars + "b").c_str(), text.c_str()));
}

TEST(Text, NumbersEndWhereTheyAreRead) {
  struct Case {
    const char* text;
    int32_t value;
    const char* rest;
    const char* rest_after_separator;
  };
  // Each text is read twice, and the last column shows what the separator adds: after "15" the
  // slash is passed, while "0xg" stops at the x both times.
  const Case cases[] = {
      {"10 200", 10, " 200", "200"},
      {"15/3/2006", 15, "/3/2006", "3/2006"},
      {" -7 , 8", -7, " , 8", "8"},
      {"4294967295", -1, "", ""},
      {"0x1Fg", 31, "g", "g"},
      {"0xg", 0, "xg", "xg"},
      {"'A'", 65, "", ""},
      {"\"\xE9\":", 0xE9, ":", ""},
      {"'A", 0, "'A", "'A"},
      {"x", 0, "x", "x"},
      {"-", 0, "-", "-"},
      {"", 0, "", ""},
  };
  for (const Case& c : cases) {
    const char* end = nullptr;
    EXPECT_EQ(KXStrToLong(c.text, &end), c.value) << c.text;
    EXPECT_STREQ(end, c.rest);
    EXPECT_EQ(KXStrToLongSep(c.text, &end), c.value) << c.text;
    EXPECT_STREQ(end, c.rest_after_separator);
  }
}

// Every pair of characters at every place of texts around the length of a machine word, against the
// rule written down plainly.
TEST(Text, ComparisonByBaseLetterHoldsForAllCharactersAndLengths) {
  auto sign = [](int value) { return (value > 0) - (value < 0); };
  // The places put the pair at the start, at the end of the first and second block of sixteen, and
  // inside the third.
  for (size_t place : {0, 7, 8, 15, 31, 40}) {
    for (int x = 0; x < 256; ++x) {
      for (int y = 0; y < 256; ++y) {
        // The characters before the pair differ in their bytes and are equal only by base letter,
        // so they cannot be passed over as a block.
        std::string a(place, 'e'), b(place, static_cast<char>(0xC9));
        a += static_cast<char>(x);
        b += static_cast<char>(y);
        a += "Z";
        b += "a";
        int expected = KXCharUpperTable[KXCharFoldTable[x]] - KXCharUpperTable[KXCharFoldTable[y]];
        // When the pair is equal, the Z and the a behind it decide, and Z comes later. A NUL ends
        // both texts before that.
        if (expected == 0) expected = x == 0 ? 0 : 1;
        ASSERT_EQ(sign(KXStrCompareFold(a.c_str(), b.c_str())), sign(expected))
            << place << " " << x << " " << y;
      }
    }
  }
  // The first five characters are equal without case; the sixth compares S with R.
  EXPECT_EQ(KXStrCompareFoldN("High Street", "high road", 5), 0);
  EXPECT_GT(KXStrCompareFoldN("High Street", "high road", 6), 0);
}

TEST(Text, ComparisonWithoutCaseStopsAtTheEndOfAPart) {
  const std::string a = "Kennington Park Road, \xC9tang Lane, London Borough of Lambeth";
  const std::string_view whole = a;
  for (size_t place = 0; place < a.size(); ++place) {
    std::string b = kernel::Lower(a);
    b[place] = '\xF7';  // behind every other
    // The differing character lies just behind both parts. A block read takes it in, but it must
    // not count.
    EXPECT_EQ(kernel::CompareNoCase(whole.substr(0, place), {b.data(), place}), 0) << place;
    EXPECT_LT(kernel::CompareNoCase(whole.substr(0, place), b), 0) << place;
    EXPECT_GT(kernel::CompareNoCase({b.data(), place + 1}, a), 0) << place;
  }
  EXPECT_NE(kernel::CompareNoCase("[@", "{`"), 0);  // differ as letters of two cases do
  // In a view a NUL is a character like others, so the b and c behind it still decide.
  EXPECT_LT(kernel::CompareNoCase({"a\0b", 3}, {"A\0c", 3}), 0);
}

// A text may end where the memory that belongs to the process ends.
TEST(Text, ComparisonReadsNoPageBeyondTheTexts) {
  size_t page = static_cast<size_t>(sysconf(_SC_PAGESIZE));
  void* pages = mmap(nullptr, 2 * page, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  ASSERT_NE(pages, MAP_FAILED);
  char* end = static_cast<char*>(pages) + page;
  // The second page allows no access, so reading even one byte of it stops the test.
  ASSERT_EQ(mprotect(end, page, PROT_NONE), 0);
  for (size_t length = 0; length < 40; ++length) {
    std::string other(length, 'E');
    // The closing NUL falls on the last byte of the readable page. Lengths up to 39 cover texts
    // within one block and across several.
    char* text = end - length - 1;
    std::memset(text, 0xE9, length);
    end[-1] = 0;
    EXPECT_EQ(KXStrCompareFold(text, other.c_str()), 0);
    EXPECT_EQ(KXStrCompareFold(other.c_str(), text), 0);
    EXPECT_GT(KXStrCompareFold((other + "a").c_str(), text), 0);
    EXPECT_EQ(kernel::CompareNoCase(text, std::string(length, '\xC9')), 0);
  }
  // This empty view begins on the forbidden page, so its length has to be looked at before its
  // address is used.
  EXPECT_LT(kernel::CompareNoCase({end, 0}, "a"), 0);
  EXPECT_GT(kernel::CompareNoCase("a", {}), 0);
  munmap(pages, 2 * page);
}

TEST(Text, CollationIsEqualOnlyForEqualBytes) {
  EXPECT_EQ(KXStrCollate("abc", "abc"), 0);
  EXPECT_GT(KXStrCollate("abc", "aBc"), 0);
  // By bytes alone the b would put "abc" last; the difference between c and d has to win over that
  // of case.
  EXPECT_LT(KXStrCollate("abc", "aBd"), 0);
}

TEST(Text, CheckSumGoesOnFromItsStart) {
  const char* text = "123456789123456789";
  // Inverted, this is 0xCBF43926, the well-known CRC-32 of these nine digits.
  EXPECT_EQ(KXCrc32Update(0xFFFFFFFF, text, 9), 0x340BC6D9u);
  uint32_t sum = KXCrc32Update(0xFFFFFFFF, text, 18);
  // Every split changes how many bytes go in steps of eight and how many singly, and an empty part
  // must leave the sum as it is.
  for (size_t split = 0; split <= 18; ++split) {
    EXPECT_EQ(KXCrc32Update(KXCrc32Update(0xFFFFFFFF, text, split), text + split, 18 - split), sum);
  }
}

TEST(Text, TruthValues) {
  for (const char* text : {"1", " yes", "T", "on", "On line"})
    EXPECT_TRUE(kernel::IsTrue(text)) << text;
  for (const char* text : {"", "0", "No", "o", "off", "x1"})
    EXPECT_FALSE(kernel::IsTrue(text)) << text;
}

TEST(Text, EditDistance) {
  EXPECT_EQ(kernel::EditDistance("KITTEN", "SITTING"), 3u);
  EXPECT_EQ(kernel::EditDistance("SITTING", "KITTEN"), 3u);
  EXPECT_EQ(kernel::EditDistance("", "ABC"), 3u);
  EXPECT_EQ(kernel::EditDistance("ABC", "ABC"), 0u);
  // Both texts are cut to 128 characters, all of which need replacing: the largest distance there
  // can be.
  EXPECT_EQ(kernel::EditDistance(std::string(300, 'A'), std::string(300, 'B')), 128u);
}

TEST(Text, HelpersForStrings) {
  EXPECT_THAT(kernel::Split(" a ,, b", ','), ElementsAre("a", "", "b"));
  EXPECT_THAT(kernel::Split("", ','), ElementsAre());
  EXPECT_TRUE(kernel::EqualNoCase("\xC9tang", "\xE9TANG"));
  // Case is ignored but the accent is not, unlike in the comparisons by base letter.
  EXPECT_FALSE(kernel::EqualNoCase("Etang", "\xE9tang"));
  // Names that are equal without case must have equal hashes, or a map would not find them.
  EXPECT_EQ(kernel::HashNoCase{}("KXDefault"), kernel::HashNoCase{}("kxdefault"));
  EXPECT_EQ(kernel::Format("%s-%03d", "GBR", 44), "GBR-044");
}

}  // namespace
