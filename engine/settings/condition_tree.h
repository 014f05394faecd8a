// Conditions about an address being formatted. Settings hold them; what a leaf means is for the
// caller to say.
//
// Written: "+" or, "." and, "!" not, parentheses; a leaf is an element code, "*", "1" or a text in
// quotes; ":A" or ":N" behind it asks for letters only or for digits in what the leaf found.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/element_code.h"

namespace settings {

enum class ConditionKind : uint16_t {
  kLeaf = 0,
  kAnd = 1,
  kOr = 2,
  kNot = 3,
  kLetters = 4,
  kDigits = 5,
  kQualifier = 6,
};

struct Condition {
  ConditionKind kind = ConditionKind::kLeaf;
  std::string text;              // of a leaf; empty: the value itself
  DDFElementCode element;        // of a leaf that names one
  std::vector<Condition> parts;  // operands, from left to right
};

struct ConditionTests {
  std::function<bool(const Condition& node)> leaf;
  std::function<bool(const Condition& leaf)> qualifier;
};

// False when the text does not parse.
bool ParseCondition(std::string_view text, Condition& condition);

}  // namespace settings

// For letters and digits the operand is evaluated, and its result is not used: the leaf test is
// then asked about the node itself, to judge what the operand has found.
bool DDFEvaluateCondition(const settings::Condition& node, const settings::ConditionTests& tests);
