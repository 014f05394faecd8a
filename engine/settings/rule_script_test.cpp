/*
 * Checks the rule compiler from both sides: texts that must become exact bytes, and texts that
 * must be refused with a given status. The accepted rules are also written back with RuleText and
 * compiled again, which ties the two functions together without fixing how RuleText spells a rule.
 */
#include "engine/settings/rule_script.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/settings/settings.h"

namespace settings {
namespace {

constexpr uint8_t kAny = kRuleAny;

TEST(RuleScript, CompilesToTheBytesThatEnginesExchange) {
  const struct {
    const char* text;
    SLGRuleScript script;
  } cases[] = {
      {"", {}},
      {"!S11O.C11X.S113X", {104, 3, 0, 0, kAny, 5, 103, 4, 0, 0, kAny, 7, 103, 3, 0, 0, 2, 7}},
      {"(P11M+P12M).S10M",
       {100, 0, 0, 0, kAny, 0, 102, 0, 0, 1, kAny, 0, 101, 103, 3, 0, kAny, kAny, 0}},
      {" s11e + [25] ", {3, 0, 0, kAny, 1, 102, 130, 25}},
      {"L210[21]", {6, 1, 0, kAny, 21}},
      {"P00M", {0, kAny, kAny, kAny, 0}},
      {"((N11W))", {100, 100, 11, 0, 0, kAny, 27, 101, 101}},
  };
  for (const auto& c : cases) {
    // The stale byte shows that compiling replaces what the script held, even when the rule is
    // empty.
    SLGRuleScript script = {99};
    EXPECT_EQ(CompileRule(c.text, script), 0) << c.text;
    EXPECT_EQ(script, c.script) << c.text;
    EXPECT_EQ(CompileRule(RuleText(c.script), script), 0) << RuleText(c.script);
    EXPECT_EQ(script, c.script) << RuleText(c.script);
  }
}

TEST(RuleScript, RefusesWhatItCannotKeepAsWritten) {
  // Nesting this deep is refused although the brackets balance.
  const std::string deep(1000, '(');
  const std::string group = "S11M" + std::string(1000, ')');
  std::string longest = "S11M";
  while (longest.size() < 0xFFFF) longest += ".S11M";
  const struct {
    std::string text;
    KXStatus status;
  } cases[] = {
      {"P11M+S11M.C11M", kAmbiguousRule},
      {"(P11M.S11M+C11M)", kAmbiguousRule},
      {"P1M", kInvalidRule},
      {"P11", kInvalidRule},
      {"(P11M", kInvalidRule},
      {"P11M)", kInvalidRule},
      {"Z11M", kInvalidRule},
      {"P11M.", kInvalidRule},
      {"P11M S11M", kInvalidRule},
      {"!!P11M", kInvalidRule},
      {"()", kInvalidRule},
      {"[24]", kInvalidRule},
      {"P11[28]", kInvalidRule},
      {"P11[300]", kInvalidRule},
      {deep + group, kInvalidRule},
      {longest, kInvalidRule},
  };
  for (const auto& c : cases) {
    SLGRuleScript script;
    EXPECT_EQ(CompileRule(c.text, script), c.status) << c.text.substr(0, 40);
    EXPECT_TRUE(script.empty()) << c.text.substr(0, 40);
  }
}

TEST(RuleScript, StreetTypeCheckAddsElementsAndRules) {
  SLGRuleScript script;
  EXPECT_EQ(CompileStreetTypeCheck("S11M:S111,%S112M,L21", script), 0);
  // S111 stands as four bytes without a test, its sub-item 1 counted from 0. "%" becomes 122 and
  // is followed by a whole five-byte term.
  EXPECT_EQ(script, (SLGRuleScript{3,   0, 0, kAny, 0, 120, 3,   0, 0, 0, 121,
                                   122, 3, 0, 0,    1, 0,   121, 6, 1, 0, kAny}));
  for (const char* text : {"S11M", "S11M:", "S11M:S11M", "S11M:S11,", "S11M:%"}) {
    EXPECT_EQ(CompileStreetTypeCheck(text, script), kInvalidRule) << text;
  }
}

}  // namespace
}  // namespace settings
