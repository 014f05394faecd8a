#include "engine/settings/records/retention_rules.h"

#include <algorithm>

#include "engine/settings/records/record_readers.h"
#include "engine/settings/references.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

// An extended retention rule is a line of seven fields:
//
//   [64] S11,[1],[3]{2 1 4},[1],Building,[1],P12
//
// the neighbours on the left and on the right, each with flags in front and elements behind; what
// the text is compared with, a resource list [n] or a template {n bits}; where it goes, as a mode
// or an element; the label; the flags; and perhaps a second element.
namespace settings {
namespace {

constexpr size_t kLongestRetentionRule = 255;
constexpr size_t kLongestWord = 95;

// Takes "[n n ...]" from the start of the text.
bool TakeNumbers(std::string_view& text, char open, char close, std::vector<uint32_t>& numbers) {
  const size_t end = text.find(close);
  if (!text.starts_with(open) || end == std::string_view::npos) return false;
  numbers.clear();
  for (std::string_view word : kernel::Split(text.substr(1, end - 1), ' ')) {
    if (word.empty()) continue;
    if (!IsNumber(word, &numbers.emplace_back())) return false;
  }
  text = kernel::Trim(text.substr(end + 1));
  return !numbers.empty();
}

bool TakeFlags(std::string_view& text, uint32_t* flags) {
  std::vector<uint32_t> numbers;
  if (!TakeNumbers(text, '[', ']', numbers)) return false;
  for (uint32_t number : numbers) *flags |= number;
  return true;
}

bool ReadSide(std::string_view text, SLGRetentionRule::Side& side) {
  if (text.starts_with('[') && !TakeFlags(text, &side.flags)) return false;
  while (!text.empty()) {
    DDFElementCode& element = side.elements.emplace_back();
    text = DDFParseElement(text, element);
    if (element.object == kAnyElement) return false;
  }
  return side.flags != 0 || !side.elements.empty();
}

// "[3]" or "{2 1 4}", one behind the other.
bool ReadReferences(std::string_view text, std::vector<SLGRetentionReference>& references) {
  std::vector<uint32_t> numbers;
  while (!text.empty()) {
    SLGRetentionReference& reference = references.emplace_back();
    if (text[0] == '[') {
      if (!TakeNumbers(text, '[', ']', numbers) || numbers.size() != 1) return false;
      reference.resource = static_cast<uint16_t>(numbers[0]);
    } else {
      if (!TakeNumbers(text, '{', '}', numbers)) return false;
      reference.pattern = static_cast<uint16_t>(numbers[0]);
      for (size_t i = 1; i < numbers.size(); ++i) reference.bits |= numbers[i];
    }
  }
  return true;
}

// An element and nothing else.
bool ReadElement(std::string_view text, DDFElementCode& element) {
  return DDFParseElement(text, element).empty() && element.object != kAnyElement;
}

// The problem with the line, or null.
const char* ReadRetentionRule(Fields& line, SLGRetentionRule& rule) {
  if (!ReadSide(line.Next(), rule.left) || !ReadSide(line.Next(), rule.right)) {
    return "DDF: Invalid start-element code in ExtendedRetentionRules";
  }
  if (!ReadReferences(line.Next(), rule.references)) {
    return "DDF: Invalid rule format in ExtendedRetentionRules";
  }
  std::string_view into = line.Next();
  if (into.starts_with('[') ? !TakeFlags(into, &rule.mode) : !ReadElement(into, rule.into)) {
    return "DDF: Invalid element code to retain into in ExtendedRetentionRules";
  }
  rule.label = line.Next();
  if (!line.More()) return "DDF: Invalid element label in ExtendedRetentionRules";
  std::string_view flags = line.Next();
  if (!TakeFlags(flags, &rule.flags)) {
    return "DDF: Invalid flag definintion in ExtendedRetentionRules";
  }
  if (line.More() && !ReadElement(line.Next(), rule.second)) {
    return "DDF: Invalid element code to retain into in ExtendedRetentionRules";
  }
  return nullptr;
}

void ReadRetentionRules(const Value& value, RetentionSettings& settings) {
  KXAllocating what("DDF: Unable to allocate ExtendedRetentionRules");
  for (const std::string& line : value.TextLines()) {
    if (line.size() > kLongestRetentionRule) return value.Refuse();
    Fields fields(value, line);
    const char* problem = ReadRetentionRule(fields, settings.rules.emplace_back());
    if (problem != nullptr) return value.Refuse(problem);
  }
}

void ReadTemplate(const Value& value, RetentionSettings& settings) {
  KXAllocating what("DDF: Unable to allocate Extended Retention Template");
  std::string& text = settings.templates.emplace_back(value.First());
  std::erase(text, '"');  // quotes keep blanks at the ends
}

// "FLAT,{1 2},0x40"
void ReadResourceEntry(Fields& line, SLGRetentionResourceEntry& entry) {
  entry.word = line.Text(kLongestWord);
  std::string_view references = line.Next();
  if (!ReadReferences(references, entry.references)) {
    line.Setting().Refuse(references.starts_with('{')
                              ? "DDF: More Invalid template ref in ExtendedRetainResource list."
                              : "DDF: Invalid resource ref in ExtendedRetainResource list.");
  }
  entry.flags = line.Number();
}

void ReadResource(const Value& value, RetentionSettings& settings) {
  KXAllocating lists("DDF: Unable to allocate Extended Retention resource lists");
  auto& list = settings.resources.emplace_back();
  KXAllocating entries("DDF: Unable to allocate ExtendedRetentionResources");
  list = RowsOf(value, ReadResourceEntry);
}

// "P11,S11,P12,1,0"
void ReadInsertion(Fields& line, TextInsertion& insertion) {
  insertion.first = line.Element();
  insertion.second = line.Element();
  insertion.target = line.Element();
  insertion.pieces = static_cast<uint16_t>(line.NeededNumber());
  insertion.mode = static_cast<uint16_t>(line.NeededNumber());
}

// "L:S11,1,2,P21,0x1"; between two elements both are named.
void ReadUnusedText(Fields& line, UnusedText& unused) {
  std::string_view side = line.Next(':');
  unused.side = side == "L" ? -1 : side == "R" ? 1 : 0;
  if (!line.More()) line.Setting().Refuse();
  if (unused.side == 0) unused.first = line.Element();
  unused.second = line.Element();
  unused.flags = line.Word();
  unused.pieces = line.Word();
  unused.target = line.Element();
  unused.matchFlags = line.Number();
}

// The word ends at a comma.
void ReadRejectWord(Fields& line, std::string& word) { word = line.Text(255); }

using Settings = RetentionSettings;
constexpr Key<Settings> kRetentionRulesKeys[] = {
    {"ExtendedRetentionRules", ReadRetentionRules},
    {"ExtRetentionReject", ReadRows<&Settings::rejectWords, ReadRejectWord>},
    {"UnusedTextInsertion", ReadRows<&Settings::insertions, ReadInsertion>},
    {"RetainUnused", ReadRows<&Settings::retainUnused, ReadUnusedText>},
};

// Whether the lists and templates that are referred to exist.
bool AllThere(const Settings& settings, const std::vector<SLGRetentionReference>& references) {
  return std::ranges::all_of(references, [&](const auto& reference) {
    return reference.resource <= settings.resources.size() &&
           reference.pattern <= settings.templates.size() &&
           (reference.resource == 0) != (reference.pattern == 0);
  });
}

void CheckReferences(SectionReader& section, const Settings& settings) {
  auto refuse = [&](size_t list) {
    section.Refuse(("ExtendedRetentionResource" + std::to_string(list + 1)).c_str());
  };
  std::vector<std::vector<size_t>> named(settings.resources.size());
  for (size_t list = 0; list < named.size(); ++list) {
    for (const SLGRetentionResourceEntry& entry : settings.resources[list]) {
      if (!AllThere(settings, entry.references)) return refuse(list);
      for (const SLGRetentionReference& reference : entry.references) {
        if (reference.resource != 0) named[list].push_back(reference.resource - 1U);
      }
    }
  }
  if (size_t list = FindCircle(named); list < named.size()) return refuse(list);
  for (const SLGRetentionRule& rule : settings.rules) {
    if (!AllThere(settings, rule.references)) return section.Refuse("ExtendedRetentionRules");
  }
}

}  // namespace

void ReadRetentionSettings(SectionReader& section, RetentionSettings& settings) {
  ReadKeys(section, kRetentionRulesKeys, settings);
  section.Numbered("ExtendedRetentionTemplateCount", 0xFFFF, "ExtendedRetentionTemplate",
                   [&](const Value& value) { ReadTemplate(value, settings); });
  section.Numbered(
      "ExtendedRetentionResourceCount", 0xFFFF, "ExtendedRetentionResource",
      [&](const Value& value) { ReadResource(value, settings); },
      "DDF: More ExtendedRetentionResources specified than supplied.");
  if (section.Ok()) CheckReferences(section, settings);
}

}  // namespace settings
