/*
 * Parses the settings' stage texts into the instance's stage tables and evaluates them for the
 * tokens of a search. SLGParseStages has to come first: it adds a stage for each settings entry
 * that the search level admits, and the parsers then fill that stage by its number. The functions
 * at the end take the same number. They decide which tokens are terms of the stage, whether its
 * conditions hold and which edit distance a token gets. Marking the terms uses up the pending
 * changes of the tokens, so its result depends on the stages marked before.
 */
#include "engine/verification/matching/scoring/stage_scripts/stage_scripts.h"

#include <algorithm>
#include <bit>

#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/types/instance.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// Longer filter, distance and condition texts are cut here, without an error.
constexpr size_t kLongestStageText = 2047;
constexpr size_t kMostSelectors = 32;

// TDS stands before TD, with which it begins.
constexpr std::pair<std::string_view, SLGStageEngine::Kind> kEngineWords[] = {
    {"BKS", SLGStageEngine::Kind::kDictionary},
    {"TDS", SLGStageEngine::Kind::kTypedown},
    {"TD", SLGStageEngine::Kind::kTypedownStep},
    {"CSM", SLGStageEngine::Kind::kZip},
};
// Only the start of an option is compared, so characters behind the word are ignored.
constexpr std::pair<std::string_view, bool SLGStageEngine::*> kEngineOptions[] = {
    {"bksoneterm", &SLGStageEngine::one_term},
    {"ca", &SLGStageEngine::consider_all},
    {"sp", &SLGStageEngine::parents},
    {"st", &SLGStageEngine::scan_tree},
};

// The one or two digits at the start of the text; 0 without any.
uint16_t ReadSmallNumber(std::string_view text) {
  // Reading stops after two digits or at the first other character: "2,sp" gives 2, "125" gives
  // 12.
  uint16_t number = 0;
  for (const char digit :
       text.substr(0, std::min<size_t>(2, SkipWhile(text, 0, kernel::IsDigit)))) {
    number = number * 10 + (digit - '0');
  }
  return number;
}

// The text may still hold the options that follow, as in "min:2,sp", which is why only its start
// is examined.
bool ReadEngineOption(std::string_view text, SLGStageEngine& engine) {
  if (constexpr std::string_view kMinimum = "min:"; text.starts_with(kMinimum)) {
    engine.minimum = ReadSmallNumber(text.substr(kMinimum.size()));
    // "min:" without a digit is an error, not a minimum of 0.
    return kernel::IsDigit(CharAt(text, kMinimum.size()));
  }
  for (const auto& [word, option] : kEngineOptions) {
    if (text.starts_with(word)) return engine.*option = true;
  }
  return false;
}

// "BKSi,min:2,sp" becomes an immediate dictionary engine with a minimum of 2 and `parents` set.
// The letter for the timing has to follow the engine's word directly.
bool ReadEngine(std::string_view text, SLGStageEngine& engine) {
  const auto* named = std::ranges::find_if(
      kEngineWords, [&](const auto& word) { return text.starts_with(word.first); });
  if (named == std::end(kEngineWords)) return false;
  const char timing = CharAt(text, named->first.size());
  if (timing != 'i' && timing != 'a') return false;

  // This resets all options, so nothing from an earlier parse is left. The returns above leave the
  // engine untouched.
  engine = {.kind = named->second, .immediate = timing == 'i'};
  // Each round drops the text up to the next comma. A comma at the very end leaves an empty
  // option, which is an error.
  for (size_t comma; (comma = text.find(',')) != std::string_view::npos;) {
    text.remove_prefix(comma + 1);
    if (!ReadEngineOption(text, engine)) return false;
  }
  return true;
}

// "S11", or with 0 for "all": "S10", "S01", "S00".
KXStatus AddSelectors(const Options& options, std::string_view item,
                      settings::ElementList& selectors) {
  const bool has_form = item.size() >= 3 && DDFObjectFromLetter(item[0]) >= 0 &&
                        kernel::IsDigit(item[1]) && kernel::IsDigit(item[2]);
  if (!has_form)
    return KXReportError(support::kInvalidScript, "SLG: Error while parsing filter script");
  const auto object = static_cast<uint16_t>(DDFObjectFromLetter(item[0]));
  // Digits count from 1 and the codes from 0: "S21" is level 1, item 0. "S01" leaves the level
  // open but still makes a single selector.
  const uint16_t level = item[1] == '0' ? kAnyElement : item[1] - '1';
  if (item[2] != '0') {
    selectors.push_back({object, level, static_cast<uint16_t>(item[2] - '1')});
    return 0;
  }

  // With 0 as the last digit the selector is spelled out as the elements that the options list for
  // the object: "S10" takes those of level 0, "S00" takes them all.
  const settings::ElementList* elements = options.ElementsOf(object);
  if (elements == nullptr) {
    return KXReportError(support::kInvalidScript, level == kAnyElement
                                                      ? "SLG: Error parsing  filter script"
                                                      : "SLG: Error while parsing filter script");
  }
  for (const DDFElementCode& element : *elements) {
    if (level == kAnyElement || element.level == level) selectors.push_back(element);
  }
  return 0;
}

