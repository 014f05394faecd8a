#include "engine/settings/condition_tree.h"

#include <gtest/gtest.h>

#include <string>

namespace settings {
namespace {

// An address with a street "High Street" and a building "12", seen by a text "Annexe" that has the
// qualifier "FLAT". Elements count as found by their code.
class Address {
 public:
  bool Holds(const char* text) {
    Condition condition;
    EXPECT_TRUE(ParseCondition(text, condition)) << text;
    return DDFEvaluateCondition(condition, tests_);
  }

 private:
  bool Leaf(const Condition& node) {
    if (node.kind == ConditionKind::kLetters) return letters_;
    if (node.kind == ConditionKind::kDigits) return !letters_;
    if (node.text == "*" || node.text == "1") return true;
    letters_ = node.text != "P11";
    return node.text.empty() || node.text == "P11" || node.text == "S11";
  }

  ConditionTests tests_ = {[this](const Condition& node) { return Leaf(node); },
                           [](const Condition& leaf) { return leaf.text == "FLAT"; }};
  bool letters_ = false;
};

TEST(ConditionTree, EvaluatesWhatIsWritten) {
  const struct {
    const char* text;
    bool holds;
  } cases[] =
      {
          {"*", true},           {"!P12.:A", true},  // the form in which data sets use it most
          {"!P11.:A", false},    {"P12+P11", true},
          {"P12+S11.P11", true}, {"(P12+S11).O11", false},
          {"P11:N", true},       {"P11:A", false},
          {"P12:A", true},  // judges what the leaf left behind, found or not
          {"\"FLAT\"", true},    {"\"UNIT\" + !1", false},
      };
  for (const auto& c : cases) EXPECT_EQ(Address().Holds(c.text), c.holds) << c.text;
}

TEST(ConditionTree, RefusesWhatDoesNotParse) {
  const std::string deep = std::string(10000, '!') + "P11";
  const std::string nested = std::string(10000, '(') + "P11";
  for (const std::string& text :
       std::initializer_list<std::string>{"", "P11.", "+P11", "(P11", "P11)", "Q11", "P1111",
                                          "P11:X", "\"FLAT", "P11 S11", deep, nested}) {
    Condition condition;
    EXPECT_FALSE(ParseCondition(text, condition)) << text.substr(0, 20);
  }
}

}  // namespace
}  // namespace settings
