#include "engine/indexes/keyfinder/telephone.h"

#include <gmock/gmock.h>

#include "engine/settings/settings.h"
#include "kernel/text/text.h"

namespace keyfinder {
namespace {

constexpr char kPatterns[] = "TPSFPSPatterns=01632,6,5,,0,Sample town\n+0171,7,4,0207,3\n+0,0\n";
constexpr char kOnePattern[] = "TPSFPSPatterns=01632,6,5,,0,Sample town\n";

struct Prepared {
  KFCPreProcess request;
  std::string trace = {};
};

Prepared Prepare(const char* data, const std::string& settings, KFCPreProcess request) {
  Prepared prepared{request};
  DDFCreateInstance create{
      .data = kernel::IniFromText("[KeyFinderPreProcessor]\n" + std::string(data))};
  EXPECT_EQ(0, DDFDispatch(create));
  KFCOpenPreProcessor open{kernel::IniFromText("[Own]\n" + settings), "Own", create.instance.get(),
                           [&](uint32_t, const char* text, const char* detail) {
                             prepared.trace +=
                                 std::string(text) + (detail != nullptr ? detail : "");
                           }};
  EXPECT_EQ(0, KFCDispatch(open));
  prepared.request.pre_processor = open.pre_processor.get();
  EXPECT_EQ(request.type > kKeypadNumber ? kUnknownNumberType : 0, KFCDispatch(prepared.request));
  return prepared;
}

TEST(Telephone, BringsNumbersIntoTheirNationalForm) {
  const std::string area = "DefaultTelephoneAreaCode=01632\n";
  const struct {
    const char* data;
    std::string settings;
    const char* text;
    uint32_t request_flags;
    const char* number;
    uint32_t flags;
    bool recognised;
    const char* trace;
  } cases[] = {
      {kPatterns, "", "+44 (0)1632 960040", 0, "01632960040", 0x5, true,
       "    Perfect match with pattern: 01632 xxxxxx, Pattern (Sample town)\n"},
      {kPatterns, "", "01632960040", kSplitAreaCode, "01632 960040", 0x14, true, "Split in areas"},
      {kOnePattern, "", "0163296004", 0, "0163296004", kWrongLength, false,
       "(got 10 chars, expected 11 chars)"},
      {kPatterns, "", "0163296004", 0, "0163296004", kPerfectMatch, true, "pattern: 0, "},
      {kPatterns, "", "0171 1234567", kSplitAreaCode, "020 71234567", 0x12, true,
       "    Matches rewrite rule: 0171 xxxxxxx -> 020 7xxxxxxx (No description)\n"},
      {kPatterns, "AllowTelephoneRecodes=No\n", "0171 1234567", 0, "01711234567", 0, true,
       "rule disabled"},
      {kOnePattern, area, "960040", kSplitAreaCode, "01632 960040", 0x52, true, "code :01632"},
      {kOnePattern, area, "96004", 0, "0163296004", 0x4A, false, "Number not fully recognised"},
      {kOnePattern, area, "+44 114 4960110", 0, "01144960110", 0x1, false, "No match at all"},
      {kOnePattern, area + "StrictDefaultAreaCode=No\n", "96004", 0, "0163296004", 0x42, true,
       "Telephone/Fax number recoded\nNumber used for searching: 0163296004\n\n"},
      {kOnePattern, area + "AllowTelephoneRecodes=No\n", "960040", 0, "960040", 0, false,
       "No match at all"},
      {kOnePattern, "AllowInternationalNumbers=No\n", "+441632", 0, "+441632", 0x1, false, ""},
      {"InternationalDiallingCodes=0033\n", "", "0033 44", 0, "044", 0x1, true,
       "International prefix removed"},
      {"", "", "1234567890123456789012345", 0, "", 0, false, "to emptry string"},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.settings + one.text);
    const auto [request, trace] =
        Prepare(one.data, one.settings, {nullptr, one.text, kTelephoneNumber, one.request_flags});
    EXPECT_EQ(one.number, request.number);
    EXPECT_EQ(one.flags, request.result_flags);
    EXPECT_EQ(one.recognised, request.recognised);
    EXPECT_THAT(trace, testing::HasSubstr(one.trace));
  }
}

TEST(Telephone, FindsTheNumbersInAField) {
  DDFCreateInstance create{
      .data = kernel::IniFromText("[KeyFinderPreProcessor]\n" + std::string(kOnePattern))};
  ASSERT_EQ(0, DDFDispatch(create));
  KFCOpenPreProcessor open{.settings = create.instance.get()};
  ASSERT_EQ(0, KFCDispatch(open));
  for (const auto& [text, numbers] : std::initializer_list<std::pair<const char*, const char*>>{
           {"Tel. +44 (0)1632/960040 (shop)", "01632960040"},
           {"1632960040.0", "01632960040"},
           {"01632 960040 ext. 4", "01632960040"},
           {"01632 960040 4", "01632960040"},
           {"07700 900123 01632 960040", "07700900123 01632960040"},
           {"07700 900123/07700 900124", "07700900123 07700900124"},
           {"+44 7700 900123, 1632960040", "07700900123 01632960040"},
           {"+49 1632 960040", "+491632960040"},
           {"ext. 40", ""},
       }) {
    KFCFindNumbers find{open.pre_processor.get(), text};
    ASSERT_EQ(0, KFCDispatch(find));
    EXPECT_EQ(kernel::Join(find.numbers, " "), numbers) << text;
  }
}

TEST(Telephone, ReadsLettersAsTheirKeys) {
  const KFCPreProcess whole = Prepare("", "", {nullptr, "1800 Samplez", kKeypadNumber}).request;
  EXPECT_EQ("1800726753", whole.number);
  EXPECT_TRUE(whole.recognised);
  EXPECT_FALSE(Prepare("", "", {nullptr, "555-HELP", kKeypadNumber}).request.recognised);
  Prepare("", "", {nullptr, "1", 2});
}

}  // namespace
}  // namespace keyfinder
