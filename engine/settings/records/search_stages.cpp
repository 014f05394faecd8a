#include <algorithm>
#include <unordered_map>

#include "engine/settings/records/matching_record.h"
#include "engine/settings/records/record_readers.h"
#include "engine/settings/references.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

// The stages of a search. Their scripts are kept as texts for the matching engine to parse; what it
// has no room for, or would never finish, is refused here.
namespace settings {
namespace {

// What the matching engine has room for.
constexpr size_t kMostStages = 20;
constexpr size_t kMostSelectors = 32;
constexpr size_t kLongestStageScript = 2047;

constexpr std::string_view kModeLetters = "VFESX";

void ReadModes(const Value& value, SearchStage& stage) {
  for (char letter : kernel::Trim(value.First())) {
    const size_t mode = kModeLetters.find(letter);
    if (mode == std::string_view::npos) return value.Refuse();
    stage.modes = static_cast<uint16_t>(stage.modes | 1U << mode);
  }
}

template <std::string SearchStage::*member>
void ReadScript(const Value& value, SearchStage& stage) {
  stage.*member = value.First();
  if ((stage.*member).size() > kLongestStageScript) value.Refuse();
}

// "DEF:1;POSTCODE:0": distances by expression, one of them for all other terms.
void ReadEditDistance(const Value& value, SearchStage& stage) {
  ReadScript<&SearchStage::editDistance>(value, stage);
  auto parts = kernel::Split(stage.editDistance, ';');
  const auto defaults = std::ranges::count_if(
      parts, [](std::string_view part) { return kernel::StartsWithNoCase(part, "DEF"); });
  if (defaults != 1) value.Refuse();
}

// "BF,POSTCODE:C11,C21;": behind the colon, selectors of four characters with their separator.
void ReadTermFilters(const Value& value, SearchStage& stage) {
  ReadScript<&SearchStage::termFilters>(value, stage);
  for (std::string_view part : kernel::Split(stage.termFilters, ';')) {
    const size_t colon = part.find(':');
    if (colon == std::string_view::npos) continue;
    const size_t selectors = (part.size() - colon - 1 + 3) / 4;  // the last may end early
    if (selectors > kMostSelectors) value.Refuse();
  }
}

// Each with as many lines as there are stages.
constexpr Key<SearchStage> kStageKeys[] = {
    {"SearchModes", ReadModes},
    {"Engines", ReadScript<&SearchStage::engines>},
    {"Terms", ReadScript<&SearchStage::terms>},
    {"TermFilters", ReadTermFilters},
    {"EditDistance", ReadEditDistance},
    {"NecessaryTerms", ReadScript<&SearchStage::necessaryTerms>},
    {"TermsNotPresent", ReadScript<&SearchStage::termsNotPresent>},
    {"MinTerms", ReadNumber<&SearchStage::minTerms>},
    {"StoppingConfidence", ReadNumber<&SearchStage::stoppingConfidence>},
    {"StopAt", ReadRule<&SearchStage::stopAt>, "MayStopAt"},
};

void ReadStages(SectionReader& section, std::vector<SearchStage>& stages) {
  std::optional<Value> count = section.Need("SearchStageCount");
  if (!count) return;
  const uint32_t number = count->Number(0);
  if (number < 1 || number > kMostStages) return count->Refuse();
  stages.resize(number);
  for (const Key<SearchStage>& key : kStageKeys) {
    if (!section.Ok()) return;
    std::optional<Value> value = section.Find(key);
    if (!value) return section.Refuse(key.name);
    if (value->Lines().size() != stages.size()) return value->Refuse();
    for (size_t i = 0; i < stages.size(); ++i) key.read(value->Part(value->Lines()[i]), stages[i]);
  }
}

// Variables are used as "$" and the name, which runs over letters and "_".
std::vector<size_t> VariablesIn(std::string_view text,
                                const std::unordered_map<std::string_view, size_t>& places) {
  std::vector<size_t> found;
  for (size_t at = text.find('$'); at != std::string_view::npos; at = text.find('$', at + 1)) {
    size_t end = at + 1;
    while (end < text.size() && (kernel::IsLetter(text[end]) || text[end] == '_')) ++end;
    auto variable = places.find(text.substr(at + 1, end - at - 1));
    if (variable != places.end()) found.push_back(variable->second);
  }
  return found;
}

void ReadVariable(Fields& line, ScriptVariable& variable) {
  variable.name = line.Next(':');
  if (!line.More() || line.Rest().size() > kLongestStageScript) line.Setting().Refuse();
  variable.text = line.Rest();
}

void ReadVariables(const Value& value, std::vector<ScriptVariable>& variables) {
  variables = RowsOf(value, ReadVariable);
  std::unordered_map<std::string_view, size_t> places;
  for (size_t i = 0; i < variables.size(); ++i) places.try_emplace(variables[i].name, i);
  std::vector<std::vector<size_t>> named;
  named.reserve(variables.size());
  for (const ScriptVariable& variable : variables) {
    named.push_back(VariablesIn(variable.text, places));
  }
  if (FindCircle(named) < named.size()) value.Refuse();
}

}  // namespace

void ReadSearchStages(SectionReader& section, DDFVelmoraSettings& record) {
  ReadStages(section, record.stages);
  if (auto variables = section.Find("ScriptVar")) ReadVariables(*variables, record.scriptVars);
}

}  // namespace settings