KXStatus SLGParseFilterSelectors(const Options& options, std::string_view text,
                                 settings::ElementList& selectors) {
  constexpr size_t kItemLength = 4;  // with the separator behind it
  // Selectors stand at fixed places: "S11,S21" is read at 0 and 4. A rest of fewer than three
  // characters, as in "S11,S2", is an error.
  for (size_t at = 0; at < text.size(); at += kItemLength) {
    RETURN_IF_ERROR(AddSelectors(options, text.substr(at), selectors));
  }
  // The limit applies after "S00" and the like have been spelled out, so a short text can exceed
  // it.
  if (selectors.size() <= kMostSelectors) return 0;
  return KXReportError(support::kInvalidScript, "SLG: Error while parsing filter script");
}

// Replaces the conditions with one expression for each part between semicolons.
KXStatus ParseConditions(SLGInstance& instance, uint16_t stage, std::string_view text,
                         std::vector<SLGScriptExpr>& conditions) {
  conditions.clear();
  if (kernel::EqualNoCase(text, "NULL")) return 0;
  // An empty text is one empty expression, which holds for no token.
  if (text.empty()) conditions.emplace_back();
  for (const std::string_view part : kernel::Split(text.substr(0, kLongestStageText), ';')) {
    RETURN_IF_ERROR(SLGParseScript(instance, part, stage, &conditions.emplace_back()));
  }
  return 0;
}

KXStatus AddStage(SLGInstance& instance, const settings::SearchStage& texts) {
  std::vector<Stage>& stages = instance.tables.stages;
  if (stages.size() == kMostStages)
    return KXReportError(support::kInvalidScript, "SLG: Too many stages");
  // The number is the place in the table, not in the settings, since stages that the search level
  // leaves out are not added.
  const auto number = static_cast<uint16_t>(stages.size());
  Stage& stage = stages.emplace_back();
  stage.MinTerms = texts.minTerms;
  stage.StoppingConfidence = texts.stoppingConfidence;
  stage.StopAt = texts.stopAt;

  // The stage has to be in the table by now, because the parsers below look it up by its number.
  // They add no stages, so the reference stays valid. The first error ends the parse and leaves
  // the stage partly filled.
  RETURN_IF_ERROR(SLGParseEngineScript(texts.engines, &stage.engine));
  RETURN_IF_ERROR(SLGParseTermScript(instance, number, texts.terms));
  RETURN_IF_ERROR(SLGParseFilterScript(instance, number, texts.termFilters));
  RETURN_IF_ERROR(SLGParseEditDistanceScript(instance, number, texts.editDistance));
  RETURN_IF_ERROR(SLGParseMustHaveScript(instance, number, texts.necessaryTerms));
  return SLGParseNotPresentScript(instance, number, texts.termsNotPresent);
}

// Moves a change from the token's pending ones to this stage, so that no later stage takes it
// again. A change that is not pending is ignored.
void TakeChange(SLGToken& token, TermChange change, uint32_t stage_bit) {
  if ((token.pending_changes & ChangeBit(change)) == 0) return;
  token.pending_changes &= ~ChangeBit(change);
  token.change_stages[static_cast<size_t>(change)] |= stage_bit;
}

}  // namespace
}  // namespace matching

KXStatus SLGParseStages(SLGInstance& instance) {
  instance.tables.stages.clear();
  instance.tables.place_searches = {};
  const auto level = static_cast<uint16_t>(instance.options.search_level);
  for (const settings::SearchStage& texts : instance.Settings().stages) {
    // `modes` has one bit for each search level: a value of 5 admits the stage at levels 0 and 2.
    if ((texts.modes >> level & 1) != 0) RETURN_IF_ERROR(matching::AddStage(instance, texts));
  }
  return 0;
}

KXStatus SLGParseEngineScript(std::string_view text, SLGStageEngine* engine) {
  if (matching::ReadEngine(text, *engine)) return 0;
  return KXReportError(support::kInvalidScript, "SLG: Error parsing engines script");
}

KXStatus SLGParseTermScript(SLGInstance& instance, uint16_t stage, std::string_view text) {
  return SLGParseScript(instance, text, stage, &instance.tables.stages[stage].terms);
}

KXStatus SLGParseFilterScript(SLGInstance& instance, uint16_t stage, std::string_view text) {
  text = text.substr(0, matching::kLongestStageText);
  // The flag belongs to the tables, not to the stage: a text with neither prefix leaves it as it
  // was, and one with a prefix sets it for all stages.
  if (text.starts_with("BF") || text.starts_with("NF")) {
    instance.tables.filter_by_own_items = text[0] == 'B';
    text.remove_prefix(std::min(text.size(), std::string_view("BF,").size()));
  }

  std::vector<SLGTermFilter>& filters = instance.tables.stages[stage].filters;
  filters.clear();
  // A filter counts only with its closing semicolon, so a filter cut off by the length limit is
  // dropped, not misread.
  for (size_t end; (end = text.find(';')) != std::string_view::npos; text.remove_prefix(end + 1)) {
    const std::string_view part = text.substr(0, end);
    const size_t colon = part.find(':');
    if (colon == std::string_view::npos) {
      return KXReportError(support::kInvalidScript, "SLG: Error while parsing filter script");
    }
    SLGTermFilter& filter = filters.emplace_back();
    RETURN_IF_ERROR(SLGParseScript(instance, part.substr(0, colon), stage, &filter.condition));
    RETURN_IF_ERROR(matching::SLGParseFilterSelectors(instance.options, part.substr(colon + 1),
                                                      filter.selectors));
  }
  return 0;
}

