#include "engine/indexes/dictionary/word_forms.h"

#include <gtest/gtest.h>

#include <vector>

#include "engine/indexes/dictionary/edit_distance.h"

namespace dictionary {
namespace {

TEST(WordForms, PostcodeTemplatesLetBlanksAndWildcardsPass) {
  const std::string templates[] = {"[A]", "AAN?NAA", "NNNNN"};
  for (const char* text : {"ab1 2cd", "AB12CD", "a?1  2cd.", "12395"}) {
    EXPECT_TRUE(BKSMatchPostcodeTemplate(text, templates)) << text;
  }
  for (const char* text : {"", "[a]", "ab1 2c", "ab1 2cde", "123956"}) {
    EXPECT_FALSE(BKSMatchPostcodeTemplate(text, templates)) << text;
  }
}

TEST(EditDistance, CountsDifferencesBesideWildcards) {
  const struct {
    const char *a, *b;
    int distance;
  } kCases[] = {{"AB*", "abcde", 0}, {"abcde", "A*E", 0},      {"A?C", "ABC", 0},
                {"ABC", "ABD", 1},   {"ABC", "", 3},           {"", "AB*", 2},
                {"XA?C", "ABC", 2},  {"kitten", "sitting", 3}, {"AX*", "ABCDE", 1}};
  for (const auto& [a, b, distance] : kCases) EXPECT_EQ(BKSEditDistance(a, b), distance) << a;
  EXPECT_EQ(BKSEditDistance(std::string(1000, 'a'), ""), 255);
}

}  // namespace
}  // namespace dictionary
