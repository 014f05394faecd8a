// A typed line, and behind it any settings for left-over text: rules, templates and lists.
#include "engine/verification/matching/rules/leftovers/retention_rules.h"
#include "engine/verification/matching/rules/leftovers/templates.h"
#include "engine/verification/matching/rules/leftovers/unused_text.h"
#include "engine/verification/matching/testing/scoring_rig.h"

namespace {

// Null when the lines are refused.
std::shared_ptr<const DDFVelmoraSettings> SettingsOf(std::string_view lines) {
  DDFCreateInstance create{.data = kernel::IniFromText(matching::kRigSettings)};
  // The lines come under a header of their own and are laid over the rig's settings, which stay
  // the base data.
  create.overrides = kernel::IniFromText("[Override.Velmora]\n" + std::string(lines) + "\n");
  if (DDFDispatch(create) != 0) return nullptr;
  DDFGetRecord<DDFVelmoraSettings> request{.instance = create.instance.get()};
  return DDFDispatch(request) == 0 ? request.record : nullptr;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  // Without a line end find gives npos, which becomes the size: the whole input is then the typed
  // line and the settings are empty.
  const size_t line_end = std::min(bytes.find('\n'), bytes.size());
  // What is cut off here is dropped. It does not slip into the settings, which still begin at
  // line_end.
  const std::string_view line = bytes.substr(0, std::min(line_end, matching::kLongestTokenText));
  (void)SLGTextMatchTemplate(line, bytes.substr(line_end));

  const auto settings = SettingsOf(bytes.substr(line_end));
  // The pieces between commas are counted before the line is typed, so a line with more than
  // kMostTokens of them never reaches the rig.
  if (settings == nullptr || kernel::Split(line, ',').size() > kMostTokens) return 0;
  matching::ScoringRig rig({}, size % 2 == 0 ? DataSetKind::kCan : DataSetKind::kFrx);
  rig.Type(line);
  rig.Score("P11:12; S11:High^Street\\Old^Road; S12:RR^2; L21:Anytown");

  SLGInstance& instance = rig.instance;
  // No search runs here, so the match just scored is entered as the best one by hand.
  instance.search.best = rig.match;
  instance.search.best.data = rig.record;
  // These go in only after scoring, so the input's settings act on the left-over text and not on
  // the match.
  instance.tables.settings = settings;
  instance.tables.tag_count = 12;
  instance.options.EnhancePartSpent = true;
  SLGTextRetainUnusedAll(instance);
  SLGTextInsertUnmatchedAll(instance);
  (void)SLGTextApplyRetentionRules(instance);
  return 0;
}
