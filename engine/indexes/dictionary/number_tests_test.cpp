/*
 * Runs the number tests, the postcode templates and the edit distance over tables of short texts,
 * each with the answer it must get. A failed check in a table prints its text or the first of its
 * pair, except among the French numbers.
 */
#include "engine/indexes/dictionary/number_tests.h"

#include <gtest/gtest.h>

#include <vector>

#include "engine/indexes/dictionary/edit_distance.h"

namespace dictionary {
namespace {

TEST(NumberTests, KnowTheHouseNumbersOfEachCountry) {
  // Many of the texts lie just beside a limit: the generic test takes "12a" but not "12ab", the
  // German one "12ab" but not "12abc". The accented letter of "12\xE9" is a single byte and counts
  // as one letter.
  const struct {
    NumberTest test;
    std::vector<const char*> numbers, others;
  } kCases[] = {
      {BKSNumberGeneric,
       {"12", "#12", "12a", "12-a", "5-7", "2/14", "12 1/2", "12\xE9"},
       {"", "a", "12ab", "5th", "12 x", "12-ab", "a-a", "a12", "*12", "12 high street"}},
      {BKSNumberDEU, {"12", "12ab"}, {"12abc", "ab"}},
      {BKSNumberNLD, {"12", "12-III", "12 bis", "1234 AB"}, {"a12", "12--3", "12 hoogstraat"}},
      {BKSNumberSGP, {"12", "BLK12a", "a", "a12", "a-12"}, {"blk", "blk 12", "ab", "a12b"}},
      {BKSNumberUSA, {"12", "12 1/2", "A", "ny", "5th", "a1b"}, {"12 X", "abc", "a b", ""}},
      {BKSNumberCAN, {"a", "a ", "12a"}, {"ab", "a 1"}},
      {BKSIsFraction, {"1/2", "11/12a", "1/2 main"}, {"1/", "/2", "1/2ab", "12"}},
      {BKSIsGridReference, {"N12W345", "w1n2"}, {"N12N3", "N12W", "N1W2 x", "NW2"}},
  };
  for (const auto& [test, numbers, others] : kCases) {
    for (const char* text : numbers) EXPECT_TRUE(test(text)) << text;
    for (const char* text : others) EXPECT_FALSE(test(text)) << text;
  }
  // "12bis" has too many letters for the plain test and passes only as a listed addition; "mai" is
  // none.
  const NumberTests french = NumberTestsOf(settings::HabitsOf("FRX"));
  for (const char* text : {"12", "12a", "12bis", "12Quater"}) EXPECT_TRUE(french.IsNumber(text));
  for (const char* text : {"1er", "8mai", "12bis rue"}) EXPECT_FALSE(french.IsNumber(text));
}

TEST(NumberTests, PostcodeTemplatesLetBlanksAndWildcardsPass) {
  // One fitting template is enough, and "[A]", which fits nothing, must not keep the later ones
  // from being tried.
  const std::string templates[] = {"[A]", "AAN?NAA", "NNNNN"};
  for (const char* text : {"ab1 2cd", "AB12CD", "a?1  2cd.", "12395"}) {
    EXPECT_TRUE(BKSMatchPostcodeTemplate(text, templates)) << text;
  }
  for (const char* text : {"", "[a]", "ab1 2c", "ab1 2cde", "123956"}) {
    EXPECT_FALSE(BKSMatchPostcodeTemplate(text, templates)) << text;
  }
}

TEST(EditDistance, CountsDifferencesBesideWildcards) {
  // A star is free even where it covers nothing: "AB*" is 2 from "" for its letters alone. In
  // "AX*" only the X is wrong, as the star takes CDE.
  const struct {
    const char *a, *b;
    int distance;
  } kCases[] = {{"AB*", "abcde", 0}, {"abcde", "A*E", 0},      {"A?C", "ABC", 0},
                {"ABC", "ABD", 1},   {"ABC", "", 3},           {"", "AB*", 2},
                {"XA?C", "ABC", 2},  {"kitten", "sitting", 3}, {"AX*", "ABCDE", 1}};
  for (const auto& [a, b, distance] : kCases) EXPECT_EQ(BKSEditDistance(a, b), distance) << a;
  // The distance stops at 255, though a thousand letters are missing.
  EXPECT_EQ(BKSEditDistance(std::string(1000, 'a'), ""), 255);
}

}  // namespace
}  // namespace dictionary