// "POSTCODE:0;DEF:1" gives one rule with distance 0 and a default of 1. The rules keep the order
// of the text, on which SLGStageEditDistance relies.
KXStatus SLGParseEditDistanceScript(SLGInstance& instance, uint16_t stage, std::string_view text) {
  matching::Stage& filled = instance.tables.stages[stage];
  filled.distances.clear();
  filled.default_distance = 0;
  for (const std::string_view part :
       kernel::Split(text.substr(0, matching::kLongestStageText), ';')) {
    if (kernel::StartsWithNoCase(part, "DEF")) {
      // A bare "DEF" is shorter than the prefix. The minimum keeps `substr` within the text, and
      // the default is then 0.
      const size_t digits = std::min(part.size(), std::string_view("DEF:").size());
      filled.default_distance = matching::ReadSmallNumber(part.substr(digits));
      continue;
    }
    // Empty parts, as between two semicolons, are no error here.
    if (part.empty()) continue;

    const size_t colon = part.find(':');
    if (colon == std::string_view::npos) {
      return KXReportError(support::kInvalidScript, "SLG: Error parsing edit distance script");
    }
    SLGEditDistanceRule& rule = filled.distances.emplace_back();
    rule.distance = matching::ReadSmallNumber(part.substr(colon + 1));
    RETURN_IF_ERROR(SLGParseScript(instance, part.substr(0, colon), stage, &rule.condition));
  }
  return 0;
}

KXStatus SLGParseMustHaveScript(SLGInstance& instance, uint16_t stage, std::string_view text) {
  return matching::ParseConditions(instance, stage, text,
                                   instance.tables.stages[stage].necessary_terms);
}

KXStatus SLGParseNotPresentScript(SLGInstance& instance, uint16_t stage, std::string_view text) {
  return matching::ParseConditions(instance, stage, text,
                                   instance.tables.stages[stage].terms_not_present);
}

// Call this once for each stage, in ascending order: a second call for the same stage would hand
// it changes meant for later ones.
void SLGTextApplyStageTokenMasks(SLGInstance& instance, uint16_t stage) {
  using matching::TermChange;
  // Each stage has one bit of 32, so a stage number has to stay below 32.
  const uint32_t stage_bit = uint32_t{1} << stage;
  for (size_t index = 0; index < instance.request.tokens.size(); ++index) {
    SLGToken& token = instance.request.tokens[index];
    const bool is_chosen = SLGScriptHolds(instance, instance.tables.stages[stage].terms, index);
    if (!is_chosen || token.objects == 0) continue;

    token.term_stages |= stage_bit;
    // The country rules do not use up the stage's turn. A token with these and two other changes
    // pending gets the rules and the first other change in its first stage, and the last change in
    // its next one.
    matching::TakeChange(token, TermChange::kCountryRules, stage_bit);
    // `countr_zero` finds the lowest pending bit, so changes are taken in the order of their bits.
    // Without the check an empty mask would give a number that is no change.
    if (token.pending_changes != 0) {
      const auto first = static_cast<TermChange>(std::countr_zero(token.pending_changes));
      matching::TakeChange(token, first, stage_bit);
    }
  }
}

// Different tokens may meet different conditions. Without tokens, any necessary term fails the
// stage, while terms that must be absent cannot.
bool SLGStageConditionsHold(SLGInstance& instance, uint16_t stage) {
  const auto holds_for_some_token = [&](const SLGScriptExpr& condition) {
    for (size_t token = 0; token < instance.request.tokens.size(); ++token) {
      if (SLGScriptHolds(instance, condition, token)) return true;
    }
    return false;
  };
  const matching::Stage& scripts = instance.tables.stages[stage];
  // Empty lists, as from "NULL", pass both tests. The empty expression, which holds for no token,
  // always fails the first test and never the second.
  return std::ranges::all_of(scripts.necessary_terms, holds_for_some_token) &&
         std::ranges::none_of(scripts.terms_not_present, holds_for_some_token);
}

uint16_t SLGStageEditDistance(SLGInstance& instance, uint16_t stage, size_t token) {
  const matching::Stage& scripts = instance.tables.stages[stage];
  // The first rule that holds wins, so a narrow expression has to stand before a wider one.
  for (const SLGEditDistanceRule& rule : scripts.distances) {
    if (SLGScriptHolds(instance, rule.condition, token)) return rule.distance;
  }
  return scripts.default_distance;
}
