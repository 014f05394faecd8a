// Runs the rule scripts of the settings, such as "(L21M+C11E).S11X", on the record that was scored
// last. engine/settings/rule_script.h describes their bytes, rule_tests.cpp what each letter asks.
#pragma once

#include <span>
#include <string_view>

#include "engine/verification/matching/core/types/match.h"
#include "engine/verification/matching/core/types/state_table.h"

struct SLGInstance;

// What a script is asked about.
struct SLGScriptContext {
  const SLGElementStateTable& states;
  LL2Data& record;  // the test Z resets the name that matched
  matching::MapView map;
  SLGMatch* match = nullptr;       // the test R notes letters and flags in it
  uint16_t* confidence = nullptr;  // lowered by ItemConstraints and by the test R
  // With these, terms about names ask the name tokens.
  LL2Data* names = nullptr;
  matching::MapView name_map = {};
  bool trace = true;  // when details are traced at all
};

// An empty script holds; so whoever has a rule that is false when absent tests for that first.
// Bytes that are no script give some result, and do no harm.
bool SLGEvaluateScript(const SLGInstance& instance, std::span<const uint8_t> script,
                       const SLGScriptContext& context);

namespace matching {

// The element that the first four bytes of a term name.
DDFElementCode ElementOfRuleBytes(std::span<const uint8_t> bytes);

// As SLGEvaluateScript, traced as "Close=0+(1.!0) = 1" and the item that decided it.
bool RuleHolds(const SLGInstance& instance, std::string_view name, std::span<const uint8_t> script,
               const SLGScriptContext& context);

}  // namespace matching
