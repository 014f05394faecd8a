#include "engine/typing/single_line/line_terms.h"

#include <gtest/gtest.h>

#include "engine/tokeniser/tokeniser.h"
#include "engine/typing/single_line/testing/test_single_line.h"
#include "kernel/testing/test_kernel.h"

namespace single_line {
namespace {

using settings::TextFilter;

std::string TermsOf(const LineRules& rules, std::string_view text) {
  Line line;
  const KXStatus status = BKCPrepareTerms(rules, kernel::FromUtf8(text), false, &line);
  std::string terms = status != 0 ? std::to_string(status) : "";
  for (const Item& item : line.items) {
    terms +=
        item.text + (item.filter.empty() ? "|" : "@" + std::to_string(item.filter[0].object) + "|");
  }
  return terms;
}

LineRules RulesWith(DDFBrenvikRecord record) {
  record.constraints = {{'S', {{datafiles::kStreet}}}, {'X', {{datafiles::kPostcode}}}};
  constexpr DDFElementCode kElements[] = {{datafiles::kPremise, 0, 0}, {datafiles::kPoBox, 0, 0}};
  return {std::make_shared<DDFBrenvikRecord>(record), std::make_shared<DDFCommonRecord>(),
          DataSetKind::kUnknown, FiltersOfTerms(record, kElements, house_numbers::HabitsOf({}))};
}

TEST(LineTerms, AreCutAtSeparatorsAndCleaned) {
  DDFBrenvikRecord record;
  record.termSeparators = ";";
  EXPECT_EQ(TermsOf(RulesWith(record), "a. , b;c"), "a.|b|c|");
  record.termSeparators = ",;";
  record.removePunctuation = true;
  record.retained = "-*";
  const LineRules rules = RulesWith(record);
  EXPECT_EQ(TermsOf(rules, " 5-7 (Église) St.@s ;, @s, any*@q;"), "5-7 Eglise St@3|any*|");
  EXPECT_EQ(TermsOf(rules, "*;?"), "-8653");
}

TEST(LineTerms, AreRewrittenWhereARuleMayStand) {
  const char* kLine = "ab x,1 ab,abc,x ab,xy ab z,x ab north,xab,x ab 1";
  const std::pair<uint32_t, const char*> kCases[] = {
      {TextFilter::kS, "ZZ x|1 ZZ|abc|x ab|xy ab z|x ab north|xab|x ab 1|"},
      {TextFilter::kT, "ZZ x|1 ZZ|ZZc|x ZZ|xy ZZ z|x ZZ north|xab|x ZZ 1|"},
      {TextFilter::kE, "ab x|1 ZZ|abc|x ZZ|xy ab z|x ZZ north|xab|x ZZ 1|"},
      {TextFilter::kP, "ab x|1 ab|abc|x ab|xy ZZ z|x ab north|xab|x ab 1|"},
      {TextFilter::kD, "ab x|1 ab|abc|x ab|xy ab z|x ab north|xZZ|x ab 1|"},
      {TextFilter::kM, "ab x|1 ab|abc|x ab|xy ZZ z|x ZZ north|xab|x ZZ 1|"}};
  DDFBrenvikRecord record;
  record.locators = {{"North", ""}};
  for (const auto& [flags, terms] : kCases) {
    record.filters = {{.replacement = "ZZ", .pattern = "AB", .flags = flags}};
    EXPECT_EQ(TermsOf(RulesWith(record), kLine), terms);
  }
  record.filters = {{"PO Box #", "P.O. Box #", datafiles::kPoBox, 0xFF, 0xFF, TextFilter::kS},
                    {"$ #", "# $", datafiles::kPremise, 0xFF, 0xFF, TextFilter::kS},
                    {"never", "box", datafiles::kPremise, 0x02, 0xFF, TextFilter::kT},
                    {"never", "box", datafiles::kStreet, 0xFF, 0xFF, TextFilter::kT}};
  const LineRules rules = RulesWith(record);
  EXPECT_EQ(TermsOf(rules, "pobox7,p. o box 8,3a flat"), "PO Box 7|PO Box 8|flat 3a|");
}

TEST(LineTerms, LeaveOutWhatSaysThatANumberFollowsButKeepPostcodes) {
  LineRules rules = RulesWith({});
  EXPECT_EQ(TermsOf(rules, "No. 5 High St,NR2 0AB,Num 7,NR2,D04 NR12"),
            "5 High St|NR2 0AB|7|NR2|D04 NR12|");
  rules.habits = &house_numbers::HabitsOf("NLD");
  EXPECT_EQ(TermsOf(rules, "9999 NR 17,Dijkweg nr. 17,Plein 1944 nr 7"),
            "9999 NR 17|Dijkweg 17|Plein 1944 7|");
}

}  // namespace
}  // namespace single_line
