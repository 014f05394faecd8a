#include "engine/datafiles/records/code_text.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/datafiles/testing/test_record.h"

namespace {

using namespace datafiles;
using Bytes = std::vector<uint8_t>;
using enum CodeScheme;

TEST(CodeText, EachCountryHasItsScheme) {
  const Bytes point = {'P', 0x02, 0xFA, 0xF0, 0x80};  // 50000000
  struct {
    Bytes ancillary;
    CodeScheme scheme;
    uint16_t variant;
    uint32_t parameter;
    const char* text;  // empty: none
  } cases[] = {
      {point, kIdentifier, 0, 0, "50000000"},
      {point, kIdentifier, 1, 0, "P"},
      {point, kIdentifier, kWholeCode, 0, "P50000000"},
      {point, kSuffix, kWholeCode, 0, "P50000000"},  // asked without knowing the country
      {{'R', 0, 0, 0, 7}, kIdentifier, 0, 0, "00000007"},
      {{1}, kSuffix, 0, 0, "1A"},
      {{26}, kSuffix, 0, 0, "1Z"},
      {{27}, kSuffix, kWholeCode, 0, "2A"},
      {{234}, kSuffix, 0, 0, "9Z"},
      {{235}, kSuffix, 0, 0, ""},
      {{0}, kSuffix, 0, 0, ""},
      {{1}, kIdentifier, 0, 0, ""},
      {{0, 1, 2}, kNumeric, 0, 2, "1"},
      {{0, 1, 2}, kNumeric, 0, 0, "258"},
      {{3, 0, 9}, kSuffixAndNumber, 0, 0, "1C"},
      {{3, 0, 9}, kSuffixAndNumber, 1, 0, "9"},
      {{}, kSuffix, 0, 0, ""},
  };
  for (const auto& test : cases) {
    LL2Data data = TestRecord("P11:12; S11:High Street");
    data.objects[0].levels[0].ancillary = test.ancillary;
    data.objects[1].levels[0].ancillary = {};
    std::string text = "old";
    KXStatus status = CodeText(data, test.scheme, test.variant, test.parameter, &text);
    EXPECT_EQ(text, test.text);
    EXPECT_EQ(status, text.empty() ? kNoCodeText : 0) << test.text;
  }
  std::string text = "old";
  EXPECT_EQ(CodeText({}, kNone, 0, 0, &text), 0);
  EXPECT_EQ(text, "");
}

TEST(CodeText, MembersOfARangeHaveTheirOwn) {
  LL2Data data = TestRecord("S11:High Street");
  data.objects[0].levels[0].ancillary = {9};  // the deepest level counts
  LL2Level& level = AddTestRange(data, {kPremise, 0, 0}, 2, 2, 3);
  level.ancillary = {1, 2, 3};
  std::string text;
  EXPECT_EQ(CodeText(data, kSuffix, 0, 0, &text), 0);
  EXPECT_EQ(text, "1A");
  level.range.items[0].psMatch = "6";
  EXPECT_EQ(CodeText(data, kSuffix, 0, 0, &text), 0);
  EXPECT_EQ(text, "1C");

  // Without a chosen member it is open whether the address is a delivery point.
  level.ancillary = {'P', 0, 0, 0, 1, 'R', 0, 0, 0, 2, 'G', 0, 0, 0, 3};
  EXPECT_EQ(CodeText(data, kIdentifier, 1, 0, &text), 0);
  EXPECT_EQ(text, "G");
  level.range.items[0].psMatch.clear();
  EXPECT_EQ(CodeText(data, kIdentifier, 1, 0, &text), kNoCodeText);
  EXPECT_EQ(CodeText(data, kIdentifier, kWholeCode, 0, &text), 0);
  EXPECT_EQ(text, "00000001");
}

TEST(CodeText, BackToAncillaryBytes) {
  struct {
    const char* code;
    CodeScheme scheme;
    uint32_t parameter;
    KXStatus status;
    Bytes ancillary;
  } cases[] = {
      {"1A\x01"
       "2b\x01"
       "9Z",
       kSuffix,
       0,
       0,
       {1, 28, 234}},
      {"0A", kSuffix, 0, kNoCodeText, {}},
      {"1A\x01"
       "1",
       kSuffix,
       0,
       kNoCodeText,
       {}},
      {"p00000258", kIdentifier, 0, 0, {'P', 0, 0, 1, 2}},
      {"258", kIdentifier, 0, 0, {'R', 0, 0, 1, 2}},
      {"X258", kIdentifier, 0, kNoCodeText, {}},
      {"4294967296", kIdentifier, 0, kNoCodeText, {}},
      {"7\x01"
       "258",
       kNumeric,
       0,
       0,
       {0, 7, 1, 2}},
      {"258", kNumeric, 4, 0, {0, 0, 1, 2}},
      {"258", kNumeric, 1, kNoCodeText, {}},
      {"258", kNumeric, 9, kNoCodeText, {}},
      {"", kNumeric, 0, kNoCodeText, {}},
      {"1A", kSuffixAndNumber, 0, kSchemeNotServed, {}},
  };
  for (const auto& test : cases) {
    LL2Level level;
    EXPECT_EQ(AncillaryFromCode(level, test.code, test.scheme, test.parameter), test.status)
        << test.code;
    EXPECT_EQ(level.ancillary, test.ancillary) << test.code;
  }
  LL2Level level;
  level.ancillary = {1};
  EXPECT_EQ(AncillaryFromCode(level, "1B", kSuffix, 0), kHasAncillary);
}

}  // namespace
