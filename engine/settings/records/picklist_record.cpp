/*
 * Fills a PickListRecord from the section PickList. A table ties each plain key to the function
 * that reads its value into one field; the numbered prompt sets follow, all through the same line
 * reader. Without the section the record stays as the caller passed it.
 */
#include "engine/settings/records/picklist_record.h"

#include "engine/settings/records/record_readers.h"

namespace settings {
namespace {

constexpr uint16_t kMostPromptSets = 5;
constexpr uint32_t kMostNoShowLevels = 10;
constexpr size_t kMostCursorSteps = 7;

// Only the first letter decides. An empty value becomes '\0' and, like any other letter, ends at
// kWithStreet without being refused.
void ReadDisplayNames(const Value& value, PickListRecord& record) {
  const char letter = value.First().empty() ? '\0' : value.First()[0];
  record.displayNames = letter == 'L'   ? DisplayNames::kWithPlace
                        : letter == 'P' ? DisplayNames::kWithPremise
                                        : DisplayNames::kWithStreet;
}

void ReadNoShowLevels(const Value& value, PickListRecord& record) {
  for (const std::string& text : value.List()) {
    const uint32_t level = Fields(value, text).Number();
    // Levels 0 to 9 pass and 10 is refused, so the cast to 16 bits loses nothing.
    if (level >= kMostNoShowLevels) return value.Refuse();
    record.noShowLevels.push_back(static_cast<uint16_t>(level));
  }
}

// "S11:0 3(2) 5"
void ReadCursorRule(Fields& line, CursorRule& rule) {
  rule.element = line.Element(':');
  while (line.More()) {
    std::string_view text = line.Next(' ');
    if (text.empty()) continue;
    Fields step(line.Setting(), text);
    // Added before the check, so the size below counts this step too: seven pass and an eighth is
    // refused.
    CursorStep& entry = rule.steps.emplace_back();
    entry.step = step.Word('(');
    const bool has_value = step.More();
    if (has_value) entry.value = step.Word(')');
    const bool counts =
        entry.step == CursorStep::kPastWords || entry.step == CursorStep::kPastItems;
    // Steps 3 and 4 need a count and the others must have none, so a bare 3 and 5(2) are both
    // refused. More must still hold after the count in 3(12), but not after a plain 5.
    if (entry.step > CursorStep::kToMarker2 || has_value != counts || step.More() != has_value ||
        rule.steps.size() > kMostCursorSteps) {
      return line.Setting().Refuse();
    }
  }
}

// Fields go by position, so an empty one keeps its semicolon: "Street address;1;60;;123 Main St"
// has no filter. Commas do not split, so further keeps its own.
void ReadPromptLine(Fields& line, PromptLine& prompt) {
  prompt.description = line.Next(';');
  prompt.flags = line.Word(';');
  prompt.length = line.Word(';');
  prompt.filter = line.Next(';');
  prompt.example = line.Next(';');
  prompt.further = line.Next(';');
  prompt.value = line.Number(';');
}

// The number after an array field is the slot to fill. The slots carry the meanings listed in the
// header, so the two must change together.
constexpr Key<PickListRecord> kPicklistKeys[] = {
    {"PicklistConfig", ReadNumber<&PickListRecord::config>},
    {"PicklistDisplayNames", ReadDisplayNames},
    {"PicklistSortOrder", ReadObjects<&PickListRecord::sortOrder>},
    {"NoShowLevels", ReadNoShowLevels},
    {"CheckAbbreviations", ReadRows<&PickListRecord::checkAbbreviations, ReadAlternatives>},
    {"CursorRules", ReadRows<&PickListRecord::cursorRules, ReadCursorRule>},
    {"MarkerWords1", ReadTextAt<&PickListRecord::markers, 0, SIZE_MAX>},
    {"MarkerWords2", ReadTextAt<&PickListRecord::markers, 1, SIZE_MAX>},
    {"TDPromptStart", ReadTextAt<&PickListRecord::typedownPrompts, 0, 79>},
    {"TDPromptStreet", ReadTextAt<&PickListRecord::typedownPrompts, 1, 79>},
    {"TDPromptOrganisation", ReadTextAt<&PickListRecord::typedownPrompts, 2, 79>},
    {"TDPromptPOBox", ReadTextAt<&PickListRecord::typedownPrompts, 3, 79>},
    {"TDPromptAll", ReadTextAt<&PickListRecord::typedownPrompts, 4, 79>},
    {"VerNonePrompt", ReadTextAt<&PickListRecord::verificationPrompts, 0, 79>},
    {"VerMultiplePrompt", ReadTextAt<&PickListRecord::verificationPrompts, 1, 79>},
    {"VerStreetPartialPrompt", ReadTextAt<&PickListRecord::verificationPrompts, 2, 79>},
    {"VerPremisesPartialPrompt", ReadTextAt<&PickListRecord::verificationPrompts, 3, 79>},
    {"VerIntRequiredPrompt", ReadTextAt<&PickListRecord::verificationPrompts, 4, 79>},
};

}  // namespace

void ReadRecord(const Request& request, PickListRecord& record) {
  SectionReader section(request, "PickList");
  if (!section.Exists()) return;
  ReadKeys(section, kPicklistKeys, record);
  section.Numbered("PromptSetCount", kMostPromptSets, "PromptSet", [&](const Value& value) {
    record.promptSets.push_back(RowsOf(value, ReadPromptLine));
  });
  // Slot 0 stays empty, and the keys run from EnginePromptSet1 to EnginePromptSet11. No count is
  // read, so gaps are allowed: EnginePromptSet4 alone fills slot 4.
  for (size_t engine = 1; engine < record.enginePromptSets.size(); ++engine) {
    const std::string key = "EnginePromptSet" + std::to_string(engine);
    if (auto value = section.Find(key.c_str())) {
      record.enginePromptSets[engine] = RowsOf(*value, ReadPromptLine);
    }
  }
}

}  // namespace settings
