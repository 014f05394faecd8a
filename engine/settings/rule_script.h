// Rules about the elements of an address, compiled to the bytes that the matching engine evaluates
// and that its clients send.
//
// Written, a rule is made of terms "S11M": an element and a test letter. "." is and, "+" is or, one
// kind in a group; "!" negates the next item; "(" and ")" hold a group. An empty rule always holds.
// Compiled, a term is five bytes {object, level, tag, sub-item, test}, numbers from 0, 255 for any
// and for no sub-item; the marks are the bytes below.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/types.h"

using SLGRuleScript = std::vector<uint8_t>;

namespace settings {

inline constexpr uint8_t kRuleOpen = 100;
inline constexpr uint8_t kRuleClose = 101;
inline constexpr uint8_t kRuleOr = 102;
inline constexpr uint8_t kRuleAnd = 103;
inline constexpr uint8_t kRuleNot = 104;
inline constexpr uint8_t kRuleFlagItem = 130;  // followed by the byte 25: the United States flag
// Only in StreetTypeCheck, whose items are elements without a test or rules behind the rule mark.
inline constexpr uint8_t kRuleColon = 120;
inline constexpr uint8_t kRuleSeparator = 121;
inline constexpr uint8_t kRuleRule = 122;

inline constexpr uint8_t kRuleAny = 255;

// Number of a test letter, or -1.
int32_t RuleTest(char letter);
// A rule, or an item of one, as it is written in settings.
std::string RuleText(std::span<const uint8_t> script);

// 0, -4786 for a rule that does not parse, or -4789 for one that mixes "." and "+" in a group.
// Reports nothing.
[[nodiscard]] KXStatus CompileRule(std::string_view text, SLGRuleScript& script);
[[nodiscard]] KXStatus CompileStreetTypeCheck(std::string_view text, SLGRuleScript& script);

// Whether bytes from outside are a rule that CompileRule could have made.
bool IsWellFormedRule(std::span<const uint8_t> script);

}  // namespace settings
