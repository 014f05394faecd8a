// A rule that belongs to the Australian search itself, written as the settings write theirs.
#pragma once

#include <cassert>

#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/position/rule_evaluation.h"

namespace matching::australia {

class BuiltInRule {
 public:
  // A rule without a label is not traced.
  BuiltInRule(std::string_view label, std::string_view text) : label_(label) {
    [[maybe_unused]] const KXStatus status = settings::CompileRule(text, script_);
    assert(status == 0);
  }

  // Asking changes neither a match nor its confidence.
  bool Holds(const SLGInstance& instance, const SLGScriptContext& scored) const {
    return RuleHolds(instance, label_, script_,
                     {.states = scored.states,
                      .record = scored.record,
                      .map = scored.map,
                      .trace = !label_.empty()});
  }

 private:
  std::string_view label_;
  SLGRuleScript script_;
};

// The locality has matched by one of its own names, and nothing is left over beside it.
inline constexpr std::string_view kLocalityRule = "(L21M+L22M).!(L21U+L21I+L22U+L22I)";

inline void Tell(const SLGInstance& instance, std::string_view text) {
  if (instance.trace.Detail()) instance.trace.Write(text);
}

}  // namespace matching::australia
