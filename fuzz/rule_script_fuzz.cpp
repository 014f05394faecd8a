// A rule that compiles must be one that engines can walk to its end.
#include <cstdlib>
#include <string_view>

#include "engine/settings/rule_script.h"

namespace {

using namespace settings;

bool Walks(const SLGRuleScript& script) {
  int depth = 0;
  size_t at = 0;
  while (at < script.size() && depth >= 0) {
    const uint8_t code = script[at];
    depth += (code == kRuleOpen) - (code == kRuleClose);
    at += code == kRuleFlagItem ? 2 : code >= kRuleOpen && code <= kRuleNot ? 1 : 5;
  }
  return at == script.size() && depth == 0;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view text(reinterpret_cast<const char*>(data), size);
  SLGRuleScript script;
  if (CompileRule(text, script) == 0 && !Walks(script)) abort();
  CompileStreetTypeCheck(text, script);
  return 0;
}
