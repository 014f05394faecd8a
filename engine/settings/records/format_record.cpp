/*
 * Turns the text of the settings into a FormatRecord, with a small reader for each kind of entry.
 * ReadRecord takes the keys of kFormatKeys first, then the numbered rule sets, then the example
 * addresses. That order matters: a rule set names its groups, and FindGroups turns the names into
 * places in lists that must be full by then. A malformed entry is refused through its Value, but a
 * bad abbreviation is only logged and left out.
 */
#include "engine/settings/records/format_record.h"

#include <algorithm>

#include "engine/settings/records/record_readers.h"
#include "kernel/logs/log.h"
#include "kernel/text/text.h"

namespace settings {
namespace {

constexpr uint16_t kMostExamples = 999;
constexpr size_t kMostGroups = 10;  // also of rule sets, and of groups in one
// Names are cut to this length both when stored and when looked up, so "STREETTYPES" is found as
// "STREETT". Of two names that agree in seven characters the first one is found.
constexpr size_t kLongestGroupName = 7;

struct FlagLetter {
  char letter;
  uint32_t flag;
};
constexpr FlagLetter kAbbreviationLetters[] = {{'S', 1},  {'E', 4},  {'T', 8},
                                               {'D', 16}, {'M', 32}, {'X', 64}};

// The first field is the name, the others are element codes. Empty codes are dropped, so
// "Town,P11,,P12" gives the elements "P11,P12".
void ReadDefinition(Fields& line, ElementDefinition& definition) {
  definition.name = line.Next();
  while (line.More()) {
    std::string_view code = line.Next();
    if (code.empty()) continue;
    Fields(line.Setting(), code).Element();  // only checked: layouts read it as one of their lines
    definition.elements.append(definition.elements.empty() ? "" : ",").append(code);
  }
}

void ReadPushInvalid(Fields& line, PushInvalidRule& rule) {
  rule.target = line.Next(';');
  std::string_view code = rule.target;
  // The leading letter is taken off only for the check, rule.target keeps it. "cP12" leaves "P12";
  // what is not three characters with a tag is refused below.
  if (code.size() == 4 && (code[0] == 'c' || code[0] == 'l')) code.remove_prefix(1);
  const DDFElementCode element = Fields(line.Setting(), code).Element();
  if (code.size() != 3 || element.tag == kAnyElement ||
      !ParseCondition(line.Rest(), rule.condition)) {
    line.Setting().Refuse();
  }
}

// "E,Street,St"; false for a rule that could never shorten a line.
bool ReadAbbreviation(const Value& value, std::string_view line, Abbreviation& rule) {
  Fields fields(value, line);
  std::optional<uint32_t> flags = AbbreviationFlags(fields.Next());
  rule.flags = flags.value_or(0);
  rule.longText = fields.Text(63);
  // Asked before the short text is taken, as a missing field and an empty one would look the same
  // afterwards.
  const bool complete = fields.More();
  rule.shortText = fields.Text(63);
  // Equal lengths pass, and so does an empty list of letters, which has the flags 0. "E,St,Street"
  // fails, as 6 characters are more than 2.
  return flags && complete && !rule.longText.empty() &&
         rule.shortText.size() <= rule.longText.size();
}

template <std::vector<AbbreviationGroup> FormatRecord::*member>
void ReadGroups(const Value& value, FormatRecord& record) {
  std::vector<AbbreviationGroup>& groups = record.*member;
  for (const std::string& line : value.TextLines()) {
    // The two brackets differ, so a line that passes has at least two characters and size() - 2
    // cannot wrap.
    if (line.front() == '[' && line.back() == ']') {
      std::string_view name = std::string_view(line).substr(1, line.size() - 2);
      groups.push_back({std::string(name.substr(0, kLongestGroupName)), {}});
      if (groups.size() > kMostGroups) return value.Refuse();
      continue;
    }
    if (groups.empty()) return value.Refuse();
    Abbreviation rule;
    if (ReadAbbreviation(value, line, rule)) {
      groups.back().rules.push_back(std::move(rule));
    } else {
      KXLogMessage(("DDF: " + value.Name() + " ignores " + kernel::Printable(line)).c_str());
    }
  }
}

// Places of the groups that a text names, separated by blanks.
std::vector<size_t> FindGroups(const Value& value, std::string_view names,
                               const std::vector<AbbreviationGroup>& groups) {
  std::vector<size_t> places;
  for (std::string_view name : kernel::Split(names, ' ')) {
    if (name.empty()) continue;
    auto group =
        std::ranges::find(groups, name.substr(0, kLongestGroupName), &AbbreviationGroup::name);
    // An unknown name or an eleventh place ends the search, but the places found until then are
    // still returned.
    if (group == groups.end() || places.size() == kMostGroups) {
      value.Refuse();
      break;
    }
    places.push_back(static_cast<size_t>(group - groups.begin()));
  }
  return places;
}

// One line with four parts between semicolons: the condition, the flags, then names for groups and
// for groups32. The set is added before it is checked, so a refused one stays in the list.
void ReadRuleSet(const Value& value, FormatRecord& record) {
  AbbreviationRuleSet& rules = record.ruleSets.emplace_back();
  Fields fields(value, value.First());
  if (!ParseCondition(fields.Next(';'), rules.condition)) return value.Refuse();
  rules.flags = fields.Word(';');
  rules.groups = FindGroups(value, fields.Next(';'), record.groups);
  rules.groups32 = FindGroups(value, fields.Next(';'), record.groups32);
}

// The description, then the address, a line "S111:High" for each element.
void ReadExample(const Value& value, FormatRecord& record) {
  ExampleAddress& example = record.examples.emplace_back();
  example.description = value.Text(255);
  example.lines = value.FurtherLines().TextLines();
}

constexpr Key<FormatRecord> kFormatKeys[] = {
    {"ElementDefinitions", ReadRows<&FormatRecord::definitions, ReadDefinition>},
    {"PushInvalidRule", ReadRows<&FormatRecord::pushInvalid, ReadPushInvalid>},
    {"SpecialAbbrevs", ReadGroups<&FormatRecord::groups>},
    {"SpecialAbbrevs2", ReadGroups<&FormatRecord::groups32>},
};

}  // namespace

// One unknown letter voids the whole text, while an empty text gives 0. "SE" gives 1 | 4 = 5.
std::optional<uint32_t> AbbreviationFlags(std::string_view letters) {
  uint32_t flags = 0;
  for (char letter : letters) {
    auto entry = std::ranges::find(kAbbreviationLetters, letter, &FlagLetter::letter);
    if (entry == std::end(kAbbreviationLetters)) return std::nullopt;
    flags |= entry->flag;
  }
  return flags;
}

void ReadRecord(const Request& request, FormatRecord& record) {
  SectionReader section(request, "Common");
  ReadKeys(section, kFormatKeys, record);
  section.Numbered("SpecialAbbreviationRules", kMostGroups, "SpecialAbbreviationRule",
                   [&](const Value& value) { ReadRuleSet(value, record); });

  // Takes place 0, so that the numbers in the settings, which start at 1, serve as places in the
  // loop below.
  record.examples.emplace_back();
  section.Numbered("ExampleAddressCount", kMostExamples, "ExampleAddress",
                   [&](const Value& value) { ReadExample(value, record); });
  for (size_t number = 1; number < record.examples.size(); ++number) {
    const std::string key = "ExampleAddressDescription" + std::to_string(number);
    if (auto text = section.Find(key.c_str())) {
      record.examples[number].description = text->Text(255);
    }
  }
}

}  // namespace settings

// The first match wins. The pointer leads into record.definitions and holds only until that list
// changes.
const settings::ElementDefinition* DDFFindElementDefinition(const settings::FormatRecord& record,
                                                            std::string_view name) {
  for (const settings::ElementDefinition& definition : record.definitions) {
    if (kernel::EqualNoCase(definition.name, name)) return &definition;
  }
  return nullptr;
}
